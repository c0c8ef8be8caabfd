// How long the lines of a block are, from the widths that letters usually have.
#pragma once

#include "document.h"

constexpr int PIXELS_PER_INCH = 300; // of blocks and lines

// Lines come with their indent as `left`, paragraphs with their right indent as `room`; both get places on the page. A
// block without a place of its own is put below `top`.
void estimate_lines(TextBlock &block, int top);
