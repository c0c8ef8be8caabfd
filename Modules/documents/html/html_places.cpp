// HTML pages whose text stands where it stood on paper.

#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include "html_writer.h"
#include "measures/letter_widths.h"
#include "places/page_places.h"
#include "rects.h"

namespace {

std::string thousandths(int value)
{
    char text[16];
    std::snprintf(text, sizeof(text), "%s0.%03d", value < 0 ? "-" : "", std::abs(value) % 1000);
    return text;
}

} // namespace

void HtmlWriter::write_in_places(const TextPage &page)
{
    resolution_ = page.resolution;
    if (!Empty(page.frame)) {
        const RECT frame = in_twips(page.frame, page.resolution);
        html_ += "<div style=\"position: absolute; z-index: -1; border: 1px solid; " + placed_at(frame) + "\"></div>\n";
    }
    const PagePlaces placed = place_parts(page, {0, 0, page.paper.cx, page.paper.cy});
    for (const Panel *panel : placed.panels)
        html_ += "<div style=\"position: absolute; z-index: -1; background: " + shade_name(panel->color) + "; " +
                 placed_at(in_twips(panel->rect, page.resolution)) + "\"></div>\n";
    for (const TextBlock &block : page.blocks) {
        if (block.behind)
            write_picture_behind(block);
    }
    write_parts(placed.text);
    for (const PagePlaces::Foot &foot : placed.foot) {
        html_ += "<div style=\"position: absolute; left: " + points(foot.column.left) + "; top: " + points(foot.top) +
                 "; width: " + points(foot.column.right - foot.column.left) + "\">\n";
        write_parts(foot.column);
        html_ += "</div>\n";
    }
}

void HtmlWriter::write_parts(const PlacedColumn &column)
{
    for (const PlacedPart &part : column.parts) {
        if (part.paragraph)
            write_placed(part, column);
        else if (part.flows)
            write_text_in_columns(part);
        else if (!part.columns.empty())
            write_side_by_side(part, column);
        else
            write_block(part);
    }
}

void HtmlWriter::write_placed(const PlacedPart &part, const PlacedColumn &column)
{
    const TextParagraph &paragraph = *part.paragraph;
    const int level = headings_[paragraph].level;
    const std::string element = level ? "h" + std::to_string(level) : "p";
    // Letters set closer than that cover each other; smaller ones take as little room.
    constexpr int TIGHTEST = 90;
    const int letterWidth = std::max(part.letterWidth, TIGHTEST);
    const int size = std::max(1, paragraph.largest() * part.letterWidth / letterWidth);
    const int lineHeight = part.lineHeight * paragraph.largest() / size;
    std::string style = "line-height: " + std::to_string(lineHeight * SINGLE_LINE / 100) + "%";
    const auto tell = [&style](const char *name, const std::string &value) {
        style += std::string("; ") + name + ": " + value;
    };
    if (part.space || part.left || part.right)
        tell("margin", points(part.space) + " " + points(part.right) + " 0 " + points(part.left));
    if (part.firstIndent)
        tell("text-indent", points(part.firstIndent));
    if (letterWidth != 100) // a letter takes about half of its size
        tell("letter-spacing", thousandths((letterWidth - 100) * 5) + "em");
    if (paragraph.alignment)
        tell("text-align", ALIGNMENTS[paragraph.alignment]);
    if (size != size_ || level)
        tell("font-size", std::to_string(size) + "pt");
    if (level && !headings_[paragraph].bold)
        tell("font-weight", "normal");
    html_ += "<" + element + (paragraph.has_leader() ? " class=\"led\"" : "") + " style=\"" + style + "\">";
    if (paragraph.has_leader())
        write_led(paragraph, level != 0);
    else
        write_stretches(paragraph, column.left + part.left, level != 0);
    html_ += "</" + element + ">\n";
}

