/* Windows that show the work while it runs, for whoever looks for a fault. A program beside the library draws them.
 *
 *   MANWIN *window = MANWIN::create_window("Page", 0, 0, 600, 800, 0, 0, page.x_size(), page.y_size(), 0);
 *   window->image(0, 0, &page, 1);
 *   window->pen_color(MW_RED);
 *   window->rectangle(x0, y0, x1, y1);
 *   window->update();                         // shows what was drawn
 *   window->await_event(MW_CLICK, &event);
 *   window->destroy();
 *
 * Without a viewer or a screen there is no window: null. All functions may be called on null and on a window that the
 * user has closed, and do nothing. Windows stay on the screen after the program has ended.
 *
 * Every drawing function makes an item and answers its number, for clear_from(). Handlers are called in a thread of the
 * library, one at a time.
 */
#ifndef MANWIN_H
#define MANWIN_H

#include "zovtypes.h"

#ifdef __cplusplus

#include <atomic>
#include <cstdarg>

#include "qvkit/pixels.h"
#include "qvkit/values.h"

class MANWIN;

enum MW_EVENT_TYPE : int32_t {
    MW_CLICK = 1,      /* x, y; code: the mouse button */
    MW_SELECTION = 2,  /* a rectangle drawn with the mouse: x, y, x2, y2 */
    MW_KEY = 4,        /* x, y; code: the character, or the X11 code of another key */
    MW_MOTION = 8,     /* x, y */
    MW_DESTROYED = 16, /* by the user or the program */
    MW_VIEWER_END = 32,
    MW_DOUBLE_CLICK = 64
};

struct MW_EVENT {
    MANWIN *window;
    MW_EVENT_TYPE type;
    float x, y, x2, y2; /* in the window's coordinates */
    int32_t code;
};
typedef void (*MW_HANDLER)(MW_EVENT *event);
/* The word that was clicked; the text lives until the handler returns. */
typedef void (*MW_TEXT_HANDLER)(MW_EVENT *event, void *text, uint32_t length);

enum MW_COLOR : uint8_t {
    MW_BLACK, MW_WHITE, MW_RED, MW_GREEN, MW_BLUE, MW_YELLOW, MW_CYAN, MW_MAGENTA, MW_ORANGE, MW_PURPLE, MW_BROWN,
    MW_PINK, MW_OLIVE, MW_TEAL, MW_NAVY, MW_MAROON, MW_DARK_GREEN, MW_LIGHT_BLUE, MW_LIGHT_GRAY, MW_GRAY, MW_DARK_GRAY,
    MW_NONE = 21,     /* nothing is drawn or filled */
    MW_UNCHANGED = 22 /* for mark() */
};

/* For mark(). */
enum { MW_IN_PIXEL = 1, MW_CIRCLE = 2, MW_HOLLOW = 4, MW_SMALL = 8, MW_LARGE = 16 };

class QV_EXPORT MANWIN {
public:
    /* Place and size on the screen; the part of the world that it shows, x0, y0 in the upper left corner. flags: 1 for
     * y0 at the bottom. */
    static MANWIN *create_window(const char *name, int32_t x, int32_t y, int32_t width, int32_t height, float x0,
                                 float y0, float x1, float y1, int32_t flags);
    static MANWIN *create_text_window(const char *title, int32_t x, int32_t y, int32_t width, int32_t height);
    MANWIN *clone_window(const char *name); /* with all that is drawn */
    void destroy(); /* the last use of the window */

    MANWIN(const MANWIN &) = delete;
    MANWIN &operator=(const MANWIN &) = delete;

    void update();
    static void update_all_windows();
    void clear();
    void clear_from(int32_t item);
    void enable_display(bool on); /* off: nothing new is shown for a while */
    void flash(bool on);
    static void flash_all(bool on);
    void zoom_rectangle(float x0, float y0, float x1, float y1);
    void set_scroll_pos(float x, float y, int mode); /* 0: into the corner, 1: into the middle */
    void sychronize(MANWIN *other);                  /* shows the part that the other one shows */
    void animate(int32_t milliseconds);              /* shows the last item for a time, then takes it away */

