// The black-and-white page is looked at in cells. Those with ink that no letter, photograph, table or dark panel explains are
// joined to strokes, and strokes that lie near each other to drawings. Ruling lines belong to a drawing that they touch, but make
// none. What else belongs to a chart or a diagram is looked for around these.
#include "ATMTXT/drawings/drawings.h"

#include <algorithm>
#include <cstdlib>
#include <string>

#include "ATMTXT/drawings/arrows.h"
#include "ATMTXT/drawings/bars.h"
#include "ATMTXT/drawings/charts.h"
#include "ATMTXT/drawings/drawn_pictures.h"
#include "ATMTXT/drawings/labels.h"
#include "ATMTXT/drawings/names.h"
#include "ATMTXT/drawings/networks.h"
#include "ATMTXT/drawings/picture_lists.h"
#include "ATMTXT/drawings/scattered_marks.h"
#include "ATMTXT/drawings/table_ink.h"
#include "ATMTXT/drawings/tones.h"
#include "ATMTXT/unread_print.h"
#include "ATMTXT/wanted_ink.h"
#include "imgapi.h"
#include "rects.h"

namespace atm {

namespace {

struct Drawing {
    RECT rect{}; // cells
    int free = 0;
    bool ofRules = false; // most of it: a plan, or a form
    std::vector<Stroke> parts{};
};

Drawing together(const Drawing &a, const Drawing &b)
{
    Drawing both{Hull(a.rect, b.rect), a.free + b.free, a.ofRules && b.ofRules, a.parts};
    both.parts.insert(both.parts.end(), b.parts.begin(), b.parts.end());
    return both;
}

// Strokes that lie near each other, and the ruling lines beside them that are no longer than such a drawing would have them. Those of
// a headline run on over other columns.
template <class IsPrint>
std::vector<Drawing> join(const std::vector<Stroke> &strokes, int near, int inch, IsPrint is_print)
{
    constexpr int RULE_SHARE = 8, MOST_GROWN = 3; // times the area, by a line
    constexpr int LEAST_STROKE = 5;               // parts of an inch
    std::vector<Drawing> drawings;
    std::vector<RECT> rules;
    for (const Stroke &stroke : strokes) {
        if (LEAST_STROKE * std::max(Width(stroke.rect), Height(stroke.rect)) <= inch)
            continue;
        const bool ofRules = stroke.free <= stroke.rules / RULE_SHARE,
                   isNet = 4 * stroke.free > inch && std::min(Width(stroke.rect), Height(stroke.rect)) > inch;
        if (!ofRules || isNet)
            drawings.push_back({stroke.rect, stroke.free, ofRules, {stroke}});
        else
            rules.push_back(stroke.rect);
    }
    for (size_t i = 0; i < drawings.size();) {
        Drawing &drawing = drawings[i];
        const RECT reach = Widened(drawing.rect, near);
        const auto other = std::find_if(drawings.begin(), drawings.end(), [&](const Drawing &other) {
            return &other != &drawing && Overlap(reach, other.rect);
        });
        const auto rule = std::find_if(rules.begin(), rules.end(), [&](const RECT &rule) {
            return Overlap(reach, rule) && !Contains(drawing.rect, rule) && !Contains(rule, drawing.rect) &&
                   Area(Hull(drawing.rect, rule)) <= MOST_GROWN * Area(drawing.rect) && !is_print(drawing.rect);
        });
        if (other != drawings.end()) {
            drawing = together(drawing, *other);
            drawings.erase(other);
            i = 0;
        } else if (rule != rules.end()) {
            drawing.rect = Hull(drawing.rect, *rule);
            rules.erase(rule);
            i = 0;
        } else {
            ++i;
        }
    }
    return drawings;
}

// Dots, and letters that were not read.
RECT with_small_strokes(RECT drawing, const std::vector<Stroke> &strokes, int near)
{
    constexpr int ROUNDS = 2; // dust around it goes no further
    for (int round = 0; round < ROUNDS; ++round) {
        const RECT reach = Widened(drawing, near);
        for (const Stroke &stroke : strokes) {
            if (stroke.free > 1 && Overlap(reach, stroke.rect) &&
                std::max(Width(stroke.rect), Height(stroke.rect)) <= 2 * near)
                drawing = Hull(drawing, stroke.rect);
        }
    }
    return drawing;
}

// Takes the place of all that it covers.
bool replace(std::vector<RECT> &drawings, const RECT &all)
{
    if (Empty(all))
        return false;
    add_joined(drawings, all);
    return true;
}

// Parts of a chart that stand beside each other on one line, as its bars do.
void join_neighbours(std::vector<RECT> &drawings, const Page &page)
{
    constexpr int SAME_FOOT_SHARE = 12, NEAR_SHARE = 2; // of an inch
    const auto stand_beside = [&](const RECT &left, const RECT &right) {
        return std::abs(left.bottom - right.bottom) <= page.resolution / SAME_FOOT_SHARE && left.right <= right.left &&
               right.left - left.right <= page.resolution / NEAR_SHARE;
    };
    const std::vector<RECT> all = drawings;
    for (const RECT &left : all) {
        for (const RECT &right : all) {
            if (stand_beside(left, right) && replace(drawings, with_labels(Hull(left, right), Words::LABELS, page)))
                return join_neighbours(drawings, page);
        }
    }
}

// Shadows of folds and covers, at the edge of a scan.
bool is_shadow(const RECT &rect, const Page &page)
{
    constexpr int EDGE_SHARE = 10; // of an inch
    const RECT inner = Widened({0, 0, page.size.cx, page.size.cy}, -page.resolution / EDGE_SHARE);
    return !Contains(inner, rect) && std::min(Width(rect), Height(rect)) < page.resolution;
}

// With what is too pale for the black-and-white page, unless that reaches into text or a panel beside it.
RECT whole(const RECT &place, Words words, const DrawnPictures &pictures, const Page &page)
{
    const RECT grown = pictures.with_pale_parts(place);
    const bool meetsPanel = std::any_of(page.shades.begin(), page.shades.end(), [&](const Shade &shade) {
        return Overlap(grown, shade.rect) &&
               (shade.lightPrint || !Contains(Widened(grown, 2), shade.rect)); // a pie may look like one
    });
    const RECT all = meetsPanel ? RECT{} : with_labels(grown, words, page);
    const RECT labelled = Empty(all) ? with_labels(place, words, page) : all;
    // Words beside a photograph, as in the rows of a list, may have been read with strokes of it.
    return Empty(labelled) || pictures.is_drawn(place) ? labelled : with_zones(place, page);
}

// Whether it is nothing but a picture that the layout has found.
bool is_picture_of_layout(const RECT &drawing, const Page &page)
{
    const auto covers = [&](const Zone &zone) {
        return zone.graphic() && 10 * Area(Intersect(zone.rect, drawing)) > 9 * Area(drawing);
    };
    const auto stands_on = [&](const Line &line) { return Overlap(page.box_of(line), drawing); };
    return std::any_of(page.zones.begin(), page.zones.end(), covers) &&
           std::none_of(page.lines.begin(), page.lines.end(), stands_on);
}

class DrawingSearch {
public:
    DrawingSearch(CImage &image, CImage &bits, const Page &page)
        : page_(page), bits_(bits), wanted_(wanted_ink(image, bits, page)), cells_(wanted_.ink), all_(cells_),
          pictures_(image, page.resolution), names_(page, pictures_), bounds_(image.Bounds()),
          inch_(cells_.of_page({0, 0, page.resolution, 1}).right), aroundLetters_(page.resolution / 100)
    {
        scattered_ = find_scattered_marks(cells_, bits, page, inch_);
        for (const RECT &rule : page.rules)
            cells_.mark(Widened(rule, aroundLetters_), Ink::RULE);
        for (int i = 0; i < page.letterCount; ++i) {
            if (const RECT box = box_of(page.letters[i]); !Empty(box))
                take_out(box);
        }
        add_tones(cells_, wanted_, pictures_, page.shades, inch_);
        each_cell(cells_.all(), [&](int x, int y) {
            if (cells_.at(x, y) != Ink::NONE)
                all_.at(x, y) = Ink::FREE;
        });
        networks_ = find_networks(cells_, find_arrow_heads(image, bits, page.rules), pictures_, page);
    }

