// The engine for bar codes: its entries, and the letters that it makes of a code.
//
// strips.h finds bars, profile.h measures them, reader.h reads them (over Modules/Codes), types.h gives them their type.
#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstring>
#include <mutex>

#include "Platform/locks.h"
#include "chr.h"
#include "engine_abi.h"
#include "imgapi.h"
#include "reader.h"

// The definitions at the end of the file do not say extern "C" themselves: they take it from these
// declarations, so their parameters must match the list.
#define DECLARE(result, name, arguments) extern "C" QV_EXPORT result name arguments;
BAR_ENTRIES(DECLARE)

namespace {

// The mutex guards both other members; whoever reads or writes them takes it first.
struct State {
    platform::Mutex mutex;
    Enabled enabled;
    uint32_t lastType = 0;
};

State &state()
{
    alignas(State) static char room[sizeof(State)]; // never destroyed: a thread may still read when the process ends
    static State &all = *new (room) State;
    return all;
}

std::atomic<ENGINE_PROGRESS_FN> progress{nullptr};

// Side by side over the bars, also where these lie: so the letters keep their order. Blanks, and signs that steer printers,
// are spaces before the next letter.
ZOVERR deliver_code(const Reading &reading, size_t zone, bool last, uint32_t *counts, ENGINE_LETTER_FN deliver)
{
    constexpr uint8_t SIZE = 10;
    const auto is_blank = [](char sign) {
        return uint8_t(sign) <= ' ' || (uint8_t(sign) >= 0x7F && uint8_t(sign) <= 0xA0);
    };
    // Blanks count here too, so each letter keeps its place. With 3 signs over 10 pixels the
    // letters begin at 0, 3 and 6 and are 3, 3 and 4 wide, with no gaps between them.
    const auto count = int(reading.text.size());
    const int width = reading.rect.right - reading.rect.left;
    // Trailing blanks are cut off, so that the last visible letter gets the line end. A text of
    // blanks alone delivers nothing.
    const auto end = std::find_if_not(reading.text.rbegin(), reading.text.rend(), is_blank).base();
    LETTER letter{};
    bool first = true;
    for (auto sign = reading.text.begin(); sign != end; ++sign) {
        if (is_blank(*sign)) {
            letter.spaces = uint8_t(first ? 0 : std::min(letter.spaces + 1, 255));
            continue;
        }
        const int i = int(sign - reading.text.begin()), left = reading.rect.left + i * width / count;
        letter.left = uint16_t(left);
        letter.top = uint16_t(reading.rect.top);
        letter.width = uint16_t(std::max(1, reading.rect.left + (i + 1) * width / count - left));
        letter.height = uint16_t(std::max(1, reading.rect.bottom - reading.rect.top));
        letter.baseline = int16_t(letter.height);
        // Stays so when the conversion sets no code; such a letter is still delivered, and counted
        // in counts[2] as well.
        uint16_t code = CHR_REJECTED;
        ChrConvFromUnicode(uint8_t(*sign), &code);
        letter.code = code;
        letter.zone = uint16_t(zone);
        letter.style = LETTER_STYLE_PROPORTIONAL;
        letter.size = SIZE;
        letter.language = letter.language2 = -1;
        if (sign + 1 == end)
            letter.ends = uint8_t(LETTER_END_LINE | LETTER_END_WORD | (last ? LETTER_END_ZONE : 0));
        ++counts[0];
        counts[2] += code == CHR_REJECTED;
        // The same letter is filled again for the next sign, so a receiver that wants to keep it
        // must copy it. Any answer but zero ends the reading.
        if (ZOVERR answer = deliver(&letter))
            return answer;
        letter.spaces = 0;
        first = false;
    }
    return ZOV_OK;
}

ZOVERR report(int done, int all)
{
    // Read once: BarSetCallback may change it on another thread between the test and the call.
    const ENGINE_PROGRESS_FN callback = progress;
    PROGRESSMONITOR record{};
    record.process = 5;
    record.percent = uint32_t(100 * done / all);
    return callback ? callback(&record) : ZOV_OK;
}

ZOVERR recognize(CImage &page, CImage &binary, uint32_t *counts, ENGINE_LETTER_FN deliver)
{
    // A copy, so that one page is read with one setting and the mutex is free meanwhile.
    const Enabled enabled = [] {
        std::lock_guard lock(state().mutex);
        return state().enabled;
    }();
    const BitmapLock lock(&binary);
    if (!lock)
        return ZOV_NO_MEMORY;
    const float factor = float(binary.Width()) / float(page.Width());
    bool readAny = false;
    for (int i = 0; i < page.ZoneCount(); ++i) {
        const CZone &zone = page.Zone(i);
        if (zone.rm != RM_BAR || zone.fm != FM_BARCODE)
            continue;
        // Letters at the very edge of the page would be dropped.
        const int edge = int(std::ceil(factor)) + 1;
        // The zone goes from page to binary pixels. With a factor of 1 the edge is 2, so the right
        // side ends at least 2 pixels before the width.
        const RECT rect{std::max(0, int(zone.rect.left * factor)), std::max(0, int(zone.rect.top * factor)),
                        std::min(binary.Width() - edge, int(zone.rect.right * factor)),
                        std::min(binary.Height() - edge, int(zone.rect.bottom * factor))};
        if (rect.left >= rect.right || rect.top >= rect.bottom)
            continue;
        const std::vector<Reading> readings = read_zone(page, binary, factor, rect, enabled);
        for (const Reading &reading : readings) {
            // The last reading is known by its address, which works only because the loop takes
            // references.
            if (ZOVERR code = deliver_code(reading, size_t(i), &reading == &readings.back(), counts, deliver))
                return code;
            readAny = true;
            // Taken after the letters are out, so that the receiver may call entries that take the
            // same mutex. Until then lastType names the code before.
            std::lock_guard own(state().mutex);
            state().lastType = reading.type;
        }
        // Other zones count in the percentage too: the second of four gives 50.
        if (ZOVERR code = report(i + 1, page.ZoneCount()))
            return code;
    }
    return readAny ? ZOV_OK : ZOV_BAR_NOTHING_READ;
}

} // namespace

