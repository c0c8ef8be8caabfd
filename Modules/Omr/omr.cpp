// Marks on forms.
//
// A zone with printed fields gives a '1' or '0' for each; any other zone is a field itself. What counts is the ink inside,
// whatever its shape. Strokes that only reach in from outside belong to a neighbour, and specks to nobody.
#include <algorithm>
#include <atomic>

#include "blobs.h"
#include "fields.h"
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

// Of the room that a mark has.
float ink_share(Pix *inside, int room, int resolution)
{
    const int speck = std::max(1, resolution * resolution / 22500); // pixels of a 150th of an inch each way
    int black = 0;
    for (const Blob &blob : find_blobs(inside))
        if (blob.pixels > speck && reaches_in(blob.place, pixGetWidth(inside), pixGetHeight(inside)))
            black += blob.pixels;
    return float(black) / float(room);
}

Character judge(Pix *inside, int room, const Place &whole, int resolution)
{
    const float share = ink_share(inside, room, resolution), least = LEAST_INK[std::min(sensitivity.load(), 3u)];
    const bool cancelled = filledIsEmpty && share > FILLED;
    const auto is_close = [&](float limit) { return share < limit * CLOSE && share > limit / CLOSE; };
    const bool isDoubtful = is_close(least) || (filledIsEmpty && is_close(FILLED));
    return {share > least && !cancelled ? u'1' : u'0', whole, uint8_t(isDoubtful ? LETTER_DOUBT_SUSPECT : 0)};
}

Lines read_marks(const Zone &zone, FieldFinder &finder)
{
    Lines lines;
    if (frame != FRAME_NO)
        for (const std::vector<Field> &row : finder.find(zone)) {
            lines.emplace_back();
            for (const Field &field : row)
                lines.back().characters.push_back(judge(field.ink.get(), field.room, field.outer, zone.resolution));
        }
    if (!lines.empty())
        return lines;
    const Place whole = {0, 0, pixGetWidth(zone.ink.get()), pixGetHeight(zone.ink.get())};
    Character mark = judge(zone.ink.get(), whole.width * whole.height, whole, zone.resolution);
    if (frame == FRAME_YES || (frame == FRAME_AUTOMATIC && finder.has_outline())) // it must be there, and was not found
        mark.doubt = LETTER_DOUBT_SUSPECT;
    return {{{mark}}};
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
    FieldFinder finder(image);
    return read(RM_OMR, {FM_OMR}, image, counts, progress, deliver,
                [&](const Zone &zone) { return read_marks(zone, finder); });
}
