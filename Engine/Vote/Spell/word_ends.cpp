// Rules of the spell agent about words that end in another place for the other engine: run together, torn apart, or spaced.
//
// DoWordEnd counts the word ends that differ on both sides. A single one goes to OneSpace, which looks at the two words
// before and behind it; more of them go to MoreSpace.
#include "Vote/Spell/words.h"

using namespace voting::spell;

namespace {

bool meet(const CVoteRes &a, Run runA, const CVoteRes &b, Run runB)
{
    CVRect shared;
    return shared.Intersect(box_of(a, runA), box_of(b, runB));
}

// The text goes on over word ends.
Codes text_from(const CVoteRes &result, uint32_t start, uint32_t length)
{
    start = std::min(start, result.GetLength());
    return {result.GetVoteString().GetString() + start, std::min(length, result.GetLength() - start)};
}

// Looks words up as compounds, or as they stand.
struct Check {
    const CVoteRes &mine;
    bool compound;

    bool operator()(const CVoteRes &result, uint32_t object, Codes text) const
    {
        if (text.empty() || text.size() >= LONGEST_WORD)
            return false;
        CVSpellExpert expert(mine);
        const uint32_t length = uint32_t(text.size());
        return compound ? expert.CheckHyphenWord(result, object, text.data(), length, 0)
                        : expert.CheckWord(result, object, text.data(), length, 0);
    }
};

uint32_t separators(const wc &chars) { return chars.underscores + chars.hyphens + chars.stops; }
bool has_one_separator(const wc &chars) { return !!chars.underscores + !!chars.hyphens + !!chars.stops == 1; }
bool is_number(const wc &chars, uint32_t length)
{
    return chars.digits + chars.stops + chars.commas + chars.brackets == length;
}
bool is_almost_number(const wc &chars, uint32_t length)
{
    return chars.letters <= 1 && is_number(chars, length - std::min(chars.letters, length));
}
bool is_date(Codes text)
{
    return all(text, [](uint16_t code) { return is_digit(code) || is_one_of(code, "/-"); });
}
// Dots or lines that lead from a word to its page number.
bool leads(const wc &chars, uint32_t length)
{
    return length > 15 && std::max({chars.stops, chars.hyphens, chars.underscores}) > length / 2;
}
bool mixes_separators(Codes text)
{
    const wc chars = counts(text);
    return all(text, is_separator) && chars.underscores && chars.hyphens + chars.stops;
}
// Another column begins far above.
bool lies_far_above(const CVoteObj &next, const CVoteObj &word)
{
    return int64_t(word.top) - bottom(next) > std::max<int64_t>(word.height, 30);
}
Run joined(Run a, Run b) { return {a.first, b.end() - a.first}; }

} // namespace

bool CVAgentSpell::DoWordEnd(Case &word)
{
    if (word.a.ends > 1 || word.b.ends > 1)
        return MoreSpace(word, word.b.ends);
    return (word.mine.count >= 3 || word.other.count >= 3) && word.a.ends == 1 && OneSpace(word);
}

bool CVAgentSpell::MoreSpace(Case &word, uint32_t otherEnds)
{
    if (word.a.ends >= 2 && otherEnds == 1)
        return joinMore(word);
    return word.a.ends == 1 && otherEnds >= 2 && splitMore(word, otherEnds);
}

// ---- several word ends here, one there ----

bool CVAgentSpell::joinMore(Case &word)
{
    const Word &mine = word.mine;
    const wc &chars = mine.chars;
    const Codes text = text_of(*result_, mine);
    const uint32_t length = uint32_t(text.size());
    uint32_t gap = 0;
    word.next = mine.end();
    if (is_almost_number(chars, mine.count) && IsGoodDigit(text.data(), length, (*result_)[mine.first].start, true) &&
        length >= 12 && IsGoodSyncDigit(side(), mine, word.other.first, gap)) {
        replace(mine, {word.other.first, gap});
        return true;
    }
    if (word.good && (separators(chars) < mine.count / 2 || has_one_separator(chars)))
        return true;
    Run partners;
    if (!word.a.orders) {
        if (takeSpacedText(word, partners))
            return true;
        const uint32_t end = links_->GetFirstItem(mine.end())[0];
        const bool longWord = mine.count >= 7 && chars.letters > 2 * mine.count / 3 && !word.good;
        if (longWord && word.hasThird && !word.x.orders && end > word.other.first && end <= other_->GetObjNum()) {
            const Codes read = text_of(*other_, {word.other.first, end - word.other.first});
            if (counts(read).letters > 2 * read.size() / 3 &&
                FirstisTooLong(mine, word.third.first, side(true), word.next))
                return true;
        }
    }
    if (takeOtherWords(word, partners))
        return true;
    splitAtCapitals(word);
    return false;
}

