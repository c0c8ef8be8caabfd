// A component's outline is cut into straight runs. Two long runs back to back are the sides of a stroke: a ruling line.
// Four runs that follow each other around a rectangle are the edge of a picture.
//
// Directions are those of the outline walk: 0 up, 1 right, 2 down, 3 left, with the ink on the right. A run's turn is
// its direction plus 4 for every full turn that the walk had made.
#include <array>

#include "DECOMP/ink/ink.h"
#include "DECOMP/ink/segmentation.h"
#include "qvkit/kernels.h"

namespace decomp {

namespace {

struct Edge {
    POINT start, end; // page pixels
    int turn;
    bool removed = false;

    bool horizontal() const { return turn & 1; }
    int direction() const { return turn & 3; }
};

constexpr size_t MAX_EDGES = 64;

// -1 left, 0 straight on, 1 right, 2 back.
int turn_between(int a, int b) { return ((b - a + 1) & 3) - 1; }

// Small steps to the side belong to a straight run as long as they even out; sixteen steps decide.
struct EdgeFinder {
    const Context &c;
    const int minLength;
    std::vector<Edge> edges;

    std::array<int8_t, 16> lastTurns{};
    int ringIndex = 0, ringSum = 0;
    int startCode = 0, drift = 100, straight = 0; // the first step starts a run
    int turns = 0, turnsAtStart = 0, previousCode = 0;
    POINT start{};
    bool secondRound = false;

