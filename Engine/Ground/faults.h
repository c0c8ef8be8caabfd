// Whether a processor fault was left to a debugger: nobody is hurried any more then.
#pragma once

#include <atomic>

inline std::atomic<bool> faultLeftToDebugger{false};
