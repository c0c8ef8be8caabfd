// The level that best separates the dark from the light pixels of a histogram.
#pragma once

#include <cstdint>

// 1 to 256 on the scale of 256 levels, in the middle of the empty gap after the best split; 128 when there is nothing
// to separate.
int histogram_threshold(const uint32_t *histogram, int bins);
