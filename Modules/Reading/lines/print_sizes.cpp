#include <algorithm>
#include <functional>
#include <iterator>

#include "lines/lines.h"
#include "medians.h"

namespace reading {
namespace {

constexpr float UNLIKE = 1.7f; // times as high

struct Piece {
    std::vector<uint32_t> blobs;
    int height = 0;  // of its high letters
    int letters = 0; // dots and dashes are full
};

// What a quarter of the letters reaches or exceeds.
int high_letter(const Ink &ink, const std::vector<uint32_t> &blobs)
{
    std::vector<int> heights;
    for (uint32_t blob : blobs)
        heights.push_back(ink.blobs[blob].box.height());
    return value_at(heights, heights.size() * 3 / 4);
}

// A large amount close to small words, as in "from 1385 a piece" and "RM39.00": figures of one height, so much higher than all
// else, on one line with the words. Answers where it begins and ends among the blobs, as far as a word stands there.
std::vector<size_t> sides_of_amount(const Ink &ink, const std::vector<uint32_t> &blobs)
{
    constexpr int A_WORD = 2, TOGETHER = 5;     // letters; with the figures
    constexpr int LEAST = 2, CLOSE_FIGURES = 3; // figures; where no space parts them from the word before
    constexpr int SPACE = 6;                    // a part of their height; no two letters of a word are so far apart
    constexpr int ALIKE = 8;                    // a part of their height that they differ by
    constexpr int SLIMMEST = 5;                 // a part of its height; the side of a frame is slimmer
    std::vector<size_t> letters;
    for (size_t i = 0; i < blobs.size(); ++i)
        if (ink.blobs[blobs[i]].has_strokes())
            letters.push_back(i);
    const auto box = [&](size_t letter) -> const Box & { return ink.blobs[blobs[letter]].box; };
    const auto highest = std::ranges::max_element(letters, {}, [&](size_t letter) { return box(letter).height(); });
    if (highest == letters.end())
        return {};
    const Box &figure = box(*highest);
    const int most = figure.height() / ALIKE;
    const auto stands_on_line = [&](size_t letter) { return std::abs(box(letter).bottom - figure.bottom) <= most; };
    const auto is_small = [&](size_t letter) { return float(figure.height()) >= UNLIKE * float(box(letter).height()); };
    const auto is_figure = [&](size_t letter) {
        return stands_on_line(letter) && figure.height() - box(letter).height() <= most &&
               SLIMMEST * box(letter).width() > box(letter).height();
    };
    const auto first = std::ranges::find_if(letters, is_figure);
    const auto end = std::find_if(letters.rbegin(), std::reverse_iterator(first), is_figure).base();
    const auto others = std::count_if(first, end, std::not_fn(is_figure)); // a comma
    if (end - first - others < LEAST || others > 1 || !std::all_of(letters.begin(), first, is_small) ||
        !std::all_of(end, letters.end(), is_small))
        return {};
    const auto is_apart = [&](size_t left, size_t right) {
        return SPACE * (box(right).left - box(left).right) >= figure.height();
    };
    // Capitals close before it: "RM39.00".
    const auto is_currency = [&](auto behind) {
        return end == letters.end() && !others && end - first >= CLOSE_FIGURES &&
               std::abs(box(behind[-1]).height() - box(behind[-2]).height()) <= box(behind[-1]).height() / ALIKE;
    };
    const auto is_word = [&](auto from, auto to) { // not the pieces of another figure
        const auto count = std::count_if(from, to, stands_on_line);
        return count >= A_WORD && count + (end - first - others) >= TOGETHER;
    };
    std::vector<size_t> sides;
    if (is_word(letters.begin(), first) && (is_apart(first[-1], *first) || is_currency(first)))
        sides.push_back(*first);
    if (is_word(end, letters.end()) && is_apart(end[-1], *end))
        sides.push_back(*end);
    return sides;
}

std::vector<Piece> cut_at_gaps(const Ink &ink, std::vector<uint32_t> blobs, int gap)
{
    std::sort(blobs.begin(), blobs.end(),
              [&](uint32_t a, uint32_t b) { return ink.blobs[a].box.left < ink.blobs[b].box.left; });
    std::vector<Piece> pieces;
    int right = 0;
    for (uint32_t blob : blobs) {
        const Box &box = ink.blobs[blob].box;
        if (pieces.empty() || box.left - right > gap)
            pieces.emplace_back();
        pieces.back().blobs.push_back(blob);
        right = std::max(right, box.right);
    }
    for (size_t i = 0; i < pieces.size(); ++i) {
        const std::vector<size_t> sides = sides_of_amount(ink, pieces[i].blobs);
        for (auto side = sides.rbegin(); side != sides.rend(); ++side) {
            std::vector<uint32_t> &before = pieces[i].blobs;
            Piece behind{{before.begin() + long(*side), before.end()}};
            before.resize(*side);
            pieces.insert(pieces.begin() + long(i) + 1, std::move(behind));
        }
        i += sides.size();
    }
    for (Piece &piece : pieces) {
        piece.height = high_letter(ink, piece.blobs);
        for (uint32_t blob : piece.blobs)
            piece.letters += ink.blobs[blob].has_strokes();
    }
    return pieces;
}

// Small letters and capitals are no two sizes yet, and specks are none.
bool is_like(const Piece &a, const Piece &b)
{
    constexpr int SPECK = 8; // pixels
    const auto [small, large] = std::minmax(a.height, b.height);
    return small <= SPECK || float(large) < UNLIKE * float(small);
}

} // namespace

std::vector<TextLine> pieces_of_one_size(const Ink &ink, const TextLine &line)
{
    constexpr int A_WORD = 2; // letters; what is less is a sign or a bullet
    if (line.blobs.size() < 2 * A_WORD)
        return {line};
    std::vector<Piece> pieces;
    for (Piece &piece : cut_at_gaps(ink, line.blobs, high_letter(ink, line.blobs))) {
        if (!pieces.empty() &&
            (std::min(piece.letters, pieces.back().letters) < A_WORD || is_like(piece, pieces.back()))) {
            Piece &last = pieces.back();
            last.blobs.insert(last.blobs.end(), piece.blobs.begin(), piece.blobs.end());
            last.height = high_letter(ink, last.blobs);
            last.letters += piece.letters;
        } else {
            pieces.push_back(std::move(piece));
        }
    }
    if (pieces.size() == 1)
        return {line};
    std::vector<TextLine> parts;
    for (Piece &piece : pieces) {
        TextLine part{std::move(piece.blobs), {}, {}};
        for (uint32_t blob : part.blobs)
            part.box.add(ink.blobs[blob].box);
        parts.push_back(std::move(part));
    }
    return parts;
}

} // namespace reading
