// What the process shares behind the exported functions. Members say who guards them.
#pragma once

#include <array>
#include <atomic>
#include <mutex>

#include "zovapi.h"

struct ApiState {
    std::atomic<bool> initialised{false};
    std::atomic<bool> busy{false}; // a recognition runs

    // What threads get that set no callback of their own.
    std::mutex callbackMutex;
    LPCALLBACKFN callback = nullptr;
    LPCALLBACKFN2 callback2 = nullptr;
    void *context2 = nullptr;

    std::atomic<int32_t> preprocessTimeOut{180000}; // milliseconds

    std::mutex statisticsMutex;
    STATISTIC statistics{};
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
