// The engine for 9-pin printers.
//
// Their letters are rows of dots that often do not touch. The gaps are closed, just as far as it takes, and the result is
// read as common print.
#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <cstring>
#include <leptonica/allheaders.h>

#include "answer_value.h"
#include "engine.h"
#include "img.h"
#include "imgapi.h"

#define DECLARE(result, name, arguments) extern "C" QV_EXPORT result name arguments;
DOT_ENTRIES(DECLARE)

namespace {

constexpr uint8_t GOOD = 1, POOR = 0;

std::atomic<ENGINE_PROGRESS_FN> progress{nullptr};
std::atomic<uint8_t> quality{POOR};

reading::Engine &engine()
{
    static reading::Engine &own = *new reading::Engine(
        [] {
            reading::Manner manner = reading::NETWORKS;
            manner.engine = RM_DOT;
            return manner;
        }(),
        reading::network_reader);
    return own;
}

int blobs(Pix *pix)
{
    int count = 0;
    pixCountConnComp(pix, 8, &count);
    return count;
}

// Dots of one letter lie closer together than its strokes. So each wider closing joins dots, until nothing is left to
// join; the next one would fill the letters.
PixPtr close_dots(PixPtr page, int resolution)
{
    constexpr int PINS_PER_INCH = 72;
    constexpr double JOINED = 0.7; // blobs that remain, when a closing still joined dots
    PixPtr closed = std::move(page);
    int before = blobs(closed.get());
    const Pix *const original = closed.get();
    PixPtr last;
    for (int size = 2; size <= resolution / PINS_PER_INCH + 1; ++size) {
        PixPtr next(pixCloseSafeBrick(nullptr, const_cast<Pix *>(original), size, size));
        const int after = next ? blobs(next.get()) : before;
        if (after < JOINED * before) {
            last = std::move(next);
            before = after;
        }
    }
    return last ? std::move(last) : std::move(closed);
}

// A page of its own: the closed print of the recognition image, with its zones.
bool make_closed(CImage &binary, CImage &closed)
{
    if (!closed.GetImageArea(&binary, nullptr, nullptr, IMG_STRETCH_DELETE) || !closed.CopyZones(&binary, 1))
        return false;
    closed.AttachBin(nullptr, 0, BINMODE_OWN);
    const int width = closed.Width(), height = closed.Height(), bytes = (width + 7) / 8;
    PixPtr pix(pixCreate(width, height, 1));
    if (!pix)
        return false;
    const BitmapLock lock(&closed);
    const auto copy = [&](Pix *page, bool back) {
        pixEndianByteSwap(page);
        for (int y = 0; y < height; ++y) {
            void *line = pixGetData(page) + size_t(y) * size_t(pixGetWpl(page));
            back ? std::memcpy(closed.GetLineAddress(y), line, size_t(bytes))
                 : std::memcpy(line, closed.GetLineAddress(y), size_t(bytes));
        }
        if (!back)
            pixEndianByteSwap(page);
    };
    copy(pix.get(), false);
    pix = close_dots(std::move(pix), closed.YRes());
    copy(pix.get(), true);
    return true;
}

} // namespace

ZOVERR DotInit()
{
    static std::once_flag once;
    std::call_once(once, [] { std::atexit([] { engine().stop(); }); });
    return engine().start();
}

ZOVERR DotQuit() { return engine().stop(); }
int32_t DotGetVer() { return 1200; }
ZOVERR DotSetHCHK(HCHK) { return ZOV_OK; } // the networks have words of their own

ZOVERR DotSetCallback(ENGINE_PROGRESS_FN callback)
{
    progress = callback;
    return ZOV_OK;
}

ZOVERR DotRecognize(HIMG handle, uint32_t *counts, ENGINE_LETTER_FN deliver)
{
    constexpr uint32_t FEW = 10; // of a hundred letters may be suspect
    quality = POOR;
    HIMG found = nullptr;
    if (ZOVERR code = ImgGetOCRImg(handle, &found))
        return code;
    CImage *binary = CImage::CheckHandle(found);
    CImage closed;
    if (!binary || !make_closed(*binary, closed))
        return binary ? ZOV_NO_MEMORY : ZOV_IMG_HANDLE;
    const ZOVERR code = engine().read(closed.Handle(), counts, progress, deliver);
    if (counts[0] > 0 && 100 * counts[1] <= FEW * counts[0])
        quality = GOOD;
    return code;
}

ZOVERR DotGetRecQuality(uint8_t *out) { return answer_value(quality, out); }
