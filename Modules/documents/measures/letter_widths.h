// How wide text is in the fonts that documents are set in.
#pragma once

#include <string_view>

#include "document.h"

// Of UTF-8 text, in thousandths of the letters' size.
int64_t text_width(std::string_view text, const TextStyle &style);

// From one line to the next where nothing is told, and what of it hangs below the baseline; in hundredths of the size.
constexpr int SINGLE_LINE = 115, BELOW_BASELINE = 22;
