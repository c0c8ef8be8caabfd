#include "intermediate_reader.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "chr.h"
#include "flow/flow.h"
#include "icf_picture.h"
#include "line_lengths.h"
#include "pictures/pictures_in_text.h"
#include "places/text_columns.h"

namespace {

// The recognition language; of one of its national forms where the document names another.
int language_of(uint32_t lcid)
{
    constexpr uint32_t PRIMARY = 0x3FF;
    LANGINFO info{};
    int similar = -1;
    for (int32_t language = 0; lcid && ChrGetLanguageInfo(language, &info) == ZOV_OK; ++language) {
        if (info.lcid == lcid)
            return language;
        if (similar < 0 && (info.lcid & PRIMARY) == (lcid & PRIMARY))
            similar = language;
    }
    return similar;
}

} // namespace

const IntermediateReader::Row IntermediateReader::ROWS[] = {
    {"FDT", &IntermediateReader::fonts},
    {"SFL", &IntermediateReader::page_length},
    {"PGW", &IntermediateReader::page_width},
    {"RSM", &IntermediateReader::side_margins},
    {"STP", &IntermediateReader::top_margin},
    {"SBP", &IntermediateReader::bottom_margin},
    {"SLG", &IntermediateReader::language},
    {"RSP", &IntermediateReader::line_spacing},
    {"ERJ", &IntermediateReader::alignment<0>},
    {"BRA", &IntermediateReader::alignment<1>},
    {"BCA", &IntermediateReader::alignment<2>},
    {"BRJ", &IntermediateReader::alignment<3>},
    {"IPS", &IntermediateReader::indents},
    {"SBF", &IntermediateReader::space_before},
    {"SPF", &IntermediateReader::font},
    {"BBT", &IntermediateReader::style<&TextStyle::bold, true>},
    {"EBT", &IntermediateReader::style<&TextStyle::bold, false>},
    {"ITO", &IntermediateReader::style<&TextStyle::italic, true>},
    {"ITF", &IntermediateReader::style<&TextStyle::italic, false>},
    {"BUL", &IntermediateReader::style<&TextStyle::underlined, true>},
    {"EUL", &IntermediateReader::style<&TextStyle::underlined, false>},
    {"BCL", &IntermediateReader::begin_colour},
    {"ECL", &IntermediateReader::end_colour},
    {"RUL", &IntermediateReader::ruler},
    {"TAB", &IntermediateReader::tab},
    {"SNL", &IntermediateReader::line_end},
    {"HNL", &IntermediateReader::paragraph_end},
    {"SHC", &IntermediateReader::soft_hyphen},
    {"XCS", &IntermediateReader::extended_character},
    {ICF_ZONE_PLACE, &IntermediateReader::zone_place},
    {ICF_CELL_WIDTHS, &IntermediateReader::cell_widths},
    {"APO", &IntermediateReader::frame},
    {"APF", &IntermediateReader::frame_end},
    {"PDS", &IntermediateReader::picture_size},
    {"PCT", &IntermediateReader::picture},
    {"CDS", &IntermediateReader::columns},
    {"BRO", &IntermediateReader::row},
    {"CRL", &IntermediateReader::rules},
    {"BCO", &IntermediateReader::cell},
    {"HCB", &IntermediateReader::cell_end},
    {"ECM", &IntermediateReader::cell_end},
};

// ---- pages ----

bool IntermediateReader::read_page(Document &document)
{
    if (ended_)
        return false;
    document_ = &document;
    TextPage &page = document.pages.emplace_back();
    TextBuilder text(page.blocks);
    text_ = &text;
    if (std::exchange(recordWaits_, false))
        record();
    bool complete = false;
    while (!complete) {
        switch (stream_.next()) {
        case IcfStream::END: complete = ended_ = true; break;
        case IcfStream::CHARACTER:
            if (!std::exchange(skipSubstitute_, false))
                add(codePage_[stream_.character()]);
            break;
        case IcfStream::RECORD:
            document.pageBreaks |= stream_.tag() == "HNP";
            recordWaits_ = begins_page() && !page.blocks.empty();
            complete = recordWaits_ || stream_.tag() == "HNP";
            if (!complete)
                record();
        }
    }
    text.finish();
    page.paper = paper_;
    page.margins = {margins_.left, margins_.top, paper_.cx - right_edge(), margins_.bottom};
    page.resolution = PIXELS_PER_INCH;
    if (document.inPlaces)
        find_text_columns(page.blocks, PIXELS_PER_INCH);
    let_text_flow(page.blocks, language_of(document.language), PIXELS_PER_INCH,
                  document.inPlaces ? Blocks::IN_PLACE : Blocks::FLOW);
    put_marks(page.blocks);
    put_pictures_in_order(page.blocks);
    return true;
}

