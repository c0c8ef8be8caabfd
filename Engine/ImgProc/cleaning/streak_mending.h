// Gives back what lies behind a streak.
#pragma once

#include "ImgProc/cleaning/line_strip.h"

// The strip of one colour; writes into its sheet.
void mend_streak(LineStrip &strip, const ScanLine &streak);
