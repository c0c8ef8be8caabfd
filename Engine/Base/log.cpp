// The base library's log, and the heap functions that end in its error exception.
//
// Text is gathered by logger() and reported by log_action(), which cuts it at the last line end; an unfinished
// line waits for the next report. After an error the text stays readable for whoever catches it, until the next
// text is gathered.

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <ctime>

#include "baselib.h"

constinit LOG_CONTROL global_log; // static objects of other files report through it while the library loads
int total_logs = 0;

void LOG_CONTROL::set_file(const char *name)
{
    std::snprintf(m_file, sizeof(m_file), "%s", name ? name : "");
}

void LOG_CONTROL::logger(const char *format, ...)
{
    if (!format)
        return;
    if (m_thrown)
        m_length = 0;
    m_thrown = false;

    constexpr int Longest = sizeof(m_text) - 2; // room for a line end
    va_list values;
    va_start(values, format);
    const int wanted = std::vsnprintf(m_text + m_length, size_t(Longest - m_length + 1), format, values);
    va_end(values);
    m_length += std::clamp(wanted, 0, Longest - m_length);

    if (m_length && m_text[m_length - 1] == '\r')
        --m_length;
    else if (!m_length || m_text[m_length - 1] != '\n')
        m_text[m_length++] = '\n';
    m_text[m_length] = 0;
}

void LOG_CONTROL::write_file(int code, const char *source, int line, int length) const
{
    std::FILE *file = m_file[0] ? std::fopen(m_file, "a") : nullptr;
    if (!file)
        return;
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    char date[32];
    std::strftime(date, sizeof(date), "%a %b %d %H:%M:%S %Y\n", localtime_r(&now, &local));
    const double seconds = double(std::clock()) / CLOCKS_PER_SEC;
    if (source)
        std::fprintf(file, "%d:code %d:%s line %d, time=%g @ %s", total_logs, code, source, line, seconds, date);
    else
        std::fprintf(file, "%d:code %d:Line %d, time=%g @ %s", total_logs, code, line, seconds, date);
    std::fwrite(m_text, 1, size_t(length), file);
    std::fclose(file);
}

int LOG_CONTROL::log_action(int code, LOG_ACTION action, const char *source, int line)
{
    ++total_logs;
    if (m_thrown)
        m_length = 0;
    m_thrown = false;
    m_text[m_length] = 0;
    char *const last = std::strrchr(m_text, '\n');
    const int complete = last ? int(last - m_text) + 1 : 0;
    write_file(code, source, line, complete);

    const char *const rest = m_text + complete;
    const int unfinished = m_length - complete;
    char next[sizeof(m_text)];
    std::memcpy(next, rest, size_t(unfinished) + 1);
    m_text[last ? complete - 1 : 0] = 0;

    if (m_mode <= LOG_WARNING && (action == LOG_ERROR || (action == LOG_WARNING && m_text[0])))
        std::fprintf(stderr, "Error: %s\n", m_text);
    if (m_callback)
        m_callback(code, action, m_text);
    if (action < LOG_WARNING) {
        m_thrown = true;
        throw static_cast<char *>(m_text);
    }
    std::memcpy(m_text, next, size_t(unfinished) + 1);
    m_length = unfinished;
    return code;
}

void i_halt(int code)
{
    global_log.logger("i_halt(%d)\n", code);
    global_log.log_action(1, LOG_ERROR, nullptr, __LINE__);
}

void s_halt(int code, char *text)
{
    global_log.logger("s_halt(%d) %s\n", code, text);
    global_log.log_action(1, LOG_ERROR, nullptr, __LINE__);
}

int signalapp_lowmem()
{
    i_halt(999);
    return 0;
}

int lowmem_reset()
{
    global_log.logger("Low mem reset!\n");
    return global_log.log_action(1, LOG_ERROR, nullptr, __LINE__);
}

void *ocr_malloc(int size)
{
    void *block = size < 0 ? nullptr : std::malloc(size_t(size));
    if (!block)
        i_halt(999);
    return block;
}

void *ocr_calloc(int count, int size)
{
    void *block = count < 0 || size < 0 ? nullptr : std::calloc(size_t(count), size_t(size));
    if (!block)
        i_halt(999);
    return block;
}

void *malloc_or_reset(int32_t size) { return ocr_malloc(size); }
void *malloc_or_fail(int32_t size) { return ocr_malloc(size); }

char *ocr_realloc(char *block, int size)
{
    void *resized = nullptr;
    for (int attempt = 0; attempt < 2 && !resized && size >= 0; ++attempt)
        resized = std::realloc(block, size_t(size));
    return static_cast<char *>(resized);
}

void *realloc_or_reset(void *block, int32_t size)
{
    void *resized = ocr_realloc(static_cast<char *>(block), size);
    if (!resized) {
        global_log.log_action(0, LOG_NOTE, nullptr, __LINE__);
        signalapp_lowmem();
    }
    return resized;
}

void ocr_free(char *block) { std::free(block); }
