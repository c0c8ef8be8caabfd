// How sure a vote is of every object, from how far the engines agree: 0 when they read the same, 90 when they do not agree
// at all. The partner that agrees best gets the same value.
//
// Also the boxes: an engine that only guessed a letter's place takes the place from the other one.
#include <algorithm>

#include "qvkit/vote.h"
#include "zovcore.h"

namespace {

// The order matters: a higher value is a better agreement, and tests for `> 0` take both
// NO_PARTNER and DIFFERENT as none.
enum { NO_PARTNER = -1, DIFFERENT = 0, PARTLY = 1, CONTAINED = 2, EQUAL = 3 };
constexpr uint8_t UNMATCHED = 80;
constexpr uint32_t GUESSED_BOX = 0x0F; // bits of LETTER::origin
// All bits are set, those of GUESSED_BOX included.
constexpr uint32_t NO_ORIGIN = 0xFFFFFFFF;

// The links refer to results that are being worked on; here they get their values.
CVoteRes &open(const CVoteRes *result) { return const_cast<CVoteRes &>(*result); }

int compare(const CVoteRes &x, uint32_t i, const CVoteRes &y, uint32_t k)
{
    const CVStrI a = x[i], b = y[k];
    return CompareCodes(&x, &y, a.start, a.length, b.start, b.length);
}

// An object's partners in one of the other results.
struct Partners {
    // `first` points into the links and `result` is the other result itself, so both must outlive
    // this object, and set() writes through to that result.
    CVoteRes &result;
    const uint32_t *first;
    uint32_t count;
    int best = NO_PARTNER; // how well the best one agrees
    uint32_t bestOne = VOTE_NONE;

    Partners(const CVoteRes &own, const CVSyncArray &links, CVoteRes &other, uint32_t object)
        : result(other), first(links.GetFirstItem(object)), count(links.GetSyncNum(object))
    {
        for (uint32_t k = 0; k < count; ++k) {
            int agreement = compare(own, object, other, first[k]);
            // Only a better agreement replaces the best one, so among equals the first partner
            // stays.
            if (agreement > best) {
                best = agreement;
                bestOne = first[k];
            }
        }
    }

