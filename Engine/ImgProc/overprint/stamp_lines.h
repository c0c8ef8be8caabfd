// Which way the lines of a stamp run.
#pragma once

#include <optional>
#include <vector>

#include "zovtypes.h"

// In degrees, down to the right. Along lines of text, and along the sides of a frame, ink lies in few rows. Where it does so at no
// slope, the stamp is round or a signature. `ink`: its pixels, seen from their middle.
std::optional<double> slope_of_lines(const std::vector<POINT> &ink);
