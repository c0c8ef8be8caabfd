#include "document_reader.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <utility>

#include "chr.h"
#include "lines/lines.h"
#include "looks.h"
#include "page_extras.h"
#include "places/text_columns.h"
#include "rects.h"
#include "stamps_over_print.h"
#include "utf8.h"

namespace {

constexpr int WIDE_GAP = 3; // heights of a letter

// Of the text at a tab stop: left, right, centred, decimal.
int alignment_of_tab(int kind)
{
    static constexpr int ALIGNMENTS[] = {0, 1, 2, 1};
    return kind >= 0 && kind < 4 ? ALIGNMENTS[kind] : 0;
}

// Paper and margins as the page has them.
void set_paper(TextPage &page, const AtmPage &header)
{
    page.paper = {PixelsToTwips(header.width, header.resolution), PixelsToTwips(header.height, header.resolution)};
    const RECT &text = header.rect;
    if (!Empty(text))
        page.margins = {text.left, text.top, page.paper.cx - text.right, page.paper.cy - text.bottom};
    page.resolution = header.resolution;
}

// Ruling lines and pictures may reach further than the text that the margins were measured by.
void make_room(TextPage &page)
{
    RECT &margins = page.margins;
    for (const TextBlock &block : page.blocks) {
        if (Empty(block.rect)) // its words are in a picture
            continue;
        margins.left = std::min(margins.left, PixelsToTwips(block.rect.left, page.resolution));
        margins.right = std::min(margins.right, page.paper.cx - PixelsToTwips(block.rect.right, page.resolution));
        margins.bottom = std::min(margins.bottom, page.paper.cy - PixelsToTwips(block.rect.bottom, page.resolution));
    }
}

// Whether text stands on a panel or a picture. Beside text that runs through columns an office program draws these over it.
bool has_grounds(const TextPage &page)
{
    constexpr int THINNEST_SHARE = 10; // of an inch; less is a line
    const int thinnest = page.resolution / THINNEST_SHARE;
    return std::any_of(page.panels.begin(), page.panels.end(),
                       [=](const Panel &panel) {
                           return !panel.inTable && std::min(Width(panel.rect), Height(panel.rect)) > thinnest;
                       }) ||
           std::any_of(page.blocks.begin(), page.blocks.end(), [](const TextBlock &block) { return block.behind; });
}

uint32_t lcid_of(int language)
{
    LANGINFO info{};
    return language >= 0 && ChrGetLanguageInfo(language, &info) == ZOV_OK ? info.lcid : 0;
}

} // namespace

// ---- marks ----

void DocumentReader::add_mark(char16_t character)
{
    add_color();
    append_utf8((lineOpen_ ? paragraph().lines.back().marks : marks_).back().text, character);
}

// Makes sure that the last mark stands here and has the colour of now.
void DocumentReader::add_color()
{
    hasMarks_ = true;
    std::vector<TextMark> &marks = lineOpen_ ? paragraph().lines.back().marks : marks_;
    size_t at = 0;
    if (lineOpen_) {
        for (const TextRun &run : paragraph().lines.back().runs)
            at += run.text.size();
    }
    const int color = colors_.empty() ? 0 : colors_.back();
    if (marks.empty() || marks.back().at != at || marks.back().color != color)
        marks.push_back({at, color, ""});
}

// Gives the paragraph the texts that no line came for; false when there are none.
bool DocumentReader::take_marks(TextParagraph &paragraph)
{
    paragraph.marks = std::exchange(marks_, {});
    std::erase_if(paragraph.marks, [](const TextMark &mark) { return mark.text.empty(); });
    return !paragraph.marks.empty();
}

void DocumentReader::set_marks_apart()
{
    TextParagraph paragraph;
    if (!take_marks(paragraph))
        return;
    TextBlock block;
    block.paragraphs.push_back(std::move(paragraph));
    marksApart_.emplace_back(page_->size(), std::move(block));
}

void DocumentReader::put_marks_in()
{
    if (!std::exchange(hasMarks_, false))
        return;
    for (; !marksApart_.empty(); marksApart_.pop_back())
        page_->insert(page_->begin() + std::ptrdiff_t(marksApart_.back().first), std::move(marksApart_.back().second));
    put_marks(*page_);
}

// ---- text ----