    Drawings find()
    {
        constexpr int NEAR_SHARE = 8; // of an inch
        std::vector<Stroke> drawn = take_pictures();
        take_panels();
        const std::vector<RECT> inCells = take_tables(drawn);
        for (const RECT &marks : scattered_)
            drawn.push_back({marks, inch_, 0});
        const Cells ink = cells_;
        found_.strokes = with_joined_bars(take_strokes(cells_, cells_.all()), inch_);
        drawn.insert(drawn.end(), found_.strokes.begin(), found_.strokes.end());
        const auto take = [&](const Drawing &drawing) {
            const int width = Width(drawing.rect), height = Height(drawing.rect);
            if (4 * std::min(width, height) < inch_ || 2 * std::max(width, height) < inch_ ||
                4 * drawing.free < inch_ || is_corner_of_frame(ink, drawing.rect, inch_))
                return true;
            const RECT place = cells_.on_page(with_small_strokes(drawing.rect, found_.strokes, inch_ / NEAR_SHARE));
            const RECT rect = whole(place, drawing.ofRules ? Words::BETWEEN_RULES : Words::LABELS, pictures_, page_);
            if (holds_list(rect, drawing.ofRules || holds_photograph(rect) ? 1 : 2, page_))
                return false;
            const bool isSeen =
                is_picture_of_layout(rect, page_) && rect.bottom < page_.size.cy; // no text has room below
            if (!Empty(rect) && !isSeen && !is_shadow(place, page_))
                add_joined(found_.drawings, rect);
            return !Empty(rect);
        };
        const auto is_print = [this](const RECT &drawing) { return is_print_left_out(drawing); };
        for (const Drawing &drawing : join(drawn, inch_ / NEAR_SHARE, inch_, is_print)) {
            if (take(drawing) || drawing.parts.size() < 2)
                continue;
            for (const Stroke &part : drawing.parts) // text stands between them
                take({part.rect, part.free, part.free <= part.rules});
        }
        for (const RECT &network : networks_) {
            if (!is_in_table(network))
                replace(found_.drawings, with_labels(network, Words::IN_BOXES, page_));
        }
        join_neighbours(found_.drawings, page_);
        std::vector<RECT> whole = inCells;
        for (const RECT &drawing : Charts(page_, all_, pictures_, names_, found_).with_surroundings())
            add_joined(whole, Intersect(Widened(drawing, aroundLetters_), bounds_));
        Drawings all{std::move(whole)};
        for (const RECT &place : all.places) {
            const std::vector<RECT> texts = names_.ends_in(place);
            all.texts.insert(all.texts.end(), texts.begin(), texts.end());
        }
        return all;
    }

private:
    void take_out(const RECT &place) { cells_.mark(Widened(place, aroundLetters_), Ink::NONE); }

