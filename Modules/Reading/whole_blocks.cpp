// The reader finds lines of its own in the picture of a band: each takes the ink that lies nearest to its letters, and a line that
// was passed over is read by itself.
#include <algorithm>

#include "band_text.h"

namespace reading {
namespace {

// Distance of a point from a box, in squares of pixels.
int64_t distance(const Box &box, int x, int y)
{
    const int64_t dx = std::max({0, box.left - x, x - box.right}), dy = std::max({0, box.top - y, y - box.bottom});
    return dx * dx + dy * dy;
}

size_t nearest_line(const std::vector<CharacterLine> &lines, const Box &box)
{
    const int x = (box.left + box.right) / 2, y = (box.top + box.bottom) / 2;
    size_t nearest = 0;
    int64_t least = INT64_MAX;
    for (size_t i = 0; i < lines.size(); ++i)
        for (const Character &character : lines[i])
            if (const int64_t d = distance(character.rough, x, y); d < least) {
                least = d;
                nearest = i;
            }
    return nearest;
}

// Whether ink lies between the characters of a line, or as near to them as their tails and accents.
bool belongs_to(const CharacterLine &line, const Box &box)
{
    constexpr float ABOVE = 0.4f, BESIDE = 1.2f; // in heights of a character
    return std::any_of(line.begin(), line.end(), [&](const Character &character) {
        const Box &rough = character.rough;
        const float height = float(rough.height());
        return float(overlap(rough.left, rough.right, box.left, box.right)) > -BESIDE * height &&
               float(overlap(rough.top, rough.bottom, box.top, box.bottom)) > -ABOVE * height;
    });
}

// The blobs of each line that was read. A text line found before goes to it as a whole when most of its blobs do;
// so a comma stays on its line even when the rough boxes of the next one reach higher. Ink far from all that was read
// is nobody's.
std::vector<std::vector<uint32_t>> share_blobs(const std::vector<CharacterLine> &lines, const Ink &ink,
                                               std::span<const TextLine> found)
{
    std::vector<std::vector<uint32_t>> shares(lines.size());
    for (const TextLine &line : found) {
        std::vector<size_t> homes, votes(lines.size());
        for (uint32_t blob : line.blobs) {
            homes.push_back(nearest_line(lines, ink.blobs[blob].box));
            ++votes[homes.back()];
        }
        const size_t winner = std::max_element(votes.begin(), votes.end()) - votes.begin();
        const bool clear = votes[winner] * 4 > line.blobs.size() * 3;
        for (size_t i = 0; i < line.blobs.size(); ++i) {
            const Box &box = ink.blobs[line.blobs[i]].box;
            if (clear && belongs_to(lines[winner], box))
                shares[winner].push_back(line.blobs[i]);
            else if (belongs_to(lines[homes[i]], box))
                shares[homes[i]].push_back(line.blobs[i]);
        }
    }
    return shares;
}

// Most of the line's letters lie beside characters that were read.
bool was_read(const TextLine &line, const Ink &ink, const std::vector<CharacterLine> &lines)
{
    int missed = 0, all = 0;
    for (uint32_t blob : line.blobs) {
        const Box &box = ink.blobs[blob].box;
        const int reach = box.height();
        const bool found = std::any_of(lines.begin(), lines.end(), [&](const CharacterLine &read) {
            return std::any_of(read.begin(), read.end(), [&](const Character &character) {
                const Box &rough = character.rough;
                return overlap(rough.left - reach, rough.right + reach, box.left, box.right) > 0 &&
                       2 * overlap(rough.top, rough.bottom, box.top, box.bottom) > box.height();
            });
        });
        all += box.width();
        missed += found ? 0 : box.width();
    }
    return 2 * missed < all;
}

// The library sometimes passes over a line of a block; by itself it is read. Drawings are passed over rightly: they
// have few blobs on a line, or give several lines or doubtful letters.
void read_overlooked(Reader &reader, const Text &zone, std::span<const TextLine> found, const ReadingMode &mode,
                     const StopTest &stop, std::vector<CharacterLine> &lines)
{
    constexpr size_t ENOUGH_TO_TELL = 6;
    constexpr float SURE = 95;
    const auto middle = [](const Box &box) { return box.top + box.bottom; };
    for (const TextLine &line : found) {
        if (line.blobs.size() < ENOUGH_TO_TELL || was_read(line, zone.ink, lines))
            continue;
        std::vector<CharacterLine> read = reader.read(draw(zone, line.blobs), mode, stop);
        if (read.size() != 1 || read.front().size() < ENOUGH_TO_TELL)
            continue;
        float confidence = 0;
        for (const Character &character : read.front())
            confidence += character.confidence / float(read.front().size());
        if (confidence < SURE)
            continue;
        const auto below = std::find_if(lines.begin(), lines.end(), [&](const CharacterLine &other) {
            return middle(other.front().rough) > middle(line.box);
        });
        lines.insert(below, std::move(read.front()));
    }
}

} // namespace

BandText read_block(Reader &reader, const Text &zone, std::span<const TextLine> found, const ReadingMode &mode,
                    const StopTest &stop)
{
    std::vector<uint32_t> blobs;
    for (const TextLine &line : found)
        blobs.insert(blobs.end(), line.blobs.begin(), line.blobs.end());
    if (is_crowd_of_specks(zone.ink, blobs))
        return {};
    std::vector<CharacterLine> lines = reader.read(draw(zone, blobs), mode, stop);
    read_overlooked(reader, zone, found, mode, stop, lines);
    auto shares = lines.empty() ? std::vector<std::vector<uint32_t>>() : share_blobs(lines, zone.ink, found);
    std::vector<bool> goOn(lines.size());
    return {std::move(lines), std::move(shares), std::move(goOn)};
}

} // namespace reading
