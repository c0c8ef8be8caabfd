#pragma once

namespace decomp {

struct Context;

// Tables whose cells are wrapped, from the words of the page alone: they are among Context::rows, and no alley runs through
// them.
void KeepWrappedCells(Context &);

} // namespace decomp
