// Text that looks like its page: every word stands in its place, moved there by spaces and empty lines.
#pragma once

#include "placed_words.h"

std::string place_text(const PlacedPage &page);
