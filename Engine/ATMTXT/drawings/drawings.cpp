// The black-and-white page is looked at in cells. Those with ink that no letter, photograph, table or dark panel explains are
// joined to strokes, and strokes that lie near each other to drawings. Ruling lines belong to a drawing that they touch, but make
// none. What else belongs to a chart or a diagram is looked for around these.
#include "ATMTXT/drawings/drawings.h"

#include <algorithm>
#include <cstdlib>
#include <string>

#include "ATMTXT/drawings/arrows.h"
#include "ATMTXT/drawings/bars.h"
#include "ATMTXT/drawings/drawn_pictures.h"
#include "ATMTXT/drawings/labels.h"
#include "ATMTXT/drawings/names.h"
#include "ATMTXT/drawings/networks.h"
#include "ATMTXT/drawings/scattered_marks.h"
#include "ATMTXT/drawings/surroundings.h"
#include "ATMTXT/drawings/table_ink.h"
#include "ATMTXT/drawings/tones.h"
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

// Strokes that lie near each other, and the ruling lines beside them that are no longer than such a drawing would have them.
std::vector<Drawing> join(const std::vector<Stroke> &strokes, int near, int inch)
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
                   Area(Hull(drawing.rect, rule)) <= MOST_GROWN * Area(drawing.rect);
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

// Parts of one drawing that were found apart are joined.
void add(std::vector<RECT> &drawings, RECT drawing)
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

