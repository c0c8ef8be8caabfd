// Marks that are set on the letters of a page after it was read.
#pragma once

#include <span>

#include "Ground/guard.h"
#include "IMG/registry.h"
#include "img.h"

// Hands all letters of a page to `mark`, with its image.
template <class Mark>
ZOVERR mark_letters(HIMG handle, Mark mark)
{
    const ImageTurn turn(handle, PageUse::CHANGES);
    const CImage *image = turn.image();
    if (!image)
        return turn.refusal();
    return guarded([&] {
        int32_t count = 0;
        if (LETTER *letters = image->GetText(&count); letters && count > 0)
            mark(std::span<LETTER>(letters, size_t(count)), *image);
        return ZOV_OK;
    });
}