ZOVERR BarInit() { return ZOV_OK; }
ZOVERR BarQuit() { return ZOV_OK; }
int32_t BarGetVer() { return 1200; }

ZOVERR BarSetCallback(ENGINE_PROGRESS_FN callback)
{
    progress = callback;
    return ZOV_OK;
}

ZOVERR BarSetEnabled(const uint32_t *types)
{
    if (!types)
        return ZOV_NULL_POINTER;
    std::lock_guard lock(state().mutex);
    std::memcpy(state().enabled.types, types, sizeof(BAR_ENA));
    return ZOV_OK;
}

ZOVERR BarGetEnabled(uint32_t *types)
{
    if (!types)
        return ZOV_NULL_POINTER;
    std::lock_guard lock(state().mutex);
    std::memcpy(types, state().enabled.types, sizeof(BAR_ENA));
    return ZOV_OK;
}

// Zero until a code has been read; a page without codes leaves the older type in place.
ZOVERR BarGetLastType(uint32_t *type)
{
    if (!type)
        return ZOV_NULL_POINTER;
    std::lock_guard lock(state().mutex);
    *type = state().lastType;
    return ZOV_OK;
}

ZOVERR BarRecognize(HIMG handle, uint32_t *counts, ENGINE_LETTER_FN deliver)
{
    if (!counts || !deliver)
        return ZOV_NULL_POINTER;
    HIMG found = nullptr;
    if (ZOVERR code = ImgGetOCRImg(handle, &found))
        return code;
    CImage *page = CImage::CheckHandle(handle), *binary = CImage::CheckHandle(found);
    if (!page || !binary)
        return ZOV_IMG_HANDLE;
    // Standard exceptions must not pass the C boundary. bad_alloc is derived from std::exception,
    // so it has to be caught first.
    try {
        return recognize(*page, *binary, counts, deliver);
    } catch (const std::bad_alloc &) {
        return ZOV_NO_MEMORY;
    } catch (const std::exception &) {
        return ZOV_FAULT;
    }
}
