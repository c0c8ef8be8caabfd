// The records of a page, in the order that atm.h tells.
//
// A page is put together in memory and appended in one piece, so that a page that cannot be written leaves the
// pages before it readable.

#include "ATMTXT/page_writer.h"

#include <algorithm>
#include <climits>
#include <cstring>
#include <filesystem>

#include "ATMTXT/records.h"
#include "Ground/file_turn.h"
#include "Ground/whole_file.h"
#include "zovcore.h"
#include "zovfile.h"

namespace atm {

namespace {

constexpr int DEFAULT_SIZE = 10; // points, of text that holds no letters

// Up to the names of the image files.
std::string header_start(const AtmPage &header)
{
    Records records;
    records.begin("PDT");
    records.text("6.0");
    records.text(header.file);
    records.number(header.page);
    records.text(header.original);
    return records.take();
}

class PageRecords : public Records {
public:
    explicit PageRecords(int resolution) : resolution_(resolution) {}

    void twips(int pixels) { number(PixelsToTwips(pixels, resolution_)); }
    void twips(const RECT &rect)
    {
        for (int side : {rect.left, rect.top, rect.right, rect.bottom})
            twips(side);
    }
    void letter(const LETTER &letter)
    {
        constexpr char START[] = {ATM_FS};
        raw({START, sizeof(START)});
        raw({reinterpret_cast<const char *>(&letter), sizeof(letter)});
    }

    // A hyphen that divides a word is wrapped into a record of its own.
    void hyphen(const LETTER &hyphen)
    {
        begin("SHL");
        letter(hyphen);
        text("");
        end();
    }

private:
    int resolution_;
};

class PageWriter {
public:
    PageWriter(const Page &page) : page_(page), records_(page.resolution) {}

    std::string write(const AtmPage &header)
    {
        write_header(header);
        for (const Zone &zone : page_.zones) {
            write_zone_header(zone);
            if (zone.graphic())
                continue;
            style_ = size_ = 0;
            if (page_.letterCount == 0)
                write_empty_zone();
            else if (zone.table())
                write_table(zone);
            else
                write_text(zone);
        }
        write_places(ATM_PAGE_RULE, page_.rules);
        write_shades();
        write_places(ATM_DRAWING, page_.drawings);
        write_places(ATM_TEXT_ON_DRAWING, page_.textsOnDrawings);
        write_places(ATM_STAMP, page_.stamps);
        write_cleared(header.cleared);
        records_.empty("EOP");
        return records_.take();
    }

private:
    void write_header(const AtmPage &header)
    {
        records_.raw(header_start(header));
        for (int value : {header.originalPage, header.bitsPerPixel, header.fax, header.inversion, header.rotation,
                          header.slope, page_.resolution, page_.size.cx, page_.size.cy})
            records_.number(value);
        records_.twips(page_rectangle(page_));
        for (int value : {header.language, int(page_.zones.size()), 2})
            records_.number(value);
        records_.end();
    }

    void write_zone_header(const Zone &zone)
    {
        records_.begin("APO");
        records_.number(zone.graphic() ? AtmZone::Picture : zone.table() ? AtmZone::Table : AtmZone::Text);
        records_.twips(zone.rect);
        records_.twips(zone.adjusted);
        records_.number(zone.seq);
        records_.end();
    }

    void write_places(const char *tag, const std::vector<RECT> &places)
    {
        for (const RECT &place : places) {
            records_.begin(tag); // readers that do not know it pass over it
            records_.twips(place);
            records_.end();
        }
    }

    void write_shades()
    {
        for (const Shade &shade : page_.shades) {
            records_.begin(ATM_SHADE); // readers that do not know it pass over it
            records_.twips(shade.rect);
            records_.number(int(shade.color));
            records_.number(shade.lightPrint);
            records_.end();
        }
    }

    void write_cleared(const std::vector<IMG_CLEARED> &areas)
    {
        for (const auto &[done, page, rect, white] : areas)
            records_.numbers(ATM_CLEARED, // readers that do not know it pass over it
                             {done.rotation, done.slope, done.faxCorrected, done.inverted, page.cx, page.cy, rect.left,
                              rect.top, rect.right, rect.bottom, white});
    }

    // A text zone of a page without any letter.
    void write_empty_zone()
    {
        records_.numbers("BNP", {0, 0, 0, 0, 0, 1});
        records_.numbers("SFF", {0, 0, -1});
        records_.numbers("SFF", {1, 1, -1});
        records_.numbers("SFS", {DEFAULT_SIZE});
        records_.empty("HNL");
    }

    void write_fonts(const Paragraph &paragraph)
    {
        records_.numbers("SFF", {paragraph.proportional, paragraph.serif, -1});
    }

