// What differs between two linked results: texts, missing partners, word ends, and links that cross.
//
// Links cross where the engines read the same shapes in another order. The object that is out of place gets DIFF_ORDER,
// what lies between its two places DIFF_ORDER_INSIDE. Runs that read the same on both sides and are linked with nothing
// else lose these marks again.
#include <algorithm>

#include "qvkit/vote.h"

namespace {

struct View {
    const CVoteRes &result;
    CVSyncArray &links;
    const CVoteRes &other;
    CVSyncArray &back;

    differin_t &difference(uint32_t object) { return links.ranges[object].difference; }
    template <class Call>
    void partners(uint32_t object, Call &&call) const
    {
        for (uint32_t k = links.ranges[object].first; k < links.ranges[object + 1].first; ++k)
            call(links.items[k]);
    }
    uint32_t last_partner(uint32_t object) const { return links.items[links.ranges[object + 1].first - 1]; }
    View turned() const { return {other, back, result, links}; }
};

// A word end on one side only is no difference of the texts; it has a mark of its own.
bool texts_differ(const View &view, uint32_t object)
{
    const CVStrI text = view.result[object];
    const uint16_t *codes = view.result.GetString(text);
    if (!text.length)
        return true;
    const uint32_t last = view.last_partner(object);
    uint32_t done = 0;
    bool differ = false, wordEnds = false;
    view.partners(object, [&](uint32_t partner) {
        differ = differ || wordEnds;
        const CVStrI other = view.other[partner];
        const uint16_t *otherCodes = view.other.GetString(other);
        for (uint32_t k = 0; k < other.length && !differ; ++k, ++done)
            differ = done >= text.length || codes[done] != otherCodes[k];
        wordEnds = view.other[partner].Has(VOTE_WORD_END);
    });
    if (differ || view.other[last].Has(VOTE_WORD_END) != view.result[object].Has(VOTE_WORD_END))
        return differ;
    return done != text.length;
}

void compare_texts(View view, uint32_t first, uint32_t end)
{
    for (uint32_t i = first; i < end; ++i)
        if (!view.links.GetSyncNum(i))
            view.difference(i) |= DIFF_ALONE;
        else if (texts_differ(view, i))
            view.difference(i) |= DIFF_TEXT;
}

void compare_word_ends(View view, uint32_t first, uint32_t end)
{
    for (uint32_t i = first; i < end; ++i) {
        if (!view.links.GetSyncNum(i) || !view.result[i].Has(VOTE_WORD_END))
            continue;
        uint32_t partner = view.last_partner(i);
        if (view.other[partner].Has(VOTE_WORD_END))
            continue;
        view.difference(i) |= DIFF_WORD_END;
        view.back.ranges[partner].difference |= DIFF_WORD_END;
    }
}

// Both sides of a link differ, unless the whole text on the partner's side turned out to be the same.
void combine_texts(View view, uint32_t first, uint32_t end)
{
    for (uint32_t i = first; i < end; ++i) {
        if (!(view.difference(i) & DIFF_TEXT))
            continue;
        if (view.links.GetSyncNum(i) == 1 && !(view.back.GetDiff(view.last_partner(i)) & DIFF_TEXT))
            view.difference(i) &= ~DIFF_TEXT;
        else
            view.partners(i, [&](uint32_t partner) { view.back.ranges[partner].difference |= DIFF_TEXT; });
    }
}

void spread(View view, uint32_t first, uint32_t end, differin_t mask)
{
    for (uint32_t i = first; i < end; ++i)
        if ((view.difference(i) & mask) == mask)
            view.partners(i, [&](uint32_t partner) { view.back.ranges[partner].difference |= mask; });
}

void spread_word_ends(View view, uint32_t first, uint32_t end)
{
    for (uint32_t i = first; i < end; ++i) {
        if (!(view.difference(i) & DIFF_WORD_END))
            continue;
        view.difference(i) |= DIFF_GROUP;
        view.partners(i, [&](uint32_t partner) { view.back.ranges[partner].difference |= DIFF_GROUP; });
    }
}

// ---- order ----

// Walks the links of one result in order. A link's mirror is the same link in the other result's list.
struct Cursor {
    const CVSyncArray &links;
    std::vector<uint32_t> mirrors; // VOTE_NONE: the partner does not know this object
    std::vector<uint32_t> owners;
    std::vector<uint8_t> marks; // the result, for every object
    uint32_t at = 0;
    uint32_t reach = 0; // the last object that is out of place
    bool reached = false;

