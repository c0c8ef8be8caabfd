// RTF pages whose text flows: as large as on paper, or a little smaller when its last lines would go to another sheet.

#include <algorithm>
#include <climits>
#include <cstdlib>
#include <utility>

#include "measures/flow_height.h"
#include "measures/letter_widths.h"
#include "measures/line_breaks.h"
#include "rects.h"
#include "rtf_writer.h"
#include "tables/fitted_table.h"

void RtfWriter::write_flowing(const TextPage &page)
{
    if (document_.pageBreaks)
        scale_ = flow_size({&page, 1});
    else if (&page == &document_.pages.front())
        scale_ = flow_size(document_.pages);
    for (const TextBlock &block : page.blocks) {
        bool first = !block.continues;
        const bool aboveTable = is_above_table(page, block);
        for (const TextParagraph &paragraph : block.paragraphs) {
            write_paragraph(paragraph, first || paragraph.apart, aboveTable && &paragraph == &block.paragraphs.back());
            first = false;
        }
        write_table(block);
        write_picture(block, text_width());
    }
}

void RtfWriter::write_paragraph(const TextParagraph &paragraph, bool apart, bool aboveTable)
{
    const bool kept = paragraph.text().find('\n') != std::string::npos; // lines of their own would be stretched
    const bool left = paragraph.has_leader() || (kept && paragraph.alignment == JUSTIFIED);
    begin_paragraph(left ? LEFT : paragraph.alignment);
    const auto [level, headingSize, bold] = headings_[paragraph];
    const int space = space_before(paragraph, apart) * scale_ / 100;
    if (level) {
        command("\\s", level);
        command("\\keepn\\outlinelevel", level - 1);
    }
    if (space)
        command("\\sb", space);
    if (aboveTable)
        command("\\sa", paragraph.size() * TWIPS_PER_POINT / 2);
    write_indents(paragraph);
    if (paragraph.has_leader())
        command("\\tqr\\tldot\\tx", text_width());
    write_line_spacing(paragraph);
    write_runs(paragraph, level ? headingSize : paragraph.size());
    rtf_ += "\\par\n";
}

void RtfWriter::write_indents(const TextParagraph &paragraph)
{
    constexpr int LEAST = 100, USUAL = 720; // twips
    const int left = std::clamp(paragraph.leftIndent, 0, text_width() / 2),
              room = text_width() - left - width_of(paragraph),
              wanted = left + paragraph.firstIndent < LEAST ? -left : paragraph.firstIndent,
              first = std::min(wanted, std::max(room, USUAL)); // a line ends on the paper
    if (left >= LEAST)
        command("\\li", left);
    if (std::abs(first) >= LEAST)
        command("\\fi", first);
    for (const TextRun &run : paragraph.runs) {
        if (run.place)
            command(run.place == AT_RIGHT_MARGIN ? "\\tqr\\tx" : "\\tx",
                    run.place == AT_RIGHT_MARGIN ? text_width() : run.place);
    }
}

int RtfWriter::width_of(const TextParagraph &paragraph) const
{
    int64_t width = 0;
    for (const TextRun &run : paragraph.runs)
        width += ::text_width(run.text, run.style);
    return int(std::min<int64_t>(width * letter_size(paragraph.size()) * TWIPS_PER_POINT / 1000, INT_MAX));
}

void RtfWriter::write_line_spacing(const TextParagraph &paragraph)
{
    if (paragraph.lineSpacing >= 2)
        rtf_ += paragraph.lineSpacing == 2 ? "\\sl360\\slmult1" : "\\sl480\\slmult1";
}

int RtfWriter::space_before(const TextParagraph &paragraph, bool apart)
{
    return paragraph.spaceBefore >= 0 ? paragraph.spaceBefore : apart ? paragraph.size() * TWIPS_PER_POINT / 2 : 0;
}

bool RtfWriter::is_above_table(const TextPage &page, const TextBlock &block)
{
    const TextBlock *const end = page.blocks.data() + page.blocks.size();
    const TextBlock *const next = std::find_if(
        &block + 1, end, [](const TextBlock &other) { return !other.paragraphs.empty() || !other.rows.empty(); });
    return next != end && !next->rows.empty();
}

int RtfWriter::flowing_size(const TextParagraph &paragraph) const
{
    const auto [level, headingSize, bold] = headings_[paragraph];
    return letter_size(level ? headingSize : paragraph.size());
}

// Of letters with which the pages take no more sheets than on paper, per cent.
int RtfWriter::flow_size(std::span<const TextPage> pages) const
{
    constexpr int SMALLEST = 5; // points
    constexpr int SPARE = 3;    // per cent of a sheet: no two programs break lines alike
    if (document_.sizeIsGiven)
        return 100;
    FlowHeight flow;
    for (const TextPage &page : pages) {
        for (const TextBlock &block : page.blocks)
            reckon(block, page.resolution, flow);
    }
    const int64_t room = int64_t(sheet_.paper.cy - sheet_.margins.top - sheet_.margins.bottom) * int64_t(pages.size()) *
                         (100 - SPARE) / 100;
    for (int halfPoints = 2 * size_; halfPoints >= 2 * SMALLEST; --halfPoints) {
        const int size = (50 * halfPoints + size_ - 1) / size_;
        if (flow.height(size) <= room)
            return size;
    }
    return 100; // else nobody could read it
}

void RtfWriter::reckon(const TextBlock &block, int resolution, FlowHeight &flow) const
{
    bool first = !block.continues;
    for (const TextParagraph &paragraph : block.paragraphs) {
        const int size = flowing_size(paragraph);
        flow.add({LineBreaks(paragraph, size), text_width() - std::clamp(paragraph.leftIndent, 0, text_width() / 2),
                  paragraph.firstIndent, line_height(size) * std::max(paragraph.lineSpacing + 1, 2) / 2,
                  space_before(paragraph, first || paragraph.apart)});
        first = false;
    }
    reckon_table(block, flow);
    if (!block.picture || resolution <= 0)
        return;
    const RECT rect = in_twips(block.rect, resolution);
    const Picture picture{.widthTwips = Width(rect), .heightTwips = Height(rect)};
    flow.add_picture(fit(picture, text_width(), 0).cy + size_ * TWIPS_PER_POINT);
}

void RtfWriter::reckon_table(const TextBlock &block, FlowHeight &flow) const
{
    if (block.rows.empty())
        return;
    const FittedTable table(block, text_width());
    for (const TableRow &row : block.rows) {
        const std::vector<int> edges = table.edges(row);
        std::vector<FlowHeight::Cell> cells(row.cells.size());
        for (size_t i = 0; i < cells.size(); ++i) {
            const int width = edges[i] - (i ? edges[i - 1] : 0) - 2 * FittedTable::CELL_GAP;
            for (const TextParagraph &paragraph : row.cells[i])
                cells[i].push_back({LineBreaks(paragraph, table.size()), width, 0, line_height(table.size())});
        }
        flow.add_row(std::move(cells));
    }
}
