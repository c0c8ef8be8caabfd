// Copies of what a decomposition found, for hosts that want to see it drawn: kept after a full decomposition while the
// switch is on, handed out once.
#include <atomic>
#include <mutex>
#include <utility>

#include "DECOMP/flow.h"
#include "ImgProc/turning/level_copy.h"
#include "Platform/locks.h"
#include "decomp.h"
#include "zovcore.h"

namespace {

std::atomic<bool> gKeep;

// An array of the program allocator.
template <class Record>
struct Handout {
    Record *records = nullptr;
    int32_t count = 0;

    Handout() = default;
    Handout(const Handout &) = delete;
    ~Handout() { ZovMemFree(records); }

    // Without memory the array stays empty.
    template <class Source, class Convert>
    void fill(const Source &source, Convert convert)
    {
        ZovMemFree(std::exchange(records, nullptr));
        count = 0;
        if (source.empty())
            return;
        records = static_cast<Record *>(ZovMemAlloc(0, source.size() * sizeof(Record)));
        if (records)
            for (const auto &one : source)
                records[count++] = convert(one);
    }
    void give(int32_t *outCount, Record **out)
    {
        if (!outCount || !out)
            return;
        *outCount = std::exchange(count, 0);
        *out = std::exchange(records, nullptr);
    }
};

struct Copies {
    platform::Mutex mutex;
    Handout<RECT> segments, lines, boxes;
    Handout<tagZOVLINE> found, centres;
};

Copies &copies()
{
    static Copies all;
    return all;
}

} // namespace

namespace decomp {

void SaveDebugCopies(const Context &c)
{
    if (!gKeep)
        return;
    struct Rule {
        const RuleLine *line;
        bool horizontal;
    };
    std::vector<Rule> rules;
    for (const RuleLine &r : c.horizontalRules)
        rules.push_back({&r, true});
    for (const RuleLine &r : c.verticalRules)
        rules.push_back({&r, false});

    Copies &all = copies();
    const std::lock_guard lock(all.mutex);
    const double n = c.resized;
    const auto box = [&](const RECT &r) {
        const RECT place = {int(r.left / n), int(r.top / n), int(r.right / n), int(r.bottom / n)};
        return c.level ? c.level->on_page(place) : place;
    };
    all.segments.fill(c.segments, [&](const Segment &s) { return box(s.rect); });
    all.lines.fill(c.lines, [&](const TextLine &l) { return box(l.rect); });
    all.boxes.fill(c.boxes, [&](const RuleBox &b) { return box(b.rect); });
    const auto point = [&](int x, int y) {
        const POINT place = {int(x / n), int(y / n)};
        return c.level ? c.level->to_page(place) : place;
    };
    const auto line = [&](int x1, int y1, int x2, int y2, int thickness) {
        const POINT start = point(x1, y1), end = point(x2, y2);
        return tagZOVLINE{start.x, start.y, end.x, end.y, 0, uint16_t(thickness / n), 0};
    };
    all.found.fill(
        rules, [&](const Rule &r) { return line(r.line->x1, r.line->y1, r.line->x2, r.line->y2, r.line->thickness); });
    all.centres.fill(rules, [&](const Rule &r) {
        const int across = r.horizontal ? r.line->length : 0, down = r.horizontal ? 0 : r.line->length;
        return line(r.line->x, r.line->y, r.line->x + across, r.line->y + down, r.line->thickness);
    });
}

} // namespace decomp

void SetBeloves(int32_t on) { gKeep = on != 0; }

void GetSegm(int32_t *segmentCount, RECT **segments, int32_t *lineCount, RECT **lines, int32_t *boxCount, RECT **boxes,
             int32_t *foundCount, tagZOVLINE **found, int32_t *centreCount, tagZOVLINE **centres)
{
    Copies &all = copies();
    const std::lock_guard lock(all.mutex);
    all.segments.give(segmentCount, segments);
    all.lines.give(lineCount, lines);
    all.boxes.give(boxCount, boxes);
    all.found.give(foundCount, found);
    all.centres.give(centreCount, centres);
}
