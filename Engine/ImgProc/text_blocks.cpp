// Merges, splits and completes the blocks that lines gave.

#include "ImgProc/text_blocks.h"

#include "kernels.h"

#include <algorithm>
#include <numeric>

// Blocks refer to letters by their index in m_letters, so the sort has to come before the first
// block, and the order must stay. Excluded letters are passed over by take_inner_letters, which
// wants Free ones.
TextBlocks::TextBlocks(std::vector<LetterBox> letters, const PageInches &inches)
    : m_letters(std::move(letters)), m_inches(inches)
{
    for (LetterBox &letter : m_letters) {
        if ((letter.height() > inches.across(2) || letter.width() > inches.down(4)) && near_border(letter))
            letter.state = LetterBox::Excluded;
    }
    std::stable_sort(m_letters.begin(), m_letters.end(), [](const LetterBox &a, const LetterBox &b) {
        return a.bottom != b.bottom ? a.bottom < b.bottom : a.top < b.top;
    });
}

// The loop repeats because a block that has grown can reach new neighbours. It ends because each
// change uses up a letter or switches a block off. Joining runs again after split_columns, whose
// pieces may overlap other blocks.
bool TextBlocks::find()
{
    constexpr size_t MostResults = 40;
    if (!build_lines())
        return false;
    take_inner_letters();
    take_inner_blocks();
    take_overlapping_letters();
    join_overlapping();
    for (bool changed = true; changed;) {
        changed = take_neighbours();
        changed |= join_side_by_side();
    }
    take_accents();
    split_columns();
    join_overlapping();
    take_specks();
    drop_unlikely();
    return m_blocks.size() < MostResults;
}

RECT TextBlocks::united(const RECT &a, const RECT &b) const
{
    return {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right), std::max(a.bottom, b.bottom)};
}

// Keeps the letters in order of their left edges, which split_columns needs to cut a line in two.
// The letter's state is not tested, because merge also moves letters that are already Taken.
void TextBlocks::take(LetterBlock &block, int index)
{
    LetterBox &letter = m_letters[size_t(index)];
    letter.state = LetterBox::Taken;
    const auto place = std::upper_bound(block.letters.begin(), block.letters.end(), index, [this](int a, int b) {
        return m_letters[size_t(a)].left < m_letters[size_t(b)].left;
    });
    block.letters.insert(place, index);
    static_cast<RECT &>(block) = united(block, letter);
}

// The lower block takes the letters of the other.
void TextBlocks::merge(int a, int b)
{
    // Either index may survive, so callers have to look at `active` afterwards. With bottoms 100
    // and 120 the second block stays; on a tie it is `a`. The other is only switched off, so
    // indexes hold until tidy.
    if (m_blocks[size_t(b)].bottom > m_blocks[size_t(a)].bottom)
        std::swap(a, b);
    for (int letter : m_blocks[size_t(b)].letters)
        take(m_blocks[size_t(a)], letter);
    m_blocks[size_t(b)].active = false;
}

// Blocks get new indexes here, so no index or reference into m_blocks may be in use across the
// call. Thanks to the order by bottom, take_inner_blocks and take_accents need to look only at
// earlier blocks.
void TextBlocks::tidy()
{
    std::erase_if(m_blocks, [](const LetterBlock &block) { return !block.active; });
    std::stable_sort(m_blocks.begin(), m_blocks.end(),
                     [](const LetterBlock &a, const LetterBlock &b) { return a.bottom < b.bottom; });
}

int TextBlocks::overlapped(const RECT &rect) const
{
    return int(std::count_if(m_blocks.begin(), m_blocks.end(),
                             [&](const LetterBlock &block) { return block.active && ROverlapRect(&block, &rect); }));
}

// The block takes the letter unless it would then reach into another block.
bool TextBlocks::take_if_apart(int block, int letter)
{
    LetterBlock &taker = m_blocks[size_t(block)];
    // The grown box overlaps the taker itself, which makes 1; more than that means another block.
    if (overlapped(united(taker, m_letters[size_t(letter)])) > 1)
        return false;
    take(taker, letter);
    return true;
}

void TextBlocks::take_inner_letters()
{
    for (LetterBlock &block : m_blocks) {
        for (int i = 0; i < int(m_letters.size()); ++i) {
            if (m_letters[size_t(i)].state == LetterBox::Free && RContainsRect(&block, &m_letters[size_t(i)]))
                take(block, i);
        }
    }
}

