// The models know no sign that is rare in their language, and take it for what they know. What they doubt is looked at alone.
//
// A sign may have several pieces of ink, one letter may have been read for two signs, and two for one: so a line is parted into its
// pieces, and those that may be one sign are seen together.
#include <algorithm>
#include <utility>

#include "chr.h"
#include "signs/sign_network.h"
#include "signs/signs.h"

namespace reading {
namespace {

// ---- Its pieces ----

// Ink that hangs together or stands above each other, of one letter or of none.
struct Piece {
    static constexpr size_t LOST = SIZE_MAX;

    size_t letter; // in the line
    bool isDoubtful;
    Box box{};
    std::vector<Run> ink{}; // of a sure letter none

    void take(std::span<const Run> runs)
    {
        for (const Run &run : runs) {
            ink.push_back(run);
            box.add({run.left, run.y, run.right, run.y + 1});
        }
    }
};

// The models see no space beside a sign that they don't know.
bool is_alone(const std::vector<PlacedLetter> &line, size_t i)
{
    constexpr float SPACE = 0.22f; // heights of the letter
    const float space = SPACE * float(line[i].box.height());
    return (i == 0 || float(gap(line[i - 1], line[i])) > space) &&
           (i + 1 == line.size() || float(gap(line[i], line[i + 1])) > space);
}

// Where most signs stand: a letter beside a number, as in "5 \u00B5g", and a figure alone, as the first in "\u00A7 14", or one that
// touches another, as the last in "2796" for 27%.
bool stands_at_number(const std::vector<PlacedLetter> &line, size_t i)
{
    const bool isBehind = i > 0 && is_figure(line[i - 1]), isBefore = i + 1 < line.size() && is_figure(line[i + 1]);
    if (!is_figure(line[i]))
        return isBehind || isBefore;
    return is_alone(line, i) || (isBehind && gap(line[i - 1], line[i]) <= 0) ||
           (isBefore && gap(line[i], line[i + 1]) <= 0);
}

// A small letter between two others: what stands there instead, as in "info@", is higher or lower.
bool is_plain_letter(const std::vector<PlacedLetter> &line, size_t i)
{
    constexpr float SURE = 95; // per cent
    constexpr std::u32string_view PLAIN = U"acemnorsuvwxz";
    const auto is_letter = [&](size_t at) { return ChrIsAlpha(U2I(char16_t(line[at].character.code))); };
    return is_any_of(line[i], PLAIN) && line[i].character.confidence > SURE && !line[i].character.startsWord && i > 0 &&
           i + 1 < line.size() && !line[i + 1].character.startsWord && is_letter(i - 1) && is_letter(i + 1) &&
           line[i].box.height() <= line[i - 1].box.height() + 1 && line[i].box.height() <= line[i + 1].box.height() + 1;
}

// As in "infoWortega.com".
bool is_capital_in_word(const std::vector<PlacedLetter> &line, size_t i)
{
    const auto code = [&](size_t at) { return U2I(char16_t(line[at].character.code)); };
    return i > 0 && !line[i].character.startsWord && ChrIsUpper(code(i)) && ChrIsLower(code(i - 1));
}

// A model is as sure of most letters as it can be; less so of those in words that no list has. It takes rare signs for others
// without any doubt.
bool is_doubtful(const std::vector<PlacedLetter> &line, size_t i)
{
    constexpr float SURE = 99.3f, SURE_OF_UNKNOWN = 98.7f; // per cent
    const Character &character = line[i].character;
    if (ChrIsAlNum(U2I(char16_t(character.code))))
        return !is_plain_letter(line, i) && (character.confidence < (character.known ? SURE : SURE_OF_UNKNOWN) ||
                                             stands_at_number(line, i) || is_capital_in_word(line, i));
    const bool isCommon = is_any_of(line[i], U":;/\u2026") || (is_any_of(line[i], U".,-") && !character.startsWord);
    const bool isHighDash = is_dash(line[i]) && 2 * line[i].box.height() > line[i].box.width(); // an equals sign
    return !isCommon || isHighDash || character.confidence < SURE_OF_UNKNOWN;
}

bool has_accent(const PlacedLetter &letter)
{
    const char32_t code = letter.character.code;
    return code > 0x7F && code != U'\u00AA' && code != U'\u00BA' && ChrIsAlpha(U2I(char16_t(code)));
}

// As the 2 in "12g" for "12 \u00B5g": it is in two.
bool has_neighbours_ink(const PlacedLetter &letter)
{
    if (has_accent(letter) || !ChrIsAlNum(U2I(char16_t(letter.character.code))))
        return false;
    std::vector<bool> columns(size_t(letter.box.width()));
    for (const Run &run : letter.ink)
        std::fill(columns.begin() + (run.left - letter.box.left), columns.begin() + (run.right - letter.box.left),
                  true);
    return std::ranges::find(columns, false) != columns.end();
}

// What it has of a blob, which others may touch.
Piece stroke_of(const PlacedLetter &letter, size_t place, std::span<const Run> blob)
{
    Piece stroke{place, true};
    for (const Run &run : letter.ink)
        if (const auto next = std::ranges::upper_bound(blob, run, comes_before);
            next != blob.begin() && std::prev(next)->y == run.y && std::prev(next)->right > run.left)
            stroke.take({&run, 1});
    return stroke;
}

// Its strokes, but for those above each other. The mark of a \u010F stands beside its letter and belongs to it; the colon in "C:\\" stands
// below the end of what follows.
void part(const PlacedLetter &letter, size_t place, const Ink &ink, const std::vector<uint32_t> &blobs,
          std::vector<Piece> &pieces)
{
    std::vector<Piece> strokes;
    for (const uint32_t blob : blobs)
        if (!common(ink.blobs[blob].box, letter.box).empty())
            if (Piece stroke = stroke_of(letter, place, ink.runs_of(ink.blobs[blob])); !stroke.ink.empty())
                strokes.push_back(std::move(stroke));
    std::ranges::sort(strokes, std::greater(), [](const Piece &stroke) { return stroke.box.width(); });
    const bool isOne = has_accent(letter);
    const long first = long(pieces.size());
    for (Piece &stroke : strokes) {
        const Box &box = stroke.box;
        const auto home = std::find_if(pieces.begin() + first, pieces.end(), [&](const Piece &piece) {
            const bool isAbove = overlap(piece.box.top, piece.box.bottom, box.top, box.bottom) <= 0;
            return isOne ||
                   overlap(piece.box.left, piece.box.right, box.left, box.right) > (isAbove ? 0 : box.width() / 2);
        });
        if (home == pieces.end())
            pieces.push_back(std::move(stroke));
        else
            home->take(stroke.ink);
    }
}

bool has(const PlacedLetter &letter, const Blob &blob, std::span<const Run> runs)
{
    const Run &middle = runs[runs.size() / 2];
    return !common(letter.box, blob.box).empty() && std::ranges::any_of(letter.ink, [&](const Run &run) {
        return run.y == middle.y && run.left < middle.right && middle.left < run.right;
    });
}

// What no letter has may belong to one, as the bar of a ± does that was read as a plus.
void add_lost(const std::vector<PlacedLetter> &line, const Blob &blob, std::span<const Run> runs,
              std::vector<Piece> &pieces)
{
    const auto stands_there = [&](const Piece &piece) {
        return 2 * overlap(piece.box.left, piece.box.right, blob.box.left, blob.box.right) >
               std::min(piece.box.width(), blob.box.width());
    };
    auto home = std::ranges::find_if(pieces, stands_there);
    if (home == pieces.end()) {
        home = pieces.insert(home, {Piece::LOST, true});
    } else if (!home->isDoubtful) {
        home->isDoubtful = true;
        home->take(line[home->letter].ink);
    }
    home->take(runs);
}

std::vector<Piece> pieces_of(const std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs)
{
    std::vector<Piece> pieces;
    for (size_t i = 0; i < line.size(); ++i)
        if (is_doubtful(line, i) || has_neighbours_ink(line[i]))
            part(line[i], i, ink, blobs, pieces);
        else
            pieces.push_back({i, false, line[i].box});
    for (const uint32_t index : blobs) {
        const Blob &blob = ink.blobs[index];
        const std::span<const Run> runs = ink.runs_of(blob);
        if (std::ranges::none_of(line, [&](const PlacedLetter &letter) { return has(letter, blob, runs); }))
            add_lost(line, blob, runs, pieces);
    }
    std::ranges::sort(pieces, {}, [](const Piece &piece) { return piece.box.left; });
    return pieces;
}

// ---- The signs ----

bool is_point(char32_t code)
{
    constexpr std::u32string_view POINTS = U".,:-'\u2018\u2019";
    return POINTS.find(code) != POINTS.npos;
}

bool is_ring(char32_t code) { return code == U'\u00B0' || code == U'\u00BA'; }

bool is_sign(char32_t code) { return !is_point(code) && EVERYDAY_SIGNS.find(code) != EVERYDAY_SIGNS.npos; }

struct FoundSign {
    std::span<const Piece> pieces;
    char32_t code;
    bool isMissing; // the model does not know it, or took it for another
};

class SignFinder {
public:
    SignFinder(const std::vector<PlacedLetter> &line, const Bitmap &page, const Shades &shades, const IsSign &knows,
               const IsSign &takes)
        : line_(line), page_(page), shades_(shades), knows_(knows), takes_(takes), measures_(letters_of(line))
    {
    }

