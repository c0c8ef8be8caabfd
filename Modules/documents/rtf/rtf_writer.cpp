// RTF: paragraphs with their look, headings with the styles that word processors make a table of contents of, tables
// with merged cells, and pictures.
//
// A character outside ASCII is written as \uN with its byte in a code page behind it, for programs that know no \u:
// the code page is the one that holds most of the text.

#include <algorithm>
#include <array>
#include <climits>
#include <cstdlib>
#include <map>
#include <numeric>
#include <span>
#include <utility>

#include "atm.h"
#include "document_numbers.h"
#include "headings.h"
#include "measures/flow_height.h"
#include "measures/letter_widths.h"
#include "measures/line_breaks.h"
#include "places/page_parts.h"
#include "places/page_places.h"
#include "rects.h"
#include "rtf_code_page.h"
#include "rtf_shapes.h"
#include "tables/rtf_table.h"
#include "utf8.h"
#include "writers.h"

namespace {

constexpr int TWIPS_PER_POINT = 20;
constexpr int SMALLEST_SIZE = 4;    // of letters, points
constexpr int SINGLE_SPACING = 240; // as line heights are told
constexpr int FIRST_SHADE = 16;     // in the table of colours, behind those of letters
constexpr SIZE USUAL_PAPER{11905, 16837};
constexpr int USUAL_MARGIN = 1440, LEAST_MARGIN = 360; // printers reach no further

constexpr std::array SECTION_SHEET = {"\\pgwsxn", "\\pghsxn", "\\marglsxn", "\\margtsxn", "\\margrsxn", "\\margbsxn"};

constexpr std::pair<int, char> SIDES[] = {
    {ATM_RULE_TOP, 't'}, {ATM_RULE_LEFT, 'l'}, {ATM_RULE_BOTTOM, 'b'}, {ATM_RULE_RIGHT, 'r'}}; // of a cell

class RtfWriter {
public:
    RtfWriter(const Document &document, RtfFor system, const Output &output)
        : document_(document), headings_(document), output_(output), size_(std::max(document.size(), SMALLEST_SIZE)),
          codePage_(document, system)
    {
    }

    void write()
    {
        write_head();
        const auto &pages = document_.pages;
        for (size_t i = 0; i < pages.size(); ++i) {
            percent_ = int(i * 100 / pages.size());
            if (i > 0)
                begin_page(i);
            if (document_.inPlaces && pages[i].resolution > 0)
                write_in_places(pages[i]);
            else
                write_flowing(pages[i]);
            put_out();
        }
        rtf_ += "}\n";
        percent_ = 100;
        put_out();
    }

private:
    struct Sheet {
        SIZE paper{};
        RECT margins{};
    };

    void write_flowing(const TextPage &page)
    {
        if (document_.pageBreaks)
            scale_ = flow_size({&page, 1});
        else if (&page == &document_.pages.front())
            scale_ = flow_size(document_.pages);
        for (const TextBlock &block : page.blocks) {
            bool first = !block.continues;
            const bool aboveTable = is_above_table(page, block);
            for (const TextParagraph &paragraph : block.paragraphs) {
                write_paragraph(paragraph, first || paragraph.apart,
                                aboveTable && &paragraph == &block.paragraphs.back());
                first = false;
            }
            write_table(block);
            write_picture(block, text_width());
        }
    }

    // Of letters with which the pages take no more sheets than on paper, per cent.
    int flow_size(std::span<const TextPage> pages) const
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
        const int64_t room = int64_t(sheet_.paper.cy - sheet_.margins.top - sheet_.margins.bottom) *
                             int64_t(pages.size()) * (100 - SPARE) / 100;
        for (int halfPoints = 2 * size_; halfPoints >= 2 * SMALLEST; --halfPoints) {
            const int size = (50 * halfPoints + size_ - 1) / size_;
            if (flow.height(size) <= room)
                return size;
        }
        return 100; // else nobody could read it
    }

    void reckon(const TextBlock &block, int resolution, FlowHeight &flow) const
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

