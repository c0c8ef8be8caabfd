// The loaded scanner driver: asks and tells it, and turns what it answers into answers for hosts.
#pragma once

#include <cstdint>
#include <string>

#include "IMF/scanner_source.h"
#include "Platform/locks.h"

class ScanDriver {
public:
    // Held while it is asked, started or stopped; not while a page comes in.
    platform::RecursiveMutex mutex;

    static constexpr int32_t NO_SPEC = 0xFFFF; // the driver asks the user for every setting

    static ScanDriver &instance();

    bool is_loaded() const { return library_.module; }
    bool has_scanner() const { return library_.module && spec != NO_SPEC; } // one that takes our settings
    ZOVERR load();
    void unload();

    // Each sets `status`.
    void set(uint32_t parameter, int32_t value, VSCSTATUS &status) const;
    int32_t get(uint32_t parameter, VSCSTATUS &status) const;
    int32_t capability(uint32_t id, VSCSTATUS &status) const;

    // The answer for hosts; a failure is recorded with its words.
    ZOVERR answer(VSCSTATUS status) const;
    std::string text_of(VSCSTATUS status) const;

    const ScanEntries &entries() const { return library_.entries; }

    int32_t scanner = 0, spec = 0; // its handles

private:
    ScanLibrary &library_ = scan_library();
};

inline bool succeeded(VSCSTATUS status) { return status.r == VSC_OK || status.r == 0; }
