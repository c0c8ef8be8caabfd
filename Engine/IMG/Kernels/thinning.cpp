// Thinning: a black component is peeled pass by pass until lines of one pixel are left; a hole stays a hole.
//
// A pass walks once around the component, or around the white of a hole, and looks at the pixel beside each step with
// its eight neighbours: a table tells whether it may go. It goes at once, so every later decision sees what is left.
// The walk needs the edge where it started to find its end. The pixel there is therefore judged as it was at the
// beginning and goes when the walk is over.
#include <algorithm>
#include <climits>
#include <cstring>
#include <vector>

#include "IMG/Kernels/bits.h"
#include "img.h"
#include "qvkit/kernels.h"

namespace {

constexpr RECT EVERYWHERE = {INT_MIN, INT_MIN, INT_MAX, INT_MAX};
constexpr int MOST_HOLES = 100; // that one call peels

bool lies_in(int32_t x, int32_t y, const RECT &r) { return x >= r.left && x < r.right && y >= r.top && y < r.bottom; }

struct Bits {
    uint8_t *bits;
    int32_t stride;
    RECT extent = EVERYWHERE; // pixels outside are white and not looked at

    uint8_t *line(int32_t y) const { return bits::line_at(bits, y, stride); }
    bool black(int32_t x, int32_t y) const { return lies_in(x, y, extent) && bits::is_black(line(y), x); }
    void invert(int32_t x, int32_t y) const { line(y)[x >> 3] ^= uint8_t(0x80 >> (x & 7)); }

    // As ThinTable and PruneTable are indexed.
    uint8_t neighbours(int32_t x, int32_t y) const
    {
        constexpr int8_t AROUND[8][2] = {{-1, -1}, {0, -1}, {1, -1}, {-1, 0}, {1, 0}, {-1, 1}, {0, 1}, {1, 1}};
        uint8_t code = 0;
        for (const auto &d : AROUND)
            code = uint8_t(code << 1 | black(x + d[0], y + d[1]));
        return code;
    }
};

// One step of a walk: the corner reached, its direction, and the black pixel beside it.
struct Step {
    int32_t x, y, direction;
    POINT pixel;
    bool afterRightTurn, afterLeftTurn;
};

// Around black with black on the right-hand side, or around white with white there. The next corner is looked at only
// when it is reached, so pixels behind it may go meanwhile. `take` ends the walk by answering false.
template <class Take>
void walk(const Bits &image, int32_t x0, int32_t y0, bool white, const RECT &bounds, Take take)
{
    // From a corner in each direction: the pixels ahead on the left and on the right.
    constexpr int8_t LEFT_AHEAD[4][2] = {{-1, -1}, {0, -1}, {0, 0}, {-1, 0}};
    constexpr int8_t RIGHT_AHEAD[4][2] = {{0, -1}, {0, 0}, {-1, 0}, {-1, -1}};
    constexpr int8_t MOVE[4][2] = {{0, -1}, {1, 0}, {0, 1}, {-1, 0}};
    const auto holds = [&](int32_t x, int32_t y, const int8_t d[2]) {
        return lies_in(x + d[0], y + d[1], bounds) && image.black(x + d[0], y + d[1]) != white;
    };
    int32_t x = x0, y = y0, direction = KONTUR_UP;
    do {
        const bool left = holds(x, y, LEFT_AHEAD[direction]), right = holds(x, y, RIGHT_AHEAD[direction]);
        // Black regions go on over corners, white ones do not.
        const int turn = white ? (!right ? 1 : left ? 3 : 0) : (left ? 3 : !right ? 1 : 0);
        direction = (direction + turn) & 3;
        x += MOVE[direction][0];
        y += MOVE[direction][1];
        // Beside the step just made, seen back from where it leads.
        const int8_t *const beside = white ? LEFT_AHEAD[direction] : RIGHT_AHEAD[direction];
        const POINT pixel = {x - MOVE[direction][0] + beside[0], y - MOVE[direction][1] + beside[1]};
        if (!take(Step{x, y, direction, pixel, turn == 1, turn == 3}))
            return;
    } while (direction != KONTUR_UP || x != x0 || y != y0);
}

class Peeling {
public:
    Peeling(const Bits &image, const RECT &bounds) : image_(image), bounds_(bounds) {}

