// Reduction to grey or colour by the mean of the pixels that fall together.
//
// Scale2Gray(rect, source, sourceRect, maxGray) fills `rect` of an 8- or 24-bit image. Lines of the source are first
// added up column by column, which works on whole lines; only a finished group of lines is divided into cells across.
// 1-bit lines are counted instead. A cell covers q or q + 1 columns and lines, and so small ones multiply by the
// inverse of their area; white comes out as 253 or 254 there.

#include <algorithm>
#include <bit>
#include <vector>

#include "IMG/Kernels/spread.h"
#include "IMG/areas/area.h"
#include "IMG/areas/bit_reduction.h"
#include "IMG/areas/equal_bit_cells.h"
#include "IMG/areas/equal_cells.h"
#include "imgapi.h"
#include "qvkit/kernels.h"

namespace {

constexpr int32_t MOST_MERGED = 255; // lines or columns in one cell
constexpr int32_t SMALL_CELL = 256;  // pixels

// The sizes of the cells across, and what they make of sums for cells that are `lines` high.
struct Cells {
    std::vector<uint16_t> widths;

    Cells(int32_t from, int32_t to)
    {
        Spread groups(from, to);
        widths.resize(to);
        for (uint16_t &width : widths)
            width = uint16_t(groups.next());
    }

    bool equal() const { return std::equal(widths.begin() + 1, widths.end(), widths.begin()); }

    std::vector<uint16_t> areas(int32_t lines) const
    {
        std::vector<uint16_t> areas(widths);
        for (uint16_t &area : areas)
            area = uint16_t(area * lines);
        return areas;
    }
};

// Calls add(source line, whether it is the first of its group) for each, and emit(destination line, lines in the group)
// after the last one.
template <class Add, class Emit>
void for_line_groups(const RECT &from, const RECT &to, Add add, Emit emit)
{
    int64_t filled = 0;
    int32_t lines = 0;
    for (int32_t y = from.top, out = to.top; y < from.bottom; ++y) {
        add(y, lines == 0);
        ++lines;
        filled += height_of(to);
        if (filled >= height_of(from)) {
            emit(out++, lines);
            filled -= height_of(from);
            lines = 0;
        }
    }
}

// Grey levels by the number of black pixels in a cell.
std::vector<uint8_t> levels(int32_t area, int32_t maxGray)
{
    std::vector<uint8_t> levels(area + 1);
    for (int32_t black = 0; black <= area; ++black)
        levels[black] = uint8_t(maxGray * (area - black) / area);
    return levels;
}

// Black pixels are counted for each cell; a table gives the grey level of small cells.
class BitCells {
public:
    BitCells(const Cells &cells, int32_t lines, int32_t maxGray, bool small)
        : areas_(cells.areas(lines)), maxGray_(maxGray)
    {
        if (!small)
            return;
        const int32_t narrow = *std::min_element(areas_.begin(), areas_.end());
        const int32_t wide = *std::max_element(areas_.begin(), areas_.end());
        for (int32_t area : {narrow, wide}) { // the sums are negative
            const std::vector<uint8_t> rising = levels(area, maxGray);
            levels_.insert(levels_.end(), rising.rbegin(), rising.rend());
        }
        const uint8_t *narrowEnd = levels_.data() + narrow, *wideEnd = narrowEnd + 1 + wide;
        for (uint16_t area : areas_)
            tables_.push_back(area == narrow ? narrowEnd : wideEnd);
    }

    void emit(uint8_t *out, std::vector<int16_t> &sums) const
    {
        if (tables_.empty())
            EmitWhiteRatioLine(out, sums.data(), areas_.data(), int32_t(sums.size()), maxGray_);
        else
            EmitLutLine(out, sums.data(), tables_.data(), int32_t(sums.size()));
    }

private:
    std::vector<uint16_t> areas_;
    int32_t maxGray_;
    std::vector<uint8_t> levels_;
    std::vector<const uint8_t *> tables_;
};

// Counts the lines with counts.add(line); emit(out, lines in the group) turns the counts into grey levels.
template <class Counts, class Emit>
void count_bits(CImage &image, const RECT &to, const CImage &source, const RECT &from, Counts &counts, Emit emit)
{
    for_line_groups(
        from, to, [&](int32_t y, bool) { counts.add(source.GetLineAddress(y)); },
        [&](int32_t y, int32_t lines) { emit(image.GetLineAddress(y) + to.left, lines); });
}

// Cells of any size, the slow way.
struct AnyBitCells {
    int32_t x, width;
    std::vector<int16_t> sums;

