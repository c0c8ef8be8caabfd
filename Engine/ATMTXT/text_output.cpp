// The output module's start and stop, the document formats and the choice of one.

#include "ATMTXT/text_output.h"

#include <algorithm>
#include <cstring>

#include "ATMTXT/traced.h"
#include "Platform/ascii.h"
#include "Platform/locks.h"
#include "zovfile.h"

namespace {

platform::RecursiveMutex mutex;

// Never destroyed: a host may still call while the process ends.
TextOutput &state()
{
    static auto &only = *new TextOutput;
    return only;
}

ZOVERR not_started() { return ZovSetError(ZOV_TXT_NOT_STARTED, 0, "There was not installed the module: ATMTXT"); }

ZOVERR no_converter() { return ZovSetError(ZOV_TXT_NO_CONVERTER, 0, "There is no converter"); }

ZOVERR answer_text(const std::string &text, char *buffer, int32_t size)
{
    if (!buffer || size < 1)
        return ZOV_PARAMETER;
    std::snprintf(buffer, size_t(size), "%s", text.c_str());
    return ZOV_OK;
}

const Format *find_available(const std::vector<Format> &formats, const char *name)
{
    const auto found = std::find_if(formats.begin(), formats.end(), [name](const Format &format) {
        return format.available && name && format.name == name;
    });
    return found == formats.end() ? nullptr : &*found;
}

ZOVERR select_format(TextOutput &output, const char *name)
{
    if (!output.started)
        return not_started();
    if (output.formats.empty())
        return no_converter();
    const Format *format = find_available(output.formats, name);
    if (!format)
        return ZovSetError(ZOV_TXT_UNAVAILABLE, 0, "Missing converter DLL");
    output.selected = int(format - output.formats.data());
    return ZOV_OK;
}

// A host hears of a missing program here, and not when all pages are read.
ZOVERR check_program(const TextOutput &output)
{
    const std::string missing = missing_program(output.home, output.formats[size_t(output.selected)]);
    return missing.empty() ? ZovSetError(ZOV_OK, 0, "") : ZovSetError(ZOV_TXT_ENTRIES, 0, missing.c_str());
}

thread_local int cursor = 0; // where the calling thread's list of formats stands

ZOVERR next_format(TextOutput &output, char *name, int32_t size)
{
    if (!output.started)
        return not_started();
    const int count = int(output.formats.size());
    do
        ++cursor;
    while (cursor < count && !output.formats[size_t(cursor)].available);
    if (cursor >= count) {
        cursor = count;
        return ZOV_TXT_NO_MORE;
    }
    return answer_text(output.formats[size_t(cursor)].name, name, size);
}

ZOVERR first_format(TextOutput &output, char *name, int32_t size)
{
    cursor = -1;
    return next_format(output, name, size);
}

ZOVERR start(LPCALLBACKFN callback)
{
    const TextOutputLock output;
    output->started = true;
    output->callback = callback;
    output->formats.clear();
    output->selected = -1;
    output->set_level(0);
    char home[4096];
    if (const ZOVERR code = ZovGetHomePath(home, sizeof(home)); code != ZOV_OK)
        return code;
    output->home = home;
    output->formats = find_formats(output->home);

    char name[512];
    const ZOVERR code = first_format(*output, name, sizeof(name));
    if (code == ZOV_TXT_NO_MORE)
        return ZovSetError(code, 0, "There is no more converter");
    cursor = 0;
    return code == ZOV_OK ? select_format(*output, name) : code;
}

// A call that hands out a format's name; the name stands in the trace.
template <class Work>
ZOVERR traced_name(const Work &work, int32_t kind, const char *function, char *name, int32_t size)
{
    const ZOVERR code = guarded(work);
    if (code == ZOV_OK)
        ZovTrace(kind, "%s(%p, %d) = %04X, \"%s\"\n", function, static_cast<void *>(name), size, 0u, name);
    else
        ZovTrace(kind, "%s(%p, %d) = %04X\n", function, static_cast<void *>(name), size, unsigned(code));
    return code;
}

} // namespace

