#include <algorithm>

#include "around_text/around_text.h"

namespace reading {

static constexpr int THIN = 6; // times as high as wide

void drop_sides(const Bitmap &page, const Box &zone, const std::vector<Box> &rules, const Ink &ink,
                std::vector<TextLine> &lines)
{
    const int near = std::max(4, typical_height(ink) / 7); // the rules took their frayed edges along
    const auto meets = [&](int x, int y) {
        return std::any_of(rules.begin(), rules.end(), [&](const Box &rule) {
            return x >= rule.left - near && x < rule.right + near && y >= rule.top - near && y <= rule.bottom + near;
        });
    };
    const auto leaves = [&](int x, int last, int next) {
        return (last == zone.top || last == zone.bottom - 1) && next >= 0 && next < page.height() &&
               page.is_black(x, next);
    };
    for (TextLine &line : lines)
        std::erase_if(line.blobs, [&](uint32_t blob) {
            const Box &box = ink.blobs[blob].box;
            const int middle = (box.left + box.right) / 2;
            return box.height() >= THIN * box.width() &&
                   (meets(middle, box.top) || leaves(middle, box.top, box.top - 1)) &&
                   (meets(middle, box.bottom) || leaves(middle, box.bottom - 1, box.bottom));
        });
    std::erase_if(lines, [](const TextLine &line) { return line.blobs.empty(); });
}

void drop_edges_of_others(const Bitmap &page, const Box &zone, Ink &ink)
{
    constexpr int THIN = 5, LETTER = 3; // parts of a letter's height: what is inside at most, and the whole at least
    const Box area = common(zone, {0, 0, page.width(), page.height()});
    const int height = typical_height(ink), thin = std::max(1, height / THIN);
    std::erase_if(ink.blobs, [&](const Blob &blob) {
        const Box &box = blob.box;
        if (box.width() > thin || (box.left != area.left && box.right != area.right))
            return false;
        const Ink around = find_ink(page, {box.left - height, box.top, box.right + height, box.bottom});
        return std::ranges::any_of(around.blobs, [&](const Blob &whole) {
            return common(whole.box, box) == box && LETTER * whole.box.width() > height;
        });
    });
}

// The pieces are higher than all letters, or thinner. What stands on the line, next to a letter, may be the I of "Invoice",
// beside which all are low.
void drop_pieces_of_sides(const Ink &ink, const std::vector<TableCell> &cells, int resolution,
                          std::vector<TextLine> &lines)
{
    constexpr float HIGHER = 1.12f, CAPITAL = 1.5f, HAIRLINE = 0.07f; // heights of the line's tallest letter
    const int near = resolution / 12, level = std::max(1, resolution / 150);
    const auto is_stroke = [](const Box &box) { return box.height() >= THIN * box.width(); };
    const auto is_at_side = [&](const Box &box) {
        const int x = (box.left + box.right) / 2;
        return std::ranges::any_of(cells, [=](const TableCell &cell) {
            return std::abs(x - cell.box.left) <= near || std::abs(x - cell.box.right) <= near;
        });
    };
    for (TextLine &line : lines) {
        Box tallest;
        for (uint32_t blob : line.blobs)
            if (const Box &box = ink.blobs[blob].box; !is_stroke(box) && box.height() > tallest.height())
                tallest = box;
        const float height = float(tallest.height());
        const auto has_neighbour = [&, all = line.blobs](const Box &box) {
            return std::ranges::any_of(all, [&](uint32_t other) {
                const int gap = ink.blobs[other].box.left - box.right;
                return gap > 0 && 2 * gap < tallest.height();
            });
        };
        std::erase_if(line.blobs, [&](uint32_t blob) {
            const Box &box = ink.blobs[blob].box;
            const bool onLine = std::abs(box.bottom - tallest.bottom) <= level;
            const float highest = onLine && has_neighbour(box) ? CAPITAL : HIGHER;
            return height > 0 && is_stroke(box) && is_at_side(box) &&
                   (float(box.height()) > highest * height || float(box.width()) < HAIRLINE * height);
        });
    }
}

} // namespace reading