    float capital() const { return measures_.capital(); }

    std::vector<FoundSign> find(std::span<const Piece> pieces) const
    {
        std::vector<FoundSign> found;
        bool isBesideMistake = false; // a sign read as a letter: its neighbour may be one as well
        for (size_t first = 0; first < pieces.size(); ++first) {
            const size_t most = std::max(most_of_one_sign(pieces.subspan(first)), size_t(isBesideMistake));
            isBesideMistake = false;
            for (size_t count = most; count > 0; --count) {
                const std::span<const Piece> sign = pieces.subspan(first, count);
                auto [code, isSure] = sign_in(sign);
                if (is_ring(code))
                    code = ring_behind(pieces.first(first), sign);
                if (code == 0 || !takes_(code))
                    continue;
                const bool isMissing = !knows_(code) || was_other_sign(sign, code) || (isSure && !was_read(sign, code));
                isBesideMistake = !isMissing && is_overlooked(sign);
                if ((isMissing || isBesideMistake) &&
                    (READ_ELSEWHERE.find(code) == READ_ELSEWHERE.npos || is_exponent(sign, code)))
                    found.push_back({sign, code, isMissing});
                first += count - 1;
                break;
            }
        }
        return without_lone(found);
    }

private:
    static std::vector<LetterInLine> letters_of(const std::vector<PlacedLetter> &line)
    {
        std::vector<LetterInLine> letters;
        for (const PlacedLetter &letter : line)
            letters.push_back({letter.character.code, letter.box});
        return letters;
    }

