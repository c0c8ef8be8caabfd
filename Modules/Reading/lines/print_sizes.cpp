#include <algorithm>

#include "lines/lines.h"
#include "medians.h"

namespace reading {
namespace {

struct Piece {
    std::vector<uint32_t> blobs;
    int right = 0, height = 0; // of its high letters
    int letters = 0;           // dots and dashes are full
};

// What a quarter of the letters reaches or exceeds.
int high_letter(const Ink &ink, const std::vector<uint32_t> &blobs)
{
    std::vector<int> heights;
    for (uint32_t blob : blobs)
        heights.push_back(ink.blobs[blob].box.height());
    return value_at(heights, heights.size() * 3 / 4);
}

std::vector<Piece> cut_at_gaps(const Ink &ink, std::vector<uint32_t> blobs, int gap)
{
    std::sort(blobs.begin(), blobs.end(),
              [&](uint32_t a, uint32_t b) { return ink.blobs[a].box.left < ink.blobs[b].box.left; });
    std::vector<Piece> pieces;
    for (uint32_t blob : blobs) {
        const Box &box = ink.blobs[blob].box;
        if (pieces.empty() || box.left - pieces.back().right > gap)
            pieces.emplace_back();
        pieces.back().blobs.push_back(blob);
        pieces.back().right = std::max(pieces.back().right, box.right);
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
    constexpr float UNLIKE = 1.7f;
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
