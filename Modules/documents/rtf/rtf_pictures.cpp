// Pictures that an RTF document has in its text, each in a paragraph of its own or in the cell of a table.

#include <algorithm>

#include "rtf_shapes.h"
#include "rtf_writer.h"
#include "tables/fitted_table.h"

void RtfWriter::write_picture(const TextBlock &block, int room, int left, int top, int height)
{
    if (!block.picture)
        return;
    put_out();
    const Picture picture = block.picture();
    if (picture.file.empty())
        return;
    begin_paragraph(document_.inPlaces ? int(LEFT) : block.alignment);
    if (document_.inPlaces)
        command("\\li", left);
    else
        command("\\sb", size_ * TWIPS_PER_POINT / 2);
    const SIZE size = fit(picture, room, top);
    rtf_ += rtf_picture(picture, {size.cx * scale_ / 100, size.cy * scale_ / 100}) + "\\par\n";
    if (height - size.cy > TWIPS_PER_POINT) // what is below stays there when the picture had to shrink
        write_gap(height - size.cy);
}

void RtfWriter::write_picture_in_cell(const TextParagraph &paragraph, int width, bool middle)
{
    put_out();
    const Picture picture = paragraph.picture();
    begin_paragraph(LEFT);
    if (picture.file.empty())
        return;
    const int room = width - 2 * FittedTable::CELL_GAP, spare = std::max(room - picture.widthTwips, 0);
    if (document_.inPlaces)
        command("\\li", std::clamp(paragraph.leftIndent - FittedTable::CELL_GAP, 0, spare));
    if (document_.inPlaces && !middle)
        command("\\sb", paragraph.spaceBefore);
    rtf_ += rtf_picture(picture, fit(picture, room, 0));
}

// No wider than `across`, and no higher than the paper inside its margins, below `top`.
SIZE RtfWriter::fit(const Picture &picture, int across, int top) const
{
    constexpr int LINES_AROUND = 200; // its paragraph and what stands behind it
    const double width = std::max(picture.widthTwips, 1), height = std::max(picture.heightTwips, 1);
    const int room = sheet_.paper.cy - std::max(top, int(sheet_.margins.top)) - sheet_.margins.bottom - LINES_AROUND;
    const double scale = std::min({1.0, std::max(across, 1) / width, std::max(room, LINES_AROUND) / height});
    return {std::max(int(width * scale), 1), std::max(int(height * scale), 1)};
}
