// What the rules of the spell agent are about: words, what other engines read in their place, and single signs.
#pragma once

#include <algorithm>
#include <optional>

#include "Vote/text.h"
#include "chr.h"
#include "img.h"
#include "qvkit/voteagents.h"

namespace voting::spell {

using voting::Codes;

// The internal code of a character of ASCII that looks like itself.
constexpr uint16_t sign(char c)
{
    switch (c) {
    case 'i': return 0x2A69;
    case 'j': return 0x2A6A;
    case ';': return 0x2A2C;
    case ':': return 0x2A2E;
    case '!': return 0x2E21;
    case '?': return 0x2E3F;
    case '%': return 0x6F25;
    default: return uint16_t(0x2000 | uint8_t(c));
    }
}
constexpr uint16_t STOP = sign('.'), COMMA = sign(','), HYPHEN = sign('-'), LOW_LINE = sign('_');
constexpr uint16_t POUND = 0x2085, EURO = 0x4524, PLUS_MINUS = 0x5F2B, DEGREE = 0x2082, BULLET = 0x201E;
constexpr uint16_t LOW_QUOTE = 0x2922, END_OF_PROOF = 0x201F;

constexpr uint32_t LONGEST_WORD = 64; // longer ones are not looked up

inline bool is_one_of(uint16_t code, const char *signs)
{
    while (*signs && sign(*signs) != code)
        ++signs;
    return *signs;
}
inline bool is_separator(uint16_t code) { return is_one_of(code, ".-_"); }
inline bool is_cyrillic(int32_t language) { return language >= LANG_SERBIAN && language <= LANG_RUSSIAN; }
inline bool is_digit(uint16_t code) { return CVChrExpert::IsDigit(code); }
inline bool is_letter(uint16_t code) { return CVChrExpert::IsAlpha(code); }

using voting::same;
inline bool same(Codes a, const char *text)
{
    size_t i = 0;
    while (i < a.size() && text[i] && a[i] == sign(text[i]))
        ++i;
    return i == a.size() && !text[i];
}
inline bool has(Codes text, uint16_t code) { return std::find(text.begin(), text.end(), code) != text.end(); }
template <class Test>
bool all(Codes text, Test &&test)
{
    return std::all_of(text.begin(), text.end(), test);
}
inline bool is_only(Codes text, uint16_t code)
{
    return !text.empty() && all(text, [=](uint16_t c) { return c == code; });
}
// One of the separators, and nothing else.
inline bool is_one_separator(Codes text) { return !text.empty() && is_separator(text[0]) && is_only(text, text[0]); }
// Neither letters nor digits. Scratches are read as signs, so a word that brings new ones is worse than it looks without
// them.
inline uint32_t signs(Codes text)
{
    return uint32_t(std::count_if(text.begin(), text.end(), [](uint16_t c) { return !is_letter(c) && !is_digit(c); }));
}

inline wc counts(Codes text)
{
    wc found;
    CVChrExpert::MapWord(text.data(), uint32_t(text.size()), found);
    return found;
}

// Objects of a result.
struct Run {
    uint32_t first = 0, count = 0;
    uint32_t end() const { return first + count; }
    bool operator==(const Run &) const = default;
};

inline Codes text_of(const CVoteRes &result, Run run) { return voting::text_of(result, run.first, run.count); }

inline CVRect box_of(const CVoteRes &result, Run run)
{
    CVRect box = result[run.first];
    for (uint32_t i = run.first + 1; i < run.end(); ++i)
        box.Union(box, result[i]);
    return box;
}

// The word that holds an object.
inline Run word_at(const CVoteRes &result, uint32_t object)
{
    uint32_t end = object;
    const uint32_t first = result.GetWord(&end);
    return {first, end - first};
}
inline bool ends_word(const CVoteRes &result, uint32_t object) { return result[object].Has(VOTE_WORD_END); }
inline bool ends_line(const CVoteRes &result, uint32_t object) { return result[object].Has(VOTE_LINE_END); }
inline bool starts_line(const CVoteRes &result, uint32_t object) { return !object || ends_line(result, object - 1); }
inline int64_t bottom(const CVoteObj &object) { return int64_t(object.top) + object.height; }
inline int64_t right(const CVoteObj &object) { return int64_t(object.left) + object.width; }
inline int64_t gap_before(const CVoteRes &result, uint32_t object)
{
    return object && object < result.GetObjNum() ? result[object].left - right(result[object - 1]) : 0;
}
inline bool share_height(const CVoteObj &a, const CVoteObj &b) { return a.top < bottom(b) && b.top < bottom(a); }

// A result beside another one.
struct Side {
    const CVoteRes &result, &other;
    const CVSyncArray &links, &back;
    bool third = false; // the other one is the third engine's

    Side turned() const { return {other, result, back, links, third}; }
    bool differs(uint32_t object, differin_t mask) const { return links.GetDiff(object) & mask; }
    bool differs(Run run, differin_t mask) const
    {
        for (uint32_t i = run.first; i < run.end(); ++i)
            if (differs(i, mask))
                return true;
        return false;
    }
    bool alone(Run run) const
    {
        for (uint32_t i = run.first; i < run.end(); ++i)
            if (!differs(i, DIFF_ALONE))
                return false;
        return true;
    }
    // Whether the other result has something of a run, but not in `there` nor so many objects away.
    bool elsewhere(Run run, Run there, uint32_t near = 0) const
    {
        for (uint32_t i = run.first; i < run.end(); ++i) {
            const uint32_t *const partners = links.GetFirstItem(i), *const end = partners + links.GetSyncNum(i);
            if (partners != end && std::none_of(partners, end, [&](uint32_t partner) {
                    return partner + near >= there.first && partner < there.end() + near;
                }))
                return true;
        }
        return false;
    }
    // Of an object without partners, that of the next one; at the end, the number of the other's objects.
    uint32_t partner(uint32_t object) const { return *links.GetFirstItem(object); }
    uint32_t last_partner(uint32_t object) const // of the one before it, when it has none
    {
        const uint32_t end = links.ranges[object + 1].first;
        return end ? links.items[end - 1] : VOTE_NONE;
    }
    // Nothing where links cross, or there is none.
    std::optional<Run> partners(Run run) const
    {
        Run found;
        if (uint64_t(run.first) + run.count > result.GetObjNum() ||
            !GetSyncObjs(&links, run.first, run.count, &found.first, &found.count) || !found.count ||
            uint64_t(found.first) + found.count > other.GetObjNum())
            return {};
        return found;
    }
};

// A word, or the rest of one, with the text of the whole word.
struct Word : Run {
    Codes text;
    uint32_t start = 0; // of the text, in the result's string
    wc chars;

    uint32_t length() const { return uint32_t(text.size()); }
    Word() = default;
    Word(const CVoteRes &result, Run run) : Run(run), text(text_of(result, run)), start(result[run.first].start)
    {
        chars = counts(text);
    }
};

// A word that differs, with what the other engines read in its place.
struct Case {
    Word mine, other, third;
    wco a, b, x; // mine beside the other result, the other word beside mine, mine beside the third result
    bool good = false, otherGood = false, thirdGood = false;
    bool hasThird = false;
    bool isRest = false; // the word's head was taken by the one before
    enum Agreement { OPEN, WITH_THIRD = 2, WITH_OTHER = 3 } agreement = OPEN;
    uint32_t next = 0; // where the walk goes on, at least behind the word

    // Letters, digits and the like where the words themselves are in order.
    bool inOrder() const { return !a.orders && !b.orders; }
};

} // namespace voting::spell
