// Texts into callers' buffers.
#pragma once

#include <algorithm>
#include <cstring>

// Cuts the text to the buffer and always ends it; null or no room: nothing.
inline void copy_text(char *buffer, size_t size, const char *text)
{
    if (!buffer || !size)
        return;
    size_t length = std::min(strlen(text), size - 1);
    memmove(buffer, text, length);
    buffer[length] = 0;
}
