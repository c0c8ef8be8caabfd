// Text blocks of a 1-bit image as zones.

#include "Ground/hand_out.h"
#include "IMG/answers.h"
#include "IMG/image_calls.h"
#include "ImgProc/print/text_blocks.h"
#include "imgproc.h"
#include "qvkit/kernels.h"

namespace {

constexpr size_t MOST_LETTERS = 1000;
constexpr int SPECK = 5; // pixels

std::vector<LetterBox> find_letters(CImage &image, const RECT *area)
{
    std::vector<LetterBox> letters;
    const int32_t complete = ImageSegmentation(
        &image, area,
        [](const RECT *box, int32_t, int32_t, void *found) {
            auto &list = *static_cast<std::vector<LetterBox> *>(found);
            if (box->right - box->left < SPECK && box->bottom - box->top < SPECK)
                return 1;
            if (list.size() == MOST_LETTERS)
                return 0;
            list.emplace_back();
            static_cast<RECT &>(list.back()) = *box;
            return 1;
        },
        &letters);
    if (!complete)
        throw ZOV_IMG_WORK_MEMORY;
    return letters;
}

tagZONE zone_of(const TextBlocks &text, size_t index)
{
    constexpr int HUGE = 127;
    const LetterBlock &block = text.blocks()[index];
    const bool huge = std::any_of(block.letters.begin(), block.letters.end(),
                                  [&](int i) { return text.letters()[size_t(i)].height() > HUGE; });
    tagZONE zone{};
    zone.rect = block;
    zone.seq = int32_t(index & 0xFF);
    zone.type = char(block.letters.size() >= 3 && huge);
    return zone;
}

} // namespace

int32_t TextSegmentation(CImage *image, const RECT *area, tagZONE **zones, uint16_t *count)
{
    if (need(image, zones, count))
        return 0;
    *zones = nullptr;
    *count = 0;
    return success_of([&] {
        if (area)
            check(image->RectValidate(area));
        TextBlocks text(find_letters(*image, area), {image->Width(), image->Height(), image->XRes(), image->YRes()});
        std::vector<tagZONE> found;
        if (text.find()) {
            for (size_t i = 0; i < text.blocks().size(); ++i) {
                if (text.blocks()[i].active)
                    found.push_back(zone_of(text, i));
            }
        }
        int32_t handed = 0;
        hand_out(found, zones, &handed);
        *count = uint16_t(handed);
    });
}
