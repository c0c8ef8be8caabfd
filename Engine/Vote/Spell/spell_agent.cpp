// Chooses between what the engines read for a word, rule by rule.
//
// DoAgent walks over the words that differ. Each goes through the list of rules below, and the first one that settles it
// ends the matter: nothing changes, or the other engine's word, the third one's or a mended one takes its place. Good
// words, what the third engine says and what a word is made of weigh more than the better engine's name. At the end the
// agent looks over the page: mistakes that recur, missing text, and garbage.
#include "Ground/job_worker.h"
#include "Vote/Spell/words.h"

using namespace voting::spell;

CVoteAgent *CreateSpellAgent(void) { return new (std::nothrow) CVAgentSpell; }

// ---- the walk ----

Side CVAgentSpell::side(bool third) const
{
    if (third)
        return {*result_, *third_, *toThird_, *fromThird_, true};
    return {*result_, *other_, *links_, *back_, false};
}

bool CVAgentSpell::isGood(const CVoteRes &result, const Run &run) const
{
    return run.count && text_of(result, run).size() < LONGEST_WORD &&
           CVSpellExpert(*result_).CheckHyphenWord(result, run.first, run.count);
}

namespace {

bool has_cyrillic_zone(HIMG image)
{
    const CImage *page = image ? CImage::CheckHandle(image) : nullptr;
    for (int32_t i = 0; page && i < page->ZoneCount(); ++i)
        if (is_cyrillic(page->Zone(i).language1) || is_cyrillic(page->Zone(i).language2))
            return true;
    return false;
}

} // namespace

bool CVAgentSpell::DoAgent(CVoteSync &sync, CVoteRes *result)
{
    sync_ = &sync;
    links_ = &Begin(sync, result);
    back_ = &sync.GetArray(other_);
    third_ = nullptr;
    if (external_ && external_->GetResultB()->GetObjNum()) {
        toThird_ = &external_->GetArray(result, &third_);
        fromThird_ = &external_->GetArray(third_);
    }
    if (!other_->GetObjNum())
        return true;
    if (!result->GetObjNum()) {
        *result = *other_;
        result->SetEngine(other_->GetEngineName().c_str());
        return true;
    }
    takenLines_.assign(sync.GetLineNum(other_), {});
    numericLines_.assign(sync.GetLineNum(other_), 0);
    replaced_.assign(size_t(result->GetObjNum()) + 1, false);
    inserted_ = replaced_;
    doubts_ = std::any_of(result->GetObjs(), result->GetObjs() + result->GetObjNum(),
                          [](const CVoteObj &object) { return object.ownDoubt; });
    knowsLanguage_ = knowsLanguage();
    cyrillicPage_ = has_cyrillic_zone(result->GetImage());
    protected_ = previousOther_ = VOTE_NONE;

    const CGetVWSync &parts = sync;
    uint32_t at = 0;
    for (uint32_t part = 0; part < parts.GetDiffPartNum(); ++part) {
        uint32_t count;
        const uint32_t start = parts.GetDiff(part, *result, count);
        for (at = std::max(at, start); at < start + count && at < result->GetObjNum();)
            at = settle(at);
    }
    protected_ = VOTE_NONE;
    PageSpecific();
    MissingLine();
    if (third_)
        MissingDropCapGlk();
    InsertLine();
    return true;
}

// Answers where the next word begins.
uint32_t CVAgentSpell::settle(uint32_t object)
{
    constexpr bool (CVAgentSpell::*RULES[])(Case &) = {
        &CVAgentSpell::isOutOfReach,      &CVAgentSpell::mendAccents,        &CVAgentSpell::lookUp,
        &CVAgentSpell::protectNumber,     &CVAgentSpell::mendForeignLetters, &CVAgentSpell::mendFrenchCapital,
        &CVAgentSpell::isConfirmed,       &CVAgentSpell::takeConfirmedEnds,  &CVAgentSpell::mendLine,
        &CVAgentSpell::takeShortWord,     &CVAgentSpell::mendSize,           &CVAgentSpell::mendOneEnd,
        &CVAgentSpell::mendEnds,          &CVAgentSpell::mendNumber,         &CVAgentSpell::mendCaseAndEnd,
        &CVAgentSpell::takeConfirmedWord, &CVAgentSpell::mendFewLetters,     &CVAgentSpell::mendPunctuation,
        &CVAgentSpell::takeGoodWord,      &CVAgentSpell::chooseGoodWord,     &CVAgentSpell::takeParts,
        &CVAgentSpell::takeThirdWord,
    };
    stop_point();
    protected_ = VOTE_NONE;
    Case word;
    word.mine = Word(*result_, word_at(*result_, object));
    const uint32_t end = word.mine.end();
    word.mine.first = object;
    word.mine.count = end - object;
    for (const auto rule : RULES) {
        word.next = end;
        if ((this->*rule)(word))
            return word.next == VOTE_NONE ? end : std::max(word.next, end);
    }
    AddDNObjFromRes(word.mine.first, word.mine.count, word.other.first, word.other.count);
    return end;
}

