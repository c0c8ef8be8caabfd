// RTF pages whose text stands where it stood on paper.

#include <algorithm>
#include <utility>

#include "places/page_places.h"
#include "rects.h"
#include "rtf_shapes.h"
#include "rtf_writer.h"

void RtfWriter::write_in_places(const TextPage &page)
{
    const auto &[paper, margins] = sheet_;
    resolution_ = page.resolution;
    const PagePlaces placed =
        place_parts(page, {margins.left, margins.top, paper.cx - margins.right, paper.cy - margins.bottom});
    const PlacedColumn &text = placed.text;
    write_shapes(page, placed);
    write_parts(text);
    if (!text.parts.empty() && ends_with_table(text.parts.back()))
        write_gap(0); // a document needs a paragraph there
}

// What keeps its place whatever becomes of the text.
void RtfWriter::write_shapes(const TextPage &page, const PagePlaces &placed)
{
    std::string shapes;
    for (const Panel *panel : placed.panels)
        shapes += rtf_panel(panel->color, in_twips(panel->rect, page.resolution));
    for (const TextBlock &block : page.blocks) {
        const Picture picture = block.behind && block.picture ? block.picture() : Picture();
        if (!picture.file.empty())
            shapes += rtf_picture_behind(picture, in_twips(block.rect, page.resolution));
    }
    // An office program draws shapes behind text only when they stand in a header, or first in a document of one page.
    if (document_.pageBreaks && document_.pages.size() > 1 && (hasHeader_ || !shapes.empty())) {
        if (std::exchange(breakBefore_, false))
            write_section();
        write_header(std::exchange(shapes, "")); // an empty one, too: else the page has that of the section before
    }
    const std::string frames = write_foot(placed, shapes);
    if (!shapes.empty())
        write_gap(0, shapes);
    rtf_ += frames;
    if (!frames.empty())
        write_gap(0); // they belong to the paragraph behind them
    put_out();
}

// Every program knows frames, but text runs around them: a table that comes near to one goes to the next sheet. There the foot
// stands in boxes among the shapes.
std::string RtfWriter::write_foot(const PagePlaces &placed, std::string &shapes)
{
    constexpr int NEAR = 1440;
    const bool breakBefore = std::exchange(breakBefore_, false);
    std::string frames;
    for (const PagePlaces::Foot &part : placed.foot) {
        const RECT place{part.column.left, part.top, part.column.right, part.bottom};
        const std::string framed =
            text_of(part.column, "\\phpg\\pvpg\\posx" + std::to_string(place.left) + "\\posy" +
                                     std::to_string(place.top) + "\\absw" + std::to_string(Width(place)));
        if (placed.end + NEAR < part.top)
            frames += framed;
        else
            shapes += rtf_text_box(text_of(part.column, ""), place, framed);
    }
    breakBefore_ = breakBefore;
    return frames;
}

// In frames of that place, or in none.
std::string RtfWriter::text_of(const PlacedColumn &column, const std::string &frame)
{
    std::string text;
    text.swap(rtf_);
    frame_ = frame;
    write_parts(column);
    frame_.clear();
    text.swap(rtf_);
    return text;
}

bool RtfWriter::ends_with_table(const PlacedPart &part)
{
    return !part.columns.empty() || (part.block && !part.block->rows.empty());
}

void RtfWriter::write_parts(const PlacedColumn &column)
{
    for (const PlacedPart &part : column.parts) {
        if (part.paragraph) {
            write_placed(part, column);
            if (&part != &column.parts.back() || depth_ == 0)
                rtf_ += "\\par\n";
        } else if (part.flows) {
            write_text_in_columns(part);
        } else if (!part.columns.empty()) {
            write_side_by_side(part, column);
        } else {
            write_block(part, column);
        }
    }
}

