// The exported functions that read and write pages line by line.

#include <algorithm>
#include <cstring>
#include <utility>

#include "Ground/guard.h"
#include "IMF/formats.h"
#include "IMF/image_reader.h"
#include "IMF/image_writer.h"
#include "IMF/pages.h"
#include "IMF/single_engine.h"
#include "IMG/registry.h"
#include "img.h"
#include "imgproc.h"

struct tagIMFFILE {
    Turn turn;
    std::unique_ptr<ImageReader> reader;
    std::unique_ptr<ImageWriter> writer;
    std::string path;               // of a file to write whose pages tell their format
    ZOVERR noLines = ZOV_PARAMETER; // why no line can be written: no page is begun, or it has failed
};

namespace {

ZOVERR recorded(ZOVERR code) { return code ? ZovSetError(code, 0, "") : code; }

// Where only one file is open at a time, its handle is 1.
tagIMFFILE *onlyFile = nullptr;
const HIMF ONLY_FILE = reinterpret_cast<HIMF>(uintptr_t(1));

tagIMFFILE &checked(HIMF file)
{
    tagIMFFILE *const open = file == ONLY_FILE ? onlyFile : file;
    if (!open)
        throw ZOV_PARAMETER;
    return *open;
}

ImageReader &reader_of(HIMF file)
{
    if (!checked(file).reader)
        throw ZOV_PARAMETER;
    return *checked(file).reader;
}

ImageWriter &writer_of(HIMF file)
{
    if (!checked(file).writer)
        throw ZOV_PARAMETER;
    return *checked(file).writer;
}

ImageWriter &writer_for(HIMF file, int32_t format)
{
    tagIMFFILE &open = checked(file);
    if (!open.path.empty()) {
        if (format == FF_AWD || format == FF_KUM || format == FF_VEDN || format > FF_ORB3)
            throw ZOV_IMF_LINE;
        open.writer.reset(); // a file in memory is open only once
        open.writer = make_writer(ByteFile(open.path, ZOV_READ_WRITE_CREATE), format);
    }
    return writer_of(file);
}

// Works on the page that is being written. One that fails gets no further line and no end.
template <class Work>
ZOVERR go_on_writing(HIMF file, const Work &work)
{
    return guarded([&]() -> ZOVERR {
        ImageWriter &writer = writer_of(file);
        ZOVERR &noLines = checked(file).noLines;
        if (!noLines)
            noLines = guarded([&]() -> ZOVERR {
                work(writer);
                return ZOV_OK;
            });
        return noLines;
    });
}

// `out` receives the answer.
template <class Out, class Work>
ZOVERR ask_reader(HIMF file, Out *out, const Work &work)
{
    if (!out)
        return ZOV_NULL_POINTER;
    return guarded([&]() -> ZOVERR {
        work(reader_of(file), *out);
        return ZOV_OK;
    });
}

} // namespace

ZOVERR ImfStart(const char *path, int32_t mode, HIMF *file, int32_t typeOrFormat)
{
    constexpr int32_t READING = 1;
    if (!path || !file)
        return ZOV_NULL_POINTER;
    *file = nullptr;
    return guarded([&]() -> ZOVERR {
        auto opened = std::make_unique<tagIMFFILE>();
        if (mode == READING)
            opened->reader = open_reader(path, opened->turn.is_taken() ? FT_DETECT : typeOrFormat);
        else if (opened->turn.is_taken())
            opened->path = (ByteFile(path, ZOV_READ_WRITE_CREATE), path); // shows at once whether it can be written
        else
            opened->writer = make_writer(ByteFile(path, ZOV_READ_WRITE_CREATE), typeOrFormat);
        if (imf::oneFileAtATime) { // whoever had one before has closed it, or this thread would still wait
            delete std::exchange(onlyFile, opened.release());
            *file = ONLY_FILE;
        } else {
            *file = opened.release();
        }
        return ZOV_OK;
    });
}

ZOVERR ImfEnd(HIMF file)
{
    delete (file == ONLY_FILE ? std::exchange(onlyFile, nullptr) : file);
    return ZOV_OK;
}

ZOVERR ImfGetFileType(HIMF file, int32_t *type)
{
    return ask_reader(file, type, [](const ImageReader &reader, int32_t &out) { out = reader.type(); });
}

ZOVERR ImfLoadHeader(HIMF file, int32_t page, IMF_HEADER *header)
{
    const auto read = [&](ImageReader &reader, IMF_HEADER &out) { out = reader.start_page(page).header(); };
    return recorded(ask_reader(file, header, read));
}

ZOVERR ImfLoadHeaderTmp(HIMF *file, int32_t page, IMF_HEADER *header)
{
    return ImfLoadHeader(file ? *file : nullptr, page, header);
}

ZOVERR ImfLoadLine(HIMF file, uint8_t *line)
{
    const ZOVERR code = guarded([&] { return reader_of(file).line(line); });
    return recorded(code && file != ONLY_FILE ? ZOV_IMF_LINE : code);
}

ZOVERR ImfSeekToLine(HIMF file, int32_t line)
{
    return recorded(guarded([&]() -> ZOVERR {
        reader_of(file).seek_to_line(line);
        return ZOV_OK;
    }));
}

