// Moves a fragment that is out of place to where the other side, the reference, has it.
//
// A drop capital may have been read in pieces, or not at all. Then the reference's own reading comes in instead.
#include <algorithm>
#include <cstdlib>

#include "Vote/Link/ordering.h"

namespace voting::link {

namespace {

// Width and height must each reach seven tenths, so a flat strip fails however wide it is: of a
// box 100 by 50, a part of 70 by 35 counts and one of 100 by 30 does not.
bool covers_most(const Box &part, const Box &whole)
{
    return !part.empty() && part.width() * 10 >= whole.width() * 7 && part.height() * 10 >= whole.height() * 7;
}

} // namespace

// `s` is the side that is wrong. The reference is copied by value because gather_reference
// rearranges its vector, and the group's object numbers are noted before moveFragment shifts
// places. settle has already given the group its status, so what needs_copy marks as DELETED stays
// so.
void Ordering::move(int s)
{
    std::vector<CFragment> &all = side(s).fragments;
    const Side &other = side(1 - s);
    const CFragment reference = chosen(1 - s);
    uint8_t before = reference.before;
    bool moves = true;
    const bool inserts = byInitial_ && needs_copy(s, moves);
    CFragment copy = copy_of_reference(s);
    if (byInitial_)
        gather_reference(s);

    int64_t place = -1;
    if (reference.first) {
        place = searchFragmentPlace(s, moves ? chosen(s) : copy);
        if (!other.has_partner(reference.first - 1))
            before |= VOTE_WORD_END;
    }
    std::vector<uint32_t> members;
    for (uint32_t i : groups_[s])
        members.push_back(all[i].first);
    uint32_t first = uint32_t(place + 1), last = first;
    // Without a move, `first` is where the copy goes in. With one, place + 1 == first means that
    // the fragment already stands there, and place == first that the search named the fragment
    // itself, so it stays.
    if (moves) {
        first = last = pair_.at[s];
        if (place + 1 != first && place != first)
            moveFragment(s, first, last, place);
    }
    if (inserts && moves) {
        // The copy goes to the side where the edges differ more. Copy from 10 to 60, own piece
        // from 12 to 25: 2 is less than 35, so the piece is the left part and the copy goes behind
        // it. The ends between them are cleared to join them.
        const bool goesBehind =
            std::abs(copy.box.left - all[first].box.left) < std::abs(copy.box.right - all[last].box.right);
        if (goesBehind)
            copy.before = all[last].after = 0;
        else
            copy.after = all[first].before = 0;
        all.insert(all.begin() + (goesBehind ? last + 1 : first), copy);
        ++last;
    } else if (inserts)
        all.insert(all.begin() + first, copy);

    set_border(s, first, before);
    // If a member of the group stands right behind, its border is left as it is. It is known by
    // its object number, as places noted before the move are stale.
    const bool goesOn = moves && last + 1 < all.size() &&
                        std::find(members.begin(), members.end(), all[last + 1].first) != members.end();
    if (!goesOn)
        set_border(s, last + 1, reference.after);
}

// `behind` is the place of the second fragment; at 0 or all.size() there is one neighbour or none.
// The boxes can add a line or word end to `ends` but take none away, and both neighbours get the
// same value.
void Ordering::set_border(int s, uint32_t behind, uint8_t ends)
{
    std::vector<CFragment> &all = side(s).fragments;
    CFragment *a = behind ? &all[behind - 1] : nullptr, *b = behind < all.size() ? &all[behind] : nullptr;
    if (a && b) {
        if (a->box.left > b->box.right)
            ends |= VOTE_LINE_END;
        else if (b->box.left > a->box.right + 2 * std::max(a->box.height(), b->box.height()))
            ends |= VOTE_WORD_END;
    }
    if (a) {
        a->after = ends;
        a->setAfter = true;
    }
    if (b) {
        b->before = ends;
        b->setBefore = true;
    }
}

// ---- drop capitals ----

// Whether the reference's reading has to come in; `moves` becomes false when what this side read stays behind.
bool Ordering::needs_copy(int s, bool &moves)
{
    Side &own = side(s);
    const Group &group = groups_[s];
    const Box box = chosen(1 - s).box;
    Box both = box.shared(chosen(s).box);
    for (size_t i = 0; i < group.size(); ++i) { // the last one counts
        const Box shared = box.shared(own.fragments[group[i]].box);
        if (shared.area() * 100 > box.area() * 80)
            both = shared;
    }
    if (covers_most(both, box))
        return false;

    int64_t area = 0;
    bool marks = true;
    for (uint32_t i : group) {
        const CVStrI text = own.text(own.fragments[i]);
        area += own.fragments[i].box.area();
        marks = marks && is_mark(own.codes(text), text.length);
    }
    // Marks alone, or pieces that fill over 55% of the box, give way to the copy. Areas are summed
    // whole, even where pieces overlap or stick out: two of 40 by 80 make 6400, enough for a box
    // of 100 by 100.
    if (marks || area * 100 > box.area() * 55) {
        for (uint32_t i : group)
            own.fragments[i].status = CFragment::DELETED;
        moves = false;
        return true;
    }
    const Box all = own.box_of(group), inside = all.shared(box);
    // The group fills over a third of the capital's width, or sticks out by over a third of it. It
    // stays where it is, undeleted, and the copy goes in alone.
    if (!inside.empty() && (inside.width() * 3 > box.width() || (all.width() - inside.width()) * 3 > box.width())) {
        moves = false;
        return true;
    }
    return std::none_of(group.begin(), group.end(), [&](uint32_t i) {
        return i != pair_.at[s] && covers_most(box.shared(own.fragments[i].box), box);
    });
}

CFragment Ordering::copy_of_reference(int s) const
{
    const Side &other = side(1 - s);
    const CFragment &reference = chosen(1 - s);
    CFragment copy;
    copy.status = CFragment::INSERTED;
    copy.box = reference.box;
    copy.sourceFirst = reference.first;
    copy.sourceCount = reference.count;
    const uint32_t anchor = other.anchor(reference.first);
    copy.first = anchor == VOTE_NONE ? 0 : other.last_partner(anchor) + 1;
    return copy;
}

// A piece of the reference's capital comes to its side.
void Ordering::gather_reference(int s)
{
    std::vector<CFragment> &all = side(1 - s).fragments;
    const Group &group = groups_[1 - s];
    const uint32_t own = pair_.at[1 - s];
    const Box box = all[own].box;
    const auto is_piece = [&](uint32_t i) {
        const Box shared = box.shared(all[i].box);
        return i != own && !shared.empty() && !covers_most(shared, box);
    };
    const auto found = std::find_if(group.rbegin(), group.rend(), is_piece);
    if (found == group.rend())
        return;
    const uint32_t at = *found;
    // `piece` is a copy that outlives the erase below; `reference` points into the vector and must
    // not be used after it. The outer end passes to the piece.
    CFragment piece = all[at], &reference = all[own];
    const bool goesBefore = std::abs(box.left - piece.box.left) < std::abs(box.right - piece.box.right);
    if (goesBefore) {
        piece.before = reference.before;
        reference.before = piece.after = 0;
    } else {
        piece.after = reference.after;
        reference.after = piece.before = 0;
    }
    all.erase(all.begin() + at);
    // Taking out an earlier piece shifts the capital by one. With own 5 and at 2, it is now at 4:
    // a piece that goes behind lands on 5, one that goes before takes 4 and pushes the capital to
    // 5.
    const uint32_t now = own - (at < own);
    all.insert(all.begin() + now + !goesBefore, piece);
    pair_.at[1 - s] = now + goesBefore;
}

// ---- places ----

// The fragment behind which another one belongs, -1 before all. It stands behind what the reference has before it.
int64_t Ordering::searchFragmentPlace(int s, const CFragment &fragment) const
{
    const Side &own = side(s), &other = side(1 - s);
    const std::vector<CFragment> &all = own.fragments;
    const CFragment &reference = chosen(1 - s);
    const uint32_t object = reference.first;
    const uint32_t found = other.anchor(object), anchor = found == VOTE_NONE ? 0 : found;
    // VOTE_NONE stands for not found, as -1 is a valid answer. `object` must not be 0, because the
    // object before it is read; move checks this first.
    int64_t place = VOTE_NONE;

    // It starts a line behind lines that only the reference has.
    bool startsLine = !other.has_partner(object - 1) && other.result()[object - 1].Has(VOTE_LINE_END);
    for (uint32_t i = anchor + 1; i < object && startsLine; ++i)
        startsLine = !(other.links().GetDiff(i) & DIFF_ANY_ORDER);
    if (startsLine && other.has_partner(object))
        for (uint32_t i = 0; i < all.size(); ++i)
            if (all[i].first == other.first_partner(object) && all[i].count)
                place = i;
    // Of partners 7, 8 and 12, 8 is tried and then 12. The first one whose fragment is still there
    // and whose box overlaps the anchor's gives the place.
    if (place == VOTE_NONE)
        for (uint32_t k = 0; k < other.links().GetSyncNum(anchor) && place == VOTE_NONE; ++k) {
            const uint32_t *partners = other.links().GetFirstItem(anchor);
            if (k + 1 < other.links().GetSyncNum(anchor) && partners[k + 1] == partners[k] + 1)
                continue; // the last one of neighbours counts
            const uint32_t holder = own.holder(partners[k]);
            if (holder != VOTE_NONE && !all[holder].gone() &&
                !Box(other.result()[anchor]).shared(own.result()[partners[k]]).empty())
                place = holder;
        }
    if (place == VOTE_NONE) { // what stands before it lies outside: it begins the stretch, or stays
        const bool isOutside = found != VOTE_NONE && other.last_partner(found) < own.first();
        place = isOutside ? -1 : int64_t(pair_.at[s]);
    }

    const auto follows_on = [&](int64_t i) {
        return i < int64_t(all.size()) && !(all[size_t(i)].before & VOTE_LINE_END);
    };
    // The anchor is itself out of order, so the position on the line corrects the place. Going
    // back stops once a fragment that starts a line was passed, so that the search does not run on
    // into the line above; it may end at -1.
    if (place >= 0 && other.links().GetDiff(anchor) & DIFF_ORDER) {
        if (!(reference.before & VOTE_LINE_END) && all[size_t(place)].box.left > fragment.box.left)
            do
                --place;
            while (place >= 0 && all[size_t(place)].box.left > fragment.box.left && follows_on(place + 1));
        else if (!(reference.after & VOTE_LINE_END))
            while (follows_on(place + 1) && all[size_t(place) + 1].box.right < fragment.box.right)
                ++place;
    }
    while (place + 1 < int64_t(all.size())) {
        const CFragment &next = all[size_t(place + 1)];
        if (!(next.difference & DIFF_ALONE) || next.box.bottom >= fragment.box.top ||
            next.box.left >= fragment.box.left)
            break;
        ++place;
    }
    return place;
}

// The neighbours that belong to its group go along, and what was settled behind them on the same line.
void Ordering::moveFragment(int s, uint32_t &first, uint32_t &last, int64_t place)
{
    std::vector<CFragment> &all = side(s).fragments;
    Group &group = groups_[s];
    std::sort(group.begin(), group.end());
    const Run run = run_of(group, pair_.at[s]);
    const uint32_t target = uint32_t(place + 1), start = group[run.first];
    uint32_t count = uint32_t(run.end - run.first);
    const bool forward = start < target;
    // Going forward, members at or beyond the target are not counted. A run at 2 to 5 with target
    // 4 counts 2, and the rotation then changes nothing.
    if (forward)
        count = std::min(count, target - start);
    const uint32_t limit = forward ? target : uint32_t(all.size());
    uint32_t end = start + count;
    while (end < limit && all[end].status != CFragment::OPEN && !(all[end].before & VOTE_LINE_END) &&
           all[end].box.left >= all[end - 1].box.left)
        ++end;
    const auto begin = all.begin();
    if (forward)
        std::rotate(begin + start, begin + end, begin + target);
    else
        std::rotate(begin + target, begin + start, begin + end);
    // With start 2, end 4 and target 7, the places 2 to 6 are rotated and the two fragments end at
    // 5 and 6. `last` leaves out what was carried along behind the group.
    first = forward ? target - (end - start) : target;
    last = first + count - 1;
}

} // namespace voting::link
