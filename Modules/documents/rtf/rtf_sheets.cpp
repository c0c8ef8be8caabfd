// The paper of an RTF document, and its margins: of all pages as long as they are alike, else of a section.

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "document_numbers.h"
#include "places/page_places.h"
#include "rects.h"
#include "rtf_writer.h"

namespace {

constexpr SIZE USUAL_PAPER{11905, 16837};
constexpr int USUAL_MARGIN = 1440, LEAST_MARGIN = 360; // printers reach no further

constexpr std::array SECTION_SHEET = {"\\pgwsxn", "\\pghsxn", "\\marglsxn", "\\margtsxn", "\\margrsxn", "\\margbsxn"};

} // namespace

// Pages of another size are sections of their own; others only begin with a break.
void RtfWriter::begin_page(size_t page)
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

// Of the page and all that follow on such paper: a title stands far inside the margins of the text behind it.
RtfWriter::Sheet RtfWriter::sheet_from(size_t page) const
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
    Sheet sheet{
        paper,
        {margin(least.left, paper.cx / 3), margin(least.top, paper.cy / 3), margin(least.right, paper.cx / 3), bottom}};
    if (document_.inPlaces && !is_usual_paper(paper))
        make_room(page, sheet);
    return sheet;
}

SIZE RtfWriter::paper_of(const TextPage &page)
{
    return page.paper.cx > 0 && page.paper.cy > 0 ? page.paper : USUAL_PAPER;
}

bool RtfWriter::same_paper(const TextPage &a, const TextPage &b)
{
    constexpr int SAME = 144; // twips
    return std::abs(paper_of(a).cx - paper_of(b).cx) < SAME && std::abs(paper_of(a).cy - paper_of(b).cy) < SAME;
}

bool RtfWriter::is_usual_paper(const SIZE &paper)
{
    constexpr int SAME = 144; // twips
    const int width = std::min(paper.cx, paper.cy), height = std::max(paper.cx, paper.cy);
    return std::any_of(std::begin(DOCUMENT_PAPERS), std::end(DOCUMENT_PAPERS), [=](const SIZE &usual) {
        return std::abs(usual.cx - width) < SAME && std::abs(usual.cy - height) < SAME;
    });
}

// Scans that were cut around their text have no room for what the document's fonts need more of it. What is no sheet of
// paper may as well be higher.
void RtfWriter::make_room(size_t page, Sheet &sheet) const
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

void RtfWriter::write_sheet(const std::array<const char *, 6> &names)
{
    const auto &[paper, margins] = sheet_;
    const int values[] = {paper.cx, paper.cy, margins.left, margins.top, margins.right, margins.bottom};
    for (size_t i = 0; i < names.size(); ++i)
        command(names[i], values[i]);
}

void RtfWriter::write_section()
{
    rtf_ += "\\sect\\sectd";
    write_sheet(SECTION_SHEET);
    rtf_ += sheet_.paper.cx > sheet_.paper.cy ? "\\lndscpsxn\n" : "\n";
}

// On the same page.
void RtfWriter::begin_section()
{
    begin_paragraph(LEFT);
    rtf_ += "\\sl-20\\slmult0{\\fs2 }\\sect\\sectd\\sbknone";
    write_sheet(SECTION_SHEET);
}

// Around all pages or none: it belongs to the paper.
void RtfWriter::write_frame()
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

// No higher than a line has to be.
void RtfWriter::write_header(const std::string &shapes)
{
    rtf_ += "\\headery0{\\header\\pard\\plain\\sl-20\\slmult0{\\fs2 " + shapes + "}\\par}\n";
    hasHeader_ = !shapes.empty();
}
