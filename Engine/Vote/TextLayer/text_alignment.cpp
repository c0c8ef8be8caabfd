// Two texts are walked together as long as the next 15 characters agree. Where they part, the nearest place is looked for
// where 15 agree again; the characters between are aligned in the same way with 14, and so on.
//
// The search for a run of characters would make unlike texts slow, so the runs of a long stretch are sorted once.
#include "Vote/TextLayer/text_alignment.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "Ground/job_worker.h"

namespace voting {
namespace {

constexpr uint32_t WINDOW = 15;
constexpr uint32_t NOWHERE = 0xFFFFFFFF;
constexpr uint32_t REPLACED = 10, EXTRA = 11; // what a character costs

struct Text {
    const uint16_t *codes;
    uint32_t length;

    Text from(uint32_t start) const { return {codes + start, length - start}; }
};

// Where each run of `window` characters of a text occurs.
class Runs {
public:
    Runs(Text text, uint32_t window) : text_(text), window_(window)
    {
        if (text.length < window)
            return;
        places_.reserve(text.length - window + 1);
        uint64_t hash = 0, highest = 1;
        for (uint32_t i = 0; i < window; ++i) {
            hash = hash * FACTOR + text.codes[i];
            highest *= FACTOR;
        }
        for (uint32_t i = 0;; ++i) {
            places_.push_back({hash, i});
            if (i + window == text.length)
                break;
            hash = hash * FACTOR + text.codes[i + window] - highest * text.codes[i];
        }
        std::sort(places_.begin(), places_.end());
    }

    // How far behind `from` the run occurs next.
    uint32_t find(const uint16_t *run, uint32_t from) const
    {
        uint64_t hash = 0;
        for (uint32_t i = 0; i < window_; ++i)
            hash = hash * FACTOR + run[i];
        auto at = std::lower_bound(places_.begin(), places_.end(), std::pair(hash, from));
        for (; at != places_.end() && at->first == hash; ++at)
            if (std::equal(run, run + window_, text_.codes + at->second))
                return at->second - from;
        return NOWHERE;
    }

private:
    static constexpr uint64_t FACTOR = 0x9E3779B97F4A7C15;
    Text text_;
    uint32_t window_;
    std::vector<std::pair<uint64_t, uint32_t>> places_;
};

uint32_t find_run(Text text, const uint16_t *run, uint32_t window)
{
    const uint16_t *end = text.codes + text.length, *found = std::search(text.codes, end, run, run + window);
    return found == end ? NOWHERE : uint32_t(found - text.codes);
}

// The next place where both texts agree: behind `replaced` characters of both and `extra` ones of one text.
struct Meeting {
    uint32_t replaced, extra;
    bool extraInA;
};

class Stretch {
public:
    Stretch(Text a, Text b, uint32_t window) : a_(a), b_(b), window_(window) {}

    Meeting next_meeting(uint32_t atA, uint32_t atB)
    {
        const Text a = a_.from(atA), b = b_.from(atB);
        const uint32_t longer = std::max(a.length, b.length);
        Meeting best{std::min(a.length, b.length), longer - std::min(a.length, b.length), b.length < a.length};
        uint64_t cost = uint64_t(EXTRA) * longer;
        for (uint32_t k = 0; k + window_ <= std::min(a.length, b.length) && uint64_t(REPLACED) * k <= cost; ++k) {
            const uint32_t inA = std::min(longer, find(true, atA + k, b.codes + k));
            const uint32_t inB = std::min(longer, find(false, atB + k, a.codes + k));
            const uint64_t found = uint64_t(REPLACED) * k + uint64_t(EXTRA) * std::min(inA, inB);
            if (found < cost) {
                cost = found;
                best = {k, std::min(inA, inB), inA < inB};
            }
        }
        return best;
    }

private:
    uint32_t find(bool inA, uint32_t from, const uint16_t *run)
    {
        constexpr uint64_t LONG = 4096;
        const Text &text = inA ? a_ : b_;
        if (uint64_t(a_.length) * b_.length < LONG)
            return find_run(text.from(from), run, window_);
        std::optional<Runs> &runs = inA ? runsA_ : runsB_;
        if (!runs)
            runs.emplace(text, window_);
        return runs->find(run, from);
    }

    Text a_, b_;
    uint32_t window_;
    std::optional<Runs> runsA_, runsB_;
};

void align(Text a, Text b, char *marksA, char *marksB, uint32_t window)
{
    if (!window)
        return;
    Stretch stretch(a, b, window);
    uint32_t atA = 0, atB = 0;
    while (atA < a.length && atB < b.length) {
        const uint32_t next = std::min({window, a.length - atA, b.length - atB});
        if (std::equal(a.codes + atA, a.codes + atA + next, b.codes + atB)) {
            std::fill_n(marksA + atA, next, '.');
            std::fill_n(marksB + atB, next, '.');
            atA += next, atB += next;
            continue;
        }
        stop_point();
        const Meeting meeting = stretch.next_meeting(atA, atB);
        const uint32_t lengthA = meeting.replaced + (meeting.extraInA ? meeting.extra : 0);
        const uint32_t lengthB = meeting.replaced + (meeting.extraInA ? 0 : meeting.extra);
        std::fill_n(std::fill_n(marksA + atA, meeting.replaced, 's'), lengthA - meeting.replaced, 'i');
        std::fill_n(std::fill_n(marksB + atB, meeting.replaced, 's'), lengthB - meeting.replaced, 'i');
        align({a.codes + atA, lengthA}, {b.codes + atB, lengthB}, marksA + atA, marksB + atB, window - 1);
        atA += lengthA, atB += lengthB;
    }
    std::fill(marksA + atA, marksA + a.length, 'i');
    std::fill(marksB + atB, marksB + b.length, 'i');
}

} // namespace

TextMarks align_texts(const uint16_t *a, uint32_t lengthA, const uint16_t *b, uint32_t lengthB)
{
    TextMarks marks{std::string(lengthA, 'i'), std::string(lengthB, 'i')};
    align({a, lengthA}, {b, lengthB}, marks.a.data(), marks.b.data(), WINDOW);
    return marks;
}

} // namespace voting