// The same text with spaces between its letters is one word. `partners` receives what the word stands for there.
bool CVAgentSpell::takeSpacedText(Case &word, Run &partners)
{
    constexpr uint32_t FAR = 12, UNLIKE = 16, SHORT = 13;
    const std::optional<Run> found = side().partners(word.mine);
    if (!found)
        return false;
    partners = *found;
    uint32_t end = partners.end();
    while (end < other_->GetObjNum() && !ends_word(*other_, end - 1))
        ++end;
    if (end - partners.end() < FAR)
        partners.count = end - partners.first;
    Run mine = word.mine;
    if (uint32_t(std::abs(int64_t(partners.count) - mine.count)) < UNLIKE)
        if (const std::optional<Run> back = side().turned().partners(partners))
            mine = *back;
    const Codes own = text_of(*result_, mine), read = text_of(*other_, partners);
    for (uint32_t i = partners.first; i < partners.end();) {
        const Run one = word_at(*other_, i);
        if (one.count == 1 && is_one_of(text_of(*other_, one)[0], "-.,/") &&
            word.mine.chars.letters >= 2 * own.size() / 3)
            return false;
        i = one.end();
    }
    if (own.size() != read.size() || (own.size() < SHORT && word.a.ends + 1 != own.size()) || !same(own, read) ||
        word.a.gap * 2 >= word.a.endGap)
        return false;
    replace(mine, partners);
    word.next = mine.end();
    return true;
}

// The other engine's words one by one, where they are good or a line of one separator. What lies between them has to read
// alike there: half a word between mended ones is worse than words that run together.
bool CVAgentSpell::takeOtherWords(Case &word, const Run &partners)
{
    const uint32_t end = std::min(links_->GetFirstItem(word.mine.end())[0], other_->GetObjNum());
    const bool spaced = !word.a.orders && partners.count && word.a.endGap > word.a.width / 2 &&
                        counts(text_of(*other_, partners)).letters == partners.count;
    const Side back = side().turned();
    const auto is_better = [&](const Word &read, Codes own) {
        const uint32_t length = read.length();
        if (length < 4 && !(length >= 2 && read.chars.letters == length && spaced))
            return false;
        if (read.chars.letters + 1 >= length && isGood(*other_, read))
            return true;
        const wc chars = counts(own);
        return !chars.letters && separators(chars) >= own.size() / 2 && is_one_separator(read.text);
    };
    std::vector<std::pair<Run, Run>> better; // place, word
    std::vector<bool> settled(word.mine.count);
    for (uint32_t at = word.other.first; at < end;) {
        const Word read(*other_, word_at(*other_, at));
        at = read.end();
        const std::optional<Run> place = back.alone(read) ? std::nullopt : back.partners(read);
        if (!place)
            continue;
        const Codes own = text_of(*result_, *place);
        const bool takes = is_better(read, own);
        if (takes)
            better.push_back({*place, read});
        for (uint32_t i = place->first; i < place->end() && (takes || same(own, read.text)); ++i)
            if (i >= word.mine.first && i < word.mine.end())
                settled[i - word.mine.first] = true;
    }
    if (std::find(settled.begin(), settled.end(), false) != settled.end())
        return false;
    for (const auto &[place, read] : better) {
        const uint32_t first = place.first;
        const bool splits = first > word.mine.first && !replaced_[first - 1] && !ends_word(*result_, first - 1);
        AddObjFromRes(first, place.count, read.first, read.count, splits ? VOTE_WORD_END : 0);
        word.next = std::max(word.mine.end(), place.end());
    }
    return !better.empty();
}

