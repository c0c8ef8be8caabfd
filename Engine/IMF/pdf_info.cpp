// The text layer of a PDF page as a record, and its file: the number of letters, the letters, the number of fonts, the
// fonts, without gaps.

#include <cstring>
#include <memory>

#include "Ground/guard.h"
#include "Ground/replace_file.h"
#include "IMF/byte_file.h"
#include "IMF/pdf_library.h"
#include "IMG/text_layer.h"
#include "imf.h"

namespace {

struct FreeInfo {
    void operator()(PDFINFO *info) const { ImfFreePdfInfo(info); }
};

void read_bytes(uint32_t file, void *out, uint32_t size)
{
    uint32_t done = 0;
    check_code(ZovRead(file, out, size, &done));
    if (done != size)
        throw ZOV_FILE_READ;
}

void write_bytes(uint32_t file, const void *data, uint32_t size)
{
    uint32_t done = 0;
    check_code(ZovWrite(file, data, size, &done));
    if (done != size)
        throw ZOV_FILE_WRITE;
}

// A number and as many records. No block is made for more than the file holds.
void *read_records(uint32_t file, uint32_t recordSize, uint32_t &count)
{
    uint8_t number[4];
    read_bytes(file, number, 4);
    const uint32_t wanted = low32(number);
    uint32_t size = 0, position = 0;
    if (!wanted)
        return nullptr;
    ZovGetFileSize(file, &size);
    ZovTell(file, &position);
    if (position > size || wanted > (size - position) / recordSize)
        throw ZOV_FILE_READ;
    void *const records = ZovMemAlloc(ZOV_MEM_PLAIN, size_t(wanted) * recordSize);
    if (!records)
        throw ZOV_NO_MEMORY;
    try {
        read_bytes(file, records, wanted * recordSize);
    } catch (tagZOVERR) {
        ZovMemFree(records);
        throw;
    }
    count = wanted;
    return records;
}

void write_records(uint32_t file, const void *records, uint32_t recordSize, uint32_t count)
{
    uint8_t number[4];
    put_low32(number, count);
    write_bytes(file, number, 4);
    if (count)
        write_bytes(file, records, count * recordSize);
}

bool is_pdf(const char *path)
{
    uint32_t file = 0;
    check_code(ZovOpen(path, ZOV_READ, &file));
    char head[8];
    uint32_t done = 0;
    const ZOVERR code = ZovRead(file, head, sizeof head, &done);
    ZovClose(file);
    if (code || done != sizeof head)
        throw ZOV_IMF_READ;
    return BeginsAsPdf(head);
}

PDFINFO *read_text_layer(const char *path, int32_t page)
{
    ZovTrace(TRACE_LINE, "---IMF--- GetPdfLetters be, file: %s \tPage: %d\n", path, page);
    const PdfEntries &pdf = pdf_entries();
    const PdfDocument document(path);
    std::unique_ptr<PDFINFO, FreeInfo> info(new PDFINFO{});
    LETTER *letters = nullptr;
    uint32_t count = 0, notEmbedded = 0;
    const int32_t code = pdf.getLetters(document.handle(), uint32_t(page), &letters, &count);
    ZovTrace(TRACE_LINE, "---IMF--- pPdGetLetters %s\n", code ? "hibas visszteres" : "lefutott");
    check_code(ZOVERR(code));
    if (count) {
        info->letters = static_cast<LETTER *>(ZovMemAlloc(ZOV_MEM_PLAIN, count * sizeof(LETTER)));
        if (!info->letters)
            throw ZOV_IMF_SIZE;
        std::memcpy(info->letters, letters, count * sizeof(LETTER));
        info->letterCount = count;
    }
    check_code(ZOVERR(pdf.getFonts(document.handle(), &info->fonts, &info->fontCount, &notEmbedded)));
    ZovTrace(TRACE_LINE, "---IMF--- GetPdfLetters ki\n");
    info->attributes = (count ? 0 : PDFINFO_NO_LETTERS) | (notEmbedded & 0xFF ? PDFINFO_FONT_FLAG : 0);
    return info.release();
}

template <class Work>
ZOVERR with_record(const char *function, const PDFINFO *info, const Work &work)
{
    ZovTrace(TRACE_LINE, "---IMF--- %s be\n", function);
    if (!info)
        return ZOV_NULL_POINTER;
    work();
    ZovTrace(TRACE_LINE, "---IMF--- %s ki\n", function);
    return ZOV_OK;
}

} // namespace

