#include "ImgProc/dots/text_test.h"

#include <algorithm>
#include <vector>

#include "IMG/image_calls.h"
#include "qvkit/kernels.h"

bool shows_text(CImage *print, bool white, size_t least)
{
    struct Shapes {
        int least, most; // heights in pixels
        std::vector<RECT> boxes;
    } shapes{std::max(5, print->YRes() / 40), print->YRes() / 2, {}};
    const auto visit = [](const RECT *box, int32_t, int32_t, void *user) {
        Shapes &s = *static_cast<Shapes *>(user);
        const int width = box->right - box->left, height = box->bottom - box->top;
        if (height >= s.least && height <= s.most && width <= 2 * height)
            s.boxes.push_back(*box);
        return 1;
    };
    const RECT all{0, 0, print->Width(), print->Height()};
    check(white ? ImageSegmentation0(print, &all, visit, &shapes) : ImageSegmentation(print, &all, visit, &shapes));

    std::vector<RECT> &boxes = shapes.boxes;
    std::sort(boxes.begin(), boxes.end(), [](const RECT &a, const RECT &b) { return a.left < b.left; });
    size_t inLine = 0;
    for (size_t i = 0; i < boxes.size(); ++i) {
        const RECT &a = boxes[i];
        const int height = a.bottom - a.top;
        for (size_t k = i + 1; k < boxes.size() && boxes[k].left < a.right + height; ++k) {
            const RECT &b = boxes[k];
            const int other = b.bottom - b.top;
            if (b.left + 2 >= a.right && std::abs(a.bottom - b.bottom) <= 1 + height / 8 && 3 * other >= 2 * height &&
                2 * other <= 3 * height) {
                ++inLine;
                break;
            }
        }
    }
    return 10 * inLine >= least * boxes.size() + 20;
}
