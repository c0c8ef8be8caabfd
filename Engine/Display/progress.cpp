// A counter with a window of its own.
#include <cstdio>
#include <ctime>

#include "qvkit/baselib.h"
#include "qvkit/manwin.h"

PROGRESS::PROGRESS(const char *title, unsigned step) : step_(step)
{
    if (global_log.mode() > LOG_WARNING)
        return;
    start_ = std::time(nullptr);
    window_ = MANWIN::create_text_window(title, 500, 400, 200, 100);
}

PROGRESS::~PROGRESS()
{
    if (window_)
        window_->destroy();
}

// Copies count and step but neither window nor start time, so that one window is not destroyed by
// two counters.
PROGRESS &PROGRESS::operator=(const PROGRESS &other)
{
    count_ = other.count_;
    step_ = other.step_;
    return *this;
}

unsigned PROGRESS::operator=(unsigned count)
{
    count_ = count;
    // With a step of 100, a count of 300 is written and 350 is only stored. A step of 0 writes
    // nothing and is tested before the division, which would fail on it.
    if (!window_ || !step_ || count % step_)
        return count;
    if (const int64_t seconds = std::time(nullptr) - start_)
        window_->textf("#%u\t(%d sec)\n", count, int(seconds));
    else
        window_->textf("#%u\n", count);
    window_->update();
    return count;
}

void PROGRESS::printf(const char *format, ...)
{
    if (!window_)
        return;
    va_list values;
    va_start(values, format);
    window_->vtextf(format, values);
    va_end(values);
    window_->update();
}
