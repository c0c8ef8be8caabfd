// Windows of the viewer: each call becomes a record.
//
// Compiled so that "this" may be null: callers draw into the window that they got, whether or not there was one.
#include "qvkit/manwin.h"

#include <algorithm>
#include <chrono>
#include <cstdio>

#include "Display/viewer_link.h"
#include "Display/wide_format.h"
#include "Display/windows.h"
#include "qvkit/baselib.h"
#include "qvkit/params.h"

namespace {

constexpr size_t LONGEST_TEXT = 1024;

INT_THRESHOLD flashes(nullptr, 0, "windows that wait for the user ask for attention", "bool");

ViewerLink &viewer() { return ViewerLink::instance(); }

bool send(Record &record, ViewerLink::Wait wait) { return viewer().add(record) && viewer().send(wait); }

Record &add_box(Record &record, float x0, float y0, float x1, float y1)
{
    return record.add(std::min(x0, x1)).add(std::min(y0, y1)).add(std::max(x0, x1)).add(std::max(y0, y1));
}

uint32_t color_word(MW_COLOR color) { return color; }
uint32_t color_word(uint8_t red, uint8_t green, uint8_t blue)
{
    return uint32_t(red) << 8 | uint32_t(green) << 16 | uint32_t(blue) << 24;
}

// A record without fields, or with some words.
template <class... Words>
Record record(uint32_t window, VIEWER_OPERATION operation, Words... words)
{
    Record made(window, operation);
    (made.add(words), ...);
    return made;
}

std::string formatted(const char *format, va_list values)
{
    char text[LONGEST_TEXT + 1];
    std::vsnprintf(text, sizeof text, format, values);
    return text;
}

Record text_record(uint32_t window, float x, float y, std::string_view text)
{
    Record made(window, VIEW_WRITE);
    made.add_length().add(x).add(y).add_text(text.substr(0, LONGEST_TEXT));
    return made;
}

Record text_record(uint32_t window, float x, float y, std::u16string_view text)
{
    Record made(window, VIEW_WRITE_WIDE);
    made.add_length().add(x).add(y).add_text(text.substr(0, LONGEST_TEXT));
    return made;
}

} // namespace

bool MANWIN::is_open() const { return this && id_; }

// Items count even when they could not be sent.
int32_t MANWIN::next_item() { return this ? items_++ : 0; }

// ---- windows ----

MANWIN *MANWIN::create_window(const char *name, int32_t x, int32_t y, int32_t width, int32_t height, float x0, float y0,
                              float x1, float y1, int32_t flags)
{
    const Windows::Window window = Windows::instance().make();
    Record made(0, VIEW_CREATE);
    made.add_length().add(window->number_).add(x).add(y).add(width).add(height).add(x0).add(y0);
    made.add(x1 <= x0 ? x0 + 1 : x1).add(y1 <= y0 ? y0 + 1 : y1).add(flags | VIEW_GRAPHICS);
    window->endsWithEvent_ = true;
    window->id_ = viewer().create(made.add_text(std::string_view(name ? name : "")));
    if (window->id_)
        return window.get();
    Windows::instance().remove(window.get());
    return nullptr;
}

MANWIN *MANWIN::create_text_window(const char *title, int32_t x, int32_t y, int32_t width, int32_t height)
{
    const Windows::Window window = Windows::instance().make();
    Record made(0, VIEW_CREATE_TEXT);
    made.add_length().add(window->number_).add(x).add(y).add(width).add(height);
    window->id_ = viewer().create(made.add_text(std::string_view(title ? title : "")));
    if (window->id_)
        return window.get();
    Windows::instance().remove(window.get());
    return nullptr;
}

MANWIN *MANWIN::clone_window(const char *name)
{
    if (!is_open())
        return nullptr;
    const Windows::Window window = Windows::instance().make();
    Record made(id_, VIEW_CLONE);
    made.add_length().add(window->number_);
    for (int i = 0; i < 9; ++i)
        made.add(0);
    window->items_ = items_;
    window->id_ = viewer().create(made.add_text(std::string_view(name ? name : "")));
    if (window->id_)
        return window.get();
    Windows::instance().remove(window.get());
    return nullptr;
}

void MANWIN::destroy()
{
    Windows &windows = Windows::instance();
    const Windows::Window window = windows.find(this); // stays until this call ends
    if (!window)
        return;
    bool isAwaited;
    {
        const std::lock_guard guard(windows.mutex);
        isGivenUp_ = true;
        isAwaited = isAwaited_;
        if (isAwaited)
            windows.note(*this, {this, MW_DESTROYED, 0, 0, 0, 0, 0});
    }
    Record ended(id_, VIEW_DESTROY);
    const bool eventComes = is_open() && send(ended, ViewerLink::UNTIL_TAKEN) && endsWithEvent_;
    if (!isAwaited && !(eventComes && id_)) // whoever waits removes the window
        windows.remove(this);
}

