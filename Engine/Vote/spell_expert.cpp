// Whether a word is good: as it stands, without punctuation, without the hyphen at a line's end, or part by part.
//
// CSpellExp asks the dictionaries about plain texts. CVSpellExpert takes the texts out of results and looks for accents
// that make a word good.
#include <algorithm>

#include "Ground/guard.h"
#include "Ground/stop_point.h"
#include "Vote/text.h"
#include "chk.h"
#include "chr.h"
#include "img.h"
#include "qvkit/voteexperts.h"
#include "zovfile.h"

using voting::Codes;
using voting::text_of;

namespace {

// Judges words and reports the language in which one was found. Every check ends in
// CSpellExp::isGoodWord, which asks the dictionaries in the languages of the page's zone and then
// the program's own list; the functions around it vary the text by dropping punctuation, dropping
// a hyphen or cutting the word into parts. CVSpellExpert adds the image, the zone and the line end
// from a result and keeps the language in language_, where -1 stands for none. The accent search
// at the end feeds changed spellings through the same checks.
constexpr uint16_t STOP = 0x202E, COMMA = 0x202C, SLASH = 0x202F, STAR = 0x202A, LOW_LINE = 0x205F, TILDE = 0x207E;
constexpr uint32_t LONGEST_LISTED = 62; // characters of a word in a list
constexpr int32_t NO_LANGUAGE = -1, ANY_LANGUAGE = -3;

// Nothing is copied: the answer points into `codes`, and `length` shrinks to match. If all signs
// are dropped the length is 0, so callers must look at it before reading.
template <class Drops>
const uint16_t *without_ends(const uint16_t *codes, uint32_t &length, Drops &&drops)
{
    for (; length && drops(*codes); --length)
        ++codes;
    while (length && drops(codes[length - 1]))
        --length;
    return codes;
}

uint16_t closing_of(uint16_t code)
{
    constexpr uint16_t ROUND = 0x2028, SQUARE = 0x205B;
    return code == ROUND ? 0x2029 : code == SQUARE ? 0x205D : 0;
}

std::vector<uint16_t> without(const uint16_t *codes, uint32_t length, uint32_t dropped)
{
    std::vector<uint16_t> rest(codes, codes + length);
    rest.erase(rest.begin() + dropped);
    return rest;
}

bool is_found(uint32_t verdict) { return verdict == CHK_FOUND || verdict == CHK_FOUND_USER; }

} // namespace

// ---- plain texts ----

const uint16_t *CSpellExp::removePuctuations(const uint16_t *codes, uint32_t &length)
{
    return without_ends(codes, length, [](uint16_t code) {
        return code == STAR || code == LOW_LINE || code == TILDE || CVChrExpert::IsPunct(code);
    });
}

const uint16_t *CSpellExp::removePeriods(const uint16_t *codes, uint32_t &length)
{
    return without_ends(codes, length, [](uint16_t code) { return code == STOP || code == COMMA; });
}

