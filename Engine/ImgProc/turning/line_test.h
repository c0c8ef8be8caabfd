// Decides which way up a page stands by reading some of its lines both ways.
#pragma once

#include "ImgProc/turning/up_down.h"

constexpr int NO_TEXT = 2;  // what runs down the page are no lines: nothing can be read along them
constexpr int NOT_READ = 3; // there is no engine to read with, or no line that it takes

// 1 upright, -1 upside down, 0 undecided, or one of the above.
int test_lines(CImage &bin, const LinedGlyphs &text, UpDownVote &vote, int slope, bool vertical);
