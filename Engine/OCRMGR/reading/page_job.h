// One page while its engines read it.
//
// Engines call back without a context, on the thread that called them; page_in_work() finds their page there.
#pragma once

#include <string>
#include <vector>

#include "Ground/run_beside.h"
#include "img.h"
#include "ocr.h"

struct PageJob {
    CImage *image = nullptr;           // that the engines were given
    bool checkCharacters = false;      // the running engine knows nothing of the zones' character sets
    int32_t fillingMethod = FM_NONE;   // of the running engine
    uint32_t process = 0, percent = 0; // last reported
    bool stopped = false;              // by the host, with a code of its own
    bool reloadPageEngine = false;     // it asked for a new start
    bool zonesLost = false;            // an engine failed, and its zones stayed without letters
    // Page zones of the running plug-in, which numbers its own from 0 and sees the page as it is, not enlarged.
    std::vector<uint16_t> plugInZones;
    std::vector<LETTER> letters;
    std::string document;    // that the Asian engine writes; empty for none
    WorkBeside dictionaries; // of a first page: they load while it is read

    struct Check {
        ZONE_CHECK_FN callback;
        uintptr_t data;
    };
    std::vector<Check> checks; // of the host, for each zone
};

PageJob *page_in_work();
void begin_pass(int32_t fillingMethod);

// Makes a page the thread's own for as long as it lives.
class PageScope {
public:
    explicit PageScope(PageJob &page);
    ~PageScope();
    PageScope(const PageScope &) = delete;
    PageScope &operator=(const PageScope &) = delete;

private:
    PageJob *previous_;
};

// Fills in what the host has left open: the filling method, the filter, the engine of each zone.
void complete_zones(CImage &image, uint32_t defaultFilter, PageJob &page);

// Of letters whose engine names no language: the field of LETTER::origin for the language of the word checks.
uint32_t spelling_language_bits();

// Runs all engines over a copy of the image, in the worker and under the time-out. The letters, the zones' findings
// and the black-and-white image come back to `page` and the image, unless the job was given up.
ZOVERR run_passes(CImage &image, PageJob &page, STATISTIC &statistics);
void stop_recognition_worker();

// Hands letters to the image in a block of the program allocator.
ZOVERR attach_letters(CImage &image, const std::vector<LETTER> &letters);
