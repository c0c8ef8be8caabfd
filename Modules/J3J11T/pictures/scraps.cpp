// Scraps of drawings that were taken for letters.
//
// A few strokes of a photograph or a bar code may look like letters, many times larger than those of the text. They make no
// words, so the document shows their part of the page as it is.

#include <algorithm>
#include <cctype>

#include "lines/lines.h"
#include "pictures_in_text.h"
#include "rects.h"

namespace {

// A word or a number: large ones are a title, a price, or the number of a step. Among several, one has to be longer.
bool makes_words(const std::string &text)
{
    const int shortest = text.find(' ') == text.npos ? 3 : 4;
    int letters = 0;
    for (const char c : text) {
        const auto byte = static_cast<unsigned char>(c);
        letters = std::isalpha(byte) || byte >= 0xC0 ? letters + 1 : byte >= 0x80 ? letters : 0;
        if (letters >= shortest || std::isdigit(byte))
            return true;
    }
    return false;
}

// A word that was read in two cells is one: no space is as narrow as the white between its letters.
std::string with_words_joined(const TextLine &line)
{
    constexpr int NARROWEST_SHARE = 4; // of the line's height
    std::string text = text_of(line);
    for (size_t i = line.spaces.size(); i-- > 0;) {
        const auto &[at, place, from] = line.spaces[i];
        if (NARROWEST_SHARE * (place - from) < line.height && at <= text.size()) // which may have been cut
            text.erase(at - 1, 1);
    }
    return text;
}

} // namespace

bool is_scrap_of_drawing(const TextBlock &block, int usualSize)
{
    constexpr int LARGEST_TEXT = 4; // in usual sizes
    bool large = false;
    std::string text;
    for (const TextParagraph &paragraph : block.paragraphs) {
        for (const TextLine &line : paragraph.lines) {
            text += (text.empty() ? "" : " ") + text_of(line);
            large |= std::any_of(line.runs.begin(), line.runs.end(),
                                 [=](const TextRun &run) { return run.style.size > LARGEST_TEXT * usualSize; });
        }
    }
    return large && !makes_words(text);
}

bool holds_words(TextBlock &block)
{
    const std::vector<TextLine *> lines = lines_of(block);
    return std::any_of(lines.begin(), lines.end(),
                       [](const TextLine *line) { return makes_words(with_words_joined(*line)); });
}

bool is_unread(const TextBlock &block, int resolution)
{
    return block.paragraphs.empty() && block.rows.empty() && !block.picture && 2 * Width(block.rect) > resolution &&
           2 * Height(block.rect) > resolution;
}

// Strokes of the drawing that were read as the end or the beginning of a line beside it.
static bool cut_off(TextLine &line, const RECT &drawing)
{
    const int middle = line.baseline - line.height / 2;
    if (middle < drawing.top || middle >= drawing.bottom)
        return false;
    const std::vector<TextGap> gaps = line.spaces;
    for (const TextGap &gap : gaps) {
        if (gap.from <= drawing.left && gap.place >= drawing.left && line.right <= drawing.right) {
            cut_at(line, gap);
            return true;
        }
        if (gap.from <= drawing.right && gap.place >= drawing.right && line.left >= drawing.left) {
            line = cut_at(line, gap);
            return true;
        }
    }
    return false;
}

static RECT around(const std::vector<TextLine *> &lines)
{
    RECT all{};
    for (const TextLine *line : lines)
        all = Hull(all, {line->left, line->baseline - line->height, line->right, line->baseline + line->height / 4});
    return all;
}

// The frame of a chart may have been read with its words, as a letter many times higher and beyond its side.
static bool stands_on(const TextLine &line, const RECT &drawing)
{
    constexpr int MOST = 80; // per cent
    const int inside = std::min(line.right, drawing.right) - std::max(line.left, drawing.left);
    return line.baseline - line.height / 4 > drawing.top && line.baseline - line.height / 2 < drawing.bottom &&
           100 * inside >= MOST * (line.right - line.left);
}

RECT ground_of(const TextLine &line)
{
    const int h = line.height;
    return {line.left - h / 2, line.baseline - 3 * h / 2, line.right + h / 2, line.baseline + h / 2};
}

std::vector<RECT> take_labels(std::vector<TextBlock> &page, const RECT &drawing, const std::vector<RECT> &texts)
{
    std::vector<RECT> written;
    const auto is_text = [&](const TextLine &line) {
        const int x = line.left + line.height / 2, y = line.baseline - line.height / 2;
        return std::any_of(texts.begin(), texts.end(), [&](const RECT &text) { return Contains(text, {x, y, x, y}); });
    };
    for (TextBlock &block : page) {
        size_t taken = 0;
        for (TextParagraph &paragraph : block.paragraphs) {
            taken += std::erase_if(paragraph.lines, [&](const TextLine &line) {
                if (stands_on(line, drawing) && is_text(line))
                    written.push_back(ground_of(line));
                return stands_on(line, drawing) && !is_text(line);
            });
            for (TextLine &line : paragraph.lines)
                taken += cut_off(line, drawing);
        }
        std::erase_if(block.paragraphs, [](const TextParagraph &paragraph) { return paragraph.empty(); });
        if (taken)
            block.rect = around(lines_of(block.paragraphs));
    }
    return written;
}
