// Merges, splits and completes the blocks that lines gave.

#include "ImgProc/print/text_blocks.h"

#include <algorithm>
#include <numeric>

#include "qvkit/kernels.h"
#include "rects.h"

TextBlocks::TextBlocks(std::vector<LetterBox> letters, const PageInches &inches)
    : letters_(std::move(letters)), inches_(inches)
{
    for (LetterBox &letter : letters_) {
        if ((letter.height() > inches.across(2) || letter.width() > inches.down(4)) && near_border(letter))
            letter.state = LetterBox::Excluded;
    }
    std::stable_sort(letters_.begin(), letters_.end(), [](const LetterBox &a, const LetterBox &b) {
        return a.bottom != b.bottom ? a.bottom < b.bottom : a.top < b.top;
    });
}

bool TextBlocks::find()
{
    constexpr size_t MOST_RESULTS = 40;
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
    return blocks_.size() < MOST_RESULTS;
}

void TextBlocks::take(LetterBlock &block, int index)
{
    LetterBox &letter = letters_[size_t(index)];
    letter.state = LetterBox::Taken;
    const auto place = std::upper_bound(block.letters.begin(), block.letters.end(), index, [this](int a, int b) {
        return letters_[size_t(a)].left < letters_[size_t(b)].left;
    });
    block.letters.insert(place, index);
    static_cast<RECT &>(block) = Bounds(block, letter);
}

// The lower block takes the letters of the other.
void TextBlocks::merge(int a, int b)
{
    if (blocks_[size_t(b)].bottom > blocks_[size_t(a)].bottom)
        std::swap(a, b);
    for (int letter : blocks_[size_t(b)].letters)
        take(blocks_[size_t(a)], letter);
    blocks_[size_t(b)].active = false;
}

void TextBlocks::tidy()
{
    std::erase_if(blocks_, [](const LetterBlock &block) { return !block.active; });
    std::stable_sort(blocks_.begin(), blocks_.end(),
                     [](const LetterBlock &a, const LetterBlock &b) { return a.bottom < b.bottom; });
}

int TextBlocks::overlapped(const RECT &rect) const
{
    return int(std::count_if(blocks_.begin(), blocks_.end(),
                             [&](const LetterBlock &block) { return block.active && ROverlapRect(&block, &rect); }));
}

// The block takes the letter unless it would then reach into another block.
bool TextBlocks::take_if_apart(int block, int letter)
{
    LetterBlock &taker = blocks_[size_t(block)];
    if (overlapped(Bounds(taker, letters_[size_t(letter)])) > 1)
        return false;
    take(taker, letter);
    return true;
}

void TextBlocks::take_inner_letters()
{
    for (LetterBlock &block : blocks_) {
        for (int i = 0; i < int(letters_.size()); ++i) {
            if (letters_[size_t(i)].state == LetterBox::Free && RContainsRect(&block, &letters_[size_t(i)]))
                take(block, i);
        }
    }
}

void TextBlocks::take_inner_blocks()
{
    for (int b = 0; b < int(blocks_.size()); ++b) {
        for (int a = b - 1; a >= 0 && blocks_[size_t(b)].active; --a) {
            if (blocks_[size_t(a)].active && RContainsRect(&blocks_[size_t(b)], &blocks_[size_t(a)]))
                merge(b, a);
        }
    }
}

void TextBlocks::take_overlapping_letters()
{
    for (int i = 0; i < int(letters_.size()); ++i) {
        const LetterBox &letter = letters_[size_t(i)];
        if (letter.state == LetterBox::Taken || letter.width() > inches_.across(4) ||
            letter.height() > inches_.down(4) || overlapped(letter) != 1)
            continue;
        const auto block = std::find_if(blocks_.begin(), blocks_.end(),
                                        [&](const LetterBlock &b) { return b.active && ROverlapRect(&b, &letter); });
        take_if_apart(int(block - blocks_.begin()), i);
    }
    tidy();
}

// Blocks that overlap form groups, which are judged as a whole.
void TextBlocks::join_overlapping()
{
    const int count = int(blocks_.size());
    std::vector<int> group(blocks_.size());
    std::iota(group.begin(), group.end(), 0);
    for (int a = 0; a < count; ++a) {
        for (int b = a + 1; b < count; ++b) {
            if (blocks_[size_t(a)].active && blocks_[size_t(b)].active &&
                ROverlapRect(&blocks_[size_t(a)], &blocks_[size_t(b)]))
                std::replace(group.begin(), group.end(), group[size_t(b)], group[size_t(a)]);
        }
    }
    for (int g = 0; g < count; ++g) {
        std::vector<int> members;
        for (int i = 0; i < count; ++i) {
            if (group[size_t(i)] == g && blocks_[size_t(i)].active)
                members.push_back(i);
        }
        if (members.size() > 1)
            join_group(members);
    }
}