// ---- what there is to compare ----

void CVAgentSpell::MapWordObj(const CVSyncArray &links, const CVoteRes &result, uint32_t first, uint32_t count,
                              wco &found, uint32_t mostEnds)
{
    found = {};
    int64_t width = 0, endGap = 0, gap = 0;
    uint32_t endGaps = 0, gaps = 0;
    for (uint32_t i = first; i < first + count; ++i) {
        const differin_t difference = links.GetDiff(i);
        const CVoteObj &object = result[i];
        const bool isLast = i + 1 == first + count, otherEnd = difference & DIFF_WORD_END;
        const int64_t space = isLast ? 0 : result[i + 1].left - right(object);
        found.texts += !!(difference & DIFF_TEXT);
        found.orders += !!(difference & DIFF_ORDER);
        found.alone += !!(difference & DIFF_ALONE);
        found.kept += !!(object.marks & (VOTE_MARK_1 | VOTE_MARK_2));
        found.lineEnds += object.Has(VOTE_LINE_END);
        width += object.width;
        if (otherEnd && found.ends < mostEnds && !found.ends++)
            found.firstEnd = i;
        if (otherEnd && !isLast)
            endGap += space, ++endGaps;
        if (!otherEnd && !isLast && !object.Has(VOTE_LINE_END))
            gap += space, ++gaps;
    }
    const auto mean = [](int64_t sum, uint32_t number) { return number && sum > 0 ? uint32_t(sum / number) : 0; };
    found.width = mean(width, count);
    found.endGap = mean(endGap, endGaps);
    found.gap = mean(gap, gaps);
}

// Finds the other engine's word. Words that nobody else saw and those that were looked at before are left alone, and so
// are endless ones, unless the other engines read them as several.
bool CVAgentSpell::isOutOfReach(Case &word)
{
    const Word &mine = word.mine;
    MapWordObj(*links_, *result_, mine.first, mine.count, word.a);
    const uint32_t partner = side().partner(mine.first);
    if (word.a.alone == mine.count || partner >= other_->GetObjNum())
        return true;
    const Run other = word_at(*other_, partner);
    if (other.first == previousOther_)
        return true;
    previousOther_ = other.first;
    word.other = Word(*other_, other);
    if (mine.text[0] == END_OF_PROOF)
        return true;
    if (third_) {
        MapWordObj(*toThird_, *result_, mine.first, mine.count, word.x);
        const uint32_t there = side(true).partner(mine.first);
        word.hasThird = word.x.alone < mine.count && there < third_->GetObjNum();
        if (word.hasThird)
            word.third = Word(*third_, word_at(*third_, there));
    }
    if (mine.length() >= LONGEST_WORD && !word.a.orders && mine.chars.letters > 3 * mine.length() / 4) {
        if (FirstisTooLong(mine, other.first, side(), word.next))
            return true;
        if (word.hasThird && !word.x.orders) {
            FirstisTooLong(mine, word.third.first, side(true), word.next);
            return true;
        }
    }
    return word.other.length() >= LONGEST_WORD;
}

bool CVAgentSpell::mendAccents(Case &word) { return IsGoodAccented(word.mine, word.next); }

// Whether the better engine had no doubt about a word. One that never doubts says nothing by it.
bool CVAgentSpell::isSure(const Run &word) const
{
    constexpr uint8_t SURE = 16;
    for (uint32_t i = word.first; i < word.end(); ++i)
        if ((*result_)[i].ownDoubt >= SURE)
            return false;
    return doubts_;
}