// ---- what a window shows ----

void MANWIN::update()
{
    if (!is_open())
        return;
    Record shown(id_, VIEW_UPDATE);
    send(shown, ViewerLink::AT_ONCE);
}

void MANWIN::update_all_windows()
{
    bool any = false;
    for (const Windows::Window &window : Windows::instance().all())
        if (window->is_open()) {
            Record shown(window->id_, VIEW_UPDATE);
            any |= viewer().add(shown);
        }
    if (any)
        viewer().send(ViewerLink::AT_ONCE);
}

void MANWIN::clear()
{
    if (!is_open())
        return;
    Record cleared(id_, VIEW_CLEAR);
    viewer().add(cleared);
    items_ = 0;
}

void MANWIN::clear_from(int32_t item)
{
    if (!is_open() || item < 0 || item >= items_)
        return;
    Record cleared = record(id_, VIEW_CLEAR_FROM, item);
    viewer().add(cleared);
    items_ = item;
}

void MANWIN::enable_display(bool on)
{
    if (!is_open())
        return;
    Record enabled = record(id_, VIEW_ENABLE, uint32_t(on));
    viewer().add(enabled);
}

void MANWIN::flash(bool on)
{
    if (!flashes || !is_open())
        return;
    Record flashed = record(id_, VIEW_FLASH, uint32_t(on));
    send(flashed, ViewerLink::AT_ONCE);
}

void MANWIN::flash_all(bool on)
{
    if (flashes)
        for (const Windows::Window &window : Windows::instance().all())
            window->flash(on);
}

void MANWIN::zoom_rectangle(float x0, float y0, float x1, float y1)
{
    if (!is_open())
        return;
    Record zoomed(id_, VIEW_ZOOM);
    send(add_box(zoomed, x0, y0, x1, y1), ViewerLink::UNTIL_TAKEN);
}

void MANWIN::set_scroll_pos(float x, float y, int mode)
{
    if (!is_open())
        return;
    Record scrolled = record(id_, VIEW_SCROLL, x, y, mode);
    send(scrolled, ViewerLink::UNTIL_TAKEN);
}

void MANWIN::sychronize(MANWIN *other)
{
    if (!is_open() || !other->is_open())
        return;
    Record joined = record(id_, VIEW_SYNCHRONIZE, other->id_.load());
    send(joined, ViewerLink::AT_ONCE);
}

void MANWIN::animate(int32_t milliseconds)
{
    if (!is_open())
        return;
    Record animated = record(id_, VIEW_ANIMATE, milliseconds);
    send(animated, ViewerLink::AT_ONCE); // the viewer answers only after the time of all animations in a batch
    items_ = std::max(items_ - 1, 0);
}

// ---- drawing ----

#define DRAW(operation, ...)                                                                                           \
    if (is_open()) {                                                                                                   \
        Record drawn = record(id_, operation, __VA_ARGS__);                                                            \
        viewer().add(drawn);                                                                                           \
    }                                                                                                                  \
    return next_item()

int32_t MANWIN::pen_color(MW_COLOR color) { DRAW(VIEW_PEN, color_word(color)); }
int32_t MANWIN::pen_color(uint8_t red, uint8_t green, uint8_t blue) { DRAW(VIEW_PEN, color_word(red, green, blue)); }
int32_t MANWIN::brush_color(MW_COLOR color) { DRAW(VIEW_BRUSH, color_word(color)); }
int32_t MANWIN::brush_color(uint8_t red, uint8_t green, uint8_t blue)
{
    DRAW(VIEW_BRUSH, color_word(red, green, blue));
}
int32_t MANWIN::text_color(MW_COLOR color) { DRAW(VIEW_TEXT_COLOR, color_word(color)); }
int32_t MANWIN::text_color(uint8_t red, uint8_t green, uint8_t blue)
{
    DRAW(VIEW_TEXT_COLOR, color_word(red, green, blue));
}
int32_t MANWIN::text_size(float pixels) { DRAW(VIEW_TEXT_SIZE, pixels); }
int32_t MANWIN::move(float x, float y) { DRAW(VIEW_MOVE, x, y); }
int32_t MANWIN::draw(float x, float y) { DRAW(VIEW_DRAW, x, y); }