// "TheQuickFox": a capital begins a word when a good one lies before it.
void CVAgentSpell::splitAtCapitals(const Case &word)
{
    constexpr uint32_t SHORTEST = 3;
    const Word &mine = word.mine;
    if (mine.chars.letters != mine.length())
        return;
    uint32_t piece = mine.first;
    for (uint32_t i = mine.first + 1; i < mine.end(); ++i) {
        if (!CVChrExpert::IsUpper(text_of(*result_, {i, 1})[0]))
            continue;
        if (i - piece >= SHORTEST && CVSpellExpert(*result_).CheckWord(*result_, piece, i - piece))
            toggle(i, VOTE_WORD_END);
        piece = i;
    }
}

// ---- one word end here, several there ----

bool CVAgentSpell::splitMore(Case &word, uint32_t otherEnds)
{
    const Word &read = word.other;
    const Side back = side().turned();
    const uint32_t length = read.length();
    const std::optional<Run> place = back.partners(read);
    if (place && !word.b.orders) {
        const Codes own = text_of(*result_, *place);
        if (length >= 5 && is_date(read.text) && read.chars.ones < 3 && is_date(own) &&
            word.b.endGap > 2 * word.b.width / 3)
            return true;
        if (word.b.endGap > word.b.width && word.b.width >= 13 && own.size() == length &&
            read.chars.letters > 3 * length / 4 &&
            (otherEnds + 1 == length || (length >= 8 && otherEnds >= 3 * length / 4))) {
            word.next = place->end();
            return true;
        }
    }
    uint32_t gap = 0;
    if (is_almost_number(read.chars, read.count) && length >= 8 &&
        IsGoodDigit(read.text.data(), length, read.start, true) && IsGoodSyncDigit(back, read, word.mine.first, gap)) {
        word.next = word.mine.first + gap;
        return true;
    }
    const uint32_t own = word.mine.length();
    if (word.good && !(own < length && same(word.mine.text, read.text.first(own))))
        return true;
    if (word.otherGood) {
        uint32_t deleted = 0;
        bool placed = false;
        for (uint32_t i = read.first; i < read.end(); ++i)
            for (uint32_t k = 0; k < back_->GetSyncNum(i); ++k) {
                const uint32_t partner = back_->GetFirstItem(i)[k];
                if (placed)
                    AddObjFromRes(partner, 1, VOTE_NONE, 0), ++deleted;
                else if (!replace({partner, 1}, read))
                    return true;
                placed = true;
            }
        if (!placed)
            AddObjFromRes(word.mine.first, 0, read.first, read.count);
        word.next = word.mine.first + deleted;
        return true;
    }
    const uint32_t reach = std::max(word.mine.end(), place ? place->end() : 0);
    const uint32_t end = std::min(back.partner(read.end()), reach);
    return end > word.mine.first &&
           CollectWordFromOthers(back, read, {word.mine.first, end - word.mine.first}, 128, word.next);
}

// ---- one word end ----

bool CVAgentSpell::OneSpace(Case &word)
{
    word.next = word.mine.end();
    return word.a.firstEnd + 1 < word.mine.end() ? spaceInside(word, word.mine) : spaceBehind(word, word.mine);
}

