// One window on the screen.
#pragma once

#include <X11/Xlib.h>

#include "drawing.h"

class ScreenWindow {
public:
    struct Place {
        int x, y, width, height;
    };
    ScreenWindow(Display *display, uint32_t client, const std::string &title, Place place);
    ~ScreenWindow();
    ScreenWindow(const ScreenWindow &) = delete;
    ScreenWindow &operator=(const ScreenWindow &) = delete;

    void draw(const View &shown);
    void ask_for_attention(bool on);
    // A point of the window in the coordinates of the drawing.
    void locate(const View &shown, int x, int y, float &toX, float &toY) const;

    const Window handle;
    const uint32_t client;
    bool isText = false, isEnabled = true, isChanged = true;
    View view;
    uint32_t follows = 0; // another window, whose part of the drawing this one shows
    Drawing drawing;
    Place place;

private:
    Display *const display_;
};
