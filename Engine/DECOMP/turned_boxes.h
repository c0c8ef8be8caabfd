// White print on dark boxes is text like any other.
//
// While a TurnedBoxes lives, the steps see a copy of the page on which such boxes are black on white; the page itself
// stays as it is. The host can switch this off together with the inversion of zones.
#pragma once

#include <memory>
#include <optional>

#include "Ground/thread_settings.h"
#include "ImgProc/dark_boxes.h"
#include "DECOMP/context.h"
#include "imgapi.h"

namespace decomp {

class TurnedBoxes {
public:
    explicit TurnedBoxes(Context &context) : c(context), m_page(context.image)
    {
        if (ZovGetThreadSettings()->invert != IMG_INVERT_AUTO)
            return;
        m_boxes.emplace(c.image, c.target, IMG_RESENH_NO);
        if (m_boxes->empty())
            return;
        m_copy.reset(ImageNew());
        if (!m_copy || !m_copy->GetImageArea(c.image, nullptr, nullptr, IMG_STRETCH_DELETE))
            return;
        m_boxes->turn(m_copy.get());
        c.image = m_copy.get();
        c.turned = &*m_boxes;
    }
    ~TurnedBoxes()
    {
        c.image = m_page;
        c.turned = nullptr;
    }

private:
    Context &c;
    CImage *m_page;
    std::optional<DarkBoxes> m_boxes;
    std::unique_ptr<CImage> m_copy;
};

} // namespace decomp
