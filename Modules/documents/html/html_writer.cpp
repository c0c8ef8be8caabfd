// HTML: headings, paragraphs, tables and pictures, with the sizes and styles of their text.
//
// Level 4 and electronic books tell looks in style sheets, 3.2 in elements and attributes of its time, and 2 knows neither tables nor
// sizes. Pictures stand in the file itself, which stays one file that can be sent and replaced as a whole.

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <map>
#include <span>

#include "atm.h"
#include "headings.h"
#include "measures/letter_widths.h"
#include "pictures.h"
#include "places/page_parts.h"
#include "places/page_places.h"
#include "rects.h"
#include "writers.h"

namespace {

constexpr const char *ALIGNMENTS[] = {"left", "right", "center", "justify"};

// Of the fonts that letters are told to have.
const char *family_of(int font) { return font == 1 ? "sans-serif" : font >= 2 ? "monospace" : "serif"; }

// As wide as those that the places of a page are reckoned with.
std::string measured_family(int font)
{
    constexpr const char *NAMES[] = {"'Times New Roman'", "Arial", "'Courier New'"};
    return std::string(NAMES[std::clamp(font, 0, 2)]) + ", " + family_of(font);
}

int usual_font(const Document &document)
{
    std::map<int, size_t> letters;
    for (const TextPage &page : document.pages) {
        for (const TextBlock &block : page.blocks) {
            for (const TextParagraph &paragraph : block.paragraphs) {
                for (const TextRun &run : paragraph.runs)
                    letters[run.style.font] += run.text.size();
            }
        }
    }
    const auto most = std::max_element(letters.begin(), letters.end(),
                                       [](const auto &a, const auto &b) { return a.second < b.second; });
    return most == letters.end() ? 0 : most->first;
}

constexpr const char *PLACES =
    "div > table { margin: 0; }\n"
    "table.places { border-collapse: collapse; margin: 0; table-layout: fixed; }\n"
    "table.places > tbody > tr > td { border: none; padding: 0; }\n"
    ".stretch { display: inline-block; text-indent: 0; }\n"
    ".end { float: right; }\n"
    ".blank { display: inline-block; border-bottom: 1px solid; }\n"
    ".led { display: table; }\n"
    ".led > span { display: table-cell; white-space: nowrap; }\n"
    ".led > .dots { width: 100%; border-bottom: 1px dotted; position: relative; top: -0.3em; }\n";

std::string thousandths(int value)
{
    char text[16];
    std::snprintf(text, sizeof(text), "%s0.%03d", value < 0 ? "-" : "", std::abs(value) % 1000);
    return text;
}

std::string points(int twips) { return std::to_string(twips / 20) + "pt"; }

std::string placed_at(const RECT &place)
{
    constexpr int THINNEST = 20; // twips
    return "left: " + points(place.left) + "; top: " + points(place.top) +
           "; width: " + points(std::max<int>(Width(place), THINNEST)) +
           "; height: " + points(std::max<int>(Height(place), THINNEST));
}

std::string escape(const std::string &text)
{
    std::string safe;
    for (char c : text) {
        if (c == '&')
            safe += "&amp;";
        else if (c == '<')
            safe += "&lt;";
        else if (c == '>')
            safe += "&gt;";
        else
            safe += c;
    }
    return safe;
}

// Where the page divided its words, a browser may do so.
std::string with_soft_hyphens(std::string text)
{
    constexpr const char *SOFT_HYPHEN = "\u00AD";
    for (size_t at = text.find(DIVISION); at != text.npos; at = text.find(DIVISION, at))
        text.replace(at, 1, SOFT_HYPHEN);
    return text;
}

class HtmlWriter {
public:
    HtmlWriter(const Document &document, HtmlLevel level, const Output &output)
        : document_(document), headings_(document), level_(level), output_(output), sheets_(level >= HtmlLevel::HTML_4),
          end_(level == HtmlLevel::EBOOK ? " />" : ">"), size_(document.size()), font_(usual_font(document))
    {
    }

