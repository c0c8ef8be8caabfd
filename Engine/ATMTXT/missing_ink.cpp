// All ink of a page is accounted for: letters, ruling lines, pictures and panels explain theirs. What is left and no speck, nor a
// shadow, a hole or the ground beside the sheet, is missing. It may reach around texts, as a tall drawing between columns does: then
// each part of it that holds no text is a picture of its own.
#include "ATMTXT/missing_ink.h"

#include <algorithm>
#include <cstdlib>

#include "ATMTXT/drawings/ink_cells.h"
#include "ATMTXT/drawings/labels.h"
#include "ATMTXT/ink_between_texts.h"
#include "ATMTXT/unread_print.h"
#include "ATMTXT/wanted_ink.h"
#include "imgapi.h"
#include "rects.h"

namespace atm {

namespace {

// What a person can't see is not missing, however black the black-and-white page has it. Nor is a shadow, which has no strokes: it grows
// dark slowly.
bool has_strokes(const Pixels &pixels, const RECT &place, int resolution)
{
    constexpr int LEAST_CONTRAST = 60, LEAST_SHARE = 50, STROKE_SHARE = 50; // grey levels; of the pixels; of an inch
    if (!pixels)
        return true;
    const int stroke = std::max(resolution / STROKE_SHARE, 2);
    int64_t edges = 0;
    each_cell({place.left, place.top, place.right - stroke, place.bottom - stroke}, [&](int x, int y) {
        const int grey = pixels.grey(x, y);
        edges += std::abs(grey - pixels.grey(x + stroke, y)) >= LEAST_CONTRAST ||
                 std::abs(grey - pixels.grey(x, y + stroke)) >= LEAST_CONTRAST;
    });
    return LEAST_SHARE * edges >= Area(place);
}

void join_near(std::vector<RECT> &places, int near)
{
    for (size_t before = 0; before != places.size();) {
        before = places.size();
        for (size_t i = 0; i < places.size(); ++i) {
            const auto rest = places.begin() + std::ptrdiff_t(i) + 1;
            const RECT reach = Widened(places[i], near);
            const auto joined = std::partition(rest, places.end(), [&](const RECT &r) { return !Overlap(r, reach); });
            for (auto place = joined; place != places.end(); ++place)
                places[i] = Hull(places[i], *place);
            places.erase(joined, places.end());
        }
    }
}

class MissingInk {
public:
    MissingInk(CImage &image, CImage &bits, const Page &page)
        : image_(image), bits_(bits), page_(page), ink_(wanted_ink(image, bits, page).ink), texts_(ink_), ground_(ink_),
          inch_(ink_.of_page({0, 0, page.resolution, 1}).right)
    {
        each_cell(ink_.all(), [&](int x, int y) { texts_.at(x, y) = ground_.at(x, y) = Ink::NONE; });
        for (const Line &line : page.lines)
            take_line(line);
        for (const Zone &zone : page.zones) {
            if (zone.graphic())
                take_out(zone.rect);
            else if (!zone.table() && page.cells[size_t(zone.firstCell)].firstParagraph < 0)
                unread_.push_back(ink_.of_page(zone.rect));
            if (zone.graphic())
                printed_ = Hull(printed_, ink_.of_page(zone.rect));
        }
        for (const std::vector<RECT> *places : {&page.rules, &page.drawings}) {
            for (const RECT &place : *places)
                take_out(place);
        }
        for (const Shade &shade : page.shades) {
            if (shade.lightPrint)
                take_out(shade.rect);
        }
    }

