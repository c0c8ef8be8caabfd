// Tables without a complete grid, from the letters of a page: DecompFindNonGriddedTables.
//
// text_page.h tells how letters become blocks. Here the page is divided into regions that no running text and no
// picture crosses, and a table is laid over each: columns, head and rows. One that passes all tests becomes a zone, and
// the page is divided anew around it. In a zone that is to be a table the first draft is taken as it is.
#include <algorithm>
#include <vector>

#include "Ground/guard.h"
#include "IMG/registry.h"
#include "Letters/tables/table_draft.h"
#include "Letters/tables/table_regions.h"
#include "Letters/zones/letter_box.h"
#include "decomp.h"
#include "img.h"
#include "imgapi.h"
#include "imgproc.h"
#include "qvkit/stats.h"
#include "zovcore.h"

namespace letters {

namespace {

using Boxes = std::vector<RECT>;

class TableBuilder {
public:
    TableBuilder(const TextPage &page, const Boxes &boxes, const RECT &area)
        : page_(page), boxes_(boxes), draft_(page, area)
    {
    }

    bool build()
    {
        if (!find_columns(draft_))
            return false;
        draft_.split_at_vertical_rules(false);
        draft_.ruledGrid = draft_.ruleCover >= .6 * Height(draft_.area) * (draft_.columns - 1) && draft_.ruleCover > 0;
        if (!lay_out_cells(draft_))
            return false;
        if (page_.oneZone)
            take_whole_zone();
        else if (!fit_sides())
            return false;
        else
            fit_bottom();
        if (!draft_.ruledGrid)
            prune_columns();
        if (!page_.oneZone && has_leaders(draft_))
            return false;
        make_rows();
        cut_back_columns();
        draft_.split_at_vertical_rules(true);
        draft_.split_at_horizontal_rules(draft_.headEnd, draft_.text.bottom, TableDraft::PARTIAL);
        draft_.table->NormalizeCellBorder();
        return !is_framed_text(draft_, boxes_) && (page_.oneZone || !is_too_sparse(draft_));
    }

    const RECT &area() const { return draft_.text; }
    std::unique_ptr<CTable> take_table()
    {
        draft_.table->Sort();
        return std::move(draft_.table);
    }

private:
    // ---- size ----

    // The sides go to the ends of a ruling line along the top; top and bottom to ruling lines on the way.
    bool fit_sides()
    {
        const RECT before = draft_.text;
        const Rule *along = nullptr;
        int count = 0;
        for (const Rule &rule : page_.rules.horizontal) {
            if (rule.overlap(before.left, before.right) <= 0)
                continue;
            if (rule.low > before.top + draft_.rowMargin)
                break;
            if (rule.high < before.top - draft_.rowMargin)
                continue;
            ++count;
            if (!along || rule.overlap(before.left, before.right) > along->overlap(before.left, before.right))
                along = &rule;
        }
        RECT &text = draft_.text;
        const int inch = page_.resolution.cx;
        if (along && count <= 2 && along->overlap(text.left, text.right) >= 2 * inch) {
            const auto near = [&](int inside) { return inside > inch / 4 || (inside < 0 && inside > -inch / 2); };
            if (near(along->start - text.left))
                text.left = std::max(along->start, draft_.area.left);
            if (near(text.right - along->end))
                text.right = std::min(along->end, draft_.area.right);
        }
        if ((text.left != before.left || text.right != before.right) && !fit_height(before))
            return false;
        make_room_for_narrow_columns();
        draft_.resize({text.left, draft_.area.top, text.right, draft_.area.bottom});
        return true;
    }

    // No cell is narrower than the gap between columns: the outer ones would be lost with a column of single digits.
    void make_room_for_narrow_columns()
    {
        RECT &text = draft_.text;
        for (int cell = 0; cell < int(draft_.cells().size()); ++cell) {
            const RECT place = draft_.place_of(cell);
            if (!draft_.text_of(cell) || !OverlapDown(place, text))
                continue;
            if (place.left < text.right)
                text.right = std::max(text.right, std::min(place.left + draft_.columnGap, draft_.area.right));
            if (place.right > text.left)
                text.left = std::min(text.left, std::max(place.right - draft_.columnGap, draft_.area.left));
        }
    }

    bool fit_height(const RECT &before)
    {
        RECT &text = draft_.text;
        int top = INT32_MAX, bottom = INT32_MIN;
        for (const Row &row : draft_.rows) {
            const RECT &rect = page_.block(row.block).rect;
            if (rect.top < before.top || rect.bottom > before.bottom || rect.right <= text.left ||
                rect.left >= text.right)
                continue;
            if (rect.left < text.left || rect.right > text.right) {
                text = before;
                return true;
            }
            top = std::min(top, rect.top);
            bottom = std::max(bottom, rect.bottom);
        }
        if (top > bottom)
            return false;
        if (top > before.top)
            top = edge_between(before.top, top);
        if (bottom < before.bottom)
            bottom = edge_between(bottom, before.bottom);
        if (top < bottom) {
            text.top = std::min(top, before.bottom);
            text.bottom = bottom;
        }
        return true;
    }