    void write()
    {
        write_head();
        const auto &pages = document_.pages;
        for (size_t page = 0; page < pages.size(); ++page) {
            percent_ = int(page * 100 / pages.size());
            begin_page(page);
            if (is_in_places(pages[page])) {
                write_in_places(pages[page]);
            } else {
                write_flowing(pages[page]);
            }
            if (sheets_)
                html_ += "</div>\n";
            put_out();
        }
        html_ += "</body>\n</html>\n";
        percent_ = 100;
        put_out();
    }

private:
    void write_flowing(const TextPage &page)
    {
        for (const TextBlock &block : page.blocks) {
            for (const TextParagraph &paragraph : block.paragraphs)
                write_paragraph(paragraph);
            write_table(block);
            write_picture(block);
        }
    }

    void put_out()
    {
        output_(html_, percent_);
        html_.clear();
    }

    void write_head()
    {
        static constexpr const char *TYPES[] = {
            "\"-//IETF//DTD HTML 2.0//EN\"", "\"-//W3C//DTD HTML 3.2 Final//EN\"",
            "\"-//W3C//DTD HTML 4.01//EN\" \"http://www.w3.org/TR/html4/strict.dtd\"",
            "\"+//ISBN 0-9673008-1-9//DTD OEB 1.0 Document//EN\" \"http://openebook.org/dtds/oeb-1.0/oebdoc1.dtd\""};
        const bool ebook = level_ == HtmlLevel::EBOOK;
        html_ = ebook ? "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<!DOCTYPE html PUBLIC " : "<!DOCTYPE HTML PUBLIC ";
        html_ += std::string(TYPES[int(level_)]) +
                 ">\n<html>\n<head>\n<meta http-equiv=\"Content-Type\" content=\"text/html; charset=utf-8\"" + end_ +
                 "\n<title>" + escape(title_of(document_, headings_)) + "</title>\n";
        if (sheets_) {
            html_ += "<style type=\"text/css\">\nbody { font: " + std::to_string(size_) + "pt " + family(font_) +
                     (in_places() ? "; margin: 0; }\np, h1, h2, h3 { margin: 0; }\n" + std::string(PLACES)
                                  : "; max-width: 50em; margin: 2em auto; }\n") +
                     "table { border-collapse: collapse; margin: 1em 0; }\n"
                     "td { border: 1px solid #888; padding: 0.2em 0.5em; vertical-align: top; }\n"
                     "img { max-width: 100%; }\n</style>\n";
        }
        html_ += "</head>\n<body>\n";
    }

    bool in_places() const { return document_.inPlaces && level_ == HtmlLevel::HTML_4; }
    bool is_in_places(const TextPage &page) const { return in_places() && page.resolution > 0; }
    std::string family(int font) const { return in_places() ? measured_family(font) : family_of(font); }

    void begin_page(size_t page)
    {
        const bool breakBefore = document_.pageBreaks && page > 0;
        if (is_in_places(document_.pages[page]))
            html_ += std::string("<div style=\"") + (breakBefore ? "page-break-before: always; " : "") +
                     "position: relative; padding-top: 1px; width: " + points(document_.pages[page].paper.cx) +
                     "; min-height: " + points(document_.pages[page].paper.cy) + "\">\n";
        else if (sheets_)
            html_ += breakBefore ? "<div style=\"page-break-before: always\">\n" : "<div>\n";
        else if (breakBefore)
            html_ += "<hr" + end_ + "\n";
    }

    // Attributes of an element with this place and, in style sheets, this size of text.
    std::string look(int alignment, int size, bool light = false, const std::string &more = "") const
    {
        const bool aligned = alignment > 0 && alignment < 3;
        if (level_ == HtmlLevel::HTML_3_2)
            return aligned ? std::string(" align=\"") + ALIGNMENTS[alignment] + "\"" : "";
        if (level_ == HtmlLevel::HTML_2)
            return "";
        std::string style;
        if (aligned)
            style = std::string("text-align: ") + ALIGNMENTS[alignment];
        if (!similar_size(size, size_))
            style += (style.empty() ? "" : "; ") + ("font-size: " + std::to_string(size)) + "pt";
        if (light)
            style += (style.empty() ? "" : "; ") + std::string("font-weight: normal");
        style += (style.empty() || more.empty() ? "" : "; ") + more;
        return style.empty() ? "" : " style=\"" + style + "\"";
    }

