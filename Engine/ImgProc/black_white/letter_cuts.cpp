// Letters of a photographed page that run together.
//
// Blur fills the narrow places between letters with grey, which one threshold for the neighbourhood takes for ink.
//  - Img3DCut looks for them in the shape of each component: where a notch from above and one from below face each
//    other, what lies between is a bridge. Its darkest grey value tells how low the threshold must be there for the
//    bridge to break. Where many letters have bridges, the thresholds around are lowered as well.
//  - ImgCutLine gives every column of a component a threshold of its own.
#include <algorithm>
#include <array>
#include <climits>
#include <cstdlib>
#include <optional>

#include "Ground/hand_out.h"
#include "Ground/stop_point.h"
#include "ImgProc/black_white/camera_cells.h"
#include "qvkit/kernels.h"

namespace {

constexpr int BRIGHTNESS = 75; // the threshold lies nearer to the paper than to the ink

struct Component {
    RECT box;
    int x, y; // its first pixel
    int steps;
};

// Components of the size of letters: no specks, no upright rules.
std::vector<Component> letters_of(CImage &bin)
{
    constexpr int NARROW = 3, SPECK = 6, TALL = 200, SLIM = 17;
    std::vector<Component> found;
    ImageSegmentation(
        &bin, nullptr,
        [](const RECT *box, int32_t x, int32_t y, int32_t steps, void *user) -> int32_t {
            stop_point();
            const int width = box->right - box->left, height = box->bottom - box->top;
            if (((width >= NARROW && height >= NARROW) || width * height >= SPECK) && height <= TALL &&
                height / width <= SLIM)
                static_cast<std::vector<Component> *>(user)->push_back({*box, x, y, steps});
            return 1;
        },
        &found);
    return found;
}

// ---- bridges ----

struct Notch {
    int y;           // its bottom, seen from outside
    int left, right; // the flat run there
    int depth;       // down into it and up again
};

// Follows one side of an outline from left to right and stops behind each notch.
class SideWalk {
public:
    // Forwards along the upper side, or backwards along the lower one.
    SideWalk(const std::vector<uint8_t> &codes, size_t at, int x, int y, bool lower)
        : codes_(codes), at_(at), x_(x), y_(y), lower_(lower)
    {
        if (lower_)
            while (left_ && (next() == KONTUR_RIGHT || next() == KONTUR_DOWN))
                step();
    }

    int x() const { return x_; }
    bool done(int end) const { return x_ >= end || !left_; }

    std::optional<Notch> advance(int end)
    {
        // Towards the letter's inside, and back.
        const int in = lower_ ? KONTUR_UP : KONTUR_DOWN, out = lower_ ? KONTUR_DOWN : KONTUR_UP;
        bool entered = false;
        int before = y_, runStart = x_;
        while (!done(end)) {
            const int direction = next();
            if (direction == out && entered) {
                Notch notch{y_, runStart, x_, std::abs(y_ - before)};
                while (!done(end) && (next() == out || next() == KONTUR_RIGHT))
                    step();
                notch.depth += std::abs(y_ - notch.y);
                return notch;
            }
            if (direction == KONTUR_LEFT) {
                entered = false;
            } else if (direction == in) {
                if (!entered)
                    before = y_;
                entered = true;
            }
            step();
            if (direction != KONTUR_RIGHT)
                runStart = x_;
        }
        return std::nullopt;
    }

private:
    // Undone codes lead the other way.
    int next() const { return lower_ ? codes_[(at_ + codes_.size() - 1) % codes_.size()] ^ 2 : codes_[at_]; }
    void step()
    {
        const int direction = next();
        x_ += direction == KONTUR_RIGHT ? 1 : direction == KONTUR_LEFT ? -1 : 0;
        y_ += direction == KONTUR_DOWN ? 1 : direction == KONTUR_UP ? -1 : 0;
        at_ = (at_ + (lower_ ? codes_.size() - 1 : 1)) % codes_.size();
        --left_;
    }

