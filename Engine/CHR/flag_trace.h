// The list of enabled characters in the trace, after every change of them.
#ifndef CHR_FLAG_TRACE_H
#define CHR_FLAG_TRACE_H

namespace chr {

struct Context;
void trace_flags(const Context &context);

}

#endif
