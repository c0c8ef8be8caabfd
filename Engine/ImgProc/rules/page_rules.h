// The ruling lines of a page, level and upright ones looked for at the same time.
#pragma once

#include <vector>

#include "img.h"

struct PageRules {
    std::vector<tagZOVLINE> horizontal, vertical;
};

// Lines of a fifth of an inch or more, and as thick as this part of an inch at most. Throws a status.
PageRules rules_of_page(CImage *image, const RECT *area, int thickest);
