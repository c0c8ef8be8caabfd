// SPDX-License-Identifier: GPL-2.0-or-later
// This file is part of qv-pdf, which may be passed on and changed under the GNU General Public License, version 2 or any
// later one. It comes without any warranty.
//
// Where a letter's ink lies within the box that its font gives it.
#pragma once

#include <cstddef>
#include <cstdint>

struct Pixels {
    const uint8_t *data; // red, green, blue
    size_t stride;
    int width, height;
};

struct Box {
    int left, top, right, bottom; // right and bottom are outside
};

// Shrinks the box to what stands out from its ground. False, and the box stays, when nothing does.
bool shrink_to_ink(const Pixels &page, Box &box);