int32_t MANWIN::rectangle(float x0, float y0, float x1, float y1)
{
    DRAW(VIEW_RECTANGLE, std::min(x0, x1), std::min(y0, y1), std::max(x0, x1), std::max(y0, y1));
}
int32_t MANWIN::ellipse(float x0, float y0, float x1, float y1)
{
    DRAW(VIEW_ELLIPSE, std::min(x0, x1), std::min(y0, y1), std::max(x0, x1), std::max(y0, y1));
}

int32_t MANWIN::text_font(const char *name)
{
    if (is_open()) {
        Record chosen(id_, VIEW_TEXT_FONT);
        viewer().add(chosen.add_length().add_text(std::string_view(name ? name : "")));
    }
    return next_item();
}

int32_t MANWIN::polygon(F4COORD *points, int32_t count)
{
    if (is_open()) {
        Record drawn(id_, VIEW_POLYGON);
        viewer().add(drawn.add_length().add(count).add(points, size_t(std::max(count, 0)) * sizeof *points));
    }
    return next_item();
}

void MANWIN::mark(float x, float y, MW_COLOR color, int flags)
{
    if (color != MW_UNCHANGED) {
        pen_color(color);
        brush_color(flags & MW_HOLLOW ? MW_NONE : color);
    } else if (flags & MW_HOLLOW) {
        brush_color(MW_NONE);
    }
    const float shift = flags & MW_IN_PIXEL ? 0.5f : 0, half = flags & MW_SMALL ? 0.1f : flags & MW_LARGE ? 0.3f : 0.2f;
    x += shift;
    y += shift;
    const float left = std::max(0.f, x - half), top = std::max(0.f, y - half);
    if (flags & MW_CIRCLE)
        ellipse(left, top, x + half, y + half);
    else
        rectangle(left, top, x + half, y + half);
}

// ---- images ----

int32_t MANWIN::image(float x, float y, PIXELS *pixels, float scale)
{
    if (!is_open())
        return next_item();
    const int32_t width = pixels->x_size(), height = pixels->y_size(), bits = pixels->bits_per_pixel();
    const int32_t bytes = (width * bits + 7) / 8;
    VIEWER_IMAGE header{};
    header.size = (uint32_t(height) * uint32_t(bytes) + 59) & ~3u;
    header.x = x;
    header.y = y;
    header.scale = scale;
    header.width = int16_t(width);
    header.height = int16_t(height);
    header.bytesPerLine = bytes;
    header.bitsPerPixel = bits;
    header.xres = header.yres = 300;
    Record started(id_, VIEW_IMAGE);
    bool goesOn = viewer().add(started.add(&header, sizeof header));
    std::vector<uint8_t> line(static_cast<size_t>(bytes));
    const uint8_t inverted = pixels->black_pixel_value() ? 0xFF : 0;
    for (int32_t i = 0; i < height && goesOn; ++i) {
        const uint8_t *const from = pixels->image_data(0, i);
        std::transform(from, from + bytes, line.begin(), [&](uint8_t byte) { return uint8_t(byte ^ inverted); });
        Record next(id_, VIEW_IMAGE_LINE);
        goesOn = viewer().add(next.add_length().add(i).add(line.data(), line.size()));
    }
    return next_item();
}

int32_t MANWIN::image(float x, float y, int32_t width, int32_t height, int32_t bytes_per_line, int32_t bits,
                      unsigned char *data, bool zero_is_black, float scale)
{
    if (!is_open())
        return next_item();
    PIXELS pixels;
    pixels.assign(width, height, bytes_per_line, bits, data, false, 300, 300, zero_is_black);
    return image(x, y, &pixels, scale);
}

// ---- texts ----

int32_t MANWIN::text(float x, float y, const char *text)
{
    if (!text)
        return this ? items_ : 0;
    if (is_open()) {
        Record written = text_record(id_, x, y, std::string_view(text));
        viewer().add(written);
    }
    return next_item();
}

int32_t MANWIN::textf(float x, float y, const char *format, ...)
{
    if (!format || !is_open())
        return text(x, y, format);
    va_list values;
    va_start(values, format);
    const std::string written = formatted(format, values);
    va_end(values);
    return text(x, y, written.c_str());
}

int32_t MANWIN::textf(const char *format, ...)
{
    va_list values;
    va_start(values, format);
    const int32_t item = vtextf(format, values);
    va_end(values);
    return item;
}

int32_t MANWIN::vtextf(const char *format, va_list values)
{
    return text(0, 0, format && is_open() ? formatted(format, values).c_str() : format);
}

