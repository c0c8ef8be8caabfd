/*
 * Brings ruling lines into one form and turns the letters of a page into blocks ready for the
 * table search. The constructor of Rules orders the ends of each line and sorts by position.
 * analyse_page() builds words and blocks once, then alternates between steps that relate blocks
 * and steps that merge them. All steps work on the same TextPage and build on what the earlier
 * ones left there, so their order matters: after merges the neighbours are sought again.
 */
#include "Letters/tables/text_page.h"

#include <algorithm>

namespace letters {

Rules::Rules(const tagZOVLINE *h, int horizontalCount, const tagZOVLINE *v, int verticalCount)
{
    for (const tagZOVLINE *line = h; line < h + horizontalCount; ++line)
        horizontal.push_back({std::min(line->y1, line->y2), std::max(line->y1, line->y2), std::min(line->x1, line->x2),
                              std::max(line->x1, line->x2)});
    for (const tagZOVLINE *line = v; line < v + verticalCount; ++line)
        vertical.push_back({std::min(line->x1, line->x2), std::max(line->x1, line->x2), std::min(line->y1, line->y2),
                            std::max(line->y1, line->y2)});
    for (std::vector<Rule> *rules : {&horizontal, &vertical})
        std::stable_sort(rules->begin(), rules->end(), [](const Rule &a, const Rule &b) { return a.low < b.low; });
}

bool analyse_page(TextPage &page, const CImage &image)
{
    build_words(page);
    measure_text_width(page);
    link_lines(page);
    drop_strokes(page);
    build_blocks(page);
    // Tested before the obstacles are added, since they would fill order on a page without any
    // text block.
    if (page.order.empty())
        return false;
    if (!page.oneZone)
        add_obstacles(page, image);
    // Obstacles were appended at the end, and find_columns() stops at the first block that starts
    // below its row.
    std::stable_sort(page.order.begin(), page.order.end(),
                     [&](int a, int b) { return page.block(a).rect.top < page.block(b).rect.top; });
    measure_blocks(page);

    // Words and short lines that are one cell.
    find_stacked(page);
    pair_siblings(page);
    merge_linked(page);
    find_side_by_side(page);
    link_by_gap(page);
    merge_linked(page);
    merge_overlapping(page);

    // Paragraphs, then cells below each other, in turn: each column found makes its neighbours clearer.
    find_stacked(page);
    link_same_width(page);
    merge_columns(page);
    measure_alignment(page);
    find_side_by_side(page);
    find_stacked(page);
    link_aligned(page);
    merge_columns(page);
    find_stacked(page);
    link_number_groups(page);
    merge_linked(page, true);
    find_side_by_side(page);
    find_stacked(page);
    link_aligned(page);
    merge_columns(page);
    measure_alignment(page);

    find_side_by_side(page);
    find_stacked(page);
    if (!page.oneZone)
        drop_running_text(page);
    return true;
}

} // namespace letters
