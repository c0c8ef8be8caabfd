// The models know no sign that is rare in their language, and take it for what they know. What they doubt is looked at alone.
//
// A sign may have several pieces of ink, one letter may have been read for two signs, and two for one: so a line is parted into its
// pieces, and those that may be one sign are seen together.
#include <algorithm>
#include <climits>

#include "chr.h"
#include "medians.h"
#include "signs/sign_network.h"
#include "signs/signs.h"

namespace reading {
namespace {

// ---- The line around a sign ----

// How high its capitals are, and where it runs, as its letters tell.
class LineOfLetters {
public:
    explicit LineOfLetters(const std::vector<PlacedLetter> &line)
    {
        constexpr std::u32string_view TALL = U"bdfhklABCDEFGHIKLMNOPRSTUVWXYZ0123456789", SMALL = U"acemnorsuvwxz";
        constexpr float OF_CAPITAL = 0.7f; // a small letter
        std::vector<float> tall, small;    // heights of a capital
        for (const PlacedLetter &letter : line)
            if (const bool isTall = is_any_of(letter, TALL); isTall || is_any_of(letter, SMALL)) {
                standing_.push_back(&letter.box);
                (isTall ? tall : small).push_back(float(letter.box.height()) / (isTall ? 1 : OF_CAPITAL));
            }
        capital_ = median(tall.size() > 1 || small.empty() ? tall : small);
    }

    float capital() const { return capital_; } // 0: nothing tells

