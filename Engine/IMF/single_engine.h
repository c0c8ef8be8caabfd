// One image file at a time in the whole process, for hosts that have chosen so with ImfSetImfMode(0).
//
// Every reader and writer takes its turn then: it holds lock 1 of the API from its making to its end.
#pragma once

#include <atomic>

#include "zovcore.h"

namespace imf {
extern std::atomic<bool> oneFileAtATime;
}

class Turn {
public:
    Turn() : isTaken_(imf::oneFileAtATime)
    {
        if (!isTaken_)
            return;
        ZovTrace(TRACE_LINE, "Imf - func. IMG_Init ZovEnterCriticalSection elott\n");
        ZovEnterCriticalSection(1);
        ZovTrace(TRACE_LINE, "Imf - func. IMG_Init ZovEnterCriticalSection utan\n");
    }
    ~Turn()
    {
        if (!isTaken_)
            return;
        ZovTrace(TRACE_LINE, "Imf - func. IMG_Close ZovLeaveCriticalSection elott\n");
        ZovLeaveCriticalSection(1);
        ZovTrace(TRACE_LINE, "Imf - func. IMG_Close ZovLeaveCriticalSection utan\n");
    }
    Turn(const Turn &) = delete;
    Turn &operator=(const Turn &) = delete;

    bool is_taken() const { return isTaken_; }

private:
    const bool isTaken_;
};