ZOVERR ImfGetPdfInfo(const char *path, int32_t page, PDFINFO **info)
{
    if (!path || !info)
        return ZOV_NULL_POINTER;
    *info = nullptr;
    const ZOVERR code = guarded([&]() -> ZOVERR {
        if (is_pdf(path))
            *info = read_text_layer(path, page);
        return ZOV_OK;
    });
    return code == ZOV_MODULE_LOAD ? ZOV_OK : code; // without a PDF reader no page has a text layer
}

ZOVERR ImfFreePdfInfo(PDFINFO *info)
{
    ZovTrace(TRACE_LINE, "---IMF--- FreePdfInfo be\n");
    free_text_layer(info);
    ZovTrace(TRACE_LINE, "---IMF--- FreePdfInfo ki\n");
    return ZOV_OK;
}

ZOVERR ImfGetTextFromPdfInfo(const PDFINFO *info, LETTER **letters, uint32_t *count)
{
    return with_record("GetTextFromPdfInfo", info, [&] {
        if (letters)
            *letters = info->letters;
        if (count)
            *count = info->letterCount;
    });
}

ZOVERR ImfGetFontsFromPdfInfo(const PDFINFO *info, void **fonts, uint32_t *count)
{
    return with_record("GetFontsFromPdfInfo", info, [&] {
        if (fonts)
            *fonts = info->fonts;
        if (count)
            *count = info->fontCount;
    });
}

ZOVERR ImfGetAttribsFromPdfInfo(const PDFINFO *info, uint32_t *attributes)
{
    return with_record("GetAttribsFromPdfInfo", attributes ? info : nullptr, [&] { *attributes = info->attributes; });
}

ZOVERR ImfSetAttribsToPdfInfo(PDFINFO *info, uint32_t attributes)
{
    return with_record("SetAttribsToPdfInfo", info, [&] { info->attributes = attributes; });
}

ZOVERR ImfLoadPdfInfo(uint32_t file, PDFINFO **info)
{
    if (!info)
        return ZOV_NULL_POINTER;
    *info = nullptr;
    ZovTrace(TRACE_LINE, "---IMF--- LoadPdfInfo be\n");
    return guarded([&]() -> ZOVERR {
        std::unique_ptr<PDFINFO, FreeInfo> loaded(new PDFINFO{});
        loaded->letters = static_cast<LETTER *>(read_records(file, sizeof(LETTER), loaded->letterCount));
        loaded->fonts = read_records(file, PDFINFO_FONT_SIZE, loaded->fontCount);
        *info = loaded.release();
        ZovTrace(TRACE_LINE, "---IMF--- LoadPdfInfo ki\n");
        return ZOV_OK;
    });
}

ZOVERR ImfLoadPdfInfoFile(const char *path, PDFINFO **info)
{
    uint32_t file = 0;
    if (const ZOVERR code = ZovOpen(path, ZOV_READ, &file))
        return code;
    const ZOVERR code = ImfLoadPdfInfo(file, info);
    ZovClose(file);
    return code;
}

// Without a record the file is empty.
ZOVERR ImfSavePdfInfoFile(const char *path, const PDFINFO *info)
{
    if (!path)
        return ZOV_NULL_POINTER;
    ZovTrace(TRACE_LINE, "---IMF--- SavePdfInfoFile be\n");
    return guarded([&]() -> ZOVERR {
        FileReplacement file(path);
        if (const ZOVERR code = file.open())
            return code;
        ZovTrace(TRACE_LINE, "---IMF--- SavePdfInfo be\n");
        if (info) {
            write_records(file.handle(), info->letters, sizeof(LETTER), info->letterCount);
            write_records(file.handle(), info->fonts, PDFINFO_FONT_SIZE, info->fontCount);
            ZovTrace(TRACE_LINE, "---IMF--- SavePdfInfo ki\n");
        }
        return file.commit();
    });
}
