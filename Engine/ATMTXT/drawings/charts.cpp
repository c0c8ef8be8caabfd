// The block around a drawing is judged as a whole: how much of it is drawn, and whether its words are names.
#include "ATMTXT/drawings/charts.h"

#include <algorithm>

#include "ATMTXT/drawings/labels.h"
#include "ATMTXT/drawings/picture_lists.h"
#include "ATMTXT/drawings/surroundings.h"
#include "rects.h"

namespace atm {

namespace {

// Per cent of a whole.
bool fills(const RECT &part, int share, const RECT &whole) { return 100 * Area(part) > share * Area(whole); }

// That of an invoice stands above its number and date; a chart has names beside or above it, too.
bool is_emblem(const RECT &drawn, const RECT &block)
{
    return 10 * (drawn.top - block.top) < Height(block) && 5 * Height(drawn) < 3 * Height(block);
}

} // namespace

void add_joined(std::vector<RECT> &drawings, RECT drawing)
{
    for (size_t i = 0; i < drawings.size();) {
        if (!Overlap(drawings[i], drawing)) {
            ++i;
            continue;
        }
        drawing = Hull(drawing, drawings[i]);
        drawings.erase(drawings.begin() + std::ptrdiff_t(i));
        i = 0;
    }
    drawings.push_back(drawing);
}

bool is_as_large_as_chart(const RECT &rect, int resolution)
{
    return 4 * std::min(Width(rect), Height(rect)) > 3 * resolution;
}

bool Charts::is_in_list(const RECT &drawing) const
{
    std::vector<RECT> pictures = pictures_of(page_);
    pictures.insert(pictures.end(), found_.drawings.begin(), found_.drawings.end());
    return is_of_list(drawing, pictures, page_);
}

// All up to the next text, with areas that are too pale for the black-and-white page.
RECT Charts::block_around(const RECT &drawing, const Surroundings &surroundings) const
{
    if (names_.is_on_text(drawing) || is_in_list(drawing) || names_.are_rows_beside(drawing))
        return {};
    const RECT block = surroundings.with(drawing), pale = pictures_.with_pale_parts(block);
    const RECT all = SameRect(pale, block) ? block : surroundings.with(pale);
    return surroundings.is_free(all) ? all : block;
}

std::vector<RECT> Charts::with_surroundings() const
{
    std::vector<RECT> parts = found_.drawings, charts, others;
    parts.insert(parts.end(), found_.pictures.begin(), found_.pictures.end());
    parts.insert(parts.end(), found_.panels.begin(), found_.panels.end());
    std::vector<RECT> apart = found_.tables;
    for (const RECT &picture : found_.photographs) // bars, slices and maps may be taken for such
        (pictures_.has_few_shades(picture) ? parts : apart).push_back(picture);
    std::stable_sort(parts.begin(), parts.end(), [](const RECT &a, const RECT &b) { return Area(a) > Area(b); });
    const Surroundings surroundings(ink_, names_, parts, apart, ink_.of_page({0, 0, page_.resolution, 1}).right);
    for (const RECT &part : parts) {
        if (std::any_of(charts.begin(), charts.end(), [&](const RECT &chart) { return Contains(chart, part); }))
            continue;
        const auto is_part = [&](const RECT &other) { return SameRect(other, part); };
        const bool isDrawing = std::any_of(found_.drawings.begin(), found_.drawings.end(), is_part),
                   isPhotograph = std::any_of(found_.photographs.begin(), found_.photographs.end(), is_part);
        const RECT block = block_around(part, surroundings);
        const bool meetsOthers =
            std::any_of(apart.begin(), apart.end(), [&](const RECT &other) { return Overlap(block, other); });
        if (!meetsOthers && is_chart(block, parts, isDrawing) &&
            (!isPhotograph || names_.have_legend(block, part, pictures_, true)))
            add_joined(charts, block);
        else if (isDrawing)
            others.push_back(names_.with_unread(with_cut_parts(part)));
    }
    for (const RECT &chart : charts)
        add_joined(others, chart);
    return others;
}

// Strokes and boxes that it cuts.
RECT Charts::with_cut_parts(const RECT &drawing) const
{
    const bool mayBeChart = is_as_large_as_chart(drawing, page_.resolution) && !is_in_list(drawing) &&
                            names_.tell_drawing(drawing, pictures_);
    const RECT all = with_panels(mayBeChart ? pictures_.with_cut_strokes(drawing) : drawing);
    return Empty(with_labels(all, Words::IN_BOXES, page_)) ? drawing : all; // it reaches into text
}

RECT Charts::with_panels(RECT drawing) const
{
    for (const Shade &panel : page_.shades) {
        if (Overlap(drawing, panel.rect) && 4 * Area(panel.rect) < Area(drawing))
            drawing = Hull(drawing, panel.rect);
    }
    return drawing;
}

// What is drawn in a block, however small its parts are.
struct Charts::Drawn {
    RECT rect{};
    int besides = 0; // strokes
};

Charts::Drawn Charts::drawn_in(const RECT &block, const RECT &core) const
{
    Drawn drawn{core};
    for (const Shade &panel : page_.shades) {
        if (Contains(Widened(block, 2), panel.rect))
            drawn.rect = Hull(drawn.rect, panel.rect);
    }
    const RECT cells = ink_.of_page(block), inner = ink_.of_page(core);
    const int inch = ink_.of_page({0, 0, page_.resolution, 1}).right;
    for (const Stroke &stroke : found_.strokes) {
        if (stroke.free < 2 || !Contains(cells, stroke.rect))
            continue;
        drawn.besides += !Overlap(stroke.rect, inner);
        if (4 * std::max(Width(stroke.rect), Height(stroke.rect)) > inch)
            drawn.rect = Hull(drawn.rect, Intersect(ink_.on_page(stroke.rect), block));
    }
    return drawn;
}

bool Charts::is_chart(const RECT &block, const std::vector<RECT> &drawings, bool isDrawing) const
{
    constexpr int MOST_OF_PAGE = 75, ALL = 80, LEAST = 12, FIFTH = 20, HALF = 50; // per cent
    constexpr int MOST_LETTERS = 200, FEWEST_NAMES = 4, FEWEST_STROKES = 3;
    constexpr int LEAST_SHARE = 4; // of an inch
    const RECT sheet{0, 0, page_.size.cx, page_.size.cy};
    if (!is_as_large_as_chart(block, page_.resolution) || fills(block, MOST_OF_PAGE, sheet) ||
        !names_.tell_drawing(block, pictures_))
        return false;
    RECT core{};
    std::vector<RECT> apart;
    for (const RECT &drawing : drawings) {
        if (!Contains(Widened(block, 2), drawing))
            continue;
        core = Hull(core, drawing);
        if (LEAST_SHARE * std::min(Width(drawing), Height(drawing)) > page_.resolution) // else dust, or a letter
            add_joined(apart, drawing);
    }
    if (apart.size() > 1 && !names_.have_legend(block, core, pictures_)) // each with words of its own
        return false;
    const Names::Count names = names_.count_in(block, core);
    if (names.letters > MOST_LETTERS) // a page of text that was hard to read
        return false;
    if (fills(core, ALL, block)) // a picture that the layout found is one already
        return names.apart > 1 || (isDrawing && names.beside == names.unread);
    if (!fills(core, LEAST, block) ||            // the emblem of a letter, between addresses
        3 * names.unread > 2 * names.beside + 1) // handwriting
        return false;
    const Drawn drawn = drawn_in(block, core);
    if (names.apart >= FEWEST_NAMES)
        return fills(drawn.rect, FIFTH, block) && !is_emblem(drawn.rect, block); // else a stamp, for instance
    // Fewer names may be a caption or an address, unless numbers or a legend are among them.
    const bool hasNames =
        names.apart >= FEWEST_NAMES - 1 || names.numbers > 0 || names_.have_legend(block, core, pictures_);
    return (hasNames && fills(drawn.rect, HALF, block)) ||
           (names.apart > 0 && drawn.besides >= FEWEST_STROKES && fills(drawn.rect, ALL, block));
}

} // namespace atm
