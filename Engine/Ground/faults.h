// Whether a processor fault was left to a debugger: nobody is hurried any more then.
#pragma once

#include <atomic>

inline std::atomic<bool> fault_left_to_debugger{false};
