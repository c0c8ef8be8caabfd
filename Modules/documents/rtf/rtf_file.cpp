// RTF: paragraphs with their look, headings with the styles that word processors make a table of contents of, tables
// with merged cells, and pictures.

#include "rtf_writer.h"

namespace {

constexpr int FIRST_SHADE = 16; // in the table of colours, behind those of letters

} // namespace

void RtfWriter::write()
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

void RtfWriter::write_head()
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

void RtfWriter::add_color(int color)
{
    if (!shades_.emplace(color, FIRST_SHADE + int(shades_.size())).second)
        return;
    command("\\red", color >> 16);
    command("\\green", color >> 8 & 255);
    command("\\blue", color & 255);
    rtf_ += ';';
}

void write_rtf(const Document &document, RtfFor system, const Output &output)
{
    RtfWriter(document, system, output).write();
}
