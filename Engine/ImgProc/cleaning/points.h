// Periods, commas, accents and the dots of letters among specks of dust.
#pragma once

#include <vector>

#include "img.h"

// Which of the specks belong to print, by where they lie: at the foot of a letter beside it, or close above one.
std::vector<RECT> points_of_print(const std::vector<RECT> &specks, std::vector<RECT> letters);
