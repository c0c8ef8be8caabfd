// Numbers written by hand.
//
// A digit that resembles none is rejected, not guessed: forms prefer a gap to a wrong number. The safe method also
// rejects those that might as well be another digit.
#include <algorithm>
#include <atomic>
#include <cmath>
#include <memory>
#include <mutex>

#include "Platform/locks.h"
#include "answer_value.h"
#include "digits.h"
#include "page_ink.h"
#include "segments.h"
#include "zone_reader.h"
#include "zovcore.h"
#include "zovfile.h"

#define DECLARE(result, name, arguments) extern "C" QV_EXPORT result name arguments;
ICR_ENTRIES(DECLARE)

namespace {

using namespace handprint;

// Half of all letters are rejected, and nearly all others are doubtful; of digits written by strangers one in seventy, and
// one in eight.
constexpr float STRANGE = 0.25f, SAFE_STRANGE = 0.21f, UNLIKELY = 0.8f, SAFE_UNLIKELY = 0.72f; // rejected from here on
constexpr float DOUBTFUL = 0.045f;

struct Settings {
    Boxes boxes;
    bool safe = true, spaces = true;
    Hand hand = EUROPEAN;
};

platform::Mutex mutex; // of all that follows
// Never destroyed: a thread may still read when the process ends.
alignas(std::shared_ptr<const Digits>) char room[sizeof(std::shared_ptr<const Digits>)];
auto &digits = *new (room) std::shared_ptr<const Digits>;
Settings settings;
ENGINE_PROGRESS_FN progress = nullptr;

void change(auto &&work)
{
    std::lock_guard lock(mutex);
    work(settings);
}

std::string table_file()
{
    char home[512] = "";
    ZovGetHomePath(home, sizeof home);
    return std::string(home) + "/digits.shapes";
}

// With the lock held.
std::shared_ptr<const Digits> load_digits()
{
    if (!digits) {
        auto table = std::make_shared<Digits>();
        if (table->load(table_file()))
            digits = std::move(table);
    }
    return digits;
}

// An 8 whose loops are small looks like a 0.
int holes_of(Pix *ink)
{
    const PixPtr framed = made(pixAddBorder(ink, 1, 0)), paper = made(pixInvert(nullptr, framed.get()));
    int grounds = 0;
    pixCountConnComp(paper.get(), 4, &grounds);
    return grounds - 1;
}

zones::Character read_digit(const Written &written, const Digits &known, const Settings &how)
{
    zones::Character character{zones::REJECTED, written.blob.place, 0, uint8_t(how.spaces ? written.gaps : 0)};
    if (written.isSign)
        return character;
    const Guess guess = known.recognize(written.blob.ink.get(), how.hand);
    if (guess.distance > (how.safe ? SAFE_STRANGE : STRANGE) || guess.doubt > (how.safe ? SAFE_UNLIKELY : UNLIKELY))
        return character;
    character.unicode = char16_t(u'0' + guess.digit);
    constexpr float TWICE = 8; // what it adds when it is twice as doubtful
    const bool hasLostBar = written.isOnLine && (guess.digit == 1 || guess.digit == 7); // of a 7 or a 2
    const bool isTwoLoops = guess.digit == 0 && holes_of(written.blob.ink.get()) > 1;
    const float doubt = float(LETTER_DOUBT_SUSPECT) + TWICE * std::log2(std::max(guess.doubt, 1e-6f) / DOUBTFUL);
    character.doubt = uint8_t(
        std::clamp(doubt, written.isGuess || hasLostBar || isTwoLoops ? float(LETTER_DOUBT_SUSPECT) : 0, 127.0f));
    return character;
}

PageInk ink_of_zone(const zones::Zone &zone, CImage &page)
{
    const RECT &rect = page.Zone(zone.index).rect;
    const RECT area = {std::max(0, rect.left), std::max(0, rect.top), std::min(page.Width(), rect.right),
                       std::min(page.Height(), rect.bottom)};
    PageInk ink;
    if (area.left < area.right && area.top < area.bottom)
        ink = ink_of_page(page, area, pixGetWidth(zone.ink.get()), pixGetHeight(zone.ink.get()));
    if (!ink.pen)
        ink = {PixPtr(pixClone(zone.ink.get())), PixPtr(pixClone(zone.ink.get()))};
    return ink;
}

zones::Lines read_numbers(const zones::Zone &zone, const PageInk &ink, const Digits &known, Settings how)
{
    for (int *side : {&how.boxes.height, &how.boxes.width, &how.boxes.space})
        *side = int(float(*side) * zone.enlarged);
    const auto strangeness = [&](Pix *ink) {
        const Guess guess = known.recognize(ink, how.hand);
        return guess.distance + guess.doubt;
    };
    zones::Lines lines;
    for (const WrittenLine &written : find_digits(ink, zone.resolution, how.boxes, strangeness)) {
        zones::Line line;
        for (const Written &digit : written) {
            line.characters.push_back(read_digit(digit, known, how));
            line.capital = std::max(line.capital, float(digit.blob.place.height));
        }
        if (!line.characters.empty())
            lines.push_back(std::move(line));
    }
    return lines;
}

} // namespace