// Without a check handle nobody checks words, and none is known to be good.
bool CSpellExp::isGoodWord(int32_t &language, HIMG image, uint32_t zone, const uint16_t *codes, uint32_t length)
{
    language = NO_LANGUAGE;
    if (!check_)
        return false;
    // The converted word lives in a member that the next call overwrites.
    unicode_.resize(length);
    std::transform(codes, codes + length, unicode_.begin(), I2U);
    uint32_t verdict = CHK_REJECTED;
    HDICT dictionary = nullptr;

    const CImage *page = image ? CImage::CheckHandle(image) : nullptr;
    int32_t languages[2] = {NO_LANGUAGE, NO_LANGUAGE};
    // A zone number outside the page leaves both languages unset, and the word is then checked
    // without regard to language.
    if (page && zone < uint32_t(page->ZoneCount())) {
        languages[0] = page->Zone(int32_t(zone)).language1;
        languages[1] = page->Zone(int32_t(zone)).language2;
    }
    // Here the language comes from the dictionary that knew the word. A hit without a dictionary
    // is not accepted, as it could not name one, and the own list is not asked in this branch.
    if (languages[0] == NO_LANGUAGE) {
        check_code(ChkEngineWord(check_, unicode_.c_str(), &verdict, &dictionary, 0, nullptr));
        if (!is_found(verdict) || !dictionary)
            return false;
        DICTDESC description;
        check_code(ChkGetDictDesc(dictionary, &description));
        language = description.language;
        return true;
    }
    const auto knows = [&](int32_t asked) {
        check_code(ChkEngineLangWord(check_, asked, unicode_.c_str(), &verdict, &dictionary, 0, nullptr));
        if (is_found(verdict))
            language = asked;
        return is_found(verdict);
    };
    bool askedAny = false;
    for (int32_t asked : languages) {
        // A missing language ends the list.
        if (asked == NO_LANGUAGE)
            break;
        askedAny = askedAny || asked == ANY_LANGUAGE;
        if (knows(asked) || CheckInOurDict(language, codes, length))
            return true;
    }
    // The last attempt takes any language, unless a zone already asked for that and the same
    // question has failed.
    return !askedAny && knows(ANY_LANGUAGE);
}

bool CSpellExp::isGoodHyphen(int32_t &language, HIMG image, uint32_t zone, const uint16_t *codes, uint32_t length,
                             uint32_t hyphen)
{
    if (isGoodWord(language, image, zone, codes, length))
        return true;
    // The hyphen must have characters on both sides, and position 0 stands for no hyphen. For
    // "re-ad" with hyphen 2, "read" is tried with length 4.
    if (!hyphen || hyphen + 1 >= length || codes[hyphen] != CHR_HYPHEN)
        return false;
    const std::vector<uint16_t> joined = without(codes, length, hyphen);
    return isGoodWord(language, image, zone, joined.data(), length - 1);
}

// Initials such as "A.B." and "A.B.C." are good too.
bool CSpellExp::CheckInOurDict(int32_t &language, const uint16_t *codes, uint32_t length) const
{
    uint32_t inner = length;
    const uint16_t *word = removePuctuations(codes, inner);
    // The list is searched without the punctuation, but the test for initials below needs the full
    // text with its stops. A hit in the list sets language 0, whereas initials leave the language
    // as it was.
    if (inner <= LONGEST_LISTED && ourWords_.Find(word, inner) != VOTE_NONE) {
        language = 0;
        return true;
    }
    if (length != 4 && length != 6)
        return false;
    for (uint32_t i = 0; i < length; i += 2)
        if (!CVChrExpert::IsUpper(codes[i]) || codes[i + 1] != STOP)
            return false;
    return true;
}

bool CSpellExp::checkHyphenFragment(int32_t &language, HIMG image, uint32_t zone, const uint16_t *codes,
                                    uint32_t length)
{
    language = NO_LANGUAGE;
    // A single character passes only as a digit. Two characters are always looked up, and longer
    // parts need at least one letter or digit.
    if (length < 2)
        return length && CVChrExpert::IsDigit(*codes);
    const bool hasText = std::any_of(codes, codes + length, CVChrExpert::IsAlphaNumeric);
    return (length == 2 || hasText) && isGoodWord(language, image, zone, codes, length);
}

bool CSpellExp::checkParenthesesFragment(int32_t &language, HIMG image, uint32_t zone, const uint16_t *codes,
                                         uint32_t length)
{
    language = NO_LANGUAGE;
    if (!length || !std::all_of(codes, codes + length, CVChrExpert::IsAlphaNumeric))
        return false;
    // Unlike beside a hyphen, one letter is enough in brackets, so the ending in "word(s)" passes
    // without a dictionary.
    return length == 1 || isGoodWord(language, image, zone, codes, length);
}

