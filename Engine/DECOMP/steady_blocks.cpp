#include "DECOMP/steady_blocks.h"

#include <atomic>
#include <memory>

#include "DECOMP/columns/columns.h"
#include "DECOMP/flow.h"
#include "DECOMP/order/order.h"
#include "DECOMP/page/page.h"
#include "Ground/early_work.h"
#include "Ground/job_worker.h"
#include "Ground/run_beside.h"

namespace decomp {

namespace {

constexpr double SMALLER = 0.94, LARGER = 1.06; // of the page's own size
constexpr double SAME = 1;                      // hundredths of the text that may go on elsewhere

// Another layout of a page, in a thread of its own.
class OtherLayout {
public:
    OtherLayout(const Context &page, double size) : found_(std::make_shared<Found>(page, size))
    {
        if (found_->layout.image == page.image) // without memory; a bitmap serves one thread
            return;
        thread_ = WorkBeside(as_part_of_job([found = found_] {
            const EarlyWork::Here silent(std::make_shared<EarlyWork>()); // the host hears of the page's own layout only
            try {
                found->complete = FindBlocks(found->layout) == ZOV_OK;
            } catch (...) {
                // Stopped, as the page's own is then, or out of memory: there is one layout less to ask.
            }
        }));
    }
    ~OtherLayout() { thread_.wait(); }
    OtherLayout(const OtherLayout &) = delete;
    OtherLayout &operator=(const OtherLayout &) = delete;

    // Null when there is none.
    Context *layout()
    {
        thread_.wait();
        return found_->complete ? &found_->layout : nullptr;
    }

private:
    struct Found {
        Found(const Context &page, double size) : layout(page), printSize(layout, size) { layout.callback = nullptr; }

        Context layout;
        PrintSize printSize;
        std::atomic<bool> complete{false};
    };

    const std::shared_ptr<Found> found_; // a forked child has it half done, and leaves it alone
    WorkBeside thread_;
};

// Coordinates are those of the other's size from then on; Context::scale brings them back to the zones.
void take_over(Context &c, Context &other)
{
    other.image = c.image;
    other.difference = c.difference;
    other.callback = c.callback;
    other.percent = c.percent;
    c = std::move(other);
}

} // namespace

ZOVERR FindSteadyBlocks(Context &c)
{
    const Context page(c);
    OtherLayout smaller(page, SMALLER);
    const ZOVERR code = FindBlocks(c);
    if (code != ZOV_OK || !smaller.layout())
        return code;
    const auto order_in = [&](const Context &layout) { return WordOrder(layout, c.words, c.scale); };
    const WordOrder own = order_in(c), inSmaller = order_in(*smaller.layout());
    const double fromSmaller = own.difference(inSmaller);
    if (fromSmaller <= SAME)
        return code;
    OtherLayout larger(page, LARGER);
    if (!larger.layout())
        return code;
    const WordOrder inLarger = order_in(*larger.layout());
    const double fromLarger = own.difference(inLarger);
    if (inSmaller.difference(inLarger) < std::max(fromSmaller, fromLarger)) // else the page's own lies between them
        take_over(c, *(fromSmaller < fromLarger ? smaller : larger).layout());
    return code;
}

} // namespace decomp
