// Zones that have an engine of their own: the ink of each goes in, lines of characters come out.
//
//   return zones::read(RM_OMR, {FM_OMR}, image, counts, progress, deliver,
//                      [](const zones::Zone &zone) { return zones::Lines{...}; });
#pragma once

#include <functional>
#include <vector>

#include "engine_abi.h"
#include "pix.h"
#include "places.h"

class CImage;

namespace zones {

struct Zone {
    PixPtr ink; // 1 bit, black is 1
    int resolution;
    int fillingMethod;
    float enlarged; // size of this picture over that of the page
    int index = 0;  // among the zones of the page
    std::function<PixPtr()> greys =
        nullptr; // as large as the ink, white is 255; null where the page is black and white
};

constexpr char16_t REJECTED = 0;

struct Character {
    char16_t unicode;
    Place place; // in the zone
    uint8_t doubt = 0;
    uint8_t spaces = 0;
    int baseline = -1; // in the zone; -1: the character stands on it
};

struct Line {
    std::vector<Character> characters;
    float capital = 0; // height of a capital; 0: its letters tell no size
};
using Lines = std::vector<Line>;

// A part of the page: black and white stays so; anything else becomes grey.
PixPtr picture_of(CImage &page, const RECT &area);

// Reads the image's zones of that recognition module and those filling methods, one by one. An entry's whole work: its
// answer is the entry's. What `readZone` throws becomes an answer, too: a ZOVERR itself, anything else a fault. Zones
// after one that throws are read all the same.
ZOVERR read(int32_t module, std::initializer_list<int32_t> fillingMethods, HIMG image, uint32_t *counts,
            ENGINE_PROGRESS_FN progress, ENGINE_LETTER_FN deliver,
            const std::function<Lines(const Zone &)> &readZone) noexcept;

} // namespace zones