    void add(const uint8_t *line)
    {
        AccumulateLine(sums.data(), int32_t(sums.size()), line, x, width, BitCountTable, 1, nullptr);
    }
};

void shrink_bits(CImage &image, const RECT &to, const CImage &source, const RECT &from, int32_t maxGray)
{
    const Cells cells(width_of(from), width_of(to));
    const int32_t qx = width_of(from) / width_of(to), qy = height_of(from) / height_of(to);
    const bool small = (qx + 1) * (qy + 1) < SMALL_CELL;
    if (EqualBitCells::can_count(cells.widths, qy + 1)) {
        EqualBitCells counts(from.left, cells.widths);
        count_bits(image, to, source, from, counts,
                   [&](uint8_t *out, int32_t lines) { counts.emit(out, lines, maxGray); });
    } else if (small && qx <= BlackCounts::WIDEST_CELL && qy < BlackCounts::MOST_LINES) {
        BlackCounts counts(from.left, cells.widths);
        std::vector<uint8_t> tables[2][2]; // by one more line, one more column
        for (int line = 0; line < 2; ++line)
            for (int column = 0; column < 2; ++column)
                tables[line][column] = levels((qx + column) * (qy + line), maxGray);
        count_bits(image, to, source, from, counts, [&](uint8_t *out, int32_t lines) {
            counts.emit(out, tables[lines - qy][0].data(), tables[lines - qy][1].data());
        });
    } else {
        const BitCells low(cells, qy, maxGray, small), high(cells, qy + 1, maxGray, small);
        AnyBitCells counts{from.left, width_of(from), std::vector<int16_t>(width_of(to))};
        count_bits(image, to, source, from, counts,
                   [&](uint8_t *out, int32_t lines) { (lines == qy ? low : high).emit(out, counts.sums); });
    }
}

// ---- grey and colour ----

// Values of a source line as bytes, one or three a pixel.
class ByteLine {
public:
    ByteLine(const CImage &source, const RECT &rect)
        : source_(source), rect_(rect), palette_(source.GetPaletteAddress()),
          channels_(source.BitsPerPixel() == 24 || palette_ ? 3 : 1)
    {
        if (source.BitsPerPixel() == 4 || palette_)
            line_.resize(size_t(channels_) * width_of(rect));
    }

    int32_t channels() const { return channels_; }

    const uint8_t *at(int32_t y)
    {
        const uint8_t *line = source_.GetLineAddress(y);
        if (line_.empty())
            return line + ptrdiff_t(rect_.left) * channels_;
        if (palette_)
            PalToRgbLine(line + rect_.left, line_.data(), width_of(rect_), palette_);
        else
            Gray4To8Line(line + rect_.left / 2, line_.data(), rect_.left % 2, width_of(rect_));
        return line_.data();
    }

private:
    const CImage &source_;
    const RECT rect_;
    const uint8_t *palette_;
    const int32_t channels_;
    std::vector<uint8_t> line_;
};

void add_line(std::vector<uint16_t> &sums, const uint8_t *line, bool first)
{
    uint16_t *sum = sums.data();
    if (first)
        std::copy_n(line, sums.size(), sum);
    else
        for (size_t i = 0, n = sums.size(); i < n; ++i)
            sum[i] += line[i];
}

// The columns of each cell together.
template <int Channels>
void merge_columns(const std::vector<uint16_t> &columns, const std::vector<uint16_t> &widths,
                   std::vector<uint32_t> &cells)
{
    const uint16_t *column = columns.data();
    uint32_t *cell = cells.data();
    for (uint16_t width : widths) {
        uint32_t sum[Channels] = {};
        for (; width > 0; --width)
            for (int i = 0; i < Channels; ++i)
                sum[i] += *column++;
        for (int i = 0; i < Channels; ++i)
            *cell++ = sum[i];
    }
}

// For small cells the inverse of the area, so that no pixel needs a division.
std::vector<uint16_t> divisors(const Cells &cells, int32_t lines, int32_t maxGray, bool small)
{
    std::vector<uint16_t> divisors = cells.areas(lines);
    if (small)
        for (uint16_t &area : divisors)
            area = uint16_t(maxGray * 256 / area);
    return divisors;
}

void shrink_bytes(CImage &image, const RECT &to, const CImage &source, const RECT &from, int32_t maxGray)
{
    const Cells cells(width_of(from), width_of(to));
    const int32_t qx = width_of(from) / width_of(to), qy = height_of(from) / height_of(to), n = width_of(to);
    const bool small = (qx + 1) * (qy + 1) < SMALL_CELL;
    const auto low = divisors(cells, qy, maxGray, small), high = divisors(cells, qy + 1, maxGray, small);
    const int32_t reverse = (image.GetFormat() ^ source.GetFormat()) & IMG_FORMAT_BGR;

    ByteLine line(source, from);
    const bool colored = line.channels() == 3;
    std::vector<uint16_t> columns(size_t(width_of(from)) * line.channels());
    std::vector<uint32_t> sums(size_t(n) * line.channels());
    const bool equal = small && cells.equal() && qx > 1 && qx <= WIDEST_EQUAL_CELL;
    EqualMeans means(equal ? n : 0, qx, line.channels(), reverse);
    for_line_groups(
        from, to, [&](int32_t y, bool first) { add_line(columns, line.at(y), first); },
        [&](int32_t y, int32_t lines) {
            uint8_t *out = image.GetLineAddress(y) + ptrdiff_t(to.left) * line.channels();
            const uint16_t *divisor = (lines == qy ? low : high).data();
            if (equal)
                return means.emit(out, columns, divisor[0]);
            (colored ? merge_columns<3> : merge_columns<1>)(columns, cells.widths, sums);
            if (small && colored)
                EmitMeanRecipLine24(out, sums.data(), divisor, n, reverse);
            else if (small)
                EmitMeanRecipLine8(out, sums.data(), divisor, n);
            else if (colored)
                EmitMeanLine24(out, sums.data(), divisor, n, maxGray, reverse);
            else
                EmitMeanLine8(out, sums.data(), divisor, n, maxGray);
        });
}

// ---- without shrinking ----

// The same pixels in the depth of the image, darkened to the highest level wanted.
int32_t copy_as_grey(CImage &image, const RECT &to, CImage &source, const RECT &from, uint16_t maxGray)
{
    CImage converted;
    if (!converted.ConvertImageArea(&source, image.BitsPerPixel(), &from))
        return 0;
    if (!image.CopyRect(&to, &converted, nullptr, IMG_STRETCH_DELETE))
        return 0;
    const int channels = image.BitsPerPixel() / 8, shift = std::countl_zero(uint8_t(maxGray));
    for (int32_t y = to.top; y < to.bottom; ++y)
        ShiftRightLine8(image.GetLineAddress(y) + ptrdiff_t(to.left) * channels, width_of(to) * channels, shift);
    return 1;
}

} // namespace