    const std::vector<uint8_t> &codes_;
    size_t at_;
    int x_, y_;
    bool lower_;
    size_t left_ = codes_.size();
};

struct Cut {
    POINT top, bottom; // the rows between them are the bridge
};

std::optional<Cut> cut_between(const Notch &above, const Notch &below)
{
    const int left = std::max(above.left, below.left), right = std::min(above.right, below.right);
    if (left > right + 1 || above.depth + below.depth < below.y - above.y)
        return std::nullopt;
    int top = (left + right) / 2, bottom = top;
    if (left >= right) {
        const bool upperFirst = above.left < below.left;
        top = upperFirst ? above.right - 1 : above.left;
        bottom = upperFirst ? below.left : below.right - 1;
    }
    return Cut{{top, std::max(above.y - 1, 0)}, {bottom, below.y}};
}

// The darkest value of a bridge, 255 for none.
int bridge_value(GreyLines &page, const Cut &cut)
{
    const int rows = cut.bottom.y - cut.top.y - 1, reach = cut.bottom.x - cut.top.x;
    int darkest = 255;
    for (int k = 0; k < rows; ++k) {
        const int y = cut.top.y + 1 + k, x = cut.top.x + (2 * k * reach + rows) / (2 * rows);
        if (x >= 0 && x < page.width() && y < page.height())
            darkest = std::min(darkest, int(page.line(y)[x]));
    }
    return darkest;
}

template <class Use>
void each_around(CameraCells &cells, const RECT &box, Use use)
{
    const int side = CameraCells::SIDE;
    const int right = std::min(box.right / side + 1, cells.across - 1);
    const int bottom = std::min(box.bottom / side + 1, cells.down - 1);
    for (int row = std::max(box.top / side - 1, 0); row <= bottom; ++row)
        for (int column = std::max(box.left / side - 1, 0); column <= right; ++column)
            use(cells.at(column, row));
}

void vote(CELLTHR &cell, int threshold)
{
    cell.cutSum += uint32_t(threshold);
    ++cell.cutCount;
}

// Thin strokes of letters are as grey as bridges when they are blurred; what is nearer to ink stays.
bool is_bridge(const CELLTHR &cell, int value)
{
    return value >= std::max(int(cell.split), (cell.darkMean + cell.brightMean) / 2);
}

// Where the bridge is, and in the cells around the letter as far as others have bridges, too. False for a stroke.
bool break_bridge(const GreyLines &page, CameraCells &cells, const RECT &letter, const Cut &cut, int value)
{
    const auto [first, last] = std::minmax(cut.top.x, cut.bottom.x);
    const int left = std::clamp(first, 0, page.width() - 1), right = std::clamp(last, left, page.width() - 1) + 1;
    bool broken = is_bridge(cells.holding(left, cut.top.y), value);
    if (broken)
        cells.bridges.push_back({{left, cut.top.y + 1, right, cut.bottom.y}, uint8_t(value)});
    each_around(cells, letter, [&](CELLTHR &cell) {
        if (is_bridge(cell, value)) {
            vote(cell, value);
            broken = true;
        }
    });
    return broken;
}

void find_bridges(GreyLines &page, CImage &bin, const Component &letter, CameraCells &cells)
{
    std::vector<uint8_t> codes(size_t(letter.steps) + 2);
    const POINT start = {letter.x, letter.y};
    const int count = ImageContur(&bin, &start, codes.data(), int32_t(codes.size()), nullptr);
    if (count <= 0)
        return;
    codes.resize(size_t(count));

    // The leftmost corner, the first on the way back from the start.
    int x = start.x, y = start.y, leftX = x, leftY = y;
    size_t leftAt = 0;
    for (size_t i = codes.size(); i-- > 0;) {
        x -= codes[i] == KONTUR_RIGHT ? 1 : codes[i] == KONTUR_LEFT ? -1 : 0;
        y -= codes[i] == KONTUR_DOWN ? 1 : codes[i] == KONTUR_UP ? -1 : 0;
        if (x < leftX) {
            leftX = x;
            leftY = y;
            leftAt = i;
        }
    }

    const int end = letter.box.right - 1;
    SideWalk upper(codes, leftAt, leftX, leftY, false), lower(codes, leftAt, leftX, leftY, true);
    std::optional<Notch> above, below;
    bool whole = true;
    while (!upper.done(end) || !lower.done(end)) {
        const bool moveLower = !lower.done(end) && (upper.done(end) || lower.x() <= upper.x());
        (moveLower ? below : above) = (moveLower ? lower : upper).advance(end);
        if (!above || !below)
            continue;
        if (const std::optional<Cut> cut = cut_between(*above, *below)) {
            if (const int value = bridge_value(page, *cut); value < 255)
                whole &= !break_bridge(page, cells, letter.box, *cut, value);
            above = below = std::nullopt;
        }
    }
    if (whole) // a few bridges shall not make all letters around thinner
        each_around(cells, letter.box, [](CELLTHR &cell) { vote(cell, cell.threshold); });
}

// ---- columns ----

// The thresholds of a letter's columns.
std::vector<int> column_thresholds(const BitmapView &grey, const CELLTHR &cell, int whole)
{
    constexpr int REACH = 2, COLUMN_BRIGHTNESS = 50;
    const int width = grey.width;
    std::vector<int> rated(grey.width, 0), smooth(grey.width, 0);
    std::vector<bool> contrast(grey.width, false);
    for (int x = 0; x < width; ++x) {
        stop_point(); // a letter may be as wide as the page
        std::array<uint32_t, 256> histogram{};
        uint32_t dark = 0, all = 0;
        for (int y = 0; y < grey.height; ++y)
            for (int i = std::max(x - REACH, 0); i <= std::min(x + REACH, width - 1); ++i) {
                const uint8_t value = grey.line(y)[i];
                ++histogram[value];
                dark += value < cell.threshold;
                ++all;
            }
        if (cell.brightMean && dark > all / 2) // a column of ink alone: it is told what paper is
            histogram[cell.brightMean] += 2 * dark - all;
        const CELLTHR column = rate_camera_cell(histogram.data(), COLUMN_BRIGHTNESS);
        rated[size_t(x)] = column.threshold;
        contrast[size_t(x)] = !(column.flags & 1);
    }
    const auto around = [&](int x, auto use) {
        for (int i = std::max(x - REACH, 0); i <= std::min(x + REACH, width - 1); ++i)
            use(size_t(i));
    };
    std::vector<int> thresholds = rated;
    for (int x = 0; x < width; ++x) {
        bool any = false;
        around(x, [&](size_t i) { any |= contrast[i]; });
        if (!any)
            thresholds[size_t(x)] = whole;
    }
    for (int x = 0; x < width; ++x) {
        int sum = 0, count = 0;
        around(x, [&](size_t i) {
            sum += thresholds[i];
            ++count;
        });
        smooth[size_t(x)] = sum / count;
    }
    return smooth;
}

void cut_columns(CImage &grey, const Component &letter, const CELLTHR &cell, const BitmapView &out)
{
    uint16_t whole = 0;
    check(ImageCutGlobal(nullptr, &grey, &whole, &letter.box));
    const LockedPixels pixels(&grey);
    const BitmapView patch = {pixels.line(letter.box.top) + letter.box.left, letter.box.right - letter.box.left,
                              letter.box.bottom - letter.box.top, pixels.stride};
    const std::vector<int> thresholds = column_thresholds(patch, cell, whole);
    for (int y = 0; y < patch.height; ++y)
        for (int x = 0; x < patch.width; ++x) {
            const int column = letter.box.left + x;
            uint8_t &byte = out.line(letter.box.top + y)[column >> 3];
            const uint8_t mask = uint8_t(0x80 >> (column & 7));
            byte = patch.line(y)[x] < thresholds[size_t(x)] ? byte | mask : byte & uint8_t(~mask);
        }
}

int padding_of(const CImage &image) { return int(image.GetPaddingValue() & 0xFF); }

bool is_doubled(const CImage &image, int32_t enhancement)
{
    constexpr int COARSE = 150; // dots per inch
    return enhancement == IMG_RESENH_YES ||
           (enhancement == IMG_RESENH_AUTO && image.XRes() <= COARSE && image.YRes() <= COARSE);
}

} // namespace

