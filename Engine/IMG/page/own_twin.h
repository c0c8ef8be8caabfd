// A page that takes its pixels from its own black-and-white twin. The twin goes when the old pixels go, so it is parted from
// its page for as long as it is read.
#pragma once

#include <memory>

#include "img.h"

class OwnTwin {
public:
    // Does nothing for another source, nor for a twin that somebody has locked: the page then cannot change.
    OwnTwin(CImage &page, const CImage *source)
        : twin_(page.GetBin() == source && source->GetLockCounter() == 0 ? page.DetachBin() : nullptr)
    {
    }

private:
    const std::unique_ptr<CImage> twin_;
};
