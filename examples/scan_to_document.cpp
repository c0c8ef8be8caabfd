// scan_to_document DOCUMENT: reads a stack of paper from the scanner into one document.
//
// Pages come from the feeder while it has paper, or one from the glass. SCANNER.INI beside the library names the scanner.
// They are scanned into an image file first, where documents find their pictures; when it cannot be read, it stays.
#include <cstdio>
#include <cstring>

#include "document_format.h"
#include "zovapi.h"

namespace {

// Tells the reason, and where the pages are that were scanned.
int failed(ZOVERR code, const char *work, const char *pages)
{
    char why[512] = "", details[512] = "";
    ZovGetErrorText(code, why, sizeof why);
    ZovGetLastError(nullptr, details, sizeof details);
    const bool more = details[0] && std::strcmp(details, why) != 0;
    std::fprintf(stderr, "%s: %s%s%s\n", work, why, more ? ": " : "", more ? details : "");
    int32_t count = 0;
    if (ZovGetImgFilePageCount(pages, &count) == ZOV_OK && count > 0)
        std::fprintf(stderr, "What was scanned is in %s\n", pages);
    ZovQuit();
    return 1;
}

ZOVERR scan(const char *file)
{
    ZOVERR code = ZovScanInit(nullptr, 0);
    if (code == ZOV_OK)
        code = ZovSetScanResolution(300);
    if (code == ZOV_OK)
        code = ZovScanPages(file, FF_TIFPB, nullptr);
    ZovScanQuit();
    return code;
}

ZOVERR read(const char *file, const char *format, const char *document)
{
    ZovSetImgSource(IMG_SOURCE_FILE);
    ZovSetImgFileName(file);
    ZovSetImgFilePage(0);
    const ZOVERR code = ZovSetTextFormat(format);
    return code == ZOV_OK ? ZovProcessPages(document, nullptr, nullptr) : code;
}

} // namespace

int main(int count, char **arguments)
{
    const char *format = count == 2 ? format_for(arguments[1]) : nullptr;
    if (!format) {
        std::fputs("Usage: scan_to_document DOCUMENT\n"
                   "The document's ending tells its format: .txt, .html, .pdf, .rtf, .doc, .xls, .csv, .xml or .opf\n",
                   stderr);
        return 2;
    }
    ZovInit(0);
    char pages[4096] = "";
    if (const ZOVERR code = ZovGetTmpFileName(nullptr, "scan", ".tif", pages, sizeof pages))
        return failed(code, "There is no place for the scanned pages", pages);
    if (const ZOVERR code = scan(pages))
        return failed(code, "Scanning failed", pages);
    if (const ZOVERR code = read(pages, format, arguments[1]))
        return failed(code, "Reading failed", pages);
    ZovRemove(pages);
    return ZovQuit();
}
