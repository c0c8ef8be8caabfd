#include "DECOMP/steady_blocks.h"

#include <atomic>
#include <memory>
#include <optional>

#include "DECOMP/columns/columns.h"
#include "DECOMP/flow.h"
#include "DECOMP/order/order.h"
#include "DECOMP/page/page.h"
#include "Ground/early_work.h"
#include "Ground/job_worker.h"
#include "Ground/jobs_at_work.h"
#include "Ground/run_beside.h"
#include "Platform/cores.h"
#include "img.h"

namespace decomp {

namespace {

constexpr double SMALLER = 0.94, LARGER = 1.06; // of the page's own size
constexpr double SAME = 1;                      // hundredths of the text that may go on elsewhere
constexpr double LEAST_READ = 0.9;              // of the text: else a picture has taken it

// Another layout of a page, in a thread of its own.
class OtherLayout {
public:
    OtherLayout(const Context &page, double size) : found_(std::make_shared<Found>(page))
    {
        if (!found_->has_images())
            return;
        thread_ = WorkBeside(as_part_of_job([found = found_, size] {
            const EarlyWork::Here silent(std::make_shared<EarlyWork>()); // the host hears of the page's own layout only
            const StopsUnwanted stops(found->unwanted);
            try {
                found->printSize.emplace(found->layout, size);
                found->complete = found->is_resized() && FindBlocks(found->layout) == ZOV_OK;
            } catch (...) {
                // Stopped, or out of memory: there is one layout less to ask.
            }
        }));
    }
    ~OtherLayout()
    {
        found_->unwanted = true;
        thread_.wait();
    }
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
        explicit Found(const Context &page) : layout(page)
        {
            layout.callback = nullptr;
            copy(image, layout.image);
            copy(difference, layout.difference);
        }

        static void copy(CImage &to, CImage *&from)
        {
            if (from && to.GetImageArea(from, nullptr, nullptr, IMG_STRETCH_DELETE))
                from = &to;
        }
        bool has_images() const
        {
            return layout.image == &image && (!layout.difference || layout.difference == &difference);
        }
        bool is_resized() const { return layout.image != &image; } // else there was no memory

        CImage image, difference; // a bitmap serves one thread
        Context layout;
        std::optional<PrintSize> printSize;
        std::atomic<bool> complete{false}, unwanted{false};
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
    std::optional<OtherLayout> larger; // one page in five asks for it: while a core is idle, it is found meanwhile
    if (jobs_at_work() <= 1 && platform::has_idle_core())
        larger.emplace(page, LARGER);
    const ZOVERR code = FindBlocks(c);
    if (code != ZOV_OK || !smaller.layout())
        return code;
    const auto order_in = [&](const Context &layout) { return WordOrder(layout, c.words, c.scale); };
    const WordOrder own = order_in(c), inSmaller = order_in(*smaller.layout());
    const double fromSmaller = own.difference(inSmaller);
    if (fromSmaller <= SAME)
        return code;
    if (!larger)
        larger.emplace(page, LARGER);
    if (!larger->layout())
        return code;
    const WordOrder inLarger = order_in(*larger->layout());
    const double fromLarger = own.difference(inLarger);
    const bool isSmaller = fromSmaller < fromLarger;
    if (inSmaller.difference(inLarger) < std::max(fromSmaller, fromLarger) && // else the page's own lies between them
        LEAST_READ * double(own.read()) <= double((isSmaller ? inSmaller : inLarger).read()))
        take_over(c, *(isSmaller ? smaller : *larger).layout());
    return code;
}

} // namespace decomp