// Without page breaks a page is known by its settings.
bool IntermediateReader::begins_page() const
{
    constexpr const char *SETTINGS[] = {"POR", "SFL", "PGW", "RSM", "STP", "SBP", "SLG"};
    return std::find(std::begin(SETTINGS), std::end(SETTINGS), stream_.tag()) != std::end(SETTINGS);
}

void IntermediateReader::record()
{
    skipSubstitute_ = false; // a record "UCS" is the substitute itself
    look_for_zone();
    const auto known =
        std::find_if(std::begin(ROWS), std::end(ROWS), [this](const Row &row) { return stream_.tag() == row.tag; });
    if (known != std::end(ROWS))
        (this->*known->handle)();
}

// A file that was kept may not tell where the zones without frames begin, but its writer closed there what the zone before had
// left open, before it described the next paragraph.
void IntermediateReader::look_for_zone()
{
    const std::string &tag = stream_.tag();
    const bool outside = !zonesTold_ && !inFrame_ && !inCell_ && !inTabbedRow_ && text_->between_paragraphs();
    if (outside && !paragraphTold_ && (tag == "ERJ" || tag == "EBT" || tag == "ITF" || tag == "EUL"))
        text_->end_block();
    if (tag == "RUL" || tag == "IPS" || tag == "SBF" || tag == "RSP")
        paragraphTold_ = true;
    else if (tag == "HNL")
        paragraphTold_ = false;
}

void IntermediateReader::side_margins()
{
    margins_.left = stream_.number(4);
    margins_.right = stream_.number(5);
}

void IntermediateReader::fonts()
{
    constexpr int MOST_FONTS = 16, FIELDS = 3;
    const int count = std::clamp(stream_.number(0), 0, MOST_FONTS);
    document_->fonts.clear();
    for (int i = 0; i < count; ++i)
        document_->fonts.push_back(stream_.text(size_t(FIELDS + 1 + FIELDS * i)));
}

// ---- text ----

void IntermediateReader::add(CodePage::Character character)
{
    if (rulerWaits_)
        begin_tabbed_row();
    if (!inCell_ && !inTabbedRow_)
        leave_table();
    text_->add(character, style_, layout_);
}

// Text behind a table belongs to a block of its own.
void IntermediateReader::leave_table()
{
    if (text_->in_block() && !text_->block().rows.empty())
        text_->end_block();
}

// The right indent is told from the paper's other edge; in frames it counts from 0.
void IntermediateReader::indents()
{
    constexpr int BEFORE_EDGE = 72;
    rulerWaits_ = false;
    const int rightEdge = paper_.cx + BEFORE_EDGE - stream_.number(4);
    const bool onPaper = rightEdge > 0;
    layout_.left = stream_.number(2) - (onPaper ? margins_.left : 0);
    layout_.first = stream_.number(3) - (onPaper ? margins_.left : 0);
    layout_.right = (onPaper ? right_edge() : 0) - rightEdge;
}

// Every zone of the page tells its font anew, also when it is still the same.
void IntermediateReader::font()
{
    constexpr int TWIPS_PER_POINT = 20, LARGEST = 255;
    const TextStyle before = style_;
    style_.size = std::clamp(stream_.number(4) / TWIPS_PER_POINT, 0, LARGEST);
    style_.font = std::clamp(stream_.number(3), 0, 3);
    if (!zonesTold_ && !inFrame_ && !inCell_ && !inTabbedRow_ && text_->between_paragraphs() && style_ == before)
        text_->end_block();
}

void IntermediateReader::begin_colour()
{
    colours_.push_back(style_.color);
    style_.color = stream_.number(0) & 15;
}

void IntermediateReader::end_colour()
{
    if (colours_.empty())
        return;
    style_.color = colours_.back();
    colours_.pop_back();
}

void IntermediateReader::line_end()
{
    if (inTabbedRow_ || rulerWaits_)
        end_tabbed_row();
    else
        text_->end_line();
}

void IntermediateReader::paragraph_end()
{
    if (inCell_)
        text_->end_cell_line();
    else if (inTabbedRow_ || rulerWaits_)
        end_tabbed_row();
    else
        text_->end_paragraph();
}

void IntermediateReader::soft_hyphen() { text_->add_hyphen({CHR_HYPHEN, u'-'}, style_, layout_); }

void IntermediateReader::extended_character()
{
    constexpr int UNICODE_SET = 6666;
    CodePage::Character character = codePage_[uint8_t(stream_.hex(1))];
    if (stream_.number(0) == UNICODE_SET) {
        character.unicode = char16_t(stream_.hex(1));
        ChrConvFromUnicode(character.unicode, &character.code);
    }
    add(character);
    skipSubstitute_ = true;
}

// ---- frames and pictures ----

void IntermediateReader::zone_place()
{
    frame_ = {stream_.number(0), stream_.number(1), stream_.number(2), stream_.number(3)};
    text_->start_block(frame_);
    zonesTold_ = true;
}

