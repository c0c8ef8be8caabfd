// A row of flat strokes close to each other that runs on from one column to the next, over half of the table and more. A line to
// write on ends in its cell, and dashes for empty fields stand far apart.
#include <algorithm>
#include <cstdlib>

#include "around_text/around_text.h"
#include "lines/rows_of_dashes.h"

namespace reading {
namespace {

using Rule = std::vector<Box>; // its strokes from left to right

int middle(const Box &box) { return (box.top + box.bottom) / 2; }

bool crosses(const Rule &rule, const std::vector<TableCell> &cells)
{
    Box table;
    for (const TableCell &cell : cells)
        table.add(cell.box);
    const int left = rule.front().left, right = rule.back().right;
    return 2 * (right - left) > table.width() && std::ranges::any_of(cells, [&](const TableCell &cell) {
               return cell.box.left > left && cell.box.left < right;
           });
}

// One of its strokes, or what is left of some.
bool belongs_to(const Box &piece, const Rule &rule)
{
    constexpr int NEAR = 2; // heights of a stroke: two that touch above each other
    if (piece.left < rule.front().left || piece.right > rule.back().right)
        return false;
    const auto next = std::ranges::lower_bound(rule, piece.left, {}, &Box::left);
    const Box &stroke = next == rule.end() ? rule.back() : *next;
    return piece.height() <= (NEAR + 1) * stroke.height() && // a figure on the line is none
           std::abs(middle(piece) - middle(stroke)) <= NEAR * stroke.height();
}

} // namespace

std::vector<Box> take_out_typed_rules(Ink &ink, const std::vector<TableCell> &cells)
{
    if (cells.empty())
        return {};
    std::vector<Rule> rules;
    for (const std::vector<uint32_t> &row : rows_of_dashes(ink)) {
        rules.emplace_back();
        for (const uint32_t dash : row)
            rules.back().push_back(ink.blobs[dash].box);
    }
    std::erase_if(rules, [&](const Rule &rule) { return !crosses(rule, cells); });
    std::vector<Box> removed;
    std::erase_if(ink.blobs, [&](const Blob &blob) {
        const bool isPiece = std::ranges::any_of(rules, [&](const Rule &rule) { return belongs_to(blob.box, rule); });
        if (isPiece)
            removed.push_back(blob.box);
        return isPiece;
    });
    return removed;
}

} // namespace reading
