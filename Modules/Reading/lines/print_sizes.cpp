#include <algorithm>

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

// The large amount close behind its small "RM": figures of one height at the end, so much higher than all before them, which stand
// on the same line as the two capitals there.
std::vector<uint32_t>::iterator start_of_amount(const Ink &ink, std::vector<uint32_t> &blobs)
{
    constexpr size_t CURRENCY = 2, LEAST = 3; // letters; figures
    constexpr int ALIKE = 8;                  // a part of their height that they differ by
    std::vector<std::vector<uint32_t>::iterator> letters;
    for (auto blob = blobs.begin(); blob != blobs.end(); ++blob)
        if (ink.blobs[*blob].has_strokes())
            letters.push_back(blob);
    const auto box = [&](size_t i) -> const Box & { return ink.blobs[*letters[i]].box; };
    const auto are_alike = [&](size_t i, size_t j) {
        const int most = box(i).height() / ALIKE;
        return std::abs(box(i).height() - box(j).height()) <= most && std::abs(box(i).bottom - box(j).bottom) <= most;
    };
    size_t first = letters.size();
    while (first > 0 && are_alike(letters.size() - 1, first - 1))
        --first;
    if (first < CURRENCY || letters.size() - first < LEAST || !are_alike(first - 1, first - 2) ||
        std::abs(box(first).bottom - box(first - 1).bottom) > box(first).height() / ALIKE)
        return blobs.end();
    int highest = 0;
    for (size_t i = 0; i < first; ++i)
        highest = std::max(highest, box(i).height());
    return float(box(first).height()) >= UNLIKE * float(highest) ? letters[first] : blobs.end();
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
        std::vector<uint32_t> &before = pieces[i].blobs;
        if (const auto amountAt = start_of_amount(ink, before); amountAt != before.end()) {
            Piece amount{{amountAt, before.end()}};
            before.erase(amountAt, before.end());
            pieces.insert(pieces.begin() + long(++i), std::move(amount));
        }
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
