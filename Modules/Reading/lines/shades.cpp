// A blob is copied with all that lies in its box and around it, since what faded may lie there: the tail of a comma,
// the other half of an o. Its shades are spread between those of its ink and of the paper around it; so light or shaded
// paper and white letters come out alike.
#include "lines/shades.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <functional>
#include <iterator>

namespace reading {
namespace {

constexpr int SOFT = 2;       // pixels around the ink that belong to its edge
constexpr int PAPER = 5;      // from it to where the paper is as light as it gets
constexpr float REACH = 0.3f; // of the letters' height, to where faded parts are looked for
constexpr int FAR = 30;       // but no further than this: the lines around a headline are small
constexpr uint8_t WHITE = 255;

Box grown(const Box &box, int by, const Box &limit)
{
    return common({box.left - by, box.top - by, box.right + by, box.bottom + by}, limit);
}

// Ink and paper of a blob, and the way from one to the other.
struct Levels {
    int ink = 0, paper = WHITE;

    // The paper's grain becomes white: the network reads it where no eye does, and takes a 7 for a 1. So does its likeness
    // in white print on dark ground.
    uint8_t stretched(uint8_t shade) const
    {
        constexpr int MOST_GRAIN = 8, SHARE = 8; // levels, and the part of the way from paper to ink
        if (std::abs(paper - shade) <= std::min(MOST_GRAIN, std::abs(paper - ink) / SHARE))
            return WHITE;
        return uint8_t(std::clamp(WHITE * (shade - ink) / (paper - ink), 0, int(WHITE)));
    }
};

// What becomes of each shade. A blob has many more pixels than there are shades.
using Stretched = std::array<uint8_t, 256>;

std::vector<Stretched> stretch_all(const std::vector<Levels> &levels)
{
    std::vector<Stretched> all(levels.size());
    for (size_t i = 0; i < levels.size(); ++i)
        for (int shade = 0; shade < 256; ++shade)
            all[i][size_t(shade)] = levels[i].stretched(uint8_t(shade));
    return all;
}

// Draws from the shades; blobs and rules come in pixels of the black-and-white page.
class Drawing {
public:
    // Room for the blobs and what lies within reach of them.
    Drawing(const Shades &shades, const Ink &ink, std::span<const uint32_t> blobs, int reach)
        : shades_(shades), ink_(ink)
    {
        Box all;
        for (uint32_t blob : blobs)
            all.add(ink.blobs[blob].box);
        area_ = grown(shrunk(all), reach, shades.page());
        pixels_.resize(size_t(area_.width()) * size_t(area_.height()), WHITE);
    }

    void copy(const Box &box, int softness, const Stretched &shades)
    {
        const Box part = grown(shrunk(box), softness, area_);
        for (int y = part.top; y < part.bottom; ++y) {
            const uint8_t *from = shades_.line(y);
            uint8_t *to = line(y);
            for (int x = part.left; x < part.right; ++x)
                to[x - area_.left] = std::min(to[x - area_.left], shades[from[x]]);
        }
    }

    // The pale side of a cell is no ink, but runs past the text, from one end of the drawing to the other.
    void erase_pale_rules_beside(const Box &box, int reach, const Stretched &shades)
    {
        constexpr int WHOLE = 16; // of so many rows one may be missing
        const Box own = common(shrunk(box), area_);
        const auto is_ruled = [&](int x) {
            int missing = area_.height() / WHOLE;
            for (int y = area_.top; y < area_.bottom; ++y)
                if (shades[shades_.line(y)[x]] == WHITE && --missing < 0)
                    return false;
            return true;
        };
        const auto erase_between = [&](int left, int right) {
            for (int x = std::max(left, area_.left); x < std::min(right, area_.right); ++x)
                if (is_ruled(x))
                    for (int y = area_.top; y < area_.bottom; ++y)
                        line(y)[x - area_.left] = WHITE;
        };
        erase_between(own.left - reach, own.left);
        erase_between(own.right, own.right + reach);
    }

    void erase(const Box &box)
    {
        const Box part = grown(shrunk(box), SOFT, area_);
        for (int y = part.top; y < part.bottom; ++y)
            std::fill_n(line(y) + part.left - area_.left, std::max(0, part.width()), WHITE);
    }

    // The paper is what lies around the blob, without the ink of its neighbours.
    Levels measure(const Blob &blob) const
    {
        int64_t sum = 0, count = 0;
        for (const Run &run : ink_.runs_of(blob)) {
            const Box part = common(shrunk({run.left, run.y, run.right, run.y + 1}), area_);
            for (int x = part.left; x < part.right; ++x, ++count)
                sum += shades_.line(part.top)[x];
        }
        const int ink = int(sum / std::max<int64_t>(1, count));
        std::vector<uint8_t> around;
        const Box ring = grown(shrunk(blob.box), PAPER, shades_.page());
        for (int y : {ring.top, ring.bottom - 1})
            around.insert(around.end(), shades_.line(y) + ring.left, shades_.line(y) + ring.right);
        for (int y = ring.top; y < ring.bottom; ++y)
            for (int x : {ring.left, ring.right - 1})
                around.push_back(shades_.line(y)[x]);
        const auto quarter = around.begin() + long(around.size() / 4);
        std::nth_element(around.begin(), quarter, around.end(),
                         [=](uint8_t a, uint8_t b) { return std::abs(a - ink) > std::abs(b - ink); });
        // At 100 dpi thin letters are grey, and the black ones of the next line differ from them more than the paper does.
        const auto lighter = std::count_if(around.begin(), around.end(), [=](uint8_t shade) { return shade > ink; });
        if (*quarter < ink && 2 * size_t(lighter) >= around.size())
            std::nth_element(around.begin(), quarter, around.end(), std::greater());
        return {ink, *quarter == ink ? ink + 1 : *quarter};
    }

