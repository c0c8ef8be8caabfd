// Drop capitals, which stand beside several lines, and accents that one engine read as a sign of their own.
//
// One engine reads a drop capital before the lines beside it, another one after the first of them.
#include <algorithm>

#include "Vote/Link/ordering.h"

namespace voting::link {

// ---- before the passes ----

// Fragments that reach deep into a line above or below.
Group Ordering::initial_candidates(const Side &side) const
{
    Group found;
    for (uint32_t i = 0; i < side.fragments.size(); ++i) {
        const CFragment &fragment = side.fragments[i];
        const uint32_t line = side.pageLine(fragment.first);
        const auto reaches = [&](uint32_t other) {
            const Box box = side.pageLineBox(other);
            return fragment.box.overlap(box) * 100 > box.height() * 51;
        };
        if ((line && reaches(line - 1)) || (line + 1 < side.pageLines() && reaches(line + 1)))
            found.push_back(i);
    }
    return found;
}

void Ordering::puzzleInitials()
{
    const Group a = initial_candidates(side(0)), b = initial_candidates(side(1));
    if (a.empty() || b.empty())
        return;
    for (size_t i = 0; i < a.size(); ++i) {
        const uint32_t object = side(0).fragments[a[i]].first;
        if (side(0).pageLineStart(side(0).pageLine(object)) == object) {
            puzzleSimpleLinkInitials(a, i, b);
            return;
        }
    }
}

namespace {

bool is_run(const Group &sorted) { return sorted.back() - sorted.front() + 1 == sorted.size(); }

// Whether lines that were read before a capital stand beside it.
bool stands_beside_earlier_lines(const Side &side, const Group &group)
{
    const Box box = side.box_of(group);
    const uint32_t object = side.fragments[group.front()].first;
    for (uint32_t line = 0; line < side.pageLines() && side.pageLineStart(line) < object; ++line) {
        const Box other = side.pageLineBox(line);
        if (box.overlap(other) * 100 > other.height() * 70)
            return true;
    }
    return false;
}

} // namespace

bool Ordering::puzzleSimpleLinkInitials(const Group &candidatesA, size_t from, const Group &candidatesB)
{
    Group &a = groups_[0], &b = groups_[1];
    a = {candidatesA[from]};
    b.clear();
    while (++from < candidatesA.size() && candidatesA[from] == a.back() + 1)
        a.push_back(candidatesA[from]);
    for (uint32_t i : a)
        side(1).connect(side(0), side(0).fragments[i], b);
    Group back;
    for (uint32_t i : b)
        side(0).connect(side(1), side(1).fragments[i], back);
    std::sort(b.begin(), b.end());
    if (b.empty() || back.size() != a.size() || !is_run(b) ||
        !std::includes(candidatesB.begin(), candidatesB.end(), b.begin(), b.end()))
        return false;
    const bool late[2] = {stands_beside_earlier_lines(side(0), a), stands_beside_earlier_lines(side(1), b)};
    if (late[0] == late[1])
        return false;
    side(0).settle(a, CFragment::LINKED);
    side(1).settle(b, CFragment::LINKED);

    const int s = late[0] ? 0 : 1;
    std::vector<CFragment> &all = side(s).fragments;
    const std::vector<CFragment> &others = side(1 - s).fragments;
    const CFragment &first = others[groups_[1 - s].front()], &last = others[groups_[1 - s].back()];
    const uint32_t start = groups_[s].front(), end = groups_[s].back() + 1;
    uint32_t target = 0;
    if (const uint32_t anchor = first.first ? side(1 - s).anchor(first.first) : VOTE_NONE; anchor != VOTE_NONE) {
        const uint32_t holder = side(s).holder(side(1 - s).last_partner(anchor));
        target = holder == VOTE_NONE ? 0 : holder + 1;
        while (target < all.size() && all[target].difference & DIFF_ALONE &&
               all[target].box.bottom < all[start].box.top && all[target].box.left < all[start].box.left)
            ++target;
    }
    if (target > start && target < end)
        return false;
    const auto begin = all.begin();
    const uint32_t count = end - start;
    if (target <= start)
        std::rotate(begin + target, begin + start, begin + end);
    else {
        std::rotate(begin + start, begin + end, begin + target);
        target -= count;
    }
    all[target].before = first.before;
    if (target)
        all[target - 1].after = first.before;
    all[target + count - 1].after = last.after;
    if (target + count < all.size())
        all[target + count].before = last.after;
    return true;
}

// ---- in a pass ----

namespace {

constexpr int64_t MUCH_LARGER = 3; // times in area

// The last fragment of a group with a letter that its engine marked as a drop capital.
uint32_t searchInitialFlag(const Side &side, const Group &group)
{
    for (size_t i = group.size(); i-- > 0;) {
        const CFragment &fragment = side.fragments[group[i]];
        for (uint32_t k = fragment.first; k < fragment.end(); ++k)
            if (side.result()[k].marks & VOTE_MARK_DROP_CAP)
                return group[i];
    }
    return VOTE_NONE;
}

uint32_t last_largest(const Side &side, const Group &group)
{
    return side.largest(Group(group.rbegin(), group.rend()));
}

uint32_t last_smaller(const Side &side, const Group &group, int64_t area)
{
    const auto found = std::find_if(group.rbegin(), group.rend(),
                                    [&](uint32_t i) { return side.fragments[i].box.area() * MUCH_LARGER < area; });
    return found == group.rend() ? VOTE_NONE : *found;
}

// A word of more than three letters that is read well shows that the group is text.
bool has_good_word(const Side &side, const Group &group)
{
    return std::any_of(group.begin(), group.end(), [&](uint32_t i) {
        uint32_t end = side.fragments[i].first;
        const uint32_t start = side.result().GetWord(&end);
        const CVStrI text = side.result().GetStringIndex(start, end - start);
        const uint16_t *codes = side.codes(text);
        return std::count_if(codes, codes + text.length, CVChrExpert::IsAlpha) > 3 && side.is_good_word(start);
    });
}

} // namespace

// The group's fragments start lines, and one of them is far larger than a letter.
bool Ordering::candidate_by_lines(int s, Pair &pair) const
{
    const Side &own = side(s);
    Group group = groups_[s];
    if (group.size() < 2)
        return false;
    std::sort(group.begin(), group.end());
    size_t neighbour = group.size();
    for (size_t i = 0; i < group.size(); ++i) {
        const CFragment &fragment = own.fragments[group[i]];
        const bool startsLine = !fragment.first || fragment.before & VOTE_LINE_END;
        const bool goesOn = i && group[i] == group[i - 1] + 1;
        if (startsLine != (!i || goesOn))
            return false;
        if (goesOn && neighbour == group.size())
            neighbour = i;
    }
    if (neighbour == group.size())
        return false;
    const uint32_t largest = own.largest(group);
    const Box letter(own.result()[own.fragments[group[neighbour]].first]);
    if (own.fragments[largest].box.area() < letter.area() * MUCH_LARGER)
        return false;
    pair.at[s] = largest;
    pair.at[1 - s] = groups_[1 - s].front();
    return true;
}

bool Ordering::find_initial()
{
    Pair pairs[2];
    bool found[2] = {};
    const uint32_t flagged[2] = {searchInitialFlag(side(0), groups_[0]), searchInitialFlag(side(1), groups_[1])};
    for (int s : {0, 1}) {
        found[s] = flagged[s] != VOTE_NONE;
        pairs[s].at[s] = flagged[s];
        pairs[s].at[1 - s] = groups_[1 - s].front();
    }
    if (found[0] && found[1]) {
        pairs[0].at[0] = groups_[0].front();
        pairs[0].at[1] = flagged[1];
        pairs[1] = pairs[0];
    }
    if (!found[0] && !found[1])
        for (int s : {0, 1}) {
            pairs[s].at[s] = last_largest(side(s), groups_[s]);
            pairs[s].at[1 - s] =
                last_smaller(side(1 - s), groups_[1 - s], side(s).fragments[pairs[s].at[s]].box.area());
            found[s] = pairs[s].at[1 - s] != VOTE_NONE;
        }
    if (!found[0] && !found[1])
        for (int s : {0, 1})
            found[s] = candidate_by_lines(s, pairs[s]);
    for (int s : {0, 1})
        found[s] = found[s] && sureInitial(s, pairs[s]) && !has_good_word(side(1 - s), groups_[1 - s]);
    if (found[0] == found[1])
        return false;
    const int s = found[0] ? 0 : 1;
    pair_ = pairs[s];
    outOfPlace_[1 - s] = byInitial_ = true;
    return true;
}

// It starts a line, reaches into the next ones, is twice as high as their letters, stands left of them and close by, and
// is a letter.
bool Ordering::sureInitial(int s, const Pair &pair) const
{
    const Side &own = side(s), &other = side(1 - s);
    const CVoteRes &objects = own.result();
    const CFragment &fragment = own.fragments[pair.at[s]];
    const uint32_t line = own.pageLine(fragment.first);
    if (own.pageLineStart(line) != fragment.first || line < own.firstLine() || line > own.lastLine())
        return false;

    Group beside;
    for (uint32_t i = line ? line - 1 : 0; i <= line + 1 && i < own.pageLines(); ++i)
        if (i != line && fragment.box.overlap(own.pageLineBox(i)) * 100 > own.pageLineBox(i).height() * 20)
            beside.push_back(i);
    if (beside.empty())
        return false;
    const auto line_end = [&](uint32_t i) {
        return i + 1 < own.pageLines() ? own.pageLineStart(i + 1) : objects.GetObjNum();
    };
    uint32_t lowest, highest;
    const uint32_t start = own.pageLineStart(own.firstLine());
    const uint32_t height =
        averageHeighinLine(lowest, highest, objects.GetObjs() + start, line_end(own.lastLine()) - start);
    if (int64_t(height) * 2 > fragment.box.height())
        return false;
    const uint32_t place = other.fragments[pair.at[1 - s]].first;
    const Box row = other.pageLineBox(std::clamp(other.pageLine(place), other.firstLine(), other.lastLine()));
    if (row.left + fragment.box.width() / 2 < fragment.box.left)
        return false;

    beside.push_back(line);
    int64_t gaps = 0;
    for (uint32_t i : beside) {
        const uint32_t begin = i == line ? fragment.end() : own.pageLineStart(i), end = line_end(i);
        uint32_t next = begin;
        const auto is_under = [&](uint32_t k) {
            const Box shared = fragment.box.shared(objects[k]);
            return !shared.empty() && shared.width() * 2 >= objects[k].width;
        };
        while (next < end && is_under(next))
            ++next;
        while (next != begin && next < end && !objects[next - 1].Has(VOTE_WORD_END))
            ++next;
        if (next < end)
            gaps += std::max(int32_t(objects[next].left) - fragment.box.right, 0);
    }
    if (gaps * 100 > 75 * int64_t(fragment.box.width()) * int64_t(beside.size()))
        return false;

    const CVStrI text = objects[fragment.first];
    const uint16_t *codes = own.codes(text);
    if (!CVChrExpert::IsAlphaNumeric(codes[0]))
        return false;
    if (text.length == 1 || (text.length == 2 && follows_initial(codes[1])))
        return true;
    return CVSpellExpert(objects).CheckHyphenWord(objects, fragment.first, 1);
}

// ---- accents ----

bool Ordering::find_accent()
{
    for (int s : {0, 1}) {
        uint32_t kept;
        if (groups_[s].size() != 1 || groups_[1 - s].size() != 2 || !isAccentOmission(s, kept))
            continue;
        pair_.at[s] = groups_[s].front();
        pair_.at[1 - s] = kept;
        outOfPlace_[1 - s] = true;
        return true;
    }
    return false;
}

// The other side read a letter and its accent apart: the accent is deleted there.
bool Ordering::isAccentOmission(int s, uint32_t &kept)
{
    constexpr int32_t FAR = 3; // pixels
    const Side &own = side(s);
    Side &other = side(1 - s);
    const CFragment &whole = own.fragments[groups_[s].front()];
    CFragment &a = other.fragments[groups_[1 - s][0]], &b = other.fragments[groups_[1 - s][1]];
    if (whole.count != 1 || a.count != 1 || b.count != 1)
        return false;
    const uint16_t code = own.code(whole.first);
    if (own.length(whole.first) != 1 || !may_lose_accent(code, own.result()[whole.first].language))
        return false;
    if (std::max(a.box.left, b.box.left) - std::min(a.box.right, b.box.right) > FAR ||
        -a.box.overlap(b.box) > std::max(a.box.height(), b.box.height()))
        return false;
    const bool isFirst = a.box.area() > b.box.area();
    kept = groups_[1 - s][isFirst ? 0 : 1];
    if (uint8_t(other.code(other.fragments[kept].first)) != uint8_t(code))
        return false;
    (isFirst ? b : a).status = CFragment::DELETED;
    return true;
}

} // namespace voting::link
