// Marks on forms.
//
// A zone with printed fields gives a '1' or '0' for each; any other zone is a field itself. What counts is the ink inside,
// whatever its shape. Strokes that only reach in from outside belong to a neighbour, and specks to nobody.
#include <algorithm>
#include <atomic>

#include "blobs.h"
#include "fields.h"
#include "pale_ink.h"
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
float least_ink() { return LEAST_INK[std::min(sensitivity.load(), 3u)]; }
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
float ink_share(Pix *ink, const Field &field, int resolution)
{
    const int speck = std::max(1, resolution * resolution / 22500); // pixels of a 150th of an inch each way
    const PixPtr inside = clip(ink, field.inner);
    if (field.inside)
        pixAnd(inside.get(), inside.get(), field.inside.get());
    int black = 0;
    for (const Blob &blob : find_blobs(inside.get()))
        if (blob.pixels > speck && reaches_in(blob.place, field.inner.width, field.inner.height))
            black += blob.pixels;
    return float(black) / float(field.room);
}

Character judge(float share, const Place &place)
{
    const float least = least_ink();
    const bool cancelled = filledIsEmpty && share > FILLED;
    const auto is_close = [&](float limit) { return share < limit * CLOSE && share > limit / CLOSE; };
    const bool isDoubtful = is_close(least) || (filledIsEmpty && is_close(FILLED));
    return {share > least && !cancelled ? u'1' : u'0', place, uint8_t(isDoubtful ? LETTER_DOUBT_SUSPECT : 0)};
}

// Lines have pale edges.
Field without_edge(const Field &field, int resolution)
{
    if (field.inside)
        return {field.outer, field.inner, PixPtr(pixClone(field.inside.get())), field.room};
    const Place &all = field.inner;
    const int edge = std::min(resolution / 100, std::min(all.width, all.height) / 4);
    return {field.outer,
            {all.left + edge, all.top + edge, all.width - 2 * edge, all.height - 2 * edge},
            nullptr,
            field.room};
}

// Pencil is pale beside the print. So are letters that are printed in every field.
void add_pale_marks(const Zone &pale, const std::vector<std::vector<Field>> &rows,
                    std::vector<std::vector<float>> &shares)
{
    constexpr size_t MANY = 4;
    size_t empty = 0;
    std::vector<std::pair<float *, float>> marks;
    for (size_t row = 0; row < rows.size(); ++row)
        for (size_t i = 0; i < rows[row].size(); ++i)
            if (float &share = shares[row][i]; share <= least_ink()) {
                ++empty;
                const float seen =
                    ink_share(pale.ink.get(), without_edge(rows[row][i], pale.resolution), pale.resolution);
                if (seen > least_ink())
                    marks.emplace_back(&share, seen);
            }
    if (marks.size() < empty || empty < MANY)
        for (const auto &[share, seen] : marks)
            *share = seen;
}

Lines read_marks(const Zone &zone, FieldFinder &finder)
{
    const Zone pale = pale_twin(zone);
    std::vector<std::vector<Field>> rows;
    if (frame != FRAME_NO)
        rows = finder.find(zone, pale);
    if (rows.empty()) {
        const int width = pixGetWidth(zone.ink.get()), height = pixGetHeight(zone.ink.get());
        const Place whole = {0, 0, width, height};
        Character mark =
            judge(ink_share(zone.ink.get(), {whole, whole, nullptr, width * height}, zone.resolution), whole);
        if (frame == FRAME_YES ||
            (frame == FRAME_AUTOMATIC && finder.has_outline())) // it must be there, and was not found
            mark.doubt = LETTER_DOUBT_SUSPECT;
        return {{{mark}}};
    }
    std::vector<std::vector<float>> shares;
    for (const std::vector<Field> &row : rows)
        for (shares.emplace_back(); const Field &field : row)
            shares.back().push_back(ink_share(zone.ink.get(), field, zone.resolution));
    if (pale.ink)
        add_pale_marks(pale, rows, shares);
    Lines lines;
    for (size_t row = 0; row < rows.size(); ++row) {
        lines.emplace_back();
        for (size_t i = 0; i < rows[row].size(); ++i)
            lines.back().characters.push_back(judge(shares[row][i], rows[row][i].outer));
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
    FieldFinder finder(image);
    return read(RM_OMR, {FM_OMR}, image, counts, progress, deliver,
                [&](const Zone &zone) { return read_marks(zone, finder); });
}