// The other engine ends a word inside this one.
bool CVAgentSpell::spaceInside(Case &word, const Word &mine)
{
    const Side here = side(), back = here.turned();
    const uint32_t split = word.a.firstEnd, length = mine.length();
    const Word &first = word.other;
    if (here.alone({split + 1, mine.end() - split - 1}) || first.end() >= other_->GetObjNum())
        return false;
    const Word second(*other_, word_at(*other_, first.end()));
    if (lies_far_above((*other_)[second.first], (*other_)[first.first]) || back.alone(second))
        return false;
    const Run both = joined(first, second);
    const Codes running = text_from(*other_, first.start, length);
    const int64_t width = (right((*result_)[mine.end() - 1]) - (*result_)[mine.first].left) / mine.count;
    // A leader, and what stands behind it.
    if (leads(mine.chars, length) && !ends_line(*other_, second.first - 1) &&
        gap_before(*other_, second.first) > 3 * width) {
        replace(mine, both);
        return true;
    }

    // Which of them are words: this one, and the two there?
    const Codes joinedText = text_from(*other_, first.start, first.length() + second.length());
    const Check check{*result_, has(mine.text, HYPHEN) && has(joinedText, HYPHEN)};
    bool good;
    if (is_number(mine.chars, length)) {
        uint32_t gap = 0;
        good = IsGoodDigit(mine.text.data(), length, mine.start, true);
        if (good && length >= 4 && !word.a.orders && word.x.firstEnd != VOTE_NONE &&
            IsGoodSyncDigit(here, mine, first.first, gap)) {
            replace(mine, {first.first, gap});
            return true;
        }
    } else
        good = check(*result_, mine.first, mine.text);
    std::vector<uint16_t> whole;
    if (!good && WordInLineEnd(*result_, mine, whole, LONGEST_WORD))
        good = check(*result_, mine.first, whole);
    const bool firstGood = first.length() >= 2 && check(*other_, first.first, first.text);
    const bool secondGood = second.length() >= 2 && check(*other_, first.first, second.text);

    if (thirdReadsToo(word, mine) || partLines(mine, first, second, firstGood, secondGood) || good)
        return true;

    const bool plain = first.length() >= 3 && second.length() >= 3 && same(mine.text, running) &&
                       mine.chars.letters + 1 >= length &&
                       mine.chars.letters + mine.chars.stops + mine.chars.hyphens + mine.chars.commas == length;
    if ((firstGood && secondGood) || ((firstGood || secondGood) && plain))
        return takeTwoWords(word, mine, first, second);

    // Two words here that only lack their space.
    const uint32_t head = (*result_)[split + 1].start - mine.start;
    if (head >= 2 && head + 2 <= length && !replaced_[split] && check(*result_, mine.first, mine.text.first(head)) &&
        check(*result_, mine.first, mine.text.subspan(head))) {
        toggle(split + 1, VOTE_WORD_END);
        return true;
    }
    // One word there that has a space too many.
    const uint32_t alphanumeric = first.chars.letters + first.chars.digits + second.chars.letters + second.chars.digits;
    const std::optional<Run> place = back.partners(both);
    if (!place || word.a.orders || word.a.alone || alphanumeric != joinedText.size() ||
        !check(*other_, first.first, joinedText))
        return false;
    putWord(*place, {joinedText.begin(), joinedText.end()}, false);
    word.next = place->end();
    return true;
}

// The third engine has this word's text, with the other's space or without.
bool CVAgentSpell::thirdReadsToo(const Case &word, const Word &mine)
{
    const uint32_t length = mine.length(), split = word.a.firstEnd, thirdEnd = word.x.firstEnd;
    if (!word.hasThird || mine.chars.digits >= length / 2 || (thirdEnd != split && thirdEnd != VOTE_NONE) ||
        !same(mine.text, text_from(*third_, word.third.start, length)))
        return false;
    if (thirdEnd == VOTE_NONE)
        return true;
    if (!same(mine.text, text_from(*other_, word.other.start, length)))
        return false;
    toggle(split + 1, VOTE_WORD_END);
    return true;
}

// Lines of two kinds run together: the other engine knows where the second begins.
bool CVAgentSpell::partLines(const Word &mine, const Word &first, const Word &second, bool firstGood, bool secondGood)
{
    if (separators(mine.chars) < mine.length() / 2 || !mine.chars.underscores ||
        !(mine.chars.hyphens + mine.chars.stops))
        return false;
    const Run both = joined(first, second);
    const uint32_t middle = std::clamp(side().turned().partner(second.first), mine.first, mine.end());
    if (is_one_separator(second.text)) {
        firstGood ? replace(mine, both) : replace({middle, mine.end() - middle}, second);
        return true;
    }
    if (is_one_separator(first.text)) {
        secondGood ? replace(mine, both) : replace({mine.first, middle - mine.first}, first);
        return true;
    }
    return false;
}

