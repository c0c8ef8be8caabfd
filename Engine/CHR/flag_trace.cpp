/*
 * Writes the character flags of a context to the trace, and does no more than name the module file
 * when tracing is off. First comes the number of enabled characters, then one entry for each
 * enabled character, then one for each of the others. An entry joins the fixed row of the
 * character table with the flags that the context keeps under the same index.
 */
#include "CHR/flag_trace.h"

#include <bitset>

#include "CHR/context.h"
#include "Ground/trace.h"

namespace chr {
namespace {

constexpr int32_t LINE = TRACE_DETAIL + TRACE_LINE;

void trace_character(const Context &context, size_t i)
{
    const CHRINFO &row = characters().rows[i];
    // The zones appear as 32 binary digits, highest bit first; their temporary string lives until
    // the call returns.
    ZovTrace(LINE,
             "Unicode:%04x, Base(%c):%3d, Accent(%c):%03d, Avai:%1d, Lang:%1d, LPlus:%1d, RegExp:%1d, Plus:%1d, "
             "Fin:%1d, Zones:%s\r\n, Rm:%04x\r\n",
             row.unicode, row.base, row.base, row.accent, row.accent, 1, int(context.ofLanguages[i]),
             int(context.languagesPlus[i]), int(context.section[i]), int(context.plus[i]),
             int(characters().financial[i]), std::bitset<32>(context.zones[i]).to_string().c_str(), context.modules[i]);
}

} // namespace

void trace_flags(const Context &context)
{
    ZovTraceSetModuleFile("ZOVCHR.!"); // counts when this is the first that is traced
    if (!trace_is_on())
        return;
    ZovTrace(LINE, "Number Of Enabled: %d\n\r", int(context.enabled.count()));
    // Two passes over the same indexes put each character under exactly one of the two headings.
    for (bool enabled : {true, false}) {
        ZovTrace(LINE, enabled ? "***** ENABLED *****\n\r" : "***** NOT ENABLED *****\n\r");
        for (size_t i = 0; i < CHR_COUNT; ++i)
            if (context.enabled[i] == enabled)
                trace_character(context, i);
    }
}

} // namespace chr