namespace {

// What lies between a bracket among the first signs of a word and the matching one among the last.
void enter_brackets(const uint16_t *&codes, uint32_t &length)
{
    // Only the first opening bracket among the leading signs is considered; if it has no partner
    // at the end, the text stays as it is. "(word)." becomes "word": the search from the end
    // passes the stop and finds the bracket at 5, which leaves 4 characters.
    for (uint32_t i = 0; i < length && CVChrExpert::IsPunct(codes[i]); ++i) {
        const uint16_t closing = closing_of(codes[i]);
        if (!closing)
            continue;
        for (uint32_t end = length; end-- > i + 1 && CVChrExpert::IsPunct(codes[end]);)
            if (codes[end] == closing) {
                codes += i + 1;
                length = end - i - 1;
                return;
            }
        return;
    }
}

// The end of a bracketed part that begins here, or 0.
uint32_t bracket_end(const uint16_t *codes, uint32_t length, uint32_t at)
{
    // A bracket right after another sign does not begin a part, except at position 0 or 1, and the
    // closing one must stand at the end or before a character that is no punctuation. 0 can mean
    // none because a real end always lies behind `at`.
    const uint16_t closing = closing_of(codes[at]);
    if (!closing || (at > 1 && CVChrExpert::IsPunct(codes[at - 1])))
        return 0;
    const uint16_t *end = std::find(codes + at + 1, codes + length, closing);
    if (end == codes + length || (end + 1 != codes + length && CVChrExpert::IsPunct(end[1])))
        return 0;
    return uint32_t(end - codes);
}

} // namespace

// A single character before a hyphen that is no word by itself goes on with the part behind it.
bool CSpellExp::isGoodHyphenWord(int32_t &language, HIMG image, uint32_t zone, const uint16_t *codes, uint32_t length)
{
    enter_brackets(codes, length);
    // Everything before `part` has been accepted. In "word(s)" the bracket at 4 first has "word"
    // checked, then "s"; `part` becomes 7, the length, and nothing is left to check.
    uint32_t part = 0;
    for (uint32_t i = 0; i < length; ++i) {
        const uint32_t end = bracket_end(codes, length, i);
        if (!end && codes[i] != CHR_HYPHEN && codes[i] != SLASH)
            continue;
        if (part < i) {
            if (checkHyphenFragment(language, image, zone, codes + part, i - part))
                part = i + 1;
            else if (i - part > 1)
                return false;
        }
        if (!end)
            continue;
        if (!checkParenthesesFragment(language, image, zone, codes + i + 1, end - i - 1))
            return false;
        part = end + 1;
        // The loop's own step then goes on behind the closing bracket, so signs inside it do not
        // cut the word again.
        i = end;
    }
    // The language reported is that of the part checked last. A single digit or a bracketed letter
    // leaves it at -1 although the word is good.
    return part >= length || checkHyphenFragment(language, image, zone, codes + part, length - part);
}

uint32_t CSpellExp::mayGoodCurtWord(int32_t &language, const uint16_t *codes, uint32_t length) const
{
    constexpr uint32_t LAST_SURE_LINE = 96, LAST_SURE_LINE_OF_TWO = 55;
    language = 0;
    codes = removePeriods(codes, length);
    if (length < 2 || length > LONGEST_LISTED + 1)
        return 0;
    const uint32_t line = curtWords_.Find(codes, length);
    if (line == VOTE_NONE)
        return 0;
    return length <= 4 && line <= (length == 2 ? LAST_SURE_LINE_OF_TWO : LAST_SURE_LINE) ? 2 : 1;
}

bool CSpellExp::loadOurDictionary()
{
    char home[512] = "";
    check_code(ZovGetHomePath(home, sizeof home));
    const std::string folder = home;
    // A list that is already filled is not loaded again, so this may be called repeatedly. The
    // names are added to the folder without a separator, which the home path has to bring along.
    return (ourWords_.GetNum() || ourWords_.BuildOurDict(folder + "OurDict.dat")) &&
           (curtWords_.GetNum() || curtWords_.BuildOurDict(folder + "CurtWord.dat"));
}

// ---- words of results ----