// False when they do not lie where this one does.
bool CVAgentSpell::takeTwoWords(const Case &word, const Word &mine, const Word &first, const Word &second)
{
    const uint32_t split = word.a.firstEnd;
    const Run both = joined(first, second);
    if (!meet(*result_, mine, *other_, second) || (word.a.orders && both.count <= 4))
        return false;
    const wc &chars = mine.chars;
    if (chars.letters + chars.digits + chars.brackets + chars.hyphens == mine.length() &&
        IsIndexed(*result_, mine.first, mine.count) && split > mine.first) {
        replace({mine.first, split - mine.first}, first);
        AddObjFromRes(split, mine.end() - split, second.first, second.count, VOTE_WORD_END);
    } else
        replace(mine, both);
    return true;
}

// Signs and figures that stand apart on purpose.
bool CVAgentSpell::standsApart(const Case &word, const Word &mine, const Word &next) const
{
    const Word &read = word.other;
    const uint32_t length = mine.length(), readLength = read.length();
    if (next.length() == 1) {
        const int64_t gap = gap_before(*result_, next.first), usual = word.a.gap;
        const bool isWord = mine.chars.letters == length || (length >= 4 && mine.chars.letters + 1 == length);
        if ((mine.chars.digits + mine.chars.stops + mine.chars.commas == length && next.text[0] == sign('$') &&
             gap > 3 * usual) ||
            (isWord && is_one_of(next.text[0], "!:;") && gap > 4 * usual))
            return true;
    }
    const bool isYear = readLength == 4 && (same(read.text.first(2), "19") || same(read.text.first(2), "20"));
    if (word.b.orders || !is_date(read.text) || readLength < 3 || isYear || next.length() < 2)
        return false;
    const std::optional<Run> place = side().turned().partners(read);
    if (!place)
        return false;
    const uint32_t count = std::min(place->count, result_->GetObjNum() - next.first);
    return is_date(text_of(*result_, {next.first, count})) &&
           (readLength == 3 ? length == 1 && next.length() == 2 && word.b.endGap > 2 * word.b.gap
                            : length >= 2 && word.b.endGap > 2 * word.b.width / 3);
}

// Lines of two kinds, cut in the wrong place.
bool CVAgentSpell::mendLineEnds(const Word &mine, const Word &next, const Word &read, bool good, bool nextGood)
{
    if (separators(read.chars) < read.length() / 2 || !has_one_separator(read.chars))
        return false;
    const uint32_t middle = std::clamp(side().partner(next.first), read.first, read.end());
    if (mixes_separators(mine.text))
        nextGood ? replace(mine, {read.first, middle - read.first}) : replace(joined(mine, next), read);
    else if (mixes_separators(next.text))
        good ? replace(next, {middle, read.end() - middle}) : replace(joined(mine, next), read);
    else
        return false;
    return true;
}