void TextBlocks::join_group(const std::vector<int> &group)
{
    constexpr size_t HOPELESS = 8;
    if (group.size() == 2) {
        const LetterBlock &a = blocks_[size_t(group[0])], &b = blocks_[size_t(group[1])];
        const LetterBlock &upper = b.top < a.top ? b : a, &lower = b.top < a.top ? a : b;
        const bool stacked = upper.bottom > lower.bottom ||
                             6 * (upper.bottom - lower.top) > upper.height() + lower.height() ||
                             3 * upper.height() < lower.height();
        if (stacked && overlapped(Bounds(a, b)) <= 2)
            merge(group[1], group[0]);
        return;
    }
    // The hub overlaps all the others.
    std::vector<int> hubs;
    for (int i : group) {
        const auto touches = std::count_if(group.begin(), group.end(), [&](int j) {
            return i != j && ROverlapRect(&blocks_[size_t(i)], &blocks_[size_t(j)]);
        });
        if (touches + 1 == int(group.size()))
            hubs.push_back(i);
    }
    if (hubs.size() != 1) {
        for (int i : group)
            blocks_[size_t(i)].active = group.size() <= HOPELESS;
        return;
    }
    const int hub = hubs.front();
    std::vector<int> others;
    std::copy_if(group.begin(), group.end(), std::back_inserter(others), [=](int i) { return i != hub; });
    if (others.size() == 2 && join_corner(hub, others[0], others[1]))
        return;
    const LetterBlock &middle = blocks_[size_t(hub)];
    const int margin = std::min(2 * middle.height() / 3, inches_.down(10));
    RECT all = middle;
    for (int i : others)
        all = Bounds(all, blocks_[size_t(i)]);
    if (all.top <= middle.top - margin || all.bottom >= middle.bottom + margin)
        return;
    int kept = hub;
    for (int i : others) {
        merge(kept, i);
        kept = blocks_[size_t(kept)].active ? kept : i;
    }
}

// A block that two others enclose from above and below joins the one that it covers more of.
bool TextBlocks::join_corner(int hub, int a, int b)
{
    const LetterBlock &inner = blocks_[size_t(hub)];
    const int x = inches_.across(50), y = inches_.down(50);
    for (int i : {a, b}) {
        if (inner.left < blocks_[size_t(i)].left - x || inner.right > blocks_[size_t(i)].right + x)
            return false;
    }
    if (blocks_[size_t(b)].top < blocks_[size_t(a)].top)
        std::swap(a, b);
    const LetterBlock &upper = blocks_[size_t(a)], &lower = blocks_[size_t(b)];
    if (inner.top < upper.top - y || inner.bottom > lower.bottom + y)
        return false;
    merge(upper.bottom - inner.top > inner.bottom - lower.top ? a : b, hub);
    return true;
}