    bool agree_on_word_end(const CVoteObj &object) const
    {
        // Any partner may end the word, not just the best one. Without partners nothing ends, so
        // an object with a word end then disagrees and one without it agrees.
        bool ends = std::any_of(first, first + count, [&](uint32_t i) { return result[i].Has(VOTE_WORD_END); });
        return ends == object.Has(VOTE_WORD_END);
    }
};

void set(CVoteObj &object, uint32_t doubt, uint8_t wordEnd)
{
    object.doubt = uint8_t(doubt);
    // `engine` carries the word end value here, not an engine.
    object.engine = wordEnd;
    // The flag is only ever added; a low doubt does not take away one that was set before.
    if (doubt >= LETTER_DOUBT_SUSPECT)
        object.flags |= VOTE_DOUBTFUL;
}

void set(const Partners &partners, uint32_t doubt, uint8_t wordEnd)
{
    // Only the best partner gets the value. The others keep what they had, such as UNMATCHED.
    if (partners.bestOne != VOTE_NONE)
        set(partners.result[partners.bestOne], doubt, wordEnd);
}

uint32_t base_of_two(const Partners &partners)
{
    // No partner and several partners weigh the same. With exactly one, equal text gives 0, a
    // partial match 20 and none at all 70.
    if (partners.count != 1)
        return 40;
    return partners.best == EQUAL ? 0 : partners.best == DIFFERENT ? 70 : 20;
}

int best_between(const Partners &y, const Partners &z)
{
    int best = NO_PARTNER;
    for (uint32_t i = 0; i < y.count; ++i)
        for (uint32_t k = 0; k < z.count && best < EQUAL; ++k)
            best = std::max(best, compare(y.result, y.first[i], z.result, z.first[k]));
    return best;
}

uint32_t base_of_three(const Partners &b, const Partners &g)
{
    const int between = best_between(b, g);
    // Of the three pairs among the results, this counts those that agree at least in part.
    const int agreeing = (b.best > 0) + (g.best > 0) + (between > 0);
    const bool singleB = b.count == 1, singleG = g.count == 1;
    // Two agreeing pairs tie all three results together. The value is 0 if the links are one to
    // one on this side, otherwise 20.
    if (agreeing >= 2)
        return singleB && singleG ? 0 : 20;
    if (singleB && singleG) {
        // From here on at most one pair agrees. If that is an exact match with one of two single
        // partners, the third reading stands against it: 50.
        if (b.best == EQUAL || g.best == EQUAL)
            return 50;
    } else if (!singleB && !singleG) {
        if (between == EQUAL)
            return 30;
    } else if ((g.best == EQUAL && (b.count == 0 || singleG)) || (b.best == EQUAL && (g.count == 0 || singleB)))
        return 40;
    // What is left is a weak agreement or one between ambiguous partners, 70, or none, 80. In the
    // mixed case above, 40 needs the exact match on the side that has the single partner.
    return agreeing ? 70 : 80;
}

uint8_t word_end_value(const Partners &b, bool agreesB, const Partners &g, bool agreesG)
{
    if (agreesB && agreesG)
        return 0;
    // A result without a partner has no say about the word end, so a dissent from it costs only 20
    // if the other one agrees. A dissent from real partners costs 40, and two dissents 80 in all.
    if ((b.count == 0 && agreesG) || (g.count == 0 && agreesB))
        return 20;
    return agreesB || agreesG ? 40 : 80;
}

// A doubtful word end makes the letters beside it doubtful.
uint32_t raise_for_word_end(uint32_t value, uint32_t thirdDoubt)
{
    // A value of 0 has room for shades, so the third engine's own doubt picks 10, 20 or 30. Others
    // rise by 10, but 70 goes straight to 90, which is also the highest value.
    if (value == 0)
        return thirdDoubt == 0 ? 10 : thirdDoubt < 7 ? 20 : 30;
    return value == 70 ? 90 : value + 10;
}

uint32_t raise_for_third(uint32_t value, uint32_t thirdDoubt)
{
    // Only low values and 50 react to the third engine. With a doubt of 95, 0 becomes 30, 20
    // becomes 40 and 50 becomes 60, while 40 and those from 60 up stay.
    if (thirdDoubt > 90)
        return value == 0 ? 30 : value <= 30 ? value + 20 : value == 50 ? 60 : value;
    if (thirdDoubt > 60)
        return value == 0 ? 20 : value == 50 ? 60 : value;
    return thirdDoubt >= 5 && value == 0 ? 10 : value;
}

uint32_t highest_doubt(const Partners &partners)
{
    // All partners count, not just the best one; without any the doubt is 0.
    uint32_t highest = 0;
    for (uint32_t k = 0; k < partners.count; ++k)
        highest = std::max<uint32_t>(highest, partners.result[partners.first[k]].doubt);
    return std::min<uint32_t>(highest, 100);
}

} // namespace

int32_t CompareCodes(const CVoteRes *x, const CVoteRes *y, uint32_t startX, uint32_t lengthX, uint32_t startY,
                     uint32_t lengthY)
{
    const uint16_t *a = x->GetVoteString().GetString() + startX, *b = y->GetVoteString().GetString() + startY;
    if (lengthX == lengthY) {
        uint32_t same = 0;
        // Codes are compared place by place, so "ab" and "ba" share nothing. Two empty texts also
        // come out as DIFFERENT.
        for (uint32_t i = 0; i < lengthX; ++i)
            same += a[i] == b[i];
        return same == 0 ? DIFFERENT : same == lengthX ? EQUAL : PARTLY;
    }
    // This is not symmetric: a single code of x found in a longer y is CONTAINED, but a longer x
    // is DIFFERENT from a single y.
    return lengthX == 1 && std::find(b, b + lengthY, *a) != b + lengthY ? CONTAINED : DIFFERENT;
}

void SetConfidenceForTwoEngines(CVoteSync *sync)
{
    ZovTrace(TRACE_PLAIN, "SetConfidenceForTwoEngines() started\n");
    // open() casts the const away and the values are written into the results themselves, so these
    // must not be const objects.
    CVoteRes &a = open(sync->GetResultA()), &b = open(sync->GetResultB());
    const CVSyncArray &links = sync->GetArray(&a);
    // Objects that are no one's best partner keep this value.
    for (uint32_t i = 0; i < b.GetObjNum(); ++i) {
        b[i].origin = NO_ORIGIN;
        b[i].doubt = UNMATCHED;
    }
    bool disputed = false; // the word end of the object behind
    // Running backwards makes the dispute over the object behind known before this one is valued.
    for (uint32_t i = a.GetObjNum(); i-- > 0;) {
        const Partners partners(a, links, b, i);
        const bool disputes = !partners.agree_on_word_end(a[i]);
        uint32_t value = base_of_two(partners);
        // A dispute at this object or the one behind leaves two values: an exact match rises from
        // 0 to 20, while 40 and 70 become 80.
        if (disputes || disputed)
            value = value >= 40 ? 80 : 20;
        const uint8_t wordEnd = disputed ? 80 : 0;
        set(a[i], value, wordEnd);
        set(partners, value, wordEnd);
        disputed = disputes;
    }
    ZovTrace(TRACE_PLAIN, "SetConfidenceForTwoEngines() finished\n");
}

