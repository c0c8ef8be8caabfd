// What the exported interface keeps for the process.
#pragma once

#include <atomic>

#include "Ground/page_turns.h"
#include "Platform/forks.h"
#include "zovapi.h"

struct ApiState {
    std::atomic<bool> initialised{false};
    platform::PerProcess<std::atomic<bool>> busy;   // a recognition runs
    std::atomic<int32_t> preprocessTimeOut{180000}; // milliseconds
};

ApiState &api_state();
