// Pictures of intermediate files.
#pragma once

#include "document.h"

// Of the pixels that begin at that place of the file; `twips` is its size on paper. An empty picture when they are
// damaged.
Picture read_icf_picture(const std::string &file, uint64_t start, SIZE twips);