// Whether the dictionaries know most of what the better engine had no doubt about. On a page in another language they only
// tempt to take wrong words.
bool CVAgentSpell::knowsLanguage() const
{
    constexpr uint32_t SHORTEST = 4, ENOUGH = 100, FEW = 10;
    uint32_t words = 0, good = 0;
    for (uint32_t at = 0; doubts_ && at < result_->GetObjNum() && words < ENOUGH;) {
        const Run word = word_at(*result_, at);
        at = word.end();
        if (word.count < SHORTEST || !isSure(word) || !all(text_of(*result_, word), CVChrExpert::IsLower))
            continue;
        ++words;
        good += isGood(*result_, word);
    }
    return words < FEW || good >= words / 2;
}

bool CVAgentSpell::lookUp(Case &word)
{
    MapWordObj(*back_, *other_, word.other.first, word.other.count, word.b);
    if (same(word.mine.text, word.other.text) || isSure(word.mine))
        return true;
    if (!knowsLanguage_)
        return false;
    word.good = isGood(*result_, word.mine);
    word.otherGood = isGood(*other_, word.other);
    word.thirdGood = word.hasThird && isGood(*third_, word.third);
    return false;
}

// ---- special words ----

// Letters that were marked as indexes: only numbers such as "3.1" are looked at, and keep their full stop.
bool CVAgentSpell::protectNumber(Case &word)
{
    const Word &mine = word.mine;
    if (!word.a.kept || word.a.ends || word.a.orders)
        return false;
    if (!mine.chars.digits || !mine.chars.stops)
        return true;
    const uint32_t stop = uint32_t(std::find(mine.text.begin(), mine.text.end(), STOP) - mine.text.begin());
    const uint32_t object = result_->GetObjFromString(mine.start + stop);
    const Side here = side();
    const uint32_t partner = here.partner(object), count = std::max(here.links.GetSyncNum(object), 1u);
    if (partner >= other_->GetObjNum())
        return false;
    const Codes read = text_of(*other_, {partner, std::min(count, other_->GetObjNum() - partner)});
    if (!has(read, sign(':')) && !has(read, HYPHEN) && IsGoodDigit(mine.text.data(), mine.length(), mine.start, true))
        protected_ = object;
    return false;
}

bool CVAgentSpell::mendForeignLetters(Case &word)
{
    const auto plain = [](const Word &read) { return !read.chars.cyrillic && !read.chars.greek; };
    return !word.good && !plain(word.mine) && !word.a.orders && !word.x.orders &&
           (plain(word.other) || plain(word.third)) && (DoCyrillicandGreek(word, word.next), true);
}

bool CVAgentSpell::mendFrenchCapital(Case &word)
{
    if (result_->GetLanguageName() != "French" || !same(word.mine.text, "II") || !same(word.other.text, "Il"))
        return false;
    const uint32_t start = word.mine.start;
    const uint16_t before = start ? result_->GetVoteString()[start - 1] : uint16_t(0);
    if (!starts_line(*result_, word.mine.first) && (is_letter(before) || is_one_of(before, ":,;")))
        return false;
    replace(word.mine, word.other);
    return true;
}

bool CVAgentSpell::mendFewLetters(Case &word)
{
    const Word &mine = word.mine, &other = word.other;
    if (mine.chars.letters >= 2 && other.chars.letters >= 2)
        return false;
    if (RDollars(other))
        return true;
    if (other.chars.letters + 1 >= other.length() && other.length() >= 5 && word.otherGood && !word.a.ends &&
        word.b.alone && !word.b.orders) {
        DelSyncObjs(other);
        AddObjFromRes(mine.first, 0, other.first, other.count);
    }
    return true;
}

// ---- what the third engine says ----

// It read the same as this one.
bool CVAgentSpell::isConfirmed(Case &word)
{
    const Word &mine = word.mine, &other = word.other;
    const uint32_t length = mine.length();
    if (!word.hasThird || ((word.a.ends || word.b.ends) && (word.x.ends || length <= other.length())) ||
        !same(mine.text, word.third.text))
        return false;
    const wc &a = mine.chars, &b = other.chars;
    if (a.stops + a.commas == 1 && b.stops + b.commas == 1 && a.stops != b.stops)
        return false;
    if (!word.good && word.otherGood) {
        for (uint32_t i = mine.first; i < mine.end(); ++i)
            if ((*result_)[i].Has(VOTE_SUSPECT))
                return false;
        return true;
    }
    const bool otherCase = length == other.length() && mine.first && !ends_line(*result_, mine.first - 1) &&
                           CVChrExpert::IsUpper(mine.text[0]) != CVChrExpert::IsUpper(other.text[0]) &&
                           same(mine.text.subspan(1), other.text.subspan(1));
    return !otherCase;
}