void IntermediateReader::frame()
{
    const int left = stream_.number(8), top = stream_.number(9);
    frame_ = {left, top, left + stream_.number(6), top + stream_.number(7)};
    text_->start_block(frame_);
    inFrame_ = true;
    document_->inPlaces = framed_ == Blocks::IN_PLACE;
    style_ = TextStyle{.size = style_.size, .font = style_.font, .color = style_.color};
}

void IntermediateReader::frame_end()
{
    text_->end_block();
    inFrame_ = false;
}

void IntermediateReader::picture()
{
    if (!text_->in_block() || !text_->is_empty())
        text_->start_block({});
    TextBlock &block = text_->block();
    block.picture = [file = file_, start = stream_.pixels(), size = pictureSize_, &missing = pictureMissing_] {
        Picture picture = read_icf_picture(file, start, size);
        missing |= picture.file.empty();
        return picture;
    };
    block.alignment = alignment_between(frame_, margins_.left, right_edge());
    text_->end_block();
}

// ---- tables ----

void IntermediateReader::columns()
{
    constexpr int FIELDS = 6; // of each column
    const int count = std::clamp(stream_.number(1), 0, int(stream_.count()) / FIELDS);
    columns_.clear();
    for (int i = 0; i < count; ++i) {
        const auto place = size_t(2 + 3 * (count + i));
        columns_.push_back(stream_.number(place + 1) - stream_.number(place));
    }
    if (!text_->is_empty())
        text_->end_block();
    rulerWaits_ = false;
}

void IntermediateReader::row()
{
    text_->start_row();
    rules_.clear();
}

void IntermediateReader::rules()
{
    for (size_t i = 1; i < std::min(columns_.size() + 1, stream_.count()); ++i)
        rules_.push_back(stream_.number(i) & ATM_RULES_ALL);
}

void IntermediateReader::cell()
{
    constexpr int ALIGNMENTS[] = {0, 0, 2, 1, 1}; // left, none, centred, right, at the decimal point
    const bool covered = stream_.number(3) != 0;  // by the wide cell before it
    const auto first = size_t(std::max(stream_.number(0), 1) - 1), count = size_t(std::max(stream_.number(1), 1));
    cellWidth_ = 0;
    for (size_t i = first; i < std::min(first + count, columns_.size()); ++i)
        cellWidth_ += columns_[i];
    const size_t last = std::min(first + count, rules_.size());
    cellRules_ = first < last ? (rules_[first] & ~ATM_RULE_RIGHT) | (rules_[last - 1] & ATM_RULE_RIGHT) : ATM_RULES_ALL;
    layout_ = {};
    layout_.alignment = ALIGNMENTS[std::clamp(stream_.number(4), 0, 4)];
    inCell_ = !covered;
}

void IntermediateReader::cell_end()
{
    if (std::exchange(inCell_, false))
        text_->end_cell(cellWidth_, cellRules_);
    rulerWaits_ = false;
    layout_ = {};
}

void IntermediateReader::ruler()
{
    if (inCell_)
        return;
    tabStops_.clear();
    for (size_t i = 0; i < size_t(std::max(stream_.number(1), 0)) && 2 + i < stream_.count(); ++i)
        tabStops_.push_back(stream_.number(2 + i));
    cellWidths_.clear();
    rulerWaits_ = true;
}

void IntermediateReader::cell_widths()
{
    for (size_t i = 1; i < stream_.count(); ++i)
        cellWidths_.push_back(stream_.number(i));
}

void IntermediateReader::begin_tabbed_row()
{
    rulerWaits_ = false;
    inTabbedRow_ = true;
    if (!text_->is_empty() && text_->block().rows.empty())
        text_->end_block();
    text_->start_row();
    layout_ = {};
}

void IntermediateReader::tab()
{
    const bool marksIndent = stream_.number(0) == 1;
    if (rulerWaits_)
        begin_tabbed_row();
    if (inTabbedRow_)
        text_->end_cell(0);
    else if (!marksIndent)
        text_->add({CHR_SPACE, u'\t'}, style_, layout_);
}

// Each cell reaches to the next one's tab stop. Some converters' rows begin with a tab.
void IntermediateReader::end_tabbed_row()
{
    if (rulerWaits_)
        begin_tabbed_row();
    text_->end_cell(0);
    inTabbedRow_ = false;
    TableRow &row = text_->block().rows.back();
    if (row.cells.size() > tabStops_.size()) {
        row.cells.erase(row.cells.begin());
        row.widths.pop_back();
        row.rules.pop_back();
    }
    if (cellWidths_.size() == row.widths.size()) {
        row.widths = cellWidths_;
        return;
    }
    for (size_t i = 0; i + 1 < std::min(tabStops_.size(), row.widths.size()); ++i)
        row.widths[i] = tabStops_[i + 1] - tabStops_[i];
    if (!row.widths.empty())
        row.widths.back() = INCH;
}
