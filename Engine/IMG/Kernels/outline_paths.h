// What a walk can bring home: the box of its corners, the area inside, the chain of its directions.
#pragma once

#include <algorithm>
#include <cstring>

#include "IMG/Kernels/walk.h"
#include "qvkit/kernels.h"

// Notices nothing; a base for paths that look only at some steps.
struct StillPath {
    bool up(int32_t, int32_t) { return true; }
    bool down(int32_t, int32_t) { return true; }
    bool right(int32_t, int32_t, int32_t) { return true; }
    bool left(int32_t, int32_t, int32_t) { return true; }
};

// Lines change by one at a time, so the turns at their ends are enough for left and right.
struct BoxPath {
    BoxPath(int32_t x, int32_t y) : x0(x), y0(y), box{x, y, x, y} {}

    bool up(int32_t, int32_t y)
    {
        box.top = std::min(box.top, y);
        return true;
    }
    bool down(int32_t, int32_t y)
    {
        box.bottom = std::max(box.bottom, y);
        return true;
    }
    bool right(int32_t, int32_t to, int32_t)
    {
        box.right = std::max(box.right, to);
        return true;
    }
    bool left(int32_t, int32_t to, int32_t)
    {
        box.left = std::min(box.left, to);
        return true;
    }

    int32_t x0, y0;
    RECT box;
};

// Box and area, positive around a region and negative around a hole. Gives up after `budget` steps, at or above
// stopLine, and when it comes back up to its first line left of the start.
struct AreaPath : BoxPath {
    AreaPath(int32_t x, int32_t y, int32_t stopLine, int32_t budget) : BoxPath(x, y), stopLine(stopLine), budget(budget)
    {
    }

    bool up(int32_t x, int32_t y)
    {
        area -= x;
        BoxPath::up(x, y);
        return y > stopLine && (y != y0 || x >= x0) && --budget >= 0;
    }
    bool down(int32_t x, int32_t y)
    {
        area += x;
        BoxPath::down(x, y);
        return --budget >= 0;
    }
    bool right(int32_t from, int32_t to, int32_t y)
    {
        BoxPath::right(from, to, y);
        return (budget -= to - from) >= 0;
    }
    bool left(int32_t from, int32_t to, int32_t y)
    {
        BoxPath::left(from, to, y);
        return (budget -= from - to) >= 0;
    }

    int32_t stopLine, budget;
    int64_t area = 0;
};

// Writes directions while there is room; the walk ends when there is none left.
struct ChainPath {
    ChainPath(uint8_t *codes, int32_t room) : codes(codes), room(room) {}

    bool up(int32_t, int32_t) { return add(KONTUR_UP, 1); }
    bool down(int32_t, int32_t) { return add(KONTUR_DOWN, 1); }
    bool right(int32_t from, int32_t to, int32_t) { return add(KONTUR_RIGHT, to - from); }
    bool left(int32_t from, int32_t to, int32_t) { return add(KONTUR_LEFT, from - to); }

    uint8_t *codes;
    int32_t room;
    int32_t count = 0;
    bool full = false;

private:
    bool add(uint8_t direction, int32_t steps)
    {
        const int32_t fitting = std::min(steps, room - count);
        std::memset(codes + count, direction, size_t(fitting));
        count += fitting;
        full = fitting < steps;
        return !full;
    }
};
