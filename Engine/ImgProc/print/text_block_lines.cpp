// Strings letters into lines: a seed letter collects what stands beside it.

#include <algorithm>

#include "ImgProc/print/text_blocks.h"
#include "rects.h"

namespace {
constexpr size_t MOST_BLOCKS = 128;
}

bool TextBlocks::near_border(const RECT &box) const
{
    const int x = inches_.across(10), y = inches_.down(10);
    return box.left < x || box.top < y || box.right > inches_.width - x || box.bottom > inches_.height - y;
}

bool TextBlocks::is_seed(const LetterBox &letter) const
{
    const int width = letter.width(), height = letter.height();
    if (letter.state != LetterBox::Free || height < inches_.down(25) || height > inches_.yres)
        return false;
    if (std::max(width, height) > 3 * std::min(width, height))
        return false;
    return (width <= inches_.across(2) && height <= inches_.down(4)) || !near_border(letter);
}

int TextBlocks::next_seed(int from) const
{
    while (from < int(letters_.size()) && !is_seed(letters_[size_t(from)]))
        ++from;
    return from;
}

TextBlocks::Letters TextBlocks::letters_beside(int seed) const
{
    const LetterBox &own = letters_[size_t(seed)];
    const int height = own.height(), quarter = height / 4, middle = (own.top + own.bottom) / 2;
    Letters line{seed}, candidates;
    RECT extent = own;
    for (int i = 0; i < int(letters_.size()); ++i) {
        const LetterBox &letter = letters_[size_t(i)];
        if (letter.bottom > own.bottom + height + quarter)
            break;
        if (i == seed || letter.state == LetterBox::Taken || letter.top < own.top - height - inches_.points_down(24))
            continue;
        const bool beside = letter.bottom > own.top && letter.top < own.bottom;
        if (beside && 8 * letter.height() >= height && letter.width() <= 8 * letter.height() &&
            letter.bottom < own.bottom + height && letter.top > own.top - height) {
            line.push_back(i);
            extent = Bounds(extent, letter);
        } else if (letter.bottom < own.bottom + height + quarter && letter.top > own.top - height - quarter &&
                   letter.top < middle && middle < letter.bottom) {
            candidates.push_back(i);
        }
    }
    for (int i : candidates) {
        if (letters_[size_t(i)].left > extent.left && letters_[size_t(i)].right < extent.right)
            line.push_back(i);
    }
    std::stable_sort(line.begin(), line.end(),
                     [this](int a, int b) { return letters_[size_t(a)].left < letters_[size_t(b)].left; });
    return line;
}

// Wide gaps cut a line; the piece that holds the seed is kept.
TextBlocks::Letters TextBlocks::piece_with(int seed, Letters line) const
{
    Letters piece;
    bool found = false;
    for (int i : line) {
        const bool gap =
            !piece.empty() && letters_[size_t(i)].left > letters_[size_t(piece.back())].right + inches_.across(5);
        if (gap && found)
            break;
        if (gap)
            piece.clear();
        piece.push_back(i);
        found |= i == seed;
    }
    return piece;
}

// Keeps what stands in the band of most letters.
TextBlocks::Letters TextBlocks::on_band(const Letters &line) const
{
    std::vector<int> tops, bottoms;
    for (int i : line) {
        tops.push_back(letters_[size_t(i)].top);
        bottoms.push_back(letters_[size_t(i)].bottom);
    }
    std::sort(tops.begin(), tops.end());
    std::sort(bottoms.rbegin(), bottoms.rend());
    const size_t quarter = std::max<size_t>(line.size() / 4, 1) - 1;
    const int top = tops[quarter], bottom = bottoms[quarter], half = (bottom - top) / 2;
    Letters kept;
    std::copy_if(line.begin(), line.end(), std::back_inserter(kept), [&](int i) {
        const LetterBox &letter = letters_[size_t(i)];
        return letter.top < bottom && letter.bottom > top && letter.top > top - half && letter.bottom < bottom + half;
    });
    return kept.empty() ? line : kept;
}

// Where two lines were caught together, letters stand one above the other: the lower ones are kept.
TextBlocks::Letters TextBlocks::without_stacked(const Letters &line) const
{
    constexpr size_t LONG_LINE = 20;
    enum { BelowOther = 2, AboveOther = 1 };
    std::vector<int> place(line.size());
    size_t pairs = 0;
    for (size_t a = 0; a < line.size(); ++a) {
        const LetterBox &first = letters_[size_t(line[a])];
        for (size_t b = a + 1; b < line.size() && letters_[size_t(line[b])].left < first.right; ++b) {
            const LetterBox &second = letters_[size_t(line[b])];
            if (second.bottom <= first.top || first.bottom <= second.top) {
                const bool firstBelow = second.bottom <= first.top;
                place[a] |= firstBelow ? BelowOther : AboveOther;
                place[b] |= firstBelow ? AboveOther : BelowOther;
                ++pairs;
            }
        }
    }
    if (line.size() < LONG_LINE || 2 * pairs < line.size())
        return line;
    Letters kept;
    for (size_t i = 0; i < line.size(); ++i) {
        if (place[i] == BelowOther)
            kept.push_back(line[i]);
    }
    return kept.empty() ? line : kept;
}

bool TextBlocks::build_lines()
{
    for (int seed = next_seed(0); seed < int(letters_.size()); seed = next_seed(seed)) {
        const Letters line = without_stacked(on_band(piece_with(seed, letters_beside(seed))));
        if (blocks_.size() == MOST_BLOCKS)
            return false;
        LetterBlock block;
        static_cast<RECT &>(block) = letters_[size_t(line.front())];
        for (int i : line)
            take(block, i);
        letters_[size_t(seed)].state = LetterBox::Taken; // also when the line let go of it
        const auto place =
            std::upper_bound(blocks_.begin(), blocks_.end(), block,
                             [](const LetterBlock &a, const LetterBlock &b) { return a.bottom < b.bottom; });
        blocks_.insert(place, std::move(block));
    }
    return true;
}
