// Two or three engines read the same zones, and their letters become one text.
//
// The partners read copies of the recognition image in threads of their own while the omnifont engine reads the page in
// the calling thread, so that a vote takes little longer than its slowest engine. A partner that is missing, fails or is
// killed has no say; when all of them fail, or the vote does, the best single reading counts.
#pragma once

#include <initializer_list>
#include <vector>

#include "engine_abi.h"
#include "img.h"

// Zones of the recognition modules 13 and 11. Letters go to `collect` as an engine's do, in pixels of the recognition
// image.
ZOVERR Vote3WRoute(CImage &image, STATISTIC &statistics, ENGINE_LETTER_FN collect);
ZOVERR Vote2WRoute(CImage &image, STATISTIC &statistics, ENGINE_LETTER_FN collect);

// The vote by itself over up to three readings, the best first. Marks the zones as voted on.
std::vector<LETTER> vote_on_page(CImage &image, std::initializer_list<const std::vector<LETTER> *> readings);

// What a vote saw and made, for those who look for its faults: written while a file "dumpvote.ini" lies in the library's
// folder. See vote_dump.cpp.
enum DUMP_KIND : int32_t {
    DUMP_PAGE = 0,
    DUMP_PAGE_ENGINE = 1,
    DUMP_CORE = 2,
    DUMP_VOTED = 3,
    DUMP_THIRD_ENGINE = 4,
    DUMP_TEXT_LAYER = 5,
    DUMP_MERGED = 6
};
