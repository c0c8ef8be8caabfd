// How the spell agent writes down what it wants: nothing is changed twice, and nothing comes in twice.
//
// A replacement keeps off the objects that an earlier one took. What comes in between two objects never lies inside a
// replaced stretch: it stands before or behind it.
#include "Vote/Spell/words.h"

using namespace voting::spell;

// Hands the wishes of the spelling rules to CVoteAgent and keeps them from colliding.
// AddObjFromRes is the gate: a run without objects of ours goes to insert, or to toggle if it has
// only flags, and other runs are trimmed, claimed in replaced_ and perhaps split. replace,
// takeWord, takeWordInPlace, AddObjFromResIns and DelSyncObjs all pass through it, while AddObj
// makes checks of its own for codes given directly. inserted_ notes where something came in,
// agreed_ and agreedThere_ bar objects from change, and proposals_ shows which source objects are
// used already.
void CVAgentSpell::toggle(uint32_t behind, uint32_t flags)
{
    if (flags)
        CVoteAgent::AddObjFromRes(behind, 0, 0, 0, flags, false);
}

// Calls the base class directly, because AddObjFromRes of this class returns at once for source 0
// with count 0. A deletion has VOTE_NONE as its source instead.
void CVAgentSpell::mark(uint32_t object) { CVoteAgent::AddObjFromRes(object, 1, 0, 0, 0, false); }

void CVAgentSpell::insert(uint32_t first, uint32_t sourceFirst, uint32_t sourceCount, uint32_t flags, bool fromThird)
{
    // With 5 to 8 replaced, an insertion at 7 moves on to 9, while one at 5 stays if 4 is not
    // replaced, since 5 is then the front edge. The third engine's text is dropped here instead of
    // moved.
    if (replaced_[first]) {
        if (fromThird)
            return;
        if (first && replaced_[first - 1])
            while (first < result_->GetObjNum() && replaced_[first])
                ++first;
    }
    // A later replacement must not run across this place; AddObjFromRes stops claiming here.
    // `first` may be one past the last object, so both tables need an entry for it.
    inserted_[first] = true;
    CVoteAgent::AddObjFromRes(first, 0, sourceFirst, sourceCount, flags, fromThird);
}

// The full stop of a number stays: what lies before and behind it is replaced by itself.
bool CVAgentSpell::splitAtProtected(uint32_t first, uint32_t count, uint32_t sourceFirst, uint32_t sourceCount,
                                    uint32_t flags, bool fromThird)
{
    // False lets the caller record the replacement as a whole. A deletion, which has no source, is
    // not split.
    if (protected_ == VOTE_NONE || protected_ < first || protected_ >= first + count || sourceFirst == VOTE_NONE)
        return false;
    constexpr uint32_t CLEAR = 2; // objects that may be linked with it
    const Side from = side(fromThird);
    const std::optional<Run> there = from.partners({protected_, 1});
    const std::optional<Run> here = there ? from.turned().partners(*there) : std::nullopt;
    if (!here)
        return false;
    // True with nothing recorded: the links are too wide to tell which objects belong to the
    // protected one, so the text stays as it is.
    if (there->count > CLEAR || here->count > CLEAR)
        return true;
    const uint32_t end = first + count, sourceEnd = sourceFirst + sourceCount;
    if (here->first < first || here->end() > end || there->first < sourceFirst || there->end() > sourceEnd)
        return false;
    const auto piece = [&](uint32_t from, uint32_t to, uint32_t sourceFrom, uint32_t sourceTo, uint32_t ends) {
        if (from != to || sourceFrom != sourceTo)
            CVoteAgent::AddObjFromRes(from, to - from, sourceFrom == sourceTo ? VOTE_NONE : sourceFrom,
                                      sourceTo - sourceFrom, ends, fromThird);
    };
    // With 10 to 14 replaced by 20 to 24, and 12 protected and linked with 22, the pieces are 10
    // to 11 from 20 to 21 and 13 to 14 from 23 to 24. The flags belong to the end and go with the
    // second.
    piece(first, here->first, sourceFirst, there->first, 0);
    piece(here->end(), end, there->end(), sourceEnd, flags);
    return true;
}