    ShadedText take() { return {area_, std::move(pixels_)}; }

private:
    Box shrunk(const Box &box) const
    {
        const float by = shades_.enlarged();
        return by == 1 ? box
                       : Box{int(float(box.left) / by), int(float(box.top) / by), int(std::ceil(float(box.right) / by)),
                             int(std::ceil(float(box.bottom) / by))};
    }
    uint8_t *line(int y) { return &pixels_[size_t(y - area_.top) * size_t(area_.width())]; }

    const Shades &shades_;
    const Ink &ink_;
    Box area_;
    std::vector<uint8_t> pixels_;
};

// Those that strike a letter out. Beside its ink they are as dark, and an o with pieces of them becomes an e.
std::vector<Box> rules_through(const Ink &ink, const Blob &blob, const std::vector<Box> &rules)
{
    std::vector<Box> through;
    std::ranges::copy_if(rules, std::back_inserter(through), [&](const Box &rule) {
        return !common(rule, blob.box).empty() && std::ranges::any_of(ink.runs_of(blob), [&](const Run &run) {
            return !common(rule, {run.left, run.y, run.right, run.y + 1}).empty();
        });
    });
    return through;
}

int64_t distance(const Box &a, const Box &b)
{
    const int64_t dx = a.left + a.right - b.left - b.right, dy = a.top + a.bottom - b.top - b.bottom;
    return dx * dx + dy * dy;
}

// Dots, accents and broken pieces are too small to show their own ink, and other letters surround them: they take the
// levels of the nearest letter.
std::vector<Levels> measure_all(const Drawing &drawing, const Ink &ink, std::span<const uint32_t> blobs, int height)
{
    const auto box = [&](size_t i) -> const Box & { return ink.blobs[blobs[i]].box; };
    std::vector<Levels> levels(blobs.size());
    std::vector<size_t> letters, pieces;
    for (size_t i = 0; i < blobs.size(); ++i)
        (2 * box(i).height() >= height ? letters : pieces).push_back(i);
    for (size_t letter : letters)
        levels[letter] = drawing.measure(ink.blobs[blobs[letter]]);
    for (size_t piece : pieces) {
        const auto nearest = std::min_element(letters.begin(), letters.end(), [&](size_t a, size_t b) {
            return distance(box(a), box(piece)) < distance(box(b), box(piece));
        });
        levels[piece] = nearest == letters.end() ? drawing.measure(ink.blobs[blobs[piece]]) : levels[*nearest];
    }
    return levels;
}

} // namespace

bool Shades::operator==(const Shades &other) const
{
    if (width_ != other.width_ || height_ != other.height_ || enlarged_ != other.enlarged_)
        return false;
    if (lines_ == other.lines_ && bytesPerLine_ == other.bytesPerLine_)
        return true;
    for (int y = 0; y < height_; ++y)
        if (std::memcmp(line(y), other.line(y), size_t(width_)) != 0)
            return false;
    return true;
}

Shades::Shades(int width, int height, const uint8_t *lines, int64_t bytesPerLine, float enlarged)
    : width_(width), height_(height), enlarged_(enlarged), lines_(lines), bytesPerLine_(bytesPerLine)
{
}

ShadedText draw_shaded(const Shades &shades, const Ink &ink, std::span<const uint32_t> blobs,
                       const std::vector<Box> &rules)
{
    const int height = median_height(ink, blobs);
    const int speck = height * height / 25; // stays although it is no blob of the text: a tail that came off
    const int reach = std::clamp(int(REACH * float(height) / shades.enlarged()), SOFT, FAR);
    Drawing drawing(shades, ink, blobs, reach);
    std::vector<bool> wanted(ink.blobs.size());
    const std::vector<Stretched> stretched = stretch_all(measure_all(drawing, ink, blobs, height));
    for (size_t i = 0; i < blobs.size(); ++i) {
        wanted[blobs[i]] = true;
        drawing.copy(ink.blobs[blobs[i]].box, reach, stretched[i]);
    }
    for (size_t i = 0; i < blobs.size(); ++i)
        drawing.erase_pale_rules_beside(ink.blobs[blobs[i]].box, reach, stretched[i]);
    for (const Box &rule : rules)
        drawing.erase(rule);
    for (size_t i = 0; i < ink.blobs.size(); ++i)
        if (!wanted[i] && ink.blobs[i].area > speck)
            for (const Run &run : ink.runs_of(ink.blobs[i]))
                drawing.erase({run.left, run.y, run.right, run.y + 1});
    Box text;
    for (const uint32_t blob : blobs)
        text.add(ink.blobs[blob].box);
    std::vector<Box> beside;
    std::ranges::copy_if(rules, std::back_inserter(beside), [&](const Box &r) { return !common(r, text).empty(); });
    for (size_t i = 0; i < blobs.size(); ++i) { // what neighbours and rules took along
        const Blob &blob = ink.blobs[blobs[i]];
        const std::vector<Box> through = rules_through(ink, blob, beside);
        for (const Run &run : ink.runs_of(blob)) {
            const Box box{run.left, run.y, run.right, run.y + 1};
            const bool isStruck = std::ranges::any_of(
                through, [&](const Box &rule) { return run.y >= rule.top - 1 && run.y <= rule.bottom; });
            drawing.copy(box, isStruck ? 0 : 1, stretched[i]);
        }
    }
    return drawing.take();
}

} // namespace reading