    // As the colon in "C:\\temp", when the model does not know what follows.
    bool is_overlooked(std::span<const Piece> pieces) const
    {
        constexpr float SPECK = 0.12f, POINT = 0.4f; // heights of a capital
        const float height = float(pieces[0].box.height()) / capital();
        return pieces.size() == 1 &&
               (!are_whole_letter(pieces) ? height > SPECK
                                          : height > POINT && ChrIsAlNum(U2I(char16_t(code_of(pieces)))));
    }

    // "m\u00BA" for m\u00B3: where a figure was read, the text tells more.
    bool is_exponent(std::span<const Piece> pieces, char32_t code) const
    {
        const size_t letter = pieces.front().letter;
        return (code == U'\u00B2' || code == U'\u00B3') && letter != Piece::LOST && letter > 0 &&
               !is_figure(line_[letter]) && is_any_of(line_[letter - 1], U"m");
    }

    // Signs that the model knows are overlooked only beside one that it doesn't.
    static std::vector<FoundSign> without_lone(const std::vector<FoundSign> &found)
    {
        std::vector<FoundSign> all;
        for (size_t i = 0; i < found.size(); ++i) {
            const auto is_beside = [&](const FoundSign &left, const FoundSign &right) {
                return left.pieces.data() + left.pieces.size() == right.pieces.data();
            };
            if (found[i].isMissing || (i > 0 && found[i - 1].isMissing && is_beside(found[i - 1], found[i])) ||
                (i + 1 < found.size() && found[i + 1].isMissing && is_beside(found[i], found[i + 1])))
                all.push_back(found[i]);
        }
        return all;
    }

    // Pieces of one sign touch, or are small and close to each other, and some of them were read with doubt.
    size_t most_of_one_sign(std::span<const Piece> pieces) const
    {
        constexpr size_t MOST = 5;
        constexpr float SMALL = 0.75f, WIDEST = 2.2f;     // heights of a capital
        constexpr float CLOSE = 0.4f, BESIDE_ALL = 0.15f; // small ones; also to a large one
        const auto is_small = [&](const Piece &piece) { return float(piece.box.height()) < SMALL * capital(); };
        const auto belong_together = [&](const Piece &last, const Piece &next) {
            const int small = is_small(last) + is_small(next);
            const float white = float(next.box.left - last.box.right) / capital();
            return ((may_be_part(last) && may_be_part(next)) || white <= 0) && white <= (small == 2   ? CLOSE
                                                                                         : small == 1 ? BESIDE_ALL
                                                                                                      : 0);
        };
        size_t count = 1, most = pieces[0].isDoubtful;
        for (; count < std::min(pieces.size(), MOST) && belong_together(pieces[count - 1], pieces[count]) &&
               float(pieces[count].box.right - pieces[0].box.left) < WIDEST * capital();
             ++count)
            if (most > 0 || pieces[count].isDoubtful)
                most = count + 1;
        return most;
    }