    int step(int x, int y, int code)
    {
        turns += turn_between(previousCode, code);
        previousCode = code;
        const int turn = turn_between(startCode, code);
        if (turn != 2) {
            ringSum += turn - lastTurns[size_t(ringIndex)];
            lastTurns[size_t(ringIndex)] = int8_t(turn);
            ringIndex = (ringIndex + 1) % 16;
            if (std::abs(ringSum) <= 2) {
                drift += turn;
                straight += turn == 0;
                if (std::abs(drift) <= straight / 16 + 1)
                    return 0;
            }
        }
        constexpr POINT BACK[4] = {{0, 1}, {-1, 0}, {0, -1}, {1, 0}};
        const POINT end = {x + BACK[code].x, y + BACK[code].y};
        const auto onPage = [&](POINT p) { return POINT{p.x * c.reduceX, p.y * c.reduceY}; };
        if (straight >= minLength && edges.size() < MAX_EDGES)
            edges.push_back({onPage(start), onPage(end), turnsAtStart});
        lastTurns.fill(0);
        ringSum = 0;
        startCode = code;
        drift = 0;
        straight = 1;
        turnsAtStart = turns;
        start = end;
        return secondRound;
    }
};

int32_t on_step(int32_t x, int32_t y, uint8_t *, uint8_t, int32_t direction, int32_t, void *user)
{
    return static_cast<EdgeFinder *>(user)->step(x, y, direction);
}

// The run across the starting point is finished in a second round.
std::vector<Edge> find_edges(const Context &c, const ReducedBitmap &page, const Component &component)
{
    EdgeFinder finder{.c = c, .minLength = c.unit / (5 * c.reduceX), .edges = {}};
    const Run &first = component.runs.front();
    const RECT bounds = page.rect();
    uint8_t *bits = const_cast<uint8_t *>(page.row(0)); // the walk only reads
    Kontur1x(bits, page.bytes_per_line(), first.start, first.y, &bounds, on_step, &finder);
    finder.secondRound = true;
    Kontur1x(bits, page.bytes_per_line(), first.start, first.y, &bounds, on_step, &finder);
    return std::move(finder.edges);
}

// Does t go on where s ends?
bool follows(const std::vector<Edge> &edges, size_t s, size_t t, int turn)
{
    return !edges[t].removed && edges[t].turn + (t <= s ? 4 : 0) == edges[s].turn + turn;
}

void join_edges(const Context &c, std::vector<Edge> &edges)
{
    Edge &first = edges.front(), &last = edges.back();
    if (edges.size() > 1 && last.turn == first.turn + 4) { // the walk came back to its first edge
        const auto [along, across] =
            first.horizontal() ? std::pair(&POINT::x, &POINT::y) : std::pair(&POINT::y, &POINT::x);
        const auto [from, to] = std::minmax({last.start.*along, last.end.*along});
        first.removed = std::abs(first.start.*across - last.end.*across) <= c.unit / 15 && first.start.*along >= from &&
                        first.start.*along <= to;
    }
    for (size_t s = 0; s < edges.size(); ++s) {
        if (edges[s].removed)
            continue;
        size_t nearest = s;
        int best = c.unit / 10;
        for (size_t t = 0; t < edges.size(); ++t) {
            const POINT from = edges[s].end, to = edges[t].start;
            const int distance = std::abs(to.x - from.x) + std::abs(to.y - from.y);
            if (t != s && follows(edges, s, t, 0) && distance < best) {
                best = distance;
                nearest = t;
            }
        }
        if (nearest != s) {
            edges[nearest].removed = true;
            edges[s].end = edges[nearest].end;
        }
    }
}

void make_rules(Context &c, const std::vector<Edge> &edges)
{
    for (size_t i = 0; i < edges.size(); ++i)
        for (size_t k = 0; k < edges.size(); ++k) {
            const Edge &s = edges[i], &t = edges[k];
            if (i == k || s.removed || !follows(edges, i, k, 2))
                continue;
            // Back to back the two run in opposite directions; the walk passes s upwards or to the right.
            if (s.horizontal() && std::abs(s.start.y - t.end.y) < c.unit / 10) {
                const int left = std::max(s.start.x, t.end.x), right = std::min(s.end.x, t.start.x);
                const int y = std::clamp((s.start.y + s.end.y + t.start.y + t.end.y) / 4, 1, c.pageHeight - 1);
                if (right - left >= c.unit)
                    MakeLineBlock(c, {left, y - 1, right, y + 1}, HORIZONTAL_RULE);
            } else if (!s.horizontal() && std::abs(s.start.x - t.end.x) < c.unit / 10) {
                const int top = std::max(std::min(s.start.y, s.end.y), std::min(t.start.y, t.end.y));
                const int bottom = std::min(std::max(s.start.y, s.end.y), std::max(t.start.y, t.end.y));
                const int x = std::clamp((s.start.x + s.end.x + t.start.x + t.end.x) / 4, 1, c.pageWidth - 1);
                if (bottom - top >= c.unit)
                    MakeLineBlock(c, {x - 1, top, x + 1, bottom}, VERTICAL_RULE);
            }
        }
}

// Up, right, down and left around one rectangle.
bool make_pictures(Context &c, const std::vector<Edge> &edges)
{
    bool made = false;
    for (size_t first = 0; first < edges.size(); ++first) {
        if (edges[first].removed || edges[first].direction() != 0)
            continue;
        std::array<size_t, 4> sides{first, first, first, first};
        bool closed = true;
        for (size_t side = 1; side <= 4 && closed; ++side) {
            const size_t from = sides[side - 1];
            const POINT corner = edges[from].end;
            closed = false;
            for (size_t t = 0; t < edges.size() && !closed; ++t)
                if ((side < 4 ? t != from : t == first) && follows(edges, from, t, 1) &&
                    Near(edges[t].start.x, corner.x, c.unit / 5) && Near(edges[t].start.y, corner.y, c.unit / 5)) {
                    closed = true;
                    if (side < 4)
                        sides[side] = t;
                }
        }
        if (!closed)
            continue;
        const auto x = [&](size_t side) { return (edges[sides[side]].start.x + edges[sides[side]].end.x) / 2; };
        const auto y = [&](size_t side) { return (edges[sides[side]].start.y + edges[sides[side]].end.y) / 2; };
        const RECT frame = {x(0), y(1), x(2), y(3)};
        if (Width(frame) < c.unit || Height(frame) < c.unit)
            continue;
        AddPictureBlock(c, frame, PICTURE);
        made = true;
    }
    return made;
}

} // namespace

bool AnalyseOutline(Context &c, const ReducedBitmap &page, const Component &component, bool makePictures)
{
    std::vector<Edge> edges = find_edges(c, page, component);
    if (edges.empty())
        return false;
    join_edges(c, edges);
    make_rules(c, edges);
    return makePictures && edges.size() >= 4 && make_pictures(c, edges);
}

} // namespace decomp
