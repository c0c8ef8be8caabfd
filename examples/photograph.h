#pragma once

#include <string>

#include "zovapi.h"

// True for a page that a camera saw from the side: `picture` then holds it as if seen from above, with its colours.
bool straighten_photograph(HIMG page, const char *file, const std::string &picture);
