#include "IMF/pcx_file.h"

#include <algorithm>
#include <cstring>

#include "imgproc.h"
#include "kernels.h"

namespace {

constexpr uint32_t HeadSize = 128, SmallPalette = 16; // where 16 colours stand in the header
constexpr uint32_t PaletteMark = 12, PaletteSize = 1 + 768;
constexpr int32_t KnownResolutions[] = {75, 100, 150, 200, 240, 300, 400, 600};

constexpr uint32_t DcxMagic = 987654321;
constexpr uint32_t DcxEntries = 1024, MostDcxPages = 1000, FirstDcxPage = 4 + 4 * DcxEntries;

int32_t resolution(const uint8_t *number)
{
    const int32_t dots = low16(number);
    return std::count(std::begin(KnownResolutions), std::end(KnownResolutions), dots) ? dots : 300;
}

bool is_ramp(const Palette &palette, size_t colors)
{
    for (size_t i = 0; i < 3 * colors; ++i)
        if (palette[i] != i / 3 * 255 / (colors - 1))
            return false;
    return true;
}

// The offsets of the pages; throws 524 for a table that does not end.
std::vector<uint32_t> dcx_table(ByteFile &file)
{
    uint8_t number[4];
    file.seek(0);
    file.read(number, 4);
    if (low32(number) != DcxMagic)
        throw ZOV_IMF_FORMAT;
    for (std::vector<uint32_t> pages; pages.size() <= DcxEntries;) {
        if (file.read_some(number, 4) != 4)
            break;
        if (!low32(number))
            return pages;
        pages.push_back(low32(number));
    }
    throw ZOV_IMF_FORMAT;
}

} // namespace

void PcxReader::read_header(int32_t, Page &page)
{
    read_page(page, 0, m_file.limit());
    page.format = FF_PCX;
}

void PcxReader::read_page(Page &page, uint32_t start, uint32_t end)
{
    uint8_t head[HeadSize];
    m_file.seek(start);
    m_file.read(head, HeadSize);
    const int version = head[1], depth = head[3], planes = head[65];
    if (head[0] != 10 || version > 5 || version == 1 || head[2] != 1)
        throw ZOV_IMF_FORMAT;
    const int bits = depth * planes;
    if ((planes != 1 && planes != 3) || (bits != 1 && bits != 4 && bits != 8 && bits != 24))
        throw ZOV_IMF_UNSUPPORTED;
    page.width = low16(head + 8) - low16(head + 4) + 1;
    page.height = low16(head + 10) - low16(head + 6) + 1;
    page.bitsPerPixel = uint16_t(bits);
    page.xres = resolution(head + 12);
    page.yres = resolution(head + 14);
    page.inverted = bits == 1;
    page.layout = planes == 3 ? CONV_PLANE_LINES : 0;
    page.fit(end - start);
    m_planeBytes = low16(head + 66);
    if (m_planeBytes < size_t(page.lineBytes))
        throw ZOV_IMF_FORMAT;
    m_row.resize(m_planeBytes * size_t(planes));
    m_plane = 0;
    read_palette(page, head, start, end);
    m_input.start(start + HeadSize, end - start - HeadSize);
}

// 16 colours stand in the header, unless it holds nothing or a ramp of greys; 256 stand behind the page.
void PcxReader::read_palette(Page &page, const uint8_t *head, uint32_t start, uint32_t end)
{
    constexpr int WithoutPalette = 3;
    Palette palette = {};
    if (page.bitsPerPixel == 4 && head[1] != WithoutPalette) {
        std::copy_n(head + SmallPalette, 48, palette.begin());
        const bool empty = std::all_of(palette.begin(), palette.end(), [](uint8_t value) { return value == 0; });
        if (!empty && !is_ramp(palette, 16))
            page.palette = palette;
    } else if (page.bitsPerPixel == 8 && head[1] == 5 && end - start > HeadSize + PaletteSize) {
        uint8_t mark = 0;
        m_file.seek(end - PaletteSize);
        m_file.read(&mark, 1);
        if (mark != PaletteMark)
            return;
        m_file.read(palette.data(), palette.size());
        page.palette = palette;
    }
}

// A byte above 192 is a count for the byte behind it. Runs go on from plane to plane but end with their row.
void PcxReader::read_row()
{
    uint8_t *to = m_row.data(), *const end = to + m_row.size();
    while (to < end) {
        int value = m_input.byte(), count = 1;
        if (value >= 192) {
            count = value & 63;
            value = m_input.byte();
        }
        if (value < 0)
            throw ZOV_IMF_LINE;
        count = int(std::min<ptrdiff_t>(count, end - to));
        std::memset(to, value, size_t(count));
        to += count;
    }
}