// Both others end words in the same places.
bool CVAgentSpell::takeConfirmedEnds(Case &word)
{
    const Word &mine = word.mine;
    if (!word.hasThird || !word.a.ends || !word.b.ends || word.a.firstEnd + 1 >= mine.end() || word.a.orders ||
        word.x.orders)
        return false;
    const std::optional<Run> partners = side().partners(mine), there = side(true).partners(mine);
    if (!partners || !there || partners->count != there->count)
        return false;
    for (uint32_t i = 0; i < partners->count; ++i)
        if (ends_word(*other_, partners->first + i) != ends_word(*third_, there->first + i))
            return false;
    if (!same(text_of(*other_, *partners), mine.text) || !same(text_of(*third_, *there), mine.text))
        return false;
    replace(mine, *partners);
    return true;
}

// Both others read the same one or two signs. A good short word is the better engine's, which knows the sentence.
bool CVAgentSpell::takeShortWord(Case &word)
{
    const Word &mine = word.mine, &other = word.other;
    if (!word.hasThird || word.good || word.a.ends || word.b.ends || other.length() > 2 ||
        !same(other.text, word.third.text))
        return false;
    const CVoteObj &first = (*other_)[other.first];
    if (other.end() < other_->GetObjNum() && first.height > 2 * (*other_)[other.end()].height) {
        const wc &chars = other.chars;
        const bool isInitial = other.length() == 1
                                   ? chars.letters + chars.digits == 1
                                   : chars.digits == 2 || (chars.letters == 1 &&
                                                           (is_one_of(other.text[0], "'\"") || other.text[1] == STOP));
        if (!starts_line(*other_, other.first) || !isInitial)
            return false;
        if (mine.first && (*result_)[mine.first - 1].SameBox(first)) { // it is there already
            AddObjFromRes(mine.first, mine.count, VOTE_NONE, 0);
            return true;
        }
    }
    if (word.a.orders) {
        const auto inside = [](const Side &from, Run run, Run partners) {
            return from.partner(run.first) == partners.first && from.last_partner(run.first) < partners.end() &&
                   from.partner(run.end() - 1) >= partners.first && from.last_partner(run.end() - 1) < partners.end();
        };
        if (!inside(side(), mine, other) || !inside(side().turned(), other, mine))
            return false;
    }
    replace(mine, other);
    return true;
}

bool CVAgentSpell::takeConfirmedWord(Case &word)
{
    const Word &mine = word.mine, &other = word.other;
    if (!word.hasThird || word.a.ends || word.b.ends || !same(other.text, word.third.text) ||
        (mine.length() >= 3 && same(mine.text.first(3), "and")) || same(mine.text, "O."))
        return false;
    if (word.good) {
        const auto paired = [](const Word &read) { return read.chars.brackets && read.chars.brackets % 2 == 0; };
        if (mine.length() == 1 || !word.otherGood || !word.thirdGood || mine.text[0] == sign('`') ||
            (paired(mine) && !paired(other)))
            return false;
    }
    replace(mine, other);
    return true;
}

// ---- lines, sizes, word ends and numbers ----

bool CVAgentSpell::mendLine(Case &word)
{
    const Word &mine = word.mine, &other = word.other;
    const wc &a = mine.chars, &b = other.chars;
    if (a.euros && a.euros + a.commas + a.stops + a.digits == mine.length())
        return true; // money
    if (result_->GetLanguageName() != "German" && GarbageLine(mine.first, word.next))
        return true;
    word.next = mine.end();
    if (!word.inOrder())
        return false;
    const uint32_t signs = a.hyphens + a.stops + a.underscores, otherSigns = b.hyphens + b.stops + b.underscores;
    if (!word.a.ends && std::max(signs, otherSigns) >= 5 &&
        (signs > mine.length() / 2 || otherSigns > other.length() / 2) && HyphenLine(mine, other))
        return true;
    return RPageEndNumber(mine, other.first);
}

