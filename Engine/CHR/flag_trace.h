// The list of enabled characters in the trace, after every change of them.
#pragma once

namespace chr {

struct Context;
void trace_flags(const Context &context);

} // namespace chr