// The other engine's word goes on behind the end of this one.
bool CVAgentSpell::spaceBehind(Case &word, const Word &mine)
{
    const Side here = side(), back = here.turned();
    const Word &read = word.other;
    const uint32_t length = mine.length(), readLength = read.length();
    if ((word.a.orders && read.chars.letters < 3) || mine.end() >= result_->GetObjNum())
        return false;
    const Word next(*result_, word_at(*result_, mine.end()));
    if (lies_far_above((*result_)[next.first], (*result_)[mine.first]))
        return false;
    const Run both = joined(mine, next);
    const int64_t gap = gap_before(*result_, next.first);
    const auto stays = [&] {
        word.next = both.end();
        return true;
    };
    const auto take = [&](const Run &source) {
        replace(both, source);
        return stays();
    };

    if (standsApart(word, mine, next))
        return true;
    // A leader, and what stands behind it.
    const int64_t width = (right((*other_)[read.end() - 1]) - (*other_)[read.first].left) / read.count;
    if (leads(read.chars, readLength) && !ends_line(*result_, mine.end() - 1) && gap > 3 * width)
        return stays();
    const uint32_t partner = here.partner(word.a.firstEnd);
    if (partner < read.first || partner >= read.end())
        return false;
    const uint32_t behind = partner + 1;
    if ((behind < read.end() && back.alone({behind, read.end() - behind})) || here.alone(next))
        return false;

    // Which of them are words: the two here, and the one there?
    const Codes joinedText = text_from(*result_, mine.start, length + next.length());
    const Check check{*result_, has(joinedText, HYPHEN) && has(read.text, HYPHEN)};
    const bool good = length >= 2 && check(*result_, mine.first, mine.text);
    const bool nextGood = next.length() >= 2 && check(*result_, mine.first, next.text);
    bool otherGood;
    if (is_number(read.chars, readLength)) {
        uint32_t reach = 0;
        otherGood = IsGoodDigit(read.text.data(), readLength, read.start, true);
        if (otherGood && readLength >= 4 && !word.a.orders && IsGoodSyncDigit(back, read, mine.first, reach)) {
            word.next = mine.first + reach;
            return true;
        }
    } else
        otherGood = check(*other_, read.first, read.text);
    std::vector<uint16_t> whole;
    if (!otherGood && WordInLineEnd(*other_, read, whole, LONGEST_WORD))
        otherGood = check(*other_, read.first, whole);

    if (mendLineEnds(mine, next, read, good, nextGood))
        return stays();

    // One word there, or two that only lack their space.
    bool mayCollect = false;
    if (otherGood && read.chars.letters >= mine.chars.letters / 2) {
        if (meet(*other_, read, *result_, next))
            return take(read);
        if (read.end() < other_->GetObjNum()) {
            const Word more(*other_, word_at(*other_, read.end()));
            if (back.differs(more, DIFF_GROUP))
                return false;
            if (check(*other_, read.first, more.text) && meet(*other_, more, *result_, next))
                return take(joined(read, more));
        }
        mayCollect = true;
    } else if (!otherGood && good && nextGood)
        return stays();
    if (!mayCollect && behind < read.end()) {
        const uint32_t head = (*other_)[behind].start - read.start;
        if (check(*other_, read.first, read.text.first(head)) && check(*other_, read.first, read.text.subspan(head))) {
            replace(mine, {read.first, behind - read.first});
            AddObjFromRes(next.first, next.count, behind, read.end() - behind, VOTE_WORD_END);
            return stays();
        }
    }
    if (word.a.orders || mine.chars.letters < length / 2 || read.chars.letters < readLength / 2)
        return false;
    return CollectWordFromOthers(back, read, both, LONGEST_WORD, word.next);
}

// ---- signs and brackets at a word end ----

// "3. 5" against "3.5": nothing ends between two signs.
bool CVAgentSpell::PunctandSpace(uint32_t object, uint32_t count)
{
    if (count != 1 || object == VOTE_NONE)
        return false;
    const uint32_t partner = side().partner(object);
    if (object + 1 >= result_->GetObjNum() || partner + 1 >= other_->GetObjNum())
        return false;
    const auto sign_behind = [](const CVoteRes &result, uint32_t at) {
        const uint32_t next = result[at].start + 1;
        const uint16_t code = next < result.GetLength() ? result.GetVoteString()[next] : uint16_t(0);
        return code == STOP || code == COMMA;
    };
    if (!sign_behind(*result_, object) || !sign_behind(*other_, partner))
        return false;
    if (!ends_word(*result_, object))
        return true;
    if (ends_word(*other_, partner) || CVStrI((*result_)[object]).length == 2)
        return false;
    toggle(object + 1, VOTE_WORD_END);
    return true;
}

// A closing bracket ends a word when one of the engines says so, an opening one only when both do.
bool CVAgentSpell::SpaceAndPar(uint32_t object)
{
    const uint32_t partner = side().partner(object);
    if (partner >= other_->GetObjNum())
        return false;
    const uint16_t code = text_of(*result_, {object, 1})[0];
    const bool closing = is_one_of(code, ")}]");
    if (!closing && !is_one_of(code, "({["))
        return false;
    const bool ends = ends_word(*result_, object), otherEnds = ends_word(*other_, partner);
    if (ends != otherEnds) {
        if (ends != closing && object + 1 < result_->GetObjNum())
            toggle(object + 1, VOTE_WORD_END);
        else
            mark(object);
    }
    return true;
}
