// The models see a second figure where there is one piece of ink, no broader than the other figures of the line. Two that touch are
// broader.
#include <algorithm>

#include "figures/figures.h"

namespace reading {
namespace {

// The piece of ink that has both.
const Blob *common_ink(const PlacedLetter &first, const PlacedLetter &second, const Ink &ink,
                       const std::vector<uint32_t> &blobs)
{
    const int middle = (first.box.top + first.box.bottom) / 2;
    for (const uint32_t index : blobs)
        if (const Box &box = ink.blobs[index].box;
            box.left <= first.box.left && box.right >= second.box.right && box.top <= middle && box.bottom > middle)
            return &ink.blobs[index];
    return nullptr;
}

bool is_one_figure(const Box &box, const std::vector<PlacedLetter> &line, size_t first)
{
    constexpr int READABLE = 12;      // pixels of a figure; in smaller print two may touch and be as narrow
    constexpr float BROADEST = 0.75f; // of its height, but for a pixel
    constexpr int SPREAD = 8;         // a part of the width by which the others may be surpassed
    int broadest = 0;
    for (size_t i = 0; i < line.size(); ++i)
        if (i != first && i != first + 1 &&
            (is_figure(line[i]) || is_any_of(line[i], U"O"))) { // a zero may come out as an O
            if (line[i].box.width() > line[i].box.height()) // it has the ink of two: the letters were placed wrongly
                return false;
            broadest = std::max(broadest, line[i].box.width());
        }
    return box.height() >= READABLE && float(box.width() - 1) <= BROADEST * float(box.height()) &&
           box.width() <= broadest + std::max(1, broadest / SPREAD);
}

} // namespace

void read_halved_figures(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs,
                         const ReadPlace &read)
{
    constexpr float DOUBTFUL = 90; // per cent
    for (size_t i = 0; i + 1 < line.size(); ++i) {
        if (!is_figure(line[i]) || !is_figure(line[i + 1]) || line[i + 1].character.startsWord)
            continue;
        const Blob *blob = common_ink(line[i], line[i + 1], ink, blobs);
        if (!blob || !is_one_figure(blob->box, line, i))
            continue;
        std::vector<PlacedLetter> whole = read(blob->box);
        if (whole.size() != 1)
            continue;
        whole.front().character.startsWord = line[i].character.startsWord;
        whole.front().character.confidence = std::min(whole.front().character.confidence, DOUBTFUL);
        line[i] = std::move(whole.front());
        line.erase(line.begin() + long(i) + 1);
    }
}

} // namespace reading
