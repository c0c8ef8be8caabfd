#pragma once

#include <cstdint>

// Bytes that this program and its helpers may still take: what the machine has left, or less in a container that has a limit.
uint64_t free_memory();