namespace {

uint32_t zone_of(const CVoteRes &result, uint32_t object)
{
    return object < result.GetObjNum() ? result[object].zone : VOTE_NONE;
}

int32_t language_of(const CVoteRes &result, uint32_t object)
{
    // The cast restores the sign of a language kept as a byte, so that 255 becomes -1, the value
    // for no language.
    return object < result.GetObjNum() ? int8_t(result[object].language) : NO_LANGUAGE;
}

} // namespace

// The check handle has to be set before any word is checked, because without one isGoodWord
// refuses every word.
CVSpellExpert::CVSpellExpert(const CVoteRes &result) { GetExperts()->spell.SetCheck(result.GetCheck()); }

// Gives the position, within the word's text, of the last character before the line break. If the
// word starts at 20 and the object after the break at 23, that is 2. 0 means no break; whether the
// character is a hyphen is left to the callers.
uint32_t CVSpellExpert::searchLEHyphen(const CVoteRes &result, uint32_t first, uint32_t count)
{
    for (uint32_t i = first; i < first + count; ++i)
        if (result[i].Has(VOTE_LINE_END))
            return result[i + 1].start - result[first].start - 1;
    return 0;
}

bool CVSpellExpert::CheckWord(const CVoteRes &result, uint32_t first, uint32_t count)
{
    const Codes text = text_of(result, first, count);
    return CheckWord(result, first, text.data(), text.size(), searchLEHyphen(result, first, count));
}

// A short word may need the full stop behind it: "Mr."
bool CVSpellExpert::CheckWord(const CVoteRes &result, uint32_t first, const uint16_t *codes, uint32_t length,
                              uint32_t lineEnd)
{
    constexpr uint32_t LONGEST_ABBREVIATION = 4;
    CSpellExp &spell = GetExperts()->spell;
    uint32_t inner = length;
    const uint16_t *word = CSpellExp::removePuctuations(codes, inner);
    const uint32_t before = uint32_t(word - codes), behind = length - before - inner;
    // The position is moved along with the stripped text: in a quoted word with the hyphen at 3
    // and one sign in front, it becomes 2. At the edges it becomes 0, so no hyphen is removed.
    const uint32_t hyphen = before < lineEnd && lineEnd + 1 < length ? lineEnd - before : 0;
    const auto is_good = [&](uint32_t count) {
        return spell.isGoodHyphen(language_, result.GetImage(), zone_of(result, first), word, count, hyphen);
    };
    // The form with its full stop is tried first, and only if that stop is the single sign behind
    // the word. A text of punctuation alone is not good.
    if (inner &&
        ((inner <= LONGEST_ABBREVIATION && behind == 1 && word[inner] == STOP && is_good(inner + 1)) || is_good(inner)))
        return true;
    // With nothing but punctuation no check has run, and language_ would still hold the answer for
    // an earlier word.
    language_ = NO_LANGUAGE;
    return false;
}

bool CVSpellExpert::CheckHyphenWord(const CVoteRes &result, uint32_t first, uint32_t count)
{
    const Codes text = text_of(result, first, count);
    return CheckHyphenWord(result, first, text.data(), text.size(), searchLEHyphen(result, first, count));
}

// Tries the word as a whole, then in parts, then in parts without the hyphen at the line end. The
// last step is needed because a word broken there would otherwise be cut at a hyphen that is not
// its own.
bool CVSpellExpert::CheckHyphenWord(const CVoteRes &result, uint32_t first, const uint16_t *codes, uint32_t length,
                                    uint32_t lineEnd)
{
    if (CheckWord(result, first, codes, length, lineEnd))
        return true;
    const auto is_compound = [&](const uint16_t *word, uint32_t count) {
        return GetExperts()->spell.isGoodHyphenWord(language_, result.GetImage(), zone_of(result, first), word, count);
    };
    if (is_compound(codes, length))
        return true;
    if (lineEnd && lineEnd + 1 < length && codes[lineEnd] == CHR_HYPHEN &&
        is_compound(without(codes, length, lineEnd).data(), length - 1))
        return true;
    language_ = NO_LANGUAGE;
    return false;
}

