#include <algorithm>

#include "around_text/around_text.h"
#include "lines/lines.h"

namespace reading {
namespace {

// A column may have nothing but dashes, or headings beside them. `hyphen`: the longest one of common print.
bool is_cell_dash(const Blob &blob, int letter, int hyphen)
{
    constexpr float SHORTEST = 0.25f, THICKEST = 0.25f; // heights of a letter
    return float(blob.box.width()) >= std::min(SHORTEST * float(letter), float(hyphen) / 2) &&
           float(blob.box.height()) <= THICKEST * float(std::max(letter, hyphen)) &&
           2 * blob.box.width() >= 3 * blob.box.height() && 2 * blob.area > blob.box.width() * blob.box.height();
}

bool is_dot(const Blob &blob, int letter)
{
    constexpr int SMALLEST = 10, LARGEST = 3; // parts of a letter's height
    const auto [least, most] = std::minmax({blob.box.width(), blob.box.height()});
    return least > 1 && SMALLEST * least >= letter && LARGEST * most <= letter &&
           most - least <= std::max(1, least / 3);
}

bool is_bar(const Blob &blob, int letter)
{
    constexpr int THIN = 6;                     // times as high as wide
    constexpr float LOWEST = 1.2f, HIGHEST = 2; // heights of a letter
    const float height = float(blob.box.height()) / float(letter);
    return blob.box.height() >= THIN * blob.box.width() && height > LOWEST && height < HIGHEST;
}

class Column {
public:
    Column(Ink &ink, int resolution) : ink_(ink), clear_(resolution / 30) {}

    // All that stands at the height of a piece of ink, itself among it, from left to right.
    std::vector<uint32_t> row_of(uint32_t blob) const
    {
        const int middle = (ink_.blobs[blob].box.top + ink_.blobs[blob].box.bottom) / 2;
        std::vector<uint32_t> row;
        for (uint32_t i = 0; i < ink_.blobs.size(); ++i)
            if (const Box &box = ink_.blobs[i].box; box.top - clear_ <= middle && box.bottom + clear_ >= middle)
                row.push_back(i);
        std::ranges::sort(row, {}, [&](uint32_t i) { return ink_.blobs[i].box.left; });
        return row;
    }

    bool are_dots(const std::vector<uint32_t> &row, int letter) const
    {
        constexpr size_t FEWEST = 2, MOST = 3;
        for (size_t i = 0; i < row.size(); ++i) {
            const Box &box = ink_.blobs[row[i]].box, &last = ink_.blobs[row[i - std::min<size_t>(i, 1)]].box;
            if (!is_dot(ink_.blobs[row[i]], letter) || std::abs(box.bottom - last.bottom) > 1 ||
                std::abs(box.width() - last.width()) > 1 || box.left - last.right > letter)
                return false;
        }
        return row.size() >= FEWEST && row.size() <= MOST;
    }

    // Of cells side by side.
    bool are_apart(const std::vector<uint32_t> &row, int letter) const
    {
        return std::ranges::adjacent_find(row, [&](uint32_t last, uint32_t next) {
                   return ink_.blobs[next].box.left - ink_.blobs[last].box.right < letter;
               }) == row.end();
    }

    std::vector<PlacedLetter> letters_of(const std::vector<uint32_t> &row, char32_t code) const
    {
        std::vector<PlacedLetter> letters;
        for (const uint32_t blob : row) {
            const Box &box = ink_.blobs[blob].box;
            const std::span<const Run> runs = ink_.runs_of(ink_.blobs[blob]);
            letters.push_back({{code, box, 100, letters.empty()}, box, {runs.begin(), runs.end()}});
        }
        return letters;
    }

private:
    Ink &ink_;
    const int clear_;
};

} // namespace

std::vector<std::vector<PlacedLetter>> take_out_cell_signs(Ink &ink, bool isRuled, std::string_view allowed,
                                                           int resolution)
{
    const int hyphen = resolution / 15, letter = typical_height(ink);
    const auto is_dash = [&](uint32_t blob) { return is_cell_dash(ink.blobs[blob], letter, hyphen); };
    const auto may_be = [&](std::string_view sign) { return allowed.empty() || allowed.find(sign) != allowed.npos; };
    const Column column(ink, resolution);
    std::vector<std::vector<PlacedLetter>> signs;
    std::vector<bool> taken(ink.blobs.size());
    for (uint32_t i = 0; i < ink.blobs.size(); ++i) {
        const Blob &blob = ink.blobs[i];
        const bool isDash = is_dash(i), isDot = may_be(".") && is_dot(blob, letter),
                   isBar = !isRuled && may_be("|") && is_bar(blob, letter);
        if (taken[i] || !(isDash || isDot || isBar))
            continue;
        const std::vector<uint32_t> row = column.row_of(i);
        if (std::ranges::all_of(row, is_dash) && column.are_apart(row, letter))
            for (const uint32_t dash : row)
                signs.push_back(column.letters_of(
                    {dash}, ink.blobs[dash].box.width() > hyphen && may_be("\u2014") ? U'\u2014' : U'-'));
        else if (row.size() == 1 && isBar)
            signs.push_back(column.letters_of(row, U'|'));
        else if (isDot && column.are_dots(row, letter))
            signs.push_back(column.letters_of(row, U'.'));
        else
            continue;
        for (const uint32_t sign : row)
            taken[sign] = true;
    }
    drop_blobs(ink, taken);
    return signs;
}

} // namespace reading
