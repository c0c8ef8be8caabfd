#include <algorithm>

#include "chr.h"
#include "document_reader.h"
#include "flow/flow.h"
#include "pictures/pictures_in_text.h"
#include "places/text_columns.h"
#include "rects.h"
#include "rules/rules.h"

namespace {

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

void DocumentReader::start_block(const AtmPage &header)
{
    const AtmZone zone = reader_.GetZone();
    block_ = &page_->emplace_back();
    block_->zone = int(page_->size());
    block_->rect = pixels(zone.rect);
    block_->paragraphs.emplace_back();
    style_ = TextStyle();
    lineOpen_ = false;
    if (zone.kind != AtmZone::Text)
        block_->alignment = alignment_between(zone.rect, header.rect.left, header.rect.right);
    if (zone.kind == AtmZone::Picture)
        make_picture(*block_);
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
    set_marks_apart(true);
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
                      lines_ == Lines::IN_PLACE ? Blocks::IN_PLACE : Blocks::FLOW);
    else
        keep_page_lines(*page_, header.language);
    put_pictures_in_cells(*page_, header.resolution);
    put_pictures_in_order(*page_);
    put_marks_in();
    return true;
}
