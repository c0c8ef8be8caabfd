// Quotation marks, apostrophes and brackets that two engines read differently.
//
// The mark that finds its counterpart wins: the same quotation mark at the other end of the quotation, the closing bracket
// of an opening one. Both engines must agree about the counterpart. Nobody changes an apostrophe inside a word.
#include <algorithm>

#include "Platform/ascii.h"
#include "qvkit/voteagents.h"

// Gives null when there is no memory for the agent.
CVoteAgent *CreateQuotesAgent(void) { return new (std::nothrow) CVAgentQuotes; }

namespace {

constexpr uint16_t APOSTROPHE = 0x2027, GRAVE = 0x2060, DOUBLE = 0x2022, LOW_DOUBLE = 0x2922;
// Brackets at the same index belong together; IsPair relies on it.
constexpr uint16_t OPENING[] = {0x2028, 0x205B, 0x207B}, CLOSING[] = {0x2029, 0x205D, 0x207D};
constexpr uint32_t MOST_MARKS = 3; // between a mark and its counterpart

bool is_one_of(const uint16_t (&codes)[3], uint16_t code) { return std::find(codes, codes + 3, code) != codes + 3; }

bool ends_word(const CVoteObj &object) { return object.flags & (VOTE_WORD_END | VOTE_LINE_END); }

// Marks on the way to a counterpart. It is one that closes what was opened behind it, so the numbers must be even.
struct Nesting {
    uint32_t opening = 0, closing = 0;

    bool even() const { return opening == closing; }
    bool deep() const { return opening + closing > MOST_MARKS; }
};

// True only if the objects have partners and all of these lie within the other result. The sum is
// made in 64 bits so that it cannot wrap.
bool partners(const CVSyncArray *links, const CVoteRes &other, uint32_t first, uint32_t count, uint32_t &partner,
              uint32_t &number)
{
    return GetSyncObjs(links, first, count, &partner, &number) && number &&
           uint64_t(partner) + number <= other.GetObjNum();
}

} // namespace

// ---- what a mark is, and where ----

bool CVAgentQuotes::IsQuotes(uint16_t code) { return code == APOSTROPHE || code == GRAVE || code == DOUBLE; }
bool CVAgentQuotes::IsOpeningPar(uint16_t code) { return is_one_of(OPENING, code); }
bool CVAgentQuotes::IsClosingPar(uint16_t code) { return is_one_of(CLOSING, code); }

// The order of the two does not matter, so a search in either direction can ask.
bool CVAgentQuotes::IsPair(uint16_t a, uint16_t b)
{
    for (int i = 0; i < 3; ++i)
        if ((a == OPENING[i] && b == CLOSING[i]) || (b == OPENING[i] && a == CLOSING[i]))
            return true;
    return false;
}

// The first mark in the text decides: 1 for a quotation mark, 2 for a bracket, 0 for neither. The
// walk chooses its rules by these numbers.
uint32_t CVAgentQuotes::IsParorQuotes(const uint16_t *codes, uint32_t length)
{
    for (uint32_t i = 0; i < length; ++i)
        if (IsQuotes(codes[i]))
            return 1;
        else if (IsParanthesis(codes[i]))
            return 2;
    return 0;
}

bool CVAgentQuotes::IsOpening(const CVoteRes &result, uint32_t object)
{
    // The first object of the text opens in any case, and testing that first keeps `object - 1`
    // from being read there. Elsewhere the mark must follow a word's end without ending a word
    // itself.
    return !result[object].start || (!ends_word(result[object]) && ends_word(result[object - 1]));
}

// Punctuation may still follow in the word.
bool CVAgentQuotes::IsClosing(const CVoteRes &result, uint32_t object)
{
    // The character behind the mark. If the mark in `"yes",` does not end the word but the comma
    // does, the mark still closes. The test against the length comes first because both later
    // reads need something behind the mark.
    const uint32_t next = result[object].start + 1;
    return next >= result.GetLength() || ends_word(result[object]) ||
           (ends_word(result[object + 1]) && CVChrExpert::IsPunct(result.GetVoteString()[next]));
}

// ---- counterparts ----

namespace {

// Calls `look` for the characters before or behind an object's first one, until it answers true.
template <class Look>
void walk(const CVoteRes &result, uint32_t object, int32_t direction, Look &&look)
{
    const uint32_t start = result[object].start;
    if (direction > 0) {
        for (uint32_t i = start + 1; i < result.GetLength(); ++i)
            if (look(i))
                return;
    } else {
        // Compares before it counts down, so the unsigned index stops at 0 without wrapping.
        for (uint32_t i = start; i-- > 0;)
            if (look(i))
                return;
    }
}

} // namespace

