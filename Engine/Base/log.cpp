// The base library's log, and the heap functions that end in its error exception.
//
// Text is gathered by logger() and reported by log_action(), which cuts it at the last line end; an unfinished
// line waits for the next report. After an error the text stays readable for whoever catches it, until the next
// text is gathered.

#include <algorithm>
#include <charconv>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <iterator>

#include "qvkit/baselib.h"
#include "zovcore.h"

namespace {

const uint32_t loadedAt = ZovGetTimeMSec(); // 0 until then

} // namespace

constinit LOG_CONTROL global_log; // static objects of other files report through it while the library loads
int total_logs = 0;

void LOG_CONTROL::set_file(const char *name) { std::snprintf(file_, sizeof(file_), "%s", name ? name : ""); }

void LOG_CONTROL::logger(const char *format, ...)
{
    if (!format)
        return;
    if (thrown_)
        length_ = 0;
    thrown_ = false;

    constexpr int LONGEST = sizeof(text_) - 2; // room for a line end
    va_list values;
    va_start(values, format);
    const int wanted = std::vsnprintf(text_ + length_, size_t(LONGEST - length_ + 1), format, values);
    va_end(values);
    length_ += std::clamp(wanted, 0, LONGEST - length_);

    if (length_ && text_[length_ - 1] == '\r')
        --length_;
    else if (!length_ || text_[length_ - 1] != '\n')
        text_[length_++] = '\n';
    text_[length_] = 0;
}

void LOG_CONTROL::write_file(int code, const char *source, int line, int length) const
{
    std::FILE *file = file_[0] ? std::fopen(file_, "a") : nullptr;
    if (!file)
        return;
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    char date[32];
    std::strftime(date, sizeof(date), "%a %b %d %H:%M:%S %Y\n", localtime_r(&now, &local));
    char seconds[32] = ""; // with a point in every locale
    const uint32_t running = loadedAt ? ZovGetTimeMSec() - loadedAt : 0;
    std::to_chars(seconds, std::end(seconds) - 1, running * 0.001, std::chars_format::general, 6);
    if (source)
        std::fprintf(file, "%d:code %d:%s line %d, time=%s @ %s", total_logs, code, source, line, seconds, date);
    else
        std::fprintf(file, "%d:code %d:Line %d, time=%s @ %s", total_logs, code, line, seconds, date);
    std::fwrite(text_, 1, size_t(length), file);
    std::fclose(file);
}

int LOG_CONTROL::log_action(int code, LOG_ACTION action, const char *source, int line)
{
    ++total_logs;
    if (thrown_)
        length_ = 0;
    thrown_ = false;
    text_[length_] = 0;
    char *const last = std::strrchr(text_, '\n');
    const int complete = last ? int(last - text_) + 1 : 0;
    write_file(code, source, line, complete);

    const char *const rest = text_ + complete;
    const int unfinished = length_ - complete;
    char next[sizeof(text_)];
    std::memcpy(next, rest, size_t(unfinished) + 1);
    text_[last ? complete - 1 : 0] = 0;

    if (mode_ <= LOG_WARNING && (action == LOG_ERROR || (action == LOG_WARNING && text_[0])))
        std::fprintf(stderr, "Error: %s\n", text_);
    if (callback_)
        callback_(code, action, text_);
    if (action < LOG_WARNING) {
        thrown_ = true;
        throw static_cast<char *>(text_);
    }
    std::memcpy(text_, next, size_t(unfinished) + 1);
    length_ = unfinished;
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
        resized = std::realloc(block, size ? size_t(size) : 1); // 0 would free the block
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
