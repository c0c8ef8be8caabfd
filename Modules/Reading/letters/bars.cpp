// Numerals that stand alone in their cells: "I" comes out as a bar, "II" as "i", and "III" as "HII" or "Ul".
//
// In type without serifs their ink is nothing but upright strokes of one width and as high as a capital.
#include <algorithm>

#include "chr.h"
#include "letters/letters.h"
#include "medians.h"
#include "print/zones.h"

namespace reading {
namespace {

Box box_of(std::span<const ReadLetter> word)
{
    Box box;
    for (const ReadLetter &letter : word)
        box.add(letter.box);
    return box;
}

// Empty where any ink is no upright stroke.
std::vector<Box> strokes_in(const Bitmap &page, const Box &place)
{
    constexpr int SOLID = 90; // per cent
    const Box box = common(place, {0, 0, page.width(), page.height()});
    std::vector<Box> strokes;
    for (int x = box.left; x < box.right; ++x) {
        int black = 0;
        for (int y = box.top; y < box.bottom; ++y)
            black += page.is_black(x, y);
        if (black == 0)
            continue;
        if (strokes.empty() || strokes.back().right < x)
            strokes.push_back({x, box.top, x, box.bottom});
        strokes.back().right = x + 1;
    }
    const auto is_solid = [&](const Box &stroke) {
        int black = 0;
        for (int y = stroke.top; y < stroke.bottom; ++y)
            for (int x = stroke.left; x < stroke.right; ++x)
                black += page.is_black(x, y);
        return 100 * black >= SOLID * stroke.width() * stroke.height() && 3 * stroke.width() < stroke.height() &&
               std::abs(stroke.width() - strokes.front().width()) <= 1;
    };
    return std::ranges::all_of(strokes, is_solid) ? strokes : std::vector<Box>();
}

// Of a line, without its strokes; 0 where it has none.
int capital_height(const ReadLine &line)
{
    std::vector<int> heights;
    for (const ReadLetter &letter : line)
        if ((ChrIsUpper(letter.code) && letter.code != U2I(u'I')) || (is_figure(letter) && letter.code != U2I(u'1')))
            heights.push_back(letter.box.height());
    return median(std::move(heights));
}

} // namespace

void read_bars(const PageToRead &page, std::vector<ReadZone> &zones)
{
    constexpr std::u16string_view BARS = u"|HUTNi![]JIl1", SURE = u"Il1";
    constexpr size_t MOST = 3;
    for (size_t zone = 0; zone < zones.size(); ++zone)
        for (ReadLine &line : zones[zone].lines) {
            if (page.jobs[zone].cells.empty() || is_limited(page.jobs[zone].allowed))
                break;
            for (size_t first = 0, end; first < line.size(); first = end) {
                for (end = first + 1; end < line.size() && !line[end].startsWord;)
                    ++end;
                const std::span<const ReadLetter> word(line.data() + first, end - first);
                const auto is_of = [](std::u16string_view signs) {
                    return [signs](const ReadLetter &letter) { return signs.find(I2U(letter.code)) != signs.npos; };
                };
                if (word.size() > MOST || !std::ranges::all_of(word, is_of(BARS)))
                    continue;
                const std::vector<Box> strokes = strokes_in(page.bits, box_of(word));
                const bool isSure = strokes.size() == word.size() && std::ranges::all_of(word, is_of(SURE));
                if (strokes.empty() || strokes.size() > MOST || isSure)
                    continue;
                const int capital = capital_height(line);
                if (capital > 0 && 8 * std::abs(strokes[0].height() - capital) > capital)
                    continue;
                ReadLetter numeral = line[first];
                numeral.code = U2I(std::ranges::all_of(word, is_of(u"1")) ? u'1' : u'I');
                line.erase(line.begin() + long(first), line.begin() + long(end));
                end = first;
                for (const Box &stroke : strokes) {
                    numeral.box = stroke;
                    line.insert(line.begin() + long(end++), numeral);
                    numeral.startsWord = false;
                }
            }
        }
}

} // namespace reading