    Cursor(const CVSyncArray &links, const CVSyncArray &back) : links(links), marks(links.objects)
    {
        uint32_t count = links.ranges[links.objects].first;
        mirrors.reserve(count);
        owners.reserve(count);
        for (uint32_t i = 0; i < links.objects; ++i)
            for (uint32_t k = links.ranges[i].first; k < links.ranges[i + 1].first; ++k) {
                uint32_t partner = links.items[k], place = back.IsItemInArr(partner, i);
                mirrors.push_back(place == VOTE_NONE ? VOTE_NONE : back.ranges[partner].first + place);
                owners.push_back(i);
            }
    }

    bool done() const { return at >= owners.size(); }
    uint32_t object() const { return owners[at]; }
    uint32_t partner() const { return links.items[at]; }
    uint32_t mirror() const { return mirrors[at]; }
    bool single() const { return links.GetSyncNum(object()) == 1; }
    void mark(uint32_t object, uint32_t bits) { marks[object] |= uint8_t(bits); }
    void reaches(uint32_t object)
    {
        reach = std::max(reach, object);
        reached = true;
    }

    // To the next link; objects without partners that are passed get `between`.
    void advance(uint32_t between)
    {
        uint32_t old = object();
        ++at;
        uint32_t next = done() ? links.objects : object();
        for (uint32_t i = old + 1; i < next; ++i)
            mark(i, between);
    }
};

constexpr uint32_t CROSSING = DIFF_ORDER, CROSSING_LOOSE = DIFF_ORDER | DIFF_ORDER_LOOSE;

void mark_link(Cursor &side, Cursor &other)
{
    uint32_t partner = side.partner();
    uint32_t bits = side.single() && other.links.GetSyncNum(partner) == 1 ? CROSSING : CROSSING_LOOSE;
    side.mark(side.object(), bits);
    other.mark(partner, bits);
    other.reaches(partner);
}

// Links that both results have next.
void pass_common(Cursor &a, Cursor &b)
{
    while (!a.done() && !b.done() && a.mirror() == b.at && b.mirror() == a.at) {
        bool inside = (a.reached && a.object() < a.reach) || (b.reached && b.object() < b.reach);
        if (inside) {
            uint32_t bits = a.single() && b.single() ? uint32_t(DIFF_ORDER_INSIDE) : CROSSING_LOOSE;
            a.mark(a.object(), bits);
            b.mark(b.object(), bits);
        }
        uint32_t between = inside ? uint32_t(DIFF_ORDER_INSIDE) : 0;
        a.advance(between);
        b.advance(between);
    }
}

void pass_rest(Cursor &side)
{
    while (!side.done()) {
        side.mark(side.object(), side.single() ? CROSSING : CROSSING_LOOSE);
        side.advance(CROSSING);
    }
}

} // namespace

// Of two links that cross, the one that jumps further is out of place.
void CVoteSync::DifferinOrder()
{
    Cursor a(a_.links, b_.links), b(b_.links, a_.links);
    pass_common(a, b);
    while (!a.done() && !b.done()) {
        if (a.mirror() == VOTE_NONE) {
            a.mark(a.object(), CROSSING_LOOSE);
            a.advance(CROSSING);
        } else if (b.mirror() == VOTE_NONE) {
            b.mark(b.object(), CROSSING_LOOSE);
            b.advance(CROSSING);
        } else if (a.mirror() < b.at)
            a.advance(CROSSING); // passed from the other side already
        else if (b.mirror() < a.at)
            b.advance(CROSSING);
        else {
            uint32_t jumpA = b.mirror() - a.at, jumpB = a.mirror() - b.at;
            if (jumpA <= jumpB)
                mark_link(a, b);
            if (jumpA < jumpB)
                a.advance(CROSSING);
            else {
                mark_link(b, a);
                b.advance(CROSSING);
            }
        }
        pass_common(a, b);
    }
    pass_rest(a);
    pass_rest(b);
    a_.order = std::move(a.marks);
    b_.order = std::move(b.marks);
}

namespace {

// Objects that are out of order up to a word's or line's end, and the partners they reach.
struct Run {
    uint32_t first, last;
    uint32_t lowest = VOTE_NONE, highest = 0;

    Run(const View &view, uint32_t object) : first(object), last(object)
    {
        add_partners(view);
        while (!(view.result[last].flags & (VOTE_WORD_END | VOTE_LINE_END)) && last + 1 < view.links.objects &&
               view.links.GetDiff(last + 1) & DIFF_ANY_ORDER) {
            ++last;
            add_partners(view);
        }
    }

