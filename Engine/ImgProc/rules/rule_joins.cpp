// Joining ruling lines that continue each other: where the second begins near the end of the first, at the height that
// the first would have there, and with the same slope. The closer the gap, the less they may be out of line.

#include <algorithm>
#include <cstdlib>

#include "ImgProc/rules/rule_search.h"

namespace {

class JoinTest {
public:
    explicit JoinTest(RuleResolution resolution) : along_(resolution.along), across_(resolution.across) {}

    bool thin_enough(const RulingLine &rule) const { return rule.thickness <= std::max(across_ / 30, 1); }

    bool continues(const RulingLine &a, const RulingLine &b) const
    {
        return begins_near_end(a, b) && is_in_line(a, b) && std::abs(percent(a) - percent(b)) <= 5;
    }

private:
    static int percent(const RulingLine &rule) { return 100 * (rule.y2 - rule.y1) / std::max(rule.length(), 1); }

    bool begins_near_end(const RulingLine &a, const RulingLine &b) const
    {
        const int back = std::min(along_ / 4, a.length() / 4);
        const int hair = std::max(across_ / 200, 1);
        int gap = along_ / 10;
        if (a.thickness <= hair && b.thickness <= hair)
            gap += along_ / 5;
        if (!a.thinEnd || !b.thinStart)
            gap = 1;
        return b.x1 >= a.x2 - back && b.x1 <= a.x2 + gap && std::abs(b.y1 - a.y2) <= across_ / 15 + a.thickness &&
               b.x1 + b.length() / 4 >= a.x2;
    }

    bool is_in_line(const RulingLine &a, const RulingLine &b) const
    {
        const int expected = a.y1 + int(int64_t(b.x1 - a.x1) * (a.y2 - a.y1) / std::max(a.length(), 1));
        const int distance = std::abs(b.y1 - expected), gap = b.x1 - a.x2;
        const int tolerance = int(int64_t(a.length()) * across_ / (300 * int64_t(along_))) + across_ / 30;
        if (distance > tolerance && (distance > 2 * tolerance || b.x1 < a.x1 + a.length() / 4 || a.x2 > b.x2))
            return false;
        return distance <= std::max(gap / 10, 4) && gap <= std::max(a.length(), b.length()) / 6 &&
               2 * std::abs(b.y1 - a.y2) <= std::abs(gap);
    }

    const int along_, across_;
};

void extend(RulingLine &a, const RulingLine &b)
{
    if (b.x1 < a.x1) {
        a.x1 = b.x1;
        a.y1 = b.y1;
        a.thinStart = b.thinStart;
    }
    if (b.x2 > a.x2) {
        a.x2 = b.x2;
        a.y2 = b.y2;
        a.thinEnd = b.thinEnd;
    }
}

} // namespace

void join_rules(std::vector<RulingLine> &rules, RuleResolution resolution)
{
    const JoinTest test(resolution);
    for (bool joined = true; joined;) {
        joined = false;
        for (size_t i = 0; i < rules.size(); ++i) {
            if (!test.thin_enough(rules[i]))
                continue;
            for (size_t j = 0; j < rules.size(); ++j) {
                if (i == j || !test.thin_enough(rules[j]) || !test.continues(rules[i], rules[j]))
                    continue;
                extend(rules[i], rules[j]);
                rules.erase(rules.begin() + std::ptrdiff_t(j));
                i -= j < i;
                --j;
                joined = true;
            }
        }
    }
}