    void reckon_table(const TextBlock &block, FlowHeight &flow) const
    {
        if (block.rows.empty())
            return;
        const RtfTable table(block, text_width());
        for (const TableRow &row : block.rows) {
            const std::vector<int> edges = table.edges(row);
            std::vector<FlowHeight::Cell> cells(row.cells.size());
            for (size_t i = 0; i < cells.size(); ++i) {
                const int width = edges[i] - (i ? edges[i - 1] : 0) - 2 * RtfTable::CELL_GAP;
                for (const TextParagraph &paragraph : row.cells[i])
                    cells[i].push_back({LineBreaks(paragraph, table.size()), width, 0, line_height(table.size())});
            }
            flow.add_row(std::move(cells));
        }
    }

    static int line_height(int size) { return size * TWIPS_PER_POINT * SINGLE_LINE / 100; }

    int flowing_size(const TextParagraph &paragraph) const
    {
        const auto [level, headingSize, bold] = headings_[paragraph];
        return letter_size(level ? headingSize : paragraph.size());
    }

    static int space_before(const TextParagraph &paragraph, bool apart)
    {
        return paragraph.spaceBefore >= 0 ? paragraph.spaceBefore : apart ? paragraph.size() * TWIPS_PER_POINT / 2 : 0;
    }

    static bool is_above_table(const TextPage &page, const TextBlock &block)
    {
        const TextBlock *const end = page.blocks.data() + page.blocks.size();
        const TextBlock *const next = std::find_if(
            &block + 1, end, [](const TextBlock &other) { return !other.paragraphs.empty() || !other.rows.empty(); });
        return next != end && !next->rows.empty();
    }

    void put_out()
    {
        output_(rtf_, percent_);
        rtf_.clear();
    }

    void command(const char *name, int value) { rtf_ += name + std::to_string(value); }

    void write_head()
    {
        const bool dos = codePage_.font_charset() < 0;
        rtf_ = "{\\rtf1";
        rtf_ += !dos ? "\\ansi" : codePage_.number() == 437 ? "\\pc" : codePage_.number() == 850 ? "\\pca" : "\\ansi";
        command("\\ansicpg", codePage_.number());
        rtf_ += "\\uc1\\deff0";
        if (document_.language)
            command("\\deflang", int(document_.language));
        rtf_ += "\n{\\fonttbl";
        const std::vector<std::string> usual = {"Times New Roman"};
        const auto &fonts = document_.fonts.empty() ? usual : document_.fonts;
        for (size_t i = 0; i < fonts.size(); ++i) {
            command("{\\f", int(i));
            rtf_ += "\\fnil";
            if (!dos)
                command("\\fcharset", codePage_.font_charset());
            rtf_ += ' ';
            write_text(fonts[i].empty() ? usual.front() : fonts[i]);
            rtf_ += ";}";
        }
        rtf_ += "}\n{\\colortbl;";
        for (int color = 1; color < 16; ++color) { // as TextStyle has them
            const int on = color & 8 ? 255 : 127;
            command("\\red", color & 4 ? on : 0);
            command("\\green", color & 2 ? on : 0);
            command("\\blue", color & 1 ? on : 0);
            rtf_ += ';';
        }
        for (const TextPage &page : document_.pages) {
            for (const Panel &panel : page.panels)
                add_color(panel.color);
        }
        rtf_ += "}\n{\\stylesheet{\\s0\\snext0 Normal;}";
        for (int level = 1; level <= 3; ++level) {
            command("{\\s", level);
            command("\\sbasedon0\\snext0\\outlinelevel", level - 1);
            command(" heading ", level);
            rtf_ += ";}";
        }
        rtf_ += "}\n{\\info{\\title ";
        write_text(title_of(document_, headings_));
        rtf_ += "}}\n";
        if (document_.pages.empty())
            return;
        sheet_ = sheet_from(0);
        write_sheet({"\\paperw", "\\paperh", "\\margl", "\\margt", "\\margr", "\\margb"});
        rtf_ += sheet_.paper.cx > sheet_.paper.cy ? "\\landscape\n" : "\n";
        write_frame();
    }

    void add_color(int color)
    {
        if (!shades_.emplace(color, FIRST_SHADE + int(shades_.size())).second)
            return;
        command("\\red", color >> 16);
        command("\\green", color >> 8 & 255);
        command("\\blue", color & 255);
        rtf_ += ';';
    }