    void write_text(const Zone &zone)
    {
        if (page_.cells[size_t(zone.firstCell)].firstParagraph < 0) {
            records_.numbers("BNP", {0, 0, 0, 0, 0, 1});
            records_.numbers("SFS", {DEFAULT_SIZE});
            records_.numbers("SFF", {1, 1, -1});
            records_.empty("HNL");
            return;
        }
        const Cell &cell = page_.cells[size_t(zone.firstCell)];
        for (int p = cell.firstParagraph; p <= cell.lastParagraph; ++p) {
            const Paragraph &paragraph = page_.paragraphs[size_t(p)];
            records_.begin("BNP");
            records_.twips(paragraph.spaceBefore);
            records_.number(paragraph.alignment);
            for (int indent : {paragraph.leftIndent, paragraph.rightIndent, paragraph.firstIndent})
                records_.twips(indent);
            records_.number(paragraph.lineSpacing);
            records_.end();
            write_fonts(paragraph);
            for (int l = paragraph.firstLine; l <= paragraph.lastLine; ++l) {
                write_letters(page_.lines[size_t(l)], true);
                records_.empty(l == paragraph.lastLine ? "HNL" : "SNL");
            }
        }
    }

    void write_table(const Zone &zone)
    {
        records_.numbers("SFF", {1, 1, -1});
        records_.numbers("SFS", {DEFAULT_SIZE});
        for (const Row &row : rows_of(zone)) {
            write_row(row);
            for (const Cell &cell : row) {
                write_cell(cell);
                records_.empty(&cell == &row.back() ? "NCR" : "NEC");
            }
        }
    }

    using Row = std::vector<Cell>; // that touch, from left to right

    // A border that the host has moved for some cells only leaves these in their row. Where a cell reaches down over several
    // rows, an empty one stands in the lower ones. Cells of a host may have a few pixels between them, or share these.
    std::vector<Row> rows_of(const Zone &zone) const
    {
        constexpr int APART = 25; // a twenty-fifth of an inch
        const int near = page_.resolution / APART;
        Row cells;
        for (int c = zone.firstCell; c <= zone.lastCell; ++c)
            cells.push_back(page_.cells[size_t(c)]);
        std::ranges::stable_sort(cells, {}, [](const Cell &cell) { return cell.rect.top; });
        int left = INT_MAX;
        for (const Cell &cell : cells)
            left = std::min(left, cell.rect.left);
        std::vector<Row> rows;
        for (auto first = cells.begin(), end = first; first != cells.end(); first = end) {
            int bottom = first->rect.bottom; // of the row
            while (++end != cells.end() && end->rect.top < (first->rect.top + bottom) / 2)
                bottom = std::min(bottom, end->rect.bottom);
            std::ranges::stable_sort(first, end, {}, [](const Cell &cell) { return cell.rect.left; });
            int edge = 0;
            for (auto cell = first; cell != end; ++cell) {
                if (cell == first || cell->rect.left < edge - near) {
                    rows.emplace_back();
                    edge = left;
                }
                if (cell->rect.left > edge + near)
                    rows.back().push_back({.rect = {edge, cell->rect.top, cell->rect.left, bottom},
                                           .rules = cell->rules & ATM_RULE_LEFT});
                rows.back().push_back(*cell);
                edge = cell->rect.right;
            }
        }
        return rows;
    }

    void write_row(const Row &row)
    {
        const auto height = [](const Cell &cell) { return cell.rect.bottom - cell.rect.top; };
        records_.begin("CEL");
        records_.number(int(row.size()));
        records_.twips(height(std::ranges::min(row, {}, height)));
        for (const Cell &cell : row)
            records_.twips(cell.rect.right - cell.rect.left);
        records_.end();
        records_.begin(ATM_RULES); // readers that do not know it pass over it
        for (const Cell &cell : row)
            records_.number(cell.rules);
        records_.end();
    }

    void write_tab(int pixels, int kind)
    {
        records_.begin("NTB");
        records_.number(1);
        records_.twips(pixels);
        records_.number(kind);
        records_.end();
    }

    void write_cell(const Cell &cell)
    {
        constexpr int EMPTY_CELL_TAB = 10, NO_TAB = 4;
        if (cell.firstParagraph < 0)
            write_tab(EMPTY_CELL_TAB, 0);
        for (int p = cell.firstParagraph; p >= 0 && p <= cell.lastParagraph; ++p) {
            const Paragraph &paragraph = page_.paragraphs[size_t(p)];
            if (p > cell.firstParagraph)
                records_.empty("HNL");
            write_fonts(paragraph);
            for (int l = paragraph.firstLine; l <= paragraph.lastLine; ++l) {
                const Line &line = page_.lines[size_t(l)];
                if (line.tabKind != NO_TAB)
                    write_tab(line.tabPosition - cell.rect.left, line.tabKind);
                write_letters(line, false);
                if (l != paragraph.lastLine)
                    records_.empty("HNL");
            }
        }
    }