namespace {

bool any_in(const std::vector<bool> &objects, uint32_t first, uint32_t count)
{
    // The count is cut at the end of the table, and an empty range gives false. `first` must not
    // lie past the end.
    const auto begin = objects.begin() + first, end = begin + std::min<size_t>(count, objects.size() - first);
    return std::find(begin, end, true) != end;
}

} // namespace

bool CVAgentSpell::belongsElsewhere(uint32_t object, const Run &source, const Side &from) const
{
    // Objects of the word now being worked on can be replaced wherever their links lead.
    if (object >= wordFirst_ && object < wordEnd_)
        return false;
    const uint32_t *const items = from.links.GetFirstItem(object);
    return std::any_of(items, items + from.links.GetSyncNum(object),
                       [&](uint32_t partner) { return partner < source.first || partner >= source.end(); });
}

// True stands for a replacement, a deletion, a mere change of flags or nothing to do. An insertion
// gives false even if it was recorded, so takeWord does not pass on flags after one.
bool CVAgentSpell::AddObjFromRes(uint32_t first, uint32_t count, uint32_t sourceFirst, uint32_t sourceCount,
                                 uint32_t flags, bool fromThird)
{
    if (!sourceFirst && !sourceCount)
        return true;
    // Summed in 64 bits, so that a large count cannot wrap around and pass the test.
    const uint64_t end = uint64_t(first) + count;
    if (end > result_->GetObjNum() || any_in(agreed_, first, count) ||
        (!fromThird && sourceFirst != VOTE_NONE && any_in(agreedThere_, sourceFirst, sourceCount)))
        return false;
    // The style has to be in the source objects before they are proposed; it comes from our object
    // at the place.
    if (cyrillicPage_ && sourceCount && first < result_->GetObjNum())
        SetFonttype(fromThird ? third_ : other_, sourceFirst, sourceCount, (*result_)[first].style);
    if (!count) {
        if (!sourceCount)
            toggle(first, flags);
        else if (!FindAgentObj2(sourceFirst, sourceCount, fromThird))
            insert(first, sourceFirst, sourceCount, flags, fromThird);
        return !sourceCount;
    }
    if (sourceCount && sourceFirst != VOTE_NONE) {
        const Run source{sourceFirst, sourceCount};
        const Side from = side(fromThird);
        const uint32_t last = first + count - 1;
        // Objects at either edge that are linked outside the source are left out one at a time,
        // each by a new call. The last one left is kept even then, so the run never becomes empty.
        if (first != last && belongsElsewhere(first, source, from))
            return AddObjFromRes(first + 1, count - 1, sourceFirst, sourceCount, flags, fromThird);
        if (first != last && belongsElsewhere(last, source, from))
            return AddObjFromRes(first, count - 1, sourceFirst, sourceCount, flags, fromThird);
    }
    uint32_t taken = first;
    // An insertion before the first object does not lie inside the stretch and does no harm; one
    // before a later object would, so claiming stops there.
    while (taken < end && !replaced_[taken] && (taken == first || !inserted_[taken]))
        replaced_[taken++] = true;
    // Comes after claiming, so the objects stay taken although nothing is recorded, and before
    // recording, or the search could meet this very proposal.
    if (FindAgentObj2(sourceFirst, sourceCount, fromThird))
        return false;
    if (taken == end && splitAtProtected(first, count, sourceFirst, sourceCount, flags, fromThird))
        return true;
    bool recorded = taken > first;
    if (recorded)
        CVoteAgent::AddObjFromRes(first, taken - first, sourceFirst, sourceCount, flags, fromThird);
    // Objects behind the obstacle still have to go. With 5 to 8 wanted and 7 replaced already, 5
    // and 6 take the source and 8 is deleted. If even the first was taken, the first free object
    // gets the source.
    for (uint32_t i = taken; i < end; ++i) {
        if (replaced_[i])
            continue;
        replaced_[i] = true;
        if (recorded)
            CVoteAgent::AddObjFromRes(i, 1, VOTE_NONE, 0, 0, false);
        else
            CVoteAgent::AddObjFromRes(i, 1, sourceFirst, sourceCount, flags, fromThird);
        recorded = true;
    }
    return true;
}

