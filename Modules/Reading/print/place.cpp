// Blobs that stand above each other (dots, accents) form one piece. The cheapest way to lay the characters over
// the pieces, from left to right, is found by dynamic programming: a character takes one to four pieces, or
// several characters share one. The cost is the distance between the edges of the pieces and of the rough boxes.
#include "print/place.h"

#include <algorithm>
#include <climits>
#include <limits>
#include <numeric>
#include <string_view>

#include "medians.h"

namespace reading {
namespace {

struct Piece {
    Box box;
    int area = 0;
    std::vector<uint32_t> blobs;
};

// A comma or a full stop, and the stroke of a quotation mark above it: the dots of a colon are nearer to each other.
bool are_marks_apart(const Box &a, const Box &b, int letterHeight)
{
    constexpr float MARK = 0.7f, APART = 0.62f; // heights of a letter
    const float height = float(letterHeight), between = float(std::max(a.top, b.top) - std::min(a.bottom, b.bottom));
    return float(std::max(a.height(), b.height())) < MARK * height && between > APART * height;
}

// Blobs whose columns mostly coincide are parts of one letter.
std::vector<Piece> make_pieces(const Ink &ink, std::vector<uint32_t> &blobs)
{
    const int letterHeight = median_height(ink, blobs);
    std::sort(blobs.begin(), blobs.end(),
              [&](uint32_t a, uint32_t b) { return ink.blobs[a].box.left < ink.blobs[b].box.left; });
    std::vector<Piece> pieces;
    for (uint32_t index : blobs) {
        const Blob &blob = ink.blobs[index];
        Piece *home = nullptr;
        for (size_t back = 1; back <= 3 && back <= pieces.size(); ++back) {
            Piece &piece = pieces[pieces.size() - back];
            const int shared = overlap(piece.box.left, piece.box.right, blob.box.left, blob.box.right);
            if (shared * 5 > 3 * std::min(piece.box.width(), blob.box.width()) &&
                !are_marks_apart(piece.box, blob.box, letterHeight)) {
                home = &piece;
                break;
            }
        }
        if (!home) {
            pieces.emplace_back();
            home = &pieces.back();
        }
        home->box.add(blob.box);
        home->area += blob.area;
        home->blobs.push_back(index);
    }
    return pieces;
}

// How the first `pieces` pieces and `letters` letters were covered at the least cost.
struct Step {
    float cost = std::numeric_limits<float>::max();
    uint8_t pieces = 0, letters = 0; // taken by the last step
};

constexpr float ASTRAY = 1.0f; // in heights of a capital: the rough boxes err by less
constexpr int MOST_PIECES = 4, MOST_LETTERS = 200;

// A double quotation mark is sometimes read as a single one: then it has the other's ink.
char32_t doubled(char32_t code)
{
    switch (code) {
    case U'\'': return U'"';
    case U'\u2018': return U'\u201C';
    case U'\u2019': return U'\u201D';
    case U',': return U'\u201E';
    default: return code;
    }
}

// Dots of slanted letters stand beside their stems. No comma begins a word, but a low quotation mark does.
bool has_two_parts(const Character &character)
{
    const char32_t code = character.code;
    return (code == U',' && character.startsWord) ||
           std::u32string_view(U"\"\u201C\u201D\u2018\u2019'ij!?:;").find(code) != std::u32string_view::npos;
}

// Stops, hyphens and quotation marks are low; letters and digits are not.
bool is_low(char32_t code)
{
    return std::u32string_view(U".,-_~'`\"\u2018\u2019\u201C\u201D\u2013\u2014\u2022\u2026").find(code) !=
           std::u32string_view::npos;
}
bool is_high(char32_t code)
{
    return (code >= U'0' && code <= U'9') || (code >= U'A' && code <= U'Z') || (code >= U'a' && code <= U'z');
}

bool stands_at_foot(char32_t code) { return code == U',' || code == U'.'; }
bool hangs_at_top(char32_t code)
{
    return std::u32string_view(U"'\"\u2018\u2019\u201C\u201D").find(code) != std::u32string_view::npos;
}

// What the shape of a character makes one expect of its ink.
struct Expected {
    float width, ofTwoParts;
    bool isLow, isHigh, hasTwoParts, standsAtFoot, hangsAtTop;
    bool standsInGap = false;
};

// Half the height of the letters around each piece, where lines slant, too.
std::vector<int> middles_of(const std::vector<Piece> &pieces, float unit)
{
    constexpr float LETTER = 0.6f; // heights of a capital
    std::vector<int> middles;
    int last = INT_MIN;
    for (const Piece &piece : pieces) {
        if (float(piece.box.height()) > LETTER * unit)
            last = (piece.box.top + piece.box.bottom) / 2;
        middles.push_back(last);
    }
    for (size_t i = middles.size(); i-- > 1;)
        if (middles[i - 1] == INT_MIN)
            middles[i - 1] = middles[i];
    return middles;
}

class Cover {
public:
    Cover(const std::vector<Piece> &pieces, const CharacterLine &line, const LetterWidths &widths)
        : pieces_(pieces), line_(line)
    {
        for (const Character &character : line) {
            const char32_t code = character.code;
            expected_.push_back({widths.of(code), widths.of(doubled(code)), is_low(code), is_high(code),
                                 has_two_parts(character), stands_at_foot(code), hangs_at_top(code)});
        }
        float ink = 0, usual = 0;
        for (const Piece &piece : pieces)
            if (piece.box.width() < 5 * piece.box.height()) // no rule to write on
                ink += float(piece.box.width());
        for (const Expected &expected : expected_)
            usual += expected.width;
        unit_ = std::max(3.0f, ink / usual);
        middles_ = middles_of(pieces, unit_);
        for (size_t j = 0; j < line.size(); ++j)
            expected_[j].standsInGap = stands_in_gap(j);
        // Most lines are covered at little cost, and nine in ten places are then never looked at.
        for (float most = 1 + 0.15f * float(line.size()); !cover(most);)
            most *= 2;
    }

