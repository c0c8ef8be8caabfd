// A letter has sharp edges: it keeps its box when the photograph is cut into black and white at a lower level, too, where
// the lights of the photograph grow and run together. So the page is cut at several levels, and what keeps its box from one to
// the next is gathered. Print is what has the size of letters and stands in lines there.
//
// A title may lie across bright and dark parts: each letter is cut half-way between its own level and that of its ground.
// One on a light streak hangs together with it at all levels; it is what fills a gap between its neighbours.
#include "ImgProc/white_print/light_titles.h"

#include <algorithm>
#include <array>
#include <map>

#include "Ground/side_by_side.h"
#include "IMG/answers.h"
#include "IMG/image_calls.h"
#include "ImgProc/black_white/ink_blur.h"
#include "ImgProc/black_white/print_lines.h"
#include "ImgProc/white_print/dark_cells.h"
#include "imgproc.h"
#include "qvkit/kernels.h"
#include "rects.h"

namespace {

constexpr int CUT_LEVELS[] = {97, 94, 90, 85, 79, 70, 60, 48}; // hundredths of white, the highest first
constexpr size_t HIGHEST_CUTS = 3;                             // where next to nothing but print is light
constexpr size_t BLACK_CUT = 5;                                // where black print is dark, and most shades are not
constexpr int FEWEST_LETTERS = 6;                              // of a text
constexpr int LOWEST_LETTER = 30;                              // a thirtieth of an inch

// All that is darker than the level becomes black.
std::unique_ptr<CImage> cut_at(CImage *grey, int level, int32_t enhancement)
{
    std::unique_ptr<CImage> cut(check(ImageNew()));
    check_code(ImgConvert2BW(grey, IMG_CONV_SET, 50, uint16_t(level), enhancement, cut.get()));
    return cut;
}

using Segmentation = int32_t (*)(CImage *, const RECT *, SegmentCallback, void *);

std::vector<RECT> shapes_in(CImage *cut, const RECT &area, Segmentation segmentation)
{
    std::vector<RECT> found;
    check(segmentation(
        cut, &area,
        [](const RECT *box, int32_t, int32_t, void *user) {
            static_cast<std::vector<RECT> *>(user)->push_back(*box);
            return 1;
        },
        &found));
    return found;
}

std::vector<RECT> light_shapes(CImage *cut, const RECT &area) { return shapes_in(cut, area, ImageSegmentation0); }

// Where photographs may be.
std::vector<RECT> dark_areas(CImage *cut)
{
    const DarkCells cells(LockedPixels(cut), cut->YRes());
    std::vector<RECT> areas;
    for (const DarkRegion &region : cells.regions())
        if (Width(region.bounds) >= DarkCells::PER_INCH && Height(region.bounds) >= DarkCells::PER_INCH / 2)
            areas.push_back(cells.in_pixels(region.bounds));
    return areas;
}

class Cut {
public:
    Cut() = default;
    Cut(std::unique_ptr<CImage> page, const std::vector<RECT> &areas) : page_(std::move(page))
    {
        constexpr int DOT = 150; // a hundred-and-fiftieth of an inch; the highest letters are an inch
        const int lowest = std::max(2, page_->YRes() / DOT), highest = page_->YRes();
        for (const RECT &area : areas)
            for (const RECT &shape : light_shapes(page_.get(), area))
                if (Height(shape) >= lowest && Height(shape) <= highest && Width(shape) <= 2 * highest)
                    shapes_.push_back(shape);
        std::sort(shapes_.begin(), shapes_.end(), [](const RECT &a, const RECT &b) { return a.left < b.left; });
    }

    CImage *page() const { return page_.get(); }
    const std::vector<RECT> &shapes() const { return shapes_; } // from left to right