void SetConfidenceForThreeEngines(CVoteSync *sync, CVoteSync *withThird)
{
    ZovTrace(TRACE_PLAIN, "SetConfidenceForThreeEngines() started\n");
    CVoteRes &a = open(sync->GetResultA()), &b = open(sync->GetResultB()), &g = open(withThird->GetResultB());
    // Both syncs must have the same result A, since its objects are looked up in both sets of
    // links.
    const CVSyncArray &linksB = sync->GetArray(&a), &linksG = withThird->GetArray(&a);
    for (CVoteRes *result : {&a, &b, &g})
        for (uint32_t i = 0; i < result->GetObjNum(); ++i) {
            CVoteObj &object = (*result)[i];
            object.engine = 0;
            if (result != &a)
                object.origin = NO_ORIGIN;
            // The third result keeps its own doubts for now, because highest_doubt() still reads
            // them.
            if (result == &b)
                object.doubt = UNMATCHED;
        }
    ZovTrace(TRACE_PLAIN, "SetConfidenceForTwoFiles() loop\n");
    uint8_t before = 0; // word end value of the object in front
    for (uint32_t i = 0; i < a.GetObjNum(); ++i) {
        const Partners inB(a, linksB, b, i), inG(a, linksG, g, i);
        const uint8_t wordEnd = word_end_value(inB, inB.agree_on_word_end(a[i]), inG, inG.agree_on_word_end(a[i]));
        // This has to be read before set() writes to the best partner in `g` below.
        const uint32_t doubt = highest_doubt(inG);
        uint32_t value = base_of_three(inB, inG);
        if (wordEnd || before)
            value = raise_for_word_end(value, doubt);
        // The word end comes first and the third engine's doubt on top. With a doubt of 95, a
        // value of 0 becomes 30 for the word end and then 50; without a dispute it ends at 30.
        value = raise_for_third(value, doubt);
        set(a[i], value, before);
        set(inB, value, before);
        set(inG, value, before);
        // The next object gets this value: a dispute over a word end raises both the letter in
        // front of it and the one behind.
        before = wordEnd;
    }
    for (uint32_t i = 0; i < g.GetObjNum(); ++i)
        if (g[i].doubt % 10)
            g[i].doubt = UNMATCHED;
    ZovTrace(TRACE_PLAIN, "SetConfidenceForThreeEngines() finished\n");
}

void SetConfidenceLevel(CVoteSync *sync, CVoteRes *third)
{
    ZovTrace(TRACE_PLAIN, "SetConfidenceLevel()\n");
    // Without a third result the existing links are enough; otherwise the first one must also be
    // linked with the third.
    if (!third)
        return SetConfidenceForTwoEngines(sync);
    CVoteSync withThird;
    withThird.Syncronize(sync->GetResultA(), third);
    withThird.Differ();
    SetConfidenceForThreeEngines(sync, &withThird);
}

void NesksGoodLetterBox2Shape(CVoteSync *sync)
{
    CVoteRes &a = open(sync->GetResultA());
    const CVoteRes &b = *sync->GetResultB();
    const CVSyncArray &links = sync->GetArray(&a), &back = sync->GetArray(&b);
    const CGetWSync &words = *sync;
    for (uint32_t part = 0; part < words.GetDiffPartNum(); ++part) {
        uint32_t count = 0, first = words.GetSame(part, a, count);
        for (uint32_t i = first; i < first + count; ++i) {
            // A box is only replaced if it was guessed and the link is single in both directions.
            // With several partners, no single box would stand for the same letter.
            if (!(a[i].origin & GUESSED_BOX) || links.GetSyncNum(i) != 1)
                continue;
            uint32_t partner = *links.GetFirstItem(i);
            // Only the rectangle is taken over; text, doubt and origin of the object stay.
            if (back.GetSyncNum(partner) == 1)
                a[i].SetRect(b[partner]);
        }
    }
}
