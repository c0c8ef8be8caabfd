#include "ATMTXT/intermediate/record_writer.h"

#include <algorithm>
#include <array>
#include <cstdlib>

#include "ATMTXT/text_language.h"
#include "chr.h"
#include "document_numbers.h"
#include "zovcore.h"
#include "zovfile.h"

namespace icf {

namespace {

constexpr int INCH = 1440;

int tenths(int twips) { return (twips + 72) / 144; }
int lines(int twips) { return (twips + 120) / 240; }
int half_lines(int twips) { return twips / 120; }

int twips_of_spacing(int spacingClass)
{
    constexpr int TWIPS[] = {120, 240, 360, 480};
    return spacingClass >= 0 && spacingClass < 4 ? TWIPS[spacingClass] : 240;
}

} // namespace

RecordFile::RecordFile(const std::string &name) : name_(name)
{
    if (ZovOpen(name.c_str(), ZOV_READ_WRITE_CREATE, &handle_) != ZOV_OK)
        throw AtmError{ZovSetError(ZOV_FILE_NO_TEMP_NAME, 0, name.c_str())};
}

RecordFile::~RecordFile()
{
    if (handle_)
        ZovClose(handle_);
}

void RecordFile::save()
{
    const std::string bytes = take();
    uint32_t written = 0;
    const ZOVERR code = ZovWrite(handle_, bytes.data(), uint32_t(bytes.size()), &written);
    if (code != ZOV_OK || written != bytes.size())
        throw AtmError{ZovSetError(code == ZOV_FILE_DISK_FULL ? code : ZOV_FILE_WRITE, 0, name_.c_str())};
}

void RecordFile::close()
{
    save();
    if (ZovClose(std::exchange(handle_, 0)) != ZOV_OK)
        throw AtmError{ZovSetError(ZOV_FILE_WRITE, 0, name_.c_str())};
}

// ---- document and page ----

void RecordWriter::document_header(const Paper &paper)
{
    file_.numbers("DID", {3});
    const int mode = settings_.character.OutPutFont;
    if (mode == OUT_AUTO || mode == OUT_PREDEFINED) {
        const int count = mode == OUT_AUTO ? 4 : 1, first = mode == OUT_AUTO ? 0 : 4;
        file_.begin("FDT");
        file_.number(count);
        file_.number(3);
        file_.hex8(0);
        for (int i = 0; i < count; ++i) {
            file_.number(i);
            file_.text(settings_.fonts[first + i]);
            file_.hex8(0);
        }
        file_.end();
    }
    if (settings_.document.PaperSize == OUT_PREDEFINED)
        paper_size(paper);
    if (settings_.document.Language == OUT_PREDEFINED)
        language(settings_.document.nLanguage);
    if (settings_.paragraph.LineSpacing == OUT_PREDEFINED)
        line_spacing(settings_.paragraph.nLineSpacing);
    constexpr const char *ALIGNMENTS[] = {"ERJ", "BRA", "BCA", "BRJ"};
    const int alignment = settings_.paragraph.nAlignment;
    if (settings_.paragraph.Alignment == OUT_PREDEFINED && alignment >= 0 && alignment < 4)
        file_.empty(ALIGNMENTS[alignment]);
}

void RecordWriter::paper_size(const Paper &paper)
{
    const int textLength = paper.height - INCH;
    file_.numbers("POR", {paper.landscape});
    file_.numbers("SFL", {formLength_, textLength_, lines(paper.height), lines(textLength), paper.height, textLength});
    formLength_ = paper.height;
    textLength_ = textLength;
    file_.numbers("PGW", {tenths(paper.width), paper.width});
}

void RecordWriter::page_setup(const AtmPage &page, const Paper &paper)
{
    const OUTDOCUMENT &wanted = settings_.document;
    if (wanted.PaperSize == OUT_AUTO)
        paper_size(paper);
    const RECT &text = page.rect;
    if (wanted.Margins == OUT_PREDEFINED)
        margins(wanted.nMargins[0], wanted.nMargins[1], paper.width - wanted.nMargins[2], wanted.nMargins[3]);
    else if (wanted.Margins == OUT_AUTO && text.left <= text.right) // else the page is empty
        margins(text.left, text.top, text.right, PixelsToTwips(page.height, page.resolution) - text.bottom);
    if (wanted.Language == OUT_AUTO)
        language(output_language(page.language));
}

void RecordWriter::margins(int newLeft, int top, int newRight, int bottom)
{
    file_.numbers("RSM", {leftTenths_, rightTenths_, tenths(newLeft), tenths(newRight), newLeft, newRight});
    file_.numbers("STP", {topLines_, lines(top), top});
    file_.numbers("SBP", {lines(bottom), bottom});
    leftTenths_ = tenths(newLeft);
    rightTenths_ = tenths(newRight);
    topLines_ = lines(top);
}

void RecordWriter::language(int outputLanguage)
{
    const bool known = outputLanguage >= 0 && size_t(outputLanguage) < std::size(DOCUMENT_LANGUAGES);
    file_.numbers("SLG", {known ? DOCUMENT_LANGUAGES[outputLanguage] : 0});
}

// ---- paragraphs ----

void RecordWriter::line_spacing(int spacingClass)
{
    const int spacing = twips_of_spacing(spacingClass);
    if (spacing == spacing_)
        return;
    file_.numbers("RSP", {half_lines(spacing_), half_lines(spacing)});
    spacing_ = spacing;
}

void RecordWriter::font(int size, int number)
{
    const int pitch = size ? (size / 2 + 120) / size : 0, index = number < 4 ? number : 0;
    file_.begin("SPF");
    for (int value : {pitch_, font_, pitch, index, size * 20})
        file_.number(value);
    file_.text(settings_.fonts[number]);
    file_.end();
    pitch_ = pitch;
    font_ = index;
}

void RecordWriter::ruler(const std::vector<TabStop> &stops)
{
    file_.begin("RUL");
    file_.hex8(1);
    file_.number(int(stops.size()));
    for (const TabStop &stop : stops)
        file_.number(stop.position);
    for (const TabStop &stop : stops)
        file_.text(std::string_view("LRCDV").substr(size_t(std::clamp<int>(stop.kind, 0, TabStop::INDENT)), 1));
    file_.end();
    tab_table(stops);
}

// The same stops again: as a map with a bit for each tenth of an inch, their kinds as half bytes, and as a list.
void RecordWriter::tab_table(const std::vector<TabStop> &stops)
{
    constexpr int KINDS[] = {0, 2, 1, 3, 8};
    std::array<unsigned, 32> map{};
    std::array<unsigned, 20> kinds{};
    for (size_t i = 0; i < stops.size(); ++i) {
        const int place = tenths(stops[i].position);
        if (place >= 0 && place < 256)
            map[size_t(place / 8)] |= 1u << (7 - place % 8);
        if (i < 2 * kinds.size()) {
            const int kind = KINDS[std::clamp<int>(stops[i].kind, 0, TabStop::INDENT)];
            kinds[i / 2] |= unsigned(kind) << (i % 2 ? 0 : 4);
        }
    }
    file_.begin("NTB");
    for (unsigned byte : map)
        file_.hex8(byte);
    for (unsigned byte : kinds)
        file_.hex8(byte);
    for (int i = 0; i < 40; ++i)
        file_.hex8(0);
    file_.number(int(stops.size()));
    for (const TabStop &stop : stops)
        file_.number(stop.position);
    file_.end();
}

void RecordWriter::paragraph_format(const AtmParagraph &paragraph, int paperWidth)
{
    const OUTPARAGRAPH &wanted = settings_.paragraph;
    if (wanted.LineSpacing == OUT_AUTO && !settings_.document.TextInBoxes)
        line_spacing(paragraph.lineSpacing);
    if (wanted.ParagraphIndent != OUT_NONE)
        indents(paragraph, paperWidth);
    if (wanted.Alignment == OUT_AUTO && paragraph.alignment >= LEFT && paragraph.alignment <= JUSTIFIED) {
        constexpr const char *ALIGNMENTS[] = {"ERJ", "BRA", "BCA", "BRJ"};
        if (paragraph.alignment != alignment_ || alignment_ == CENTRED)
            file_.empty(ALIGNMENTS[paragraph.alignment]);
        alignment_ = paragraph.alignment;
    }
    if (wanted.SpaceBefore != OUT_NONE) {
        const int space = wanted.SpaceBefore == OUT_AUTO ? paragraph.spaceBefore : wanted.nSpaceBefore;
        file_.numbers("SBF", {space, half_lines(space)});
    }
}

// Small differences come from the measuring and are left out.
void RecordWriter::indents(const AtmParagraph &paragraph, int paperWidth)
{
    constexpr int SMALL = 144, BEFORE_EDGE = 72;
    auto settled = [](int indent) { return std::abs(indent) < SMALL ? 0 : indent; };
    int leftIndent = settled(paragraph.leftIndent), rightIndent = settled(paragraph.rightIndent);
    int first = std::abs(paragraph.firstIndent - leftIndent) < SMALL ? leftIndent : paragraph.firstIndent;
    if (settings_.paragraph.ParagraphIndent == OUT_PREDEFINED) {
        leftIndent = rightIndent = 0;
        first = settings_.paragraph.nFirstLineIndent;
    }
    std::vector<TabStop> stops = {{left + leftIndent, TabStop::LEFT},
                                  {right - rightIndent - BEFORE_EDGE, TabStop::RIGHT}};
    if (first != leftIndent)
        stops.insert(stops.begin() + (first > leftIndent), {left + first, TabStop::INDENT});
    if (!settings_.usePudra)
        ruler(stops);
    const int rightValue = settings_.usePudra ? right - rightIndent : paperWidth - right + rightIndent + BEFORE_EDGE;
    file_.numbers("IPS",
                  {tenths(left + leftIndent), tenths(left + first), left + leftIndent, left + first, rightValue});
    if (stops.size() == 3 && !settings_.usePudra)
        file_.numbers("TAB", {1});
}

void RecordWriter::end_alignment()
{
    if (alignment_ != RIGHT && alignment_ != JUSTIFIED)
        return;
    file_.empty("ERJ");
    alignment_ = LEFT;
}

// ---- characters ----

void RecordWriter::tab()
{
    if (settings_.usePudra)
        file_.numbers("TAB", {0});
    else
        file_.empty("TAB");
}

const RecordWriter::Exported &RecordWriter::exported(uint16_t code)
{
    const auto [place, isNew] = exported_.try_emplace(code);
    if (isNew) {
        uint8_t bytes[128];
        uint32_t count = 0;
        const ZOVERR result = ChrConv2Export(code, sizeof(bytes), bytes, &count);
        if (result != ZOV_OK)
            ZovTrace(TRACE_LINE | TRACE_DETAIL, "Error: ChrConv2Export (%04X) = %04X (%c%c)\n", unsigned(code),
                     unsigned(result), code & 0xFF, code >> 8);
        place->second = {{reinterpret_cast<const char *>(bytes), std::min<size_t>(count, sizeof(bytes))},
                         result == ZOV_CHR_NO_EQUIVALENT && code != CHR_REJECTED};
        // Some sets have signs in place of the bytes that make records.
        for (char &byte : place->second.bytes) {
            if (byte >= ATM_ESC && byte <= ATM_US)
                byte = '?';
        }
    }
    return place->second;
}

void RecordWriter::character(uint16_t code)
{
    const auto &[bytes, standIn] = exported(code);
    for (const char c : bytes) {
        const auto byte = uint8_t(c);
        if (settings_.usePudra || standIn || (settings_.useXCS && byte > 0x7F))
            extended_character(code, byte);
        else
            file_.raw({&c, 1});
    }
}

// The character itself, then what stands for it where it cannot be shown.
void RecordWriter::extended_character(uint16_t code, uint8_t byte)
{
    constexpr int UNICODE_SET = 6666, ISO_8859_1 = 819;
    const bool unicodeValue = settings_.usePudra || exported(code).standIn;
    uint8_t plain = '?';
    ChrConvToPredefBit8(code, CODESET_DOS, &plain);
    file_.begin("XCS");
    if (unicodeValue) {
        uint16_t rejected = code;
        if (code == CHR_REJECTED)
            ChrGetRejected(&rejected);
        char16_t unicode = 0;
        ChrConv2Unicode(rejected, &unicode);
        file_.number(UNICODE_SET);
        file_.hex16(unicode);
    } else {
        file_.number(ISO_8859_1);
        file_.hex8(byte);
    }
    file_.end();
    if (!unicodeValue && plain >= ' ' && plain < 0x80) {
        file_.raw(std::string(1, char(plain)));
    } else {
        file_.begin("UCS");
        file_.hex8(plain);
        file_.end();
    }
}

// ---- frames and tables ----

void RecordWriter::frame(int kind, const RECT &size, const RECT &place)
{
    file_.begin("APO");
    file_.hex8(unsigned(kind));
    for (int value : {1, 4, 0, 2, 1, size.right - size.left, size.bottom - size.top, place.left, place.top, 0, 0, 0, 0})
        file_.number(value);
    file_.hex16(0);
    file_.number(0);
    file_.number(0);
    file_.text("");
    file_.number(0);
    file_.end();
}

void RecordWriter::text_box(const RECT &zone) { frame(0, zone, zone); }

void RecordWriter::column_definitions(const std::vector<int> &columns)
{
    file_.begin("CDS");
    file_.hex8(8);
    file_.number(int(columns.size()));
    for (const bool inTenths : {true, false}) {
        int start = left;
        for (const int column : columns) {
            const int end = left + column;
            file_.number(inTenths ? tenths(start) : start);
            file_.number(inTenths ? tenths(end) : end);
            file_.number(0);
            start = end;
        }
    }
    file_.end();
    file_.empty("BCM");
}

// Converters expect a grid in the row's record; those that know better follow the one behind it.
void RecordWriter::row_start(const std::vector<int> &rules)
{
    file_.begin("BRO");
    file_.number(int(rules.size()));
    file_.number(0);
    file_.number(0);
    for (size_t i = 0; i < rules.size(); ++i)
        file_.hex16(0x1111);
    file_.number(0);
    file_.end();
    if (std::all_of(rules.begin(), rules.end(), [](int sides) { return sides == ATM_RULES_ALL; }))
        return;
    file_.begin(ATM_RULES);
    file_.number(int(rules.size()));
    for (const int sides : rules)
        file_.number(sides);
    file_.end();
}

} // namespace icf
