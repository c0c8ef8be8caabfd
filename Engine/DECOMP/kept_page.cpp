// CDecompZones: copies of the blocks, lines, words and rules of one decomposition, in pixels of the page.
#include "DECOMP/flow.h"
#include "Ground/guard.h"
#include "ImgProc/turning/level_copy.h"
#include "decompzones.h"
#include "img.h"
#include "zovcore.h"

using namespace decomp;

namespace {

struct KeptBlock {
    bool gridded = false;
    std::vector<TableCellWords> cells;
    std::vector<ZoneSegment> words; // cell by cell
};

struct KeptLine {
    RECT rect{};
    int firstSegment = 0, endSegment = 0;
};

// A copy for the caller, made by the program allocator. Null without memory.
template <class Record>
Record *copy_out(const std::vector<Record> &records)
{
    Record *copy =
        records.empty() ? nullptr : static_cast<Record *>(ZovMemAlloc(ZOV_MEM_PLAIN, records.size() * sizeof(Record)));
    if (copy)
        std::copy(records.begin(), records.end(), copy);
    return copy;
}

template <class Answer, class... Arrays>
void release(Answer *answer, Arrays... arrays)
{
    (ZovMemFree(arrays), ...);
    *answer = {};
}

int drawn_borders(const CELL_INFO &cell)
{
    return (cell.leftStyle ? CELL_LINE_LEFT : 0) | (cell.topStyle ? CELL_LINE_TOP : 0) |
           (cell.rightStyle ? CELL_LINE_RIGHT : 0) | (cell.bottomStyle ? CELL_LINE_BOTTOM : 0);
}

int sides_crossed(const RECT &word, const RECT &inside)
{
    return (word.left < inside.left ? CELL_WORD_LEFT : 0) | (word.top < inside.top ? CELL_WORD_ABOVE : 0) |
           (word.right > inside.right ? CELL_WORD_RIGHT : 0) | (word.bottom > inside.bottom ? CELL_WORD_BELOW : 0);
}

} // namespace

struct CDecompZones::Page {
    explicit Page(const Context &c)
        : columns(c.pipelineMode == COLUMNS), xres(c.target->XRes()), yres(c.target->YRes()), scale_(c.scale)
    {
        for (const Segment &s : c.segments)
            segments.push_back(scaled(s.rect));
        const auto within = [&](int segment) { return std::clamp(segment, 0, int(segments.size())); };
        for (const TextLine &l : c.lines)
            lines.push_back({scaled(l.rect), within(l.firstSegment), within(l.firstSegment + l.segmentCount)});
        for (int i = 0; i < c.target->ZoneCount(); ++i)
            add(c.target->Zone(i), c.blocks[i]);
        for (const RuleLine &r : c.horizontalRules)
            horizontal.push_back(line(r));
        for (const RuleLine &r : c.verticalRules)
            vertical.push_back(line(r));
        if (c.level)
            bring_back(*c.level);
    }

    std::vector<RECT> segments;
    std::vector<KeptLine> lines;
    std::vector<KeptBlock> blocks;
    std::vector<tagZOVLINE> horizontal, vertical;
    bool columns;
    int xres, yres;

private:
    int scaled(int v) const { return int(v / scale_); }
    RECT scaled(const RECT &r) const { return {scaled(r.left), scaled(r.top), scaled(r.right), scaled(r.bottom)}; }
    tagZOVLINE line(const RuleLine &r) const
    {
        return {scaled(r.x1), scaled(r.y1), scaled(r.x2), scaled(r.y2), 0, uint16_t(scaled(r.thickness)), 0};
    }

    void add(const CZone &zone, const Block &block)
    {
        KeptBlock &kept = blocks.emplace_back();
        kept.gridded = zone.type == TABLE && block.gridded;
        if (zone.Table() && block.lineCount > 0 && block.firstLine >= 0 &&
            block.firstLine + block.lineCount <= int(lines.size()))
            fill_cells(kept, zone, lines[size_t(block.firstLine)].firstSegment,
                       lines[size_t(block.firstLine + block.lineCount - 1)].endSegment);
    }

    void fill_cells(KeptBlock &table, const CZone &zone, int firstSegment, int endSegment) const
    {
        const int across = xres / 100, down = yres / 100;
        for (const CELL_INFO &info : zone.Table()->Cells()) {
            const RECT cell = {zone.rect.left + info.rect.left, zone.rect.top + info.rect.top,
                               zone.rect.left + info.rect.right, zone.rect.top + info.rect.bottom};
            const RECT inner = Widened(cell, -across, -down), outer = Widened(cell, across, down);
            TableCellWords words = {0, int32_t(table.words.size()), cell, drawn_borders(info)};
            for (int i = firstSegment; i < endSegment; ++i)
                if (const RECT &word = segments[size_t(i)]; Overlap(word, inner)) {
                    words.flags |= sides_crossed(word, outer);
                    table.words.push_back({Intersect(word, cell), 0});
                    ++words.segmentCount;
                }
            table.cells.push_back(words);
        }
    }