void TextBlocks::take_inner_blocks()
{
    for (int b = 0; b < int(m_blocks.size()); ++b) {
        for (int a = b - 1; a >= 0 && m_blocks[size_t(b)].active; --a) {
            if (m_blocks[size_t(a)].active && RContainsRect(&m_blocks[size_t(b)], &m_blocks[size_t(a)]))
                merge(b, a);
        }
    }
}

void TextBlocks::take_overlapping_letters()
{
    for (int i = 0; i < int(m_letters.size()); ++i) {
        const LetterBox &letter = m_letters[size_t(i)];
        // Without an overlapping block there is nothing to join, and with two the choice is open.
        // A count of 1 also means that find_if below is sure to find the block.
        if (letter.state == LetterBox::Taken || letter.width() > m_inches.across(4) || letter.height() > m_inches.down(4)
            || overlapped(letter) != 1)
            continue;
        const auto block = std::find_if(m_blocks.begin(), m_blocks.end(),
                                        [&](const LetterBlock &b) { return b.active && ROverlapRect(&b, &letter); });
        take_if_apart(int(block - m_blocks.begin()), i);
    }
    tidy();
}

// Blocks that overlap form groups, which are judged as a whole.
void TextBlocks::join_overlapping()
{
    const int count = int(m_blocks.size());
    std::vector<int> group(m_blocks.size());
    std::iota(group.begin(), group.end(), 0);
    for (int a = 0; a < count; ++a) {
        for (int b = a + 1; b < count; ++b) {
            if (m_blocks[size_t(a)].active && m_blocks[size_t(b)].active && ROverlapRect(&m_blocks[size_t(a)], &m_blocks[size_t(b)]))
                std::replace(group.begin(), group.end(), group[size_t(b)], group[size_t(a)]);
        }
    }
    for (int g = 0; g < count; ++g) {
        std::vector<int> members;
        for (int i = 0; i < count; ++i) {
            if (group[size_t(i)] == g && m_blocks[size_t(i)].active)
                members.push_back(i);
        }
        if (members.size() > 1)
            join_group(members);
    }
}

void TextBlocks::join_group(const std::vector<int> &group)
{
    constexpr size_t Hopeless = 8;
    if (group.size() == 2) {
        const LetterBlock &a = m_blocks[size_t(group[0])], &b = m_blocks[size_t(group[1])];
        const LetterBlock &upper = b.top < a.top ? b : a, &lower = b.top < a.top ? a : b;
        // The overlap is deep enough above a sixth of both heights together: for two blocks 30
        // high, 11 shared lines suffice and 10 do not. An upper block less than a third as high as
        // the lower one needs no such depth.
        const bool stacked = upper.bottom > lower.bottom || 6 * (upper.bottom - lower.top) > upper.height() + lower.height()
                             || 3 * upper.height() < lower.height();
        if (stacked && overlapped(united(a, b)) <= 2)
            merge(group[1], group[0]);
        return;
    }
    // The hub overlaps all the others.
    std::vector<int> hubs;
    for (int i : group) {
        const auto touches = std::count_if(group.begin(), group.end(), [&](int j) {
            return i != j && ROverlapRect(&m_blocks[size_t(i)], &m_blocks[size_t(j)]);
        });
        if (touches + 1 == int(group.size()))
            hubs.push_back(i);
    }
    // Three blocks that all overlap each other have three hubs, so there is no single centre to
    // join around and they stay as they are. A group of 9 or more is switched off as a whole.
    if (hubs.size() != 1) {
        for (int i : group)
            m_blocks[size_t(i)].active = group.size() <= Hopeless;
        return;
    }
    const int hub = hubs.front();
    std::vector<int> others;
    std::copy_if(group.begin(), group.end(), std::back_inserter(others), [=](int i) { return i != hub; });
    if (others.size() == 2 && join_corner(hub, others[0], others[1]))
        return;
    const LetterBlock &middle = m_blocks[size_t(hub)];
    const int margin = std::min(2 * middle.height() / 3, m_inches.down(10));
    RECT all = middle;
    for (int i : others)
        all = united(all, m_blocks[size_t(i)]);
    // The union may stand out from the hub by less than the margin. For a hub from 100 to 130 and
    // a margin of 20, a top of 81 passes and 80 stops the join.
    if (all.top <= middle.top - margin || all.bottom >= middle.bottom + margin)
        return;
    int kept = hub;
    for (int i : others) {
        merge(kept, i);
        // merge keeps the lower block, so the next one has to join whichever survived.
        kept = m_blocks[size_t(kept)].active ? kept : i;
    }
}