bool CVAgentSpell::mendSize(Case &word)
{
    if (!word.inOrder())
        return false;
    const Word &other = word.other, &third = word.third;
    if (word.hasThird && (third.count > 2 || third.chars.letters == third.length()))
        return RSizeCorr(side(true), word.mine, third, word.next, word.good, word.thirdGood);
    return (other.count >= 3 || other.chars.letters == other.length()) &&
           RSizeCorr(side(), word.mine, other, word.next, word.good, word.otherGood);
}

bool CVAgentSpell::mendOneEnd(Case &word)
{
    const auto ofSigns = [](const Word &read) {
        return read.chars.brackets + read.chars.hyphens + read.chars.digits == read.length();
    };
    const auto clean = [](const wco &objects) { return objects.ends == 1 && !objects.alone && !objects.orders; };
    if ((word.a.texts && !ofSigns(word.mine)) || !clean(word.a) || !clean(word.b) ||
        (word.b.texts && !ofSigns(word.other)))
        return false;
    return PunctandSpace(word.a.firstEnd, 1) || SpaceAndPar(word.a.firstEnd);
}

bool CVAgentSpell::mendEnds(Case &word) { return word.a.ends && DoWordEnd(word); }

bool CVAgentSpell::mendNumber(Case &word)
{
    const Word &mine = word.mine, &other = word.other;
    const wc &a = mine.chars, &b = other.chars;
    const uint32_t length = mine.length();
    if (word.a.orders)
        return false;
    if (b.ones < 6) {
        if ((length < 4 || a.letters < length) && word.good && word.otherGood && a.digits > length / 2 &&
            b.digits > other.length() / 2 && a.underscores + a.commas + a.stops + a.digits + a.letters == length &&
            a.letters <= 2 && a.underscores <= 1 && b.digits + b.commas + b.stops == other.length() &&
            BetterDigit(mine, other))
            return true;
        if (!(length >= 4 && a.letters == length && word.good) && RNumbers(mine, other.first))
            return true;
    }
    return YearAndMixedNumbers(mine, word.next);
}

bool CVAgentSpell::mendCaseAndEnd(Case &word)
{
    return (word.good && word.otherGood && result_->GetLanguageName() != "German" &&
            UpLowInSent(word.mine, word.other)) ||
           WordEndPunct(word.mine, word.other);
}

// ---- good words ----

// Words with letters, from here on. They are left alone when the engines hardly agree about them.
bool CVAgentSpell::mendPunctuation(Case &word)
{
    const Word &mine = word.mine, &other = word.other;
    if (RWeChars(mine, other) || other.chars.rejects || mine.chars.letters < mine.length() / 3 ||
        other.chars.letters < other.length() / 3)
        return true;
    const auto agreeing = [&](const Side &there) {
        uint32_t count = 0;
        for (uint32_t i = mine.first; i < mine.end(); ++i) {
            const uint32_t partner = there.partner(i);
            count += partner < there.other.GetObjNum() &&
                     text_of(*result_, {i, 1})[0] == text_of(there.other, {partner, 1})[0];
        }
        return count;
    };
    const uint32_t half = mine.length() / 2, withOther = agreeing(side());
    const uint32_t withThird = third_ ? agreeing(side(true)) : 0;
    if (withOther > half && withThird < half)
        word.agreement = Case::WITH_OTHER;
    else if (withThird > half && withOther < half)
        word.agreement = Case::WITH_THIRD;
    return withOther < half && word.agreement != Case::WITH_THIRD;
}

// One of the two words is good.
bool CVAgentSpell::takeGoodWord(Case &word)
{
    const Word &mine = word.mine, &other = word.other;
    if (word.good && !word.otherGood) {
        PunctandSpace(word.a.firstEnd, word.a.ends);
        return true;
    }
    if (word.good || !word.otherGood || word.agreement == Case::WITH_THIRD || signs(other.text) > signs(mine.text))
        return false;
    Run place;
    uint32_t flags = 0;
    const Side back = side().turned();
    if (ChangeHalfWordInLineEnd(back, other, place, flags)) {
        if (AddObjFromRes(place.first, place.count, other.first, other.count, flags))
            InheritFlags(place.first, place.count, other.first, other.count);
        const wc &a = mine.chars;
        if (word.a.ends && a.brackets + a.hyphens + a.digits + a.letters == mine.count &&
            IsIndexed(*result_, mine.first, mine.count))
            toggle(place.end(), VOTE_WORD_END);
        word.next = place.end();
        return true;
    }
    if (((word.a.orders && word.a.ends) || (word.b.orders && word.b.ends)) && other.count < mine.count / 2)
        return true;
    if (word.a.ends && other.chars.letters < 4)
        return true;
    takeWord(mine, other);
    if (!word.a.orders)
        DelSyncObjs(other);
    return true;
}