bool PcxReader::read_line(uint8_t *out)
{
    if (m_plane == 0)
        read_row();
    std::memcpy(out, m_row.data() + m_plane * m_planeBytes, size_t(page().lineBytes));
    m_plane = (m_plane + 1) % (m_row.size() / m_planeBytes);
    return true;
}

int32_t DcxReader::count_pages()
{
    m_pages = dcx_table(m_file);
    return int32_t(m_pages.size());
}

void DcxReader::read_header(int32_t number, Page &page)
{
    // A page ends where the next one in the file begins, whatever their order in the table.
    const uint32_t start = m_pages[size_t(number)];
    uint32_t end = m_file.limit();
    if (start >= end)
        throw ZOV_IMF_READ;
    for (const uint32_t other : m_pages)
        if (other > start)
            end = std::min(end, other);
    read_page(page, start, end);
    page.format = FF_DCX;
}

// ---- writing ----

void PcxWriter::start(const PageToWrite &page)
{
    if (m_file.size())
        throw ZOV_IMF_NOT_EMPTY;
    start_page(page, 0);
}

void PcxWriter::start_page(const PageToWrite &page, uint32_t position)
{
    if (page.width > UINT16_MAX + 1 || page.height > UINT16_MAX + 1)
        throw ZOV_IMF_SIZE;
    m_page = page;
    m_lines = 0;
    m_start = position;
    m_plane.resize((page.bitsPerPixel == 24 ? size_t(page.width) : page.line_bytes()) + 1);
    m_output.start(position + HeadSize);
}

void PcxWriter::line(const uint8_t *pixels)
{
    const size_t bytes = m_plane.size() - 1;
    for (int plane = 0; plane < (m_page.bitsPerPixel == 24 ? 3 : 1); ++plane) {
        if (m_page.bitsPerPixel == 24)
            Column8ToRow(pixels + plane, m_plane.data(), m_page.width, 3, 1);
        else if (m_page.bitsPerPixel == 1)
            std::transform(pixels, pixels + bytes, m_plane.begin(), [](uint8_t b) { return uint8_t(~b); });
        else
            std::copy_n(pixels, bytes, m_plane.begin());
        m_plane[bytes] = 0; // makes the length even
        write_runs((bytes + 1) / 2 * 2);
    }
    ++m_lines;
}

void PcxWriter::write_runs(size_t bytes)
{
    for (size_t i = 0; i < bytes;) {
        const uint8_t value = m_plane[i];
        size_t count = 1;
        while (count < 63 && i + count < bytes && m_plane[i + count] == value)
            ++count;
        if (count > 1 || value >= 192)
            m_output.byte(uint8_t(192 + count));
        m_output.byte(value);
        i += count;
    }
}

void PcxWriter::finish()
{
    const uint32_t bits = m_page.bitsPerPixel;
    if (bits == 8) {
        m_output.byte(PaletteMark);
        if (m_page.palette)
            m_output.write(m_page.palette->data(), m_page.palette->size());
        for (int i = 0; i < 3 * 256 && !m_page.palette; ++i)
            m_output.byte(uint8_t(i / 3));
    }
    m_output.flush();

    uint8_t head[HeadSize] = {10, uint8_t(bits == 1 ? 3 : 5), 1, uint8_t(bits == 24 ? 8 : bits)};
    put_low16(head + 8, uint32_t(m_page.width - 1));
    put_low16(head + 10, uint32_t(m_lines - 1));
    put_low16(head + 12, uint32_t(m_page.xres));
    put_low16(head + 14, uint32_t(m_page.yres));
    for (uint32_t i = 0; i < 48 && bits == 4; ++i)
        head[SmallPalette + i] = uint8_t(i / 3 * 17);
    head[65] = bits == 24 ? 3 : 1;
    put_low16(head + 66, uint32_t(m_plane.size() / 2 * 2));
    put_low16(head + 68, bits == 1 || bits == 24 ? 1 : 2);
    m_file.seek(m_start);
    m_file.write(head, HeadSize);
}

void DcxWriter::start(const PageToWrite &page)
{
    const uint32_t end = m_file.size();
    m_newFile = end == 0;
    if (!m_newFile && !page.append)
        throw ZOV_IMF_NOT_EMPTY;
    m_number = m_newFile ? 0 : int32_t(dcx_table(m_file).size());
    if (m_number >= int32_t(MostDcxPages))
        throw ZOV_IMF_PAGE;
    m_position = m_newFile ? FirstDcxPage : end;
    start_page(page, m_position);
}

void DcxWriter::finish()
{
    PcxWriter::finish();
    if (m_newFile) {
        uint8_t table[FirstDcxPage] = {};
        put_low32(table, DcxMagic);
        m_file.seek(0);
        m_file.write(table, sizeof table);
    }
    uint8_t number[4];
    put_low32(number, m_position);
    m_file.seek(4 + 4 * uint32_t(m_number));
    m_file.write(number, 4);
}
