/*
 * Creates a top-level X window and paints its drawing into it. draw first builds the picture in a
 * cairo group and then puts it on the screen; locate turns pixels back into the drawing's
 * coordinates with the same View. Both rely on place, which the owner has to keep at the window's
 * real size. The display has to stay open until the last window is destroyed.
 */
#include "window.h"

#include <X11/Xutil.h>
#include <algorithm>
#include <cairo-xlib.h>

static Window make_window(Display *display, const ScreenWindow::Place &place)
{
    const unsigned long white = WhitePixel(display, DefaultScreen(display));
    return XCreateSimpleWindow(display, DefaultRootWindow(display), place.x, place.y, unsigned(place.width),
                               unsigned(place.height), 0, 0, white);
}

static ScreenWindow::Place usable(ScreenWindow::Place place)
{
    return {place.x, place.y, std::clamp(place.width, 20, 10000), std::clamp(place.height, 20, 10000)};
}

// handle is declared before place and so initialised first, which is why it calls usable itself.
ScreenWindow::ScreenWindow(Display *display, uint32_t client, const std::string &title, Place wanted)
    : handle(make_window(display, usable(wanted))), client(client), place(usable(wanted)), display_(display)
{
    XSizeHints hints{};
    hints.flags = USPosition | USSize;
    hints.x = place.x;
    hints.y = place.y;
    hints.width = place.width;
    hints.height = place.height;
    Xutf8SetWMProperties(display, handle, title.c_str(), title.c_str(), nullptr, 0, &hints, nullptr, nullptr);
    // Asks for a ClientMessage when the user closes the window; otherwise a window manager may cut
    // the connection, and all windows go.
    Atom close = XInternAtom(display, "WM_DELETE_WINDOW", False);
    XSetWMProtocols(display, handle, &close, 1);
    XSelectInput(display, handle,
                 ExposureMask | StructureNotifyMask | ButtonPressMask | ButtonReleaseMask | KeyPressMask |
                     PointerMotionMask);
    XMapWindow(display, handle);
}

ScreenWindow::~ScreenWindow() { XDestroyWindow(display_, handle); }

void ScreenWindow::draw(const View &shown)
{
    isChanged = false;
    cairo_surface_t *const screen = cairo_xlib_surface_create(
        display_, handle, DefaultVisual(display_, DefaultScreen(display_)), place.width, place.height);
    cairo_t *const out = cairo_create(screen);
    cairo_push_group(out); // shown at once, without flicker
    cairo_set_source_rgb(out, 1, 1, 1);
    cairo_paint(out);
    if (isText)
        drawing.draw_text(out, place.height);
    else
        drawing.draw(out, shown, place.width, place.height);
    cairo_pop_group_to_source(out);
    cairo_paint(out);
    cairo_destroy(out);
    cairo_surface_destroy(screen);
    XFlush(display_);
}

void ScreenWindow::ask_for_attention(bool on)
{
    XWMHints hints{};
    hints.flags = on ? XUrgencyHint : 0;
    XSetWMHints(display_, handle, &hints);
    XFlush(display_);
}

// For a view from 0 to 10 both ways in a window of 200 by 100, scale is 10: pixel (50, 30) is at x
// 5 and y 3, or y 7 with isYUp.
void ScreenWindow::locate(const View &shown, int x, int y, float &toX, float &toY) const
{
    const double scale = shown.scale(place.width, place.height);
    toX = float(shown.x0 + x / scale);
    toY = float(shown.isYUp ? shown.y1 - y / scale : shown.y0 + y / scale);
}