// What stands apart in a line begins where it began on the page; what a leader leads to stands at the line's end.
void HtmlWriter::write_stretches(const TextParagraph &paragraph, int left, bool heading)
{
    const auto &runs = paragraph.runs;
    const auto begins = [](const TextRun &run) { return run.place != 0; };
    const auto isBlank = [](const TextRun &run) { return run.text.starts_with(BLANK); };
    auto from = runs.begin();
    for (auto next = std::find_if(from, runs.end(), begins); next != runs.end();
         next = std::find_if(next + 1, runs.end(), begins)) {
        if (isBlank(*next)) {
            const int end =
                next->place == AT_RIGHT_MARGIN ? paragraph.place.right : paragraph.place.margin + next->place;
            write_runs({from, next}, paragraph.largest(), heading);
            constexpr int SPARE = 60; // else it might go to the next line
            const int width = end - left - width_of({from, next}, paragraph.largest()) - SPARE;
            html_ += "<span class=\"blank\" style=\"width: " + points(std::max(width, 0)) + "\"></span> ";
            from = next + 1;
            left = end;
            continue;
        }
        const int place = next->place == AT_RIGHT_MARGIN ? 0 : paragraph.place.margin + next->place - left;
        html_ += "<span class=\"stretch\"";
        html_ += place > 0 ? " style=\"min-width: " + points(place) + "\">" : ">";
        write_runs({from, next}, paragraph.largest(), heading);
        html_ += "</span>";
        from = next;
        left += place;
    }
    const bool atEnd = from != runs.end() && from->place == AT_RIGHT_MARGIN;
    html_ += atEnd ? "<span class=\"end\">" : "";
    write_runs({from, runs.end()}, paragraph.largest(), heading);
    html_ += atEnd ? "</span>" : "";
}

// Dots fill the line between the text and what they lead to.
void HtmlWriter::write_led(const TextParagraph &paragraph, bool heading)
{
    std::vector<TextRun> stretch;
    const auto end_stretch = [&] {
        html_ += "<span>";
        write_runs(stretch, paragraph.largest(), heading);
        html_ += "</span>";
        stretch.clear();
    };
    for (TextRun run : paragraph.runs) {
        for (size_t dots = run.text.find(LEADER); dots != run.text.npos; dots = run.text.find(LEADER)) {
            if (dots > 0)
                stretch.push_back({run.style, run.text.substr(0, dots)});
            end_stretch();
            html_ += "<span class=\"dots\"></span>";
            run.text.erase(0, dots + 1);
        }
        if (!run.text.empty())
            stretch.push_back(run);
    }
    end_stretch();
}

void HtmlWriter::write_text_in_columns(const PlacedPart &part)
{
    const auto &columns = part.columns;
    html_ += "<div style=\"column-count: " + std::to_string(columns.size()) +
             "; column-gap: " + points(columns[1].left - columns[0].right) + "; margin: " + points(part.space) +
             " 0 0 " + points(columns.front().left) +
             "; width: " + points(columns.back().right - columns.front().left) + "\">\n";
    for (const PlacedColumn &column : columns)
        write_parts(column);
    html_ += "</div>\n";
}

void HtmlWriter::write_side_by_side(const PlacedPart &part, const PlacedColumn &column)
{
    html_ += "<table class=\"places\" summary=\"\"";
    if (part.panel)
        html_ += " style=\"margin: " + points(part.space) + " 0 0 " + points(part.columns.front().left - column.left) +
                 "; background: " + shade_name(part.panel->color) + "; height: " + points(part.height) + "\"";
    html_ += "><tr>\n";
    for (const PlacedColumn &next : part.columns) {
        html_ += "<td style=\"width: " + points(next.right - next.left) + "\">\n";
        write_parts(next);
        html_ += "</td>\n";
    }
    html_ += "</tr></table>\n";
}

void HtmlWriter::write_block(const PlacedPart &part)
{
    if (part.block->rule) {
        html_ += "<div style=\"margin: " + points(part.space) + " " + points(part.right) + " 0 " + points(part.left) +
                 "; border-top: 1px solid\"></div>\n";
        return;
    }
    html_ += "<div style=\"margin: " + points(part.space) + " 0 0 " + points(part.left) + "\">\n";
    write_table(*part.block);
    write_picture(*part.block);
    html_ += "</div>\n";
}
