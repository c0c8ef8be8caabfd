// Chooses between what the engines read for a word, rule by rule.
//
// DoAgent walks over the words that differ. Each goes through the list of rules below, and the first one that settles it
// ends the matter: nothing changes, or the other engine's word, the third one's or a mended one takes its place. Good
// words, what the third engine says and what a word is made of weigh more than the better engine's name. At the end the
// agent looks over the page: mistakes that recur, missing text, and garbage.
#include "Ground/stop_point.h"
#include "Vote/Spell/words.h"
#include "Vote/word_looks.h"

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
    findAgreed();
    doubts_ = voting::has_doubts(*result);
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
    wordFirst_ = 0, wordEnd_ = VOTE_NONE;
    PageSpecific();
    MissingLine();
    if (third_)
        MissingDropCapGlk();
    InsertLine();
    return true;
}

void CVAgentSpell::findAgreed()
{
    agreed_.assign(size_t(result_->GetObjNum()) + 1, false);
    agreedThere_.assign(size_t(other_->GetObjNum()) + 1, false);
    for (uint32_t at = 0; at < result_->GetObjNum();) {
        const Run word = word_at(*result_, at);
        const uint32_t partner = sync_->EqualWord(result_, word.first);
        if (partner != VOTE_NONE) {
            std::fill_n(agreed_.begin() + word.first, word.count, true);
            std::fill_n(agreedThere_.begin() + partner, word.count, true);
        }
        at = word.end();
    }
}

// Answers where the next word begins.
uint32_t CVAgentSpell::settle(uint32_t object)
{
    constexpr bool (CVAgentSpell::*RULES[])(Case &) = {
        &CVAgentSpell::isOutOfReach,    &CVAgentSpell::mendAccents,        &CVAgentSpell::lookUp,
        &CVAgentSpell::protectNumber,   &CVAgentSpell::mendForeignLetters, &CVAgentSpell::mendFrenchCapital,
        &CVAgentSpell::isConfirmed,     &CVAgentSpell::takeConfirmedEnds,  &CVAgentSpell::mendLine,
        &CVAgentSpell::takeShortWord,   &CVAgentSpell::mendSize,           &CVAgentSpell::mendOneEnd,
        &CVAgentSpell::hasOtherHalf,    &CVAgentSpell::mendEnds,           &CVAgentSpell::mendNumber,
        &CVAgentSpell::mendCaseAndEnd,  &CVAgentSpell::takeConfirmedWord,  &CVAgentSpell::mendFewLetters,
        &CVAgentSpell::mendPunctuation, &CVAgentSpell::takeGoodWord,       &CVAgentSpell::chooseGoodWord,
        &CVAgentSpell::takeParts,       &CVAgentSpell::takeThirdWord,
    };
    stop_point();
    protected_ = VOTE_NONE;
    Case word;
    word.mine = Word(*result_, word_at(*result_, object));
    const uint32_t end = word.mine.end();
    while (object < end && replaced_[object]) // with the word before
        ++object;
    if (object == end)
        return end;
    word.isRest = object > word.mine.first;
    if (word.isRest)
        word.mine = Word(*result_, {object, end - object});
    wordFirst_ = object;
    wordEnd_ = end;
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
    for (uint32_t i = word.first; i < word.end(); ++i)
        if ((*result_)[i].ownDoubt >= voting::SURE)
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

namespace {

bool is_dash(uint16_t code)
{
    const char16_t character = I2U(code);
    return character == u'-' || character == u'\u2013' || character == u'\u2014';
}

// A dash that the other engine read as several.
bool doubles_dash(Codes mine, Codes other)
{
    size_t i = 0, k = 0;
    while (i < mine.size() && k < other.size() && mine[i] == other[k]) {
        const bool dash = is_dash(mine[i]);
        for (++i, ++k; dash && k < other.size() && is_dash(other[k]) && (i == mine.size() || !is_dash(mine[i]));)
            ++k;
    }
    return i == mine.size() && k == other.size() && k > i;
}

} // namespace

bool CVAgentSpell::lookUp(Case &word)
{
    MapWordObj(*back_, *other_, word.other.first, word.other.count, word.b);
    if (same(word.mine.text, word.other.text) || (isSure(word.mine) && !word.isRest) ||
        doubles_dash(word.mine.text, word.other.text))
        return true;
    if (!knowsLanguage_)
        return false;
    word.good = isGood(*result_, word.mine);
    word.otherGood = isGood(*other_, word.other);
    word.thirdGood = word.hasThird && isGood(*third_, word.third);
    return false;
}
