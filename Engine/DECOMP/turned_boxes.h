// White print on black boxes is text like any other.
//
// While a TurnedBoxes lives, the steps see a copy of the page on which such boxes are black on white; the page itself
// stays as it is. The host can switch this off together with the inversion of zones.
#pragma once

#include "API/thread_settings.h"
#include "ImgProc/dark_boxes.h"
#include "context.h"
#include "imgapi.h"

namespace decomp {

class TurnedBoxes {
public:
    explicit TurnedBoxes(Context &context) : c(context), m_page(context.image)
    {
        if (ZovGetThreadSettings()->invert != IMG_INVERT_AUTO)
            return;
        const std::vector<DarkBox> boxes = find_dark_boxes(c.image);
        if (boxes.empty())
            return;
        m_turned.reset(ImageNew());
        if (!m_turned || !m_turned->GetImageArea(c.image, nullptr, nullptr, IMG_STRETCH_DELETE))
            return;
        turn_dark_boxes(m_turned.get(), boxes);
        c.image = m_turned.get();
    }
    ~TurnedBoxes() { c.image = m_page; }

private:
    Context &c;
    CImage *m_page;
    std::unique_ptr<CImage> m_turned;
};

} // namespace decomp
