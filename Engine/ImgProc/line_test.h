// Decides which way up a page stands by reading some of its lines both ways.
#pragma once

#include "ImgProc/up_down.h"

// 1 upright, -1 upside down, 0 undecided, also when there is no engine to read with.
int test_lines(CImage &bin, const LinedGlyphs &text, UpDownVote &vote, int slope, bool vertical);
