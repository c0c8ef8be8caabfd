// The processor's cores.
#pragma once

namespace platform {

// That this process may use.
int usable_cores();

// Whether one of them has nothing to do at this moment, for this process or another one.
bool has_idle_core();

} // namespace platform
