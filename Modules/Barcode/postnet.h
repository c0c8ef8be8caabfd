// Postnet: long and short bars on one line, five for a digit.
#pragma once

#include <string>
#include <vector>

#include "img.h"

struct PostalCode {
    std::string digits; // with the check digit
    RECT rect;
};

// In a 1-bit image, upright or turned by quarters, and up to ten degrees askew.
std::vector<PostalCode> read_postnet(const CImage &page, const RECT &zone);