uint32_t CVSpellExpert::CheckCurtWord(const CVoteRes &result, uint32_t first, uint32_t count)
{
    const Codes text = text_of(result, first, count);
    const uint32_t answer = GetExperts()->spell.mayGoodCurtWord(language_, text.data(), text.size());
    // mayGoodCurtWord sets language 0 before it searches, so a miss has to be reset here.
    if (!answer)
        language_ = NO_LANGUAGE;
    return answer;
}

void CVSpellExpert::CVChrStat::DoChrStat(const CVoteRes &result, uint32_t first, uint32_t count)
{
    constexpr uint32_t LONGEST = 63, LONG = 4;
    *this = {};
    for (uint32_t end = first; end < first + count;) {
        // GetWord goes back to the start of the word, so a range that begins or ends inside a word
        // still counts that word whole.
        const uint32_t start = result.GetWord(&end);
        const Codes text = text_of(result, start, end - start);
        wc counts;
        CVChrExpert::MapWord(text.data(), text.size(), counts);
        ++words;
        codes += text.size();
        letters += counts.letters;
        digits += counts.digits;
        // Words that are too long or not good still count in the totals above, but not in the
        // kinds below.
        if (text.size() > LONGEST || !CVSpellExpert(result).CheckHyphenWord(result, start, end - start))
            continue;
        const bool isLong = text.size() >= LONG, isShort = !isLong && text.size() >= 2;
        // One character may be something else, such as a comma: "word," has 4 letters in 5
        // characters. "a1" therefore counts both as letters and as digits.
        const bool ofLetters = counts.letters && counts.letters + 1 >= text.size();
        longGood += isLong;
        shortGood += isShort;
        letterWords += ofLetters;
        longLetterWords += ofLetters && isLong;
        shortLetterWords += ofLetters && isShort;
        digitWords += counts.digits && counts.digits + 1 >= text.size();
    }
}

// ---- accents ----

bool CVSpellExpert::possibleSameWord(const CVoteRes &a, uint32_t firstA, uint32_t countA, const CVoteRes &b,
                                     uint32_t firstB, uint32_t countB)
{
    const Codes textA = text_of(a, firstA, countA), textB = text_of(b, firstB, countB);
    const int32_t languageA = language_of(a, firstA), languageB = language_of(b, firstB);
    // Texts of different length are never the same word. Only accented letters of `b` may differ,
    // so exchanging the two results can change the answer.
    return std::equal(textA.data(), textA.data() + textA.size(), textB.data(), textB.data() + textB.size(),
                      [&](uint16_t codeA, uint16_t codeB) {
                          if (codeA == codeB)
                              return true;
                          if (!CVChrExpert::isAccentedLetter(codeB, languageB))
                              return false;
                          const auto similar = CVChrExpert::collectSimilarAccents(codeB, languageA);
                          return std::find(similar.begin(), similar.end(), codeA) != similar.end();
                      });
}

// Where a word with other accents is checked.
struct CVSpellExpert::Place {
    const CVoteRes &result;
    // The object whose zone supplies the languages; the word checked need not be its text.
    uint32_t object;
    // Counted within the changed word, which keeps its length, so one value fits every
    // combination.
    uint32_t lineEnd;
    bool compound;
};