    // By a host that gave it no zone. `place` in cells.
    bool is_print_left_out(const RECT &place) const
    {
        return std::ranges::none_of(page_.zones,
                                    [&](const Zone &zone) { return Overlap(cells_.of_page(zone.rect), place); }) &&
               holds_print(Pixels(bits_), pixels_of(place, bits_), Cells::SIZE * inch_);
    }

    // Curves, bars or slices: a chart may have a ground of its own.
    bool has_drawing(const RECT &panel) const
    {
        if (!is_as_large_as_chart(panel, page_.resolution)) // the title row of a table
            return false;
        const RECT all = cells_.of_page(panel);
        Cells ink = cells_;
        const std::vector<Stroke> strokes = take_strokes(ink, all);
        return std::any_of(strokes.begin(), strokes.end(), [&](const Stroke &stroke) {
            const RECT &r = stroke.rect;
            const bool isGround =
                (10 * Width(r) > 9 * Width(all) || 10 * Height(r) > 9 * Height(all)) && 4 * stroke.free > 3 * Area(r);
            return stroke.free > stroke.rules && 4 * std::min(Width(r), Height(r)) > inch_ && !isGround;
        });
    }

    // Much of them looks like paper, but in a catalogue others are as large.
    void take_pale_photographs()
    {
        constexpr int FEWEST = 2, SAME = 5; // others; a part of the length
        const auto is_same = [](int a, int b) { return SAME * std::abs(a - b) <= std::max(a, b); };
        const auto pale = std::partition(found_.pictures.begin(), found_.pictures.end(), [&](const RECT &picture) {
            return std::ranges::count_if(found_.photographs, [&](const RECT &other) {
                       return is_same(Width(other), Width(picture)) && is_same(Height(other), Height(picture));
                   }) < FEWEST;
        });
        found_.photographs.insert(found_.photographs.end(), pale, found_.pictures.end());
        found_.pictures.erase(pale, found_.pictures.end());
    }

