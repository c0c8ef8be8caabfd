// scan_to_document DOCUMENT: reads a stack of paper from the scanner into one document.
//
// Pages come from the feeder while it has paper, or one from the glass. SCANNER.INI beside the library names the scanner.
// They are scanned into DOCUMENT.tif first, where documents find their pictures; it stays, because nobody may be able to
// scan the paper again.
#include <cstdio>
#include <cstring>
#include <string>

#include "document_format.h"
#include "on_disk.h"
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

ZOVERR read(const char *file, const char *document)
{
    ZovSetImgSource(IMG_SOURCE_FILE);
    ZovSetImgFileName(file);
    ZovSetImgFilePage(0);
    return ZovProcessPages(document, nullptr, nullptr);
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
    const std::string document = on_disk(arguments[1]), pages = document + ".tif";
    int32_t exists = 0;
    if (ZovAccess(pages.c_str(), &exists) == ZOV_OK && exists == 0) {
        std::fprintf(stderr, "%s holds older scans: choose another name, or put it elsewhere\n", pages.c_str());
        return ZovQuit(), 1;
    }
    if (const ZOVERR code = ZovSetTextFormat(format))
        return failed(code, "The document cannot be written", document.c_str());
    if (const ZOVERR code = scan(pages.c_str()))
        return failed(code, "Scanning failed", pages.c_str());
    if (const ZOVERR code = read(pages.c_str(), document.c_str()))
        return failed(code, "Reading failed", pages.c_str());
    return ZovQuit();
}
