// Two texts are walked together as long as the next 15 characters agree. Where they part, the nearest place is looked for
// where 15 agree again; the characters between are aligned in the same way with 14, and so on.
//
// The search for a run of characters would make unlike texts slow, so the runs of a long stretch are sorted once.
#include "Vote/TextLayer/text_alignment.h"

#include <algorithm>
#include <bit>
#include <optional>
#include <vector>

#include "Ground/stop_point.h"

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

// Where each run of `window` characters of a text occurs. Most runs that are looked for do not occur at all; a table of
// bits tells so at once.
class Runs {
public:
    Runs(Text text, uint32_t window) : text_(text), window_(window)
    {
        if (text.length < window)
            return;
        const uint32_t count = text.length - window + 1;
        hashes_.resize(count);
        places_.resize(count);
        known_.resize(std::bit_ceil(count * size_t(BITS)));
        uint64_t hash = 0, highest = 1;
        for (uint32_t i = 0; i < window; ++i) {
            hash = hash * FACTOR + text.codes[i];
            highest *= FACTOR;
        }
        for (uint32_t i = 0; i < count; ++i) {
            hashes_[i] = hash;
            places_[i] = {hash, i};
            known_[bit(hash)] = true;
            if (i + 1 < count)
                hash = hash * FACTOR + text.codes[i + window] - highest * text.codes[i];
        }
        std::sort(places_.begin(), places_.end());
    }

    // How far behind `from` the run at a place of another text occurs next.
    uint32_t find(const Runs &other, uint32_t place, uint32_t from) const
    {
        const uint64_t hash = other.hashes_[place];
        if (known_.empty() || !known_[bit(hash)])
            return NOWHERE;
        const uint16_t *run = other.text_.codes + place;
        auto at = std::lower_bound(places_.begin(), places_.end(), std::pair(hash, from));
        for (; at != places_.end() && at->first == hash; ++at)
            if (std::equal(run, run + window_, text_.codes + at->second))
                return at->second - from;
        return NOWHERE;
    }

private:
    static constexpr uint64_t FACTOR = 0x9E3779B97F4A7C15;
    static constexpr size_t BITS = 16; // for each run
    size_t bit(uint64_t hash) const { return (hash ^ hash >> 32) & (known_.size() - 1); }

    Text text_;
    uint32_t window_;
    std::vector<uint64_t> hashes_;
    std::vector<std::pair<uint64_t, uint32_t>> places_;
    std::vector<bool> known_;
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
            const uint32_t inA = std::min(longer, find(true, atA + k, atB + k));
            const uint32_t inB = std::min(longer, find(false, atB + k, atA + k));
            const uint64_t found = uint64_t(REPLACED) * k + uint64_t(EXTRA) * std::min(inA, inB);
            if (found < cost) {
                cost = found;
                best = {k, std::min(inA, inB), inA < inB};
            }
        }
        return best;
    }

private:
    // The run at a place of one text, in the other text.
    uint32_t find(bool inA, uint32_t from, uint32_t place)
    {
        constexpr uint64_t LONG = 4096;
        const Text &text = inA ? a_ : b_, &other = inA ? b_ : a_;
        if (uint64_t(a_.length) * b_.length < LONG)
            return find_run(text.from(from), other.codes + place, window_);
        if (!runsA_) {
            runsA_.emplace(a_, window_);
            runsB_.emplace(b_, window_);
        }
        return inA ? runsA_->find(*runsB_, place, from) : runsB_->find(*runsA_, place, from);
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
