// The models find a letter or two in many a drawing, and are hardly less sure of them than of pale print. But few drawings are
// as high as the page's print, so what is far from that height, and read with doubt as well, hardly ever stands there.
#include "drawings.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <span>
#include <string_view>

#include "chr.h"
#include "medians.h"
#include "place.h"

namespace reading {
namespace {

using Letters = std::span<const ReadLetter>;

std::vector<int> heights_of(Letters letters)
{
    std::vector<int> heights;
    for (const ReadLetter &letter : letters)
        heights.push_back(letter.box.height());
    return heights;
}

int tallest(Letters letters)
{
    int height = 0;
    for (const ReadLetter &letter : letters)
        height = std::max(height, letter.box.height());
    return height;
}

// Of most letters.
int usual_height(const std::vector<ReadZone> &zones)
{
    std::vector<int> heights;
    for (const ReadZone &zone : zones)
        for (const ReadLine &line : zone.lines)
            heights.insert(heights.end(), line.size(), median(heights_of(line)));
    return median(heights);
}

// As emblems are read that are a star, a ring or a cross.
bool is_ornament(const ReadLetter &letter)
{
    return std::u16string_view(u"*\u00A9\u00AE").find(I2U(letter.code)) != std::u16string_view::npos;
}

// Of a letter's box, in heights of a capital.
float usual_height(uint16_t code)
{
    constexpr float SMALL = 0.72f, BELOW = 0.28f;
    uint32_t size = 0;
    ChrSizeAttrib(code, &size);
    return (size & SIZE_CAPITAL ? 1 : SMALL) + (size & (SIZE_BELOW | SIZE_DEEP) ? BELOW : 0);
}

// Typefaces differ, but in none is a letter that much wider or narrower, nor so light. Signs have no usual shape.
bool is_shaped_so(const ReadLetter &letter)
{
    constexpr float OTHER = 0.3f, LIGHTEST = 0.03f; // heights of the letter; of a capital
    const float height = float(letter.box.height()), capital = height / usual_height(letter.code),
                width = LetterWidths().of(I2U(letter.code)) * capital;
    return letter.stroke > LIGHTEST * capital &&
           (!ChrIsAlNum(letter.code) || std::abs(float(letter.box.width()) - width) < OTHER * height);
}

// Of 156 bold and black typefaces none has a letter with room for a black square of more than .38 of a capital.
bool is_solid(const Bitmap &page, const ReadLetter &letter)
{
    constexpr float SIDE = 0.42f; // of a capital
    const Box box = common(letter.box, {0, 0, page.width(), page.height()});
    const int wanted = int(std::ceil(SIDE * float(letter.box.height()) / usual_height(letter.code)));
    std::vector<int> above(size_t(box.width()) + 1), sides(above.size()); // of the largest squares that end there
    for (int y = box.top; y < box.bottom; ++y, std::swap(above, sides))
        for (int x = 0; x < box.width(); ++x) {
            sides[x + 1] = page.is_black(box.left + x, y) ? 1 + std::min({above[x], above[x + 1], sides[x]}) : 0;
            if (sides[x + 1] >= wanted)
                return true;
        }
    return false;
}

float mean_confidence(Letters letters)
{
    float sum = 0;
    for (const ReadLetter &letter : letters)
        sum += letter.confidence;
    return sum / float(letters.size());
}

bool is_drawing(Letters letters, int usual)
{
    constexpr size_t FEW = 6, FEWEST = 3;                    // letters
    constexpr float LOW = 0.65f, HIGH = 2, HIGHEST = 3;      // times as high as the page's print
    constexpr float DOUBTFUL = 93.5f, SURE = 96, SURER = 97; // per cent
    if (letters.size() > FEW)
        return false;
    const bool areFewest = letters.size() <= FEWEST;
    const float confidence = mean_confidence(letters),
                height = float(areFewest ? tallest(letters) : median(heights_of(letters))) / float(usual);
    if (height > HIGHEST && std::ranges::all_of(letters, is_ornament))
        return true;
    if (height > HIGH && (std::ranges::all_of(letters, is_shaped_so) ||
                          (!areFewest && std::ranges::all_of(letters, &ReadLetter::known))))
        return confidence < DOUBTFUL;
    return confidence < (areFewest || height > HIGHEST ? SURER : SURE) && (height < LOW || height > HIGH);
}

Box box_of(Letters letters)
{
    Box box;
    for (const ReadLetter &letter : letters)
        box.add(letter.box);
    return box;
}

// Neither on the name's line, as a large first letter does, nor down from its top, as a drop capital.
bool stands_in_middle(const Box &logo, Letters name)
{
    constexpr float BEYOND = 0.3f; // of the name's height, on both sides
    std::vector<int> feet;
    for (const ReadLetter &letter : name)
        feet.push_back(letter.box.bottom);
    const float beyond = BEYOND * float(tallest(name));
    return float(box_of(name).top - logo.top) > beyond && float(logo.bottom - median(feet)) > beyond;
}

// How many letters at the start of a line, or at its end, are no print, whatever they look like: as high as the first, and one solid.
size_t count_of_solid(const Bitmap &page, Letters line, bool atEnd, int usual)
{
    constexpr size_t MOST = 4;             // letters
    constexpr float HIGH = 2, LIKE = 0.7f; // times as high as the page's print; as the first letter
    const auto height = [&](size_t i) { return float(line[atEnd ? line.size() - 1 - i : i].box.height()); };
    size_t count = 0;
    while (count < line.size() && count <= MOST && height(count) > std::max(HIGH * float(usual), LIKE * height(0)))
        ++count;
    const Letters logo = atEnd ? line.last(count) : line.first(count);
    const bool isSolid = count <= MOST && std::ranges::any_of(logo, std::bind_front(is_solid, std::cref(page)));
    return isSolid ? count : 0;
}

// How many letters at the start of a line, or at its end, are a logo beside a name. It stands apart and is higher. The name is larger
// than the page's print, or the logo reaches around it: what else stands beside such print is a drop capital.
size_t count_of_logo(Letters line, bool atEnd, int usual)
{
    constexpr size_t MOST = 3, NEXT = 6;                   // letters
    constexpr float GAP = 0.33f, HIGHER = 1.25f, NAME = 2; // of its height; than the name; in usual heights
    for (size_t count = 1; count <= MOST && count < line.size(); ++count) {
        const size_t next = std::min(NEXT, line.size() - count);
        const Letters logo = atEnd ? line.last(count) : line.first(count),
                      name = atEnd ? line.last(count + next).first(next) : line.subspan(count, next);
        const Box own = box_of(logo), other = box_of(name);
        if (float(-overlap(own.left, own.right, other.left, other.right)) > GAP * float(own.height()))
            return (float(tallest(name)) > NAME * float(usual) || stands_in_middle(own, name)) &&
                           float(tallest(logo)) > HIGHER * float(tallest(name)) && is_drawing(logo, usual)
                       ? count
                       : 0;
    }
    return 0;
}

} // namespace

void drop_drawings(const Bitmap &page, const std::vector<ZoneJob> &jobs, std::vector<ReadZone> &zones)
{
    const int usual = usual_height(zones);
    for (size_t i = 0; i < zones.size() && usual > 0; ++i) {
        if (is_limited(jobs[i].allowed))
            continue;
        const auto drop = [](ReadLine &line, const auto &count) {
            line.erase(line.begin(), line.begin() + long(count(line, false)));
            line.erase(line.end() - long(count(line, true)), line.end());
            if (!line.empty())
                line.front().startsWord = true;
        };
        for (ReadLine &line : zones[i].lines)
            drop(line, [&](Letters letters, bool atEnd) { return count_of_solid(page, letters, atEnd, usual); });
        std::erase_if(zones[i].lines, [=](const ReadLine &line) { return line.empty() || is_drawing(line, usual); });
        for (ReadLine &line : zones[i].lines)
            drop(line, [&](Letters letters, bool atEnd) { return count_of_logo(letters, atEnd, usual); });
    }
}

} // namespace reading
