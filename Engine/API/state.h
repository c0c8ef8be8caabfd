// What the process shares behind the exported functions. Each member says who guards it; members without a word
// are written by start and stop alone.
#pragma once

#include <array>
#include <atomic>
#include <mutex>
#include <string>

#include "zovapi.h"

// Times of the host's callbacks are taken off while a phase runs, so each is a clock of its own.
struct PhaseTimes {
    std::atomic<uint32_t> recognition{0}, conversion{0}, load{0}, preprocess{0}, zones{0};
};

struct ApiState {
    std::atomic<bool> initialised{false};
    std::atomic<bool> busy{false}; // a recognition runs
    int32_t startParts = 0;
    std::array<ModuleInfoRecord, MODULE_COUNT> modules{};
    int32_t moduleCount = 0;

    // What threads get that set no callback of their own.
    std::mutex callbackMutex;
    LPCALLBACKFN callback = nullptr;
    LPCALLBACKFN2 callback2 = nullptr;
    void *context2 = nullptr;

    std::atomic<int32_t> preprocessTimeOut{180000}; // milliseconds
    PhaseTimes times;
};

ApiState &api_state();

// Repeats an operation on a file for as long as it fails and the host's error callback asks for another attempt.
bool host_wants_retry();
template <class Attempt>
ZOVERR with_retries(Attempt attempt)
{
    ZOVERR code;
    do
        code = attempt();
    while (code != ZOV_OK && host_wants_retry());
    return code;
}
