// The trace: one line for each call, into files that already lie beside the library.
//
// The first line decides whether there is anything to do; without a file every later call ends at one test. Each
// line opens and closes its files, so they can be emptied or deleted while the library runs.
#include "Ground/trace.h"

#include <algorithm>
#include <atomic>
#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <mutex>
#include <string>

#include "Ground/text.h"
#include "Platform/files.h"
#include "Platform/library.h"
#include "Platform/locks.h"
#include "zovcore.h"

namespace {

constexpr int LINE_SIZE = 512;
constexpr int DEPTH_LIMIT = 64; // columns; leaves most of a line for its text
constexpr int TAG_LENGTH = 6;
constexpr char BANNER[] = "\n********* Session starts: *********\n\n";

std::atomic<bool> off{false};

struct Trace {
    platform::Mutex mutex;
    bool started = false;
    std::string file1, file2;
    std::string moduleFile;
    std::string tag; // padded, with its colon
    int depth = 0;

    void start()
    {
        started = true;
        const std::string &home = platform::home_folder();
        file1 = home + "ZOVAPI.!";
        bool own = !moduleFile.empty() && platform::can_access(home + moduleFile, platform::READ_WRITE);
        file2 = home + (own ? moduleFile : "ZOVAPI2.!");
        bool first = platform::append_to_existing(file1, BANNER);
        bool second = platform::append_to_existing(file2, BANNER);
        if (second)
            platform::debug_output(BANNER);
        off = !first && !second;
    }

    void write(const std::string &file, const std::string &line)
    {
        if (platform::append_to_existing(file, line))
            platform::debug_output(line);
    }
};

Trace &trace()
{
    static Trace &state = *new Trace;
    return state;
}

// "%Fp" is a pointer here, but a number and a letter to the C library.
std::string plain_format(const char *format)
{
    std::string plain = format;
    for (size_t at = 0; (at = plain.find("%Fp", at)) != std::string::npos;)
        plain.erase(at + 1, 1);
    return plain;
}

thread_local char argumentText[256];

} // namespace

bool trace_is_on()
{
    if (off)
        return false;
    std::lock_guard lock(trace().mutex);
    if (!trace().started)
        trace().start();
    return !off;
}

static void write_line(int32_t kind, const char *format, va_list arguments)
{
    Trace &state = trace();
    std::lock_guard lock(state.mutex);
    if (!state.started)
        state.start();
    if (off)
        return;

    int form = kind & 3;
    if (form == TRACE_LEAVE)
        state.depth = std::max(0, state.depth - 2);
    std::string line(form == TRACE_PLAIN ? 0 : state.depth, ' ');
    line += state.tag;
    char text[LINE_SIZE];
    std::vsnprintf(text, sizeof text - line.size(), plain_format(format).c_str(), arguments);
    line += text;

    if (form == TRACE_ENTER)
        state.depth = std::min(DEPTH_LIMIT, state.depth + 2);
    if (kind < TRACE_DETAIL)
        state.write(state.file1, line);
    state.write(state.file2, line);
}

void ZovTrace(int32_t kind, const char *format, ...)
{
    if (off.load(std::memory_order_relaxed))
        return;
    va_list arguments;
    va_start(arguments, format);
    write_line(kind, format, arguments);
    va_end(arguments);
}

ZOVERR TraceReturn(ZOVERR code)
{
    ZovTrace(TRACE_LINE, "return %d\n", code);
    return code;
}

void ZovTraceSetModuleTag(const char *name)
{
    std::string tag = std::string(name ? name : "").substr(0, TAG_LENGTH);
    tag.resize(TAG_LENGTH, ' ');
    std::lock_guard lock(trace().mutex);
    trace().tag = tag + ':';
}

void ZovTraceSetModuleFile(const char *name)
{
    std::lock_guard lock(trace().mutex);
    trace().moduleFile = std::string(name ? name : "").substr(0, 31);
}

ZOVERR ZovTraceGetHomeFolder(char *buffer, size_t size)
{
    if (!buffer)
        return ZOV_PARAMETER;
    copy_text(buffer, size, platform::home_folder().c_str());
    return ZOV_OK;
}

const char *TraceStr(const char *text) { return text ? text : "(null)"; }

const char *TraceIntPtr(const int32_t *value)
{
    if (!value)
        return "(null)";
    std::snprintf(argumentText, sizeof argumentText, "%x", static_cast<unsigned>(*value));
    return argumentText;
}

const char *TraceRect(const RECT *rect)
{
    if (!rect)
        return "(null)";
    std::snprintf(argumentText, sizeof argumentText, "left: %d, top: %d, right: %d, bottom: %d", rect->left, rect->top,
                  rect->right, rect->bottom);
    return argumentText;
}

const char *TraceSize(const SIZE *size)
{
    if (!size)
        return "(null)";
    std::snprintf(argumentText, sizeof argumentText, "cx: %d, cy: %d", size->cx, size->cy);
    return argumentText;
}