ZOVERR ImgConvert2BWX(CImage *image, uint16_t brightness, int32_t enhancement, CImage *out, CELLTHR **cells)
{
    if (cells)
        *cells = nullptr;
    return status_of([&] {
        GreyLines page(*image);
        const CameraCells rated = rate_camera_cells(page, padding_of(*image), brightness);
        binarise(page, rated, is_doubled(*image, enhancement), *image, *out);
        int32_t count = 0;
        if (cells)
            hand_out(rated.cells, cells, &count);
    });
}

ZOVERR Img3DCut(CImage *image, int32_t enhancement, CImage *out)
{
    return status_of([&] {
        GreyLines page(*image);
        CameraCells cells = rate_camera_cells(page, padding_of(*image), BRIGHTNESS);
        CImage first;
        binarise(page, cells, false, *image, first);
        for (const Component &letter : letters_of(first)) {
            stop_point();
            find_bridges(page, first, letter, cells);
        }
        for (CELLTHR &cell : cells.cells)
            if (cell.cutCount)
                cell.threshold = uint8_t(std::min<uint32_t>(cell.threshold, cell.cutSum / cell.cutCount));
        binarise(page, cells, is_doubled(*image, enhancement), *image, *out);
    });
}

ZOVERR ImgCutLine(CImage *image, CImage *out)
{
    return status_of([&] {
        CImage grey, result;
        check(grey.ConvertImageArea(image, 8, nullptr));
        GreyLines page(*image);
        CameraCells cells = rate_camera_cells(page, padding_of(*image), BRIGHTNESS);
        binarise(page, cells, false, *image, result);
        const std::vector<Component> letters = letters_of(result);
        {
            const LockedPixels pixels(&result);
            for (const Component &letter : letters) {
                stop_point();
                cut_columns(grey, letter, cells.holding(letter.x, letter.y), pixels);
            }
        }
        check(out->Attach(result));
    });
}
