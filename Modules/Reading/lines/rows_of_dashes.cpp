#include "lines/rows_of_dashes.h"

#include <algorithm>
#include <cstdlib>

#include "lines/growing_lines.h"

namespace reading {
namespace {

constexpr int BESIDE = 4; // heights of a letter: what is farther away belongs to another text

std::vector<uint32_t> dashes_of(const Ink &ink)
{
    constexpr int FLAT = 3, LOW = 3; // half times as wide as high, a third of the print
    const int print = typical_height(ink);
    std::vector<uint32_t> dashes;
    for (uint32_t i = 0; i < ink.blobs.size(); ++i)
        if (const Box &box = ink.blobs[i].box; 2 * box.width() >= FLAT * box.height() && LOW * box.height() < print)
            dashes.push_back(i);
    std::ranges::sort(dashes, {}, [&](uint32_t i) { return ink.blobs[i].box.left; });
    return dashes;
}

constexpr int MISSING = 2; // strokes

// Single signs may touch the stroke beside them or the one above, and are none then.
bool goes_on(const Box &last, const Box &next)
{
    return next.left >= last.right && next.left - last.right <= MISSING * std::min(last.width(), next.width()) &&
           std::abs(next.top + next.bottom - last.top - last.bottom) / 2 <=
               std::max(last.height(), next.height()) / 2 + 1;
}

// Beside a line of text, or in it, dashes belong to that line. A tick of a pen may run across a rule.
bool stands_clear(const Ink &ink, const std::vector<uint32_t> &row, const std::vector<uint32_t> &letters, int typical)
{
    constexpr int MOST = 1;      // letters
    constexpr float NEAR = 0.3f; // heights of a letter: underscores lie so far below
    const int near = int(NEAR * float(typical)), beside = BESIDE * typical;
    const int left = ink.blobs[row.front()].box.left - beside, right = ink.blobs[row.back()].box.right + beside;
    return std::ranges::count_if(letters, [&](uint32_t letter) {
               const Box &box = ink.blobs[letter].box;
               if (box.right < left || box.left > right)
                   return false;
               const auto next =
                   std::ranges::lower_bound(row, box.left, {}, [&](uint32_t i) { return ink.blobs[i].box.left; });
               const Box &dash = ink.blobs[next == row.end() ? row.back() : *next].box;
               return box.top - near < dash.bottom && box.bottom + near > dash.top;
           }) <= MOST;
}

} // namespace

std::vector<std::vector<uint32_t>> rows_of_dashes(const Ink &ink)
{
    std::vector<std::vector<uint32_t>> rows;
    std::vector<size_t> open; // rows that may go on: the specks of a screen make very many
    for (const uint32_t dash : dashes_of(ink)) {
        const Box &box = ink.blobs[dash].box;
        const auto last = [&](size_t row) -> const Box & { return ink.blobs[rows[row].back()].box; };
        std::erase_if(open, [&](size_t row) { return box.left - last(row).right > MISSING * last(row).width(); });
        const auto row = std::ranges::find_if(open, [&](size_t i) { return goes_on(last(i), box); });
        if (row == open.end()) {
            open.push_back(rows.size());
            rows.push_back({dash});
        } else {
            rows[*row].push_back(dash);
        }
    }
    return rows;
}

std::vector<Growing> take_typed_rules(const Ink &ink, int typical, std::vector<uint32_t> &letters,
                                      std::vector<uint32_t> &marks)
{
    constexpr size_t FEWEST = 3;     // dashes
    constexpr float SHORTEST = 1.5f; // heights of a letter
    std::vector<std::vector<uint32_t>> rows = rows_of_dashes(ink);
    const auto box = [&](uint32_t blob) -> const Box & { return ink.blobs[blob].box; };
    const auto rest = std::ranges::stable_partition(rows, [&](const std::vector<uint32_t> &row) {
        return row.size() >= FEWEST &&
               float(box(row.back()).right - box(row.front()).left) >= SHORTEST * float(typical) &&
               stands_clear(ink, row, letters, typical);
    });
    std::vector<Growing> rules;
    for (auto row = rows.begin(); row != rest.begin(); ++row) {
        rules.emplace_back();
        for (const uint32_t dash : *row)
            rules.back().add(dash, box(dash));
    }
    // Where it is worn, pieces are shorter, or lie a little higher or lower.
    for (const uint32_t mark : marks) {
        const Box &piece = box(mark);
        const auto rule = std::ranges::find_if(rules, [&](const Growing &one) {
            const auto &at = one.at((piece.left + piece.right) / 2);
            const float height = at.bottom - at.top;
            return piece.right > box(one.blobs.front()).left - BESIDE * typical &&
                   piece.left < box(one.blobs.back()).right + BESIDE * typical &&
                   (float(piece.bottom) > at.top - height) && (float(piece.top) < at.bottom + height) &&
                   std::ranges::find(one.blobs, mark) == one.blobs.end();
        });
        if (rule != rules.end())
            rule->insert(ink, mark);
    }
    std::vector<bool> isTaken(ink.blobs.size());
    for (const Growing &rule : rules)
        for (const uint32_t dash : rule.blobs)
            isTaken[dash] = true;
    for (std::vector<uint32_t> *blobs : {&letters, &marks})
        std::erase_if(*blobs, [&](uint32_t blob) { return isTaken[blob]; });
    return rules;
}

} // namespace reading