bool CVAgentSpell::AddObj(uint32_t first, uint32_t count, const uint16_t *codes, uint32_t length,
                          const CVoteObj &object, uint32_t flags)
{
    const uint32_t end = first + count;
    if (end > result_->GetObjNum() || any_in(agreed_, first, count))
        return false;
    // All or nothing, unlike AddObjFromRes: one claimed object, or an insertion inside the run,
    // refuses the whole.
    for (uint32_t i = first; i < end; ++i)
        if (replaced_[i] || (i > first && inserted_[i]))
            return false;
    std::fill(replaced_.begin() + first, replaced_.begin() + end, true);
    if (!count)
        inserted_[first] = true;
    CVoteAgent::AddObj(first, count, codes, length, object, flags);
    return true;
}

bool CVAgentSpell::replace(const Run &run, const Run &source)
{
    return AddObjFromRes(run.first, run.count, source.first, source.count);
}

bool CVAgentSpell::takeWord(const Run &run, const Run &source)
{
    const bool taken = replace(run, source);
    // The flags follow only a recorded replacement; otherwise they would change the end of a word
    // that stays.
    if (taken)
        InheritFlags(run.first, run.count, source.first, source.count);
    return taken;
}

// Takes the other engine's word for what lies in its place, or for `otherwise` where the links cross.
bool CVAgentSpell::takeWordInPlace(const Run &source, const Run &otherwise)
{
    Run place;
    uint32_t flags = 0;
    // If a place is found, it comes with flags of its own for the proposal; the word's flags are
    // then compared over that place and not over `otherwise`.
    if (!ChangeHalfWordInLineEnd(side().turned(), source, place, flags))
        return takeWord(otherwise, source);
    const bool taken = AddObjFromRes(place.first, place.count, source.first, source.count, flags);
    if (taken)
        InheritFlags(place.first, place.count, source.first, source.count);
    return taken;
}

// ---- a run that comes in between objects that nobody else read ----

namespace {

// Objects around a place that have no partner; nothing where there are none.
Run unlinked_around(const Side &mine, uint32_t at)
{
    // The caller makes sure that `at` has a neighbour on both sides.
    const uint32_t objects = mine.result.GetObjNum();
    const bool before = mine.differs(at - 1, DIFF_ALONE), behind = mine.differs(at + 1, DIFF_ALONE);
    if (!before && !behind)
        return {};
    const uint32_t first = before ? at - 1 : at;
    uint32_t end = at;
    // The run takes in `at` itself and one object behind the unlinked ones, as a right border. At
    // 10, with 11 and 12 unlinked and 9 linked, it is 10 to 13.
    if (behind) {
        end = at + 1;
        while (end < objects && mine.differs(end, DIFF_ALONE))
            ++end;
        end = std::min(end + 1, objects);
    }
    return {first, end > first ? end - first : 0};
}

} // namespace

// Its objects are spread among them from left to right.
void CVAgentSpell::AddObjFromResIns(uint32_t first, uint32_t sourceFirst, uint32_t sourceCount, uint32_t flags)
{
    const CVoteRes &mine = *result_, &source = *other_;
    const Run around = first && first + 1 < mine.GetObjNum() ? unlinked_around(side(), first) : Run{};
    const uint32_t sourceEnd = sourceFirst + sourceCount;
    // Spreading by left and right edges makes sense only on one line, so both ends have to share
    // their height. If they do not, the run comes in as one piece.
    if (!around.count || !share_height(source[sourceFirst], mine[around.first]) ||
        !share_height(source[sourceEnd - 1], mine[around.end() - 1])) {
        AddObjFromRes(first, 0, sourceFirst, sourceCount, flags);
        return;
    }
    const auto add = [&](uint32_t at, uint32_t from, uint32_t to) {
        // The first piece carries no change of line end; a later one does if the objects before it
        // disagree about it.
        const bool turns = from != sourceFirst && at && ends_line(source, from - 1) != ends_line(mine, at - 1);
        AddObjFromRes(at, 0, from, to - from, turns ? VOTE_LINE_END : 0);
    };
    // With ours at 10-20 and 50-60 and the source at 25-35, 52-58 and 70-80, the first goes before
    // our second object, the second overlaps it and is skipped, and the third goes behind. Both
    // lists have to run from left to right.
    uint32_t at = around.first;
    for (uint32_t k = sourceFirst; k < sourceEnd;) {
        while (at < around.end() && right(mine[at]) < source[k].left)
            ++at;
        if (at == around.end())
            return add(at, k, sourceEnd);
        const uint32_t from = k;
        while (k < sourceEnd && right(source[k]) < mine[at].left)
            ++k;
        if (k > from)
            add(at, from, k);
        else
            ++k; // something is there already
    }
}