    // Of a sign. No sure letter is, unless it is too wide or too small or belongs to the unit behind a number, nor the hyphen of
    // "15%-os" or the stop of "20%.".
    bool may_be_part(const Piece &piece) const
    {
        constexpr float MISREAD = 95, LEAST = 0.64f, POINT = 0.3f; // per cent; heights of a capital
        if (piece.letter == Piece::LOST || line_[piece.letter].character.confidence < MISREAD)
            return true;
        const PlacedLetter &letter = line_[piece.letter];
        const auto is_behind = [&](size_t count, const auto &is) {
            return piece.letter >= count && is(line_[piece.letter - count]);
        };
        const auto is_number = [](const PlacedLetter &other) { return is_figure(other); };
        if (ChrIsAlpha(U2I(char16_t(letter.character.code))))
            return float(piece.box.width()) > capital() || float(piece.box.height()) < LEAST * capital() ||
                   is_behind(1, is_number) || is_behind(2, is_number);
        return letter.character.startsWord || !is_any_of(letter, U"-.,") ||
               float(piece.box.height()) > POINT * capital() ||
               is_behind(1, [](const PlacedLetter &other) { return is_any_of(other, U","); });
    }

    struct SeenSign {
        char32_t code = 0;   // there is none
        bool isSure = false; // also where the model knows it, and read something else or nothing
    };

    SeenSign sign_in(std::span<const Piece> pieces) const
    {
        constexpr float SURE = 1000;                               // times likelier than none
        constexpr float ABOVE = 1.5f, BELOW = 0.5f, RAISED = 0.2f; // heights of a capital: the line, and no letter
        constexpr float LEAST = 0.5f;                              // scribbles look like several
        Box box;
        for (const Piece &piece : pieces)
            box.add(piece.box);
        const float baseline = measures_.baseline_at(box);
        if (float(box.top) < baseline - ABOVE * capital() || float(box.bottom) > baseline + BELOW * capital())
            return {};
        std::vector<float> seen = see_sign(page_, shades_, box, measures_);
        float &degree = seen[EVERYDAY_SIGNS.find(U'\u00B0')], &ordinal = seen[EVERYDAY_SIGNS.find(U'\u00BA')];
        degree += std::exchange(ordinal, 0.0f); // ring_behind() tells them apart
        const size_t best = size_t(std::ranges::max_element(seen) - seen.begin());
        if (best == EVERYDAY_SIGNS.size() || seen[best] < LEAST || !may_stand(EVERYDAY_SIGNS[best], pieces, box))
            return {};
        const char32_t sign = EVERYDAY_SIGNS[best], read = code_of(pieces);
        const bool isRaised = !is_point(sign) && float(box.bottom) < baseline - RAISED * capital();
        if (isRaised && (sign == U'_' || sign == U'\u201E'))
            return {};
        if (seen[best] <
            (isRaised ? std::min(times_likelier(pieces, sign), THAN_DOUBTFUL) : times_likelier(pieces, sign)) *
                seen.back())
            return {};
        if (const size_t other = EVERYDAY_SIGNS.find(read);
            other < EVERYDAY_SIGNS.size() && other != best && seen[best] < LIKELIER_THAN_SIGN * seen[other])
            return {};
        return {sign, !is_point(sign) && seen[best] > SURE * seen.back()};
    }

    static constexpr float LIKELIER_THAN_SIGN = 12, THAN_DOUBTFUL = 20;

    // Than none, before it is believed.
    float times_likelier(std::span<const Piece> pieces, char32_t sign) const
    {
        constexpr float THAN_LETTER = 40, THAN_UNIT = 2.5f, THAN_SIGN = 8, THAN_DIRT = 600, THAN_SURE = 5000;
        constexpr std::u32string_view UNITS = U"%\u2030\u00B0\u00B5\u03A9";
        const size_t letter = pieces.front().letter;
        const char32_t read = code_of(pieces);
        // Tills cross their zeros, pale ones are open, and two specks look like a low quotation mark.
        const bool isZero = read == U'0' && (sign == U'\u00D8' || sign == U'\u03A9') && !is_alone(line_, letter);
        const bool areLost = std::ranges::all_of(pieces, [](const Piece &p) { return p.letter == Piece::LOST; });
        if (isZero || (areLost && sign == U'\u201E'))
            return THAN_DIRT;
        if (areLost && is_large(pieces))
            return THAN_SIGN; // else nothing would stand there
        const bool isRead = read != 0 && !is_point(read), isLetter = ChrIsAlpha(U2I(char16_t(read)));
        if (isRead && letter > 0 && !is_figure(line_[letter]) && is_figure(line_[letter - 1]) &&
            UNITS.find(sign) != UNITS.npos)
            return THAN_UNIT;
        if (isRead && are_whole_letter(pieces) &&
            ((!isLetter && !is_figure(line_[letter])) || (sign == U'\u00D7' && is_between_figures(letter))))
            return THAN_SIGN;
        if (isRead && is_in_known_word(letter))
            return THAN_SURE;
        const bool wasLetter = !are_touching_figures(pieces) &&
                               (letter != pieces.back().letter ||
                                std::ranges::any_of(pieces, [&](const Piece &piece) { return is_sure_letter(piece); }));
        return wasLetter ? THAN_LETTER : THAN_DOUBTFUL;
    }

