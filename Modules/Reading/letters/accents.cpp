// An accent stands above a white row. On 1,500 letters of 16 languages a grave one leans to the right by 0.08 of the letter's
// height and more, an acute one to the left by 0.05; a diaeresis has two parts from its top on, a circumflex at its foot only,
// a caron at its top, a ring in its middle; a tilde is flat.
#include <string_view>

#include "letters/letters.h"
#include "medians.h"
#include "print/ink_rows.h"
#include "readers/languages.h"

namespace reading {
namespace {

enum Accent { GRAVE, ACUTE, CIRCUMFLEX, DIAERESIS, CARON, RING, TILDE, ACCENTS };
constexpr size_t COMMONEST = 4;
constexpr int READABLE = 21; // pixels of a letter with its accent

// Each letter with its accents, in that order; itself where it has none.
constexpr std::u32string_view LETTERS[] = {U"aàáâäaåã", U"eèéêëěee", U"iìíîïiii", U"oòóôöooõ", U"uùúûüuůu",
                                           U"nñńññňññ", U"cccccčcc", U"ssśssšss", U"zzźzzžzz", U"AÀÁÂÄAÅÃ",
                                           U"EÈÉÊËĚEE", U"IÌÍÎÏIII", U"OÒÓÔÖOOÕ", U"UÙÚÛÜUŮU", U"NÑŃÑÑŇÑÑ",
                                           U"CCCCCČCC", U"SSŚSSŠSS", U"ZZŹZZŽZZ"};

// What stands above the first white row, and what below it; empty where there is no such row.
struct Parts {
    std::vector<InkRow> rows;
    std::span<const InkRow> accent, body;
};

Parts parts_of(const PlacedLetter &letter)
{
    Parts parts{rows_of(letter), {}, {}};
    const auto hasInk = [](const InkRow &row) { return row.ink > 0; };
    const auto end = std::ranges::find_if_not(parts.rows, hasInk);
    const auto next = std::find_if(end, parts.rows.end(), hasInk);
    if (next != parts.rows.end()) {
        parts.accent = {parts.rows.begin(), end};
        parts.body = {next, parts.rows.end()};
    }
    return parts;
}

Box extent(std::span<const InkRow> rows)
{
    Box box{INT32_MAX, 0, 0, int(rows.size())};
    for (const InkRow &row : rows) {
        box.left = std::min(box.left, row.left);
        box.right = std::max(box.right, row.right);
    }
    return box;
}

// ACCENTS where the ink does not tell.
Accent accent_of(std::span<const InkRow> accent, float height)
{
    constexpr float MOST = 0.4f, LEANS = 0.06f, FLAT = 2.2f; // of the letter's height; times as wide as high
    if (accent.size() < 3 || float(accent.size()) > MOST * height)
        return ACCENTS;
    const auto is_parted = [](const InkRow &row) { return row.ink < row.width(); };
    const size_t parted = size_t(std::ranges::count_if(accent, is_parted));
    const auto middle = [](const InkRow &row) { return float(row.left + row.right) / 2; };
    const float lean = middle(accent.back()) - middle(accent.front());
    const bool top = is_parted(accent.front()), foot = is_parted(accent.back());
    const bool leans = std::abs(lean) > LEANS * height, isWave = leans && parted < accent.size();
    const bool isFlat = float(extent(accent).width()) > FLAT * float(accent.size());
    if (4 * parted > 3 * accent.size() && !(isFlat && isWave))
        return leans ? ACCENTS : DIAERESIS;
    if (isFlat)
        return TILDE;
    if (!leans)
        return top != foot ? (foot ? CIRCUMFLEX : CARON) : 3 * parted > accent.size() ? RING : ACCENTS;
    return parted > 0 ? ACCENTS : lean > 0 ? GRAVE : ACUTE;
}

// A speck or a piece of the line above is no accent: those stand close above the middle of their letter, and are narrower.
bool belongs(const Parts &parts)
{
    constexpr float NARROWEST = 0.25f, WIDEST = 0.78f, BESIDE = 0.25f; // of the letter's width
    constexpr float APART = 0.22f;                                     // of its height
    const Box above = extent(parts.accent), below = extent(parts.body);
    const float width = float(below.width()), height = float(parts.rows.size());
    const size_t gap = parts.rows.size() - parts.accent.size() - parts.body.size();
    return float(above.width()) >= NARROWEST * width && float(above.width()) <= WIDEST * width &&
           float(gap) <= APART * height &&
           std::abs(float(above.left + above.right - below.left - below.right)) <= 2 * BESIDE * width;
}

// Of an accented letter only the commonest accents are told anew: for the others the model had its reasons. One that has learnt
// an "à" sees that there is something above a plain "a"; what its language lacks there is dust.
void correct_accent(PlacedLetter &letter, const std::string &languages)
{
    char32_t &code = letter.character.code;
    const auto row = std::ranges::find_if(LETTERS, [=](std::u32string_view all) { return all.find(code) != all.npos; });
    if (row == std::end(LETTERS) || code == U'i')
        return;
    const size_t known = row->find(code);
    if (known == 0 && letter.box.height() < READABLE)
        return;
    const Parts parts = parts_of(letter);
    const Accent accent = accent_of(parts.accent, float(letter.box.height()));
    if (accent == ACCENTS || !(known == 0 ? belongs(parts) : known <= COMMONEST && size_t(accent) < COMMONEST))
        return;
    const char32_t accented = (*row)[size_t(accent) + 1];
    const auto has_learnt = [&](char32_t other) { return has_accented_letter(languages, other); };
    if (known > 0 || has_learnt(accented) || std::ranges::none_of(row->substr(1), has_learnt))
        code = accented;
}

// Two dots above what is no letter with an accent: "naïve" comes out without them, and "Köll" as "K6ll". Those of an i
// are wider than its stem.
void read_two_dots(PlacedLetter &letter)
{
    constexpr std::u32string_view ROUND = U"6dG";
    constexpr float ASIDE = 0.1f, WIDEST = 0.6f; // heights of the letter
    char32_t &code = letter.character.code;
    const bool isRound = ROUND.find(code) != ROUND.npos;
    if (!(isRound || code == U'i') || letter.box.height() < READABLE)
        return;
    const Parts parts = parts_of(letter);
    const float height = float(letter.box.height());
    if (accent_of(parts.accent, height) != DIAERESIS)
        return;
    const Box above = extent(parts.accent), below = extent(parts.body);
    const bool isAbove = std::abs(float(above.left + above.right - below.left - below.right)) < 2 * ASIDE * height;
    if (isRound && belongs(parts))
        code = U'\u00F6';
    else if (!isRound && isAbove && float(above.width()) < WIDEST * height)
        code = U'\u00EF';
}

// The left stem of a u bends to the right at its foot, also where the thin stroke that follows has faded.
bool bends_at_foot(const PlacedLetter &stem)
{
    constexpr float BEND = 0.05f; // of its height
    const std::vector<InkRow> rows = rows_of(stem);
    const InkRow &middle = row_at(rows, 0.6f), &foot = rows.back();
    return float(foot.left + foot.right - middle.left - middle.right) > 2 * BEND * float(rows.size());
}

// Whether the bodies of two letters are one, as those of a u and an n are; the serifs of two letters may touch.
bool hang_together(const PlacedLetter &last, const PlacedLetter &next)
{
    constexpr int SERIF = 1; // rows
    const auto touches = [&](const Run &run) {
        return std::ranges::any_of(next.ink,
                                   [&](const Run &other) { return other.y == run.y && other.left == run.right; });
    };
    return std::ranges::count_if(last.ink, touches) > SERIF;
}

// The lower half of an e is open on its right; "Rösti" comes out as "Rësti", "Gastón" as "Gastén". A model that has learnt
// the accented e knows better: a typewriter fills that of "café".
void tell_round_letter(PlacedLetter &letter, const std::string &languages)
{
    constexpr float CLOSED = 0.8f; // of the width
    constexpr std::u32string_view OPEN = U"èéêë", ROUND = U"òóôö";
    const size_t place = OPEN.find(letter.character.code);
    if (place == OPEN.npos)
        return;
    const Parts parts = parts_of(letter);
    const size_t height = parts.body.size();
    const auto reaches = [&](const InkRow &row) { return float(row.right) >= CLOSED * float(letter.box.width()); };
    if (height > 0 && std::ranges::all_of(parts.body.subspan(height * 3 / 5, height / 5 + 1), reaches) &&
        !has_accented_letter(languages, letter.character.code))
        letter.character.code = ROUND[place];
}

// Of numerals only, as "viii" is.
bool is_numeral(const std::vector<PlacedLetter> &line, size_t letter)
{
    constexpr std::u32string_view NUMERALS = U"ivxlcIVXLC1";
    size_t first = letter, end = letter + 1;
    while (first > 0 && !line[first].character.startsWord)
        --first;
    while (end < line.size() && !line[end].character.startsWord)
        ++end;
    return std::all_of(line.begin() + long(first), line.begin() + long(end),
                       [=](const PlacedLetter &other) { return NUMERALS.find(other.character.code) != NUMERALS.npos; });
}

// Models that don't know them read "Miiller" and "Sefior". An f has no white row.
void join_halves(std::vector<PlacedLetter> &line, const std::string &languages)
{
    for (size_t i = 1; i < line.size(); ++i) {
        PlacedLetter &last = line[i - 1], &next = line[i];
        const bool mayBeU = last.character.code == U'i' || last.character.code == U't',
                   mayBeN = last.character.code == U'f';
        if (next.character.code != U'i' || next.character.startsWord || !(mayBeU || mayBeN) ||
            !(hang_together(last, next) || (mayBeU && bends_at_foot(last))) || is_numeral(line, i))
            continue;
        PlacedLetter whole = last;
        whole.box.add(next.box);
        whole.ink.insert(whole.ink.end(), next.ink.begin(), next.ink.end());
        whole.character.code = mayBeU ? U'u' : U'n';
        correct_accent(whole, languages);
        if (whole.character.code != (mayBeU ? U'\u00FC' : U'\u00F1'))
            continue;
        last = std::move(whole);
        line.erase(line.begin() + long(i));
    }
}

// 0 where a line has too few of them.
int height_of_small_letters(const std::vector<PlacedLetter> &line)
{
    constexpr std::u32string_view EVEN = U"acemnorsuvwxz";
    constexpr size_t FEWEST = 3;
    std::vector<int> heights;
    for (const PlacedLetter &letter : line)
        if (EVEN.find(letter.character.code) != EVEN.npos)
            heights.push_back(letter.box.height());
    return heights.size() < FEWEST ? 0 : median(heights);
}

// "François" comes out as "Francois". Nothing hangs below a c but a cedilla, narrow and under its middle.
void read_cedillas(std::vector<PlacedLetter> &line)
{
    constexpr int LEGIBLE = 16;                      // pixels
    constexpr float SHORTEST = 0.2f, LONGEST = 0.5f; // heights of a small letter
    constexpr float WIDEST = 0.65f, ASIDE = 0.25f;   // of the letter's width
    const int small = height_of_small_letters(line);
    for (PlacedLetter &letter : line) {
        const float tail = float(letter.box.height() - small), width = float(letter.box.width());
        if (letter.character.code != U'c' || small == 0 || letter.box.height() < LEGIBLE ||
            tail < SHORTEST * float(small) || tail > LONGEST * float(small))
            continue;
        const std::vector<InkRow> rows = rows_of(letter);
        const Box below = extent(std::span(rows).subspan(size_t(small) + 1));
        const bool hasDot = std::ranges::any_of(std::span(rows).first(size_t(small) * 4 / 5),
                                                [](const InkRow &row) { return row.ink == 0; }); // of an i beside it
        if (!hasDot && float(below.width()) < WIDEST * width &&
            std::abs(float(below.left + below.right) - width) < 2 * ASIDE * width)
            letter.character.code = U'\u00E7';
    }
}

} // namespace

void correct_accents(std::vector<PlacedLetter> &line, const std::string &languages)
{
    constexpr float HIGHER = 1.12f; // than most capitals; else it is the tip of a broken one
    join_halves(line, languages);
    read_cedillas(line);
    const float tall = tall_height(line);
    for (PlacedLetter &letter : line) {
        const char32_t code = letter.character.code;
        if (code < U'A' || code > U'Z' || float(letter.box.height()) > HIGHER * tall)
            correct_accent(letter, languages);
        read_two_dots(letter);
        tell_round_letter(letter, languages);
    }
}

} // namespace reading