// A block that two others enclose from above and below joins the one that it covers more of.
bool TextBlocks::join_corner(int hub, int a, int b)
{
    const LetterBlock &inner = m_blocks[size_t(hub)];
    const int x = m_inches.across(50), y = m_inches.down(50);
    for (int i : {a, b}) {
        if (inner.left < m_blocks[size_t(i)].left - x || inner.right > m_blocks[size_t(i)].right + x)
            return false;
    }
    if (m_blocks[size_t(b)].top < m_blocks[size_t(a)].top)
        std::swap(a, b);
    const LetterBlock &upper = m_blocks[size_t(a)], &lower = m_blocks[size_t(b)];
    if (inner.top < upper.top - y || inner.bottom > lower.bottom + y)
        return false;
    // An inner block from 100 to 130 shares 15 lines with an upper one that ends at 115 and 20
    // with a lower one that starts at 110, so the lower one gets it.
    merge(upper.bottom - inner.top > inner.bottom - lower.top ? a : b, hub);
    return true;
}

// Dots, accents and commas above or beside exactly one block.
bool TextBlocks::take_neighbours()
{
    bool changed = false;
    const int reach = m_inches.across(20);
    for (int i = 0; i < int(m_letters.size()); ++i) {
        const LetterBox &letter = m_letters[size_t(i)];
        if (letter.state == LetterBox::Taken || letter.width() > m_inches.across(4) || letter.height() > m_inches.down(4))
            continue;
        std::vector<int> near;
        for (int b = 0; b < int(m_blocks.size()); ++b) {
            const LetterBlock &block = m_blocks[size_t(b)];
            if (!block.active || block.bottom <= letter.top)
                continue;
            // The gap must be smaller than the letter's own height, and the block must stick out
            // on both sides: a dot from 10 to 16 needs a block top from 17 to 21.
            const bool above = letter.bottom < block.top && block.top < letter.bottom + letter.height()
                               && 4 * block.height() > letter.height() && block.left < letter.left && block.right > letter.right;
            // With a reach of 15, a letter from 200 to 210 accepts a block on its left whose right
            // edge lies from 186 to 209.
            const bool beside = block.top < letter.bottom
                                && ((letter.left - reach < block.right && block.right < letter.right)
                                    || (letter.left < block.left && block.left < letter.right + reach));
            if (above || beside)
                near.push_back(b);
        }
        changed |= near.size() == 1 && take_if_apart(near.front(), i);
    }
    if (changed)
        tidy();
    return changed;
}

bool TextBlocks::join_side_by_side()
{
    bool changed = false;
    for (int a = 0; a < int(m_blocks.size()); ++a) {
        // merge may keep b instead of a; this loop then ends, and the next pass in find looks at
        // the survivor again.
        for (int b = 0; b < int(m_blocks.size()) && m_blocks[size_t(a)].active; ++b) {
            const LetterBlock &left = m_blocks[size_t(a)], &right = m_blocks[size_t(b)];
            const int height = left.height();
            const int level = std::min(height / 3, m_inches.down(10)), gap = std::min(height / 2, m_inches.across(10));
            if (a == b || !right.active || right.left <= left.left || std::abs(right.top - left.top) > level
                || std::abs(right.bottom - left.bottom) > level || right.left > left.right + gap)
                continue;
            RECT both = united(left, right);
            // A tenth is cut off above and below so that lines that reach slightly into the union
            // do not prevent it: 3 pixels on either side for a height of 30.
            const int margin = (both.bottom - both.top) / 10;
            both.top += margin;
            both.bottom -= margin;
            if (overlapped(both) <= 2) {
                merge(a, b);
                changed = true;
            }
        }
    }
    return changed;
}

// Low blocks right above a line are its accents.
void TextBlocks::take_accents()
{
    for (int b = 0; b < int(m_blocks.size()); ++b) {
        for (int a = b - 1; a >= 0 && m_blocks[size_t(b)].active; --a) {
            const LetterBlock &line = m_blocks[size_t(b)], &marks = m_blocks[size_t(a)];
            // For a line from 200 to 230, marks must start between 190 and 200 and be at most 10
            // high and 60 wide. They end above the line's bottom, so merge keeps the line.
            const int third = line.height() / 3;
            if (marks.active && marks.top >= line.top - third && marks.top <= line.top && marks.left >= line.left
                && marks.right <= line.right && marks.height() <= third && marks.width() <= 2 * line.height())
                merge(b, a);
        }
    }
}