    Step &at(size_t pieces, size_t letters) { return steps_[pieces * (line_.size() + 1) + letters]; }

private:
    // False when it costs more than that: no way is then the cheapest for sure.
    bool cover(float most)
    {
        steps_.assign((pieces_.size() + 1) * (line_.size() + 1), {});
        at(0, 0).cost = 0;
        for (size_t i = 0; i <= pieces_.size(); ++i)
            for (size_t j = 0; j <= line_.size(); ++j)
                if (at(i, j).cost <= most)
                    go_on(i, j);
        return steps_.back().cost <= most;
    }

    void offer(size_t i, size_t j, int pieces, int letters, float cost)
    {
        Step &next = at(i + pieces, j + letters);
        const float total = at(i, j).cost + cost;
        if (total < next.cost)
            next = {total, uint8_t(pieces), uint8_t(letters)};
    }

    // The ink from left to right as letters j to j + count - 1.
    float fit(int left, int right, size_t j, int count) const
    {
        float usual = 0;
        for (int k = 0; k < count; ++k)
            usual += expected_[j + k].width;
        return fit(left, right, j, count, usual);
    }

    float fit(int left, int right, size_t j, int count, float usual) const
    {
        const float width = float(right - left) / unit_;
        const int middle = (line_[j].rough.left + line_[j + count - 1].rough.right) / 2;
        const float away = std::abs(float((left + right) / 2 - middle)) / unit_;
        return std::min(1.2f, std::abs(width - usual) / (0.25f + 0.35f * usual)) + 0.25f * std::min(2.0f, away) +
               std::max(0.0f, away - ASTRAY - 0.5f * usual);
    }

    float stature(int height, const Expected &letter) const
    {
        const float share = float(height) / unit_;
        return (letter.isLow && share > 0.65f) || (letter.isHigh && share < 0.4f) ? 0.8f : 0.0f;
    }

    // Above a comma stands the first stroke of a closing quotation mark.
    float misplaced(size_t piece, const Expected &letter) const
    {
        const int middle = middles_[piece];
        const Box &box = pieces_[piece].box;
        const bool astray = (letter.standsAtFoot && box.bottom < middle) || (letter.hangsAtTop && box.top > middle);
        return astray && middle != INT_MIN ? 0.8f : 0.0f;
    }

    // A word starts behind a gap, and nothing else does.
    float gap(size_t i, size_t j) const
    {
        if (i == 0 || j == 0)
            return 0;
        const float width = float(pieces_[i].box.left - pieces_[i - 1].box.right) / unit_;
        return 0.8f * std::clamp(line_[j].startsWord ? (0.3f - width) / 0.3f : (width - 0.35f) / 0.3f, 0.0f, 1.0f);
    }

    // In wide gaps the networks see dots and lines where nothing is.
    bool stands_in_gap(size_t j) const
    {
        constexpr float NEAR = 0.2f;
        const Box &rough = line_[j].rough;
        return expected_[j].isLow && std::none_of(pieces_.begin(), pieces_.end(), [&](const Piece &piece) {
                   return float(overlap(piece.box.left, piece.box.right, rough.left, rough.right)) > -NEAR * unit_;
               });
    }

    void go_on(size_t i, size_t j)
    {
        if (i < pieces_.size()) // noise
            offer(i, j, 1, 0, std::min(2.0f, 0.3f + 5 * float(pieces_[i].area) / (unit_ * unit_)));
        if (j == line_.size())
            return;
        offer(i, j, 0, 1, expected_[j].standsInGap ? 0.3f : 1.5f); // a character without ink
        if (i == pieces_.size())
            return;
        const float start = gap(i, j);
        const int left = pieces_[i].box.left;
        int right = 0, height = 0;
        float surplus = 0;
        for (int count = 1; count <= MOST_PIECES && i + count <= pieces_.size(); ++count) {
            const Box &last = pieces_[i + count - 1].box;
            if (count > 1 && !(count == 2 && expected_[j].hasTwoParts))
                surplus += float(last.left - right) < 0.08f * unit_ ? 0.1f : 0.4f; // broken letters lie close
            surplus += misplaced(i + size_t(count) - 1, expected_[j]);
            right = std::max(right, last.right);
            height = std::max(height, last.height());
            const float usual = count == 2 ? expected_[j].ofTwoParts : expected_[j].width;
            offer(i, j, count, 1, start + fit(left, right, j, 1, usual) + stature(height, expected_[j]) + surplus);
        }
        // Underlined words hang together, spaces and all.
        const float width = float(pieces_[i].box.width()) / unit_;
        float usual = expected_[j].width, spaces = 0;
        for (int count = 2; count <= MOST_LETTERS && j + count <= line_.size() && usual < 1.5f * width; ++count) {
            usual += expected_[j + count - 1].width;
            spaces += line_[j + count - 1].startsWord;
            offer(i, j, 1, count,
                  start + fit(left, pieces_[i].box.right, j, count) + 0.5f * float(count - 1) + 0.5f * spaces);
        }
    }