    bool is_between_figures(size_t letter) const
    {
        return letter > 0 && letter + 1 < line_.size() && is_figure(line_[letter - 1]) && is_figure(line_[letter + 1]);
    }

    // Neither specks nor a piece of a frame.
    bool is_large(std::span<const Piece> pieces) const
    {
        constexpr float HIGH = 0.6f, WIDE = 0.4f; // heights of a capital
        Box box;
        for (const Piece &piece : pieces)
            box.add(piece.box);
        return float(box.height()) > HIGH * capital() && float(box.width()) > WIDE * capital();
    }

    // "past" ends with what looks like a dagger; units are shorter.
    bool is_in_known_word(size_t letter) const
    {
        constexpr size_t SHORTEST = 3;
        size_t first = letter, end = letter + 1;
        while (first > 0 && !line_[first].character.startsWord)
            --first;
        while (end < line_.size() && !line_[end].character.startsWord)
            ++end;
        return end - first >= SHORTEST &&
               std::all_of(line_.begin() + long(first), line_.begin() + long(end), [](const PlacedLetter &l) {
                   return l.character.known && ChrIsAlpha(U2I(char16_t(l.character.code)));
               });
    }

    // Most signs stand at the edge of a word, or alone, a low quotation mark before one, and an underscore within: others are the rest of a
    // line below the text. A fraction belongs to a number, or to what it is of: in "Tax %" an underline touches the ring.
    bool may_stand(char32_t sign, std::span<const Piece> pieces, const Box &box) const
    {
        constexpr std::u32string_view WITHIN_WORDS = U"@&_\\~'\u2018\u2019.,:-", FRACTIONS = U"\u00BC\u00BD\u00BE";
        const auto is_letter = [](const PlacedLetter &l) {
            return l.character.code == U'_' || ChrIsAlpha(U2I(char16_t(l.character.code)));
        };
        const auto next = std::ranges::find_if(line_, [&](const PlacedLetter &l) { return l.box.right > box.right; });
        const auto last = std::find_if(std::make_reverse_iterator(next), line_.rend(),
                                       [&](const PlacedLetter &l) { return l.box.left < box.left; });
        if (sign == U'\u201E') // no two of the points in "and...yes"
            return next != line_.end() && is_letter(*next) &&
                   (last == line_.rend() || !is_beside(last->box, box) ||
                    !(is_letter(*last) || is_any_of(*last, U".,")));
        if (sign == U'_')
            return next != line_.end() && last != line_.rend() && is_letter(*next) && is_beside(last->box, box) &&
                   is_beside(box, next->box);
        if (FRACTIONS.find(sign) != FRACTIONS.npos)
            return (last != line_.rend() && (is_figure(*last) || (is_letter(*last) && is_beside(last->box, box)))) ||
                   (next != line_.end() &&
                    (ChrIsLower(U2I(char16_t(next->character.code))) || is_any_of(*next, U"1I|")));
        if (is_point(sign) && knows_(U'\u010F') && is_mark_of_letter(box))
            return false;
        constexpr char32_t GREEK = 0x370; // and what follows: such letters the network has never seen
        if (const char32_t read = code_of(pieces); read >= GREEK && ChrIsAlpha(U2I(char16_t(read))))
            return false;
        const size_t first = pieces.front().letter, end = pieces.back().letter;
        const bool isWithin = first != Piece::LOST && end != Piece::LOST && first > 0 && end + 1 < line_.size() &&
                              !line_[first].character.startsWord && !line_[end + 1].character.startsWord;
        return !isWithin || !is_letter(line_[first - 1]) || !is_letter(line_[end + 1]) ||
               WITHIN_WORDS.find(sign) != WITHIN_WORDS.npos;
    }

    bool is_beside(const Box &left, const Box &right) const
    {
        constexpr float CLOSE = 0.25f; // heights of a capital
        return float(right.left - left.right) < CLOSE * capital();
    }

