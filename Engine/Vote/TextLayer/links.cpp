// Links between a text layer and the recognised text.
//
// The boxes of a text layer come from fonts, not from ink, and may lie beside the letters. Lines whose boxes hardly cover
// those of the recognised line are linked by their characters, all others by place.
#include <algorithm>

#include "Vote/TextLayer/text_alignment.h"
#include "qvkit/vote.h"

namespace {

// Shared area of the objects of two lines that cover each other, in percent of the smaller side's.
bool lies_beside(const CVoteRes &a, uint32_t firstA, uint32_t endA, const CVoteRes &b, uint32_t firstB, uint32_t endB)
{
    constexpr uint64_t COVERED = 88;
    uint64_t shared = 0, areaA = 0, areaB = 0;
    std::vector<bool> seen(endB - firstB);
    for (uint32_t i = firstA; i < endA; ++i) {
        const CVRect box = a[i];
        bool counted = false;
        for (uint32_t k = firstB; k < endB; ++k) {
            const CVRect other = b[k];
            CVRect common;
            if (!CVoteSync::IsRectsOverlapped(&box, &other))
                continue;
            common.Intersect(box, other);
            shared += common.GetArea();
            areaA += counted ? 0 : box.GetArea();
            areaB += seen[k - firstB] ? 0 : other.GetArea();
            counted = seen[k - firstB] = true;
        }
    }
    return shared * 100 <= COVERED * std::min(areaA, areaB);
}

// The one line of `lines` that meets the box; VOTE_NONE for none or several.
uint32_t single_line(const std::vector<CVRect> &lines, const CVRect &box)
{
    uint32_t found = VOTE_NONE;
    CVRect shared;
    for (uint32_t i = 0; i < lines.size(); ++i)
        if (shared.Intersect(lines[i], box)) {
            if (found != VOTE_NONE)
                return VOTE_NONE;
            found = i;
        }
    return found;
}

// What was matched, against the stretches between.
bool mostly_matched(const voting::TextMarks &marks)
{
    uint32_t matched = 0, gaps = 0;
    size_t a = 0, b = 0;
    while (a < marks.a.size() || b < marks.b.size()) {
        const size_t startA = a, startB = b;
        while (a < marks.a.size() && marks.a[a] != '.')
            ++a;
        while (b < marks.b.size() && marks.b[b] != '.')
            ++b;
        gaps += a != startA || b != startB;
        for (; a < marks.a.size() && b < marks.b.size() && marks.a[a] == '.' && marks.b[b] == '.'; ++a, ++b)
            ++matched;
    }
    return gaps < matched;
}

// A run of objects with the marks of its characters.
struct Run {
    const CVoteRes &result;
    uint32_t first, end;
    std::string marks;
    std::vector<uint32_t> objects = {}; // of each character

    void find_objects()
    {
        for (uint32_t i = first; i < end; ++i)
            objects.insert(objects.end(), CVStrI(result[i]).length, i);
    }
    size_t next_match(size_t at) const { return std::min(marks.find('.', at), marks.size()); }
    bool ends_word(size_t at) const { return result[objects[at]].Has(VOTE_WORD_END); }
};

using Pairs = std::vector<std::pair<uint32_t, uint32_t>>;

// Between two places where the texts agree, characters are paired one by one. What one side has more belongs to the other's
// last character, as in "rn" for "m", up to the end of its word.
Pairs paired(const Run &a, const Run &b)
{
    Pairs pairs;
    for (size_t i = 0, k = 0; i < a.marks.size() || k < b.marks.size();) {
        for (; i < a.marks.size() && k < b.marks.size() && a.marks[i] == '.' && b.marks[k] == '.'; ++i, ++k)
            pairs.push_back({a.objects[i], b.objects[k]});
        const size_t endA = a.next_match(i), endB = b.next_match(k);
        if (i < endA && k < endB) {
            for (; i < endA && k < endB; ++i, ++k)
                pairs.push_back({a.objects[i], b.objects[k]});
            for (; i < endA && !a.ends_word(i - 1); ++i)
                pairs.push_back({a.objects[i], b.objects[k - 1]});
            for (; k < endB && !b.ends_word(k - 1); ++k)
                pairs.push_back({a.objects[i - 1], b.objects[k]});
        }
        i = endA, k = endB;
    }
    return pairs;
}

// The pairs are sorted by the run's objects.
void add_links(CVSyncArray &links, const Run &run, const CVoteRes &other, const Pairs &pairs)
{
    auto pair = pairs.begin();
    for (uint32_t i = run.first; i < run.end; ++i) {
        links.NewHash();
        for (uint32_t last = VOTE_NONE; pair != pairs.end() && pair->first == i; ++pair) {
            if (pair->second != last)
                links.InsertInCurr(pair->second, other[pair->second].left, other);
            last = pair->second;
        }
    }
}

} // namespace

std::vector<bool> CVoteSync::NormSynchBorders(const CVoteRes *result) const
{
    const CVoteRes *other = nullptr;
    GetArray(result, &other);
    const Side &own = side(result), &there = side(other);
    std::vector<bool> beside(own.lineRects.size());
    for (uint32_t i = 0; i < beside.size(); ++i) {
        const uint32_t line = single_line(there.lineRects, own.lineRects[i]);
        if (line == VOTE_NONE || single_line(own.lineRects, there.lineRects[line]) != i)
            continue;
        beside[i] = lies_beside(*result, own.lineStarts[i], own.lineEnd(i), *other, there.lineStarts[line],
                                there.lineEnd(line));
    }
    return beside;
}

void CVoteSync::SynchronizePDF(const CVoteRes *a, const CVoteRes *b)
{
    Initialize(a, b);
    const std::vector<bool> besideA = NormSynchBorders(a), besideB = NormSynchBorders(b);
    const auto extend = [](const std::vector<bool> &beside, size_t line, bool value) {
        while (line < beside.size() && beside[line] == value)
            ++line;
        return line;
    };
    const auto first = [](const Side &lines, size_t line) {
        return line < lines.lineStarts.size() ? lines.lineStarts[line] : lines.linesEnd;
    };
    const auto link_places = [&](size_t lineA, size_t lineB) {
        const uint32_t atA = uint32_t(a_.links.ranges.size()), atB = uint32_t(b_.links.ranges.size());
        SyncronizeFrom(atA, first(a_, lineA) - atA, atB, first(b_, lineB) - atB);
    };
    for (size_t i = 0, k = 0; i < besideA.size() || k < besideB.size();) {
        const size_t endA = extend(besideA, i, true), endB = extend(besideB, k, true);
        if (endA > i && endB > k) {
            const uint32_t firstA = first(a_, i), firstB = first(b_, k), toA = first(a_, endA), toB = first(b_, endB);
            const CVStrI textA = a->GetStringIndex(firstA, toA - firstA),
                         textB = b->GetStringIndex(firstB, toB - firstB);
            voting::TextMarks marks =
                voting::align_texts(a->GetString(textA), textA.length, b->GetString(textB), textB.length);
            if (mostly_matched(marks)) {
                Run runA{*a, firstA, toA, std::move(marks.a)}, runB{*b, firstB, toB, std::move(marks.b)};
                runA.find_objects();
                runB.find_objects();
                Pairs pairs = paired(runA, runB);
                add_links(a_.links, runA, *b, pairs);
                for (auto &pair : pairs)
                    std::swap(pair.first, pair.second);
                add_links(b_.links, runB, *a, pairs);
            } else
                link_places(endA, endB);
        }
        i = extend(besideA, endA, false);
        k = extend(besideB, endB, false);
        link_places(i, k);
    }
    CloseSynchronize();
}