// Dots, accents and commas above or beside exactly one block.
bool TextBlocks::take_neighbours()
{
    bool changed = false;
    const int reach = inches_.across(20);
    for (int i = 0; i < int(letters_.size()); ++i) {
        const LetterBox &letter = letters_[size_t(i)];
        if (letter.state == LetterBox::Taken || letter.width() > inches_.across(4) || letter.height() > inches_.down(4))
            continue;
        std::vector<int> near;
        for (int b = 0; b < int(blocks_.size()); ++b) {
            const LetterBlock &block = blocks_[size_t(b)];
            if (!block.active || block.bottom <= letter.top)
                continue;
            const bool above = letter.bottom < block.top && block.top < letter.bottom + letter.height() &&
                               4 * block.height() > letter.height() && block.left < letter.left &&
                               block.right > letter.right;
            const bool beside =
                block.top < letter.bottom && ((letter.left - reach < block.right && block.right < letter.right) ||
                                              (letter.left < block.left && block.left < letter.right + reach));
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
    for (int a = 0; a < int(blocks_.size()); ++a) {
        for (int b = 0; b < int(blocks_.size()) && blocks_[size_t(a)].active; ++b) {
            const LetterBlock &left = blocks_[size_t(a)], &right = blocks_[size_t(b)];
            const int height = left.height();
            const int level = std::min(height / 3, inches_.down(10)), gap = std::min(height / 2, inches_.across(10));
            if (a == b || !right.active || right.left <= left.left || std::abs(right.top - left.top) > level ||
                std::abs(right.bottom - left.bottom) > level || right.left > left.right + gap)
                continue;
            RECT both = Bounds(left, right);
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
    for (int b = 0; b < int(blocks_.size()); ++b) {
        for (int a = b - 1; a >= 0 && blocks_[size_t(b)].active; --a) {
            const LetterBlock &line = blocks_[size_t(b)], &marks = blocks_[size_t(a)];
            const int third = line.height() / 3;
            if (marks.active && marks.top >= line.top - third && marks.top <= line.top && marks.left >= line.left &&
                marks.right <= line.right && marks.height() <= third && marks.width() <= 2 * line.height())
                merge(b, a);
        }
    }
}

// A long line that runs over two columns is cut where the column of the line above or below begins.
void TextBlocks::split_columns()
{
    const size_t count = blocks_.size();
    for (size_t b = 0; b < count; ++b) {
        for (int side = 0; side < 2 && blocks_[b].active; ++side) {
            const RECT column = blocks_[b];
            const int height = column.bottom - column.top, y = side ? column.bottom + height : column.top - height;
            const auto wide = std::find_if(blocks_.begin(), blocks_.end(), [&](const LetterBlock &block) {
                return block.active && block.left <= column.left - inches_.across(2) && block.top < y &&
                       y < block.bottom;
            });
            if (wide == blocks_.end())
                continue;
            const std::vector<int> line = wide->letters;
            size_t cut = 0;
            while (cut + 1 < line.size() &&
                   std::abs(letters_[size_t(line[cut + 1])].left - column.left) >= inches_.across(20))
                ++cut;
            if (cut + 1 >= line.size())
                continue;
            const int64_t gap = letters_[size_t(line[cut + 1])].left - letters_[size_t(line[cut])].right;
            if (gap * inches_.yres * 4 <= int64_t(wide->height()) * inches_.xres * 3)
                continue;
            LetterBlock rest = *wide;
            rest.letters.assign(line.begin() + std::ptrdiff_t(cut) + 1, line.end());
            rest.left = letters_[size_t(line[cut + 1])].left;
            wide->letters.resize(cut + 1);
            wide->right = letters_[size_t(line[cut])].right;
            blocks_.push_back(rest);
        }
    }
}

void TextBlocks::take_specks()
{
    const auto lowestOverlapped = [this](const RECT &rect) {
        int found = -1, count = 0;
        for (int b = 0; b < int(blocks_.size()) && count < 2; ++b) {
            if (blocks_[size_t(b)].active && ROverlapRect(&blocks_[size_t(b)], &rect)) {
                if (found < 0 || blocks_[size_t(b)].top > blocks_[size_t(found)].top)
                    found = b;
                ++count;
            }
        }
        return found;
    };
    for (int i = 0; i < int(letters_.size()); ++i) {
        const LetterBox &speck = letters_[size_t(i)];
        if (speck.state == LetterBox::Taken || speck.width() > inches_.across(25) || speck.height() > inches_.down(25))
            continue;
        int found = lowestOverlapped(speck);
        if (found < 0)
            found = lowestOverlapped({speck.left - inches_.across(50), speck.top - inches_.down(50),
                                      speck.right + inches_.across(50), speck.bottom + inches_.down(30)});
        if (found < 0)
            continue;
        LetterBlock &block = blocks_[size_t(found)];
        const RECT grown = Bounds(block, speck);
        const int x = std::min(block.height() / 5, inches_.across(10)),
                  y = std::min(block.height() / 5, inches_.down(10));
        if (block.left - grown.left < x && grown.right - block.right < x && block.top - grown.top < y &&
            grown.bottom - block.bottom < y)
            take(block, i);
    }
}

void TextBlocks::drop_unlikely()
{
    for (LetterBlock &block : blocks_) {
        const int width = block.width(), height = block.height();
        const bool longMark =
            width >= height && width >= inches_.across(4) && height >= inches_.down(20) && height <= inches_.down(4);
        block.active &= 2 * width >= height && height <= inches_.yres && (block.letters.size() >= 2 || longMark);
    }
}
