// What a host has cleared on a page since its file was read. Whoever loads that file again finds it there still.
#pragma once

#include "img.h"
#include "imgapi.h"

struct ClearedAreas {
    static std::vector<IMG_CLEARED> &of(CImage &page) { return page.cleared_; }
};
