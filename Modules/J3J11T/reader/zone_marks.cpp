// Texts that the host wanted around zones and pages.
//
// Those before a zone stand in its first line. All others have paragraphs of their own, which come in when all else stands in its
// place: until then blocks are parted, joined, added and taken away.

#include <algorithm>
#include <set>
#include <utility>

#include "document_reader.h"
#include "flow/flow.h"
#include "rects.h"

namespace {

// Those whose first words are still there. Of others a picture shows the text.
std::set<int> zones_with_text(const std::vector<TextBlock> &page)
{
    std::set<int> zones;
    const auto look_at = [&](const std::vector<TextParagraph> &paragraphs) {
        for (const TextParagraph &paragraph : paragraphs)
            for (const TextMark &mark : paragraph.marks)
                zones.insert(mark.zone);
    };
    for (const TextBlock &block : page) {
        look_at(block.paragraphs);
        for (const TableRow &row : block.rows)
            std::ranges::for_each(row.cells, look_at);
    }
    return zones;
}

// Behind the last block of that zone, or of those before it where nothing is left of it: a picture may be part of a larger one.
size_t place_behind(const std::vector<TextBlock> &page, int zone)
{
    for (; zone > 0; --zone) {
        const auto is_part = [=](const TextBlock &block) { return block.zone == zone; };
        const auto last = std::find_if(page.rbegin(), page.rend(), is_part);
        if (last != page.rend())
            return size_t(page.rend() - last);
    }
    return 0;
}

RECT edge_above(const RECT &rect) { return {rect.left, rect.top - 1, rect.right, rect.top}; }
RECT edge_below(const RECT &rect) { return {rect.left, rect.bottom, rect.right, rect.bottom + 1}; }

} // namespace

void DocumentReader::set_marks_apart(int zone)
{
    TextParagraph paragraph;
    if (take_marks(paragraph))
        marksApart_.push_back({zone, zone > 0 && begun_ == zone, std::move(paragraph)});
}

// The last ones first, so that each comes before those that are behind the same block.
void DocumentReader::put_marks_in()
{
    begun_ = 0;
    if (!std::exchange(hasMarks_, false))
        return;
    RECT all{};
    for (const TextBlock &block : *page_)
        all = Hull(all, block.rect);
    const std::set<int> withText = zones_with_text(*page_);
    for (; !marksApart_.empty(); marksApart_.pop_back()) {
        auto &[zone, hadText, paragraph] = marksApart_.back();
        if (hadText && !withText.contains(zone))
            continue;
        const size_t at = zone == END_OF_PAGE ? page_->size() : place_behind(*page_, zone);
        TextBlock marks{.rect = at ? edge_below(all) : edge_above(all)};
        if (at && zone != END_OF_PAGE) {
            const TextBlock &before = (*page_)[at - 1];
            marks.rect = edge_below(before.rect);
            marks.text = before.text;
            marks.column = before.column;
        }
        marks.paragraphs.push_back(std::move(paragraph));
        page_->insert(page_->begin() + std::ptrdiff_t(at), std::move(marks));
    }
    put_marks(*page_);
}
