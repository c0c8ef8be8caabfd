// Which ruling lines run through a block, and which along its sides.
#include <algorithm>
#include <utility>

#include "DECOMP/ink/ink.h"

namespace decomp {

namespace {

constexpr int SLACK = 10; // a tenth of an inch by which a line may end beside a rectangle

int mark_inside(Context &c, const RECT &rect, const RuleWay &way)
{
    constexpr int LEAST_INSIDE = 20; // a twentieth of an inch from the sides
    const int along = way.along(c) / SLACK, across = way.across(c) / LEAST_INSIDE;
    int count = 0;
    for (RuleLine &r : way.rules(c)) {
        r.flags = r.*way.place >= rect.*way.before + across && r.*way.place <= rect.*way.behind - across &&
                  r.*way.start <= rect.*way.far - along && way.end(r) >= rect.*way.near + along;
        count += int(r.flags);
    }
    return count;
}

// The lines that ended on this one go along.
void lay_on_side_before(Context &c, const RECT &rect, const RuleWay &way, const RuleWay &crossing, RuleLine &rule)
{
    const int place = std::exchange(rule.*way.place, rect.*way.before);
    for (RuleLine &other : crossing.rules(c))
        if (other.*crossing.start == place) {
            other.length += place - rect.*way.before;
            other.*crossing.start = rect.*way.before;
        }
}

void lay_on_side_behind(Context &c, const RECT &rect, const RuleWay &way, const RuleWay &crossing, RuleLine &rule)
{
    const int place = std::exchange(rule.*way.place, rect.*way.behind);
    for (RuleLine &other : crossing.rules(c))
        if (crossing.end(other) == place)
            other.length += rect.*way.behind - place;
}

// Lines close to a side of the rectangle lie on it.
void close_sides(Context &c, const RECT &rect, const RuleWay &way, const RuleWay &crossing)
{
    constexpr int ON_SIDE = 15; // a fifteenth of an inch
    const int near = way.across(c) / ON_SIDE;
    for (RuleLine &r : way.rules(c))
        if (r.flags && r.*way.place < rect.*way.before + near)
            lay_on_side_before(c, rect, way, crossing, r);
        else if (r.flags && r.*way.place > rect.*way.behind - near)
            lay_on_side_behind(c, rect, way, crossing, r);
}

// Lines outside all words. Those that run level with the outermost one belong to it.
void close_around_words(Context &c, const RECT &rect, const RuleWay &way, const RuleWay &crossing)
{
    constexpr int LEVEL = 25; // a twenty-fifth of an inch
    constexpr int CLOSE = 75; // white lines between the cells of a dark heading reach over its edge
    int firstWord = rect.*way.behind, lastWord = rect.*way.before, first = firstWord, last = lastWord;
    for (const Segment &word : c.segments) {
        firstWord = std::min(firstWord, word.rect.*way.before);
        lastWord = std::max(lastWord, word.rect.*way.behind);
    }
    for (const RuleLine &r : way.rules(c)) {
        first = std::min(first, r.*way.place);
        last = std::max(last, r.*way.place);
    }
    const int near = way.across(c) / LEVEL, close = way.across(c) / CLOSE;
    for (RuleLine &r : way.rules(c))
        if (r.*way.place <= std::min(first + near, firstWord + close))
            lay_on_side_before(c, rect, way, crossing, r);
        else if (r.*way.place >= std::max(last - near, lastWord - close))
            lay_on_side_behind(c, rect, way, crossing, r);
}

} // namespace

void LayFrameOnSides(Context &c, const RECT &zone)
{
    close_around_words(c, zone, HORIZONTAL, VERTICAL);
    close_around_words(c, zone, VERTICAL, HORIZONTAL);
}

RuleCounts MarkBlockRules(Context &c, const RECT &rect)
{
    const RuleCounts counts = {mark_inside(c, rect, HORIZONTAL), mark_inside(c, rect, VERTICAL)};
    close_sides(c, rect, HORIZONTAL, VERTICAL);
    close_sides(c, rect, VERTICAL, HORIZONTAL);
    return counts;
}

} // namespace decomp