    // ---- a page whose text stands where it stood ----

    void write_in_places(const TextPage &page)
    {
        resolution_ = page.resolution;
        if (!Empty(page.frame)) {
            const RECT frame = in_twips(page.frame, page.resolution);
            html_ +=
                "<div style=\"position: absolute; z-index: -1; border: 1px solid; " + placed_at(frame) + "\"></div>\n";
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
            html_ += "<div style=\"position: absolute; left: " + points(foot.column.left) +
                     "; top: " + points(foot.top) + "; width: " + points(foot.column.right - foot.column.left) +
                     "\">\n";
            write_parts(foot.column);
            html_ += "</div>\n";
        }
    }

    void write_parts(const PlacedColumn &column)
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

    void write_placed(const PlacedPart &part, const PlacedColumn &column)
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
    void write_stretches(const TextParagraph &paragraph, int left, bool heading)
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

    static int width_of(std::span<const TextRun> runs, int size) // twips
    {
        int64_t width = 0;
        for (const TextRun &run : runs)
            width += text_width(run.text, run.style);
        return int(width * size * 20 / 1000);
    }

    // Dots fill the line between the text and what they lead to.
    void write_led(const TextParagraph &paragraph, bool heading)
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

    void write_text_in_columns(const PlacedPart &part)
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

    void write_side_by_side(const PlacedPart &part, const PlacedColumn &column)
    {
        html_ += "<table class=\"places\" summary=\"\"";
        if (part.panel)
            html_ += " style=\"margin: " + points(part.space) + " 0 0 " +
                     points(part.columns.front().left - column.left) +
                     "; background: " + shade_name(part.panel->color) + "; height: " + points(part.height) + "\"";
        html_ += "><tr>\n";
        for (const PlacedColumn &next : part.columns) {
            html_ += "<td style=\"width: " + points(next.right - next.left) + "\">\n";
            write_parts(next);
            html_ += "</td>\n";
        }
        html_ += "</tr></table>\n";
    }

    void write_block(const PlacedPart &part)
    {
        if (part.block->rule) {
            html_ += "<div style=\"margin: " + points(part.space) + " " + points(part.right) + " 0 " +
                     points(part.left) + "; border-top: 1px solid\"></div>\n";
            return;
        }
        html_ += "<div style=\"margin: " + points(part.space) + " 0 0 " + points(part.left) + "\">\n";
        write_table(*part.block);
        write_picture(*part.block);
        html_ += "</div>\n";
    }

    // ---- flowing text ----

    void write_paragraph(const TextParagraph &paragraph)
    {
        const Headings::Heading heading = headings_[paragraph];
        const std::string element = heading.level ? "h" + std::to_string(heading.level) : "p";
        const int size = heading.level ? heading.size : paragraph.size();
        html_ += "<" + element + look(paragraph.alignment, size, heading.level && !heading.bold) + ">";
        write_runs(paragraph.runs, paragraph.size(), heading.level != 0);
        html_ += "</" + element + ">\n";
    }

    // Words of one style together.
    void write_runs(std::span<const TextRun> runs, int size, bool heading)
    {
        for (size_t i = 0; i < runs.size();) {
            const TextStyle &style = runs[i].style;
            std::string text;
            for (; i < runs.size() && runs[i].style == style; ++i)
                text += runs[i].text;
            const bool leadsOn = i < runs.size() && text.ends_with(LEADER); // to what is set in another style
            if (in_places())
                text = with_soft_hyphens(text);
            text = lines(spell_out_leaders(std::move(text)) + (leadsOn ? " " : ""));
            const bool space = text.back() == ' '; // looks odd when underlined
            if (space)
                text.pop_back();
            text = in_style(std::move(text), style, heading, size);
            html_ += space ? text + ' ' : text;
        }
    }

    std::string lines(const std::string &text) const
    {
        std::string html = escape(text);
        for (size_t at = html.find('\n'); at != html.npos; at = html.find('\n', at + end_.size() + 4))
            html.insert(at, "<br" + end_);
        return html;
    }