    // From the straightened copy of a page that hangs askew.
    void bring_back(const LevelCopy &level)
    {
        const auto all = [&](auto &places) {
            for (auto &place : places)
                place.rect = level.on_page(place.rect);
        };
        for (RECT &segment : segments)
            segment = level.on_page(segment);
        all(lines);
        for (KeptBlock &block : blocks) {
            all(block.cells);
            all(block.words);
        }
        for (std::vector<tagZOVLINE> *rules : {&horizontal, &vertical})
            for (tagZOVLINE &rule : *rules) {
                const POINT start = level.to_page({rule.x1, rule.y1}), end = level.to_page({rule.x2, rule.y2});
                rule.x1 = start.x, rule.y1 = start.y, rule.x2 = end.x, rule.y2 = end.y;
            }
    }

    double scale_; // pixels of the decomposed image in one of the page's
};

CDecompZones::CDecompZones() = default;
CDecompZones::~CDecompZones() = default;

int32_t CDecompZones::DecompLocateKeepBuffers(HIMG image, int32_t singleColumn, const DC_RECT *area)
{
    page_.reset();
    return guarded([&] {
        return LocateZones(image, singleColumn != 0, area,
                           [this](const Context &c) { page_ = std::make_unique<Page>(c); });
    });
}

int32_t CDecompZones::FreeDecompBuffers()
{
    page_.reset();
    return 0;
}

int32_t CDecompZones::GetMultiColumnInfo() const { return page_ && page_->columns; }

int32_t CDecompZones::IsGriddedTable(int32_t block) const
{
    return page_ && block >= 0 && block < int32_t(page_->blocks.size()) && page_->blocks[size_t(block)].gridded;
}

void CDecompZones::GetZoneRuleLines(DC_RECT rect, ZRLInfo *answer) const
{
    *answer = {};
    guarded([&] {
        const auto inside = [&](const std::vector<tagZOVLINE> &all) {
            std::vector<tagZOVLINE> found;
            for (const tagZOVLINE &l : all)
                if (Overlap(rect, {std::min(l.x1, l.x2), std::min(l.y1, l.y2), std::max(l.x1, l.x2) + 1,
                                   std::max(l.y1, l.y2) + 1}))
                    found.push_back(l);
            return found;
        };
        const auto give = [](const std::vector<tagZOVLINE> &found, tagZOVLINE *&lines, int32_t &count) {
            lines = copy_out(found);
            count = lines ? int32_t(found.size()) : 0;
        };
        if (page_) {
            give(inside(page_->horizontal), answer->horizontal, answer->horizontalCount);
            give(inside(page_->vertical), answer->vertical, answer->verticalCount);
        }
        return ZOV_OK;
    });
}

void CDecompZones::FreeZoneRuleLines(ZRLInfo *answer) const { release(answer, answer->horizontal, answer->vertical); }

// Words count that reach into the rectangle by more than a small margin; they are cut at its edges.
void CDecompZones::GetZoneTextLines(DC_RECT rect, ZTLInfo *answer) const
{
    *answer = {};
    guarded([&] {
        if (!page_)
            return ZOV_OK;
        const RECT inner = Widened(rect, -page_->xres / 50, -page_->yres / 100);
        std::vector<ZoneTextLine> lines;
        std::vector<ZoneSegment> segments;
        for (const KeptLine &line : page_->lines) {
            if (!Overlap(line.rect, inner))
                continue;
            const size_t first = segments.size();
            for (int i = line.firstSegment; i < line.endSegment; ++i)
                if (const RECT &word = page_->segments[size_t(i)]; Overlap(word, inner))
                    segments.push_back({Intersect(word, rect), 0});
            if (segments.size() > first)
                lines.push_back({int32_t(segments.size() - first), int32_t(first), Intersect(line.rect, rect), 0, 0});
        }
        *answer = {copy_out(lines), copy_out(segments), int32_t(lines.size())};
        if (!answer->lines || !answer->segments)
            FreeZoneTextLines(answer);
        return ZOV_OK;
    });
}

void CDecompZones::FreeZoneTextLines(ZTLInfo *answer) const { release(answer, answer->lines, answer->segments); }

void CDecompZones::GetTableWordSegs(int32_t block, TableWordSeg_t *answer) const
{
    *answer = {};
    guarded([&] {
        if (!page_ || block < 0 || block >= int32_t(page_->blocks.size()))
            return ZOV_OK;
        const KeptBlock &table = page_->blocks[size_t(block)];
        *answer = {int32_t(table.cells.size()), copy_out(table.words), copy_out(table.cells)};
        if (!answer->segments || !answer->cells)
            FreeTableWordSegs(answer);
        return ZOV_OK;
    });
}

void CDecompZones::FreeTableWordSegs(TableWordSeg_t *answer) const { release(answer, answer->segments, answer->cells); }