    int edge_between(int from, int to)
    {
        const Splitter place = draft_.place_between(from, to, TableDraft::UPPER);
        if (!(place.style & ON_RULE))
            return from;
        draft_.select_none();
        draft_.split_across(place.at, ON_RULE);
        return place.at;
    }

    void fit_bottom()
    {
        RECT &text = draft_.text;
        const int bottom = text.bottom;
        for (const Splitter &line : draft_.rows_from_below())
            if (line.style & CLOSING && line.at >= bottom)
                text.bottom = line.at;
        draft_.resize(text);
    }

    // From the top of the first row to the bottom of the last.
    std::pair<int, int> text_height() const
    {
        int top = draft_.area.bottom, bottom = draft_.area.top;
        for (const Row &row : draft_.rows) {
            top = std::min(top, page_.block(row.block).rect.top);
            bottom = std::max(bottom, page_.block(row.block).rect.bottom);
        }
        return {top, bottom};
    }

    // The zone is the table, without rows of its own for the room above and below the text.
    void take_whole_zone()
    {
        const int near = draft_.rowMargin / 2;
        const auto [top, bottom] = text_height();
        for (const Splitter &line : draft_.rows_from_below()) {
            stop_point();
            if (line.at > top + near && line.at < bottom - near)
                continue;
            int32_t done;
            drop_columns_beyond(line.at - draft_.area.top, line.at <= top + near);
            draft_.table->DeleteHSplitter(line.at - draft_.area.top, &done);
        }
        draft_.text = draft_.area;
        draft_.headEnd = std::max(draft_.headEnd, draft_.area.top);
    }

    // A title over several columns is one cell, and so is the room beyond it.
    void drop_columns_beyond(int y, bool above)
    {
        const std::vector<CELL_INFO> cells = draft_.cells();
        const auto begins_at = [&](int x) {
            return std::any_of(cells.begin(), cells.end(), [&](const CELL_INFO &cell) {
                return cell.rect.left == x && (above ? cell.rect.top : cell.rect.bottom) == y;
            });
        };
        for (const CELL_INFO &cell : cells)
            if (const RECT &r = cell.rect; (above ? r.bottom : r.top) == y && !begins_at(r.right))
                draft_.table->DeleteVSplitter(r.right, r.top, r.bottom);
    }

    // ---- columns ----

    // A splitter between columns, as far as it runs without a break.
    struct Segment {
        int x, top, bottom;
        bool alone; // at its x
        int length() const { return bottom - top; }
    };

    std::vector<Segment> column_segments() const
    {
        std::vector<CELL_INFO> cells = draft_.cells();
        std::stable_sort(cells.begin(), cells.end(), [](const CELL_INFO &a, const CELL_INFO &b) {
            return a.rect.left != b.rect.left ? a.rect.left < b.rect.left : a.rect.top < b.rect.top;
        });
        const auto [top, bottom] = text_height();
        std::vector<Segment> segments;
        for (const CELL_INFO &cell : cells) {
            RECT r = cell.rect;
            if (page_.oneZone) { // the room above and below the text says nothing
                r.top = std::max(r.top, top - draft_.area.top);
                r.bottom = std::min(r.bottom, bottom - draft_.area.top);
            }
            if (r.left <= 0 || r.top >= r.bottom)
                continue;
            const bool sameColumn = !segments.empty() && segments.back().x == r.left;
            if (sameColumn && segments.back().bottom == r.top) {
                segments.back().bottom = r.bottom;
                continue;
            }
            if (sameColumn)
                segments.back().alone = false;
            segments.push_back({r.left, r.top, r.bottom, !sameColumn});
        }
        return segments;
    }

    // Without a grid a splitter counts as far as text shows it: short pieces go.
    void prune_columns()
    {
        drop_empty_margin();
        const std::vector<Segment> segments = column_segments();
        CMean units, lengths;
        for (const CellText *text : draft_.counted_texts())
            units.Add(text->unit);
        for (size_t i = 1; i < segments.size(); ++i)
            if (segments[i].alone)
                lengths.Add(segments[i].length());
        const int unit = units.Get(10, 1), typical = lengths.Get(50, 1, 0, 0);
        const auto drop = [&](const Segment &s) { draft_.table->DeleteVSplitter(s.x, s.top, s.bottom); };
        for (size_t i = 0; i < segments.size(); ++i) {
            stop_point();
            const Segment &now = segments[i];
            if (now.alone && now.length() < .5 * typical)
                drop(now);
            if (i == 0 || segments[i - 1].x != now.x || now.top - segments[i - 1].bottom <= 5 * unit)
                continue;
            for (const Segment *s : {&segments[i - 1], &segments[i]})
                if (s->length() < .75 * typical)
                    drop(*s);
        }
        draft_.table->Sort();
    }