    std::string in_style(std::string text, const TextStyle &style, bool heading, int size) const
    {
        const auto wrap = [&text](const std::string &element, const std::string &attributes = "") {
            text = "<" + element + attributes + ">" + text + "</" + element + ">";
        };
        if (text.empty())
            return text;
        if (style.underlined && sheets_)
            wrap("span", " style=\"text-decoration: underline\"");
        if (style.underlined && level_ == HtmlLevel::HTML_3_2)
            wrap("u");
        if (style.italic)
            wrap("em");
        if (style.bold && !heading)
            wrap("strong");
        if (style.font != font_ && sheets_)
            wrap("span", " style=\"font-family: " + family(style.font) + "\"");
        if (style.size != size && in_places())
            wrap("span", " style=\"font-size: " + std::to_string(style.size) + "pt\"");
        if (style.color && sheets_)
            wrap("span", " style=\"color: " + color_name(style.color) +
                             (style.ground == NO_SHADE ? "" : "; background: " + shade_name(style.ground)) + "\"");
        if (level_ == HtmlLevel::HTML_3_2) {
            std::string font = style.color ? " color=\"" + color_name(style.color) + "\"" : "";
            if (!heading && !similar_size(size, size_))
                font += size < size_ ? " size=\"-1\"" : " size=\"+1\"";
            if (!font.empty())
                wrap("font", font);
        }
        return text;
    }

    void write_table(const TextBlock &block)
    {
        if (block.rows.empty())
            return;
        if (level_ == HtmlLevel::HTML_2) {
            write_rows_as_text(block);
            return;
        }
        const TableColumns columns(block.rows);
        if (sheets_)
            html_ += "<table summary=\"Table with " + std::to_string(columns.count()) + " columns\"" +
                     look(0, block.size()) + ">\n";
        else
            html_ += has_lines(block) ? "<table border=\"1\" cellpadding=\"4\">\n" : "<table cellpadding=\"4\">\n";
        int top = in_places() ? in_twips(block.rect, resolution_).top : 0;
        const bool middle = in_places() && fills_rows_in_middle(block.rows, top);
        const std::vector<CellSpaces> spaces = spaces_in_columns(block.rows, in_twips(block.rect, resolution_).left);
        for (const TableRow &row : block.rows) {
            html_ += "<tr>";
            int edge = 0;
            for (size_t i = 0; i < row.cells.size(); ++i) {
                const size_t before = columns.up_to(edge);
                edge += i < row.widths.size() ? row.widths[i] : 0;
                const size_t span = columns.up_to(edge) - before;
                html_ += "<td";
                if (span > 1)
                    html_ += " colspan=\"" + std::to_string(span) + "\"";
                html_ += look(row.cells[i].empty() ? 0 : row.cells[i].front().alignment, size_, false,
                              box(row, i, top, middle, row.cells.size() == spaces.size() ? spaces[i] : CellSpaces{})) +
                         ">";
                write_cell(row.cells[i]);
                html_ += "</td>";
            }
            html_ += "</tr>\n";
            top += row.height;
        }
        html_ += "</table>\n";
    }

    static bool has_lines(const TextBlock &table)
    {
        return std::any_of(table.rows.begin(), table.rows.end(), [](const TableRow &row) {
            return row.rules.empty() ||
                   std::any_of(row.rules.begin(), row.rules.end(), [](int sides) { return sides != 0; });
        });
    }

    // The lines around a cell, and on a page whose parts have their places its size and where its text stands.
    std::string box(const TableRow &row, size_t cell, int top, bool middle, CellSpaces beside) const
    {
        std::string style;
        const int rules = cell < row.rules.size() ? row.rules[cell] : ATM_RULES_ALL;
        if (rules != ATM_RULES_ALL) {
            style = "border-width:";
            for (const int rule : {ATM_RULE_TOP, ATM_RULE_RIGHT, ATM_RULE_BOTTOM, ATM_RULE_LEFT})
                style += rules & rule ? " 1px" : " 0";
        }
        if (cell < row.shades.size() && row.shades[cell] != NO_SHADE)
            style += (style.empty() ? "" : "; ") + ("background: " + shade_name(row.shades[cell]));
        if (!in_places() || !row.height || cell >= row.widths.size())
            return style;
        const auto &text = row.cells[cell];
        const bool isText = !text.empty() && !text.front().picture;
        const int behind = isText && text.front().alignment == RIGHT ? std::max(beside.right, PADDING) : PADDING;
        const int before = isText && text.front().alignment != RIGHT ? std::max(beside.left, PADDING) : PADDING;
        style += (style.empty() ? "" : "; ") + ("padding: 0 " + points(behind)) + " 0 " + points(before) +
                 "; width: " + points(std::max(row.widths[cell] - behind - before + 2 * PADDING, 0)) +
                 "; height: " + points(row.height) +
                 (middle ? "; vertical-align: middle" : "; padding-top: " + points(space_above(text, top)));
        return style;
    }