    // From the letters beside it, as a line may slant.
    float baseline_at(const Box &ink) const
    {
        constexpr size_t BESIDE = 5;
        std::vector<std::pair<int, int>> feet; // the white between, and the foot
        for (const Box *box : standing_)
            if (common(*box, ink).empty())
                feet.emplace_back(-overlap(box->left, box->right, ink.left, ink.right), box->bottom);
        std::ranges::sort(feet);
        std::vector<int> near;
        for (const auto &[white, foot] : std::span(feet).first(std::min(feet.size(), BESIDE)))
            near.push_back(foot);
        return float(near.empty() ? ink.bottom : median(near));
    }

private:
    std::vector<const Box *> standing_;
    float capital_;
};

// ---- Its pieces ----

// Ink between two white columns, of one letter or of none.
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

// A model is as sure of most letters as it can be; less so of those in words that no list has. Signs are taken for others with
// less doubt, and a × between two numbers for a letter.
bool is_doubtful(const std::vector<PlacedLetter> &line, size_t i)
{
    constexpr float SURE = 99.3f, SURE_OF_UNKNOWN = 98.7f, SURE_OF_SIGN = 99.5f; // per cent
    const Character &character = line[i].character;
    if (!ChrIsAlNum(U2I(char16_t(character.code))) && !is_any_of(line[i], U".,:;\u2026"))
        return character.confidence < SURE_OF_SIGN;
    const bool isBetweenFigures = i > 0 && i + 1 < line.size() && is_figure(line[i - 1]) && is_figure(line[i + 1]);
    return character.confidence < (character.known ? SURE : SURE_OF_UNKNOWN) ||
           (isBetweenFigures && is_small(character.code));
}

void part(const PlacedLetter &letter, size_t place, std::vector<Piece> &pieces)
{
    std::vector<Run> runs = letter.ink;
    std::ranges::sort(runs, {}, &Run::left);
    int right = INT_MIN;
    for (const Run &run : runs) {
        if (run.left > right)
            pieces.push_back({place, true});
        pieces.back().take({&run, 1});
        right = std::max(right, run.right);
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
        if (is_doubtful(line, i))
            part(line[i], i, pieces);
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

struct FoundSign {
    std::span<const Piece> pieces;
    char32_t code;
};

// All others stand at the edge of one, or alone.
constexpr std::u32string_view WITHIN_WORDS = U"@&_\\~'\u2018\u2019.,:-";

class SignFinder {
public:
    SignFinder(const std::vector<PlacedLetter> &line, const Bitmap &page, const Shades &shades, const KnowsSign &knows)
        : line_(line), page_(page), shades_(shades), knows_(knows), measures_(line)
    {
    }

    float capital() const { return measures_.capital(); }

    std::vector<FoundSign> find(std::span<const Piece> pieces) const
    {
        std::vector<FoundSign> found;
        for (size_t first = 0; first < pieces.size(); ++first)
            for (size_t count = most_of_one_sign(pieces.subspan(first)); count > 0; --count)
                if (const char32_t code = sign_in(pieces.subspan(first, count))) {
                    if (!knows_(code) && READ_ELSEWHERE.find(code) == READ_ELSEWHERE.npos)
                        found.push_back({pieces.subspan(first, count), code});
                    first += count - 1;
                    break;
                }
        return with_neighbours(pieces, found);
    }

private:
    // Pieces of one sign touch, or are small and close to each other, and some of them were read with doubt.
    size_t most_of_one_sign(std::span<const Piece> pieces) const
    {
        constexpr size_t MOST = 5;
        constexpr float SMALL = 0.75f, WIDEST = 1.9f;    // heights of a capital
        constexpr float CLOSE = 0.4f, BESIDE_ALL = 0.1f; // small ones; also to a large one
        const auto is_small = [&](const Piece &piece) { return float(piece.box.height()) < SMALL * capital(); };
        const auto belong_together = [&](const Piece &last, const Piece &next) {
            const int small = is_small(last) + is_small(next);
            const float white = float(next.box.left - last.box.right) / capital();
            return white <= (small == 2 ? CLOSE : small == 1 ? BESIDE_ALL : 0);
        };
        size_t count = 1, most = pieces[0].isDoubtful;
        for (; count < std::min(pieces.size(), MOST) && belong_together(pieces[count - 1], pieces[count]) &&
               float(pieces[count].box.right - pieces[0].box.left) < WIDEST * capital();
             ++count)
            if (most > 0 || pieces[count].isDoubtful)
                most = count + 1;
        return most;
    }

    // 0 where there is none.
    char32_t sign_in(std::span<const Piece> pieces) const
    {
        constexpr float LIKELIER = 30, LIKELIER_THAN_SURE = 100; // times
        constexpr float HIGHEST = 1.5f;                          // heights of a capital
        Box box;
        for (const Piece &piece : pieces)
            box.add(piece.box);
        if (float(box.height()) > HIGHEST * capital())
            return 0;
        const std::vector<float> seen = see_sign(page_, shades_, {box, measures_.baseline_at(box), capital()});
        const size_t best = size_t(std::ranges::max_element(seen) - seen.begin());
        if (best == EVERYDAY_SIGNS.size() ||
            (WITHIN_WORDS.find(EVERYDAY_SIGNS[best]) == WITHIN_WORDS.npos && stands_between_letters(pieces)))
            return 0;
        float other = seen.back();
        if (const size_t read = EVERYDAY_SIGNS.find(code_of(pieces)); read < EVERYDAY_SIGNS.size() && read != best)
            other = std::max(other, seen[read]);
        if (seen[best] < (std::ranges::any_of(
                              pieces, [&](const Piece &piece) { return is_sure(piece); })
                              ? LIKELIER_THAN_SURE
                              : LIKELIER) *
                             other)
            return 0;
        return EVERYDAY_SIGNS[best];
    }

    bool stands_between_letters(std::span<const Piece> pieces) const
    {
        const auto is_letter = [&](size_t i) { return ChrIsAlpha(U2I(char16_t(line_[i].character.code))); };
        const size_t first = pieces.front().letter, last = pieces.back().letter;
        return first != Piece::LOST && last != Piece::LOST && first > 0 && last + 1 < line_.size() &&
               !line_[first].character.startsWord && !line_[last + 1].character.startsWord && is_letter(first - 1) &&
               is_letter(last + 1);
    }

    // What was read there; 0 for nothing or several.
    char32_t code_of(std::span<const Piece> pieces) const
    {
        const size_t letter = pieces.front().letter;
        return letter == Piece::LOST || pieces.back().letter != letter ? 0 : line_[letter].character.code;
    }

    bool is_sure(const Piece &piece) const
    {
        constexpr float SURE = 95; // per cent
        return piece.letter == Piece::LOST || line_[piece.letter].character.confidence > SURE;
    }

    // Where a model does not know a sign, it also overlooks the point beside it, or reads one letter for both.
    std::vector<FoundSign> with_neighbours(std::span<const Piece> pieces, const std::vector<FoundSign> &found) const
    {
        std::vector<FoundSign> all;
        const Piece *free = pieces.data(); // behind the last sign
        const auto add = [&](const Piece *piece, size_t letter) {
            if (piece < free || piece == pieces.data() + pieces.size() ||
                (piece->letter != Piece::LOST && piece->letter != letter))
                return;
            if (const char32_t code = sign_in({piece, 1})) {
                all.push_back({{piece, 1}, code});
                free = piece + 1;
            }
        };
        for (size_t i = 0; i < found.size(); ++i) {
            const std::span<const Piece> own = found[i].pieces;
            if (own.data() > pieces.data())
                add(own.data() - 1, own.front().letter);
            all.push_back(found[i]);
            free = own.data() + own.size();
            if (i + 1 == found.size() || found[i + 1].pieces.data() > free)
                add(free, own.back().letter);
        }
        return all;
    }

    const std::vector<PlacedLetter> &line_;
    const Bitmap &page_;
    const Shades &shades_;
    const KnowsSign &knows_;
    const LineOfLetters measures_;
};

void take_from(std::vector<PlacedLetter> &line, size_t place, const Box &sign)
{
    PlacedLetter rest{line[place].character, {}, {}};
    for (const Run &run : line[place].ink)
        if (common(sign, {run.left, run.y, run.right, run.y + 1}).empty())
            rest.take(run);
    if (rest.ink.empty())
        line.erase(line.begin() + long(place));
    else
        line[place] = std::move(rest);
}

void put(const FoundSign &found, float capital, std::vector<PlacedLetter> &line)
{
    constexpr float SPACE = 0.25f, SURE = 99.6f; // heights of a capital; per cent
    PlacedLetter sign{};
    for (const Piece &piece : found.pieces)
        for (const Run &run : piece.ink.empty() ? line[piece.letter].ink : piece.ink)
            sign.take(run);
    sign.character = {found.code, sign.box, SURE, false};
    const auto next = [&] {
        return std::ranges::find_if(line, [&](const PlacedLetter &l) { return l.box.left >= sign.box.left; });
    };
    if (const size_t letter = found.pieces.front().letter; letter == Piece::LOST) {
        const auto place = next();
        sign.character.startsWord = place == line.begin() || float(gap(*(place - 1), sign)) > SPACE * capital;
        if (place != line.end())
            place->character.startsWord = float(gap(sign, *place)) > SPACE * capital;
    } else if (line[letter].box.left >= sign.box.left) {
        std::swap(sign.character.startsWord, line[letter].character.startsWord);
    }
    for (size_t i = found.pieces.size(); i-- > 0;)
        if (const size_t letter = found.pieces[i].letter;
            letter != Piece::LOST && (i == 0 || found.pieces[i - 1].letter != letter))
            take_from(line, letter, sign.box);
    line.insert(next(), std::move(sign));
}

} // namespace

void read_unknown_signs(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs,
                        const Bitmap &page, const Shades &shades, const KnowsSign &knows)
{
    const SignFinder finder(line, page, shades, knows);
    if (finder.capital() == 0)
        return;
    const std::vector<Piece> pieces = pieces_of(line, ink, blobs);
    const std::vector<FoundSign> found = finder.find(pieces);
    for (size_t i = found.size(); i-- > 0;) // so that the places of the letters before it stay
        put(found[i], finder.capital(), line);
}

} // namespace reading