    // Around all pages or none: it belongs to the paper.
    void write_frame()
    {
        constexpr int FARTHEST = 620; // from the paper's edge
        const auto &pages = document_.pages;
        if (std::any_of(pages.begin(), pages.end(), [](const TextPage &page) { return Empty(page.frame); }))
            return;
        const RECT frame = in_twips(pages.front().frame, pages.front().resolution);
        const std::pair<char, int> sides[] = {{'t', frame.top},
                                              {'l', frame.left},
                                              {'b', sheet_.paper.cy - frame.bottom},
                                              {'r', sheet_.paper.cx - frame.right}};
        rtf_ += "\\pgbrdropt32";
        for (const auto &[side, distance] : sides) {
            (rtf_ += "\\pgbrdr") += side;
            command("\\brdrs\\brdrw15\\brsp", std::clamp(distance, 0, FARTHEST));
        }
        rtf_ += '\n';
    }

    static SIZE paper_of(const TextPage &page)
    {
        return page.paper.cx > 0 && page.paper.cy > 0 ? page.paper : USUAL_PAPER;
    }

    static bool same_paper(const TextPage &a, const TextPage &b)
    {
        constexpr int SAME = 144; // twips
        return std::abs(paper_of(a).cx - paper_of(b).cx) < SAME && std::abs(paper_of(a).cy - paper_of(b).cy) < SAME;
    }

    // Of the page and all that follow on such paper: a title stands far inside the margins of the text behind it.
    Sheet sheet_from(size_t page) const
    {
        const auto &pages = document_.pages;
        const SIZE paper = paper_of(pages[page]);
        constexpr int NONE = 1 << 20;
        RECT least{NONE, NONE, NONE, NONE};
        for (size_t i = page; i < pages.size() && same_paper(pages[i], pages[page]); ++i) {
            const RECT &m = pages[i].margins;
            const bool isPlaced = document_.inPlaces && !pages[i].blocks.empty(); // it may fill a scan to its edges
            if (isPlaced || m.left || m.top || m.right || m.bottom)
                least = {std::min(least.left, m.left), std::min(least.top, m.top), std::min(least.right, m.right),
                         std::min(least.bottom, m.bottom)};
        }
        if (least.left == NONE)
            return {paper, {USUAL_MARGIN, USUAL_MARGIN, USUAL_MARGIN, USUAL_MARGIN}};
        const int smallest = document_.inPlaces ? 0 : LEAST_MARGIN; // a scan may have been cut around its text
        const auto margin = [smallest](int wanted, int room) {      // text needs a third of the paper
            return std::clamp(wanted, smallest, std::max(room, smallest));
        };
        // Whoever adds a line needs room for it. Where text has its place, the margin holds nothing in place.
        const int wanted = !document_.inPlaces ? least.bottom : least.bottom > LEAST_MARGIN ? least.bottom / 2 : 0;
        const int bottom = std::clamp(wanted, smallest, USUAL_MARGIN);
        Sheet sheet{paper,
                    {margin(least.left, paper.cx / 3), margin(least.top, paper.cy / 3),
                     margin(least.right, paper.cx / 3), bottom}};
        if (document_.inPlaces && !is_usual_paper(paper))
            make_room(page, sheet);
        return sheet;
    }

    static bool is_usual_paper(const SIZE &paper)
    {
        constexpr int SAME = 144; // twips
        const int width = std::min(paper.cx, paper.cy), height = std::max(paper.cx, paper.cy);
        return std::any_of(std::begin(DOCUMENT_PAPERS), std::end(DOCUMENT_PAPERS), [=](const SIZE &usual) {
            return std::abs(usual.cx - width) < SAME && std::abs(usual.cy - height) < SAME;
        });
    }

    // Scans that were cut around their text have no room for what the document's fonts need more of it. What is no sheet of
    // paper may as well be higher.
    void make_room(size_t page, Sheet &sheet) const
    {
        constexpr int SPARE = 320, HIGHEST = 31680; // twips; no program knows higher sheets
        const auto &[paper, margins] = sheet;
        const RECT text{margins.left, margins.top, paper.cx - margins.right, paper.cy - margins.bottom};
        int end = 0;
        const auto &pages = document_.pages;
        for (size_t i = page; i < pages.size() && same_paper(pages[i], pages[page]); ++i)
            end = std::max(end, pages[i].resolution > 0 ? place_parts(pages[i], text, Squeeze::LINES).end : 0);
        sheet.paper.cy = std::clamp(end + SPARE + int(margins.bottom), int(paper.cy), std::max(HIGHEST, int(paper.cy)));
    }