    int32_t pen_color(MW_COLOR color);
    int32_t pen_color(uint8_t red, uint8_t green, uint8_t blue);
    int32_t brush_color(MW_COLOR color);
    int32_t brush_color(uint8_t red, uint8_t green, uint8_t blue);
    int32_t text_color(MW_COLOR color);
    int32_t text_color(uint8_t red, uint8_t green, uint8_t blue);
    int32_t text_size(float pixels); /* of the screen */
    int32_t text_font(const char *name);
    int32_t move(float x, float y);
    int32_t draw(float x, float y); /* a line from the last place */
    int32_t rectangle(float x0, float y0, float x1, float y1);
    int32_t ellipse(float x0, float y0, float x1, float y1);
    int32_t polygon(F4COORD *points, int32_t count);
    /* Sets the colours as well, and makes an item for each. */
    void mark(float x, float y, MW_COLOR color, int flags);

    int32_t image(float x, float y, PIXELS *pixels, float scale);
    int32_t image(float x, float y, int32_t width, int32_t height, int32_t bytes_per_line, int32_t bits,
                  unsigned char *data, bool zero_is_black, float scale);

    /* Without a place the text goes on behind the last one: for text windows. 1024 characters at most. Formats are those
     * of printf; in wide ones %s is a wide text. */
    int32_t text(float x, float y, const char *text);
    int32_t textf(float x, float y, const char *format, ...) __attribute__((format(printf, 4, 5)));
    int32_t textf(const char *format, ...) __attribute__((format(printf, 2, 3)));
    int32_t vtextf(const char *format, va_list values);
    int32_t wtextf(float x, float y, const char16_t *format, ...);
    int32_t wtextf(const char16_t *format, ...);
    int32_t vwtextf(const char16_t *format, va_list values);

    void set_click_handler(MW_HANDLER handler);
    void set_selection_handler(MW_HANDLER handler);
    void set_key_handler(MW_HANDLER handler);
    void set_motion_handler(MW_HANDLER handler);
    void set_destroy_handler(MW_HANDLER handler);
    void set_doubleclick_handler(MW_TEXT_HANDLER handler);

    /* Waits for an event of these types. A window that is closed meanwhile ends the wait: with MW_DESTROYED when that is
     * in the mask or has a handler, and the window is then gone; else with the exception of global_log (baselib.h). */
    MW_EVENT_TYPE await_event(int mask, MW_EVENT *out);
    static MW_EVENT_TYPE await_event_any(int mask, MW_EVENT *out);

private:
    friend struct Windows;
    friend struct WindowDeleter;
    MANWIN() = default;
    ~MANWIN() = default;

    void set_handler(int index, MW_HANDLER handler);
    bool is_open() const;
    int32_t next_item();

    std::atomic<uint32_t> id_{0}; /* the viewer's; 0 when the window is closed */
    uint32_t number_ = 0;         /* in events */
    int32_t items_ = 0;
    bool endsWithEvent_ = false; /* destroy() leaves it to the viewer's event to delete this object */
    bool isGivenUp_ = false;     /* destroy() was called */
    bool isAwaited_ = false;
    MW_HANDLER handlers_[5] = {};
    MW_TEXT_HANDLER textHandler_ = nullptr;
    MW_EVENT last_ = {};
};

/* A counter that shows in a window how far it is, when the log's mode is 0 or 1 (global_log.set_mode).
 *
 *   PROGRESS pages("Pages", 10);
 *   for (...) pages++;             // writes every tenth number
 */
class QV_EXPORT PROGRESS {
public:
    PROGRESS(const char *title, unsigned step);
    ~PROGRESS();
    /* A copy counts on without a window. */
    PROGRESS(const PROGRESS &other) : count_(other.count_), step_(other.step_) {}
    PROGRESS &operator=(const PROGRESS &other);

    unsigned operator=(unsigned count);
    unsigned operator++(int) { return *this = count_ + 1; } /* the new count */
    void printf(const char *format, ...) __attribute__((format(printf, 2, 3)));

private:
    unsigned count_ = 0, step_;
    MANWIN *window_ = nullptr;
    int64_t start_ = 0; /* seconds */
};

#endif
#endif