    // What a shape of a higher cut has become here, or null where it grew.
    const RECT *find(const RECT &other) const
    {
        constexpr int BLUR = 8; // an eighth of its height
        const int grown = std::max(2, Height(other) / BLUR);
        auto i = std::lower_bound(shapes_.begin(), shapes_.end(), other.left - grown,
                                  [](const RECT &r, int left) { return r.left < left; });
        for (; i != shapes_.end() && i->left <= other.left; ++i)
            if (Contains(*i, other) && Contains(Widened(other, grown), *i))
                return &*i;
        return nullptr;
    }

private:
    std::unique_ptr<CImage> page_;
    std::vector<RECT> shapes_;
};

struct Shape {
    RECT box;
    int lowest, highest; // levels at which it is whole
};

struct Title {
    RECT box; // with room around the letters
    std::vector<Shape> shapes;
};

// The room around a text ends half-way to the next one.
RECT kept_from(RECT around, const RECT &text, const RECT &other)
{
    if (OverlapAcross(around, other)) {
        if (other.top >= text.bottom)
            around.bottom = std::min(around.bottom, (other.top + text.bottom) / 2);
        if (other.bottom <= text.top)
            around.top = std::max(around.top, (other.bottom + text.top + 1) / 2);
    }
    if (OverlapDown(around, other)) {
        if (other.left >= text.right)
            around.right = std::min(around.right, (other.left + text.right) / 2);
        if (other.right <= text.left)
            around.left = std::max(around.left, (other.right + text.left + 1) / 2);
    }
    return around;
}

class LightLetters {
public:
    LightLetters(CImage *grey, int white) : bands_(size_t(grey->Height() / BAND + 1)), resolution_(grey->YRes())
    {
        constexpr size_t COUNT = std::size(CUT_LEVELS);
        std::array<std::unique_ptr<CImage>, COUNT> pages;
        each_beside(COUNT, [&](size_t i) { pages[i] = cut_at(grey, white * CUT_LEVELS[i] / 100, IMG_RESENH_NO); });
        const std::vector<RECT> areas = dark_areas(pages[HIGHEST_CUTS - 1].get());
        cuts_.resize(COUNT);
        each_beside(COUNT, [&](size_t i) { cuts_[i] = Cut(std::move(pages[i]), areas); });
        for (size_t i = cuts_.size() - 1; i > 0; --i)
            for (const RECT &shape : cuts_[i - 1].shapes())
                if (const RECT *same = cuts_[i].find(shape); same && !is_known(shape, CUT_LEVELS[i - 1]))
                    add({*same, CUT_LEVELS[i], CUT_LEVELS[i - 1]});
    }

    std::vector<Title> titles()
    {
        std::vector<RECT> sure = lines();
        std::erase_if(sure, [&](const RECT &line) { return lies_in_dark_print(line); });
        if (sure.empty())
            return {};
        add_touched(sure);
        for (const RECT &line : lines())
            fill_gaps(line);
        std::vector<Title> found;
        const std::vector<PrintLines::Text> texts = print().texts();
        for (const PrintLines::Text &text : texts) {
            if (std::none_of(sure.begin(), sure.end(), [&](const RECT &line) { return Overlap(line, text.rect); }))
                continue;
            RECT box = Intersect(Widened(text.rect, text.height / 4), cuts_[0].page()->Bounds());
            if (!lies_on_dark(text.rect, box))
                continue;
            for (const PrintLines::Text &other : texts)
                box = kept_from(box, text.rect, other.rect);
            for (size_t i = 0; i < found.size();) // lines of one text, or words within it
                if (Overlap(found[i].box, box)) {
                    box = Hull(box, found[i].box);
                    found.erase(found.begin() + ptrdiff_t(i));
                    i = 0;
                } else {
                    ++i;
                }
            found.push_back({box, {}});
        }
        for (Title &title : found)
            std::copy_if(shapes_.begin(), shapes_.end(), std::back_inserter(title.shapes),
                         [&](const Shape &shape) { return Contains(title.box, shape.box); });
        return found;
    }

private:
    // The white in black letters stands in lines, too, where the paper is shaded.
    bool lies_in_dark_print(const RECT &line) const
    {
        constexpr int HIGHEST = 3, LONGEST = 6; // heights of the line: letters, and those that touch
        const int height = Height(line);
        const RECT around = Intersect(Widened(line, LONGEST * height, HIGHEST * height), cuts_[0].page()->Bounds());
        std::vector<RECT> dark = shapes_in(cuts_[BLACK_CUT].page(), around, ImageSegmentation);
        std::erase_if(dark, [&](const RECT &r) {
            return Height(r) < height / 2 || Height(r) > HIGHEST * height || Width(r) > LONGEST * height;
        });
        int light = 0, within = 0;
        for (const Shape &shape : shapes_)
            if (is_letter(shape.box) && Contains(line, shape.box)) {
                ++light;
                within += std::any_of(dark.begin(), dark.end(), [&](const RECT &r) { return Contains(r, shape.box); });
            }
        return 4 * within >= light;
    }