void CVAgentSpell::DelSyncObjs(const Run &source)
{
    for (uint32_t i = source.first; i < source.end(); ++i)
        for (uint32_t k = 0; k < back_->GetSyncNum(i); ++k)
            if (const uint32_t partner = back_->GetFirstItem(i)[k]; !belongsElsewhere(partner, source, side()))
                AddObjFromRes(partner, 1, VOTE_NONE, 0);
}

// Cyrillic letters come from an engine that knows no styles.
void CVAgentSpell::SetFonttype(const CVoteRes *result, uint32_t first, uint32_t count, uint8_t style)
{
    // A deletion carries VOTE_NONE and has nothing to style. The style is written into the source
    // result itself.
    if (first == VOTE_NONE || count == VOTE_NONE || uint64_t(first) + count > result->GetObjNum())
        return;
    for (uint32_t i = first; i < first + count; ++i)
        const_cast<CVoteRes &>(*result)[i].style = style;
}

// A replaced word ends as it did. Only a word end that the other engine knows more about is taken over.
void CVAgentSpell::InheritFlags(uint32_t first, uint32_t count, uint32_t sourceFirst, uint32_t sourceCount)
{
    const uint32_t end = first + count;
    // The change hangs on the object behind the word, so a word at the very end of the result
    // keeps its flags.
    if (!count || !sourceCount || end >= result_->GetObjNum())
        return;
    // Exclusive or leaves the flags on which the two last objects differ, and toggle flips them.
    // If ours has a word end and the other a word end and a line end, only the line end is
    // flipped. A differing word end counts only if the object behind has no partner.
    const uint8_t changed = (*result_)[end - 1].flags ^ (*other_)[sourceFirst + sourceCount - 1].flags;
    toggle(end, (links_->GetDiff(end) & DIFF_ALONE ? changed & VOTE_WORD_END : 0) | (changed & VOTE_LINE_END));
}

// ---- what was proposed before ----

bool CVAgentSpell::FindAgentObj2(uint32_t sourceFirst, uint32_t sourceCount, bool fromThird) const
{
    if (!sourceCount || sourceFirst == VOTE_NONE)
        return false;
    // Two ranges overlap if each starts before the other ends: 10 to 13 is hit by a request for 13
    // and 14, but not by one that starts at 14.
    return std::any_of(proposals_.begin(), proposals_.end(), [&](const CVAgentObj &known) {
        return known.fromThird == fromThird && known.sourceFirst != VOTE_NONE && known.sourceCount != VOTE_NONE &&
               known.sourceFirst < uint64_t(sourceFirst) + sourceCount &&
               sourceFirst < uint64_t(known.sourceFirst) + known.sourceCount;
    });
}

// Whether an object comes in already, from this engine or, in the same place, from the other one.
bool CVAgentSpell::FindAgentObj3(uint32_t sourceFirst, bool fromThird) const
{
    const CVoteObj &object = (*(fromThird ? third_ : other_))[sourceFirst];
    for (const CVAgentObj &known : proposals_) {
        if (known.sourceFirst == VOTE_NONE || known.sourceCount == VOTE_NONE)
            continue;
        const uint32_t end = known.sourceFirst + known.sourceCount;
        if (known.fromThird == fromThird) {
            if (sourceFirst >= known.sourceFirst && sourceFirst < end)
                return true;
            continue;
        }
        // Indexes of two results cannot be compared, so the same left and top edge has to show
        // that it is the same object.
        const CVoteRes &source = *(known.fromThird ? third_ : other_);
        for (uint32_t i = known.sourceFirst; i < end; ++i)
            if (source[i].left == object.left && source[i].top == object.top)
                return true;
    }
    return false;
}
