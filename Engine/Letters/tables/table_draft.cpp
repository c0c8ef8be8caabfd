#include "Letters/tables/table_draft.h"

#include <algorithm>

namespace letters {

TableDraft::TableDraft(const TextPage &page, const RECT &area)
    : page(page), area(area), columnGap(page.resolution.cx / 8), rowMargin(page.resolution.cy / 16)
{
    const SIZE size{Width(area), Height(area)};
    table = std::make_unique<CTable>(size, page.resolution, 32);
}

int TableDraft::cell_at(int x, int y)
{
    int32_t cell, side;
    return table->GetPointInfo({x - area.left, y - area.top}, 1, 1, &cell, &side) == ZOV_OK ? cell : -1;
}

RECT TableDraft::place_of(int cell) const
{
    const RECT &r = cells()[size_t(cell)].rect;
    return {r.left + area.left, r.top + area.top, r.right + area.left, r.bottom + area.top};
}

CellText *TableDraft::text_of(int cell)
{
    const int reference = cells()[size_t(cell)].reference;
    return reference < 0 ? nullptr : &texts_[size_t(reference)];
}

CellText &TableDraft::new_text(int cell)
{
    table->SetCellReference(cell, int32_t(texts_.size()));
    return texts_.emplace_back();
}

std::vector<const CellText *> TableDraft::counted_texts() const
{
    std::vector<const CellText *> texts;
    for (const CELL_INFO &cell : cells())
        if (cell.reference >= 0 && texts_[size_t(cell.reference)].removedSplitters == 0)
            texts.push_back(&texts_[size_t(cell.reference)]);
    std::sort(texts.begin(), texts.end());
    texts.erase(std::unique(texts.begin(), texts.end()), texts.end());
    return texts;
}

void TableDraft::select(const RECT &r)
{
    const RECT inTable{r.left - area.left, r.top - area.top, r.right - area.left, r.bottom - area.top};
    table->SelectCells(&inTable);
}

int32_t TableDraft::copy_text(void *draft, int32_t reference)
{
    std::vector<CellText> &texts = static_cast<TableDraft *>(draft)->texts_;
    texts.push_back(CellText(texts[size_t(reference)]));
    return int32_t(texts.size()) - 1;
}

bool TableDraft::split(bool vertical, int position, uint8_t style)
{
    return table->SplitCells(vertical, position, 1, style, copy_text, this) == ZOV_OK;
}

std::vector<Splitter> TableDraft::rows_from_below()
{
    std::vector<Splitter> splitters;
    int32_t y, start, end, first;
    uint8_t style;
    for (table->StartPrevHSplitter(); table->GetPrevHSplitter(y, start, end, first, style) == ZOV_OK;)
        if (y > 0)
            splitters.push_back({y + area.top, style});
    return splitters;
}

void TableDraft::resize(const RECT &to)
{
    table->Resize({to.left - area.left, to.top - area.top}, {Width(to), Height(to)});
    area = to;
}

} // namespace letters