    void write_sheet(const std::array<const char *, 6> &names)
    {
        const auto &[paper, margins] = sheet_;
        const int values[] = {paper.cx, paper.cy, margins.left, margins.top, margins.right, margins.bottom};
        for (size_t i = 0; i < names.size(); ++i)
            command(names[i], values[i]);
    }

    // Pages of another size are sections of their own; others only begin with a break.
    void begin_page(size_t page)
    {
        if (!document_.pageBreaks)
            return;
        if (same_paper(document_.pages[page], document_.pages[page - 1])) {
            breakBefore_ = true;
            return;
        }
        sheet_ = sheet_from(page);
        write_section();
    }

    void write_section()
    {
        rtf_ += "\\sect\\sectd";
        write_sheet(SECTION_SHEET);
        rtf_ += sheet_.paper.cx > sheet_.paper.cy ? "\\lndscpsxn\n" : "\n";
    }

    // No higher than a line has to be.
    void write_header(const std::string &shapes)
    {
        rtf_ += "\\headery0{\\header\\pard\\plain\\sl-20\\slmult0{\\fs2 " + shapes + "}\\par}\n";
        hasHeader_ = !shapes.empty();
    }

    // ---- a page whose text stands where it stood ----

    void write_in_places(const TextPage &page)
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
    void write_shapes(const TextPage &page, const PagePlaces &placed)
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
    std::string write_foot(const PagePlaces &placed, std::string &shapes)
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
    std::string text_of(const PlacedColumn &column, const std::string &frame)
    {
        std::string text;
        text.swap(rtf_);
        frame_ = frame;
        write_parts(column);
        frame_.clear();
        text.swap(rtf_);
        return text;
    }

    static bool ends_with_table(const PlacedPart &part)
    {
        return !part.columns.empty() || (part.block && !part.block->rows.empty());
    }

    void write_parts(const PlacedColumn &column)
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

    void write_placed(const PlacedPart &part, const PlacedColumn &column)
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

    void write_line_height(int percent) // of single lines
    {
        if (percent == 100)
            return;
        command("\\sl", percent * SINGLE_SPACING / 100);
        rtf_ += "\\slmult1";
    }

    // An empty paragraph, as low as one can be. Shapes may hang on it.
    void write_gap(int height, const std::string &shapes = "")
    {
        begin_paragraph(LEFT);
        command("\\sl-", std::max(height, TWIPS_PER_POINT));
        rtf_ += "\\slmult0{\\fs2 " + shapes + "}\\par\n";
    }

    void write_text_in_columns(const PlacedPart &part)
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

    // On the same page.
    void begin_section()
    {
        begin_paragraph(LEFT);
        rtf_ += "\\sl-20\\slmult0{\\fs2 }\\sect\\sectd\\sbknone";
        write_sheet(SECTION_SHEET);
    }

    // Cells without lines around them. What is below moves down when one of them grows.
    void write_side_by_side(const PlacedPart &part, const PlacedColumn &column)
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

    void end_cell() { rtf_ += depth_ > 1 ? "\\nestcell\n" : "\\cell\n"; }

    // A row inside a cell is described behind its text.
    void end_row(const std::string &row)
    {
        if (depth_ > 1)
            rtf_ += "{\\*\\nesttableprops" + row + "\\nestrow}{\\nonesttables\\par}\n";
        else
            rtf_ += "\\row\n";
    }

    // An empty paragraph that somebody may write into when there is room.
    void write_rule(const PlacedPart &part)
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

    void write_block(const PlacedPart &part, const PlacedColumn &column)
    {
        if (part.block->rule)
            return write_rule(part);
        if (part.space >= TWIPS_PER_POINT || breakBefore_)
            write_gap(part.space);
        write_table(*part.block, part.left);
        const bool last = depth_ == 0 && &part == &column.parts.back(); // nothing below has to keep its place
        write_picture(*part.block, column.right - column.left - part.left, part.left, part.top, last ? 0 : part.height);
    }

