// Rules of the spell agent about one word: accents, capitals, the sign at its end, and compounds.
#include "Vote/Spell/words.h"

using namespace voting::spell;

namespace {

bool is_sentence_end(uint16_t code) { return is_one_of(code, ".!?"); }

bool is_small_word(Codes text)
{
    for (const char *word : {"of", "in", "and", "the", "for", "a", "by"})
        if (same(text, word))
            return true;
    return false;
}

uint16_t code_before(const CVoteRes &result, const Word &word)
{
    return word.start ? result.GetVoteString()[word.start - 1] : uint16_t(0);
}

uint16_t code_behind(const CVoteRes &result, const Word &word)
{
    const uint32_t at = word.start + word.length();
    return at < result.GetLength() ? result.GetVoteString()[at] : uint16_t(0);
}

Run whole_words(const CVoteRes &result, Run run)
{
    const uint32_t first = word_at(result, run.first).first, end = word_at(result, run.end() - 1).end();
    return {first, end - first};
}

uint32_t words_in(const CVoteRes &result, Run run)
{
    uint32_t words = 0;
    for (uint32_t i = run.first; i < run.end(); ++i)
        words += ends_word(result, i) || i + 1 == run.end();
    return words;
}

} // namespace

// ---- accents ----

// The engines read with different languages, so one of them has no letter for what is printed. The word that is good with
// the other language's accents takes this one's place, object by object.
bool CVAgentSpell::IsGoodAccented(const Run &word, uint32_t &next)
{
    constexpr uint32_t SHORTEST = 4;
    next = word.end();
    Run source;
    source.first = sync_->GetSyncPairs(word.first, word.count, other_, source.count);
    if (source.first == VOTE_NONE || !source.count || source.end() > other_->GetObjNum())
        return false;
    const uint8_t own = (*result_)[word.first].language, language = (*other_)[source.first].language;
    if (own == 0xFF || language == 0xFF || own == language)
        return false;
    Run mine = word;
    if (const Run whole = whole_words(*other_, source); !(whole == source)) {
        source = whole;
        mine.first = sync_->GetSyncPairs(source.first, source.count, result_, mine.count);
        if (mine.first == VOTE_NONE || !mine.count || mine.end() > result_->GetObjNum())
            return false;
        mine = whole_words(*result_, mine);
    }
    const uint32_t words = words_in(*result_, mine);
    if (words * words_in(*other_, source) > 2)
        return false;
    const Codes text = text_of(*other_, source);
    const uint32_t letters = counts(text).letters;
    if (text.size() < SHORTEST || !CVChrExpert::containAccentedLetter(text.data(), uint32_t(text.size()), language) ||
        letters < SHORTEST || letters * 100 < text.size() * 51)
        return false;
    if (CVSpellExpert::possibleSameWord(*result_, mine.first, mine.count, *other_, source.first, source.count) ||
        (words == 1 && isGood(*result_, mine)))
        return false;
    CVoteString found;
    if (CVSpellExpert(*result_).searchCorrectAccentedWord(found, true, *sync_, *other_, source.first, source.count) !=
        1)
        return false;
    for (uint32_t i = 0; i < source.count; ++i) { // they bring their word ends along
        CVoteObj object((*other_)[source.first + i]);
        const CVStrI codes = (*other_)[source.first + i];
        object.language = (*result_)[mine.first + std::min(i, mine.count - 1)].language;
        AddObj(mine.first + std::min(i, mine.count), i < mine.count,
               found.GetString() + codes.start - (*other_)[source.first].start, codes.length, object);
    }
    if (mine.count > source.count)
        AddObjFromRes(mine.first + source.count, mine.count - source.count, VOTE_NONE, 0);
    next = mine.end();
    return true;
}

// ---- capitals ----

// English names: the word stands between capitals, small words aside, or beside "(1".
bool CVAgentSpell::IsInProperName(const CVoteRes &result, const Word &word) const
{
    if (!word.first || word.first >= result.GetObjNum() || word.end() >= result.GetObjNum() ||
        result.GetLanguageName() != "English" || is_small_word(word.text))
        return false;
    struct Neighbour {
        bool capital = false, bracketOne = false;
    };
    const auto look = [&](uint32_t object, bool forward) {
        Neighbour found;
        for (;;) {
            const Run run = word_at(result, object);
            const Codes text = text_of(result, run);
            found = {};
            found.bracketOne = text.size() > 1 && text[0] == sign('(') && text[1] == sign('1');
            if (!found.bracketOne && !text.empty())
                found.capital = CVChrExpert::IsUpper(is_letter(text[0]) || text.size() < 2 ? text[0] : text[1]);
            if (!is_small_word(text) || (forward ? run.end() >= result.GetObjNum() : !run.first))
                return found;
            object = forward ? run.end() : run.first - 1;
        }
    };
    const Neighbour behind = look(word.end(), true), before = look(word.first - 1, false);
    return (behind.capital || behind.bracketOne) && (before.capital || before.bracketOne);
}