static int32_t write_wide(uint32_t window, float x, float y, const char16_t *format, va_list values)
{
    Record written = text_record(window, x, y, std::u16string_view(format_wide(format, values)));
    return viewer().add(written);
}

int32_t MANWIN::wtextf(float x, float y, const char16_t *format, ...)
{
    if (!format)
        return text(x, y, nullptr);
    va_list values;
    va_start(values, format);
    if (is_open())
        write_wide(id_, x, y, format, values);
    va_end(values);
    return next_item();
}

int32_t MANWIN::wtextf(const char16_t *format, ...)
{
    va_list values;
    va_start(values, format);
    const int32_t item = vwtextf(format, values);
    va_end(values);
    return item;
}

int32_t MANWIN::vwtextf(const char16_t *format, va_list values)
{
    if (!format)
        return text(0, 0, nullptr);
    if (is_open())
        write_wide(id_, 0, 0, format, values);
    return next_item();
}

// ---- events ----

void MANWIN::set_handler(int index, MW_HANDLER handler)
{
    const std::lock_guard guard(Windows::instance().mutex);
    if (this)
        handlers_[index] = handler;
}

void MANWIN::set_click_handler(MW_HANDLER handler) { set_handler(0, handler); }
void MANWIN::set_selection_handler(MW_HANDLER handler) { set_handler(1, handler); }
void MANWIN::set_key_handler(MW_HANDLER handler) { set_handler(2, handler); }
void MANWIN::set_motion_handler(MW_HANDLER handler) { set_handler(3, handler); }
void MANWIN::set_destroy_handler(MW_HANDLER handler) { set_handler(4, handler); }

void MANWIN::set_doubleclick_handler(MW_TEXT_HANDLER handler)
{
    const std::lock_guard guard(Windows::instance().mutex);
    if (this)
        textHandler_ = handler;
}

namespace {

constexpr std::chrono::milliseconds FLASH_TIME(160);

// Waits until `last` is one of the events; asks for attention meanwhile.
template <class Flash>
void wait_for(std::unique_lock<platform::Mutex> &lock, const MW_EVENT &last, int mask, Flash flash)
{
    while (!Windows::instance().changed.wait_for(lock, FLASH_TIME, [&] { return last.type & (mask | MW_DESTROYED); })) {
        lock.unlock();
        flash(true);
        lock.lock();
    }
}

} // namespace

MW_EVENT_TYPE MANWIN::await_event(int mask, MW_EVENT *out)
{
    Windows &windows = Windows::instance();
    const Windows::Window window = windows.find(this);
    if (!window)
        return MW_DESTROYED;
    std::unique_lock lock(windows.mutex);
    isAwaited_ = true;
    last_.type = id_ ? MW_EVENT_TYPE(0) : MW_DESTROYED;
    wait_for(lock, last_, mask, [&](bool on) { flash(on); });
    const MW_EVENT event = last_;
    isAwaited_ = false;
    const bool isExpected = event.type != MW_DESTROYED || mask & MW_DESTROYED || handlers_[4];
    lock.unlock();
    if (out)
        *out = event;
    if (!isExpected) {
        global_log.logger("Window is destroyed\n");
        global_log.log_action(1, LOG_ERROR, __FILE__, __LINE__);
    }
    if (event.type == MW_DESTROYED)
        windows.remove(this);
    else
        flash(false);
    return event.type;
}

MW_EVENT_TYPE MANWIN::await_event_any(int mask, MW_EVENT *out)
{
    Windows &windows = Windows::instance();
    std::unique_lock lock(windows.mutex);
    const auto set_awaited = [&](bool on) {
        for (const Windows::Window &window : windows.windows)
            window->isAwaited_ = on;
    };
    const auto isOpen = [](const Windows::Window &window) { return window->id_ != 0; };
    set_awaited(true);
    windows.last.type = MW_EVENT_TYPE(0);
    if (std::none_of(windows.windows.begin(), windows.windows.end(), isOpen))
        windows.last = {nullptr, MW_DESTROYED, 0, 0, 0, 0, 0};
    wait_for(lock, windows.last, mask, flash_all);
    const MW_EVENT event = windows.last;
    set_awaited(false);
    const bool isExpected =
        event.type != MW_DESTROYED || mask & MW_DESTROYED || (event.window && event.window->handlers_[4]);
    lock.unlock();
    if (out)
        *out = event;
    if (!isExpected) {
        global_log.logger("Window is destroyed while awaiting, there is no handler for it\n");
        global_log.log_action(1, LOG_ERROR, __FILE__, __LINE__);
    }
    if (event.type == MW_DESTROYED)
        windows.remove(event.window);
    flash_all(false);
    return event.type;
}
