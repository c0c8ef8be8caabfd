#include "IMF/pcx_file.h"

#include <algorithm>
#include <cstring>

#include "imgproc.h"
#include "qvkit/kernels.h"

namespace {

constexpr uint32_t HEAD_SIZE = 128, SMALL_PALETTE = 16; // where 16 colours stand in the header
constexpr uint32_t PALETTE_MARK = 12, PALETTE_SIZE = 1 + 768;
constexpr int32_t KNOWN_RESOLUTIONS[] = {75, 100, 150, 200, 240, 300, 400, 600};

constexpr uint32_t DCX_MAGIC = 987654321;
constexpr uint32_t DCX_ENTRIES = 1024, MOST_DCX_PAGES = 1000, FIRST_DCX_PAGE = 4 + 4 * DCX_ENTRIES;

int32_t resolution(const uint8_t *number)
{
    const int32_t dots = low16(number);
    return std::count(std::begin(KNOWN_RESOLUTIONS), std::end(KNOWN_RESOLUTIONS), dots) ? dots : 300;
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
    if (low32(number) != DCX_MAGIC)
        throw ZOV_IMF_FORMAT;
    for (std::vector<uint32_t> pages; pages.size() <= DCX_ENTRIES;) {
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
    read_page(page, 0, file_.limit());
    page.format = FF_PCX;
}

void PcxReader::read_page(Page &page, uint32_t start, uint32_t end)
{
    uint8_t head[HEAD_SIZE];
    file_.seek(start);
    file_.read(head, HEAD_SIZE);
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
    planeBytes_ = low16(head + 66);
    if (planeBytes_ < size_t(page.lineBytes))
        throw ZOV_IMF_FORMAT;
    row_.resize(planeBytes_ * size_t(planes));
    plane_ = 0;
    read_palette(page, head, start, end);
    input_.start(start + HEAD_SIZE, end - start - HEAD_SIZE);
}

// 16 colours stand in the header, unless it holds nothing or a ramp of greys; 256 stand behind the page.
void PcxReader::read_palette(Page &page, const uint8_t *head, uint32_t start, uint32_t end)
{
    constexpr int WITHOUT_PALETTE = 3;
    Palette palette = {};
    if (page.bitsPerPixel == 4 && head[1] != WITHOUT_PALETTE) {
        std::copy_n(head + SMALL_PALETTE, 48, palette.begin());
        const bool empty = std::all_of(palette.begin(), palette.end(), [](uint8_t value) { return value == 0; });
        if (!empty && !is_ramp(palette, 16))
            page.palette = palette;
    } else if (page.bitsPerPixel == 8 && head[1] == 5 && end - start > HEAD_SIZE + PALETTE_SIZE) {
        uint8_t mark = 0;
        file_.seek(end - PALETTE_SIZE);
        file_.read(&mark, 1);
        if (mark != PALETTE_MARK)
            return;
        file_.read(palette.data(), palette.size());
        page.palette = palette;
    }
}

// A byte above 192 is a count for the byte behind it. Runs go on from plane to plane but end with their row.
void PcxReader::read_row()
{
    uint8_t *to = row_.data(), *const end = to + row_.size();
    while (to < end) {
        int value = input_.byte(), count = 1;
        if (value > 192) {
            count = value & 63;
            value = input_.byte();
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
    if (plane_ == 0)
        read_row();
    std::memcpy(out, row_.data() + plane_ * planeBytes_, size_t(page().lineBytes));
    plane_ = (plane_ + 1) % (row_.size() / planeBytes_);
    return true;
}

int32_t DcxReader::count_pages()
{
    pages_ = dcx_table(file_);
    return int32_t(pages_.size());
}

void DcxReader::read_header(int32_t number, Page &page)
{
    // A page ends where the next one in the file begins, whatever their order in the table.
    const uint32_t start = pages_[size_t(number)];
    uint32_t end = file_.limit();
    if (start >= end)
        throw ZOV_IMF_READ;
    for (const uint32_t other : pages_)
        if (other > start)
            end = std::min(end, other);
    read_page(page, start, end);
    page.format = FF_DCX;
}

// ---- writing ----

void PcxWriter::start(const PageToWrite &page)
{
    if (file_.size())
        throw ZOV_IMF_NOT_EMPTY;
    start_page(page, 0);
}

void PcxWriter::start_page(const PageToWrite &page, uint32_t position)
{
    if (page.width > UINT16_MAX + 1 || page.height > UINT16_MAX + 1)
        throw ZOV_IMF_SIZE;
    page_ = page;
    lines_ = 0;
    start_ = position;
    plane_.resize((page.bitsPerPixel == 24 ? size_t(page.width) : page.line_bytes()) + 1);
    if (plane_.size() / 2 * 2 > UINT16_MAX)
        throw ZOV_IMF_SIZE;
    output_.start(position + HEAD_SIZE);
}

void PcxWriter::line(const uint8_t *pixels)
{
    const size_t bytes = plane_.size() - 1;
    for (int plane = 0; plane < (page_.bitsPerPixel == 24 ? 3 : 1); ++plane) {
        if (page_.bitsPerPixel == 24)
            Column8ToRow(pixels + plane, plane_.data(), page_.width, 3, 1);
        else if (page_.bitsPerPixel == 1)
            std::transform(pixels, pixels + bytes, plane_.begin(), [](uint8_t b) { return uint8_t(~b); });
        else
            std::copy_n(pixels, bytes, plane_.begin());
        plane_[bytes] = 0; // makes the length even
        write_runs((bytes + 1) / 2 * 2);
    }
    ++lines_;
}

void PcxWriter::write_runs(size_t bytes)
{
    for (size_t i = 0; i < bytes;) {
        const uint8_t value = plane_[i];
        size_t count = 1;
        while (count < 63 && i + count < bytes && plane_[i + count] == value)
            ++count;
        if (count > 1 || value >= 192)
            output_.byte(uint8_t(192 + count));
        output_.byte(value);
        i += count;
    }
}

void PcxWriter::finish()
{
    const uint32_t bits = page_.bitsPerPixel;
    if (bits == 8) {
        output_.byte(PALETTE_MARK);
        if (page_.palette)
            output_.write(page_.palette->data(), page_.palette->size());
        for (int i = 0; i < 3 * 256 && !page_.palette; ++i)
            output_.byte(uint8_t(i / 3));
    }
    output_.flush();

    uint8_t head[HEAD_SIZE] = {10, uint8_t(bits == 1 ? 3 : 5), 1, uint8_t(bits == 24 ? 8 : bits)};
    put_low16(head + 8, uint32_t(page_.width - 1));
    put_low16(head + 10, uint32_t(lines_ - 1));
    put_low16(head + 12, uint32_t(page_.xres));
    put_low16(head + 14, uint32_t(page_.yres));
    for (uint32_t i = 0; i < 48 && bits == 4; ++i)
        head[SMALL_PALETTE + i] = uint8_t(i / 3 * 17);
    head[65] = bits == 24 ? 3 : 1;
    put_low16(head + 66, uint32_t(plane_.size() / 2 * 2));
    put_low16(head + 68, bits == 1 || bits == 24 ? 1 : 2);
    file_.seek(start_);
    file_.write(head, HEAD_SIZE);
}

void DcxWriter::start(const PageToWrite &page)
{
    const uint32_t end = file_.size();
    newFile_ = end == 0;
    if (!newFile_ && !page.append)
        throw ZOV_IMF_NOT_EMPTY;
    const std::vector<uint32_t> pages = newFile_ ? std::vector<uint32_t>() : dcx_table(file_);
    number_ = int32_t(pages.size());
    // Some programs begin with the pages right behind the table that these need.
    uint32_t tableEnd = newFile_ ? FIRST_DCX_PAGE : end;
    for (const uint32_t other : pages)
        tableEnd = std::min(tableEnd, other);
    if (pages.size() >= MOST_DCX_PAGES || 4 + 4 * (pages.size() + 2) > tableEnd)
        throw ZOV_IMF_PAGE;
    position_ = newFile_ ? FIRST_DCX_PAGE : end;
    start_page(page, position_);
}

void DcxWriter::finish()
{
    PcxWriter::finish();
    if (newFile_) {
        uint8_t table[FIRST_DCX_PAGE] = {};
        put_low32(table, DCX_MAGIC);
        file_.seek(0);
        file_.write(table, sizeof table);
    }
    uint8_t entries[8] = {}; // the second ends the table
    put_low32(entries, position_);
    file_.seek(4 + 4 * uint32_t(number_));
    file_.write(entries, sizeof entries);
}
