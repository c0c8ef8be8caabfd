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

void DocumentReader::set_marks_apart(bool endPage)
{
    const int zone = int(page_->size());
    TextParagraph paragraph;
    if (take_marks(paragraph))
        marksApart_.push_back({zone, zone > 0 && begun_ == zone, endPage, std::move(paragraph)});
}

// Marks go with the text of their zone when a picture shows it. Of the last zone those of the page stay.
void DocumentReader::drop_marks_without_text()
{
    const std::set<int> withText = zones_with_text(*page_);
    const auto behind = std::ranges::find_if(marksApart_, [](const MarksApart &m) { return m.hasText && !m.endPage; });
    const std::string ofZone = behind == marksApart_.end() ? "" : behind->paragraph.marks.front().text;
    std::erase_if(marksApart_, [&](MarksApart &marks) {
        if (!marks.hasText || withText.contains(marks.zone))
            return false;
        std::string &text = marks.paragraph.marks.front().text;
        if (marks.endPage && text.starts_with(ofZone))
            text.erase(0, ofZone.size());
        return !marks.endPage || text.empty();
    });
}

void DocumentReader::put_marks_in()
{
    begun_ = 0;
    if (!std::exchange(hasMarks_, false))
        return;
    drop_marks_without_text();
    RECT all{};
    for (const TextBlock &block : *page_)
        all = Hull(all, block.rect);
    for (; !marksApart_.empty(); marksApart_.pop_back()) { // each before those that are behind the same block
        auto &[zone, hasText, endPage, paragraph] = marksApart_.back();
        const size_t at = endPage ? page_->size() : place_behind(*page_, zone);
        TextBlock marks{.rect = at ? edge_below(all) : edge_above(all)};
        if (at && !endPage) {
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
