#include <algorithm>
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
// else, on one line with the words.
class LargeAmount {
public:
    LargeAmount(const Ink &ink, const std::vector<uint32_t> &blobs) : ink_(ink), blobs_(blobs)
    {
        for (size_t i = 0; i < blobs.size(); ++i)
            if (ink.blobs[blobs[i]].has_strokes())
                letters_.push_back(i);
        for (const size_t letter : letters_)
            if (box(letter).height() > figure_.height())
                figure_ = box(letter);
        const auto is_figure = [this](size_t letter) { return this->is_figure(letter); };
        first_ = std::ranges::find_if(letters_, is_figure) - letters_.begin();
        end_ = letters_.rend() - std::find_if(letters_.rbegin(), letters_.rend(), is_figure);
        figures_ = std::ranges::count_if(letters_, is_figure);
    }

    // Where it begins and ends among the blobs, as far as a word stands there.
    std::vector<size_t> sides() const
    {
        std::vector<size_t> sides;
        if (!stands_out())
            return sides;
        if (is_word(0, first_) && (is_apart(first_) || is_behind_currency()))
            sides.push_back(letters_[first_]);
        if (is_word(end_, count()) && is_apart(end_))
            sides.push_back(letters_[end_]);
        return sides;
    }

private:
    static constexpr int ALIKE = 8; // a part of their height that letters of one size differ by

    const Box &box(size_t letter) const { return ink_.blobs[blobs_[letter]].box; }
    ptrdiff_t count() const { return std::ssize(letters_); }

    bool stands_on_line(size_t letter) const
    {
        return std::abs(box(letter).bottom - figure_.bottom) <= figure_.height() / ALIKE;
    }

    bool is_figure(size_t letter) const
    {
        constexpr int SLIMMEST = 5; // a part of its height; the side of a frame is slimmer
        return stands_on_line(letter) && figure_.height() - box(letter).height() <= figure_.height() / ALIKE &&
               SLIMMEST * box(letter).width() > box(letter).height();
    }

    bool stands_out() const
    {
        constexpr ptrdiff_t FEWEST = 2, COMMAS = 1;
        const auto is_small = [this](size_t letter) {
            return float(figure_.height()) >= UNLIKE * float(box(letter).height());
        };
        return figures_ >= FEWEST && end_ - first_ - figures_ <= COMMAS &&
               std::all_of(letters_.begin(), letters_.begin() + first_, is_small) &&
               std::all_of(letters_.begin() + end_, letters_.end(), is_small);
    }

    // And not the pieces of another figure.
    bool is_word(ptrdiff_t first, ptrdiff_t end) const
    {
        constexpr ptrdiff_t A_WORD = 2, TOGETHER = 5; // letters; with the figures
        const auto letters = std::count_if(letters_.begin() + first, letters_.begin() + end,
                                           [this](size_t letter) { return stands_on_line(letter); });
        return letters >= A_WORD && letters + figures_ >= TOGETHER;
    }

    // No two letters of a word are so far from each other.
    bool is_apart(ptrdiff_t letter) const
    {
        constexpr int SPACE = 6; // a part of the figures' height
        return SPACE * (box(letters_[letter]).left - box(letters_[letter - 1]).right) >= figure_.height();
    }

    // Capitals close before it: "RM39.00".
    bool is_behind_currency() const
    {
        constexpr ptrdiff_t FEWEST = 3;
        const int last = box(letters_[first_ - 1]).height(), before = box(letters_[first_ - 2]).height();
        return end_ == count() && figures_ == end_ - first_ && figures_ >= FEWEST &&
               std::abs(last - before) <= last / ALIKE;
    }

    const Ink &ink_;
    const std::vector<uint32_t> &blobs_;
    std::vector<size_t> letters_; // places among the blobs; stops and dashes are none
    Box figure_;                  // the highest one
    ptrdiff_t first_, end_;       // of the amount, among the letters
    ptrdiff_t figures_;
};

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
        const std::vector<size_t> sides = LargeAmount(ink, pieces[i].blobs).sides();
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
