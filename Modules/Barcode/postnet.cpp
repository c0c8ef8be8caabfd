#include "postnet.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <optional>

#include "pix.h"

namespace {

// All in inches, with what a printer and a scanner may add or take away.
constexpr float PITCH_LEAST = 1 / 34.0f, PITCH_MOST = 1 / 16.0f; // where they lean, long and short ones stand unevenly
constexpr float SHORTEST = 0.025f, LONGEST = 0.3f, WIDEST = 0.06f;
constexpr float STEEPEST = 0.18f;

struct Bar {
    float x, top, bottom;
    float height() const { return bottom - top; }
};

template <class Object, void (*destroy)(Object **)>
struct Destroy {
    void operator()(Object *object) const { destroy(&object); }
};
using BoxaPtr = std::unique_ptr<Boxa, Destroy<Boxa, boxaDestroy>>;

BoxaPtr find_blobs(const CImage &page, const RECT &zone)
{
    const int width = zone.right - zone.left, height = zone.bottom - zone.top, first = zone.left / 8;
    PixPtr pix(pixCreate(zone.right - 8 * first, height, 1));
    if (!pix)
        return nullptr;
    for (int y = 0; y < height; ++y)
        std::memcpy(pixGetData(pix.get()) + size_t(y) * size_t(pixGetWpl(pix.get())),
                    page.GetLineAddress(zone.top + y) + first, size_t((zone.right + 7) / 8 - first));
    pixEndianByteSwap(pix.get());
    const std::unique_ptr<Box, Destroy<Box, boxDestroy>> inside(boxCreate(zone.left - 8 * first, 0, width, height));
    const PixPtr cut(pixClipRectangle(pix.get(), inside.get(), nullptr));
    return BoxaPtr(cut ? pixConnCompBB(cut.get(), 8) : nullptr);
}

// Upright bars from left to right; lying ones are turned, so that left becomes down.
std::vector<Bar> find_bars(const Boxa &blobs, int resolution, bool upright)
{
    std::vector<Bar> bars;
    for (int i = 0; i < blobs.n; ++i) {
        const Box &box = *blobs.box[i];
        const float across = float(upright ? box.w : box.h), along = float(upright ? box.h : box.w);
        if (across > WIDEST * float(resolution) || along < SHORTEST * float(resolution) ||
            along > LONGEST * float(resolution) || along < 1.3f * across)
            continue;
        const float start = float(upright ? box.y : box.x);
        bars.push_back({float(upright ? box.x : box.y) + across / 2, start, start + along});
    }
    std::sort(bars.begin(), bars.end(), [](const Bar &a, const Bar &b) { return a.x < b.x; });
    return bars;
}

// The row that a bar begins: each next one a pitch further, with its foot on the same line. Turned upside down, the bars
// hang from their tops.
std::vector<size_t> follow_row(const std::vector<Bar> &bars, size_t first, int resolution, bool hanging)
{
    const auto foot = [&](const Bar &bar) { return hanging ? bar.top : bar.bottom; };
    std::vector<size_t> row{first};
    for (size_t i = first + 1; i < bars.size(); ++i) {
        const Bar &last = bars[row.back()];
        const float step = bars[i].x - last.x;
        if (step > PITCH_MOST * float(resolution))
            break;
        if (step >= PITCH_LEAST * float(resolution) &&
            std::abs(foot(bars[i]) - foot(last)) <= STEEPEST * step + 0.01f * float(resolution))
            row.push_back(i);
    }
    return row;
}

// Long bars at both ends; two long ones in each five, with the values 7 4 2 1 0; all digits add up to a multiple of ten.
std::optional<std::string> decode(const std::vector<Bar> &row)
{
    const size_t digits = (row.size() - 2) / 5;
    if (row.size() < 2 || row.size() % 5 != 2 || (digits != 6 && digits != 10 && digits != 12))
        return {};
    const auto [shortest, longest] =
        std::minmax_element(row.begin(), row.end(), [](const Bar &a, const Bar &b) { return a.height() < b.height(); });
    const float limit = (shortest->height() + longest->height()) / 2;
    if (shortest->height() > 0.7f * longest->height() || row.front().height() < limit || row.back().height() < limit)
        return {};
    std::string text;
    int sum = 0;
    for (size_t digit = 0; digit < digits; ++digit) {
        static constexpr int WEIGHTS[] = {7, 4, 2, 1, 0};
        int value = 0, count = 0;
        for (size_t i = 0; i < 5; ++i)
            if (row[1 + 5 * digit + i].height() > limit) {
                value += WEIGHTS[i];
                ++count;
            }
        if (count != 2)
            return {};
        value = value == 11 ? 0 : value;
        sum += value;
        text += char('0' + value);
    }
    if (sum % 10)
        return {};
    return text;
}

std::vector<PostalCode> read_rows(const Boxa &blobs, int resolution, bool upright)
{
    std::vector<PostalCode> codes;
    const std::vector<Bar> bars = find_bars(blobs, resolution, upright);
    for (bool hanging : {false, true}) {
        std::vector<char> followed(bars.size()); // the end of a code may look like a shorter one
        for (size_t first = 0; first < bars.size(); ++first) {
            if (followed[first])
                continue;
            std::vector<Bar> row;
            float top = bars[first].top, bottom = bars[first].bottom;
            for (size_t i : follow_row(bars, first, resolution, hanging)) {
                followed[i] = 1;
                row.push_back(bars[i]);
                top = std::min(top, bars[i].top);
                bottom = std::max(bottom, bars[i].bottom);
            }
            const float from = row.front().x, to = row.back().x;
            if (hanging == upright) // the code runs from right to left, or upwards
                std::reverse(row.begin(), row.end());
            if (const auto digits = decode(row))
                codes.push_back({*digits, upright ? RECT{int(from), int(top), int(to) + 1, int(bottom)}
                                                  : RECT{int(top), int(from), int(bottom), int(to) + 1}});
        }
    }
    return codes;
}

} // namespace

std::vector<PostalCode> read_postnet(const CImage &page, const RECT &zone)
{
    const BoxaPtr blobs = find_blobs(page, zone);
    if (!blobs)
        return {};
    std::vector<PostalCode> codes;
    for (bool upright : {true, false})
        for (PostalCode code : read_rows(*blobs, page.XRes(), upright)) {
            code.rect = {code.rect.left + zone.left, code.rect.top + zone.top, code.rect.right + zone.left,
                         code.rect.bottom + zone.top};
            codes.push_back(code);
        }
    return codes;
}