namespace {

bool differ_in_case(Codes a, Codes b)
{
    return std::equal(a.begin(), a.end(), b.begin(), b.end(), [](uint16_t x, uint16_t y) {
        return x == y || (ChrConv2Lower(&x) == ZOV_OK && ChrConv2Lower(&y) == ZOV_OK && x == y);
    });
}

} // namespace

// The words differ in the case of their first letter.
bool CVAgentSpell::UpLowInSent(const Word &mine, const Word &other)
{
    if (!differ_in_case(mine.text, other.text))
        return false;
    size_t at = 0;
    const auto is_mark = [](const Word &word) { return is_one_of(word.text[0], "\"'") && word.length() >= 2; };
    const bool starts = !mine.first || !other.first;
    if (!starts && is_mark(mine) && is_mark(other))
        at = 1;
    const bool upper = CVChrExpert::IsUpper(mine.text[at]), otherUpper = CVChrExpert::IsUpper(other.text[at]);
    if (starts) {
        if (upper)
            return true;
        return otherUpper && (takeWordInPlace(other, mine), true);
    }
    const bool lower = CVChrExpert::IsLower(mine.text[at]), otherLower = CVChrExpert::IsLower(other.text[at]);
    const bool keepsCapital = upper && otherLower;
    if (!keepsCapital && !(otherUpper && lower))
        return false;
    const uint16_t before = code_before(*result_, mine), otherBefore = code_before(*other_, other);
    const auto both = [&](auto &&test) { return test(before) && test(otherBefore); };
    const bool capital = keepsCapital ? IsInProperName(*other_, other) : IsInProperName(*result_, mine);
    const bool small = both(CVChrExpert::IsLower) || both([](uint16_t code) { return code == COMMA; });
    bool wantsCapital = true;
    if (!capital && !both(is_sentence_end)) {
        if (small)
            wantsCapital = false;
        else if (!ends_line(*result_, mine.first - 1))
            return false;
    }
    if (wantsCapital != keepsCapital)
        takeWordInPlace(other, mine);
    return true;
}

// ---- the sign at the end ----

// A full stop or a comma: a sentence ends before a capital, and goes on before a small letter.
bool CVAgentSpell::WordEndPunct(const Word &mine, const Word &other)
{
    const uint32_t objects = result_->GetObjNum(), others = other_->GetObjNum();
    if (!mine.first || !other.first || mine.first + 1 == objects || other.first + 1 == others)
        return false;
    const uint16_t last = mine.text.back(), otherLast = other.text.back();
    const bool ends = is_sentence_end(last), otherEnds = is_sentence_end(otherLast);
    const bool comma = last == COMMA, otherComma = otherLast == COMMA;
    if (!ends && !otherEnds && !comma && !otherComma)
        return false;
    const auto take = [&] {
        AddObjFromRes(mine.end() - 1, 1, other.end() - 1, 1);
        return true;
    };
    if (mine.end() >= objects || other.end() >= others)
        return (ends && otherComma) || (otherEnds && comma && take());
    if (CVChrExpert::IsLower(code_behind(*result_, mine)) && CVChrExpert::IsLower(code_behind(*other_, other))) {
        if (ends && otherComma)
            return take();
        // Another sign in the very place of the full stop; not the letter before it.
        if (ends && !otherEnds && links_->IsItemInArr(mine.end() - 1, other.end() - 1) != VOTE_NONE &&
            !is_letter(otherLast))
            return take();
        if (!ends && otherEnds && comma)
            return true;
    }
    const Run behind = word_at(*result_, mine.end());
    const Codes before = text_of(*result_, word_at(*result_, mine.first - 1)), next = text_of(*result_, behind);
    const Codes afterNext = behind.end() < objects ? text_of(*result_, word_at(*result_, behind.end())) : Codes();
    if (before.empty() || next.empty() || !CVChrExpert::IsLower(before[0]) || !CVChrExpert::IsUpper(next[0]) ||
        !(afterNext.empty() || CVChrExpert::IsLower(afterNext[0]) || is_digit(afterNext[0])))
        return false;
    return (ends && otherComma) || (otherEnds && comma && take());
}

