// Whether a block holds letters or only specks and strokes.
#include "DECOMP/blocks/block_ops.h"
#include "img.h"
#include "qvkit/kernels.h"

namespace decomp {

namespace {

struct Content {
    int speck;
    int letters = 0, others = 0;
};

int32_t count_component(const RECT *box, int32_t, int32_t, void *user)
{
    Content &content = *static_cast<Content *>(user);
    const int w = Width(*box), h = Height(*box);
    const bool other = (w < content.speck && h < content.speck) || w > 5 * h || h > 5 * w;
    ++(other ? content.others : content.letters);
    return 1;
}

} // namespace

void CheckLetterContent(Context &c, int i)
{
    Content content{c.unit / 75}; // the small digits that number the lines of a page are no specks
    const RECT area = Intersect(c.blocks[i].rect, {0, 0, c.pageWidth, c.pageHeight});
    if (!Empty(area))
        ImageSegmentation(c.image, &area, count_component, &content);
    if (content.letters == 0 || content.letters < content.others)
        c.blocks[i].active = REMOVED;
}

} // namespace decomp
