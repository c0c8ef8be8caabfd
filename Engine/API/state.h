// What the exported interface keeps for the process.
#pragma once

#include <atomic>

#include "zovapi.h"

struct ApiState {
    std::atomic<bool> initialised{false};
    std::atomic<bool> busy{false};                  // a recognition runs
    std::atomic<int32_t> longCalls{0};              // under way in any thread: the library cannot be stopped
    std::atomic<int32_t> preprocessTimeOut{180000}; // milliseconds
};

ApiState &api_state();

// Around preparing and zoning, of which several may run at once.
class LongCall {
public:
    LongCall() { ++api_state().longCalls; }
    ~LongCall() { --api_state().longCalls; }
    LongCall(const LongCall &) = delete;
    LongCall &operator=(const LongCall &) = delete;
};