    bool inside(const Run &other) const { return lowest >= other.first && highest <= other.last; }

private:
    void add_partners(const View &view)
    {
        view.partners(last, [&](uint32_t partner) {
            lowest = std::min(lowest, partner);
            highest = std::max(highest, partner);
        });
    }
};

bool same_text(const CVoteRes &a, const Run &inA, const CVoteRes &b, const Run &inB)
{
    CVStrI textA = a.GetStringIndex(inA.first, inA.last + 1 - inA.first);
    CVStrI textB = b.GetStringIndex(inB.first, inB.last + 1 - inB.first);
    return textA.length == textB.length &&
           std::equal(a.GetString(textA), a.GetString(textA) + textA.length, b.GetString(textB));
}

void clear_run(CVSyncArray &links, const Run &run, bool keepWordEnd)
{
    constexpr differin_t CLEARED = DIFF_TEXT | DIFF_ANY_ORDER;
    for (uint32_t i = run.first; i <= run.last; ++i)
        links.ranges[i].difference &= ~(keepWordEnd ? CLEARED : CLEARED | DIFF_WORD_END);
}

// For every object from `first` on: the lowest partner of the objects out of order behind it.
std::vector<uint32_t> lowest_behind(const View &view, uint32_t first)
{
    std::vector<uint32_t> lowest(view.links.objects - first + 1, VOTE_NONE);
    for (uint32_t i = view.links.objects; i-- > first;) {
        uint32_t &here = lowest[i - first];
        here = lowest[i - first + 1];
        if (view.links.GetDiff(i) & DIFF_ANY_ORDER)
            view.partners(i, [&](uint32_t partner) { here = std::min(here, partner); });
    }
    return lowest;
}

} // namespace

void CVoteSync::CloseLink(uint32_t firstA, uint32_t endA, uint32_t firstB, uint32_t)
{
    const View a{*resultA_, a_.links, *resultB_, b_.links}, b = a.turned();
    const auto outOfOrder = [&](uint32_t i) { return a.links.GetDiff(i) & DIFF_ANY_ORDER && a.links.GetSyncNum(i); };
    uint32_t i = firstA;
    while (i < endA && !outOfOrder(i))
        ++i;
    if (i == endA)
        return;
    const std::vector<uint32_t> behindA = lowest_behind(a, firstA), behindB = lowest_behind(b, firstB);
    while (i < endA) {
        if (!outOfOrder(i)) {
            ++i;
            continue;
        }
        const Run runA(a, i), runB(b, *a.links.GetFirstItem(i));
        i = runA.last + 1;
        if (!runA.inside(runB) || !runB.inside(runA) || runB.first < firstB ||
            !same_text(a.result, runA, b.result, runB))
            continue;
        if (behindA[runA.last + 1 - firstA] <= runA.highest || behindB[runB.last + 1 - firstB] <= runB.highest)
            continue;
        bool keep = a.result[runA.last].Has(VOTE_WORD_END) != b.result[runB.last].Has(VOTE_WORD_END);
        clear_run(a_.links, runA, keep);
        clear_run(b_.links, runB, keep);
    }
}

// The order follows from the links alone and is found once; the other comparisons are made for the given objects.
void CVoteSync::DifferFrom(uint32_t firstA, uint32_t endA, uint32_t firstB, uint32_t endB)
{
    dropViews();
    View a{*resultA_, a_.links, *resultB_, b_.links}, b = a.turned();
    compare_texts(a, firstA, endA);
    compare_texts(b, firstB, endB);
    compare_word_ends(a, firstA, endA);
    compare_word_ends(b, firstB, endB);
    if (a_.order.empty() && b_.order.empty())
        DifferinOrder();
    for (uint32_t i = firstA; i < endA; ++i)
        a.difference(i) |= a_.order[i];
    for (uint32_t i = firstB; i < endB; ++i)
        b.difference(i) |= b_.order[i];
    combine_texts(a, firstA, endA);
    combine_texts(b, firstB, endB);
    for (differin_t mask : {CROSSING_LOOSE, CROSSING, uint32_t(DIFF_ORDER_INSIDE)}) {
        spread(a, firstA, endA, mask);
        spread(b, firstB, endB, mask);
        spread(a, firstA, endA, mask);
        spread(b, firstB, endB, mask);
    }
    CloseLink(firstA, endA, firstB, endB);
    spread_word_ends(a, firstA, endA);
    spread_word_ends(b, firstB, endB);
}

void CVoteSync::Differ()
{
    DifferFrom(0, resultA_->GetObjNum(), 0, resultB_->GetObjNum());
    Prepare4Get();
}

void CVoteSync::Prepare4Get()
{
    dropViews();
    CGetVSync::mergeVRes(this);
    CGetWSync::mergeWRes(this);
}
