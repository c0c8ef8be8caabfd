// Marks on forms.
//
// A zone with printed frames gives a '1' or '0' for each; any other zone is a box itself. What counts is the ink inside,
// whatever its shape. Strokes that only reach in from outside belong to a neighbour, and specks to nobody.
#include <algorithm>
#include <atomic>

#include "blobs.h"
#include "frames.h"
#include "zovcore.h"

#define DECLARE(result, name, arguments) extern "C" QV_EXPORT result name arguments;
OMR_ENTRIES(DECLARE)

namespace {

using namespace zones;

enum { FRAME_AUTOMATIC = 0, FRAME_NO = 1, FRAME_YES = 2 };

std::atomic<ENGINE_PROGRESS_FN> progress{nullptr};
std::atomic<uint32_t> filledIsEmpty{0}, frame{FRAME_AUTOMATIC}, sensitivity{0};

// Least share of a box that a mark inks, by sensitivity. A tick with a ballpoint pen inks 5 to 10 per cent.
constexpr float LEAST_INK[] = {0.025f, 0.05f, 0.09f, 0.15f};
constexpr float FILLED = 0.6f;
constexpr float CLOSE = 1.3f; // to a limit: the mark is suspect

// Blobs at the edge that stay in the outer quarter are rests of the frame, or a neighbour's stroke.
bool reaches_in(const Place &blob, int width, int height)
{
    const int marginX = width / 4, marginY = height / 4;
    const bool atEdge = blob.left == 0 || blob.top == 0 || blob.right() == width || blob.bottom() == height;
    return !atEdge || (blob.right() > marginX && blob.left < width - marginX && blob.bottom() > marginY &&
                       blob.top < height - marginY);
}

float ink_share(Pix *ink, const Place &box, int resolution)
{
    const int speck = std::max(1, resolution * resolution / 22500); // pixels of a 150th of an inch each way
    int black = 0;
    for (const Blob &blob : find_blobs(clip(ink, box).get()))
        if (blob.pixels > speck && reaches_in(blob.place, box.width, box.height))
            black += blob.pixels;
    return float(black) / float(box.width * box.height);
}

Character judge(Pix *ink, const Place &box, const Place &whole, int resolution)
{
    const float share = ink_share(ink, box, resolution), least = LEAST_INK[std::min(sensitivity.load(), 3u)];
    const bool cancelled = filledIsEmpty && share > FILLED;
    const auto is_close = [&](float limit) { return share < limit * CLOSE && share > limit / CLOSE; };
    const bool isDoubtful = is_close(least) || (filledIsEmpty && is_close(FILLED));
    return {share > least && !cancelled ? u'1' : u'0', whole, uint8_t(isDoubtful ? LETTER_DOUBT_SUSPECT : 0)};
}

Lines read_marks(const Zone &zone)
{
    std::vector<std::vector<Frame>> rows;
    if (frame != FRAME_NO)
        rows = find_frames(zone, FrameShape::SQUARE);
    Lines lines;
    if (rows.empty()) {
        const Place whole = {0, 0, pixGetWidth(zone.ink.get()), pixGetHeight(zone.ink.get())};
        Character mark = judge(zone.ink.get(), whole, whole, zone.resolution);
        if (frame == FRAME_YES) // it must be there, and was not found
            mark.doubt = LETTER_DOUBT_SUSPECT;
        lines.push_back({{mark}});
        return lines;
    }
    for (const std::vector<Frame> &row : rows) {
        lines.emplace_back();
        for (const Frame &box : row)
            lines.back().characters.push_back(judge(zone.ink.get(), box.inner, box.outer, zone.resolution));
    }
    return lines;
}

template <class Value>
ZOVERR set(std::atomic<Value> &place, Value value)
{
    place = value;
    return ZOV_OK;
}

} // namespace

int32_t GetOMRVersion() { return 1200; }
ZOVERR OmrInit() { return ZOV_OK; }
ZOVERR OmrQuit() { return ZOV_OK; }
ZOVERR OmrSetCallback(ENGINE_PROGRESS_FN callback) { return set(progress, callback); }
ZOVERR OmrSetCorrection(uint32_t fill) { return set(filledIsEmpty, fill); }
ZOVERR OmrSetFrame(uint32_t value) { return set(frame, value); }
ZOVERR OmrSetSensit(uint32_t value) { return set(sensitivity, value); }

ZOVERR OmrRecognize(HIMG image, uint32_t *counts, ENGINE_LETTER_FN deliver)
{
    return read(RM_OMR, {FM_OMR}, image, counts, progress, deliver, read_marks);
}
