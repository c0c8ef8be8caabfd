// The page is sampled so closely that no line lies between the samples. Where a pixel is darker than both sides, what
// continues it is followed in both directions: strokes of letters end soon.
#include "ImgProc/rules/pale_rules.h"

#include <algorithm>
#include <vector>

#include "IMG/pixel_rows.h"

namespace {

constexpr int DARKER = 12;   // grey levels than both sides; three times the noise of a usual scanner
constexpr int SHORTEST = 4;  // a line, in parts of an inch; strokes of thin titles have a fifth
constexpr int THICKEST = 60; // with its blurred edges, likewise

class GreyPage {
public:
    GreyPage(const CImage *page, const uint8_t *bits)
        : bits_(bits), stride_(page->BytesPerLine()), pixel_(page->BitsPerPixel() / 8)
    {
    }

    // Where the sides differ much, it is the edge of a shaded box, which scanners sharpen.
    bool is_darker(int x, int y, int dx, int dy) const
    {
        const int own = at(x, y), one = at(x - dx, y - dy), other = at(x + dx, y + dy);
        return std::min(one, other) - own > std::max(DARKER, std::abs(one - other) / 2);
    }

private:
    int at(int x, int y) const
    {
        const uint8_t *pixel = bits_ + ptrdiff_t(y) * stride_ + ptrdiff_t(x) * pixel_;
        return pixel_ == 1 ? *pixel : (pixel[0] + 2 * pixel[1] + pixel[2]) / 4;
    }

    const uint8_t *bits_;
    int stride_, pixel_;
};

// Lines along x, or upright ones.
void draw_lines(const GreyPage &grey, const BitmapView &drawn, bool upright, int shortest, int side)
{
    const int length = upright ? drawn.height : drawn.width, across = upright ? drawn.width : drawn.height;
    const auto isDarker = [&](int along, int place) {
        return upright ? grey.is_darker(place, along, side, 0) : grey.is_darker(along, place, 0, side);
    };
    std::vector<int> ends(static_cast<size_t>(across)); // of the last line that was followed there
    const int step = std::max(1, shortest / 2);         // pages may claim a single dot per inch
    for (int sample = step; sample < length; sample += step)
        for (int place = side; place < across - side; ++place) {
            int &end = ends[size_t(place)];
            if (sample < end || !isDarker(sample, place))
                continue;
            int start = sample;
            for (end = sample + 1; end < length && isDarker(end, place);)
                ++end;
            while (start > 0 && isDarker(start - 1, place))
                --start;
            for (int i = start; end - start >= shortest && i < end; ++i) {
                const int x = upright ? place : i, y = upright ? i : place;
                drawn.line(y)[x / 8] |= uint8_t(0x80 >> x % 8);
            }
        }
}

} // namespace

std::unique_ptr<CImage> PaleRules(SIZE size, SIZE resolution, CImage *source)
{
    if ((source->BitsPerPixel() != 8 && source->BitsPerPixel() != 24) || source->IsPalette() ||
        source->Width() != size.cx || source->Height() != size.cy)
        return nullptr;
    std::unique_ptr<CImage> rules(ImageNew());
    if (!rules || !rules->Create(size, resolution, 1) || !rules->ClearRect(nullptr))
        return nullptr;
    const BitmapLock grey(source), black(rules.get());
    if (!grey || !black)
        return nullptr;
    const GreyPage greyPage(source, grey.bits());
    const BitmapView drawn = {black.bits(), rules->Width(), rules->Height(), rules->BytesPerLine()};
    draw_lines(greyPage, drawn, false, resolution.cx / SHORTEST, std::max(3, resolution.cy / THICKEST));
    draw_lines(greyPage, drawn, true, resolution.cy / SHORTEST, std::max(3, resolution.cx / THICKEST));
    return rules;
}

std::unique_ptr<CImage> WithPaleRules(CImage *page, CImage *rules)
{
    std::unique_ptr<CImage> whole(ImageNew());
    if (!whole || !whole->GetImageArea(page, nullptr, nullptr, IMG_STRETCH_DELETE) ||
        whole->BytesPerLine() != rules->BytesPerLine())
        return nullptr;
    const BitmapLock all(whole.get()), drawn(rules);
    if (!all || !drawn)
        return nullptr;
    for (size_t i = 0, bytes = size_t(whole->BytesPerLine()) * size_t(whole->Height()); i < bytes; ++i)
        all.bits()[i] |= drawn.bits()[i];
    return whole;
}
