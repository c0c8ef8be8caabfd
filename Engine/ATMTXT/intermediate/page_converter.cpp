#include "ATMTXT/intermediate/page_converter.h"

#include <algorithm>

#include "document_numbers.h"
#include "imgapi.h"

namespace icf {

namespace {

constexpr uint16_t TAB = 9;
enum { RIGHT = 1, CENTRED = 2 }; // alignments that each line tells

AtmZone zone_of(const Record &header)
{
    const std::vector<int> &f = header.fields;
    return {f[0], {f[1], f[2], f[3], f[4]}, {f[5], f[6], f[7], f[8]}, f[9]};
}

int field(const Record &record, size_t index) { return index < record.fields.size() ? record.fields[index] : 0; }

} // namespace

PageConverter::PageConverter(const Settings &settings, RecordFile &file, const Paper &paper,
                             const std::string &resultFile)
    : settings_(settings), file_(file), writer_(settings, file), paper_(paper), resultFile_(resultFile)
{
    constexpr int USUAL_SIZE = 10, CHOSEN_FONT = 4;
    writer_.document_header(paper);
    if (settings.character.OutPutFont == OUT_PREDEFINED)
        writer_.font(settings.character.nCharacterSize, CHOSEN_FONT);
    else
        writer_.font(USUAL_SIZE, 0);
}

void PageConverter::write(const ResultPage &page)
{
    begin_page(page.header);
    const auto &records = page.records;
    for (auto at = records.begin(); at != records.end();) {
        if (!at->is("APO")) { // a mark before the first zone
            record(*at++);
            continue;
        }
        begin_zone(*at++);
        const auto end = std::find_if(at, records.end(), [](const Record &record) { return record.is("APO"); });
        const Records zone(at, end);
        if (inTable_ && page.header.version >= 40 && settings_.document.TableMethod == OUT_TABLEUSECELLS) {
            table_in_cells(zone);
        } else if (inTable_ && page.header.version >= 40) {
            table_with_tabs(zone);
        } else {
            for (const Record &next : zone)
                record(next);
        }
        at = end;
        file_.save_some();
    }
    end_page();
}

// ---- pages and zones ----

void PageConverter::begin_page(const AtmPage &header)
{
    if (anyPage_ && settings_.document.RetainpageBreaks)
        file_.empty("HNP");
    page_ = &header;
    lineStart_ = skipTab_ = true;
    if (settings_.document.PaperSize == OUT_AUTO)
        paper_ =
            find_paper(PixelsToTwips(header.width, header.resolution), PixelsToTwips(header.height, header.resolution));
    if (settings_.usePudra)
        writer_.left = writer_.right = 0;
    else if (!settings_.document.TextInBoxes)
        page_edges();
    writer_.page_setup(header, paper_);
}

void PageConverter::end_page()
{
    writer_.end_alignment();
    if (inFrame_)
        close_styles();
    end_frame();
    image_.reset();
    imageAsked_ = false;
    anyPage_ = true;
}

void PageConverter::end_frame()
{
    if (inFrame_)
        file_.empty("APF");
    inFrame_ = false;
}

void PageConverter::page_edges()
{
    const OUTDOCUMENT &wanted = settings_.document;
    if (wanted.Margins == OUT_AUTO) {
        writer_.left = page_->rect.left;
        writer_.right = page_->rect.right;
    } else if (wanted.Margins == OUT_PREDEFINED) {
        writer_.left = wanted.nMargins[0];
        writer_.right = paper_.width - wanted.nMargins[2];
    }
}

void PageConverter::set_edges(const AtmZone &zone)
{
    const bool table = zone.kind == AtmZone::Table;
    const bool onPage = settings_.isRTF ? !table && !settings_.document.TextInBoxes : table;
    if (onPage) {
        page_edges();
    } else {
        writer_.left = 0;
        writer_.right = table ? zone.rect.right - zone.rect.left : 0;
    }
}

void PageConverter::begin_zone(const Record &header)
{
    close_styles();
    look_ = Look();
    writer_.end_alignment();
    end_frame();
    const AtmZone zone = zone_of(header);
    paragraph_ = AtmParagraph();
    inTable_ = zone.kind == AtmZone::Table;
    lineStart_ = true;
    skipTab_ = inTable_;
    set_edges(zone);
    if (!settings_.document.TextInBoxes)
        file_.numbers(ICF_ZONE_PLACE, {zone.rect.left, zone.rect.top, zone.rect.right, zone.rect.bottom});
    if (zone.kind == AtmZone::Picture) {
        if (settings_.document.RetainGraphics)
            graphic(zone);
    } else if (settings_.document.TextInBoxes) {
        writer_.text_box(zone.rect);
        inFrame_ = true;
    }
}

void PageConverter::graphic(const AtmZone &zone)
{
    if (!std::exchange(imageAsked_, true)) {
        HIMG image = nullptr;
        if (AtmLoadImage(*page_, resultFile_.c_str(), retained_depth(settings_.document.RetainGraphics), &image) ==
            ZOV_OK)
            image_.reset(image, ImgFree);
    }
    if (!image_ || !writer_.picture(image_.get(), page_->resolution, zone.rect, zone.adjusted))
        pictureMissing_ = true;
}

// ---- text ----

void PageConverter::record(const Record &record)
{
    if (record.is("ZOV") || record.is("SHL")) {
        letter(record.code, record.is("SHL"));
    } else if (record.is("BNP")) {
        paragraph_ = {field(record, 0), field(record, 1), field(record, 2),
                      field(record, 3), field(record, 4), field(record, 5)};
        lineStart_ = true;
        skipTab_ = inTable_;
        if (!inTable_)
            writer_.paragraph_format(paragraph_, paper_.width);
    } else if (record.is("SNL") || record.is("HNL") || record.is("FNL")) {
        line_end(record);
    } else if (record.is("NTB")) {
        tab_stops(record);
    } else if (record.is("BCL") || record.is("ECL")) {
        copy(record);
    } else {
        Look look = look_;
        follow(look, record);
        change_look(look);
    }
}

void PageConverter::letter(uint16_t code, bool divides)
{
    if (lineStart_ && !inTable_ && settings_.paragraph.Alignment == OUT_AUTO) {
        if (paragraph_.alignment == RIGHT)
            file_.empty("AFR");
        else if (paragraph_.alignment == CENTRED && settings_.useCTXParam)
            file_.numbers("CTX", {0, 0, 100});
        else if (paragraph_.alignment == CENTRED)
            file_.empty("CTX");
    }
    lineStart_ = false;
    if (code == TAB && !std::exchange(skipTab_, false))
        writer_.tab();
    else if (code == CHR_HYPHEN && divides)
        file_.empty("SHC");
    else if (code != TAB)
        writer_.character(code);
}

void PageConverter::line_end(const Record &record)
{
    if (settings_.paragraph.Alignment == OUT_AUTO && !inTable_) {
        if (paragraph_.alignment == RIGHT)
            file_.empty("EAT");
        else if (paragraph_.alignment == CENTRED)
            file_.empty("ECT");
    }
    if (record.is("FNL"))
        file_.empty("NLN");
    file_.empty(record.is("SNL") && !inTable_ ? "SNL" : "HNL");
    lineStart_ = true;
    skipTab_ = inTable_;
}

void PageConverter::tab_stops(const Record &record)
{
    constexpr size_t MOST_STOPS = 128;
    const bool inCell = inTable_ && page_->version >= 40;
    std::vector<TabStop> stops;
    for (size_t i = 1; i + 1 < record.fields.size() && stops.size() < MOST_STOPS; i += 2) {
        const int start = inCell && settings_.usePudra ? 0 : writer_.left;
        stops.push_back({start + record.fields[i], record.fields[i + 1]});
    }
    writer_.ruler(stops);
}

void PageConverter::copy(const Record &record)
{
    file_.begin(record.tag);
    for (const int value : record.fields)
        file_.number(value);
    file_.end();
}

// ---- looks ----

void PageConverter::follow(Look &look, const Record &record)
{
    if (record.is("BBT") || record.is("EBT"))
        look.bold = record.is("BBT");
    else if (record.is("ITO") || record.is("ITF"))
        look.italic = record.is("ITO");
    else if (record.is("BUL") || record.is("EUL"))
        look.underlined = record.is("BUL");
    else if (record.is("SFS"))
        look.size = field(record, 0);
    else if (record.is("SFF"))
        look.font = font_of(field(record, 0) == 1, field(record, 1) == 1);
}

void PageConverter::change_style(bool Look::*style, bool on)
{
    static const struct {
        bool Look::*style;
        int32_t OUTCHARACTER::*retain;
        const char *on, *off;
    } STYLES[] = {{&Look::bold, &OUTCHARACTER::RetainBold, "BBT", "EBT"},
                  {&Look::italic, &OUTCHARACTER::RetainItalic, "ITO", "ITF"},
                  {&Look::underlined, &OUTCHARACTER::RetainUnderline, "BUL", "EUL"}};
    if (look_.*style == on)
        return;
    look_.*style = on;
    for (const auto &known : STYLES) {
        if (known.style == style && settings_.character.*known.retain)
            file_.empty(on ? known.on : known.off);
    }
}

void PageConverter::change_look(const Look &look)
{
    change_style(&Look::bold, look.bold);
    change_style(&Look::italic, look.italic);
    change_style(&Look::underlined, look.underlined);
    const bool changes = look.size != look_.size || look.font != look_.font;
    look_ = look;
    // A zone tells its font first and then its size.
    if (changes && look.size >= 0 && settings_.character.OutPutFont == OUT_AUTO)
        writer_.font(look.size, look.font);
}

void PageConverter::close_styles()
{
    Look plain = look_;
    plain.bold = plain.italic = plain.underlined = false;
    change_look(plain);
}

} // namespace icf