// Every combination is tried, the last letter's alternatives first. Noise that is full of accents would take for ever.
uint32_t CVSpellExpert::swapAccents(CVoteString &found, const Place &place, std::vector<uint16_t> word,
                                    const std::vector<std::vector<uint16_t>> &alternatives)
{
    constexpr uint64_t MOST = 4096;
    // The product is cut off just above the limit at each step, so it cannot overflow however long
    // the word is. A letter without alternatives counts as one.
    uint64_t combinations = 1;
    for (const auto &codes : alternatives)
        combinations = std::min(combinations * std::max<size_t>(codes.size(), 1), MOST + 1);
    if (combinations > MOST)
        return 0;
    const uint32_t length = uint32_t(word.size());
    uint32_t count = 0;
    for (uint32_t number = 0; number < combinations; ++number) {
        stop_point();
        // The number is read as digits, each with as many values as its letter has alternatives.
        // With 2 for an earlier letter and 3 for the last, number 4 picks entry 1 for the last (4
        // % 3) and entry 1 for the earlier one (4 / 3).
        uint32_t rest = number;
        for (size_t i = word.size(); i-- > 0;)
            if (const auto &codes = alternatives[i]; !codes.empty()) {
                word[i] = codes[rest % codes.size()];
                rest /= uint32_t(codes.size());
            }
        const bool good = place.compound
                              ? CheckHyphenWord(place.result, place.object, word.data(), length, place.lineEnd)
                              : CheckWord(place.result, place.object, word.data(), length, place.lineEnd);
        if (good) {
            // The words follow each other without a separator; as they all have the same length,
            // the count returned is enough to cut them apart. Afterwards language_ belongs to the
            // last combination tried, not to a word found.
            found.Append(word.data(), length);
            ++count;
        }
    }
    return count;
}

uint32_t CVSpellExpert::searchCorrectAccentedWord(CVoteString &found, const CVoteRes &result, uint32_t first,
                                                  bool compound, const uint16_t *codes, uint32_t length,
                                                  int32_t language, uint32_t lineEnd)
{
    const int32_t own = language_of(result, first);
    std::vector<std::vector<uint16_t>> alternatives(length);
    // Only letters that have their accent in `language` but not in the result's own language are
    // exchanged. If there are none, the one combination left is the word itself.
    for (uint32_t i = 0; i < length; ++i)
        if (CVChrExpert::isAccentedLetter(codes[i], language) && !CVChrExpert::isAccentedLetter(codes[i], own))
            alternatives[i] = CVChrExpert::collectSimilarAccents(codes[i], own);
    found.Empty();
    return swapAccents(found, {result, first, lineEnd, compound}, {codes, codes + length}, alternatives);
}

// What the partner read comes first.
uint32_t CVSpellExpert::searchCorrectAccentedWord(CVoteString &found, bool compound, const CVoteSync &sync,
                                                  const CVoteRes &result, uint32_t first, uint32_t count)
{
    found.Empty();
    const CVoteRes *other = nullptr;
    const CVSyncArray &links = sync.GetArray(&result, &other);
    // Without a link there is no partner whose language could be used, and `found` stays empty.
    if (!links.GetSyncNum(first))
        return 0;
    const uint32_t partner = *links.GetFirstItem(first);
    const int32_t own = language_of(result, first), language = language_of(*other, partner);
    const Codes text = text_of(result, first, count);
    std::vector<std::vector<uint16_t>> alternatives(text.size());
    for (uint32_t i = 0, object = first; i < text.size(); ++i) {
        const uint16_t code = text.data()[i];
        // Keeps `object` at the one that holds character i, as an object may have several
        // characters or none.
        while (result[object + 1].start <= result[first].start + i)
            ++object;
        if (!CVChrExpert::isAccentedLetter(code, own) || CVChrExpert::isAccentedLetter(code, language))
            continue;
        std::vector<uint16_t> &codes = alternatives[i];
        codes = CVChrExpert::collectSimilarAccents(code, language);
        // Only a single link tells clearly which object of the partner stands for this letter.
        if (links.GetSyncNum(object) != 1)
            continue;
        const Codes read = text_of(*other, *links.GetFirstItem(object), 1);
        if (read.size() == 1 && CVChrExpert::isAccentedLetter(*read.data(), language)) {
            // Removing it before putting it in front avoids trying the same word twice, and it is
            // added even if it was not among the similar letters.
            codes.erase(std::remove(codes.begin(), codes.end(), *read.data()), codes.end());
            codes.insert(codes.begin(), *read.data());
        }
    }
    const uint32_t lineEnd = searchLEHyphen(result, first, count);
    // The line end comes from this result, whose text is being changed, but image and zone come
    // from the partner, whose language the accents now fit.
    return swapAccents(found, {*other, partner, lineEnd, compound}, {text.data(), text.data() + text.size()},
                       alternatives);
}
