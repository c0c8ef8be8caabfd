// Windows that show how a page's lie is found, for whoever mends it.
//
// "deskew_draw" opens one with the black-and-white page: its letters linked into lines, the lines that vote on the way
// up, and the letters that rise above or hang below. "deskew_displaytestimages" shows the lines that are read both ways.
// Each page takes the place of the one before.
#pragma once

#include <memory>
#include <mutex>

#include "ImgProc/turning/up_down.h"
#include "Platform/locks.h"
#include "qvkit/manwin.h"

class SkewView {
public:
    // Null when the switch is off or another page is being drawn.
    static std::unique_ptr<SkewView> open(CImage &bin);
    ~SkewView() { window_->update(); }
    SkewView(const SkewView &) = delete;
    SkewView &operator=(const SkewView &) = delete;

    void draw_links(const LinedGlyphs &text, bool vertical);
    void draw_lines(const LinedGlyphs &levelText, int slope, bool vertical);

private:
    SkewView(std::unique_lock<platform::Mutex> turn, MANWIN *window) : turn_(std::move(turn)), window_(window) {}

    std::unique_lock<platform::Mutex> turn_;
    MANWIN *const window_;
};

void show_test_image(CImage &line);
