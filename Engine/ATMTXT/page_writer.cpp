// The records of a page, in the order that atm.h tells.
//
// A page is put together in memory and appended in one piece, so that a page that cannot be written leaves the
// pages before it readable.

#include "ATMTXT/page_writer.h"

#include <algorithm>
#include <filesystem>

#include "zovcore.h"
#include "zovfile.h"

namespace atm {

namespace {

constexpr int DefaultSize = 10; // points, of text that holds no letters

class Records {
public:
    explicit Records(int resolution) : m_resolution(resolution) {}

    void begin(const char *tag) { ((m_bytes += ATM_ESC) += ATM_GS) += tag; }
    void end() { m_bytes += ATM_RS; }
    void text(const std::string &value) { (m_bytes += value) += ATM_US; }
    void number(int value) { text(std::to_string(value)); }
    void twips(int pixels) { number(PixelsToTwips(pixels, m_resolution)); }
    void twips(const RECT &rect)
    {
        for (int side : {rect.left, rect.top, rect.right, rect.bottom})
            twips(side);
    }
    void empty(const char *tag) { numbers(tag, {}); }
    void numbers(const char *tag, std::initializer_list<int> values)
    {
        begin(tag);
        for (int value : values)
            number(value);
        end();
    }
    void letter(const LETTER &letter)
    {
        (m_bytes += ATM_FS).append(reinterpret_cast<const char *>(&letter), sizeof(letter));
    }

    // A hyphen that divides a word is wrapped into a record of its own.
    void hyphen(const LETTER &hyphen)
    {
        begin("SHL");
        letter(hyphen);
        m_bytes += ATM_US;
        end();
    }

    std::string take() { return std::move(m_bytes); }

private:
    int m_resolution;
    std::string m_bytes;
};

class PageWriter {
public:
    PageWriter(const Page &page) : m_page(page), m_records(page.resolution) {}

    std::string write(const AtmPage &header)
    {
        write_header(header);
        for (const Zone &zone : m_page.zones) {
            write_zone_header(zone);
            if (zone.graphic())
                continue;
            m_style = m_size = 0;
            if (m_page.letter_count == 0)
                write_empty_zone();
            else if (zone.table())
                write_table(zone);
            else
                write_text(zone);
        }
        m_records.empty("EOP");
        return m_records.take();
    }

private:
    void write_header(const AtmPage &header)
    {
        m_records.begin("PDT");
        m_records.text("6.0");
        m_records.text(header.file);
        m_records.number(header.page);
        m_records.text(header.original);
        for (int value : {header.originalPage, header.bitsPerPixel, header.fax, header.inversion, header.rotation,
                          header.slope, m_page.resolution, m_page.size.cx, m_page.size.cy})
            m_records.number(value);
        m_records.twips(page_rectangle(m_page));
        for (int value : {header.language, int(m_page.zones.size()), 2})
            m_records.number(value);
        m_records.end();
    }

    void write_zone_header(const Zone &zone)
    {
        m_records.begin("APO");
        m_records.number(zone.graphic() ? AtmZone::Picture : zone.table() ? AtmZone::Table : AtmZone::Text);
        m_records.twips(zone.rect);
        m_records.twips(zone.adjusted);
        m_records.number(zone.seq);
        m_records.end();
    }

    // A text zone of a page without any letter.
    void write_empty_zone()
    {
        m_records.numbers("BNP", {0, 0, 0, 0, 0, 1});
        m_records.numbers("SFF", {0, 0, -1});
        m_records.numbers("SFF", {1, 1, -1});
        m_records.numbers("SFS", {DefaultSize});
        m_records.empty("HNL");
    }

    void write_fonts(const Paragraph &paragraph)
    {
        m_records.numbers("SFF", {paragraph.proportional, paragraph.serif, -1});
    }

    void write_text(const Zone &zone)
    {
        if (m_page.cells[size_t(zone.first_cell)].first_paragraph < 0) {
            m_records.numbers("BNP", {0, 0, 0, 0, 0, 1});
            m_records.numbers("SFS", {DefaultSize});
            m_records.numbers("SFF", {1, 1, -1});
            m_records.empty("HNL");
            return;
        }
        const Cell &cell = m_page.cells[size_t(zone.first_cell)];
        for (int p = cell.first_paragraph; p <= cell.last_paragraph; ++p) {
            const Paragraph &paragraph = m_page.paragraphs[size_t(p)];
            m_records.begin("BNP");
            m_records.twips(paragraph.space_before);
            m_records.number(paragraph.alignment);
            for (int indent : {paragraph.left_indent, paragraph.right_indent, paragraph.first_indent})
                m_records.twips(indent);
            m_records.number(paragraph.line_spacing);
            m_records.end();
            write_fonts(paragraph);
            for (int l = paragraph.first_line; l <= paragraph.last_line; ++l) {
                write_letters(m_page.lines[size_t(l)], true);
                m_records.empty(l == paragraph.last_line ? "HNL" : "SNL");
            }
        }
    }

