// Pictures of HTML documents: in the text, behind it, and in the cells of tables.

#include <algorithm>

#include "html_writer.h"
#include "pictures.h"

namespace {

std::string base64(std::string_view bytes)
{
    static constexpr char DIGITS[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
    std::string text;
    text.reserve((bytes.size() + 2) / 3 * 4);
    for (size_t i = 0; i < bytes.size(); i += 3) {
        const auto byte = [&](size_t at) { return at < bytes.size() ? uint32_t(uint8_t(bytes[at])) : 0; };
        const uint32_t group = byte(i) << 16 | byte(i + 1) << 8 | byte(i + 2);
        for (int shift = 18; shift >= 0; shift -= 6)
            text += DIGITS[group >> shift & 63];
    }
    for (size_t missing = (3 - bytes.size() % 3) % 3; missing > 0; --missing)
        text[text.size() - missing] = '=';
    return text;
}

} // namespace

void HtmlWriter::write_picture(const TextBlock &block)
{
    if (!block.picture)
        return;
    put_out(); // a page of pictures is long
    const Picture picture = block.picture();
    if (picture.file.empty())
        return;
    html_ += "<p" + look(in_places() ? 0 : block.alignment, size_) + "><img" + source_of(picture) + width_of(picture) +
             end_ + "</p>\n";
}

void HtmlWriter::write_picture_behind(const TextBlock &block)
{
    const Picture picture = block.picture ? block.picture() : Picture();
    if (picture.file.empty())
        return;
    html_ += "<img" + source_of(picture) + " style=\"position: absolute; z-index: -1; " +
             placed_at(in_twips(block.rect, resolution_)) + "\">\n";
    put_out();
}

void HtmlWriter::write_picture_in_cell(const TextParagraph &paragraph)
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

std::string HtmlWriter::source_of(const Picture &picture)
{
    return std::string(" src=\"data:image/") + (picture.jpeg ? "jpeg" : "png") + ";base64," + base64(picture.file) +
           "\" alt=\"Picture\"";
}

std::string HtmlWriter::width_of(const Picture &picture) const
{
    constexpr int TWIPS_PER_PIXEL = 15; // of a screen
    return level_ == HtmlLevel::HTML_2
               ? ""
               : " width=\"" + std::to_string(std::max(picture.widthTwips / TWIPS_PER_PIXEL, 1)) + "\"";
}