void RtfWriter::write_placed(const PlacedPart &part, const PlacedColumn &column)
{
    const TextParagraph &paragraph = *part.paragraph;
    const bool kept = paragraph.text().find('\n') != std::string::npos;
    const bool left = paragraph.has_leader() || (kept && paragraph.alignment == JUSTIFIED);
    begin_paragraph(left ? LEFT : paragraph.alignment);
    const int level = headings_[paragraph].level;
    if (level) {
        command("\\s", level);
        rtf_ += depth_ ? "" : "\\keepn"; // in a cell it would send the whole row to the next page
        command("\\outlinelevel", level - 1);
    }
    const std::pair<const char *, int> lengths[] = {
        {"\\sb", part.space}, {"\\li", part.left}, {"\\ri", part.right}, {"\\fi", part.firstIndent}};
    for (const auto &[name, length] : lengths) {
        if (length)
            command(name, length);
    }
    const TextPlace &place = paragraph.place;
    if (paragraph.has_leader())
        command("\\tqr\\tldot\\tx", place.right - column.left);
    for (const TextRun &run : paragraph.runs) {
        if (run.place && run.text.starts_with(BLANK))
            rtf_ += &run == &paragraph.runs.back() ? "\\tlul\\tqr" : "\\tlul"; // some show no left tab at the end
        if (run.place == AT_RIGHT_MARGIN)
            command("\\tqr\\tx", place.right - column.left);
        else if (run.place)
            command("\\tx", place.margin + run.place - column.left);
    }
    const int size = std::max(paragraph.size(), 1), written = letter_size(size);
    const int lineHeight = part.lineHeight * size / written;
    write_line_height(lineHeight);
    letterWidth_ = part.letterWidth * size / written; // they take the room that they have on the page
    scale_ = part.letterSize;
    write_runs(paragraph, size);
    letterWidth_ = scale_ = 100;
}

void RtfWriter::write_text_in_columns(const PlacedPart &part)
{
    const auto &columns = part.columns;
    if (breakBefore_ || part.space > TWIPS_PER_POINT)
        write_gap(part.space - TWIPS_PER_POINT);
    begin_section();
    command("\\cols", int(columns.size()));
    for (size_t i = 0; i < columns.size(); ++i) {
        command("\\colno", int(i) + 1);
        command("\\colw", columns[i].right - columns[i].left);
        if (i + 1 < columns.size())
            command("\\colsr", columns[i + 1].left - columns[i].right);
    }
    rtf_ += '\n';
    for (const PlacedColumn &column : columns) {
        if (column.begins)
            rtf_ += "\\column";
        write_parts(column);
    }
    begin_section();
    rtf_ += '\n';
}

// Cells without lines around them. What is below moves down when one of them grows.
void RtfWriter::write_side_by_side(const PlacedPart &part, const PlacedColumn &column)
{
    if (breakBefore_ || part.panel)
        write_gap(part.space);
    ++depth_;
    std::string row = "\\trowd\\trgaph0";
    if (part.panel)
        row += "\\trrh" + std::to_string(part.height);
    const int origin = column.left;
    row += "\\trleft" + std::to_string(part.columns.front().left - origin);
    for (const PlacedColumn &next : part.columns) {
        if (part.panel)
            row += "\\clcbpat" + std::to_string(shades_.at(part.panel->color));
        row += "\\cellx" + std::to_string(next.right - origin);
    }
    row += '\n';
    if (depth_ == 1)
        rtf_ += row;
    for (const PlacedColumn &next : part.columns) {
        write_parts(next);
        if (next.parts.empty() || !next.parts.back().paragraph) {
            begin_paragraph(LEFT);
            rtf_ += "\\sl-20\\slmult0{\\fs2 }";
        }
        end_cell();
    }
    end_row(row);
    --depth_;
}

// An empty paragraph that somebody may write into when there is room.
void RtfWriter::write_rule(const PlacedPart &part)
{
    const int room = size_ * TWIPS_PER_POINT * 5 / 4, thickness = Height(in_twips(part.block->rect, resolution_));
    const int height = std::min(part.space, room);
    if (part.space - height >= TWIPS_PER_POINT)
        write_gap(part.space - height);
    begin_paragraph(LEFT);
    command("\\li", part.left);
    command("\\ri", part.right);
    command("\\brdrb\\brdrs\\brdrw", std::clamp(thickness, 5, 75));
    command("\\sl-", std::max(height, TWIPS_PER_POINT));
    command("\\slmult0{\\fs", height < room ? 2 : 2 * size_);
    rtf_ += " }\\par\n";
}

void RtfWriter::write_block(const PlacedPart &part, const PlacedColumn &column)
{
    if (part.block->rule)
        return write_rule(part);
    if (part.space >= TWIPS_PER_POINT || breakBefore_)
        write_gap(part.space);
    write_table(*part.block, part.left);
    const bool last = depth_ == 0 && &part == &column.parts.back(); // nothing below has to keep its place
    write_picture(*part.block, column.right - column.left - part.left, part.left, part.top, last ? 0 : part.height);
}
