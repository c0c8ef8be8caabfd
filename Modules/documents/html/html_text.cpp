// The words of HTML paragraphs, with their looks.

#include <algorithm>
#include <string_view>
#include <utility>

#include "html_writer.h"
#include "measures/letter_widths.h"
#include "rects.h"
#include "utf8.h"

namespace {

// Of the fonts that letters are told to have.
const char *family_of(int font) { return font == 1 ? "sans-serif" : font >= 2 ? "monospace" : "serif"; }

// As wide as those that the places of a page are reckoned with.
std::string measured_family(int font)
{
    constexpr const char *NAMES[] = {"'Times New Roman'", "Arial", "'Courier New'"};
    return std::string(NAMES[std::clamp(font, 0, 2)]) + ", " + family_of(font);
}

// A host's own, without what ends a name in a style sheet, or the whole document.
std::string font_name(std::string_view given)
{
    std::string name;
    while (!given.empty())
        if (const char32_t c = take_character(given);
            c >= ' ' && std::u32string_view(U"'\"\\<>&").find(c) == std::u32string_view::npos)
            append_utf8(name, c);
    return name;
}

// Where the page divided its words, a browser may do so.
std::string with_soft_hyphens(std::string text)
{
    constexpr const char *SOFT_HYPHEN = "\u00AD";
    for (size_t at = text.find(DIVISION); at != text.npos; at = text.find(DIVISION, at))
        text.replace(at, 1, SOFT_HYPHEN);
    return text;
}

} // namespace

// Words of one style together.
void HtmlWriter::write_runs(std::span<const TextRun> runs, int size, bool heading)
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

std::string HtmlWriter::lines(const std::string &text) const
{
    std::string html = escape(text);
    for (size_t at = html.find('\n'); at != html.npos; at = html.find('\n', at + end_.size() + 4))
        html.insert(at, "<br" + end_);
    return html;
}

std::string HtmlWriter::in_style(std::string text, const TextStyle &style, bool heading, int size) const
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

int HtmlWriter::width_of(std::span<const TextRun> runs, int size)
{
    int64_t width = 0;
    for (const TextRun &run : runs)
        width += text_width(run.text, run.style);
    return int(width * size * 20 / 1000);
}

std::string HtmlWriter::escape(const std::string &text)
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

std::string HtmlWriter::family(int font) const
{
    const std::string usual = in_places() ? measured_family(font) : family_of(font);
    const std::string wanted = document_.fonts.size() == 1 ? font_name(document_.fonts.front()) : ""; // for all text
    return wanted.empty() ? usual : "'" + wanted + "', " + usual;
}

// Attributes of an element with this place and, in style sheets, this size of text.
std::string HtmlWriter::look(int alignment, int size, bool light, const std::string &more) const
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

std::string HtmlWriter::placed_at(const RECT &place)
{
    constexpr int THINNEST = 20; // twips
    return "left: " + points(place.left) + "; top: " + points(place.top) +
           "; width: " + points(std::max<int>(Width(place), THINNEST)) +
           "; height: " + points(std::max<int>(Height(place), THINNEST));
}