    static constexpr int PADDING = 60; // of cells on a page whose parts have their places, twips

    void write_cell(const std::vector<TextParagraph> &cell)
    {
        for (const TextParagraph &paragraph : cell) {
            if (paragraph.picture) {
                write_picture_in_cell(paragraph);
                continue;
            }
            if (&paragraph != &cell.front() && !(&paragraph)[-1].picture)
                html_ += "<br" + end_;
            write_runs(paragraph.runs, paragraph.size(), false);
        }
    }

    void write_rows_as_text(const TextBlock &block)
    {
        html_ += "<pre>\n";
        for (const TableRow &row : block.rows) {
            std::string line;
            for (const auto &cell : row.cells) {
                line += &cell == &row.cells.front() ? "" : "\t";
                for (const TextParagraph &paragraph : cell)
                    line += (&paragraph == &cell.front() ? "" : " ") + paragraph.text();
            }
            std::replace(line.begin(), line.end(), '\n', ' ');
            html_ += escape(line) + "\n";
        }
        html_ += "</pre>\n";
    }

    static std::string source_of(const Picture &picture)
    {
        return std::string(" src=\"data:image/") + (picture.jpeg ? "jpeg" : "png") + ";base64," + base64(picture.file) +
               "\" alt=\"Picture\"";
    }

    void write_picture_behind(const TextBlock &block)
    {
        const Picture picture = block.picture ? block.picture() : Picture();
        if (picture.file.empty())
            return;
        html_ += "<img" + source_of(picture) + " style=\"position: absolute; z-index: -1; " +
                 placed_at(in_twips(block.rect, resolution_)) + "\">\n";
        put_out();
    }

    void write_picture_in_cell(const TextParagraph &paragraph)
    {
        put_out();
        const Picture picture = paragraph.picture();
        if (picture.file.empty())
            return;
        html_ += "<img" + source_of(picture) + width_of(picture);
        if (sheets_)
            html_ += " style=\"display: block; margin: " + points(in_places() ? paragraph.spaceBefore : 0) + " 0 0 " +
                     points(in_places() ? std::max(paragraph.leftIndent - PADDING, 0) : 0) + "\"";
        html_ += end_ + (sheets_ ? "" : "<br>");
    }

    std::string width_of(const Picture &picture) const
    {
        constexpr int TWIPS_PER_PIXEL = 15; // of a screen
        return level_ == HtmlLevel::HTML_2
                   ? ""
                   : " width=\"" + std::to_string(std::max(picture.widthTwips / TWIPS_PER_PIXEL, 1)) + "\"";
    }

    void write_picture(const TextBlock &block)
    {
        if (!block.picture)
            return;
        put_out(); // a page of pictures is long
        const Picture picture = block.picture();
        if (picture.file.empty())
            return;
        html_ += "<p" + look(in_places() ? 0 : block.alignment, size_) + "><img" + source_of(picture) +
                 width_of(picture) + end_ + "</p>\n";
    }

    const Document &document_;
    const Headings headings_;
    const HtmlLevel level_;
    const Output &output_;
    const bool sheets_;     // knows style sheets
    const std::string end_; // of an element without content
    const int size_, font_;
    std::string html_;
    int resolution_ = 1; // of the page
    int percent_ = 0;
};

} // namespace

void write_html(const Document &document, HtmlLevel level, const Output &output)
{
    HtmlWriter(document, level, output).write();
}
