// The filters of a PNG file's lines: a pixel is stored as its difference from what the pixels around it foretell.
#pragma once

#include <cstdint>
#include <span>

// Each line has its filter in front of it, and none afterwards. Lines with a filter that does not exist are left to the PNG
// library, which knows what to say: false then, and nothing may be used.
bool take_off_filters(std::span<uint8_t> lines, size_t lineBytes, int bytesPerPixel);