    void drop_empty_margin()
    {
        for (size_t i = 0; i < draft_.cells().size(); ++i) {
            const CELL_INFO cell = draft_.cells()[i];
            if (cell.rect.left == 0 && cell.reference < 0 && !(cell.rightStyle & 7))
                draft_.table->DeleteVSplitter(cell.rect.right, cell.rect.top, cell.rect.bottom);
        }
    }

    // A column ends where its ruling line does.
    void cut_back_columns()
    {
        std::vector<int32_t> xs(draft_.cells().size() + 1);
        int32_t columns = 1;
        draft_.table->GetNumColumns(columns);
        draft_.table->GetVSplitters(xs.data());
        const int height = Height(draft_.area);
        for (const Rule &rule : page_.rules.vertical) {
            const int x = rule.middle() - draft_.area.left, top = rule.start - draft_.area.top,
                      bottom = rule.end - draft_.area.top;
            if (std::find(xs.begin(), xs.begin() + columns - 1, x) == xs.begin() + columns - 1)
                continue;
            if (top > draft_.rowMargin)
                draft_.table->DeleteVSplitter(x, 0, std::min(top, height));
            if (bottom < height - draft_.rowMargin)
                draft_.table->DeleteVSplitter(x, std::max(bottom, 0), height);
        }
        draft_.table->Sort();
    }

    // ---- rows ----

    // Of text. Where lines part the rows, wrapped text has more of them than there are rows, but hardly in every column.
    int lines_in_all_columns(int y)
    {
        int fewest = INT32_MAX;
        for (int cell = 0; cell < int(draft_.cells().size()); ++cell)
            if (const RECT place = draft_.place_of(cell); place.top <= y && y < place.bottom)
                if (const CellText *text = draft_.text_of(cell))
                    fewest = std::min(fewest, text->lines);
        return fewest == INT32_MAX ? 0 : fewest;
    }

    void make_rows()
    {
        const RECT &text = draft_.text;
        if (draft_.split_at_horizontal_rules(text.top, draft_.headEnd, TableDraft::ANY) > 0)
            for (const Splitter &line : draft_.rows_from_below())
                if (line.at < draft_.headEnd - draft_.rowMargin / 2 && !(line.style & ON_RULE)) {
                    int32_t done;
                    draft_.table->DeleteHSplitter(line.at - draft_.area.top, &done);
                }
        const int linesInAll = lines_in_all_columns((draft_.headEnd + text.bottom) / 2);
        const int rules = draft_.split_at_horizontal_rules(draft_.headEnd, text.bottom, TableDraft::SPANNING);
        int lines = 0;
        for (const CellText *cell : draft_.counted_texts())
            if (cell->letters >= 2 * cell->alphabetic)
                lines = std::max(lines, cell->lines);
        if (rules < 3 || rules <= linesInAll || rules - 1 < lines / 2 + 1)
            split_rows(draft_);
    }

