// Coupons and notices in a frame are read together, wherever their lines stand beside other text.
//
// For the order of the page a frame is one block as large as itself; the blocks in it are ordered among each other.
#include "DECOMP/order/order.h"

namespace decomp {

namespace {

constexpr int SIDE = 3; // pixels that the sides of a frame take

bool in_text_order(const Block &b) { return IsTextLike(b) && b.type != CAPTION && b.type != SPANNING; }

// Whether text stands in a frame and beside it, and none across its sides. Two strokes may make one frame.
bool is_insert(const Block &frame, const std::vector<Block> &blocks)
{
    bool inside = false, outside = false;
    for (const Block &b : blocks) {
        if (!in_text_order(b))
            continue;
        if (b.sourceZone && Contains(frame.inner, b.rect))
            return false;
        if (Contains(frame.inner, b.rect))
            inside = true;
        else if (Overlap(frame.inner, b.rect))
            return false;
        else
            outside = true;
    }
    return inside && outside;
}

// Takes out what stands in a frame, but for its own sides; pictures and captions follow the text of the whole page.
std::vector<Block> take_content(const Block &frame, std::vector<Block> &blocks)
{
    const auto inside = std::stable_partition(blocks.begin(), blocks.end(), [&](const Block &b) {
        const bool side = b.type == BOX && SameRect(b.inner, frame.inner);
        return !Contains(frame.inner, b.rect) || side || b.type == CAPTION || b.type == SPANNING || IsPicture(b);
    });
    std::vector<Block> content(inside, blocks.end());
    blocks.erase(inside, blocks.end());
    return content;
}

bool is_title(const Block &b, const Block &table, int room)
{
    constexpr int MOST_LINES = 2;
    return in_text_order(b) && b.type != TABLE && b.lineCount && b.lineCount <= MOST_LINES &&
           b.rect.top < table.rect.top && std::abs(table.rect.top - b.rect.bottom) < room &&
           OverlapAcross(b.rect, table.rect);
}

// The last one above it; none where there is no title.
std::vector<Block>::iterator title_of(const Block &table, std::vector<Block> &blocks, int room)
{
    auto title = blocks.end();
    for (auto b = blocks.begin(); b != blocks.end(); ++b)
        if (is_title(*b, table, room) && (title == blocks.end() || b->rect.top > title->rect.top))
            title = b;
    return title;
}

// A title that stands over one of several tables side by side is read just before it.
void put_titles_before_tables(std::vector<Block> &blocks, int room)
{
    std::vector<Block> tables;
    std::copy_if(blocks.begin(), blocks.end(), std::back_inserter(tables),
                 [](const Block &b) { return b.type == TABLE; });
    for (const Block &table : tables) {
        const auto title = title_of(table, blocks, room);
        int beside = 0, below = 0;
        for (const Block &other : tables)
            if (title != blocks.end() && OverlapDown(other.rect, table.rect))
                ++(OverlapAcross(other.rect, title->rect) ? below : beside);
        if (!beside || below > 1)
            continue;
        const auto place =
            std::find_if(blocks.begin(), blocks.end(), [&](const Block &b) { return SameRect(b.rect, table.rect); });
        if (title < place)
            std::rotate(title, title + 1, place);
        else
            std::rotate(place, title, title + 1);
    }
}

} // namespace

void OrderWithFrames(std::vector<Block> &blocks, const OrderPage &page)
{
    std::vector<Block> frames;
    std::copy_if(blocks.begin(), blocks.end(), std::back_inserter(frames), IsBox);
    std::stable_sort(frames.begin(), frames.end(),
                     [](const Block &a, const Block &b) { return Area(a.inner) > Area(b.inner); });
    std::vector<std::vector<Block>> contents;
    for (const Block &frame : frames) {
        if (!is_insert(frame, blocks))
            continue;
        contents.push_back(take_content(frame, blocks));
        Block whole;
        whole.type = TEXT;
        whole.active = LIVE;
        whole.subKind = BOX_TOP;
        whole.rect = whole.inner = Widened(frame.inner, -SIDE);
        whole.sourceZone = int(contents.size());
        blocks.push_back(whole);
    }
    OrderInColumns(blocks, page);
    put_titles_before_tables(blocks, page.bandUnit);
    std::vector<Block> order;
    for (const Block &b : blocks) {
        if (!b.sourceZone) {
            order.push_back(b);
            continue;
        }
        std::vector<Block> &content = contents[size_t(b.sourceZone) - 1];
        OrderWithFrames(content, page);
        order.insert(order.end(), content.begin(), content.end());
    }
    for (size_t i = 0; i < order.size(); ++i)
        order[i].seq = int(i) + 1;
    blocks = std::move(order);
}

} // namespace decomp