// A long line that runs over two columns is cut where the column of the line above or below begins.
void TextBlocks::split_columns()
{
    const size_t count = m_blocks.size();
    for (size_t b = 0; b < count; ++b) {
        for (int side = 0; side < 2 && m_blocks[b].active; ++side) {
            // A copy, because push_back below may move the blocks while the second side is still
            // to come.
            const RECT column = m_blocks[b];
            const int height = column.bottom - column.top, y = side ? column.bottom + height : column.top - height;
            const auto wide = std::find_if(m_blocks.begin(), m_blocks.end(), [&](const LetterBlock &block) {
                return block.active && block.left <= column.left - m_inches.across(2) && block.top < y && y < block.bottom;
            });
            if (wide == m_blocks.end())
                continue;
            const std::vector<int> line = wide->letters;
            size_t cut = 0;
            while (cut + 1 < line.size() && std::abs(m_letters[size_t(line[cut + 1])].left - column.left) >= m_inches.across(20))
                ++cut;
            if (cut + 1 >= line.size())
                continue;
            // The gap must exceed three quarters of the line's height, each measured by its own
            // resolution: at equal resolutions and a height of 40, 31 pixels are enough. 64 bits
            // keep the products from overflowing.
            const int64_t gap = m_letters[size_t(line[cut + 1])].left - m_letters[size_t(line[cut])].right;
            if (gap * m_inches.yres * 4 <= int64_t(wide->height()) * m_inches.xres * 3)
                continue;
            // push_back invalidates `wide`, so both parts are finished before it. They keep the
            // top and bottom of the whole line; only the sides at the cut move.
            LetterBlock rest = *wide;
            rest.letters.assign(line.begin() + std::ptrdiff_t(cut) + 1, line.end());
            rest.left = m_letters[size_t(line[cut + 1])].left;
            wide->letters.resize(cut + 1);
            wide->right = m_letters[size_t(line[cut])].right;
            m_blocks.push_back(rest);
        }
    }
}

void TextBlocks::take_specks()
{
    // Stops after two overlapping blocks and gives the one whose top is further down, or -1 if
    // there is none.
    const auto lowest_overlapped = [this](const RECT &rect) {
        int found = -1, count = 0;
        for (int b = 0; b < int(m_blocks.size()) && count < 2; ++b) {
            if (m_blocks[size_t(b)].active && ROverlapRect(&m_blocks[size_t(b)], &rect)) {
                if (found < 0 || m_blocks[size_t(b)].top > m_blocks[size_t(found)].top)
                    found = b;
                ++count;
            }
        }
        return found;
    };
    for (int i = 0; i < int(m_letters.size()); ++i) {
        const LetterBox &speck = m_letters[size_t(i)];
        if (speck.state == LetterBox::Taken || speck.width() > m_inches.across(25) || speck.height() > m_inches.down(25))
            continue;
        int found = lowest_overlapped(speck);
        if (found < 0)
            found = lowest_overlapped({speck.left - m_inches.across(50), speck.top - m_inches.down(50),
                                       speck.right + m_inches.across(50), speck.bottom + m_inches.down(30)});
        if (found < 0)
            continue;
        LetterBlock &block = m_blocks[size_t(found)];
        const RECT grown = united(block, speck);
        // The block may grow by less than a fifth of its height on each side: up to 7 pixels at a
        // height of 40, unless a cap is lower. Below a height of 5 the limit is 0 and it takes
        // nothing.
        const int x = std::min(block.height() / 5, m_inches.across(10)), y = std::min(block.height() / 5, m_inches.down(10));
        if (block.left - grown.left < x && grown.right - block.right < x && block.top - grown.top < y && grown.bottom - block.bottom < y)
            take(block, i);
    }
}

void TextBlocks::drop_unlikely()
{
    for (LetterBlock &block : m_blocks) {
        const int width = block.width(), height = block.height();
        const bool long_mark = width >= height && width >= m_inches.across(4) && height >= m_inches.down(20)
                               && height <= m_inches.down(4);
        // A single letter stays only as a long mark, such as a dash. Boxes more than twice as high
        // as wide go too, for example 20 by 50. The &= cannot revive a block that was switched off
        // earlier.
        block.active &= 2 * width >= height && height <= m_inches.yres && (block.letters.size() >= 2 || long_mark);
    }
}