// Looks for a mark with either code whose position fits the direction: a closing one ahead, an
// opening one behind. In `"a "b" c"`, from the first mark, the second counts as opening, the third
// closes while the numbers are 1 and 0 and so counts as closing, and the fourth is found at 1 and
// 1. VOTE_NONE means that there is none or too many marks lie between.
uint32_t CVAgentQuotes::FindQuotes(const CVoteRes &result, uint32_t object, int32_t direction, uint16_t a, uint16_t b)
{
    uint32_t found = VOTE_NONE;
    Nesting marks;
    walk(result, object, direction, [&](uint32_t i) {
        const uint16_t code = result.GetVoteString()[i];
        if (code != a && code != b)
            return false;
        const uint32_t candidate = result.GetObjFromString(i);
        const bool opens = IsOpening(result, candidate), closes = IsClosing(result, candidate);
        if ((direction > 0 ? closes : opens) && marks.even()) {
            found = candidate;
            return true;
        }
        if (opens || closes) // a mark that stands alone is what would match
            ++((direction > 0 ? closes : !opens) ? marks.closing : marks.opening);
        return marks.deep();
    });
    return found;
}

// Kinds of brackets are not told apart here: a round one may be answered with a square one. The
// caller has to ask IsPair.
uint32_t CVAgentQuotes::FindParanthesis(const CVoteRes &result, uint32_t object, int32_t direction)
{
    uint32_t found = VOTE_NONE;
    Nesting marks;
    walk(result, object, direction, [&](uint32_t i) {
        const uint16_t code = result.GetVoteString()[i];
        if (!IsParanthesis(code))
            return false;
        const bool closes = IsClosingPar(code);
        // Ahead only a closing bracket can match, behind only an opening one, and only when the
        // brackets passed so far balance.
        if (closes == (direction > 0) && marks.even()) {
            found = result.GetObjFromString(i);
            return true;
        }
        ++(closes ? marks.closing : marks.opening);
        return marks.deep();
    });
    return found;
}

// ---- quotation marks ----

// Two marks in a row against one: the engines read a double quotation mark as two single ones.
CVAgentQuotes::Choice CVAgentQuotes::DoDoubleQuotes(uint32_t object, Range &range) const
{
    // `marks` is the whole run of quotation marks, `differing` only its leading part where the
    // engines disagree. A proposal covers no more than that part.
    uint32_t marks = 0, differing = 0;
    for (uint32_t i = object; i < result_->GetObjNum() && IsQuotes(code(i)); ++i)
        ++marks;
    while (differing < marks && links_->GetDiff(object + differing) & DIFF_TEXT)
        ++differing;
    Range found{object, differing, 0, 0};
    if (differing < 2 || !partners(links_, *other_, object, differing, found.otherFirst, found.otherCount))
        return UNDECIDED;
    const CVStrI text = other_->GetStringIndex(found.otherFirst, found.otherCount);
    const uint16_t *codes = other_->GetString(text);
    const uint32_t others = uint32_t(std::count_if(codes, codes + text.length, IsQuotes));
    range = found;
    // The side with fewer marks wins: two here against one there gives OTHER. If the other engine
    // has no quotation mark at all there, nothing is decided.
    return others && marks > others ? OTHER : marks < others ? OWN : UNDECIDED;
}

// An apostrophe and a letter where the other engine has this letter alone: the mark is a piece of the letter.
bool CVAgentQuotes::InsertApo(uint32_t object, Range &range) const
{
    if (links_->GetDiff(object) & DIFF_ORDER || (code(object) != APOSTROPHE && code(object) != GRAVE))
        return false;
    // Follows the links there and back. The object must have one partner, and this partner must be
    // linked with exactly two objects here. If objects 4 and 5 are a letter and its mark, both
    // linked with 4 there, the range is two objects from 4 against one.
    uint32_t partner, number, start, count;
    if (!partners(links_, *other_, object, 1, partner, number) || number != 1 ||
        !partners(back_, *result_, partner, 1, start, count) || count != 2)
        return false;
    // One of the two must be what the other engine read, or else more than a stray mark differs.
    if (otherCode(partner) != code(start) && otherCode(partner) != code(start + 1))
        return false;
    range = {start, 2, partner, 1};
    return true;
}

