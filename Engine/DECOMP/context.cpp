// Life of a decomposition's state.
#include "context.h"

namespace decomp {

Context::Context() : blocks(RecordCount) {}
Context::~Context() = default;

CTable *Context::NewTable(int, int, int) { return nullptr; }
CTable *Context::GiveTable(CTable *table) { return table; }

} // namespace decomp
