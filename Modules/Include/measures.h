// Comparing and dividing what was measured on a page.
#pragma once

#include <cstdint>
#include <cstdlib>

// Strictly closer than the tolerance.
inline bool Near(int a, int b, int tolerance) { return std::abs(a - b) < tolerance; }

// Many divisors are widths, heights or line counts that a damaged page can make 0.
inline int64_t Quotient(int64_t dividend, int64_t divisor) { return divisor ? dividend / divisor : 0; }