TextOutputLock::TextOutputLock() : lock_(mutex) {}
TextOutput &TextOutputLock::operator*() const { return state(); }

bool text_output_started() { return TextOutputLock()->started; }

int32_t TxtGetVer()
{
    ZovTrace(TRACE_LINE, "TxtGetVer() = 1200\n");
    return 1200;
}

ZOVERR TxtInit(LPCALLBACKFN callback)
{
    return traced([=] { return start(callback); }, "TxtInit(%Fp) = ????\n", "TxtInit(%Fp) = %04X\n", callback);
}

ZOVERR TxtReset()
{
    return traced(
        [] {
            const LPCALLBACKFN callback = TextOutputLock()->callback;
            TxtQuit();
            return TxtInit(callback);
        },
        "TxtReset() = ????\n", "TxtReset() = %04X\n");
}

ZOVERR TxtQuit()
{
    const TextOutputLock output;
    output->started = false;
    output->callback = nullptr;
    output->formats.clear();
    output->selected = -1;
    ZovTrace(TRACE_LINE, "TxtQuit() = %04X\n", 0);
    return ZOV_OK;
}

ZOVERR TxtSetTextformat(const char *name)
{
    return traced_call(
        [=] {
            const TextOutputLock output;
            const ZOVERR code = select_format(*output, name);
            return code == ZOV_OK ? check_program(*output) : code;
        },
        "TxtSetTextFormat(\"%s\") = %04X\n", TraceStr(name));
}

ZOVERR TxtGetTextformat(char *name, int32_t size)
{
    return traced_name(
        [=] {
            const TextOutputLock output;
            if (!output->started)
                return not_started();
            if (output->selected < 0)
                return no_converter();
            return answer_text(output->formats[size_t(output->selected)].name, name, size);
        },
        TRACE_LINE, "TxtGetTextFormat", name, size);
}

ZOVERR TxtGetfirstTextformat(char *name, int32_t size)
{
    ZovTrace(TRACE_ENTER, "TxtGetfirstTextFormat(%p, %d) = ????\n", static_cast<void *>(name), size);
    return traced_name([=] { return first_format(*TextOutputLock(), name, size); }, TRACE_LEAVE,
                       "TxtGetfirstTextFormat", name, size);
}

ZOVERR TxtGetnextTextformat(char *name, int32_t size)
{
    return traced_name([=] { return next_format(*TextOutputLock(), name, size); }, TRACE_LINE, "TxtGetnextTextFormat",
                       name, size);
}

ZOVERR TxtGetTextformatinfo(const char *name, TXTFORMATINFO *info)
{
    const ZOVERR code = traced_call(
        [=] {
            const TextOutputLock output;
            if (!output->started)
                return not_started();
            if (output->formats.empty())
                return no_converter();
            const Format *format = find_available(output->formats, name);
            if (!format || !info)
                return ZovSetError(ZOV_TXT_UNAVAILABLE, 0, "Missing converter DLL");
            *info = {format->name.c_str(), format->library.c_str(), format->extension.c_str(), 0,
                     format->category,     format->charsetKind};
            return ZOV_OK;
        },
        "TxtGetTextFormatinfo(\"%s\", %Fp) = %04X\n", TraceStr(name), static_cast<void *>(info));
    if (code == ZOV_OK)
        ZovTrace(TRACE_LINE, "  \"%s\", \"%s\", \"%s\", %d, %d\n", info->name, info->library, info->extension,
                 info->Category, info->CharSetKind);
    return code;
}

int32_t DisableFilter(const char *name)
{
    ZovTrace(TRACE_ENTER, "DisableFilter (%s) = ????\n", TraceStr(name));
    const TextOutputLock output;
    const size_t known = std::min(output->formats.size(), KNOWN_FORMATS.size());
    int32_t found = 0;
    for (size_t i = 0; name && i < known && !found; ++i) {
        Format &format = output->formats[i];
        if (!format.name.empty() && ascii::same(format.name, name)) {
            format.available = false;
            found = 1;
        }
    }
    ZovTrace(TRACE_LEAVE, "DisableFilter (%s) = %d\n", TraceStr(name), found);
    return found;
}