void DocumentReader::add_letter(const LETTER &letter)
{
    if (IsAtmMark(letter)) {
        add_mark(I2U(letter.code));
        return;
    }
    auto &lines = paragraph().lines;
    if (!lineOpen_) {
        lines.emplace_back();
        if (hasMarks_) {
            add_color();
            lines.back().marks = std::exchange(marks_, {});
        }
        lines.back().left = letter.left;
        lines.back().first = letter.code;
    }
    TextLine &line = lines.back();
    firstWord_ = (firstWord_ || !lineOpen_) && letter.code != CHR_SPACE;
    lineOpen_ = true;
    if (letter.code != CHR_SPACE) {
        if (!line.runs.empty() && line.runs.back().text.back() == ' ') {
            const int gap = letter.left - line.right;
            line.lastApart = gap > 2 * letter.height;
            line.spaces.push_back({text_of(line).size(), letter.left, line.right});
            if (gap > WIDE_GAP * line.height)
                line.gaps.push_back(line.spaces.back());
            if (line.right == line.left + line.firstWord)
                line.firstGap = gap;
        }
        line.right = letter.left + letter.width;
        line.baseline = letter.top + letter.baseline;
        line.height = std::max<int>(line.height, letter.height);
        line.last = letter.code;
        ++line.letters;
        line.suspect += (letter.doubt & LETTER_DOUBT_WORD) != 0;
        if (firstWord_)
            line.firstWord = line.right - line.left;
    }
    if (line.runs.empty() || !(line.runs.back().style == style_))
        line.runs.push_back({style_, ""});
    char16_t character = 0;
    ChrConv2Unicode(letter.code, &character);
    append_utf8(line.runs.back().text, character);
    if (firstWord_)
        line.start += character;
    if (letter.code == CHR_SPACE)
        line.end.clear();
    else
        line.end += character;
}

void DocumentReader::add_hyphen(const LETTER &hyphen)
{
    if (!lineOpen_ || paragraph().lines.back().last == CHR_HYPHEN) { // a dash
        add_letter(hyphen);
        return;
    }
    TextLine &line = paragraph().lines.back();
    line.divided = line.runs.back().text.back() != ' ';
    if (!line.divided)
        add_letter(hyphen);
    line.right = hyphen.left + hyphen.width;
}

void DocumentReader::end_paragraph()
{
    lineOpen_ = false;
    if (!paragraph().empty())
        block_->paragraphs.emplace_back();
}

void DocumentReader::start_row(const std::vector<int> &fields)
{
    if (block_->rows.empty())
        block_->rows.emplace_back();
    constexpr int WIDEST = 100000; // twips; no paper is wider
    if (fields.size() > 1)
        block_->rows.back().height = std::clamp(fields[1], 0, WIDEST);
    std::vector<int> &widths = block_->rows.back().widths;
    widths.clear();
    for (size_t i = 2; i < fields.size(); ++i)
        widths.push_back(std::clamp(fields[i], 0, WIDEST));
}

// In tables a hyphen that divides a word is a letter like others.
void DocumentReader::end_cell_line()
{
    lineOpen_ = false;
    if (paragraph().lines.empty())
        return;
    TextLine &line = paragraph().lines.back();
    std::string &text = line.runs.back().text;
    line.divided = line.last == CHR_HYPHEN && line.end.size() > 1 && text.size() > 1 && text.back() == '-';
    if (line.divided) {
        text.pop_back();
        line.end.pop_back();
    }
}

void DocumentReader::end_cell(bool row)
{
    end_paragraph();
    if (!take_marks(paragraph()))
        block_->paragraphs.pop_back(); // the open one is empty
    block_->rows.back().cells.push_back(std::move(block_->paragraphs));
    block_->paragraphs.assign(1, {});
    if (row)
        block_->rows.emplace_back();
}

void DocumentReader::text_record(const std::string &tag)
{
    if (tag == "ZOV") {
        add_letter(reader_.GetLetter());
    } else if (tag == "SHL") {
        add_hyphen(reader_.GetHyphen());
    } else if (tag == "BNP") {
        const AtmParagraph layout = reader_.GetParagraph();
        end_paragraph();
        paragraph().alignment = layout.alignment;
        paragraph().apart = layout.spaceBefore > 0;
        paragraph().firstIndent = layout.firstIndent;
        paragraph().lineSpacing = layout.lineSpacing;
    } else {
        record(tag);
    }
}

void DocumentReader::record(const std::string &tag)
{
    const std::vector<int> fields = reader_.GetNumbers();
    if (tag == "BCL" || tag == "ECL") {
        if (tag == "BCL")
            colors_.push_back(fields.empty() ? 0 : fields[0] & 15);
        else if (!colors_.empty())
            colors_.pop_back();
        add_color();
        return;
    }
    if (take_look(style_, tag, fields))
        return;
    if (tag == "SFF" && fields.size() > 1)
        style_.font = font_of(fields[0] == 1, fields[1] == 1);
    else if (tag == "SNL")
        lineOpen_ = false;
    else if (tag == "HNL")
        block_->rows.empty() ? end_paragraph() : end_cell_line();
    else if (tag == "CEL")
        start_row(fields);
    else if (tag == ATM_RULES && !block_->rows.empty())
        block_->rows.back().rules = fields;
    else if (tag == ATM_PAGE_RULE && fields.size() == 4)
        add_rule(pixels({fields[0], fields[1], fields[2], fields[3]}));
    else if (tag == ATM_SHADE && fields.size() > 4)
        shades_.push_back(panel_of(pixels({fields[0], fields[1], fields[2], fields[3]}), fields));
    else if (tag == "NTB" && fields.size() > 2 && paragraph().lines.empty())
        paragraph().alignment = alignment_of_tab(fields[2]);
    else if (tag == ATM_DRAWING && fields.size() == 4)
        drawings_.push_back(pixels({fields[0], fields[1], fields[2], fields[3]}));
    else if (tag == ATM_TEXT_ON_DRAWING && fields.size() == 4)
        textsOnDrawings_.push_back(pixels({fields[0], fields[1], fields[2], fields[3]}));
    else if (tag == ATM_STAMP && fields.size() == 4)
        stamps_.push_back(pixels({fields[0], fields[1], fields[2], fields[3]}));
    else if ((tag == "NEC" || tag == "NCR") && !block_->rows.empty())
        end_cell(tag == "NCR");
}