    // Both move the point to where the next pass begins, and answer whether a pixel went.
    bool around_black(POINT &start, const uint8_t *table)
    {
        for (bool restart = true; restart;) {
            restart = false;
            const POINT from = start;
            const uint8_t atStart = image_.neighbours(from.x, from.y);
            walk(image_, from.x, from.y, false, bounds_, [&](const Step &step) {
                if (step.direction == KONTUR_DOWN && step.y == from.y + 1 && step.x < from.x) {
                    start.x = run_start(step.x - 1, from.y); // this is the border of a hole: begin farther left
                    restart = true;
                    return false;
                }
                const bool isStart = step.pixel.x == from.x && step.pixel.y == from.y;
                if (!isStart && !step.afterRightTurn)
                    peel(step.pixel, image_.neighbours(step.pixel.x, step.pixel.y), table);
                return true;
            });
            if (restart)
                continue;
            const uint8_t now = image_.neighbours(from.x, from.y);
            if (table[atStart] && now && (!(now & (now - 1)) || table[now]))
                peel(from, atStart, table);
            if (!image_.black(from.x, from.y) && !next_start(start))
                return false;
        }
        return changed_;
    }

    bool around_hole(POINT &start, const uint8_t *table)
    {
        const POINT from = start;
        walk(image_, from.x, from.y, true, EVERYWHERE, [&](const Step &step) {
            const bool closes = step.direction == KONTUR_UP && step.x == from.x && step.y == from.y;
            const bool isStart = step.pixel.x == from.x - 1 && step.pixel.y == from.y;
            if ((!isStart || closes) && !step.afterLeftTurn)
                peel(step.pixel, image_.neighbours(step.pixel.x, step.pixel.y), table);
            return true;
        });
        while (start.x > bounds_.left && !image_.black(start.x - 1, start.y))
            --start.x;
        return changed_;
    }

private:
    void peel(POINT pixel, uint8_t code, const uint8_t *table)
    {
        if (!table[code] || !image_.black(pixel.x, pixel.y))
            return;
        image_.invert(pixel.x, pixel.y);
        changed_ = true;
    }

    int32_t run_start(int32_t x, int32_t y) const
    {
        while (x > bounds_.left && image_.black(x - 1, y))
            --x;
        return std::max(x, bounds_.left);
    }

    // A pixel of the component beside the one that went.
    bool next_start(POINT &start) const
    {
        constexpr int8_t ORDER[7][2] = {{1, 0}, {-1, -1}, {0, -1}, {1, -1}, {-1, 1}, {0, 1}, {1, 1}};
        for (const auto &d : ORDER) {
            const POINT at = {start.x + d[0], start.y + d[1]};
            if (!lies_in(at.x, at.y, bounds_) || !image_.black(at.x, at.y))
                continue;
            start = {d[0] < 0 ? run_start(at.x, at.y) : at.x, at.y};
            return true;
        }
        return false;
    }

    const Bits image_;
    const RECT bounds_;
    bool changed_ = false;
};

int32_t peel_once(const Bits &image, POINT start, int32_t white, const RECT &rect, const uint8_t *table, int32_t *outX,
                  int32_t *outY)
{
    Peeling pass(image, rect);
    const bool changed = white ? pass.around_hole(start, table) : pass.around_black(start, table);
    *outX = start.x;
    *outY = start.y;
    return changed;
}

// The walk from the left end of a point's run, whose outline may be that of a hole at first.
POINT outer_start(const uint8_t *bits, int32_t stride, const RECT &rect, int32_t x, int32_t y)
{
    RECT box;
    return {Kontur1l(bits, stride, x, y, &rect, &box), y};
}

// Calls with each span of a line of marks, within the rectangle.
template <class Use>
void each_span(const uint8_t *marks, const RECT &rect, Use use)
{
    for (int32_t x = rect.left;;) {
        const RUN span = FindNextRun(marks, rect.right + 1, x);
        if (span.start >= rect.right)
            return;
        x = use(RUN{span.start, std::min(span.end, rect.right)}) + 1;
    }
}

} // namespace

// ---- thinning ----

int32_t Vekony(int32_t x, int32_t y, int32_t white, const RECT *rect, int32_t bytesPerLine, uint8_t *bits,
               int32_t prune, int32_t *outX, int32_t *outY)
{
    return peel_once({bits, bytesPerLine}, {x, y}, white, *rect, prune ? PruneTable : ThinTable, outX, outY);
}

