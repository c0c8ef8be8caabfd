#pragma once

namespace decomp {

struct Context;

// Two columns of figures that an alley parts are rows: they join Context::readAcross, and the alley goes.
void KeepFigureRows(Context &);

} // namespace decomp