    void write_table(const Zone &zone)
    {
        m_records.numbers("SFF", {1, 1, -1});
        m_records.numbers("SFS", {DefaultSize});
        for (int c = zone.first_cell; c <= zone.last_cell; ++c) {
            const RECT &rect = m_page.cells[size_t(c)].rect;
            if (c == zone.first_cell || m_page.cells[size_t(c) - 1].rect.right != rect.left)
                write_row(c, zone.last_cell);
            write_cell(m_page.cells[size_t(c)]);
            const bool more = c < zone.last_cell && m_page.cells[size_t(c) + 1].rect.left == rect.right;
            m_records.empty(more ? "NEC" : "NCR");
        }
    }

    void write_row(int first, int last)
    {
        const RECT &rect = m_page.cells[size_t(first)].rect;
        int end = first + 1;
        while (end <= last && m_page.cells[size_t(end)].rect.top == rect.top
               && m_page.cells[size_t(end)].rect.bottom == rect.bottom)
            ++end;
        m_records.begin("CEL");
        m_records.number(end - first);
        m_records.twips(rect.bottom - rect.top);
        for (int c = first; c < end; ++c)
            m_records.twips(m_page.cells[size_t(c)].rect.right - m_page.cells[size_t(c)].rect.left);
        m_records.end();
    }

    void write_tab(int pixels, int kind)
    {
        m_records.begin("NTB");
        m_records.number(1);
        m_records.twips(pixels);
        m_records.number(kind);
        m_records.end();
    }

    void write_cell(const Cell &cell)
    {
        constexpr int EmptyCellTab = 10, NoTab = 4;
        if (cell.first_paragraph < 0)
            write_tab(EmptyCellTab, 0);
        for (int p = cell.first_paragraph; p >= 0 && p <= cell.last_paragraph; ++p) {
            const Paragraph &paragraph = m_page.paragraphs[size_t(p)];
            write_fonts(paragraph);
            for (int l = paragraph.first_line; l <= paragraph.last_line; ++l) {
                const Line &line = m_page.lines[size_t(l)];
                if (line.tab_kind != NoTab)
                    write_tab(line.tab_position - cell.rect.left, line.tab_kind);
                write_letters(line, false);
                if (l != paragraph.last_line)
                    m_records.empty("HNL");
            }
        }
    }

    void write_letters(const Line &line, bool hyphens)
    {
        for (int i = line.first_letter; i >= 0 && i <= line.last_letter; ++i) {
            const LETTER &letter = m_page.letters[i];
            if (letter.spaces && i > line.first_letter) {
                LETTER space{};
                space.code = CHR_SPACE;
                space.language = m_page.letters[i - 1].language;
                space.language2 = m_page.letters[i - 1].language2;
                m_records.letter(space);
            }
            switch_style(letter.style, LETTER_STYLE_BOLD, "BBT", "EBT");
            switch_style(letter.style, LETTER_STYLE_ITALIC, "ITO", "ITF");
            switch_style(letter.style, LETTER_STYLE_UNDERLINED, "BUL", "EUL");
            if (letter.size != m_size)
                m_records.numbers("SFS", {m_size = letter.size});
            if (hyphens && i == line.last_letter && letter.code == CHR_HYPHEN)
                m_records.hyphen(letter);
            else
                m_records.letter(letter);
        }
    }

    void switch_style(int style, int bit, const char *on, const char *off)
    {
        if ((style ^ m_style) & bit) {
            m_records.empty(style & bit ? on : off);
            m_style ^= bit;
        }
    }

    const Page &m_page;
    Records m_records;
    int m_style = 0, m_size = 0;
};

// A path with control bytes would end its field early, a longer one would be cut and name another file.
std::string writable_path(const std::string &path)
{
    constexpr size_t Longest = 291;
    const bool plain = std::none_of(path.begin(), path.end(), [](char c) { return c >= 0 && c < ' '; });
    return plain && path.size() <= Longest ? path : "";
}

} // namespace

std::string page_records(const Page &page, AtmPage header)
{
    header.file = writable_path(header.file);
    header.original = writable_path(header.original);
    return PageWriter(page).write(header);
}

ZOVERR append_to_file(const char *file, const std::string &records)
{
    uint32_t handle = 0;
    if (ZovOpen(file, ZOV_READ_WRITE_CREATE, &handle) != ZOV_OK)
        return ZovSetError(ZOV_FILE_NO_TEMP_NAME, 0, file);
    uint32_t old_size = 0, written = 0;
    if (ZovSeek(handle, 0, ZOV_FROM_END) != ZOV_OK || ZovTell(handle, &old_size) != ZOV_OK) {
        ZovClose(handle);
        return ZovSetError(ZOV_FILE_SEEK, 0, file);
    }
    const ZOVERR code = ZovWrite(handle, records.data(), uint32_t(records.size()), &written);
    const bool whole = code == ZOV_OK && written == records.size();
    if (ZovClose(handle) == ZOV_OK && whole)
        return ZOV_OK;
    std::error_code ignored; // the failure to write is what counts
    if (file[0] != '*')
        std::filesystem::resize_file(file, old_size, ignored);
    return ZovSetError(ZOV_FILE_WRITE, 0, file);
}

} // namespace atm