ZOVERR ICRGetVer(int32_t *version) { return answer_value(int32_t{1200}, version); }

// The table waits for the first page: the engine is started to see whether it is there, too.
ZOVERR ICRInit()
{
    int32_t missing = 0; // in: whether it exists
    const ZOVERR code = ZovAccess(table_file().c_str(), &missing);
    return code != ZOV_OK ? code : missing ? ZOV_MODULE_LOAD : ZOV_OK;
}

ZOVERR ICRQuit()
{
    std::lock_guard lock(mutex);
    digits.reset();
    return ZOV_OK;
}

ZOVERR ICRSetCallback(ENGINE_PROGRESS_FN callback)
{
    std::lock_guard lock(mutex);
    progress = callback;
    return ZOV_OK;
}

ZOVERR ICRRecognize(HIMG image, uint32_t *counts, ENGINE_LETTER_FN deliver)
{
    std::shared_ptr<const Digits> known;
    Settings how;
    ENGINE_PROGRESS_FN report = nullptr;
    try {
        std::lock_guard lock(mutex);
        known = load_digits();
        how = settings;
        report = progress;
    } catch (...) {
        return ZOV_NO_MEMORY;
    }
    if (!known)
        return ZOV_MODULE_LOAD;
    CImage *page = CImage::CheckHandle(image);
    if (!page)
        return ZOV_IMG_HANDLE;
    return zones::read(RM_HNR, {FM_ICR}, image, counts, report, deliver, [&](const zones::Zone &zone) {
        return read_numbers(zone, ink_of_zone(zone, *page), *known, how);
    });
}

ZOVERR ICRSetParam(const int32_t *box)
{
    if (!box)
        return ZOV_NULL_POINTER;
    change([&](Settings &s) { s.boxes = {std::max(0, box[0]), std::max(0, box[1]), std::max(0, box[2])}; });
    return ZOV_OK;
}

ZOVERR ICRGetParam(int32_t *box)
{
    if (!box)
        return ZOV_NULL_POINTER;
    change([&](const Settings &s) {
        box[0] = s.boxes.height;
        box[1] = s.boxes.width;
        box[2] = s.boxes.space;
    });
    return ZOV_OK;
}

ZOVERR ICRSetMethod(uint32_t method)
{
    change([&](Settings &s) { s.safe = method != 0; });
    return ZOV_OK;
}

ZOVERR ICRGetMethod(uint32_t *method)
{
    std::lock_guard lock(mutex);
    return answer_value(uint32_t(settings.safe), method);
}

ZOVERR ICRSetSpaceValid(uint32_t on)
{
    change([&](Settings &s) { s.spaces = on != 0; });
    return ZOV_OK;
}

ZOVERR ICRGetSpaceValid(uint32_t *on)
{
    std::lock_guard lock(mutex);
    return answer_value(uint32_t(settings.spaces), on);
}

ZOVERR ICRDefaultSettings()
{
    change([](Settings &s) { s = {}; });
    return ZOV_OK;
}

ZOVERR ICRSetDatabase(uint32_t database)
{
    change([&](Settings &s) { s.hand = database == AMERICAN ? AMERICAN : EUROPEAN; });
    return ZOV_OK;
}

ZOVERR ICRGetDatabase(uint32_t *database)
{
    std::lock_guard lock(mutex);
    return answer_value(uint32_t(settings.hand), database);
}

ZOVERR ICRSetHCHK(HCHK) { return ZOV_OK; } // numbers stand in no dictionary
