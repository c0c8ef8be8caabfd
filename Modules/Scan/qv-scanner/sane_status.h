// Throws unless the status is good.
#pragma once

#include <sane/sane.h>
#include <string>

void check(SANE_Status status, const std::string &about = "");