    // Photographs leave the page; charts are parts of drawings.
    std::vector<Stroke> take_pictures()
    {
        const std::vector<RECT> all = pictures_of(page_);
        for (const RECT &picture : all) {
            const bool isDrawn = names_.tell_drawing(picture, pictures_) && !is_of_list(picture, all, page_);
            (isDrawn ? found_.pictures : found_.photographs).push_back(picture);
        }
        take_pale_photographs();
        for (const RECT &photograph : found_.photographs)
            take_out(photograph);
        std::vector<Stroke> drawn;
        for (const RECT &picture : found_.pictures)
            drawn.push_back({cells_.of_page(picture), inch_, 0});
        return drawn;
    }

    // The ruled rows of a form, with boxes to tick.
    bool is_in_table(const RECT &network) const
    {
        return std::any_of(found_.tables.begin(), found_.tables.end(), [&](const RECT &table) {
            return Overlap(table, network) && 2 * Area(network) < Area(table);
        });
    }

    void take_panels()
    {
        for (const Shade &shade : page_.shades) {
            if (!shade.lightPrint && has_drawing(shade.rect))
                found_.panels.push_back(shade.rect);
            else
                take_out(shade.rect);
        }
    }

    // A slice of a pie may be taken for one.
    bool holds_photograph(const RECT &place) const
    {
        return std::any_of(found_.photographs.begin(), found_.photographs.end(), [&](const RECT &photograph) {
            return Overlap(place, photograph) && !pictures_.has_few_shades(photograph);
        });
    }

    // Answers what stands in their cells. Those that are a chart or a plan become parts of drawings.
    std::vector<RECT> take_tables(std::vector<Stroke> &drawn)
    {
        constexpr int WIDEST_LEGEND = 2; // inches: it may look like a table
        std::vector<RECT> all;
        for (const Zone &zone : page_.zones) {
            if (!zone.table())
                continue;
            const TableInk ink = ink_of_table(zone, page_, cells_, inch_);
            if (ink.isDrawing) {
                drawn.push_back({cells_.of_page(zone.rect), inch_, 0});
                continue;
            }
            take_out(zone.rect);
            if (Width(zone.rect) > WIDEST_LEGEND * page_.resolution && names_.are_read_in(zone.rect))
                found_.tables.push_back(zone.rect);
            std::copy_if(ink.inCells.begin(), ink.inCells.end(), std::back_inserter(all),
                         [&](const RECT &drawing) { return !is_picture_of_layout(drawing, page_); });
        }
        return all;
    }

    const Page &page_;
    CImage &bits_;
    const WantedInk wanted_;
    Cells cells_, all_; // without what is explained, and with all letters
    const DrawnPictures pictures_;
    const Names names_;
    std::vector<RECT> scattered_, networks_;
    Findings found_;
    const RECT bounds_;
    const int inch_; // cells
    const int aroundLetters_;
};

} // namespace

Drawings find_drawings(CImage &image, const Page &page)
{
    CImage *const bits = GetBinImg(&image, BIN_ENHANCED);
    if (!bits)
        return {};
    std::vector<LETTER> letters = without_bars(image, *bits, page);
    Page words = page;
    words.letters = letters.data();
    for (Line &line : words.lines) {
        line.maxHeight = 0;
        for (int i = line.firstLetter; i >= 0 && i <= line.lastLetter; ++i)
            line.maxHeight = std::max<int>(line.maxHeight, letters[size_t(i)].height);
    }
    return DrawingSearch(image, *bits, words).find();
}

} // namespace atm