    // The pieces of a striped paper between ruling lines stand in lines, but there is as much white around them.
    bool lies_on_dark(const RECT &text, const RECT &box) const
    {
        constexpr int LEAST = 60; // hundredths of what lies around the text
        const LockedPixels page(cuts_[HIGHEST_CUTS - 1].page());
        return 100 * (black_pixels(page, box) - black_pixels(page, text)) > LEAST * (Area(box) - Area(text));
    }

    void add(const Shape &shape)
    {
        for (int band = shape.box.top / BAND; band <= (shape.box.bottom - 1) / BAND; ++band)
            bands_[size_t(band)].push_back(shapes_.size());
        shapes_.push_back(shape);
    }

    // What was found at a lower level may go up to this one.
    bool is_known(const RECT &shape, int level)
    {
        bool known = false;
        for (int band = shape.top / BAND; band <= (shape.bottom - 1) / BAND; ++band)
            for (const size_t i : bands_[size_t(band)])
                if (Shape &other = shapes_[i]; Overlap(other.box, shape)) {
                    known = true;
                    if (Contains(other.box, shape) && 2 * Height(shape) > Height(other.box))
                        other.highest = std::max(other.highest, level);
                }
        return known;
    }

    bool is_letter(const RECT &r) const
    {
        return LOWEST_LETTER * Height(r) >= resolution_ && Width(r) <= 2 * Height(r);
    }

    PrintLines print() const
    {
        std::vector<RECT> letters;
        for (const Shape &shape : shapes_)
            if (is_letter(shape.box))
                letters.push_back(shape.box);
        return PrintLines(std::move(letters));
    }

    // Of texts with enough letters.
    std::vector<RECT> lines() const
    {
        const PrintLines all = print();
        std::vector<PrintLines::Text> texts = all.texts();
        std::erase_if(texts, [](const PrintLines::Text &text) { return text.letters < FEWEST_LETTERS; });
        std::vector<RECT> found;
        for (const PrintLines::Line &line : all.lines)
            if (std::any_of(texts.begin(), texts.end(),
                            [&](const PrintLines::Text &text) { return Contains(text.rect, line.rect); }))
                found.push_back(line.rect);
        return found;
    }

    // Letters that a light of the photograph touches are whole at the highest levels only.
    void add_touched(const std::vector<RECT> &lines)
    {
        const auto stands_on = [](const RECT &line, const RECT &shape) {
            const int reach = Height(line) / 8;
            return shape.top >= line.top - reach && shape.bottom <= line.bottom + reach &&
                   2 * Height(shape) > Height(line);
        };
        for (size_t i = 0; i < HIGHEST_CUTS; ++i)
            for (const RECT &shape : cuts_[i].shapes())
                if (is_letter(shape) &&
                    std::any_of(lines.begin(), lines.end(), [&](const RECT &line) { return stands_on(line, shape); }) &&
                    !is_known(shape, CUT_LEVELS[i]))
                    add({shape, CUT_LEVELS[i], CUT_LEVELS[i]});
    }

