// The models find a letter or two in many a drawing, and are hardly less sure of them than of pale print. But few drawings are
// as high as the page's print, so what is far from that height, and read with doubt as well, hardly ever stands there.
#include "drawings.h"

#include "medians.h"

namespace reading {
namespace {

int height_of(const ReadLine &line)
{
    std::vector<int> heights;
    for (const ReadLetter &letter : line)
        heights.push_back(letter.box.height());
    return median(heights);
}

// Of most letters.
int usual_height(const std::vector<ReadZone> &zones)
{
    std::vector<int> heights;
    for (const ReadZone &zone : zones)
        for (const ReadLine &line : zone.lines)
            heights.insert(heights.end(), line.size(), height_of(line));
    return median(heights);
}

bool is_drawing(const ReadLine &line, int usual)
{
    constexpr size_t FEW = 6, FEWEST = 3;               // letters
    constexpr float LOW = 0.65f, HIGH = 2, HIGHEST = 3; // times as high as the page's print
    constexpr float SURE = 96, SURER = 97;              // per cent
    float confidence = 0;
    for (const ReadLetter &letter : line)
        confidence += letter.confidence / float(line.size());
    const float height = float(height_of(line)) / float(usual);
    return line.size() <= FEW && confidence < (line.size() <= FEWEST || height > HIGHEST ? SURER : SURE) &&
           (height < LOW || height > HIGH);
}

} // namespace

void drop_drawings(const std::vector<ZoneJob> &jobs, std::vector<ReadZone> &zones)
{
    const int usual = usual_height(zones);
    for (size_t i = 0; i < zones.size() && usual > 0; ++i)
        if (!is_limited(jobs[i].allowed))
            std::erase_if(zones[i].lines, [=](const ReadLine &line) { return is_drawing(line, usual); });
}

} // namespace reading