    // ---- paragraphs ----

    void begin_paragraph(int alignment)
    {
        static constexpr const char *ALIGNMENTS[] = {"\\ql", "\\qr", "\\qc", "\\qj"};
        rtf_ += "\\pard\\plain";
        afterTable_ = false;
        rtf_ += frame_;
        if (depth_ > 0)
            rtf_ += "\\intbl";
        if (depth_ > 1)
            command("\\itap", depth_);
        rtf_ += ALIGNMENTS[std::clamp(alignment, 0, 3)];
        if (breakBefore_)
            rtf_ += "\\pagebb";
        breakBefore_ = false;
    }

    void write_paragraph(const TextParagraph &paragraph, bool apart, bool aboveTable)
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

    void write_indents(const TextParagraph &paragraph)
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

    int width_of(const TextParagraph &paragraph) const
    {
        int64_t width = 0;
        for (const TextRun &run : paragraph.runs)
            width += ::text_width(run.text, run.style);
        return int(std::min<int64_t>(width * letter_size(paragraph.size()) * TWIPS_PER_POINT / 1000, INT_MAX));
    }

    void write_line_spacing(const TextParagraph &paragraph)
    {
        if (paragraph.lineSpacing >= 2)
            rtf_ += paragraph.lineSpacing == 2 ? "\\sl360\\slmult1" : "\\sl480\\slmult1";
    }

    // Of the mark behind a paragraph, whose line is as high as it wants.
    void write_mark_size(int size) { command("\\fs", 2 * size * scale_ / 100); }

    // Words of one style together.
    void write_runs(const TextParagraph &paragraph, int size, bool exactly = false)
    {
        const auto &runs = paragraph.runs;
        const int usual = paragraph.size();
        for (size_t i = 0; i < runs.size();) {
            const TextStyle &style = runs[i].style;
            rtf_ += '{';
            if (style.font > 0 && size_t(style.font) < document_.fonts.size())
                command("\\f", style.font);
            const int wanted = style.size == usual ? size : style.size;
            command("\\fs", 2 * (exactly ? std::min(wanted, size) : letter_size(wanted)) * scale_ / 100);
            rtf_ += style.bold ? "\\b" : "";
            rtf_ += style.italic ? "\\i" : "";
            rtf_ += style.underlined ? "\\ul" : "";
            if (style.color)
                command("\\cf", style.color & 15);
            if (const auto shade = shades_.find(style.ground); shade != shades_.end())
                command("\\chcbpat", shade->second);
            if (letterWidth_ != 100)
                command("\\charscalex", letterWidth_);
            rtf_ += ' ';
            for (; i < runs.size() && runs[i].style == style; ++i) {
                write_text(runs[i].text);
                const bool tabBehind = i == 0 && paragraph.item,
                           tabBefore = i + 1 < runs.size() && runs[i + 1].place && !runs[i + 1].text.starts_with(BLANK);
                if ((tabBehind || tabBefore) && runs[i].text.ends_with(' '))
                    rtf_.replace(rtf_.size() - 1, 1, "\\tab ");
            }
            rtf_ += '}';
        }
        write_mark_size(exactly ? size : letter_size(size));
    }

    // Sizes are measured to a point; those so near the document's own are meant to be that.
    int letter_size(int size) const
    {
        constexpr int UNKNOWN = 255;
        return size < SMALLEST_SIZE || size == UNKNOWN || std::abs(size - size_) <= 1 ? size_ : size;
    }

    void write_text(const std::string &text)
    {
        for (std::string_view rest = text; !rest.empty();)
            write_character(take_character(rest));
    }

    void write_character(char32_t character)
    {
        if (character == '\n') {
            rtf_ += "\\line ";
        } else if (character == '\t' || character == LEADER || character == BLANK) {
            rtf_ += "\\tab ";
        } else if (character == DIVISION) {
            rtf_ += "\\-";
        } else if (character == '\\' || character == '{' || character == '}') {
            (rtf_ += '\\') += char(character);
        } else if (character < 0x80) {
            if (character >= ' ')
                rtf_ += char(character);
        } else {
            utf16_units(character, [&](char16_t unit) { write_unit(unit, codePage_.byte(character)); });
        }
    }