    // What looks like an apostrophe behind the stem of a \u010F.
    bool is_mark_of_letter(const Box &box) const
    {
        const auto next = std::ranges::find_if(line_, [&](const PlacedLetter &l) { return l.box.left >= box.left; });
        return next != line_.begin() && is_any_of(*(next - 1), U"dtlL\u010F\u0165\u013E\u013D");
    }

    // Many typefaces draw "45\u00B0" and "n.\u00BA" alike.
    char32_t ring_behind(std::span<const Piece> before, std::span<const Piece> ring) const
    {
        constexpr float POINT = 0.3f; // heights of a capital
        if (!before.empty() && float(before.back().box.height()) < POINT * capital() &&
            before.back().box.top > ring.back().box.bottom)
            return U'\u00BA';
        const int left = ring.front().box.left;
        const auto next = std::ranges::find_if(line_, [&](const PlacedLetter &l) { return l.box.right > left; });
        if (next != line_.begin() && is_figure(*(next - 1)))
            return U'\u00B0';
        return code_of(ring) == U'\u00B0' && are_whole_letter(ring) ? U'\u00B0' : U'\u00BA';
    }

    bool was_read(std::span<const Piece> pieces, char32_t code) const
    {
        return std::ranges::any_of(pieces, [&](const Piece &piece) {
            return piece.letter != Piece::LOST && line_[piece.letter].character.code == code;
        });
    }

    static bool is_any_stroke(char32_t code) { return code == U'1' || code == U'I' || code == U'l' || code == U'i'; }

    // A model that lacks some signs takes them for those it knows, and mistakes these as well.
    bool was_other_sign(std::span<const Piece> pieces, char32_t code) const
    {
        const char32_t read = code_of(pieces);
        if (code == U'.' && (read == U'\u00AA' || is_ring(read)) && !are_whole_letter(pieces))
            return true; // "n\u00BA" for n.\u00BA

        const auto is_other = [&](const Piece &piece) {
            return piece.letter != Piece::LOST && line_[piece.letter].character.code != code &&
                   is_sign(line_[piece.letter].character.code);
        };
        if (!is_point(code) && pieces.front().letter != pieces.back().letter && std::ranges::any_of(pieces, is_other))
            return true; // "\u00A3\u20AC" for one of them

        // "5 | 6", and "km/h" in Hungarian.
        const bool isStroke = (code == U'|' || code == U'/') && is_any_stroke(read);
        return read != code && !is_point(code) && (is_sign(read) || isStroke) && are_whole_letter(pieces);
    }

    bool are_whole_letter(std::span<const Piece> pieces) const
    {
        return pieces.front().letter != Piece::LOST &&
               pieces.back().box.right - pieces.front().box.left >= line_[pieces.front().letter].box.width();
    }

    // What was read there; 0 for nothing or several.
    char32_t code_of(std::span<const Piece> pieces) const
    {
        const size_t letter = pieces.front().letter;
        return letter == Piece::LOST || pieces.back().letter != letter ? 0 : line_[letter].character.code;
    }

    // As "96" for a per cent sign: true ones stand apart.
    bool are_touching_figures(std::span<const Piece> pieces) const
    {
        return pieces.front().letter != pieces.back().letter && std::ranges::all_of(pieces, [&](const Piece &piece) {
                   return piece.letter != Piece::LOST && is_figure(line_[piece.letter]);
               });
    }

    // Lost ink may be a speck. No figure and no capital is as high as the \\ that was taken for an A.
    bool is_sure_letter(const Piece &piece) const
    {
        constexpr float SURE = 95, HIGHEST = 1.15f; // per cent; heights of a capital
        if (piece.letter == Piece::LOST)
            return true;
        const Character &read = line_[piece.letter].character;
        const bool isCapital = is_figure(line_[piece.letter]) || (read.code >= U'A' && read.code <= U'Z');
        return read.confidence > SURE && ChrIsAlNum(U2I(char16_t(read.code))) &&
               !(isCapital && float(piece.box.height()) > HIGHEST * capital());
    }