// Finds the counterpart in both texts and lets the mark win that equals it. If this engine has a
// double mark, the other an apostrophe, and both see a double mark at the far end, the answer is
// OWN.
CVAgentQuotes::Choice CVAgentQuotes::matchQuotes(uint32_t object, uint32_t partner, int32_t direction) const
{
    const uint16_t own = code(object), other = otherCode(partner);
    uint32_t match, otherMatch;
    if (IsQuotes(own) && IsQuotes(other)) {
        match = FindQuotes(*result_, object, direction, own, other);
        otherMatch = FindQuotes(*other_, partner, direction, own, other);
    } else if (IsQuotes(own)) {
        // Only one side has a quotation mark here. The search runs in that text alone, and the
        // link of what it finds leads to the other text, which must show the same mark there.
        match = FindQuotes(*result_, object, direction, own, own);
        if (match == VOTE_NONE || !links_->GetSyncNum(match))
            return UNDECIDED;
        otherMatch = *links_->GetFirstItem(match);
        if (otherCode(otherMatch) != own)
            return UNDECIDED;
    } else if (IsQuotes(other)) {
        otherMatch = FindQuotes(*other_, partner, direction, other, other);
        if (otherMatch == VOTE_NONE || !back_->GetSyncNum(otherMatch))
            return UNDECIDED;
        match = *back_->GetFirstItem(otherMatch);
        if (code(match) != other)
            return UNDECIDED;
    } else
        return UNDECIDED;
    // Reached with a failed search only from the first case, where the results were not tested
    // yet. It must precede the reads of the codes.
    if (match == VOTE_NONE || otherMatch == VOTE_NONE || code(match) != otherCode(otherMatch))
        return UNDECIDED;
    return own == code(match) ? OWN : other == code(match) ? OTHER : UNDECIDED;
}

CVAgentQuotes::Choice CVAgentQuotes::Doquotes(uint32_t object, uint32_t partner, Range &range) const
{
    if (const Choice choice = DoDoubleQuotes(object, range); choice != UNDECIDED)
        return choice;
    if (InsertApo(object, range))
        return OTHER;
    // Replaces whatever DoDoubleQuotes left in the range when it could not decide.
    range = {object, 1, partner, 1};
    const uint16_t own = code(object), other = otherCode(partner);
    const bool opens = IsOpening(*result_, object);
    if (!opens && !IsClosing(*result_, object)) {
        const uint32_t at = (*result_)[object].start, otherAt = (*other_)[partner].start;
        // `at` is not 0 here, since the first object counts as opening. The partner's position has
        // no such guarantee and is tested below.
        if (own == GRAVE && other == APOSTROPHE && CVChrExpert::IsAlpha(result_->GetVoteString()[at - 1]))
            return OTHER;
        if (other == GRAVE && own == APOSTROPHE && otherAt &&
            CVChrExpert::IsAlpha(other_->GetVoteString()[otherAt - 1]))
            return OWN;
        return UNDECIDED;
    }
    // A grave accent beats an apostrophe at the start of a word, the reverse of the rule behind a
    // letter.
    if (opens && own == GRAVE && other == APOSTROPHE)
        return OWN;
    if (opens && other == GRAVE && own == APOSTROPHE)
        return OTHER;
    return matchQuotes(object, partner, opens ? 1 : -1);
}

// ---- brackets ----

bool CVAgentQuotes::isGoodLetterWord(uint32_t object) const
{
    // `end` goes in as the object and comes back as the end of its word.
    uint32_t end = object;
    const uint32_t start = result_->GetWord(&end);
    const CVStrI text = result_->GetStringIndex(start, end - start);
    const uint16_t *codes = result_->GetString(text);
    // At least two characters, all of them letters, that pass the spelling check. Such a word
    // keeps its letter against a bracket.
    return text.length >= 2 && std::all_of(codes, codes + text.length, CVChrExpert::IsAlpha) &&
           CVSpellExpert(*result_).CheckWord(*result_, start, end - start);
}

CVAgentQuotes::Choice CVAgentQuotes::DoParanthesis(uint32_t object, uint32_t partner, Range &range) const
{
    // The range grows to all objects linked with the partners. The second call works on what the
    // first one wrote, so their order matters.
    if (back_->GetDiff(partner) & DIFF_ORDER ||
        !partners(links_, *other_, object, 1, range.otherFirst, range.otherCount) ||
        !partners(back_, *result_, range.otherFirst, range.otherCount, range.first, range.count))
        return UNDECIDED;
    const uint16_t own = code(object), other = otherCode(partner);
    const bool isOwn = IsParanthesis(own), isOther = IsParanthesis(other);
    if (!isOwn && (!isOther || isGoodLetterWord(object)))
        return UNDECIDED;
    // If only the other engine has a bracket, that one gives the direction.
    const int32_t direction = IsOpeningPar(isOwn ? own : other) ? 1 : -1;
    const uint32_t match = isOwn ? FindParanthesis(*result_, object, direction) : VOTE_NONE;
    const uint32_t otherMatch = FindParanthesis(*other_, partner, direction);
    const bool paired = match != VOTE_NONE && IsPair(own, code(match));
    const bool otherPaired = otherMatch != VOTE_NONE && IsPair(other, otherCode(otherMatch));

    // Both found something. It must be the same place in both texts, and only one side may form a
    // proper pair: with `[` here, `(` there and `)` at the end of both, OTHER wins. Two pairs or
    // none leave it open.
    if (match != VOTE_NONE && otherMatch != VOTE_NONE) {
        if (!links_->GetSyncNum(match) || *links_->GetFirstItem(match) != otherMatch || paired == otherPaired)
            return UNDECIDED;
        return paired ? OWN : OTHER;
    }
    // A letter gives way only to a bracket that the text lacks: its counterpart must stand alone here.
    if (!isOwn && otherPaired && back_->GetSyncNum(otherMatch)) {
        const uint32_t alone = *back_->GetFirstItem(otherMatch);
        // Searches back from the counterpart in this text. If it already has a bracket that fits,
        // the letter stays.
        const uint32_t has = FindParanthesis(*result_, alone, -direction);
        if (has != VOTE_NONE && IsPair(code(alone), code(has)))
            return UNDECIDED;
    }
    // One engine alone found a counterpart. The other one must have a bracket at one of the two places.
    if (paired)
        return isOther || (links_->GetSyncNum(match) && IsParanthesis(otherCode(*links_->GetFirstItem(match))))
                   ? OWN
                   : UNDECIDED;
    if (otherPaired)
        return isOwn || (back_->GetSyncNum(otherMatch) && IsParanthesis(code(*back_->GetFirstItem(otherMatch))))
                   ? OTHER
                   : UNDECIDED;
    return UNDECIDED;
}