    void write_unit(uint16_t unit, uint8_t byte)
    {
        constexpr const char *HEX = "0123456789abcdef";
        command("\\u", int16_t(unit));
        ((rtf_ += "\\'") += HEX[byte >> 4]) += HEX[byte & 15];
    }

    void write_table(const TextBlock &block, int left = 0)
    {
        if (block.rows.empty())
            return;
        if (afterTable_)
            write_gap(0); // else both would be one
        ++depth_;
        write_rows(block, left);
        --depth_;
        afterTable_ = true;
    }

    void write_rows(const TextBlock &block, int left)
    {
        const RtfTable table(block, document_.inPlaces ? INT_MAX : text_width());
        int top = in_twips(block.rect, resolution_).top;
        const bool middle = document_.inPlaces && fills_rows_in_middle(block.rows, top);
        const std::vector<CellSpaces> spaces = spaces_in(block, table);
        const int size = size_in(table);
        for (const TableRow &row : block.rows) {
            top += row.height;
            if (row.cells.empty())
                continue;
            const std::vector<int> edges = table.edges(row);
            const std::string head = row_head(block, row, edges, left, middle);
            lineHeight_ = document_.inPlaces ? line_height_in(row, size) : 100;
            if (depth_ == 1)
                rtf_ += head;
            for (size_t i = 0; i < row.cells.size(); ++i) {
                const int space = document_.inPlaces && !middle ? std::min(space_above(row.cells[i], top - row.height),
                                                                           spare_height(row, row.cells[i], table))
                                                                : 0;
                const bool inPlace = document_.inPlaces && row.cells.size() == spaces.size();
                write_cell(row.cells[i], table, edges[i] - (i ? edges[i - 1] : 0), space,
                           inPlace ? spaces[i] : CellSpaces{}, middle);
                end_cell();
            }
            end_row(head);
        }
        lineHeight_ = 100;
    }

    // Of its letters as they are written.
    int size_in(const RtfTable &table) const
    {
        return table.has_smaller_letters() ? table.size() : letter_size(table.size());
    }

    // Above the text of a cell: a row grows with it, and the last ones of a long table would go to another sheet.
    int spare_height(const TableRow &row, const std::vector<TextParagraph> &cell, const RtfTable &table) const
    {
        const int text = lines_in(cell) * line_height(size_in(table)) * lineHeight_ / 100;
        return row.height ? std::max(row.height - text, 0) : INT_MAX;
    }

    // As on the page, where the text of all cells has room enough.
    std::vector<CellSpaces> spaces_in(const TextBlock &block, const RtfTable &table) const
    {
        std::vector<CellSpaces> spaces = spaces_in_columns(block.rows, in_twips(block.rect, resolution_).left);
        for (const TableRow &row : block.rows) {
            const std::vector<int> edges = table.edges(row);
            for (size_t i = 0; row.cells.size() == spaces.size() && i < edges.size(); ++i) {
                const int room = RtfTable::CELL_GAP + table.spare_room(row.cells[i], edges[i] - (i ? edges[i - 1] : 0));
                spaces[i] = {std::min(spaces[i].left, room), std::min(spaces[i].right, room)};
            }
        }
        return spaces;
    }

    std::string row_head(const TextBlock &block, const TableRow &row, const std::vector<int> &edges, int left,
                         bool middle) const
    {
        std::string head = "\\trowd\\trgaph" + std::to_string(RtfTable::CELL_GAP);
        if (document_.inPlaces && row.height)
            head += "\\trrh" + std::to_string(row.height);
        head += block.alignment == CENTRE && !document_.inPlaces ? "\\trqc" : "\\trleft" + std::to_string(left);
        for (size_t i = 0; i < edges.size(); ++i) {
            const int rules = i < row.rules.size() ? row.rules[i] : row.rules.empty() ? ATM_RULES_ALL : 0;
            for (const auto &[rule, side] : SIDES) {
                if (rules & rule)
                    head += std::string("\\clbrdr") + side + "\\brdrs\\brdrw10";
            }
            if (middle)
                head += "\\clvertalc";
            if (const auto shade = shades_.find(i < row.shades.size() ? row.shades[i] : NO_SHADE);
                shade != shades_.end())
                head += "\\clcbpat" + std::to_string(shade->second);
            head += "\\cellx" + std::to_string(left + edges[i]);
        }
        return head + '\n';
    }

