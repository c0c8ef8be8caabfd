// What all steps share: the page in its one size, what was found on it, and the table of its blocks.
#pragma once

#include "DECOMP/page/block_lines.h"
#include "DECOMP/page/block_ops.h"
#include "DECOMP/page/grey_page.h"
#include "DECOMP/page/known_areas.h"
#include "DECOMP/page/likely_resolution.h"
#include "DECOMP/page/print_size.h"
#include "DECOMP/page/reduced.h"
#include "DECOMP/page/run_step.h"
#include "DECOMP/page/second_binarisation.h"
#include "DECOMP/page/solid_dashes.h"
#include "DECOMP/page/turned_boxes.h"