// ---- the walk ----

// `free`: where the objects begin that no proposal is about.
void CVAgentQuotes::settle(uint32_t object, uint32_t partner, uint32_t &free)
{
    const CVStrI text = (*result_)[object], otherText = (*other_)[partner];
    const uint32_t mark = IsParorQuotes(result_->GetString(text), text.length);
    const uint32_t otherMark = IsParorQuotes(other_->GetString(otherText), otherText.length);
    if (!mark && !otherMark)
        return;
    // An apostrophe within a word is left alone without even a note of the difference.
    if (mark == 1 && code(object) == APOSTROPHE && !IsOpening(*result_, object) && !IsClosing(*result_, object))
        return;
    Range range{object, 1, partner, 1};
    Choice choice = UNDECIDED;
    // A quotation mark here goes by the quotation rules even against a bracket. A quotation mark
    // only in the other text is never settled, just noted.
    if (mark == 1)
        choice = Doquotes(object, partner, range);
    else if (mark == 2 || otherMark == 2)
        choice = DoParanthesis(object, partner, range);
    // At a word's end a single grave accent gives way only to a double quotation mark.
    const bool atEnd = IsOpening(*result_, object) || IsClosing(*result_, object);
    // Ranges of two objects are exempt: those are double marks read as two, or a mark that is part
    // of a letter.
    if (choice == OTHER && mark == 1 && code(object) == GRAVE && range.count != 2 && atEnd &&
        otherCode(partner) != DOUBLE && otherCode(partner) != LOW_DOUBLE)
        choice = UNDECIDED;
    // InsertApo and DoParanthesis can widen the range to objects before this one. If that reaches
    // into what an earlier proposal covers, the difference is only noted, since proposals must not
    // overlap.
    if (choice == UNDECIDED || range.first < free)
        return AddDNObjFromRes(object, 1, partner, 1);
    // Source 0 with count 0 confirms the objects as they are. VOTE_NONE as the source would remove
    // them.
    if (choice == OWN)
        AddObjFromRes(range.first, range.count, 0, 0, 0, false);
    else
        AddObjFromRes(range.first, range.count, range.otherFirst, range.otherCount, 0, false);
    free = range.first + range.count;
}

bool CVAgentQuotes::DoAgent(CVoteSync &sync, CVoteRes *result)
{
    // Begin must run first, because the next line needs `other_`.
    links_ = &Begin(sync, result);
    back_ = &sync.GetArray(other_);
    if (!result->GetObjNum() || !other_->GetObjNum())
        return true;
    // This changes the caller's result, which keeps the language afterwards.
    if (result->GetLanguageName().empty() || ascii::same(result->GetLanguageName(), "unknown"))
        result->SetLanguage("English");
    const CGetVSync &parts = sync;
    uint32_t free = 0;
    for (uint32_t part = 0; parts.GetDiffOr(DIFF_TEXT, part); ++part) {
        uint32_t count;
        const uint32_t start = parts.GetDiff(part, *result, count);
        // After a proposal for objects 7 and 8 `free` is 9 and the walk goes on there. Without
        // one, `k + 1` still moves it forward.
        for (uint32_t k = start; k < start + count; k = std::max(k + 1, free))
            if (links_->GetDiff(k) & DIFF_TEXT && links_->GetSyncNum(k))
                settle(k, *links_->GetFirstItem(k), free);
    }
    return true;
}