int32_t CImage::Scale2Gray(const RECT *rect, CImage *source, const RECT *sourceRect, uint16_t maxGray)
{
    const RECT to = *rect, from = *sourceRect;
    const int32_t depth = source->bitsPerPixel_;
    const bool colored = depth == 24 || source->palette_;
    if (!plain_depth(depth) || bitsPerPixel_ != (colored ? 24 : 8))
        return SetImgErrorCode(ZOV_IMG_DEPTH);
    if (width_of(to) < 1 || height_of(to) < 1)
        return SetImgErrorCode(ZOV_PARAMETER);
    if (!source->RectValidate(&from) || !RectValidate(&to))
        return 0;
    BitmapLock lock(this), sourceLock(source);
    if (!lock || !sourceLock)
        return 0;

    const SIZE area = {width_of(from), height_of(from)}, size = {width_of(to), height_of(to)};
    if (size.cx >= area.cx && size.cy >= area.cy) {
        if (size.cx == area.cx && size.cy == area.cy)
            return copy_as_grey(*this, to, *source, from, maxGray);
        CImage larger;
        const RECT whole = {0, 0, size.cx, size.cy};
        return larger.GetImageArea(source, &from, &size, IMG_STRETCH_DELETE) &&
               copy_as_grey(*this, to, larger, whole, maxGray);
    }
    if (size.cx > area.cx || size.cy > area.cy) { // larger in one direction only: that one first
        CImage larger;
        const SIZE both = {std::max(size.cx, area.cx), std::max(size.cy, area.cy)};
        if (!larger.GetImageArea(source, &from, &both, IMG_STRETCH_DELETE))
            return 0;
        const RECT whole = larger.Bounds();
        return Scale2Gray(&to, &larger, &whole, maxGray);
    }
    if (area.cx > int64_t(MOST_MERGED) * size.cx || area.cy > int64_t(MOST_MERGED) * size.cy) {
        CImage smaller;
        const SIZE half = {std::max(size.cx, area.cx / 128), std::max(size.cy, area.cy / 128)};
        if (!smaller.Create(half, Resolution(), bitsPerPixel_))
            return 0;
        const RECT whole = smaller.Bounds();
        return smaller.Scale2Gray(&whole, source, &from, maxGray) &&
               CopyRect(&to, &smaller, nullptr, IMG_STRETCH_DELETE);
    }
    (depth == 1 ? shrink_bits : shrink_bytes)(*this, to, *source, from, maxGray);
    return 1;
}
