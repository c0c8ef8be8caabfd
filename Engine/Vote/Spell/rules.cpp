// The rules of the spell agent in the order in which they are asked, but for the first ones, which look words up.
//
// Each decides from what is known about the words; the work is done by those in the files beside this one.
#include "Vote/Spell/words.h"

using namespace voting::spell;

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
    return !word.good && !plain(word.mine) && !word.a.orders && !word.x.orders && plain(word.other) &&
           (DoCyrillicandGreek(word, word.next), true);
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
    const bool isWord = word.good && mine.chars.letters >= 2; // "so" is no price
    if (!isWord && RDollars(other))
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

// Whether the other engine's word stands beside this one already, linked with nothing.
bool CVAgentSpell::standsBeside(const Word &mine, const Word &other) const
{
    const auto is_it = [&](uint32_t object) {
        const Run word = word_at(*result_, object);
        return same(text_of(*result_, word), other.text) && side().alone(word);
    };
    return (mine.first && is_it(mine.first - 1)) || (mine.end() < result_->GetObjNum() && is_it(mine.end()));
}

bool CVAgentSpell::takeConfirmedWord(Case &word)
{
    const Word &mine = word.mine, &other = word.other;
    if (!word.hasThird || word.a.ends || word.b.ends || !same(other.text, word.third.text) ||
        (mine.length() >= 3 && same(mine.text.first(3), "and")) || same(mine.text, "O.") ||
        side().elsewhere(mine, other) || side().turned().elsewhere(other, mine)) // it would be lost, or come in twice
        return false;
    if (word.good) {
        const auto paired = [](const Word &read) { return read.chars.brackets && read.chars.brackets % 2 == 0; };
        if (mine.length() == 1 || !word.otherGood || !word.thirdGood || mine.text[0] == sign('`') ||
            (paired(mine) && !paired(other)))
            return false;
    }
    if (!standsBeside(mine, other))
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
    return !word.good && RPageEndNumber(mine, other.first);
}

// Of two longer words that no dictionary knows, the better engine's stays for the rules behind this one. So do numbers,
// which no dictionary can tell apart.
bool CVAgentSpell::mendSize(Case &word)
{
    constexpr uint32_t LONG = 3;
    if (!word.inOrder() || word.mine.chars.digits > word.mine.length() / 2)
        return false;
    const Word &other = word.other, &third = word.third;
    const auto correct = [&](const Side &from, const Word &source, bool isGood) {
        return (word.good || isGood || word.mine.chars.letters < LONG) &&
               RSizeCorr(from, word.mine, source, word.next, word.good, isGood);
    };
    if (word.hasThird && (third.count > 2 || third.chars.letters == third.length()))
        return correct(side(true), third, word.thirdGood);
    return (other.count >= 3 || other.chars.letters == other.length()) && correct(side(), other, word.otherGood);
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

// Where the engines read lines in different orders, a word that a line divides goes on with another half. That half
// stands elsewhere here: it would come in twice, and the other one would be lost. Pieces of a torn word lie side by side.
bool CVAgentSpell::hasOtherHalf(Case &word)
{
    const Side here = side();
    return here.elsewhere(word.mine, word.other, word.mine.count) ||
           here.turned().elsewhere(word.other, word.mine, word.other.count);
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
    return withOther < half && word.agreement != Case::WITH_THIRD && !word.isRest;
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
    if ((word.a.ends && other.chars.letters < 4) || side().elsewhere(mine, other) ||
        (word.a.orders && back.elsewhere(other, mine)))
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
