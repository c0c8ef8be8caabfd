// Pages in Braille.
#include <atomic>

#include "louis.h"

#define DECLARE(result, name, arguments) extern "C" QV_EXPORT result name arguments;
BRAILLE_ENTRIES(DECLARE)

namespace {
// Null until a callback is set; atomic, so setting and reading may overlap.
std::atomic<ENGINE_PROGRESS_FN> progress{nullptr};
}

int32_t GetBRAILVersion() { return 1200; }
ZOVERR BrailInit() { return ZOV_OK; }
ZOVERR BrailSetParams(uintptr_t) { return ZOV_OK; } // it has none

ZOVERR BrailQuit()
{
    // The next translation loads its rules again.
    braille::forget_rules();
    return ZOV_OK;
}

ZOVERR BrailSetCallback(ENGINE_PROGRESS_FN callback)
{
    progress = callback;
    return ZOV_OK;
}

ZOVERR BrailRecognize(HIMG image, uint32_t *counts, ENGINE_LETTER_FN deliver)
{
    // A zone without a Braille grid gives no cells, and so no lines of text.
    return zones::read(RM_BRA, {FM_BRAILLE}, image, counts, progress, deliver,
                       [](const zones::Zone &zone) { return braille::translate(braille::find_cells(zone)); });
}
