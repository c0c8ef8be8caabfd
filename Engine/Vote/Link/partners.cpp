// Groups with several fragments on one side or on both: which of them is the partner, and which only noise.
//
// Noise is a box over several letters that the engine also read one by one. It is deleted, or stays and is no partner.
#include <algorithm>

#include "Vote/Link/ordering.h"
#include "chr.h"

namespace voting::link {

// False ends the pass without a move; the fragments must have their status by then. With several
// on both sides no pair can be named, so boxes over others are weeded out and the groups settled.
// With several on one side, pair_ is set after concentrateFragments, because joining can change
// the partner's place.
bool Ordering::choose()
{
    Group &a = groups_[0], &b = groups_[1];
    if (a.size() > 1 && b.size() > 1) {
        for (int s : {0, 1}) {
            deleteBigOverlappingFragments(s);
            side(s).settle(groups_[s], CFragment::CHECKED);
        }
        return false;
    }
    pair_.at[0] = a.front();
    pair_.at[1] = b.front();
    if (a.size() == 1 && b.size() == 1)
        return true;
    const int several = a.size() > 1 ? 0 : 1;
    uint32_t partner = VOTE_NONE;
    if (!searchPartnerFragment(several, pair_.at[1 - several], partner))
        return false;
    concentrateFragments(several, chosen(1 - several), partner);
    pair_.at[several] = partner;
    return true;
}

// Whether both are read behind the same place.
bool Ordering::same_anchors(int s, const CFragment &fragment, const CFragment &partner) const
{
    // `partner` is on side s, `fragment` on the other. If neither has an anchor, both stand at the
    // start and count as the same place; if just one has, they differ.
    const uint32_t own = side(1 - s).anchor(fragment.first), other = side(s).anchor(partner.first);
    if (own == VOTE_NONE || other == VOTE_NONE)
        return own == other;
    return side(s).last_partner(other) == own;
}

namespace {

constexpr differin_t ALONE = DIFF_ALONE; // of a fragment that nobody else saw, and that is in order

// Whether the members follow each other on one line, but for what nobody else saw.
bool is_one_run(const Side &side, const Group &sorted)
{
    const std::vector<CFragment> &all = side.fragments;
    // Objects must follow without a gap, also through the fragments in between. With members at 3
    // and 5, the one at 4 must be ALONE, begin where 3 ends, and end where 5 begins.
    for (size_t i = 1; i < sorted.size(); ++i) {
        if (all[sorted[i]].before & VOTE_LINE_END)
            return false;
        for (uint32_t k = sorted[i - 1] + 1; k <= sorted[i]; ++k)
            if (all[k].first != all[k - 1].end() || (k < sorted[i] && all[k].difference != ALONE))
                return false;
    }
    return true;
}

bool is_plain_run(const Side &side, const Group &sorted)
{
    // Stricter than is_one_run: nothing at all may stand between the members, and the first may
    // not start a line either. Places 4, 5, 6 pass, as 6 - 4 + 1 is 3.
    return sorted.back() - sorted.front() + 1 == sorted.size() &&
           std::none_of(sorted.begin(), sorted.end(),
                        [&](uint32_t i) { return side.fragments[i].before & VOTE_LINE_END; });
}

// Whether a fragment reaches deep into the line above or below its own.
bool reaches_over(const Side &side, uint32_t place)
{
    constexpr int32_t LEAST_MARGIN = 80;
    const Box &box = side.fragments[place].box;
    const int64_t line = side.lineIndex(place);
    const int32_t margin = std::max(4 * box.width(), LEAST_MARGIN);
    Box own, neighbour;
    for (int64_t other : {line - 1, line + 1}) {
        if (!side.lineBox(line, own) || !side.lineBox(other, neighbour))
            continue;
        Box both = own.shared(neighbour);
        if (both.empty())
            continue;
        both.left -= margin;
        both.right += margin;
        both = both.shared(box);
        if (!both.empty() && int64_t(both.height()) * 100 >= int64_t(neighbour.height()) * 30)
            return true;
    }
    return false;
}

// Whether a fragment is far higher than all that the group has in its place, and nothing speaks for it.
bool is_unlikely(const Side &own, const Group &sorted, uint32_t largest, const Side &other, uint32_t fragment)
{
    const CFragment &over = other.fragments[fragment];
    // The largest member must be less than two thirds as high as the other side's fragment to go
    // on: at 20 against 30 the fragment is still accepted.
    if (own.fragments[largest].box.height() * 3 >= over.box.height() * 2 || is_plain_run(own, sorted))
        return false;
    const uint32_t length = other.length(over.first);
    const uint16_t code = other.code(over.first);
    if (length == 1 && code == CHR_REJECTED)
        return true;
    // Longer text speaks for the fragment, and so does a single letter that a member of the group
    // read as well.
    const bool known = length > 1 || std::any_of(sorted.begin(), sorted.end(), [&](uint32_t i) {
                           const uint32_t first = own.fragments[i].first;
                           return own.length(first) == 1 && own.code(first) == code;
                       });
    return !known && reaches_over(other, fragment);
}

// Whether a run covers most of a box without its largest member, which then is a box over the others.
bool others_cover(const Side &own, const Group &run, uint32_t largest, const Box &box)
{
    // Expects a group that passed is_one_run, so what lies between the members is ALONE and left
    // out. Only the width is compared.
    Box rest;
    for (uint32_t i = run.front(); i <= run.back(); ++i)
        if (i != largest && own.fragments[i].difference != ALONE)
            rest = rest.united(own.fragments[i].box);
    const Box both = rest.shared(box);
    return !both.empty() && int64_t(both.width()) * 100 > int64_t(box.width()) * 70;
}

// Of the largest fragment and one that lies under it only one is text.
void drop_noise(Side &own, const Group &group, uint32_t largest)
{
    CFragment &best = own.fragments[largest];
    if (own.is_reject(best))
        best.status = CFragment::DOUBTFUL;
    // A member counts if over 80% of its own area lies under the largest. If its word is not good,
    // it goes; if its word is good and the largest one's is not, the largest goes; if both are
    // good, both stay. DELETED needs single objects on both sides, or a single object in the
    // largest when that one goes; otherwise it is DOUBTFUL.
    for (uint32_t i : group) {
        CFragment &one = own.fragments[i];
        if (i == largest || best.gone() || one.box.shared(best.box).area() * 100 <= one.box.area() * 80)
            continue;
        if (!own.is_good_word(one.first))
            one.status = one.count == 1 && best.count == 1 ? CFragment::DELETED : CFragment::DOUBTFUL;
        else if (!own.is_good_word(best.first)) // a box over a word that was read
            best.status = best.count == 1 ? CFragment::DELETED : CFragment::DOUBTFUL;
    }
}

} // namespace

// `fragment` is on the other side; `s` has the group.
bool Ordering::searchPartnerFragment(int s, uint32_t fragment, uint32_t &partner)
{
    Side &own = side(s), &other = side(1 - s);
    Group &group = groups_[s];
    CFragment &over = other.fragments[fragment];
    std::sort(group.begin(), group.end());
    partner = own.largest(group);
    // DOUBTFUL overrides whatever status the other side's fragment has; LINKED is set just where
    // it is still OPEN. The group is settled in either case, so that the pass leaves nothing
    // waiting.
    const auto give_up = [&](CFragment::Status status) {
        if (status == CFragment::DOUBTFUL || over.status == CFragment::OPEN)
            over.status = status;
        own.settle(group, CFragment::LINKED);
        return false;
    };

    if (is_unlikely(own, group, partner, other, fragment))
        return give_up(CFragment::DOUBTFUL);
    if (is_one_run(own, group) && others_cover(own, group, partner, over.box)) {
        uint32_t deleted = VOTE_NONE;
        CFragment &big = own.fragments[partner];
        // Italic and tall letters have large boxes by nature, and a good word is worth keeping.
        // Otherwise the box goes and a neighbour in the group becomes the partner: the second
        // member if the box was the first, else the first.
        if (!(own.result()[big.first].style & LETTER_STYLE_ITALIC) && !is_tall(own.code(big.first)) &&
            !own.is_good_word(big.first)) {
            big.status = CFragment::DELETED;
            deleted = partner;
            partner = group[partner == group.front() ? 1 : 0];
        }
        // Read behind different places, the pair is still to be judged. Behind the same place
        // there is nothing to move, and the whole run is settled with all that stands in it.
        if (!same_anchors(s, over, own.fragments[partner]))
            return true;
        for (uint32_t i = group.front(); i <= group.back(); ++i)
            own.settle({i}, CFragment::LINKED);
        give_up(CFragment::LINKED);
        // Comes last because it inserts a fragment, which makes the places in the group stale.
        if (deleted != VOTE_NONE)
            replace_partner(s, over, deleted);
        return false;
    }

    drop_noise(own, group, partner);
    const CFragment &best = own.fragments[partner];
    // A partner that survived, or that stands elsewhere than the other side has it, is kept for
    // the decision. One that is gone and stood in the right place is replaced by the largest
    // remaining member outside its run.
    if (!best.gone() || !same_anchors(s, over, best))
        return true;
    const Run run = run_of(group, partner);
    Group others;
    for (size_t i = 0; i < group.size(); ++i)
        if ((i < run.first || i >= run.end) && !own.fragments[group[i]].gone())
            others.push_back(group[i]);
    if (others.empty())
        return give_up(CFragment::LINKED);
    partner = own.largest(others);
    return true;
}

// What the other side's fragment has in the place of a deleted one comes in, where its word is a good one.
void Ordering::replace_partner(int s, const CFragment &fragment, uint32_t deleted)
{
    Side &own = side(s);
    const Side &other = side(1 - s);
    // A copy, as the insertion at the end can move the vector's contents.
    const CFragment big = own.fragments[deleted];
    if (!big.first || own.links().GetSyncNum(big.first - 1) > 1 || !own.has_partner(big.first) ||
        !other.is_good_word(fragment.first))
        return;
    const uint32_t partner = own.first_partner(big.first);
    uint32_t start = fragment.first;
    // Cuts the other side's fragment down to what has no place here yet. If it holds objects 10 to
    // 14, the nearest differently linked object before the box has partner 11 and the next linked
    // one behind has 14, then 12 and 13 come in.
    for (uint32_t i = big.first; i-- > 1;)
        if (own.has_partner(i) && own.first_partner(i) != partner) {
            start = std::max(start, own.first_partner(i) + 1);
            break;
        }
    uint32_t next = big.end();
    while (next < own.result().GetObjNum() && !own.has_partner(next))
        ++next;
    const uint32_t end =
        next < own.result().GetObjNum() ? std::min(fragment.end(), own.first_partner(next)) : fragment.end();
    if (end <= start)
        return;
    CFragment added;
    added.status = CFragment::INSERTED;
    added.first = big.first;
    added.before = big.before;
    added.after = big.after;
    added.sourceFirst = start;
    added.sourceCount = end - start;
    for (uint32_t i = start; i < end; ++i)
        added.box = added.box.united(other.result()[i]);
    // Goes in front of the deleted fragment, with that one's object number and ends, and with a
    // box made from the source objects.
    own.fragments.insert(own.fragments.begin() + deleted, added);
}

// The fragments around the partner that lie under the other side's fragment become one.
void Ordering::concentrateFragments(int s, const CFragment &over, uint32_t &partner)
{
    std::vector<CFragment> &all = side(s).fragments;
    Group &group = groups_[s];
    std::sort(group.begin(), group.end());
    Run run = run_of(group, partner);
    // Only the horizontal overlap counts, and it must exceed three quarters of the fragment's
    // width. Boxes that lie apart give a negative value and fail.
    const auto is_under = [&](uint32_t i) {
        const int32_t shared = std::min(all[i].box.right, over.box.right) - std::max(all[i].box.left, over.box.left);
        return all[i].status == CFragment::OPEN && shared * 4 > all[i].box.width() * 3;
    };
    while (run.first < run.end && !is_under(group[run.first]))
        ++run.first;
    while (run.end > run.first && !is_under(group[run.end - 1]))
        --run.end;
    // The run was trimmed from its ends alone. If the partner fell away or fewer than two are
    // left, there is nothing to join.
    if (run.end - run.first < 2 || partner < group[run.first] || partner > group[run.end - 1])
        return;
    const uint32_t first = group[run.first], last = group[run.end - 1];
    CFragment joined = all[first];
    for (uint32_t i = first; i <= last; ++i) {
        // One that is not OPEN, or a gap in the objects, calls off the joining. Up to here only
        // the copy `joined` has changed, so the vector is still whole.
        if (all[i].status != CFragment::OPEN || (i > first && all[i].first != all[i - 1].end()))
            return;
        joined.box = joined.box.united(all[i].box);
        joined.difference |= all[i].difference;
    }
    joined.count = all[last].end() - joined.first;
    joined.after = all[last].after;
    all[first] = joined;
    all.erase(all.begin() + first + 1, all.begin() + last + 1);
    group.erase(group.begin() + ptrdiff_t(run.first) + 1, group.begin() + ptrdiff_t(run.end));
    // Places behind the joined ones move up: when 4, 5 and 6 become 4, a member at 9 is then at 7.
    for (uint32_t &place : group)
        if (place > last)
            place -= last - first;
    partner = first;
}

namespace {

// A letter with a quotation mark, or letters that are often cast as one, overlap by nature.
bool overlap_by_nature(const Side &side, const Group &sorted)
{
    // At most three fragments with nothing between them. Their objects must also run forward, or
    // there is no common text to look at.
    if (sorted.size() > 3 || sorted.back() - sorted.front() + 1 != sorted.size())
        return false;
    const CFragment &first = side.fragments[sorted.front()], &last = side.fragments[sorted.back()];
    if (last.end() <= first.first)
        return false;
    const CVStrI text = side.result().GetStringIndex(first.first, last.end() - first.first);
    const uint16_t *codes = side.codes(text);
    if (text.length == 2 && ((CVChrExpert::IsAlphaNumeric(codes[0]) && is_quote(codes[1])) ||
                             (is_quote(codes[0]) && CVChrExpert::IsAlphaNumeric(codes[1]))))
        return true;
    if (text.length > 5)
        return false;
    for (uint32_t length : {2u, 3u})
        for (uint32_t at = 0; at + length <= text.length; ++at)
            if (is_ligature(codes + at, length))
                return true;
    return false;
}

CFragment::Status judge_big(const Side &side, const CFragment &fragment)
{
    const CVoteRes &objects = side.result();
    if (side.is_reject(fragment) && objects[fragment.first].style & LETTER_STYLE_ITALIC)
        return CFragment::CHECKED;
    const CVStrI text = side.text(fragment);
    const uint16_t *codes = side.codes(text);
    uint32_t end = fragment.first;
    const uint32_t start = objects.GetWord(&end);
    const CVStrI word = objects.GetStringIndex(start, end - start);
    const uint32_t at = text.start - word.start, behind = at + text.length;
    const uint16_t *letters = side.codes(word);
    // A tall letter at either end of the text, or right beside it in the word, explains a large
    // box, so it is kept. The text must not be empty here; the caller checks the count.
    if (is_tall(codes[0]) || is_tall(codes[text.length - 1]) || (at && is_tall(letters[at - 1])) ||
        (behind < word.length && is_tall(letters[behind])))
        return CFragment::CHECKED;
    if (word.length == 1 || (text.length == 1 && is_mark(codes, 1)))
        return CFragment::DELETED;
    return side.is_good_word(fragment.first) ? CFragment::CHECKED : CFragment::DOUBTFUL;
}

} // namespace

void Ordering::deleteBigOverlappingFragments(int s)
{
    Side &own = side(s);
    std::vector<CFragment> &all = own.fragments;
    Group &group = groups_[s];
    std::sort(group.begin(), group.end());
    if (overlap_by_nature(own, group))
        return;
    int64_t sum = 0, most = 0, least = INT64_MAX;
    for (uint32_t i : group) {
        const int64_t area = all[i].box.area();
        sum += area;
        most = std::max(most, area);
        least = std::min(least, area);
    }
    // The usual size leaves out the largest. Areas 100, 120, 140 and 900 give 360 / 3 = 120. With
    // fewer than four members a mean says little, and the least area is taken.
    const int64_t usual = group.size() < 4 ? least : (sum - most) / int64_t(group.size() - 1);
    for (;;) {
        uint32_t big = VOTE_NONE;
        size_t judged = 0;
        int64_t threshold = usual;
        for (uint32_t i : group) {
            if (all[i].status == CFragment::CHECKED || all[i].gone())
                continue;
            ++judged;
            // Each candidate must be over twice the one before it, so the largest is not always
            // first. With a usual size of 120, 300 is taken and 500 after it is not, as it does
            // not exceed 600; its turn comes in a later round.
            if (all[i].box.area() > 2 * threshold) {
                big = i;
                threshold = all[i].box.area();
            }
        }
        if (big == VOTE_NONE || judged < 2)
            return;
        // A big box is suspect if it hides over 40% of some other member. One that just is large,
        // or that has no objects of its own, is CHECKED and stays.
        const bool covers = std::any_of(group.begin(), group.end(), [&](uint32_t i) {
            return i != big && all[i].box.shared(all[big].box).area() * 100 > all[i].box.area() * 40;
        });
        all[big].status = covers && all[big].count ? judge_big(own, all[big]) : CFragment::CHECKED;
    }
}

} // namespace voting::link