    const std::vector<Piece> &pieces_;
    const CharacterLine &line_;
    std::vector<Expected> expected_; // of each character
    std::vector<Step> steps_;
    std::vector<int> middles_;
    float unit_; // a capital's height, more or less
};

// Columns at which to cut a piece between its letters: where their usual widths say, or beside it where the ink is
// thinner. The serifs at its end are thin, too, but no letter.
std::vector<int> find_cuts(const Box &box, const std::vector<int> &columns, std::span<const PlacedLetter> letters,
                           const LetterWidths &widths)
{
    float usual = 0;
    for (const PlacedLetter &letter : letters)
        usual += widths.of(letter.character.code);
    const int count = int(letters.size()), reach = std::max(2, box.height() / 4);
    std::vector<int> cuts{box.left};
    float before = 0;
    for (int i = 1; i < count; ++i) {
        before += widths.of(letters[i - 1].character.code);
        const int lowest = std::min(cuts.back() + 1, box.right), highest = std::max(lowest, box.right - (count - i));
        const int aim = std::clamp(box.left + int(float(box.width()) * before / usual), lowest, highest);
        const auto half = [&](int letter) { // of its usual width
            return int(0.5f * float(box.width()) * widths.of(letters[letter].character.code) / usual);
        };
        int best = aim;
        float least = std::numeric_limits<float>::max();
        for (int x = std::max(lowest, aim - std::min(reach, half(i - 1)));
             x <= std::min(highest, aim + std::min(reach, half(i))); ++x) {
            const float cost = float(columns[x - box.left]) + 0.4f * float(std::abs(x - aim));
            if (cost < least) {
                least = cost;
                best = x;
            }
        }
        cuts.push_back(best);
    }
    cuts.push_back(box.right);
    return cuts;
}

void cut_piece(const Ink &ink, const Piece &piece, std::span<PlacedLetter> letters, const LetterWidths &widths)
{
    std::vector<int> columns(piece.box.width() + 1);
    for (uint32_t blob : piece.blobs)
        for (const Run &run : ink.runs_of(ink.blobs[blob])) {
            ++columns[run.left - piece.box.left];
            --columns[run.right - piece.box.left];
        }
    std::partial_sum(columns.begin(), columns.end(), columns.begin());
    const std::vector<int> cuts = find_cuts(piece.box, columns, letters, widths);
    for (uint32_t blob : piece.blobs)
        for (const Run &run : ink.runs_of(ink.blobs[blob]))
            for (size_t i = 0; i < letters.size(); ++i) {
                const Run part{run.y, std::max(run.left, cuts[i]), std::min(run.right, cuts[i + 1])};
                if (part.left < part.right)
                    letters[i].take(part);
            }
}

} // namespace

std::vector<PlacedLetter> place_letters(const CharacterLine &line, const Ink &ink, std::vector<uint32_t> blobs,
                                        const LetterWidths &widths)
{
    std::vector<PlacedLetter> letters;
    for (const Character &character : line)
        letters.push_back({character, {}, {}});
    if (blobs.empty() || letters.empty())
        return {};
    const std::vector<Piece> pieces = make_pieces(ink, blobs);
    Cover cover(pieces, line, widths);
    for (size_t i = pieces.size(), j = line.size(); i + j > 0;) {
        const Step step = cover.at(i, j);
        i -= step.pieces;
        j -= step.letters;
        if (step.letters == 1)
            for (size_t p = i; p < i + step.pieces; ++p)
                for (uint32_t blob : pieces[p].blobs)
                    for (const Run &run : ink.runs_of(ink.blobs[blob]))
                        letters[j].take(run);
        else if (step.letters > 1)
            cut_piece(ink, pieces[i], {letters.data() + j, step.letters}, widths);
    }
    bool startsWord = true;
    for (PlacedLetter &letter : letters) {
        startsWord |= letter.character.startsWord;
        letter.character.startsWord = startsWord;
        startsWord &= letter.ink.empty();
    }
    std::erase_if(letters, [](const PlacedLetter &letter) { return letter.ink.empty(); });
    return letters;
}

float tall_height(const std::vector<PlacedLetter> &line)
{
    std::vector<int> heights;
    for (const PlacedLetter &letter : line)
        heights.push_back(letter.box.height());
    return heights.empty() ? 0 : float(value_at(heights, heights.size() * 7 / 8));
}

} // namespace reading