    void write_cell(const std::vector<TextParagraph> &cell, const RtfTable &table, int width, int space,
                    CellSpaces beside, bool middle)
    {
        if (cell.empty()) {
            begin_paragraph(LEFT);
            write_line_height(lineHeight_);
            write_mark_size(table.size());
        }
        for (const TextParagraph &paragraph : cell) {
            if (&paragraph != &cell.front())
                rtf_ += "\\par\n";
            if (paragraph.picture) {
                write_picture_in_cell(paragraph, width, middle);
                continue;
            }
            begin_paragraph(paragraph.alignment);
            if (space >= TWIPS_PER_POINT && &paragraph == &cell.front())
                command("\\sb", space);
            const bool right = paragraph.alignment == RIGHT, left = !right && paragraph.alignment != CENTRE;
            if (right && beside.right > 2 * RtfTable::CELL_GAP)
                command("\\ri", beside.right - RtfTable::CELL_GAP);
            const int indent = left && beside.left > 2 * RtfTable::CELL_GAP ? beside.left - RtfTable::CELL_GAP : 0;
            if (indent)
                command("\\li", indent);
            write_line_height(lineHeight_);
            letterWidth_ = table.letter_width(paragraph, width - indent);
            if (document_.inPlaces) // they take the room that they have on the page
                letterWidth_ = letterWidth_ * table.size() / size_in(table);
            write_runs(paragraph, table.size(), table.has_smaller_letters());
            letterWidth_ = 100;
        }
    }

    void write_picture_in_cell(const TextParagraph &paragraph, int width, bool middle)
    {
        put_out();
        const Picture picture = paragraph.picture();
        begin_paragraph(LEFT);
        if (picture.file.empty())
            return;
        const int room = width - 2 * RtfTable::CELL_GAP, spare = std::max(room - picture.widthTwips, 0);
        if (document_.inPlaces)
            command("\\li", std::clamp(paragraph.leftIndent - RtfTable::CELL_GAP, 0, spare));
        if (document_.inPlaces && !middle)
            command("\\sb", paragraph.spaceBefore);
        rtf_ += rtf_picture(picture, fit(picture, room, 0));
    }

    void write_picture(const TextBlock &block, int room, int left = 0, int top = 0, int height = 0)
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

    int text_width() const { return std::max(sheet_.paper.cx - sheet_.margins.left - sheet_.margins.right, 1); }

    // No wider than `across`, and no higher than the paper inside its margins, below `top`.
    SIZE fit(const Picture &picture, int across, int top) const
    {
        constexpr int LINES_AROUND = 200; // its paragraph and what stands behind it
        const double width = std::max(picture.widthTwips, 1), height = std::max(picture.heightTwips, 1);
        const int room =
            sheet_.paper.cy - std::max(top, int(sheet_.margins.top)) - sheet_.margins.bottom - LINES_AROUND;
        const double scale = std::min({1.0, std::max(across, 1) / width, std::max(room, LINES_AROUND) / height});
        return {std::max(int(width * scale), 1), std::max(int(height * scale), 1)};
    }

    const Document &document_;
    const Headings headings_;
    const Output &output_;
    const int size_;
    const RtfCodePage codePage_;
    Sheet sheet_; // in use
    std::string rtf_;
    int resolution_ = 1; // of the page
    int percent_ = 0;
    bool breakBefore_ = false;
    bool hasHeader_ = false;    // the section in use, with the shapes of its page
    bool afterTable_ = false;   // nothing has come behind it
    int depth_ = 0;             // of cells around what is written
    int letterWidth_ = 100;     // per cent
    int lineHeight_ = 100;      // of the cells of a row, per cent of single lines
    int scale_ = 100;           // of text that has to be smaller than on the page, per cent
    std::map<int, int> shades_; // their numbers in the table of colours
    std::string frame_;         // around what is written
};

} // namespace

void write_rtf(const Document &document, RtfFor system, const Output &output)
{
    RtfWriter(document, system, output).write();
}
