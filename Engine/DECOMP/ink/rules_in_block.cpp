// Which ruling lines run through a block, and which along its sides.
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

// Lines close to a side of the rectangle lie on it, and the lines that ended on them go along.
void close_sides(Context &c, const RECT &rect, const RuleWay &way, const RuleWay &crossing)
{
    constexpr int ON_SIDE = 15; // a fifteenth of an inch
    const int near = way.across(c) / ON_SIDE;
    for (RuleLine &r : way.rules(c)) {
        const int place = r.*way.place;
        if (!r.flags)
            continue;
        if (place < rect.*way.before + near) {
            r.*way.place = rect.*way.before;
            for (RuleLine &other : crossing.rules(c))
                if (other.*crossing.start == place) {
                    other.length += place - rect.*way.before;
                    other.*crossing.start = rect.*way.before;
                }
        } else if (place > rect.*way.behind - near) {
            r.*way.place = rect.*way.behind;
            for (RuleLine &other : crossing.rules(c))
                if (crossing.end(other) == place)
                    other.length += rect.*way.behind - place;
        }
    }
}

} // namespace

RuleCounts MarkBlockRules(Context &c, const RECT &rect)
{
    const RuleCounts counts = {mark_inside(c, rect, HORIZONTAL), mark_inside(c, rect, VERTICAL)};
    close_sides(c, rect, HORIZONTAL, VERTICAL);
    close_sides(c, rect, VERTICAL, HORIZONTAL);
    return counts;
}

} // namespace decomp