    std::vector<RECT> find()
    {
        constexpr int NEAR_SHARE = 8, EMBLEM_SHARE = 3, PART_SHARE = 2; // of an inch
        constexpr int LARGEST_EMBLEM = 2;                               // inches
        std::vector<RECT> places = take_strokes(), found;
        places.insert(places.end(), unread_.begin(), unread_.end());
        join_near(places, inch_ / NEAR_SHARE);
        for (const RECT &place : places) {
            const bool isLarge = std::max(Width(place), Height(place)) > LARGEST_EMBLEM * inch_ &&
                                 2 * Area(Intersect(place, printed_)) > Area(printed_);
            for (;;) {
                const RECT part = most_ink_between_texts(ink_, texts_, place);
                const int share = SameRect(part, place) ? EMBLEM_SHARE : PART_SHARE;
                if (share * std::max(Width(part), Height(part)) < inch_)
                    break;
                const RECT all = with_pictures(part);
                if (SameRect(all, part) && end_at_pictures(part))
                    continue;
                if (is_missing(part, isLarge && !SameRect(part, place)))
                    found.push_back(Intersect(ink_.on_page(all), image_.Bounds()));
                each_cell(part, [&](int x, int y) { ink_.at(x, y) = Ink::NONE; });
            }
        }
        const Pixels pixels(image_);
        std::erase_if(found, [&](const RECT &place) { return !has_strokes(pixels, place, page_.resolution); });
        return found;
    }

private:
    void take_out(const RECT &place) { ink_.mark(Widened(place, page_.resolution / 100), Ink::NONE); }

    // Strokes of a drawing may look like letters, but few that were surely read.
    void take_line(const Line &line)
    {
        if (line.empty())
            return;
        for (int i = line.firstLetter; i <= line.lastLetter; ++i) {
            if (const RECT box = box_of(page_.letters[i]); !Empty(box))
                take_out(box);
        }
        const RECT box = page_.box_of(line);
        printed_ = Hull(printed_, ink_.of_page(box));
        if (2 * count_unsure(line, page_) <= line.lastLetter + 1 - line.firstLetter)
            each_cell(texts_.of_page(box), [&](int x, int y) { texts_.at(x, y) = Ink::FREE; });
    }

    // Specks leave the page, and of a page with shades all that reaches the edge of the scan: shadows, and the ground below the sheet.
    std::vector<RECT> take_strokes()
    {
        constexpr int SMALLEST_SHARE = 8; // of an inch
        const bool hasTones = image_.BitsPerPixel() > 1;
        std::vector<RECT> strokes;
        Cells left = ink_;
        each_cell(ink_.all(), [&](int x, int y) {
            if (left.at(x, y) == Ink::NONE)
                return;
            const std::vector<POINT> cells = joined_cells(
                left.all(), {x, y}, [&](int u, int v) { return std::exchange(left.at(u, v), Ink::NONE) != Ink::NONE; });
            const RECT stroke = bounds_of(cells);
            const bool isUnread =
                std::any_of(unread_.begin(), unread_.end(), [&](const RECT &zone) { return Contains(zone, stroke); });
            const bool isSpeck = SMALLEST_SHARE * std::max(Width(stroke), Height(stroke)) < inch_,
                       isGround = hasTones && !isUnread && reaches_edge(stroke);
            if ((isSpeck && !isUnread) || isGround) {
                for (const auto &[u, v] : cells) {
                    ink_.at(u, v) = Ink::NONE;
                    ground_.at(u, v) = isGround ? Ink::FREE : Ink::NONE;
                }
            } else if (!isUnread) {
                strokes.push_back(stroke);
            }
        });
        return strokes;
    }

    bool reaches_edge(const RECT &part) const
    {
        constexpr int EDGE_SHARE = 10; // of an inch
        return !Contains(Widened(ink_.all(), -inch_ / EDGE_SHARE), part);
    }

    struct Filling {
        int64_t ink = 0, solid = 0; // cells
    };
    Filling filling_of(const RECT &part)
    {
        Filling filling;
        each_cell(part, [&](int x, int y) {
            filling.ink += ink_.at(x, y) != Ink::NONE;
            filling.solid += ink_.at(x, y) == Ink::SOLID;
        });
        return filling;
    }

