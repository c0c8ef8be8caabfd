// scan_to_document DOCUMENT: reads a stack of paper from the scanner into one document.
//
// Pages come from the feeder while it has paper, or one from the glass. SCANNER.INI beside the library names the scanner.
#include <cstdio>

#include "zovapi.h"

namespace {

int failed(ZOVERR code, const char *work)
{
    char why[512] = "", details[512] = "";
    ZovGetErrorText(code, why, sizeof why);
    ZovGetLastError(nullptr, details, sizeof details);
    std::fprintf(stderr, "%s: %s%s%s\n", work, why, details[0] ? ": " : "", details);
    ZovQuit();
    return 1;
}

} // namespace

int main(int count, char **arguments)
{
    if (count != 2) {
        std::fputs("Usage: scan_to_document DOCUMENT.html\n", stderr);
        return 2;
    }
    ZovInit(0);
    if (const ZOVERR code = ZovScanInit(nullptr, 0))
        return failed(code, "The scanner cannot be used");
    ZovSetScanResolution(300);
    ZovSetTextFormat("HTML 4.0");
    if (const ZOVERR code = ZovProcessPages(arguments[1], nullptr, nullptr))
        return failed(code, "Not all pages were read");
    return ZovQuit();
}
