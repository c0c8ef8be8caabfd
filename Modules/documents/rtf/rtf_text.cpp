// The text of RTF paragraphs, with its looks.
//
// A character outside ASCII is written as \uN with its byte in a code page behind it, for programs that know no \u:
// the code page is the one that holds most of the text.

#include <algorithm>
#include <cstdlib>

#include "rtf_writer.h"
#include "utf8.h"

namespace {

constexpr int SINGLE_SPACING = 240; // as line heights are told

} // namespace

void RtfWriter::begin_paragraph(int alignment)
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

// `percent` of single lines.
void RtfWriter::write_line_height(int percent)
{
    if (percent == 100)
        return;
    command("\\sl", percent * SINGLE_SPACING / 100);
    rtf_ += "\\slmult1";
}

// An empty paragraph, as low as one can be. Shapes may hang on it.
void RtfWriter::write_gap(int height, const std::string &shapes)
{
    begin_paragraph(LEFT);
    command("\\sl-", std::max(height, TWIPS_PER_POINT));
    rtf_ += "\\slmult0{\\fs2 " + shapes + "}\\par\n";
}

// Words of one style together.
void RtfWriter::write_runs(const TextParagraph &paragraph, int size, bool exactly)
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
int RtfWriter::letter_size(int size) const
{
    constexpr int UNKNOWN = 255;
    return size < SMALLEST_SIZE || size == UNKNOWN || std::abs(size - size_) <= 1 ? size_ : size;
}

void RtfWriter::write_text(const std::string &text)
{
    for (std::string_view rest = text; !rest.empty();)
        write_character(take_character(rest));
}

void RtfWriter::write_character(char32_t character)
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

void RtfWriter::write_unit(uint16_t unit, uint8_t byte)
{
    constexpr const char *HEX = "0123456789abcdef";
    command("\\u", int16_t(unit));
    ((rtf_ += "\\'") += HEX[byte >> 4]) += HEX[byte & 15];
}
