// Pages from the scanner, line by line, from the driver that ZovScanInit has loaded.
#pragma once

#include <mutex>
#include <string>

#include "Ground/entry_table.h"
#include "Platform/locks.h"
#include "scandrv.h"

ENTRY_TABLE(ScanEntries, VSC_ENTRIES);

// The driver, which ZovScanInit loads and binds; a null library before that.
struct ScanLibrary {
    HDYNMODULE module = nullptr;
    ScanEntries entries;
};
ScanLibrary &scan_library();

// Whoever takes a page. Not 0 from any of these ends the scan.
class ScannedPage {
public:
    virtual ~ScannedPage() = default;

    virtual ZOVERR begin(const ScanImageDescriptor &image, int32_t layout) = 0; // CONV_... of imgproc.h
    virtual ZOVERR line(const uint8_t *pixels) = 0;
    virtual ZOVERR end() = 0;
    // In place of lines: the driver has written a file.
    virtual ZOVERR take_file(const char *name) = 0;
    // Whether the host wants to stop; asked again and again, also while nothing comes.
    virtual ZOVERR report(int32_t percent, bool isWaiting) = 0;
};

struct ScanResult {
    ZOVERR error = ZOV_OK;    // what the page answered, or why no scan began
    uint32_t status = VSC_OK; // the driver's
    std::string text;         // its words for a failure
};

// The scanner, for whoever needs it alone: to take a page, or to part with it. False while a page is on its way, whose
// callback may be what asks.
class ScannerTurn {
public:
    ScannerTurn();
    explicit operator bool() const { return lock_.owns_lock(); }

private:
    std::unique_lock<platform::Mutex> lock_;
};

// 212 while another page is on its way.
ScanResult scan_page(ScannedPage &page, uint32_t linesPerCall);

// Through the thread's conversion into a new image. A failure of the driver answers 256, with its status and words as the
// last error.
ZOVERR load_from_scanner(HIMG *out);