    void write_letters(const Line &line, bool hyphens)
    {
        for (int i = line.firstLetter; i >= 0 && i <= line.lastLetter; ++i) {
            const LETTER &letter = page_.letters[i];
            if (letter.spaces && i > line.firstLetter) {
                LETTER space{};
                space.code = CHR_SPACE;
                space.language = page_.letters[i - 1].language;
                space.language2 = page_.letters[i - 1].language2;
                if (IsAtmMark(space)) // as after a letter whose host knows no languages
                    space.language2 = -1;
                records_.letter(space);
            }
            switch_style(letter.style, LETTER_STYLE_BOLD, "BBT", "EBT");
            switch_style(letter.style, LETTER_STYLE_ITALIC, "ITO", "ITF");
            switch_style(letter.style, LETTER_STYLE_UNDERLINED, "BUL", "EUL");
            if (letter.size != size_)
                records_.numbers("SFS", {size_ = letter.size});
            if (hyphens && i == line.lastLetter && letter.code == CHR_HYPHEN)
                records_.hyphen(letter);
            else
                records_.letter(letter);
        }
    }

    void switch_style(int style, int bit, const char *on, const char *off)
    {
        if ((style ^ style_) & bit) {
            records_.empty(style & bit ? on : off);
            style_ ^= bit;
        }
    }

    const Page &page_;
    PageRecords records_;
    int style_ = 0, size_ = 0;
};

// A path with control bytes would end its field early.
std::string writable_path(const std::string &path)
{
    const bool plain = std::none_of(path.begin(), path.end(), [](char c) { return c >= 0 && c < ' '; });
    return plain && path.size() <= ATM_LONGEST_PATH ? path : "";
}

AtmPage writable(AtmPage header)
{
    header.file = writable_path(header.file);
    header.original = writable_path(header.original);
    return header;
}

// False also where one of them has no time, as files in memory.
bool is_newer(const std::string &file, const std::string &other)
{
    std::error_code hasNone, otherHasNone;
    const auto time = std::filesystem::last_write_time(file, hasNone),
               otherTime = std::filesystem::last_write_time(other, otherHasNone);
    return !hasNone && !otherHasNone && time >= otherTime;
}

// Nothing can be read that stands behind half a page, or in a file of another kind.
bool ends_with_page(uint32_t handle, uint32_t size)
{
    constexpr char LAST_RECORD[] = {ATM_ESC, ATM_GS, 'E', 'O', 'P', ATM_RS};
    constexpr uint32_t LENGTH = sizeof(LAST_RECORD);
    char end[LENGTH];
    uint32_t count = 0;
    return size >= LENGTH && ZovSeek(handle, int32_t(size - LENGTH), ZOV_FROM_START) == ZOV_OK &&
           ZovRead(handle, end, LENGTH, &count) == ZOV_OK && count == LENGTH &&
           std::memcmp(end, LAST_RECORD, LENGTH) == 0;
}

// Writes on from where the file stands.
ZOVERR write_all(uint32_t handle, const std::string &records)
{
    uint32_t written = 0;
    const ZOVERR code = ZovWrite(handle, records.data(), uint32_t(records.size()), &written);
    return code == ZOV_OK && written != records.size() ? ZOV_FILE_WRITE : code;
}

} // namespace

std::string page_records(const Page &page, const AtmPage &header) { return PageWriter(page).write(writable(header)); }

ZOVERR forget_replaced_image(const char *resultFile, const AtmPage &header)
{
    const FileTurn turn(resultFile);
    std::string content;
    if (!turn || !is_newer(header.original, resultFile) || read_whole_file(resultFile, content) != ZOV_OK)
        return ZOV_OK;
    AtmPage page = writable(header);
    const std::string named = header_start(page);
    page.file = page.original = "";
    const std::string nameless = header_start(page);
    size_t at = content.find(named);
    if (at == content.npos)
        return ZOV_OK;
    for (; at != content.npos; at = content.find(named, at + nameless.size()))
        content.replace(at, named.size(), nameless);
    return write_whole_file(resultFile, content);
}

ZOVERR append_to_file(const char *file, const std::string &records)
{
    const FileTurn turn(file);
    uint32_t handle = 0;
    if (!turn || ZovOpen(file, ZOV_READ_WRITE_CREATE, &handle) != ZOV_OK)
        return ZovSetError(ZOV_FILE_NO_TEMP_NAME, 0, file);
    uint32_t oldSize = 0;
    ZOVERR code = ZOV_OK;
    if (ZovSeek(handle, 0, ZOV_FROM_END) != ZOV_OK || ZovTell(handle, &oldSize) != ZOV_OK)
        code = ZOV_FILE_SEEK;
    else if (oldSize && !ends_with_page(handle, oldSize))
        code = ZOV_TXT_RESULT_FILE;
    if (code != ZOV_OK) {
        ZovClose(handle);
        return ZovSetError(code, 0, file);
    }
    code = write_all(handle, records);
    const ZOVERR closed = ZovClose(handle);
    if (code == ZOV_OK && closed == ZOV_OK)
        return ZOV_OK;
    std::error_code ignored; // the failure to write is what counts
    if (file[0] != '*')
        std::filesystem::resize_file(file, oldSize, ignored);
    const bool full = code == ZOV_FILE_DISK_FULL || closed == ZOV_FILE_DISK_FULL;
    return ZovSetError(full ? ZOV_FILE_DISK_FULL : ZOV_FILE_WRITE, 0, file);
}

} // namespace atm