    const std::vector<PlacedLetter> &line_;
    const Bitmap &page_;
    const Shades &shades_;
    const IsSign &knows_, &takes_;
    const LineMeasures measures_;
};

PlacedLetter letter_of(const FoundSign &found, const std::vector<PlacedLetter> &line)
{
    constexpr float SURE = 99.6f; // per cent
    PlacedLetter sign{};
    for (const Piece &piece : found.pieces)
        for (const Run &run : piece.ink.empty() ? line[piece.letter].ink : piece.ink)
            sign.take(run);
    sign.character = {found.code, sign.box, SURE, false};
    const size_t letter = found.pieces.front().letter;
    sign.character.startsWord =
        letter != Piece::LOST && line[letter].character.startsWord && line[letter].box.left == sign.box.left;
    return sign;
}

void take_from(std::vector<PlacedLetter> &line, const PlacedLetter &sign)
{
    constexpr float OF_REST = 50; // per cent: it was read for something else
    for (size_t i = line.size(); i-- > 0;) {
        if (common(line[i].box, sign.box).empty())
            continue;
        PlacedLetter rest{line[i].character, {}, {}};
        for (const Run &run : line[i].ink)
            if (common(sign.box, {run.left, run.y, run.right, run.y + 1}).empty())
                rest.take(run);
        if (!rest.ink.empty()) {
            rest.character.confidence = std::min(rest.character.confidence, OF_REST);
            line[i] = std::move(rest);
            continue;
        }
        if (i + 1 < line.size())
            line[i + 1].character.startsWord |= line[i].character.startsWord;
        line.erase(line.begin() + long(i));
    }
}

// ---- The letters beside them ----

using Letters = std::span<const PlacedLetter>;

float least_confidence(Letters word)
{
    return std::ranges::min(word, {}, [](const PlacedLetter &l) { return l.character.confidence; })
        .character.confidence;
}

int64_t ink_of(Letters word)
{
    int64_t ink = 0;
    for (const PlacedLetter &letter : word)
        for (const Run &run : letter.ink)
            ink += run.right - run.left;
    return ink;
}

// As "20 \u20AC" for "20 \u00B0C": what stands beside a number without its sign.
bool takes_letters_for_signs(Letters word, Letters old)
{
    const auto is_letter = [](const PlacedLetter &l) { return ChrIsAlNum(U2I(char16_t(l.character.code))); };
    return std::ranges::any_of(word, [&](const PlacedLetter &sign) {
        return is_sign(sign.character.code) && std::ranges::any_of(old, [&](const PlacedLetter &letter) {
                   return is_letter(letter) && common(letter.box, sign.box) == letter.box;
               });
    });
}

// Also when no ink got lost this time. `isAstray`: letters of the old one may have the ink of their neighbours.
bool is_better(Letters word, Letters old, bool isAstray)
{
    constexpr float SURER = 0.5f, AS_SURE = -0.3f; // per cent
    return old.empty() || 10 * ink_of(word) > 11 * ink_of(old) ||
           (!word.empty() && least_confidence(word) > least_confidence(old) + (isAstray ? AS_SURE : SURER));
}

// Nothing stands there now, or their ink went to a neighbour, as that of the stop in "10 \u00B5F.", or a part of it to a stop.
bool loses_letters(Letters word, Letters old)
{
    const auto is_lost = [&](const PlacedLetter &letter) {
        return std::ranges::none_of(word, [&](const PlacedLetter &l) { return !common(l.box, letter.box).empty(); });
    };
    const auto is_part = [&](const PlacedLetter &stop) {
        return is_any_of(stop, U".,") && std::ranges::any_of(old, [&](const PlacedLetter &l) {
                   return l.box != stop.box && common(l.box, stop.box) == stop.box;
               });
    };
    return (std::ranges::any_of(word, has_neighbours_ink) && std::ranges::none_of(old, has_neighbours_ink)) ||
           std::ranges::any_of(old, is_lost) || std::ranges::any_of(word, is_part);
}

// Without the sign, a model may see no space where it saw one.
void keep_spaces(Letters old, std::span<PlacedLetter> word)
{
    for (PlacedLetter &letter : word)
        letter.character.startsWord |= std::ranges::any_of(old, [&](const PlacedLetter &other) {
            return other.character.startsWord && std::abs(other.box.left - letter.box.left) <= 1;
        });
}

// Of each word, or what only one of the two parted, the better reading.
std::vector<PlacedLetter> better_words(Letters line, Letters old, const std::function<bool(Letters)> &mayBeBetter,
                                       bool isAstray)
{
    std::vector<PlacedLetter> best;
    while (!line.empty() || !old.empty()) {
        size_t count = 0, oldCount = 0;
        const auto right = [&] {
            return std::max(count ? line[count - 1].box.right : 0, oldCount ? old[oldCount - 1].box.right : 0);
        };
        const auto goes_on = [&](Letters letters, size_t at) {
            return at < letters.size() && (!letters[at].character.startsWord || letters[at].box.left < right());
        };
        const bool isFirst = !line.empty() && (old.empty() || line[0].box.left <= old[0].box.left);
        (isFirst ? count : oldCount) = 1;
        while (goes_on(line, count) || goes_on(old, oldCount))
            ++(goes_on(line, count) ? count : oldCount);
        const Letters word = line.first(count), oldWord = old.first(oldCount);
        const bool isBetter = (mayBeBetter(word) || mayBeBetter(oldWord)) && is_better(word, oldWord, isAstray) &&
                              !takes_letters_for_signs(word, oldWord) && !loses_letters(word, oldWord);
        const Letters better = isBetter ? word : oldWord;
        best.insert(best.end(), better.begin(), better.end());
        if (isBetter)
            keep_spaces(oldWord, std::span(best).last(word.size()));
        line = line.subspan(count);
        old = old.subspan(oldCount);
    }
    return best;
}

// Where a model does not know a sign, it also errs in the letters beside it, and sees them better alone.
void read_without(const std::vector<PlacedLetter> &signs, const Ink &ink, std::vector<uint32_t> blobs,
                  const ReadRest &read, float capital, bool isAstray, std::vector<PlacedLetter> &line)
{
    constexpr float BESIDE = 0.6f; // heights of a capital
    int64_t gone = 0;              // ink
    std::erase_if(blobs, [&](uint32_t index) {
        const Blob &blob = ink.blobs[index];
        const bool isSign =
            std::ranges::any_of(signs, [&](const PlacedLetter &sign) { return has(sign, blob, ink.runs_of(blob)); });
        gone += isSign ? blob.area : 0;
        return isSign;
    });
    const bool touchOthers = gone != ink_of(signs);
    if (!read || blobs.empty() || touchOthers)
        return;
    line = better_words(
        read(blobs), line,
        [&](Letters word) {
            return !word.empty() && std::ranges::any_of(signs, [&](const PlacedLetter &sign) {
                const int white = -overlap(word.front().box.left, word.back().box.right, sign.box.left, sign.box.right);
                return float(white) < BESIDE * capital;
            });
        },
        isAstray);
}

// `words`: where the model saw one begin.
void put(PlacedLetter sign, float capital, std::span<const int> words, std::vector<PlacedLetter> &line)
{
    constexpr float SPACE = 0.25f, SPACE_OF_RING = 0.32f, SEEN_SPACE = 0.16f; // heights of a capital
    const float space = (is_ring(sign.character.code) ? SPACE_OF_RING : SPACE) * capital;
    const auto next =
        std::ranges::find_if(line, [&](const PlacedLetter &letter) { return letter.box.left >= sign.box.left; });
    sign.character.startsWord = next == line.begin() || float(gap(*(next - 1), sign)) > space ||
                                (sign.character.startsWord && !is_figure(*(next - 1))); // "1\u00BC"
    if (next != line.end()) {
        const bool wasSeen = std::ranges::find(words, next->box.left) != words.end();
        next->character.startsWord =
            sign.character.code != U'\u201E' && float(gap(sign, *next)) > (wasSeen ? SEEN_SPACE * capital : space);
    }
    line.insert(next, std::move(sign));
}

} // namespace

void read_unknown_signs(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs,
                        const Bitmap &page, const Shades &shades, const IsSign &knows, const IsSign &takes,
                        const ReadRest &read)
{
    const SignFinder finder(line, page, shades, knows, takes);
    const float capital = finder.capital();
    if (capital == 0)
        return;
    const std::vector<Piece> pieces = pieces_of(line, ink, blobs);
    std::vector<PlacedLetter> signs, overlooked;
    bool areAstray = false; // letters that were not read for a sign alone
    for (const FoundSign &found : finder.find(pieces)) {
        if (!found.isMissing) {
            overlooked.push_back(letter_of(found, line));
            continue;
        }
        signs.push_back(letter_of(found, line));
        const size_t letter = found.pieces.front().letter;
        areAstray |= letter == Piece::LOST || common(line[letter].box, signs.back().box) != line[letter].box;
    }
    if (signs.empty())
        return;
    std::vector<int> words;
    for (const PlacedLetter &letter : line)
        if (letter.character.startsWord)
            words.push_back(letter.box.left);
    for (const PlacedLetter &sign : signs)
        take_from(line, sign);
    read_without(signs, ink, blobs, read, capital, areAstray, line);
    for (PlacedLetter &sign : overlooked) {
        const auto is_read = [&](const PlacedLetter &letter) {
            return letter.character.code == sign.character.code && !common(letter.box, sign.box).empty();
        };
        if (std::ranges::none_of(line, is_read)) {
            take_from(line, sign);
            put(std::move(sign), capital, words, line);
        }
    }
    for (PlacedLetter &sign : signs)
        put(std::move(sign), capital, words, line);
}

} // namespace reading
