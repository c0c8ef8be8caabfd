// What a document shows as pictures: drawings among the text, text on pictures, stamps over text.

#include <algorithm>
#include <utility>

#include "document_reader.h"
#include "lines/lines.h"
#include "pictures/pictures_in_text.h"
#include "rects.h"
#include "stamps_over_print.h"

namespace {

// Else it is strokes of a picture, or words that would be written over what a person could read.
bool is_read_well(TextBlock &block)
{
    int letters = 0, suspect = 0;
    for (const TextLine *line : lines_of(block)) {
        letters += line->letters;
        suspect += line->suspect;
    }
    return holds_words(block) && 4 * suspect <= letters;
}

} // namespace

void DocumentReader::make_picture(TextBlock &block)
{
    if (pictures_)
        block.picture = [pictures = pictures_, page = header_, rect = block.rect] { return pictures->cut(page, rect); };
}

void DocumentReader::keep_drawings(TextPage &page)
{
    const int usualSize = page.size();
    for (TextBlock &block : page.blocks) {
        if (!pictures_ || !(is_scrap_of_drawing(block, usualSize) || is_unread(block, page.resolution)))
            continue;
        block.paragraphs.clear();
        make_picture(block);
    }
}

// The ruling lines in a drawing are part of it, and so are smaller pictures, panels, and what looks like a table. It stands in the
// text like any picture, unless other text runs through its place.
void DocumentReader::add_drawings()
{
    for (const RECT &drawing : std::exchange(drawings_, {})) {
        if (!pictures_ || !pictures_->wanted())
            continue;
        const auto is_part = [&](const RECT &rect) { return 10 * Area(Intersect(rect, drawing)) > 9 * Area(rect); };
        std::erase_if(rules_, is_part);
        const bool isSeen = pictures_->can_cut(header_);
        std::erase_if(*page_, [&](const TextBlock &part) {
            return part.picture ? 2 * Area(Intersect(part.rect, drawing)) > Area(part.rect)
                                : isSeen && !part.rows.empty() && is_part(part.rect);
        });
        const auto shows = [&](const TextBlock &part) {
            return part.picture && 10 * Area(Intersect(part.rect, drawing)) > 9 * Area(drawing);
        };
        if (std::any_of(page_->begin(), page_->end(), shows)) // print that nobody could read, with more around it
            continue;
        std::vector<RECT> written;
        if (isSeen) {
            std::erase_if(shades_, [&](const Panel &shade) { // some slices of a pie look like one
                return 4 * Area(Intersect(shade.rect, drawing)) > 3 * Area(shade.rect);
            });
            written = take_labels(*page_, drawing, textsOnDrawings_);
        }
        const bool isCrossed = std::any_of(page_->begin(), page_->end(), [&](const TextBlock &other) {
            return Overlap(other.rect, drawing) && !(other.paragraphs.empty() && other.rows.empty());
        });
        TextBlock &block = page_->emplace_back();
        block.rect = drawing;
        block.behind = isCrossed;
        block.picture = [pictures = pictures_, page = header_, drawing, written] {
            return pictures->cut(page, drawing, written);
        };
    }
}

// A panel on which nobody wrote a word is a picture in pale shades.
void DocumentReader::keep_pale_pictures()
{
    std::erase_if(shades_, [this](const Panel &shade) {
        std::vector<TextBlock *> inside;
        for (TextBlock &block : *page_) {
            if (2 * Area(Intersect(block.rect, shade.rect)) > Area(block.rect) && !block.picture)
                inside.push_back(&block);
        }
        if (!pictures_ || inside.empty() ||
            std::any_of(inside.begin(), inside.end(), [](TextBlock *block) { return holds_words(*block); }))
            return false;
        for (TextBlock *block : inside)
            *block = {.zone = block->zone};
        inside.front()->rect = shade.rect;
        make_picture(*inside.front());
        return true;
    });
}

// Text that stands on a picture is written on it, in white where it is dark.
void DocumentReader::put_text_on_pictures()
{
    constexpr int WHITE = 15, NEAR_SHARE = 20; // of an inch
    for (TextBlock &picture : *page_) {
        std::vector<RECT> texts;
        bool holdsText = false;
        for (TextBlock &block : *page_) {
            if (!picture.picture || block.picture ||
                !Contains(Widened(picture.rect, header_->resolution / NEAR_SHARE), block.rect))
                continue;
            holdsText |= !lines_of(block).empty();
            const bool isKnown = std::ranges::any_of( // however rare a name is
                textsOnDrawings_, [&](const RECT &text) { return 2 * Area(Intersect(text, block.rect)) > Area(text); });
            if (!isKnown && !is_read_well(block) && pictures_->can_cut(header_)) { // the picture shows it as it is
                block.paragraphs.clear();
                continue;
            }
            for (TextLine *line : lines_of(block)) {
                texts.push_back(ground_of(*line));
                if (!pictures_->is_dark(header_, texts.back()))
                    continue;
                for (TextRun &run : line->runs)
                    run.style.color = WHITE;
            }
        }
        if (!holdsText)
            continue;
        picture.behind = true;
        picture.picture = [pictures = pictures_, page = header_, rect = picture.rect, texts] {
            return pictures->cut(page, rect, texts);
        };
    }
}

// Where there are no pictures, a block in the same place holds their words. It may be empty, but is no picture of the page.
void DocumentReader::drop_words_of_stamps()
{
    if (stamps_.empty() || !pictures_ || !pictures_->wanted() || !pictures_->can_cut(header_))
        stamps_.clear();
    std::erase_if(*page_, [&](TextBlock &block) {
        const auto stamp =
            std::ranges::find_if(stamps_, [&](const RECT &place) { return is_zone_of_stamp(block.rect, place); });
        if (stamp == stamps_.end())
            return false;
        const auto is_on_stamp = [&](const TextLine &line) {
            return Overlap({line.left, line.baseline - line.height, line.right, line.baseline}, *stamp);
        };
        const auto drop_words = [&](std::vector<TextParagraph> &text) {
            for (TextParagraph &paragraph : text)
                std::erase_if(paragraph.lines, is_on_stamp);
            std::erase_if(text, [](const TextParagraph &paragraph) { return paragraph.empty(); });
        };
        drop_words(block.paragraphs);
        for (TableRow &row : block.rows)
            std::ranges::for_each(row.cells, drop_words);
        return lines_of(block).empty(); // those of a zone that the host has deleted are there, too
    });
}

// Behind the text that they were put on.
void DocumentReader::add_stamps()
{
    for (const RECT &stamp : std::exchange(stamps_, {})) {
        TextBlock &block = page_->emplace_back();
        block.rect = stamp;
        block.behind = true;
        block.picture = [pictures = pictures_, page = header_, stamp] { return pictures->cut_stamp(page, stamp); };
    }
}

void DocumentReader::color_shades()
{
    const auto is_grey = [](int color) { return color == (color & 255) * 0x10101; };
    for (Panel &shade : shades_) {
        if (pictures_ && pictures_->wanted() && is_grey(shade.color))
            shade.color = pictures_->color_of(header_, shade.rect, shade.color);
    }
}
