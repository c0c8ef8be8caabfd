// Rules of the spell agent that take a whole stretch from another engine: run-together text, letters of another script, and
// large characters.
#include "Vote/Spell/words.h"

using namespace voting::spell;

// A run of letters without word ends, where the other engine read good words.
bool CVAgentSpell::FirstisTooLong(const Run &word, uint32_t sourceFirst, const Side &from, uint32_t &next)
{
    next = word.end();
    const uint32_t end = from.partner(word.end());
    if (end > from.other.GetObjNum() || end <= sourceFirst)
        return false;
    uint32_t words = 0, good = 0, reach = end;
    for (uint32_t at = sourceFirst; at < end;) {
        const Run read{at, word_at(from.other, at).end() - at};
        ++words;
        good += read.count >= 2 && isGood(from.other, read);
        at = read.end();
        reach = std::max(reach, at);
    }
    if (good <= words / 2)
        return false;
    const Run source{sourceFirst, reach - sourceFirst};
    const std::optional<Run> back = from.turned().partners(source);
    if (!back || uint32_t(std::abs(int64_t(back->count) - word.count)) >= std::max(word.count / 10, 6u))
        return false;
    const Run place{std::min(word.first, back->first), std::max(back->count, word.count)};
    AddObjFromRes(place.first, place.count, source.first, source.count, 0, from.third);
    next = place.end();
    return true;
}

// Look-alikes of another script, where the other engine read plain letters.
bool CVAgentSpell::DoCyrillicandGreek(const Case &word, uint32_t &next)
{
    next = word.mine.end();
    const CImage *page = result_->GetImage() ? CImage::CheckHandle(result_->GetImage()) : nullptr;
    const uint16_t zone = (*result_)[word.mine.first].zone;
    if ((page && zone < page->ZoneCount() && is_cyrillic(page->Zone(zone).language1)) || word.other.chars.cyrillic ||
        word.other.chars.greek)
        return false;
    const std::optional<Run> partners = side().partners(word.mine);
    if (!partners)
        return false;
    const Run source{std::min(word.other.first, partners->first), std::max(word.other.count, partners->count)};
    const std::optional<Run> back = side().turned().partners(source);
    if (!back)
        return false;
    const Run place{std::min(word.mine.first, back->first), std::max(word.mine.count, back->count)};
    if (place.end() > result_->GetObjNum())
        return false;
    replace(place, source);
    next = place.end();
    return true;
}

// ---- large characters ----

bool CVAgentSpell::RSizeCorr(const Side &from, const Run &word, const Run &source, uint32_t &next, bool keepMine,
                             bool narrow)
{
    constexpr uint16_t LARGE = 80;
    constexpr size_t MOST = 64;
    next = 0;
    const CVoteRes &read = from.other;
    bool isLarge = false;
    for (uint32_t i = source.first; i < source.end(); ++i)
        isLarge = isLarge || read[i].height > LARGE;
    if (!isLarge)
        return false;
    if (keepMine && (!narrow || word.count >= source.count)) {
        next = word.end();
        return true;
    }
    std::vector<uint32_t> partners;
    for (uint32_t i = source.first; i < source.end(); ++i)
        for (uint32_t k = 0; k < from.back.GetSyncNum(i); ++k) {
            const uint32_t partner = from.back.GetFirstItem(i)[k];
            if (partners.size() < MOST && !belongsElsewhere(partner, source, from) &&
                std::find(partners.begin(), partners.end(), partner) == partners.end())
                partners.push_back(partner);
        }
    const uint32_t taken = uint32_t(partners.size());
    if (partners.empty())
        AddObjFromRes(word.first, 0, source.first, source.count, 0, from.third);
    for (uint32_t i = 0; i < taken; ++i) {
        if (!i)
            AddObjFromRes(partners[i], 1, source.first, source.count, 0, from.third);
        else
            AddObjFromRes(partners[i], 1, VOTE_NONE, 0);
        next = std::max(next, partners[i] + 1);
    }
    const uint32_t behind = word.first + taken;
    if (behind >= result_->GetObjNum())
        return true;
    if (taken < word.count && !share_height(read[source.first], (*result_)[behind]))
        AddObjFromRes(behind, word.count - taken, VOTE_NONE, 0);
    if (taken) {
        const uint8_t changed = read[source.end() - 1].flags ^ (*result_)[partners.back()].flags;
        const bool keepsEnd = narrow && !(from.links.GetDiff(behind) & DIFF_ALONE);
        toggle(behind, changed & (VOTE_LINE_END | (keepsEnd ? 0 : VOTE_WORD_END)));
    }
    return true;
}
