// What lines close in is filled, so that a frame with words is as solid as a shaded box, and a table is one such area. Lines are
// thinner than a box: what is left of a diagram without its boxes leads from one to another.
#include "ATMTXT/drawings/networks.h"

#include <algorithm>
#include <set>

#include "rects.h"

namespace atm {

namespace {

constexpr int GAP = 2; // cells between the dashes of a line

enum : int { WHITE, INK, OPEN_WHITE, LINE, FIRST_BOX };

struct Patch {
    RECT rect{};
    int cells = 0;
};

class Grid {
public:
    explicit Grid(const RECT &all) : all_(all), marks_(size_t(Area(all))) {}

    const RECT &all() const { return all_; }
    int &at(int x, int y) { return marks_[size_t(y) * size_t(all_.right) + size_t(x)]; }
    int at(int x, int y) const { return marks_[size_t(y) * size_t(all_.right) + size_t(x)]; }

    template <class Use>
    void each(Use use)
    {
        each_cell(all_, use);
    }
    template <class Use>
    void each_around(int x, int y, int reach, Use use)
    {
        each_cell(Intersect({x - reach, y - reach, x + reach + 1, y + reach + 1}, all_), use);
    }

    // Gives another mark to all that lies edge to edge: most of a page, so whole runs are taken.
    Patch fill(int x, int y, int mark)
    {
        const int old = at(x, y);
        std::vector<POINT> open{{x, y}};
        Patch patch;
        while (!open.empty()) {
            const POINT p = open.back();
            open.pop_back();
            if (at(p.x, p.y) != old)
                continue;
            int left = p.x, right = p.x;
            while (left > 0 && at(left - 1, p.y) == old)
                --left;
            for (right = left; right < all_.right && at(right, p.y) == old; ++right)
                at(right, p.y) = mark;
            patch.rect = Hull(patch.rect, {left, p.y, right, p.y + 1});
            patch.cells += right - left;
            for (const int v : {p.y - 1, p.y + 1})
                for (int u = left; v >= 0 && v < all_.bottom && u < right; ++u)
                    if (at(u, v) == old && (u == left || at(u - 1, v) != old))
                        open.push_back({u, v});
        }
        return patch;
    }

