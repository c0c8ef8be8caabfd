// The text of a page and its zones, as they were before the host began to edit these.
#pragma once

#include "img.h"

struct TextBeforeEdits {
    static std::shared_ptr<TextBeforeEdits> &of(CImage &page) { return page.textBeforeEdits_; }

    std::vector<CZone> zones;
    std::vector<LETTER> letters;
    std::vector<LETTER> placed; // in the zones as they are after the last edit
    bool isInEdit = false;
};
