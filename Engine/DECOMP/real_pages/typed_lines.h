#pragma once

namespace decomp {

struct Context;
class ReducedBitmap;

// Before the page is smeared: the words of a typed line come together.
void CloseTypedSpaces(const Context &, ReducedBitmap &);

} // namespace decomp