// Takes the place of all that it covers.
bool replace(std::vector<RECT> &drawings, const RECT &all)
{
    if (Empty(all))
        return false;
    add(drawings, all);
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
        return Overlap(grown, shade.rect) && !Contains(Widened(grown, 2), shade.rect); // a pie may look like one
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
        : page_(page), cells_(image, bits), all_(cells_), pictures_(image, page.resolution), names_(page, pictures_),
          bounds_(image.Bounds()), inch_(cells_.of_page({0, 0, page.resolution, 1}).right),
          aroundLetters_(page.resolution / 100)
    {
        scattered_ = find_scattered_marks(cells_, bits, page, inch_);
        for (const RECT &rule : page.rules)
            cells_.mark(Widened(rule, aroundLetters_), Ink::RULE);
        for (int i = 0; i < page.letterCount; ++i) {
            if (const RECT box = box_of(page.letters[i]); !Empty(box))
                take_out(box);
        }
        add_tones(cells_, pictures_, page.shades, inch_);
        each_cell(cells_.all(), [&](int x, int y) {
            if (cells_.at(x, y) != Ink::NONE)
                all_.at(x, y) = Ink::FREE;
        });
        networks_ = find_networks(cells_, find_arrow_heads(image, bits, page.rules), pictures_, page);
        for (const Shade &shade : page.shades) {
            if (!shade.lightPrint && has_drawing(shade.rect))
                drawnPanels_.push_back(shade.rect);
            else
                take_out(shade.rect);
        }
    }

    std::vector<RECT> find()
    {
        constexpr int NEAR_SHARE = 8; // of an inch
        std::vector<Stroke> drawn = take_pictures();
        const std::vector<RECT> inCells = take_tables(drawn);
        for (const RECT &marks : scattered_)
            drawn.push_back({marks, inch_, 0});
        strokes_ = with_joined_bars(take_strokes(cells_, cells_.all()), inch_);
        drawn.insert(drawn.end(), strokes_.begin(), strokes_.end());
        const auto take = [&](const Drawing &drawing) {
            const int width = Width(drawing.rect), height = Height(drawing.rect);
            if (4 * std::min(width, height) < inch_ || 2 * std::max(width, height) < inch_ || 4 * drawing.free < inch_)
                return true;
            const RECT place = cells_.on_page(with_small_strokes(drawing.rect, strokes_, inch_ / NEAR_SHARE));
            const RECT rect = whole(place, drawing.ofRules ? Words::BETWEEN_RULES : Words::LABELS, pictures_, page_);
            if (is_list(rect))
                return false;
            const bool isSeen =
                is_picture_of_layout(rect, page_) && rect.bottom < page_.size.cy; // no text has room below
            if (!Empty(rect) && !isSeen && !is_shadow(place, page_))
                add(drawings_, rect);
            return !Empty(rect);
        };
        for (const Drawing &drawing : join(drawn, inch_ / NEAR_SHARE, inch_)) {
            if (take(drawing) || drawing.parts.size() < 2)
                continue;
            for (const Stroke &part : drawing.parts) // text stands between them
                take({part.rect, part.free, part.free <= part.rules});
        }
        for (const RECT &network : networks_)
            replace(drawings_, with_labels(network, Words::IN_BOXES, page_));
        join_neighbours(drawings_, page_);
        std::vector<RECT> whole = inCells;
        for (const RECT &drawing : with_surroundings(drawings_))
            add(whole, Intersect(Widened(drawing, aroundLetters_), bounds_));
        return whole;
    }

private:
    void take_out(const RECT &place) { cells_.mark(Widened(place, aroundLetters_), Ink::NONE); }

    // As a chart is at least.
    bool is_large(const RECT &rect) const { return 4 * std::min(Width(rect), Height(rect)) > 3 * page_.resolution; }

    // Curves, bars or slices: a chart may have a ground of its own.
    bool has_drawing(const RECT &panel) const
    {
        if (!is_large(panel)) // the title row of a table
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

    // All up to the next text, with areas that are too pale for the black-and-white page.
    RECT block_around(const RECT &drawing, const Surroundings &surroundings) const
    {
        if (names_.is_on_text(drawing) || is_of_list(drawing))
            return {};
        const RECT block = surroundings.with(drawing), pale = pictures_.with_pale_parts(block);
        const RECT all = SameRect(pale, block) ? block : surroundings.with(pale);
        return surroundings.is_free(all) ? all : block;
    }

    // Charts with all that stands around them up to the next text, and the other drawings as they are.
    std::vector<RECT> with_surroundings(const std::vector<RECT> &drawings) const
    {
        std::vector<RECT> parts = drawings, charts, others;
        for (const Zone &zone : page_.zones) {
            if (zone.graphic() && is_drawn(zone.rect) && !stands_in_rows(zone.rect))
                parts.push_back(zone.rect);
        }
        parts.insert(parts.end(), drawnPanels_.begin(), drawnPanels_.end());
        std::stable_sort(parts.begin(), parts.end(), [](const RECT &a, const RECT &b) { return Area(a) > Area(b); });
        std::vector<RECT> apart = tables_, drawn = parts;
        for (const RECT &picture : photographs_) // bars and maps may be taken for such
            (pictures_.has_few_shades(picture) ? drawn : apart).push_back(picture);
        const Surroundings surroundings(all_, names_, apart, inch_);
        for (const RECT &part : parts) {
            if (std::any_of(charts.begin(), charts.end(), [&](const RECT &chart) { return Contains(chart, part); }))
                continue;
            const bool isDrawing = std::any_of(drawings.begin(), drawings.end(),
                                               [&](const RECT &drawing) { return SameRect(drawing, part); });
            const RECT block = block_around(part, surroundings);
            const bool meetsOthers =
                std::any_of(apart.begin(), apart.end(), [&](const RECT &other) { return Overlap(block, other); });
            if (!meetsOthers && is_chart(block, drawn, isDrawing))
                add(charts, block);
            else if (isDrawing)
                others.push_back(names_.with_unread(with_cut_parts(part)));
        }
        for (const RECT &chart : charts)
            add(others, chart);
        return others;
    }

    // Strokes and boxes that it cuts.
    RECT with_cut_parts(const RECT &drawing) const
    {
        const RECT all = with_panels(is_large(drawing) && !is_of_list(drawing) && is_drawn(drawing)
                                         ? pictures_.with_cut_strokes(drawing)
                                         : drawing);
        return Empty(with_labels(all, Words::IN_BOXES, page_)) ? drawing : all; // it reaches into text
    }

    // What is drawn in a block, however small its parts are.
    struct Drawn {
        RECT rect{};
        int besides = 0; // strokes
    };
    Drawn drawn_in(const RECT &block, const RECT &core) const
    {
        Drawn drawn{core};
        for (const Shade &panel : page_.shades) {
            if (Contains(Widened(block, 2), panel.rect))
                drawn.rect = Hull(drawn.rect, panel.rect);
        }
        const RECT cells = cells_.of_page(block), inner = cells_.of_page(core);
        for (const Stroke &stroke : strokes_) {
            if (stroke.free < 2 || !Contains(cells, stroke.rect))
                continue;
            drawn.besides += !Overlap(stroke.rect, inner);
            if (4 * std::max(Width(stroke.rect), Height(stroke.rect)) > inch_)
                drawn.rect = Hull(drawn.rect, Intersect(cells_.on_page(stroke.rect), block));
        }
        return drawn;
    }

    // Drawings fill much of its block, and the words there are few and stand apart, or are a legend. Beside a drawing that is
    // none stand its caption, an address, or words that were not read.
    bool is_chart(const RECT &block, const std::vector<RECT> &drawings, bool isDrawing) const
    {
        constexpr int MOST_LETTERS = 200, FEWEST_NAMES = 4, FEWEST_STROKES = 3;
        if (!is_large(block) || 4 * Area(block) > int64_t{3} * page_.size.cx * page_.size.cy || !is_drawn(block))
            return false;
        RECT core{};
        for (const RECT &drawing : drawings) {
            if (Contains(Widened(block, 2), drawing))
                core = Hull(core, drawing);
        }
        const Names::Count names = names_.count_in(block, core);
        if (names.letters > MOST_LETTERS)
            return false;
        if (4 * Area(block) < 5 * Area(core))
            return isDrawing || names.apart > 1;
        if (8 * Area(core) < Area(block) || 3 * names.unread > 2 * names.beside + 1)
            return false;
        const Drawn drawn = drawn_in(block, core);
        const bool hasLegend = names_.have_legend(block, core, pictures_);
        const bool hasNames = names.apart >= FEWEST_NAMES - 1 || names.numbers > 0 || hasLegend;
        return names.apart >= FEWEST_NAMES || (hasNames && 2 * Area(drawn.rect) > Area(block)) ||
               (names.apart > 0 && drawn.besides >= FEWEST_STROKES && 5 * Area(drawn.rect) > 4 * Area(block));
    }

    RECT with_panels(RECT drawing) const
    {
        for (const Shade &panel : page_.shades) {
            if (Overlap(drawing, panel.rect) && 4 * Area(panel.rect) < Area(drawing))
                drawing = Hull(drawing, panel.rect);
        }
        return drawing;
    }

    // Pictures of one size right below each other have words beside them, not around.
    bool is_of_list(const RECT &drawing) const
    {
        const auto is_next = [&](const RECT &a, const RECT &b) {
            const int width = std::min(Width(a), Width(b)), height = std::min(Height(a), Height(b));
            return 2 * std::min(width, height) > page_.resolution && std::abs(a.left - b.left) < width / 4 &&
                   std::abs(a.right - b.right) < width / 4 && b.top >= a.bottom && b.top - a.bottom < height &&
                   std::none_of(page_.lines.begin(), page_.lines.end(), [&](const Line &line) {
                       return Overlap(page_.box_of(line), {a.left, a.bottom, a.right, b.top});
                   });
        };
        std::vector<RECT> pictures = drawings_;
        for (const Zone &zone : page_.zones) {
            if (zone.graphic())
                pictures.push_back(zone.rect);
        }
        return std::any_of(pictures.begin(), pictures.end(), [&](const RECT &a) {
            return std::any_of(pictures.begin(), pictures.end(), [&](const RECT &b) {
                return is_next(a, b) && (Overlap(drawing, a) || Overlap(drawing, b));
            });
        });
    }

    bool is_drawn(const RECT &picture) const { return pictures_.is_drawn(picture) || names_.are_around(picture); }

    // Photographs with words beside them.
    bool is_list(const RECT &rect) const
    {
        const auto isInside = [&](const RECT &photograph) {
            return Contains(Widened(rect, aroundLetters_), photograph);
        };
        return std::count_if(photographs_.begin(), photographs_.end(), isInside) > 1 &&
               std::any_of(page_.lines.begin(), page_.lines.end(), [&](const Line &line) {
                   return Contains(rect, page_.box_of(line)) && line.firstLetter >= 0;
               });
    }

    // Emblems and small drawings, one in each row: several of like size below each other, without words between them.
    bool stands_in_rows(const RECT &picture) const
    {
        constexpr int FEWEST = 3, LARGEST = 3; // with the picture itself; inches
        const auto alike = [](int a, int b) { return std::abs(a - b) < std::max(a, b) / 2; };
        const auto stands_below = [&](const RECT &r) {
            return alike(Width(r), Width(picture)) && alike(Height(r), Height(picture)) &&
                   std::abs(r.left + r.right - picture.left - picture.right) < Width(picture) / 2;
        };
        RECT column{};
        int count = 0;
        for (const Zone &zone : page_.zones) {
            if (zone.graphic() && stands_below(zone.rect)) {
                column = Hull(column, zone.rect);
                ++count;
            }
        }
        return count >= FEWEST && Width(column) < LARGEST * page_.resolution &&
               std::none_of(page_.lines.begin(), page_.lines.end(),
                            [&](const Line &line) { return Overlap(page_.box_of(line), column); });
    }

    // Photographs leave the page; charts are parts of drawings.
    std::vector<Stroke> take_pictures()
    {
        std::vector<Stroke> drawn;
        for (const Zone &zone : page_.zones) {
            if (zone.graphic() && is_drawn(zone.rect) && !stands_in_rows(zone.rect))
                drawn.push_back({cells_.of_page(zone.rect), inch_, 0});
            else if (zone.graphic())
                photographs_.push_back(zone.rect);
        }
        for (const RECT &photograph : photographs_)
            take_out(photograph);
        return drawn;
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
                tables_.push_back(zone.rect);
            std::copy_if(ink.inCells.begin(), ink.inCells.end(), std::back_inserter(all),
                         [&](const RECT &drawing) { return !is_picture_of_layout(drawing, page_); });
        }
        return all;
    }

    const Page &page_;
    Cells cells_, all_; // without what is explained, and with all letters
    std::vector<Stroke> strokes_;
    const DrawnPictures pictures_;
    const Names names_;
    std::vector<RECT> photographs_, tables_, scattered_, networks_, drawings_, drawnPanels_;
    const RECT bounds_;
    const int inch_; // cells
    const int aroundLetters_;
};

} // namespace

std::vector<RECT> find_drawings(CImage &image, const Page &page)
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