// The other engine read a comma or a full stop behind a last letter that reaches over it.
bool CVAgentSpell::RWeChars(const Word &mine, const Word &other)
{
    if (result_->GetLanguageName() == "English" && is_small_word(mine.text))
        return false;
    const size_t length = other.text.size();
    const uint16_t last = mine.text.back(), otherLast = other.text.back();
    if (!is_one_of(last, "yvwfr") || length < 2 || (otherLast != COMMA && otherLast != STOP) ||
        other.text[length - 2] != last)
        return false;
    const uint16_t next = code_behind(*result_, mine);
    const bool hasNext = mine.end() < result_->GetObjNum();
    if (otherLast == COMMA ? !hasNext || CVChrExpert::IsUpper(next) || IsInProperName(*result_, mine)
                           : hasNext && CVChrExpert::IsLower(next))
        return false;
    const uint32_t flags = (*result_)[mine.end() - 1].flags | VOTE_WORD_END;
    AddObjFromRes(mine.end(), 0, other.end() - 1, 1, flags);
    return true;
}

// ---- divided words and compounds ----

// The codes of a word without the hyphen at a line's end; true when there was one.
bool CVAgentSpell::WordInLineEnd(const CVoteRes &result, const Run &word, std::vector<uint16_t> &codes, uint32_t most)
{
    codes.clear();
    const Codes text = text_of(result, word);
    if (text.size() > most)
        return false;
    bool divided = false;
    for (uint32_t i = word.first; i < word.end(); ++i) {
        const Codes object = text_of(result, {i, 1});
        if (ends_line(result, i) && !object.empty() && object[0] == HYPHEN)
            divided = true;
        else
            codes.insert(codes.end(), object.begin(), object.end());
    }
    return divided;
}

// What a word of `from` stands for in the other result. `flags` move a line end that lies elsewhere there.
bool CVAgentSpell::ChangeHalfWordInLineEnd(const Side &from, const Run &word, Run &place, uint32_t &flags)
{
    flags = 0;
    if (from.differs(word, DIFF_ORDER) || from.alone(word))
        return false;
    place.first = from.partner(word.first);
    const uint32_t last = from.last_partner(word.end() - 1);
    if (last < place.first || last >= from.other.GetObjNum())
        return false;
    place.count = last - place.first + 1;
    for (uint32_t i = word.first; i + 1 < word.end(); ++i)
        if (ends_line(from.result, i)) {
            const int64_t there = bottom(from.other[place.first]);
            const int64_t toFirst = std::abs(there - bottom(from.result[word.first]));
            if (std::abs(there - bottom(from.result[word.end() - 1])) < toFirst)
                flags = VOTE_LINE_END;
            break;
        }
    return true;
}

namespace {

// A part of a compound: codes up to the next hyphen, and their objects.
struct Part {
    Run run;
    uint32_t end;
    bool isLast;
};

Part part_at(const CVoteRes &result, const Word &word, uint32_t at, uint32_t object)
{
    const auto hyphen = std::find(word.text.begin() + at, word.text.end(), HYPHEN);
    Part part{{object, 0}, uint32_t(hyphen - word.text.begin()), hyphen == word.text.end()};
    while (part.run.end() < word.end() && result[part.run.end()].start < word.start + part.end)
        ++part.run.count;
    return part;
}

bool is_long_enough(const Part &part, uint32_t at)
{
    return part.run.count && part.end - at >= (part.isLast ? 3u : 2u);
}

} // namespace

bool CVAgentSpell::FromHyphToHyph(const Word &mine, const Word &other)
{
    if (!has(mine.text, HYPHEN) || !has(other.text, HYPHEN))
        return false;
    bool settled = false;
    CVSpellExpert expert(*result_);
    for (uint32_t a = 0, b = 0, object = mine.first, partner = other.first; a < mine.length() && b < other.length();) {
        const Part own = part_at(*result_, mine, a, object), read = part_at(*other_, other, b, partner);
        if (is_long_enough(own, a) && is_long_enough(read, b)) {
            const bool good = expert.CheckWord(*result_, own.run.first, own.run.count);
            const bool otherGood = expert.CheckWord(*other_, read.run.first, read.run.count);
            if (!good && otherGood) {
                Run place = own.run;
                uint32_t flags = 0;
                if (!ChangeHalfWordInLineEnd(side().turned(), read.run, place, flags))
                    place = own.run;
                AddObjFromRes(place.first, place.count, read.run.first, read.run.count, flags);
            }
            settled = settled || good != otherGood;
        }
        a = own.end + 1, b = read.end + 1;
        object = own.run.end() + 1, partner = read.run.end() + 1;
    }
    return settled;
}
