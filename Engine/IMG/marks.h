// The marks of a black-and-white image: what hangs together in black.
#pragma once

#include <vector>

#include "img.h"
#include "qvkit/kernels.h"

// Adds the boxes of those in an area, or in all of the image when it is null. Answers as ImageSegmentation does.
inline int32_t add_marks(CImage *image, const RECT *area, std::vector<RECT> &marks)
{
    return ImageSegmentation(
        image, area,
        [](const RECT *box, int32_t, int32_t, void *user) -> int32_t {
            static_cast<std::vector<RECT> *>(user)->push_back(*box);
            return 1;
        },
        &marks);
}
