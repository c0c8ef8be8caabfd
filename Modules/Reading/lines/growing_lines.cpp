// A letter goes on the line that runs at its height. Parts of one line that were begun apart are joined afterwards.
#include "lines/growing_lines.h"

#include <algorithm>
#include <cmath>

namespace reading {
namespace {

// The tail of a broken g matches a whole one as well as its line does, and is less like it.
size_t best_line(const std::vector<Growing> &lines, const Box &box, float &bestMatch)
{
    size_t best = SIZE_MAX;
    bestMatch = -1e9f;
    float leastDifference = 0; // in height
    for (size_t i = 0; i < lines.size(); ++i) {
        const auto &p = lines[i].at((box.left + box.right) / 2);
        const float height = p.bottom - p.top, own = float(box.height());
        if (own > OTHER_SIZE * height || height > OTHER_SIZE * own)
            continue;
        const float match = lines[i].match(box), difference = std::abs(height - own);
        if (match > bestMatch || (match == bestMatch && difference < leastDifference)) {
            bestMatch = match;
            leastDifference = difference;
            best = i;
        }
    }
    return best;
}

// Mean match of a line's letters with another line, where both run side by side.
float match(const Ink &ink, const Growing &letters, const Growing &line)
{
    float sum = 0;
    int count = 0;
    for (uint32_t blob : letters.blobs) {
        const Box &box = ink.blobs[blob].box;
        const int reach = 3 * box.height();
        if (box.right + reach < line.course.front().x || box.left - reach > line.course.back().x)
            continue;
        sum += std::clamp(line.match(box), -1.0f, 1.0f);
        ++count;
    }
    return count ? sum / float(count) : -1.0f;
}

// A line that began with a quotation mark or a tall letter may have been started twice.
void join_parts(const Ink &ink, std::vector<Growing> &lines)
{
    std::sort(lines.begin(), lines.end(),
              [](const Growing &a, const Growing &b) { return a.blobs.size() > b.blobs.size(); });
    for (size_t i = lines.size(); i-- > 1;) {
        size_t best = 0;
        float bestMatch = 0.4f;
        bool found = false;
        for (size_t j = 0; j < i; ++j) {
            // A drop capital reads with the line at its top.
            const auto &own = lines[i].course.front(), &theirs = lines[j].at(own.x);
            const float m = match(ink, lines[i], lines[j]) -
                            0.1f * std::min(1.0f, std::abs(own.top - theirs.top) / (own.bottom - own.top));
            if (m > bestMatch) {
                bestMatch = m;
                best = j;
                found = true;
            }
        }
        if (found) {
            lines[best].join(ink, lines[i]);
            lines.erase(lines.begin() + i);
        }
    }
}

} // namespace

std::vector<Growing> grow_lines(const Ink &ink, std::vector<uint32_t> &letters)
{
    std::sort(letters.begin(), letters.end(),
              [&](uint32_t a, uint32_t b) { return ink.blobs[a].box.left < ink.blobs[b].box.left; });
    std::vector<Growing> lines;
    for (uint32_t letter : letters) {
        const Box &box = ink.blobs[letter].box;
        float match;
        size_t line = best_line(lines, box, match);
        if (match < 0.5f) {
            line = lines.size();
            lines.emplace_back();
        }
        lines[line].add(letter, box);
    }
    join_parts(ink, lines);
    return lines;
}

} // namespace reading