RECT DocumentReader::pixels(const RECT &twips) const
{
    const auto pixels = [this](int length) { return TwipsToPixels(length, header_->resolution); };
    return {pixels(twips.left), pixels(twips.top), pixels(twips.right), pixels(twips.bottom)};
}

// The thinnest ones may have lost their thickness on the way.
void DocumentReader::add_rule(const RECT &rule)
{
    rules_.push_back({rule.left, rule.top, std::max(rule.right, rule.left + 1), std::max(rule.bottom, rule.top + 1)});
}

void DocumentReader::start_block(const AtmPage &header)
{
    const AtmZone zone = reader_.GetZone();
    block_ = &page_->emplace_back();
    block_->rect = pixels(zone.rect);
    block_->paragraphs.emplace_back();
    style_ = TextStyle();
    lineOpen_ = false;
    if (zone.kind != AtmZone::Text)
        block_->alignment = place_of(zone.rect, header.rect.left, header.rect.right);
    if (zone.kind == AtmZone::Picture)
        make_picture(*block_);
}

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
            *block = TextBlock();
        inside.front()->rect = shade.rect;
        make_picture(*inside.front());
        return true;
    });
}

// Else it is strokes of a picture, or words that would be written over what a person could read.
static bool is_read_well(TextBlock &block)
{
    int letters = 0, suspect = 0;
    for (const TextLine *line : lines_of(block)) {
        letters += line->letters;
        suspect += line->suspect;
    }
    return holds_words(block) && 4 * suspect <= letters;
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

bool DocumentReader::read_page(Document &document)
{
    std::string tag = reader_.GetTag();
    if (tag.empty())
        return false;
    if (tag != "PDT")
        throw AtmError{ZOV_TXT_RESULT_FILE};
    const auto read = std::make_shared<AtmPage>(reader_.GetPage());
    AtmPage &header = *read;
    header_ = read;
    TextPage &page = document.pages.emplace_back();
    set_paper(page, header);
    document.inPlaces = lines_ == Lines::IN_PLACE;
    if (!document.language)
        document.language = lcid_of(header.language);
    page_ = &page.blocks;
    block_ = nullptr;
    for (tag = reader_.GetTag(); tag != "EOP"; tag = reader_.GetTag()) {
        if (tag == "APO") {
            set_marks_apart();
            start_block(header);
        } else if (tag.empty() || (!block_ && tag != "ZOV")) {
            throw AtmError{ZOV_TXT_RESULT_FILE};
        } else if (!block_) {
            const LETTER letter = reader_.GetLetter();
            if (!IsAtmMark(letter))
                throw AtmError{ZOV_TXT_RESULT_FILE};
            add_letter(letter);
        } else if (tag == ATM_CLEARED) {
            header.cleared.push_back(reader_.GetCleared());
        } else {
            text_record(tag);
        }
    }
    reader_.SkipRecord();
    set_marks_apart();
    for (TextBlock &block : *page_) { // what stayed open is empty
        if (!block.paragraphs.empty() && block.paragraphs.back().empty())
            block.paragraphs.pop_back();
        if (!block.rows.empty() && block.rows.back().cells.empty())
            block.rows.pop_back();
    }
    drop_words_of_stamps();
    keep_pale_pictures();
    keep_drawings(page);
    add_drawings();
    const auto is_picture = [](const TextBlock &block) { return bool(block.picture); };
    if (pictures_ && pictures_->wanted() && std::any_of(page_->begin(), page_->end(), is_picture) &&
        pictures_->can_cut(header_)) // which takes as long as loading the page
        clear_cells_under_pictures(*page_);
    if (lines_ == Lines::IN_PLACE && pictures_ && pictures_->wanted())
        put_text_on_pictures();
    textsOnDrawings_.clear();
    add_stamps();
    if (lines_ == Lines::IN_PLACE) {
        color_shades();
        put_shades_behind(page, shades_);
        make_boxes(page, rules_);
        put_rules_in(*page_, rules_, header.resolution);
        make_room(page);
    }
    rules_.clear();
    shades_.clear();
    if (lines_ == Lines::IN_PLACE && !has_grounds(page))
        find_text_columns(page.blocks, header.resolution);
    if (lines_ != Lines::STAY)
        let_text_flow(*page_, header.language, header.resolution,
                      lines_ == Lines::IN_PLACE ? Blocks::STAY : Blocks::FLOW);
    else
        keep_page_lines(*page_, header.language);
    put_marks_in();
    put_pictures_in_cells(*page_, header.resolution);
    put_pictures_in_order(*page_);
    return true;
}