    const TextPage &page_;
    const Boxes &boxes_;
    TableDraft draft_;
};

Boxes find_boxes(CImage &image, const tagZOVLINE *horizontal, int horizontalCount, const tagZOVLINE *vertical,
                 int verticalCount)
{
    tagZOVBOX *found = nullptr;
    int32_t count = 0;
    Boxes boxes;
    if (horizontalCount == 0 || verticalCount == 0)
        return boxes;
    if (ImgSearchRect(&image, horizontal, horizontalCount, vertical, verticalCount, &found, &count, image.XRes() / 2,
                      image.YRes() / 2) == ZOV_OK)
        for (int i = 0; i < count; ++i)
            boxes.push_back(found[i].rect);
    ZovMemFree(found);
    return boxes;
}

// Rules that frame the table, or lead into it from the side, belong to it.
RECT clamp_to_text(const TextPage &page, const RECT &region)
{
    const SIZE inch = page.resolution;
    const int margin = inch.cy / 16;
    RECT area = region;
    area.left = std::max(region.left, std::min(page.textLeft, region.right));
    area.right = std::min(region.right, std::max(page.textRight, area.left));
    for (const Rule &rule : page.rules.horizontal)
        if (rule.start >= region.left && rule.end <= region.right && rule.high >= region.top &&
            rule.low <= region.bottom && rule.length() >= 2 * inch.cx && rule.low >= margin &&
            rule.high <= page.size.cy - margin) {
            area.left = std::min(area.left, rule.start);
            area.right = std::max(area.right, rule.end);
        }
    return area;
}

// What reaches over the edge of the zone, or ends just beyond it, belongs to its table all the same.
std::vector<LETTER> cut_at_edge(const LETTER *text, int count, const RECT &zone, int margin)
{
    std::vector<LETTER> letters(text, text + count);
    for (LETTER &letter : letters) {
        const RECT r = box(letter);
        if (Empty(zone) || Contains(zone, r) || !Overlap(Widened(zone, margin), r))
            continue;
        const int left = std::clamp(r.left, zone.left, zone.right - 1),
                  top = std::clamp(r.top, zone.top, zone.bottom - 1);
        letter.left = uint16_t(left);
        letter.top = uint16_t(top);
        letter.width = uint16_t(std::clamp(r.right, left + 1, zone.right) - left);
        letter.height = uint16_t(std::clamp(r.bottom, top + 1, zone.bottom) - top);
    }
    return letters;
}

void build_in_zone(const TextPage &page, CImage &image, int zone, const Boxes &boxes)
{
    const RECT area = image.Zone(zone).rect;
    if (Empty(area))
        return;
    TableBuilder builder(page, boxes, area);
    builder.build();
    image.Zone(zone).SetTable(builder.take_table());
}

void build_on_page(const TextPage &page, CImage &image, const Boxes &boxes)
{
    constexpr int MOST_OBSTACLES = 128;
    if (std::count_if(page.order.begin(), page.order.end(), [&](int i) { return !page.block(i).candidate; }) >
        MOST_OBSTACLES)
        return;
    for (TableRegions regions(page); !regions.empty();) {
        stop_point();
        const RECT region = regions.take_best(), area = Intersect(clamp_to_text(page, region), image.Bounds());
        if (Empty(area))
            continue;
        TableBuilder builder(page, boxes, area);
        if (!builder.build())
            continue;
        tagZONE zone{};
        zone.rect = builder.area();
        zone.type = ZONE_TABLE;
        if (!image.InsertZone(image.ZoneCount(), &zone))
            throw GetImgErrorCode();
        image.Zone(image.ZoneCount() - 1).SetTable(builder.take_table());
        regions.leave_around(region, zone.rect);
    }
}

} // namespace

} // namespace letters

ZOVERR DecompFindNonGriddedTables(HIMG handle, int32_t zone, const LETTER *text, int32_t count,
                                  const tagZOVLINE *horizontal, int32_t horizontalCount, const tagZOVLINE *vertical,
                                  int32_t verticalCount)
{
    using namespace letters;
    return guarded([=]() -> ZOVERR {
        const ImageTurn turn(handle, PageUse::CHANGES);
        CImage *image = turn.image();
        if (!image)
            return turn.refusal();
        if (zone >= image->ZoneCount() || count < 0 || (count > 0 && !text) || (horizontalCount > 0 && !horizontal) ||
            (verticalCount > 0 && !vertical))
            return ZOV_PARAMETER;
        if (count == 0)
            return ZOV_OK;
        const std::vector<LETTER> inZone =
            zone < 0 ? std::vector<LETTER>()
                     : cut_at_edge(text, count, Intersect(image->Zone(zone).rect, image->Bounds()), image->YRes() / 16);
        TextPage page{image->Size(),
                      image->Resolution(),
                      zone < 0 ? text : inZone.data(),
                      count,
                      Rules(horizontal, horizontalCount, vertical, verticalCount),
                      zone >= 0,
                      {},
                      {},
                      {}};
        if (!analyse_page(page, *image))
            return ZOV_OK;
        const Boxes boxes = find_boxes(*image, horizontal, horizontalCount, vertical, verticalCount);
        if (page.oneZone)
            build_in_zone(page, *image, zone, boxes);
        else
            build_on_page(page, *image, boxes);
        return ZOV_OK;
    });
}

ZOVERR DecompCreateWordRects(const LETTER *text, int32_t count, SIZE resolution, RECT **words, int32_t *wordCount)
{
    using namespace letters;
    if (!words || !wordCount)
        return ZOV_NULL_POINTER;
    *words = nullptr;
    *wordCount = 0;
    return guarded([=]() -> ZOVERR {
        if (count < 0 || (count > 0 && !text))
            return ZOV_PARAMETER;
        if (count == 0)
            return ZOV_OK;
        TextPage page{{}, resolution, text, count, Rules(nullptr, 0, nullptr, 0), false, {}, {}, {}};
        build_words(page);
        RECT *rects = static_cast<RECT *>(ZovMemAlloc(ZOV_MEM_PLAIN, page.words.size() * sizeof(RECT)));
        if (!rects)
            return ZOV_NO_MEMORY;
        for (size_t i = 0; i < page.words.size(); ++i)
            rects[i] = page.words[i].rect;
        *words = rects;
        *wordCount = int32_t(page.words.size());
        return ZOV_OK;
    });
}
