// A word made of what both engines read, when neither read a good one.
//
// The places where they differ are alternatives. Every combination is tried until one is a good word.
#include "Ground/stop_point.h"
#include "Vote/Spell/words.h"

using namespace voting::spell;

namespace {

struct Alternative {
    uint32_t offset, length; // what stands in the word now
    std::vector<uint16_t> own, partner;
};

using Buffer = std::vector<uint16_t>;

// Alternatives of one word, tried in every combination.
class Picker {
public:
    Picker(const CVoteRes &result, uint32_t first, uint32_t hyphen, uint32_t most)
        : result_(result), first_(first), hyphen_(hyphen), most_(most)
    {
    }
    bool pick(Buffer &word, std::vector<Alternative> &alternatives, size_t at)
    {
        if (word.size() >= LONGEST_WORD || at == alternatives.size())
            return false;
        for (const bool own : {true, false}) {
            change(word, alternatives, at, own);
            if ((pick(word, alternatives, at + 1) || is_good(word)) && word.size() >= SHORTEST)
                return true;
        }
        return false;
    }

private:
    static constexpr size_t SHORTEST = 4;

    void change(Buffer &word, std::vector<Alternative> &alternatives, size_t at, bool own)
    {
        Alternative &changed = alternatives[at];
        const Buffer &text = own ? changed.own : changed.partner;
        if (word.size() - changed.length + text.size() >= most_)
            return;
        word.erase(word.begin() + changed.offset, word.begin() + changed.offset + changed.length);
        word.insert(word.begin() + changed.offset, text.begin(), text.end());
        for (size_t i = at + 1; i < alternatives.size(); ++i)
            alternatives[i].offset += uint32_t(text.size()) - changed.length;
        changed.length = uint32_t(text.size());
    }
    bool is_good(const Buffer &word)
    {
        const uint32_t length = uint32_t(word.size());
        if (!length || !CVSpellExpert(result_).CheckHyphenWord(result_, first_, word.data(), length, hyphen_))
            return false;
        return counts(word).digits <= 2 * length / 3 || CVAgentSpell::IsGoodDigit(word.data(), length, 0, false);
    }

    const CVoteRes &result_;
    uint32_t first_, hyphen_, most_;
};

// Places where the engines differ, with both texts.
std::vector<Alternative> alternatives_in(const Side &from, const Word &word)
{
    constexpr size_t MOST = 7, LONGEST = 15;
    std::vector<Alternative> found;
    uint32_t free = 0;
    for (uint32_t i = word.first; i < word.end() && found.size() < MOST; ++i) {
        if (!from.differs(i, DIFF_TEXT) || from.differs(i, DIFF_ALONE | DIFF_ORDER))
            continue;
        const uint32_t first = from.partner(i), last = from.last_partner(i);
        if (last < first || last >= from.other.GetObjNum())
            continue;
        const uint32_t ownFirst = std::min(i, from.back.GetSyncNum(first) ? from.turned().partner(first) : i);
        const uint32_t ownLast = std::max(i, from.back.GetSyncNum(last) ? from.turned().last_partner(last) : i);
        if (ownFirst < word.first || ownLast >= word.end())
            continue;
        const Codes own = text_of(from.result, {ownFirst, ownLast - ownFirst + 1});
        const Codes partner = text_of(from.other, {first, last - first + 1});
        const uint32_t offset = from.result[ownFirst].start - word.start;
        if (offset < free || own.size() > LONGEST || partner.size() > LONGEST)
            continue;
        found.push_back({offset, uint32_t(own.size()), {own.begin(), own.end()}, {partner.begin(), partner.end()}});
        free = offset + uint32_t(own.size());
    }
    return found;
}

} // namespace

// Letters keep their places where there are as many as before.
void CVAgentSpell::putWord(const Run &place, const std::vector<uint16_t> &codes, bool endsLine)
{
    if (!place.count || codes.empty())
        return;
    const uint8_t ends = (*result_)[place.end() - 1].flags | (endsLine ? VOTE_LINE_END : 0);
    if (codes.size() == place.count && text_of(*result_, place).size() == place.count) {
        for (uint32_t i = 0; i < place.count; ++i) {
            CVoteObj object((*result_)[place.first + i]);
            const uint8_t before = object.flags;
            object.flags = i + 1 == place.count ? ends : uint8_t(before & ~VOTE_WORD_END);
            if (codes[i] != text_of(*result_, {place.first + i, 1})[0] || object.flags != before)
                AddObj(place.first + i, 1, &codes[i], 1, object);
        }
        return;
    }
    CVoteObj object((*result_)[place.first]);
    object.SetRect(box_of(*result_, place));
    object.flags = ends;
    AddObj(place.first, place.count, codes.data(), uint32_t(codes.size()), object);
}

bool CVAgentSpell::CollectWordFromOthers(const Side &from, const Word &word, const Run &mine, uint32_t most,
                                         uint32_t &next)
{
    next = mine.end();
    if (word.length() >= most || text_of(from.result, word).size() != word.length())
        return false; // too long, or only the rest of a word
    stop_point();
    const bool isOther = &from.result != result_;
    uint32_t lineEnd = word.first;
    while (lineEnd < word.end() && !ends_line(from.result, lineEnd))
        ++lineEnd;
    const uint32_t firstLine = lineEnd + 1 < word.end() ? from.result[lineEnd + 1].start - word.start : 0;
    const uint32_t hyphen = firstLine && word.text[firstLine - 1] == HYPHEN ? firstLine - 1 : 0;
    Buffer made(word.text.begin(), word.text.end());
    std::vector<Alternative> alternatives = alternatives_in(from, word);
    if (!Picker(from.result, word.first, hyphen, most).pick(made, alternatives, 0))
        return false;
    Run place = mine;
    if (isOther) {
        const std::optional<Run> partners = from.partners(word);
        if (!partners || partners->first > mine.end() || mine.first > partners->end())
            return false;
        // Up to what the next word stands for, but not over text that the other engine did not see.
        const uint32_t reach = std::max(mine.end(), partners->end());
        if (word.end() < from.result.GetObjNum() && !from.differs(word.end(), DIFF_ORDER)) {
            next = std::min(from.partner(word.end()), reach);
            if (next > mine.first)
                place.count = next - mine.first;
        }
    }
    if ((word.chars.letters > word.length() / 2 && counts(made).letters < made.size() / 2) ||
        signs(made) > signs(text_of(*result_, place)))
        return false;
    if (!hyphen || hyphen >= made.size() || made[hyphen] != HYPHEN) {
        putWord(place, made, false);
        return true;
    }
    uint32_t half = lineEnd + 1;
    if (isOther)
        half = from.partner(half);
    half = std::clamp(half, place.first, place.end());
    putWord({place.first, half - place.first}, {made.begin(), made.begin() + hyphen + 1}, true);
    putWord({half, place.end() - half}, {made.begin() + hyphen + 1, made.end()}, false);
    return true;
}