int32_t Thinning(CImage *image, int32_t x, int32_t y, int32_t white, const RECT *rect, const uint8_t *table,
                 int32_t *outX, int32_t *outY)
{
    uint8_t own[256];
    std::memcpy(own, table, sizeof own);
    const Bits bits = {image->GetLineAddress(0), image->BytesPerLine(), {0, 0, image->Width(), image->Height()}};
    return peel_once(bits, {x, y}, white, *rect, own, outX, outY);
}

int32_t Vekonyitas(uint8_t *bits, uint8_t *marks, int32_t bytesPerLine, const RECT *rect, int32_t *holes,
                   int32_t capacity, int32_t *count, int32_t x, int32_t y, int32_t *outX, int32_t *outY,
                   int32_t pruneFirst)
{
    if (konturtkeszit(bits, marks, bytesPerLine, rect, x, y))
        return 2;
    if (lyukelem(bits, marks, bytesPerLine, rect, holes, capacity, 0, count))
        return 1;
    std::vector<POINT> active;
    for (int32_t i = 0; i < std::min(*count, MOST_HOLES); ++i)
        active.push_back({holes[2 * i], holes[2 * i + 1]});

    const Bits image = {bits, bytesPerLine};
    POINT start = outer_start(bits, bytesPerLine, *rect, x, y);
    if (pruneFirst)
        Peeling(image, *rect).around_black(start, PruneTable);
    for (bool changed = true; changed;) {
        changed = Peeling(image, *rect).around_black(start, ThinTable);
        for (size_t i = 0; i < active.size();) {
            if (Peeling(image, *rect).around_hole(active[i], ThinTable)) {
                changed = true;
                ++i;
            } else {
                active.erase(active.begin() + ptrdiff_t(i));
            }
        }
    }
    *outX = start.x;
    *outY = start.y;
    return 0;
}

// ---- end points ----

int32_t VKeres(int32_t x, int32_t y, const RECT *rect, int32_t bytesPerLine, uint8_t *bits, int32_t *outX,
               int32_t *outY)
{
    const Bits image = {bits, bytesPerLine};
    POINT found = {x, y};
    bool wentRight = false;
    walk(image, x, y, false, *rect, [&](const Step &step) {
        if (step.direction == KONTUR_RIGHT && !wentRight) {
            wentRight = true;
            found = step.pixel;
        }
        const uint8_t code = image.neighbours(step.pixel.x, step.pixel.y);
        if (code & (code - 1))
            return true;
        found = step.pixel;
        return false;
    });
    *outX = found.x;
    *outY = found.y;
    return 0;
}

int32_t VKeres2(int32_t x, int32_t y, const RECT *rect, int32_t bytesPerLine, uint8_t *bits, int32_t *points,
                int32_t capacity)
{
    const Bits image = {bits, bytesPerLine};
    int32_t count = 0;
    if (capacity <= 0)
        return 0;
    walk(image, x, y, false, *rect, [&](const Step &step) {
        const uint8_t code = image.neighbours(step.pixel.x, step.pixel.y);
        const int32_t *last = count ? points + 2 * (count - 1) : nullptr;
        if (!(code & (code - 1)) && !(last && last[0] == step.pixel.x && last[1] == step.pixel.y)) {
            points[2 * count] = step.pixel.x;
            points[2 * count + 1] = step.pixel.y;
            ++count;
        }
        return count < capacity;
    });
    return count;
}

// ---- a component's spans and holes ----

int32_t konturtkeszit(const uint8_t *bits, uint8_t *marks, int32_t bytesPerLine, const RECT *rect, int32_t x, int32_t y)
{
    if (!lies_in(x, y, *rect) || Bittest(bits, bytesPerLine, x, y) == 0)
        return 2;
    ClearRect(marks, uint32_t(bytesPerLine), rect);
    const POINT start = outer_start(bits, bytesPerLine, *rect, x, y);
    Kontur1k(bits, bytesPerLine, start.x, start.y, rect, marks);
    return 0;
}