    void fill_gaps(const RECT &line)
    {
        constexpr int NARROWEST = 8; // an eighth of the line's height
        std::vector<RECT> letters;
        for (const Shape &shape : shapes_)
            if (Contains(line, shape.box) && 3 * Height(shape.box) > Height(line))
                letters.push_back(shape.box);
        std::sort(letters.begin(), letters.end(), [](const RECT &a, const RECT &b) { return a.left < b.left; });
        int right = line.left;
        for (const RECT &letter : letters) {
            const RECT gap = {right + 1, line.top, letter.left - 1, line.bottom};
            right = std::max(right, int(letter.right));
            if (NARROWEST * Width(gap) < Height(line))
                continue;
            for (const RECT &piece : light_shapes(cuts_[0].page(), gap))
                if (2 * Height(piece) > Height(line))
                    add({piece, CUT_LEVELS[0], CUT_LEVELS[0]});
        }
    }

    static constexpr int BAND = 32; // pixels

    std::vector<Cut> cuts_;
    std::vector<Shape> shapes_;
    std::vector<std::vector<size_t>> bands_; // of the page, with their shapes: a photograph has thousands
    const int resolution_;
};

// Each pixel becomes the mean of itself and its neighbours: close below white, the noise of the paper would show.
void soften(CImage *grey)
{
    const LockedPixels page(grey);
    const int width = int(page.width), last = int(page.height) - 1;
    std::array<std::vector<int>, 3> sums; // of three pixels, in three lines
    const auto add_line = [&](int y) {
        const uint8_t *line = page.line(std::clamp(y, 0, last));
        std::vector<int> &sum = sums[size_t(y + 3) % 3];
        sum.resize(size_t(width));
        for (int x = 0; x < width; ++x)
            sum[size_t(x)] = line[std::max(0, x - 1)] + line[x] + line[std::min(width - 1, x + 1)];
    };
    add_line(-1);
    add_line(0);
    for (int y = 0; y <= last; ++y) {
        add_line(y + 1);
        uint8_t *line = page.line(y);
        for (size_t x = 0; x < size_t(width); ++x)
            line[x] = uint8_t((sums[0][x] + sums[1][x] + sums[2][x] + 4) / 9);
    }
}

using ImagePointer = std::unique_ptr<CImage>;

// The page that was cut into black and white, and how it was made.
struct Page {
    CImage *source;
    SIZE size; // of its black-and-white image
    int32_t enhancement;
    int white;
    ImagePointer (*greys)(CImage *source, const RECT &part);
};

ImagePointer greys_of_scan(CImage *source, const RECT &part)
{
    ImagePointer greys(check(ImageNew()));
    check(greys->ConvertImageArea(source, 8, &part));
    return greys;
}

// On a black-and-white page, how far a dot spreads its grey.
double spread_of_dots(const CImage &page) { return page.XRes() / 300.0; }

ImagePointer greys_of_dots(CImage *source, const RECT &part)
{
    ImagePointer greys(check(ImageNew()));
    check(greys->Create({Width(part), Height(part)}, source->Resolution(), 8));
    const LockedPixels from(source), to(greys.get());
    in_bands(to.height, [&](int first, int end) {
        const std::vector<uint8_t> ink =
            blur(from, {part.left, part.top + first, part.right, part.top + end}, spread_of_dots(*source));
        const uint8_t *share = ink.data();
        for (int y = first; y < end; ++y, share += to.width)
            std::transform(share, share + to.width, to.line(y),
                           [](uint8_t ofInk) { return uint8_t(255 - 255u * ofInk / unsigned(LEVELS)); });
    });
    return greys;
}

// The source is so many times larger than the one on which the title was found.
DarkGround ground_of(const Title &title, const Page &page, int larger)
{
    constexpr int BYTE = 16; // pixels: whole bytes also where half as many are added
    const int halves = (4 * page.size.cx + page.source->Width()) / (2 * page.source->Width()); // of the source's size
    const auto on_source = [&](const RECT &r) {
        return RECT{r.left * larger, r.top * larger, r.right * larger, r.bottom * larger};
    };
    const RECT box = on_source(title.box);
    const RECT part =
        Intersect({box.left / BYTE * BYTE, box.top / 2 * 2, box.right, box.bottom}, page.source->Bounds());
    const auto on_page = [&](int v) { return v * halves / 2; };
    const POINT corner = {on_page(part.left), on_page(part.top)};
    const SIZE size = {std::min(on_page(part.right), int(page.size.cx)) - corner.x,
                       std::min(on_page(part.bottom), int(page.size.cy)) - corner.y};
    const auto in_part = [&](const RECT &r) {
        return Intersect({on_page(r.left) - corner.x, on_page(r.top) - corner.y, on_page(r.right) - corner.x,
                          on_page(r.bottom) - corner.y},
                         {0, 0, size.cx, size.cy});
    };
    const ImagePointer source = page.greys(page.source, part);
    soften(source.get());
    std::map<int, BitPlane> levels; // and the boxes of what is cut at each
    for (const Shape &shape : title.shapes)
        levels.try_emplace((shape.lowest + shape.highest) / 2, size.cx, size.cy)
            .first->second.fill(in_part(Widened(on_source(shape.box), larger - 1)));
    BitPlane whole(size.cx, size.cy), print(size.cx, size.cy);
    const RECT inPart = in_part(box);
    whole.fill(inPart);
    for (const auto &[level, boxes] : levels) {
        const std::unique_ptr<CImage> cut = cut_at(source.get(), page.white * level / 100, page.enhancement);
        if (cut->Width() >= size.cx && cut->Height() >= size.cy)
            print |= boxes.without(BitPlane(LockedPixels(cut.get()), {0, 0, size.cx, size.cy}));
    }
    const auto on_whole = [&](const RECT &r) {
        return RECT{r.left + corner.x, r.top + corner.y, r.right + corner.x, r.bottom + corner.y};
    };
    DarkGround ground = {on_whole(inPart), on_whole({0, 0, size.cx, size.cy}), std::move(whole), std::move(print),
                         Area(inPart)};
    ground.isTitle = true;
    return ground;
}

// Half as many dots per inch show letters well enough.
int times_smaller(const CImage &source)
{
    constexpr int FINE = 250; // dots per inch
    return source.YRes() >= FINE && std::min(source.Width(), source.Height()) > 1 ? 2 : 1;
}

ImagePointer made_smaller(CImage *source)
{
    const int times = times_smaller(*source);
    const SIZE size = {source->Width() / times, source->Height() / times};
    ImagePointer smaller(check(ImageNew()));
    check(smaller->GetImageArea(source, nullptr, &size, IMG_STRETCH_GRAY));
    return greys_of_scan(smaller.get(), smaller->Bounds());
}

std::vector<DarkGround> titles_on(CImage *smaller, const Page &page)
{
    std::vector<DarkGround> found;
    for (const Title &title : LightLetters(smaller, page.white).titles())
        found.push_back(ground_of(title, page, times_smaller(*page.source)));
    return found;
}

} // namespace

std::vector<DarkGround> find_light_titles(CImage *source, SIZE page, int32_t enhancement, int white)
{
    return titles_on(made_smaller(source).get(), {source, page, enhancement, white, greys_of_scan});
}

std::vector<DarkGround> find_light_titles_in_dots(CImage *source, SIZE page)
{
    const ImagePointer smaller = made_smaller(greys_of_dots(source, source->Bounds()).get());
    return titles_on(smaller.get(), {source, page, IMG_RESENH_NO, 255, greys_of_dots});
}