    // An emblem stands beside the print, the frame of a page reaches around it.
    bool is_missing(const RECT &part, bool isOfFrame)
    {
        constexpr int AROUND_SHARE = 4, BESIDE_SHARE = 2, NEAR_SHARE = 8; // of an inch
        constexpr int GROUND = 90;                                        // per cent
        if (ground_.has_ink(Widened(part, inch_ / NEAR_SHARE)))
            return false;
        const Filling filling = filling_of(part);
        if (100 * filling.solid > GROUND * Area(part)) // a panel, whose words were read
            return false;
        constexpr int LONGEST = 10; // times as long as it is high: else a thick line, or the bar of a heading
        const int lower = std::min(Width(part), Height(part)), longer = std::max(Width(part), Height(part));
        if (longer > LONGEST * lower)
            return is_unread_print(part);
        if (4 * lower >= inch_ && is_corner_of_frame(ink_, part, inch_))
            return false;
        const bool isAtPrint = isOfFrame ? Contains(Widened(printed_, inch_ / AROUND_SHARE), part)
                                         : Overlap(Widened(printed_, inch_ / BESIDE_SHARE), part);
        return (4 * lower >= inch_ && isAtPrint && !reaches_edge(part)) || is_unread_print(part) ||
               is_picture_beside_print(part, filling);
    }

    bool is_unread_print(const RECT &part) const
    {
        const auto holds = [&](const RECT &zone) { return Contains(Widened(zone, 1), part); };
        return std::any_of(unread_.begin(), unread_.end(), holds) &&
               holds_print(Pixels(bits_), pixels_of(part, bits_), image_.Or2Bn(page_.resolution));
    }

    // In black and white, what a scanner sees beside the sheet is solid, or dust. In shades it is as rich as a picture.
    bool is_picture_beside_print(const RECT &part, const Filling &filling) const
    {
        constexpr int LEAST_INK = 25, MOST_SOLID = 80; // per cent, of the cells and of the ink
        if (image_.BitsPerPixel() > 1 || 2 * std::min(Width(part), Height(part)) < inch_)
            return false;
        return (100 * filling.ink >= LEAST_INK * Area(part) || !reaches_edge(part)) &&
               100 * filling.solid <= MOST_SOLID * filling.ink;
    }

    // Pictures that it cuts are parts of it, unless text stands between them or would get less room.
    RECT with_pictures(const RECT &part)
    {
        RECT all = part;
        const auto take = [&](const RECT &picture) {
            if (const RECT cells = ink_.of_page(picture); Overlap(cells, part))
                all = Hull(all, cells);
        };
        for (const Zone &zone : page_.zones) {
            if (zone.graphic())
                take(zone.rect);
        }
        std::for_each(page_.drawings.begin(), page_.drawings.end(), take);
        const bool narrowsText = std::any_of(page_.zones.begin(), page_.zones.end(), [&](const Zone &zone) {
            const RECT cells = ink_.of_page(zone.rect);
            return !zone.graphic() && Overlap(cells, all) && !Overlap(cells, part);
        });
        return narrowsText || texts_.has_ink(all) ? part : all;
    }

    // What lies between pictures and texts, as frames of cards do, would show slices of them. Whether it cut any.
    bool end_at_pictures(const RECT &part)
    {
        bool hasCut = false;
        for (const Zone &zone : page_.zones) {
            const RECT picture = ink_.of_page(zone.rect);
            if (zone.graphic() && Overlap(picture, part) && !Contains(part, picture)) {
                each_cell(picture, [&](int x, int y) {
                    hasCut = hasCut || (texts_.at(x, y) == Ink::NONE && Contains(part, {x, y, x + 1, y + 1}));
                    texts_.at(x, y) = Ink::FREE;
                });
            }
        }
        return hasCut;
    }

    CImage &image_, &bits_;
    const Page &page_;
    Cells ink_, texts_, ground_;
    std::vector<RECT> unread_{}; // texts without any letter
    RECT printed_{};             // around texts and pictures
    const int inch_;             // cells
};

} // namespace

std::vector<RECT> find_missing_ink(CImage &image, const Page &page)
{
    CImage *const bits = GetBinImg(&image, BIN_ENHANCED);
    return bits ? MissingInk(image, *bits, page).find() : std::vector<RECT>();
}

} // namespace atm
