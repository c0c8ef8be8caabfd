/*
 * Counts how well a set of zones fits the truth of a page. score assigns words to zones through
 * zone_of, lets the words of a line vote for its home zone, and from these homes judges mixed
 * columns and reading order. The ink is counted apart from that, on the bitmap that without_rules
 * makes, which has to be there before score is called.
 */
#include "layout_score/scores.h"

#include <algorithm>
#include <map>

namespace {

// The only text zone that holds the word, -1 for none, -2 for several.
int zone_of(const Word &word, const Zones &zones)
{
    // Five points stand for the word: three along its middle and two just above and below the
    // centre. Three must lie inside, so a zone that has only one end of the word does not get it,
    // and two zones can both get it only where they overlap.
    const Edges &b = word.box;
    const double w = b.right - b.left, y = (b.top + b.bottom) / 2, h = (b.bottom - b.top) * 0.15;
    int found = -1;
    for (size_t i = 0; i < zones.size(); ++i) {
        if (zones[i].type == 'g')
            continue;
        int inside = 0;
        for (const Point p : {Point{b.left + w / 6, y}, Point{b.left + w / 2, y}, Point{b.right - w / 6, y},
                              Point{b.left + w / 2, y - h}, Point{b.left + w / 2, y + h}})
            inside += zones[i].holds(p);
        if (inside >= 3)
            found = found == -1 ? int(i) : -2;
    }
    return found;
}

} // namespace

PIX *without_rules(PIX *page)
{
    // At 300 dots per inch a rule is a run of at least 75 pixels that is less than 10 thick.
    const int length = pixGetXRes(page) / 4, thickness = pixGetXRes(page) / 30;
    PIX *letters = pixCopy(nullptr, page);
    for (const bool across : {true, false}) {
        // Opens the page and not the letters: the first pass cuts upright rules where they cross
        // level ones, and the pieces could be too short to be found.
        PIX *rules = pixOpenBrick(nullptr, page, across ? length : 1, across ? 1 : length);
        PIX *areas = pixOpenBrick(nullptr, rules, across ? 1 : thickness, across ? thickness : 1);
        // What survives the second opening is a thick black area, not a rule, and stays in the
        // picture. The caller owns the answer.
        pixSubtract(rules, rules, areas);
        pixSubtract(letters, letters, rules);
        pixDestroy(&rules);
        pixDestroy(&areas);
    }
    return letters;
}

// Every third in both directions. Where most are black, the letters are white.
Share ink_in_zones(const Word &word, const Zones &zones, PIX *letters)
{
    // Sampling one pixel in nine keeps this cheap; the counts are samples, good for shares only.
    constexpr int STEP = 3;
    Share colour[2];
    const Edges &b = word.box;
    for (int y = std::max(0, int(b.top)); y < std::min(int(b.bottom), pixGetHeight(letters)); y += STEP)
        for (int x = std::max(0, int(b.left)); x < std::min(int(b.right), pixGetWidth(letters)); x += STEP)
            colour[GET_DATA_BIT(pixGetData(letters) + ptrdiff_t(y) * pixGetWpl(letters), x)].add(
                std::any_of(zones.begin(), zones.end(), [&](const Zone &z) {
                    // Zones of type 'g' count here too, unlike in zone_of: ink inside a picture is
                    // not lost.
                    return z.holds({double(x), double(y)});
                }));
    // The rarer colour is taken for the letters, and black when both are equal.
    return colour[colour[0].all < colour[1].all ? 0 : 1];
}

Score score(const Truth &truth, const Zones &zones, PIX *letters)
{
    Score s;
    struct Placed {
        int zone;
        double top, middle, left;
        size_t line;
    };
    std::vector<Placed> placed;
    std::vector<std::map<int, int>> columnsOf(zones.size()); // lines of each column in a zone
    for (size_t i = 0; i < truth.lines.size(); ++i) {
        const Line &line = truth.lines[i];
        std::map<int, int> votes;
        for (const Word &word : line.words) {
            const int z = zone_of(word, zones);
            s.words.add(z >= 0);
            s.ink += ink_in_zones(word, zones, letters);
            ++votes[z];
        }
        s.lines.add(votes.size() == 1 && votes.begin()->first >= 0);
        // The zone with the most words wins, and on a tie the lowest number, as the map runs
        // upwards. Votes for -1 and -2 give no home.
        int home = -1;
        for (const auto &[zone, count] : votes)
            if (zone >= 0 && (home < 0 || count > votes[home]))
                home = zone;
        if (home >= 0 && truth.column[size_t(line.block)] >= 0)
            ++columnsOf[size_t(home)][truth.column[size_t(line.block)]];
        placed.push_back({home, line.box.top, (line.box.top + line.box.bottom) / 2, line.box.left, i});
    }
    for (size_t i = 0; i < zones.size(); ++i)
        if (zones[i].type == '1') {
            int columns = 0;
            // One stray line of another column is forgiven; it takes two lines from each of two
            // columns to spoil a zone.
            for (const auto &[column, lines] : columnsOf[i])
                columns += lines >= 2;
            s.zones.add(columns < 2);
        }

    // Read zone by zone, in each from top to bottom and along the lines.
    std::stable_sort(placed.begin(), placed.end(), [](const Placed &a, const Placed &b) {
        return a.zone != b.zone ? a.zone < b.zone : a.middle < b.middle;
    });
    for (size_t i = 0; i < placed.size();) {
        size_t end = i + 1;
        const double bottom = 2 * placed[i].middle - placed[i].top;
        while (end < placed.size() && placed[end].zone == placed[i].zone &&
               placed[end].middle < (bottom + placed[i].middle) / 2)
            ++end;
        std::stable_sort(placed.begin() + ptrdiff_t(i), placed.begin() + ptrdiff_t(end),
                         [](const Placed &a, const Placed &b) { return a.left < b.left; });
        i = end;
    }
    // Lines without a home sort first and stay at -1, so both pairs they belong to fail.
    std::vector<int> position(truth.lines.size(), -1);
    for (size_t i = 0; i < placed.size(); ++i)
        if (placed[i].zone >= 0)
            position[placed[i].line] = int(i);
    // Two swapped lines cost more than one pair: read as 0 2 1 3, the pairs 0-1, 1-2 and 2-3 all
    // fail.
    for (size_t i = 1; i < position.size(); ++i)
        if (!truth.cell[i] || !truth.cell[i - 1])
            s.order.add(position[i] >= 0 && position[i - 1] >= 0 && position[i] == position[i - 1] + 1);
    return s;
}