    // All that hangs together over gaps, too. `meet` hears of the marks around.
    template <class Meet>
    Patch fill(int x, int y, int mark, int reach, Meet meet)
    {
        const int old = at(x, y);
        std::vector<POINT> open{{x, y}};
        at(x, y) = mark;
        Patch patch;
        while (!open.empty()) {
            const POINT p = open.back();
            open.pop_back();
            patch.rect = Hull(patch.rect, {p.x, p.y, p.x + 1, p.y + 1});
            ++patch.cells;
            each_around(p.x, p.y, reach, [&](int u, int v) {
                if (at(u, v) == old) {
                    at(u, v) = mark;
                    open.push_back({u, v});
                } else {
                    meet(at(u, v));
                }
            });
        }
        return patch;
    }

private:
    RECT all_;
    std::vector<int> marks_;
};

// The white between the boxes of a diagram may be closed in by its lines, too: it is large, and boxes jut into it.
void fill_rooms(Grid &grid)
{
    constexpr int SMALL = 36; // cells, about an inch
    grid.each([&](int x, int y) {
        if (grid.at(x, y) != WHITE)
            return;
        const Patch room = grid.fill(x, y, OPEN_WHITE);
        const bool isSmall = std::max(Width(room.rect), Height(room.rect)) < SMALL;
        const bool isRectangle = 10 * room.cells > 9 * Area(room.rect);
        if (Contains(Widened(grid.all(), -1), room.rect) && (isSmall || isRectangle))
            grid.fill(x, y, INK);
    });
}

// What is too thick for a line, of a page whose lines and boxes are ink.
struct Boxes {
    Grid cores; // those with words have numbers from FIRST_BOX on
    std::vector<RECT> places{};
};

constexpr int HALF_BOX = 2; // cells: half of what is too thick for a line

bool is_core(Grid &grid, int x, int y)
{
    bool isCore = grid.at(x, y) == INK;
    if (isCore)
        grid.each_around(x, y, HALF_BOX, [&](int u, int v) { isCore &= grid.at(u, v) == INK; });
    return isCore;
}

Boxes find_boxes(Grid &grid, const std::vector<POINT> &letters)
{
    Boxes boxes{Grid(grid.all())};
    if (std::none_of(letters.begin(), letters.end(), [&](const POINT &p) { return is_core(grid, p.x, p.y); }))
        return boxes;
    Grid &cores = boxes.cores;
    grid.each([&](int x, int y) { cores.at(x, y) = is_core(grid, x, y) ? INK : WHITE; });
    for (const POINT &letter : letters) {
        if (cores.at(letter.x, letter.y) != INK)
            continue;
        const Patch core = cores.fill(letter.x, letter.y, FIRST_BOX + int(boxes.places.size()), 1, [](int) {});
        boxes.places.push_back(Intersect(Widened(core.rect, HALF_BOX), grid.all()));
    }
    return boxes;
}

// Gives the boxes their numbers, and all else that is left the mark LINE.
void part(Grid &grid, Grid &cores)
{
    grid.each([&](int x, int y) {
        if (grid.at(x, y) != INK)
            return;
        int mark = LINE;
        cores.each_around(x, y, HALF_BOX + 1, [&](int u, int v) { mark = std::max(mark, cores.at(u, v)); });
        grid.at(x, y) = mark;
    });
}

// Photographs are white, shaded boxes are filled.
Grid grid_of(Cells &ink, const DrawnPictures &pictures, const Page &page)
{
    for (const Zone &zone : page.zones) {
        if (zone.graphic() && !pictures.is_drawn(zone.rect))
            ink.mark(zone.rect, Ink::NONE);
    }
    Grid grid(ink.all());
    grid.each([&](int x, int y) { grid.at(x, y) = ink.at(x, y) == Ink::NONE ? WHITE : INK; });
    const auto add = [&](const RECT &place) {
        each_cell(ink.of_page(place), [&](int x, int y) { grid.at(x, y) = INK; });
    };
    for (const Shade &shade : page.shades)
        add(shade.rect);
    for (const RECT &rule : page.rules) // close below the words of an arrow
        add(rule);
    return grid;
}

// Lines that lead from side to side: more of them than a frame has. Photographs and breaks in its lines make boxes of a table's cells.
// Shaded boxes below each other are as wide, but thicker.
bool is_table(const Grid &grid, const RECT &rect)
{
    constexpr int MOST_OF_FRAME = 3, SHORTEST = 60; // per cent of the width
    int lines = 0, thickness = 0;
    for (int y = rect.top; y + 1 < rect.bottom; ++y) {
        int longest = 0, start = rect.left, end = rect.left;
        for (int x = rect.left; x < rect.right; ++x) {
            if (grid.at(x, y) == WHITE && grid.at(x, y + 1) == WHITE)
                continue;
            start = x > end + GAP ? x : start;
            end = x;
            longest = std::max(longest, end - start);
        }
        thickness = 100 * longest > SHORTEST * Width(rect) ? thickness + 1 : 0;
        lines += thickness == 1;
        lines -= thickness == 2 * HALF_BOX + 2;
    }
    return lines > MOST_OF_FRAME;
}

// What stands around several heads of arrows: the boxes and lines beside each, joined where they overlap.
std::vector<RECT> around_arrows(const Grid &all, const std::vector<POINT> &heads, const Cells &ink)
{
    constexpr int FEWEST = 2, NEAR = 4; // cells: a ninth of an inch
    if (heads.size() < FEWEST)
        return {};
    struct Drawn {
        RECT rect{};
        int heads = 0;
    };
    Grid grid = all;
    std::vector<Drawn> places;
    for (const POINT &head : heads) {
        const RECT cell = ink.of_page({head.x, head.y, head.x + 1, head.y + 1});
        Drawn drawn{cell, 1};
        grid.each_around(cell.left, cell.top, 1, [&](int x, int y) {
            if (grid.at(x, y) == INK)
                drawn.rect = Hull(drawn.rect, grid.fill(x, y, LINE, NEAR, [](int) {}).rect);
        });
        std::erase_if(places, [&](const Drawn &other) {
            const bool meets = Overlap(other.rect, drawn.rect);
            if (meets)
                drawn = {Hull(drawn.rect, other.rect), drawn.heads + other.heads};
            return meets;
        });
        places.push_back(drawn);
    }
    std::vector<RECT> found;
    for (const Drawn &drawn : places) {
        if (drawn.heads >= FEWEST && !is_table(all, drawn.rect))
            found.push_back(ink.on_page(drawn.rect));
    }
    return found;
}

std::vector<POINT> letters_on(const Cells &ink, const Page &page)
{
    std::vector<POINT> letters;
    for (int i = 0; i < page.letterCount; ++i) {
        if (const RECT box = ink.of_page(box_of(page.letters[i])); !Empty(box))
            letters.push_back({(box.left + box.right) / 2, (box.top + box.bottom) / 2});
    }
    return letters;
}

constexpr size_t FEWEST_BOXES = 3;

struct Network {
    RECT rect{};
    std::set<int> boxes{};
};

// Those that lines join, of a page whose lines and boxes are ink.
std::vector<Network> networks_of(Grid grid, const std::vector<POINT> &letters)
{
    fill_rooms(grid);
    Boxes boxes = find_boxes(grid, letters);
    const std::vector<RECT> &places = boxes.places;
    if (places.size() < FEWEST_BOXES)
        return {};
    part(grid, boxes.cores);
    std::vector<Network> networks;
    grid.each([&](int x, int y) {
        if (grid.at(x, y) != LINE)
            return;
        Network network;
        network.rect = grid.fill(x, y, OPEN_WHITE, GAP,
                                 [&](int mark) {
                                     if (mark >= FIRST_BOX)
                                         network.boxes.insert(mark - FIRST_BOX);
                                 })
                           .rect;
        if (network.boxes.size() < 2)
            return;
        for (const int box : network.boxes)
            network.rect = Hull(network.rect, places[size_t(box)]);
        std::erase_if(networks, [&](const Network &other) {
            const bool meets = std::any_of(other.boxes.begin(), other.boxes.end(),
                                           [&](int box) { return network.boxes.contains(box); });
            if (meets) {
                network.rect = Hull(network.rect, other.rect);
                network.boxes.insert(other.boxes.begin(), other.boxes.end());
            }
            return meets;
        });
        networks.push_back(std::move(network));
    });
    return networks;
}

// What stands between the lines that lead from side to side, and crosses them: the lanes of a flow chart hold boxes with arrows, the
// rows of a table none.
Grid without_lanes(const Grid &all, const RECT &lanes, const Cells &ink, const std::vector<RECT> &rules)
{
    constexpr int SHORTEST = 90; // per cent of the width or height
    Grid grid = all;
    const auto has_ink = [&](int x, int y) {
        return Contains(all.all(), {x, y, x + 1, y + 1}) && all.at(x, y) != WHITE;
    };
    for (const RECT &rule : rules) {
        const RECT line = Intersect(ink.of_page(Widened(rule, 1)), lanes);
        const bool lies = 100 * Width(line) > SHORTEST * Width(lanes),
                   stands = 100 * Height(line) > SHORTEST * Height(lanes);
        each_cell(lies || stands ? line : RECT{}, [&](int x, int y) {
            const bool isCrossed = lies ? has_ink(x, line.top - 1) && has_ink(x, line.bottom)
                                        : has_ink(line.left - 1, y) && has_ink(line.right, y);
            if (!isCrossed)
                grid.at(x, y) = WHITE;
        });
    }
    return grid;
}

bool has_lanes(const Grid &drawn, const RECT &all, const Cells &ink, const std::vector<POINT> &letters,
               const Page &page)
{
    size_t boxes = 0;
    for (const Network &network : networks_of(without_lanes(drawn, all, ink, page.rules), letters)) {
        if (Contains(all, network.rect))
            boxes += is_table(drawn, network.rect) ? 0 : network.boxes.size();
    }
    return boxes >= FEWEST_BOXES;
}

} // namespace

std::vector<RECT> find_networks(Cells ink, const std::vector<POINT> &arrowHeads, const DrawnPictures &pictures,
                                const Page &page)
{
    const Grid drawn = grid_of(ink, pictures, page);
    const std::vector<POINT> letters = letters_on(ink, page);
    std::vector<RECT> found = around_arrows(drawn, arrowHeads, ink);
    for (const Network &network : networks_of(drawn, letters)) {
        const bool isNetwork = network.boxes.size() >= FEWEST_BOXES &&
                               (!is_table(drawn, network.rect) || has_lanes(drawn, network.rect, ink, letters, page));
        if (isNetwork)
            found.push_back(ink.on_page(network.rect));
    }
    return found;
}

} // namespace atm