int32_t lyukelem(uint8_t *bits, uint8_t *marks, int32_t bytesPerLine, const RECT *rect, int32_t *holes,
                 int32_t capacity, int32_t keepSingle, int32_t *count)
{
    constexpr int32_t FOUR_SIDES = 0x55; // N, E, S, W in clockwise order
    *count = 0;
    int32_t overflow = 0;
    for (int32_t y = rect->top; y < rect->bottom; ++y) {
        const uint8_t *const line = bits::line_at(bits, y, bytesPerLine);
        each_span(bits::line_at(marks, y, bytesPerLine), *rect, [&](RUN span) {
            const int32_t hole = FindNextWhite(line, span.end, span.start + 1);
            if (hole >= span.end)
                return span.end;
            Kontur0k(bits, bytesPerLine, hole, y, marks); // from here on it parts two spans
            const bool single = (NBit9(bits, bytesPerLine, hole, y) & FOUR_SIDES) == FOUR_SIDES;
            if (single && !keepSingle) {
                Bitcomp(bits, bytesPerLine, hole, y);
            } else if (*count < capacity) {
                holes[2 * *count] = hole;
                holes[2 * *count + 1] = y;
                ++*count;
            } else {
                overflow = 1;
            }
            return hole;
        });
    }
    return overflow;
}

int32_t lyukattom(uint8_t *bits, uint8_t *marks, int32_t bytesPerLine, const RECT *rect, int32_t x, int32_t y)
{
    ClearRect(marks, uint32_t(bytesPerLine), rect);
    while (x > rect->left && Bittest(bits, bytesPerLine, x - 1, y) == 0)
        --x;
    Kontur0k(bits, bytesPerLine, x, y, marks);
    for (int32_t row = rect->top; row < rect->bottom; ++row)
        each_span(bits::line_at(marks, row, bytesPerLine), *rect, [&](RUN span) {
            for (int32_t i = span.start; i < span.end; ++i)
                Bitcomp(bits, bytesPerLine, i, row);
            return span.end;
        });
    return 0;
}

int32_t arcot_keszit(const uint8_t *marks, int32_t bytesPerLine, const RECT *rect, int32_t *left, int32_t *right,
                     ProfileRecord *records, int32_t *maxLeft, int32_t *maxRight)
{
    *maxLeft = *maxRight = INT_MIN;
    for (int32_t y = rect->top; y < rect->bottom; ++y, ++left, ++right, ++records) {
        *records = {};
        *left = rect->right;
        *right = rect->left;
        each_span(bits::line_at(marks, y, bytesPerLine), *rect, [&](RUN span) {
            if (!records->count)
                *left = span.start - rect->left;
            *right = rect->right - span.end;
            if (records->count < std::size(records->spans))
                records->spans[records->count++] = {uint32_t(span.start - rect->left), uint32_t(span.end - rect->left)};
            return span.end;
        });
        *maxLeft = std::max(*maxLeft, *left);
        *maxRight = std::max(*maxRight, *right);
    }
    return 0;
}

// ---- single pixels ----

int32_t pBittest(const uint8_t *line, int32_t x) { return bits::is_black(line, x) ? -1 : 0; }

int32_t pBitcomp(uint8_t *line, int32_t x)
{
    const int32_t before = pBittest(line, x);
    line[x >> 3] ^= uint8_t(0x80 >> (x & 7));
    return before;
}

int32_t Bittest(const uint8_t *bits, int32_t bytesPerLine, int32_t x, int32_t y)
{
    return pBittest(bits::line_at(bits, y, bytesPerLine), x);
}

int32_t Bitcomp(uint8_t *bits, int32_t bytesPerLine, int32_t x, int32_t y)
{
    return pBitcomp(bits::line_at(bits, y, bytesPerLine), x);
}

int32_t Bitset(uint8_t *bits, int32_t bytesPerLine, int32_t x, int32_t y)
{
    return Bittest(bits, bytesPerLine, x, y) ? -1 : Bitcomp(bits, bytesPerLine, x, y);
}

int32_t Bitreset(uint8_t *bits, int32_t bytesPerLine, int32_t x, int32_t y)
{
    return Bittest(bits, bytesPerLine, x, y) ? Bitcomp(bits, bytesPerLine, x, y) : 0;
}

void ToAMap(uint8_t *dst, int32_t dstBytesPerLine, const uint8_t *src, int32_t srcBytesPerLine, int32_t offset,
            int32_t y, int32_t bytes, int32_t lines)
{
    for (int32_t i = 0; i < lines; ++i)
        std::memcpy(bits::line_at(dst, i, dstBytesPerLine), bits::line_at(src, y + i, srcBytesPerLine) + offset,
                    size_t(bytes));
}