// 1-bit bodies begin with the top line, all others with the bottom one.
ZOVERR ImfLoadBody(HIMF file, uint8_t **body)
{
    return recorded(ask_reader(file, body, [](ImageReader &reader, uint8_t *&out) {
        out = nullptr;
        const Page &page = reader.page();
        reader.seek_to_line(0);
        const size_t stride = size_t(page.bytesPerLine);
        std::vector<uint8_t> line(stride + 8);
        auto free = [](uint8_t *block) { ZovMemFree(block); };
        std::unique_ptr<uint8_t, decltype(free)> bits(
            static_cast<uint8_t *>(ZovMemAlloc(ZOV_MEM_ZERO, stride * size_t(page.height))), free);
        if (!bits)
            throw ZOV_IMF_SIZE;
        const bool reversed = (page.bitsPerPixel > 1) != ((page.layout & CONV_FLIP_VERTICAL) != 0);
        for (int32_t i = 0; i < page.lines; ++i) {
            check_code(reader.line(line.data()));
            const bool whole = page.layout & CONV_PLANES;
            const int32_t row = !page.planes() ? i : whole ? i % page.height : i / 3;
            const int32_t plane = whole ? i / page.height : i % 3;
            uint8_t *const to = bits.get() + stride * size_t(reversed ? page.height - 1 - row : row);
            if (!page.planes())
                std::copy_n(line.begin(), page.lineBytes, to);
            else
                for (int32_t x = 0; x < page.width; ++x)
                    to[3 * x + plane] = line[size_t(x)];
        }
        out = bits.release();
    }));
}

ZOVERR ImfIsPalette(HIMF file, int32_t *answer)
{
    return ask_reader(file, answer,
                      [](const ImageReader &reader, int32_t &out) { out = reader.page().palette.has_value(); });
}

ZOVERR ImfGetPalette(HIMF file, uint8_t *palette)
{
    return ask_reader(file, palette, [](const ImageReader &reader, uint8_t &out) {
        const Page &page = reader.page();
        if (page.palette)
            std::copy_n(page.palette->begin(), 3 << std::min<int>(page.bitsPerPixel, 8), &out);
    });
}

ZOVERR ImfGetImageAttrib(HIMF file, uint32_t *attributes)
{
    return ask_reader(file, attributes, [](const ImageReader &reader, uint32_t &out) {
        const Page &page = reader.page();
        out = page.layout | (is_bmp(page.format) ? CONV_BGR : 0);
    });
}

// ---- writing ----

ZOVERR ImfSaveHeader(HIMF file, const IMF_HEADER *header, int32_t append, int32_t format, int32_t photometric)
{
    return recorded(guarded([&]() -> ZOVERR {
        if (!header || header->width <= 0 || header->height <= 0)
            throw ZOV_PARAMETER;
        if (append && !save_format(format).append)
            throw ZOV_IMF_EXISTS;
        PageToWrite page;
        page.width = header->width;
        page.height = header->height;
        page.bitsPerPixel = header->bitsPerPixel;
        page.xres = header->xres;
        page.yres = header->yres;
        page.format = format;
        page.append = append;
        page.photometric = uint16_t(photometric);
        page.bits = header->bits;
        page.bytesPerLine = header->bytesPerLine;
        ImageWriter &writer = writer_for(file, format);
        checked(file).noLines = ZOV_PARAMETER;
        writer.start(page);
        checked(file).noLines = ZOV_OK;
        return ZOV_OK;
    }));
}

// A block of lines deeper than 1 bit has the bottom line first, except for JPEG, PNG, GIF and ORB.
ZOVERR ImfSaveLines(HIMF file, const IMF_HEADER *header, const uint8_t *lines, int32_t count, int32_t format)
{
    if (!header || !lines)
        return recorded(ZOV_PARAMETER);
    return recorded(go_on_writing(file, [&](ImageWriter &writer) {
        const bool downwards = header->bitsPerPixel == 1 || format == FF_PNG || format == FF_GIF || is_orb(format) ||
                               (format >= FF_JPG_SUPERB && format <= FF_JPG_LOW);
        for (int32_t i = 0; i < count; ++i)
            writer.line(lines + ptrdiff_t(downwards ? i : count - 1 - i) * header->bytesPerLine);
    }));
}

ZOVERR ImfSaveEnd(HIMF file, const IMF_HEADER *, int32_t)
{
    const ZOVERR code = go_on_writing(file, [](ImageWriter &writer) { writer.finish(); });
    if (!code)
        checked(file).noLines = ZOV_PARAMETER;
    return recorded(code);
}

// Of the one file that is open.
ZOVERR SaveRect(HIMF file, int32_t format, HIMG handle, const RECT *rect, int32_t append)
{
    return recorded(guarded([&]() -> ZOVERR {
        const ImageTurn turn(handle, PageUse::READS);
        CImage *const image = turn.image();
        if (!image)
            throw ZOV_PARAMETER;
        report_start();
        ImageWriter &writer = writer_for(file, format);
        checked(file).noLines = ZOV_PARAMETER; // of a page that was begun before
        write_page(writer, format, *image, rect, append);
        return ZOV_OK;
    }));
}