bool CVAgentSpell::chooseGoodWord(Case &word)
{
    const Word &mine = word.mine, &other = word.other;
    const wc &a = mine.chars, &b = other.chars;
    const uint32_t length = mine.length();
    if (!word.good || !word.otherGood || word.agreement == Case::WITH_THIRD)
        return false;
    const bool startsWord = !mine.first || ends_word(*result_, mine.first - 1);
    const bool speck = a.commas + a.stops + a.letters == length && a.stops <= 1 && a.commas <= 1 &&
                       b.letters == other.length() && is_one_of(mine.text[0], ".,") && startsWord &&
                       !ends_word(*result_, mine.first);
    const bool digits = b.letters == other.length() && a.letters + a.digits == length && a.digits;
    if (speck || digits) {
        replace(mine, other);
        return true;
    }
    if (a.letters + a.brackets == length && b.letters + b.brackets == other.length() && a.brackets == 1 &&
        b.brackets == 2) {
        takeWord(mine, other);
        return true;
    }
    return (result_->GetLanguageName() != "German" && UpLowInSent(mine, other)) ||
           PunctandSpace(word.a.firstEnd, word.a.ends);
}

// ---- last attempts ----

bool CVAgentSpell::takeParts(Case &word)
{
    const Word &mine = word.mine, &other = word.other;
    constexpr uint32_t MOST = 128;
    std::vector<uint16_t> codes;
    if (WordEndPunct(mine, other) || PunctandSpace(word.a.firstEnd, word.a.ends))
        return true;
    if (!WordInLineEnd(*result_, mine, codes, MOST) && !WordInLineEnd(*other_, other, codes, MOST) &&
        FromHyphToHyph(mine, other))
        return true;
    if (word.good && word.otherGood && word.agreement != Case::WITH_THIRD) {
        const uint8_t own = (*result_)[mine.first].language, read = (*other_)[other.first].language;
        CVSpellExpert expert(*result_);
        if ((!own || (own == 0xFF && !read)) && expert.CheckCurtWord(*other_, other.first, other.count) == 2 &&
            !expert.CheckCurtWord(*result_, mine.first, mine.count)) {
            replace(mine, other);
            return true;
        }
    }
    uint32_t next;
    return !word.good && !word.otherGood && knowsLanguage_ &&
           (CollectWordFromOthers(side(), mine, mine, MOST, next) ||
            CollectWordFromOthers(side().turned(), other, mine, MOST, next));
}

// Only the third engine read a good word.
bool CVAgentSpell::takeThirdWord(Case &word)
{
    constexpr uint32_t FAR = 12;
    const Word &mine = word.mine, &third = word.third;
    if (!word.hasThird || word.agreement == Case::WITH_OTHER || word.good || !word.thirdGood ||
        third.chars.letters != third.length() || third.length() < 3)
        return false;
    const Side back = side(true).turned();
    const std::optional<Run> first = back.partners({third.first, 1}), last = back.partners({third.end() - 1, 1});
    if (!first || !last || last->end() <= first->first || last->end() - first->first >= FAR)
        return false;
    const uint32_t start = std::min(mine.first, first->first), end = std::max(mine.end(), last->end());
    const auto take = [&](uint32_t sourceEnd) {
        AddObjFromRes(start, end - start, third.first, sourceEnd - third.first, 0, true);
        return true;
    };
    if (!word.x.ends || (word.x.ends == 1 && word.x.firstEnd + 1 == mine.end()))
        return take(third.end());
    if (word.x.ends == 1 && third.end() < third_->GetObjNum()) {
        const Run next = word_at(*third_, third.end());
        if (back.partner(next.first) < end && next.count >= 2 && isGood(*third_, next))
            return take(next.end());
    }
    return true;
}
