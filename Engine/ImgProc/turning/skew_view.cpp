#include "ImgProc/turning/skew_view.h"

#include <climits>

#include "img.h"
#include "qvkit/params.h"

namespace {

INT_THRESHOLD drawPages("deskew_draw", 0, "show how the lie of a page is found", "bool");
INT_THRESHOLD showTestImages("deskew_displaytestimages", 0, "show the lines that are read both ways", "bool");

// Shows the image from its upper left corner on, in a new window of at most this size in place of the old one.
void show(MANWIN *&window, const char *title, CImage &image, float width, float height)
{
    if (window)
        window->destroy();
    window = nullptr;
    const BitmapLock lock(&image);
    if (!lock || image.Width() > SHRT_MAX || image.Height() > SHRT_MAX)
        return;
    const auto wide = float(image.Width()), high = float(image.Height());
    const float scale = std::min(width / wide, height / high);
    window = MANWIN::create_window(title, 0, 0, int32_t(wide * scale), int32_t(high * scale), 0, 0, wide, high, 0);
    if (window)
        window->image(0, 0, image.Width(), image.Height(), image.BytesPerLine(), image.BitsPerPixel(), lock.bits(),
                      false, 1);
}

// Places along the text as places on the page.
struct OnPage {
    int slope; // per mille, that was taken out of the places
    bool vertical;

    F4COORD operator()(int x, int y) const
    {
        const auto along = float(x), across = float(y) + float(x) * float(vertical ? -slope : slope) / 1000;
        return vertical ? F4COORD(across, along) : F4COORD(along, across);
    }
};

void draw_line(MANWIN *window, F4COORD from, F4COORD to)
{
    window->move(from.x, from.y);
    window->draw(to.x, to.y);
}

} // namespace

std::unique_ptr<SkewView> SkewView::open(CImage &bin)
{
    static platform::Mutex &oneAtATime = *new platform::Mutex;
    static MANWIN *window = nullptr;
    if (!drawPages)
        return nullptr;
    std::unique_lock turn(oneAtATime, std::try_to_lock);
    if (!turn)
        return nullptr;
    show(window, "Deskew", bin, 1000, 900);
    return window ? std::unique_ptr<SkewView>(new SkewView(std::move(turn), window)) : nullptr;
}

void SkewView::draw_links(const LinedGlyphs &text, bool vertical)
{
    const OnPage place{0, vertical};
    window_->pen_color(MW_BLUE);
    for (const Glyph &glyph : text.glyphs())
        if (glyph.next >= 0) {
            const Glyph &next = text.glyphs()[size_t(glyph.next)];
            draw_line(window_, place(glyph.x, glyph.y), place(next.x, next.y));
        }
    window_->update();
}

void SkewView::draw_lines(const LinedGlyphs &levelText, int slope, bool vertical)
{
    const OnPage place{slope, vertical};
    std::vector<LetterMark> marks;
    const UpDownVote vote = vote_up_down(levelText, &marks);
    window_->pen_color(MW_GREEN);
    for (const TextLine &line : vote.lines)
        for (const int y : {line.bottom - line.height, line.bottom})
            draw_line(window_, place(line.left, y), place(line.right, y));
    window_->brush_color(MW_NONE);
    for (const LetterMark &mark : marks) {
        const RECT box = mark.glyph.box();
        const F4COORD corner = place(box.left, box.top), opposite = place(box.right, box.bottom);
        window_->pen_color(mark.rises ? MW_RED : MW_MAGENTA);
        window_->rectangle(corner.x, corner.y, opposite.x, opposite.y);
    }
    window_->update();
}

void show_test_image(CImage &line)
{
    static platform::Mutex &oneAtATime = *new platform::Mutex;
    static MANWIN *window = nullptr;
    if (!showTestImages)
        return;
    const std::lock_guard turn(oneAtATime);
    show(window, "Deskee Test Image", line, 1200, 300);
    if (window)
        window->update();
}
