// The models find a letter or two in many a drawing, and are hardly less sure of them than of pale print. But few drawings are
// as high as the page's print, so what is far from that height, and read with doubt as well, hardly ever stands there.
#include <algorithm>
#include <optional>
#include <span>
#include <string_view>
#include <utility>

#include "around_text/around_text.h"
#include "chr.h"
#include "medians.h"
#include "print/letter_looks.h"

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

// As emblems are read that are a star, a ring or an arrow.
bool is_ornament(const ReadLetter &letter)
{
    return std::u16string_view(u"*\u00A9\u00AE<>\u00AB\u00BB/\\{}~").find(I2U(letter.code)) !=
           std::u16string_view::npos;
}

float mean_confidence(Letters letters)
{
    float sum = 0;
    for (const ReadLetter &letter : letters)
        sum += letter.confidence;
    return sum / float(letters.size());
}

// Nothing where the looks of such a sign are not known.
std::optional<float> distance_from_looks(const Bitmap &page, const ReadLetter &letter)
{
    return distance_from_looks(measure_shape(page, letter.box), I2U(letter.code));
}

constexpr float NEAR = 45, FAR = 65; // from the looks of a letter

// No drawing is read as figures with a currency sign, or with two of them behind a stop.
bool is_price(Letters letters)
{
    const auto is_any_of = [](const ReadLetter &letter, std::u16string_view signs) {
        return signs.find(I2U(letter.code)) != signs.npos;
    };
    const bool hasSign =
        std::ranges::any_of(letters, [&](const ReadLetter &l) { return is_any_of(l, u"$\u00A3\u20AC"); });
    const bool hasCents = letters.size() > 3 && is_any_of(letters[letters.size() - 3], u".,");
    return (hasSign || hasCents) && std::ranges::any_of(letters, ChrIsDigit, &ReadLetter::code) &&
           std::ranges::none_of(letters, ChrIsAlpha, &ReadLetter::code);
}

bool is_drawing(const Bitmap &page, Letters letters, int usual)
{
    constexpr size_t FEW = 6, FEWEST = 3;                               // letters
    constexpr float LOW = 0.65f, HIGH = 2, HIGHEST = 3;                 // times as high as the page's print
    constexpr float POOR = 88, DOUBTFUL = 93.5f, SURE = 96, SURER = 97; // per cent
    if (letters.size() > FEW)
        return false;
    const bool areFewest = letters.size() <= FEWEST;
    const float confidence = mean_confidence(letters),
                height = float(areFewest ? tallest(letters) : median(heights_of(letters))) / float(usual);
    if (height > HIGHEST && std::ranges::all_of(letters, is_ornament))
        return true;
    if (is_price(letters) && confidence >= POOR)
        return false;
    if (height > HIGH) {
        float farthest = 0, nearest = NEAR;
        for (const ReadLetter &letter : letters) { // a sign proves little: an initial in a ring looks like an @
            const float least = ChrIsAlNum(letter.code) ? 0 : NEAR;
            const float away = distance_from_looks(page, letter).value_or(NEAR);
            farthest = std::max({farthest, least, away});
            nearest = std::min(nearest, away);
        }
        if (farthest < NEAR)
            return confidence < POOR;
        if (farthest == NEAR)
            return confidence < DOUBTFUL;
        // A signature may read as a word, but no letter of it looks right, and it is no number.
        const bool isSignature = nearest == NEAR && std::ranges::none_of(letters, ChrIsDigit, &ReadLetter::code);
        if (!areFewest && std::ranges::all_of(letters, &ReadLetter::known))
            return confidence < (isSignature ? SURE : DOUBTFUL);
    }
    return confidence < (areFewest || height > HIGHEST ? SURER : SURE) && (height < LOW || height > HIGH);
}

// Most of its letters and figures look otherwise in every typeface, or it has none.
bool looks_drawn(const Bitmap &page, Letters letters)
{
    int right = 0, wrong = 0, ornaments = 0;
    for (const ReadLetter &letter : letters) {
        if (const std::optional<float> away = distance_from_looks(page, letter))
            ++(*away > FAR ? wrong : right);
        ornaments += is_ornament(letter);
    }
    return wrong + (right == 0 ? ornaments : 0) > right;
}

Box box_of(Letters letters)
{
    Box box;
    for (const ReadLetter &letter : letters)
        box.add(letter.box);
    return box;
}

uint16_t capital_of(uint16_t code)
{
    ChrConv2Upper(&code);
    return code;
}

// How far a logo reaches above the name beside it, and below its line, in heights of the name.
std::pair<float, float> reach_beyond(const Box &logo, Letters name)
{
    std::vector<int> feet;
    for (const ReadLetter &letter : name)
        feet.push_back(letter.box.bottom);
    const float height = float(tallest(name));
    return {float(box_of(name).top - logo.top) / height, float(logo.bottom - median(feet)) / height};
}

// How many letters at the start of a line, or at its end, are a logo beside a name. It stands apart, and is not
// the name's initial, which firms like to have fancy. It looks drawn; or it was read with doubt, is higher, and the name is larger than
// the page's print, or the logo reaches around it: what else stands beside such print is a drop capital.
size_t count_of_logo(const Bitmap &page, Letters line, bool atEnd, int usual)
{
    constexpr size_t MOST = 3;                  // letters
    constexpr float GAP = 0.33f, BEYOND = 0.3f; // of the logo's height, or a lower name's; of the name's
    constexpr float UNSURE = 95;                // per cent: a pale name is read more surely
    constexpr float HIGHER = 1.25f;             // than the name
    constexpr float LOWEST = 1.5f, NAME = 2;    // usual heights, of the logo and the name
    for (size_t count = 1; count <= MOST && count < line.size(); ++count) {
        const Letters logo = atEnd ? line.last(count) : line.first(count),
                      name = atEnd ? line.first(line.size() - count) : line.subspan(count);
        const Box own = box_of(logo);
        const int gap = atEnd ? own.left - name.back().box.right : name.front().box.left - own.right;
        const bool cutsWord =
            !(atEnd ? logo : name).front().startsWord && std::ranges::any_of(logo.subspan(1), &ReadLetter::startsWord);
        // A name written by hand ends in letters that look drawn.
        const int apart = atEnd ? own.height() : std::min(own.height(), tallest(name));
        if (float(gap) <= GAP * float(apart) || cutsWord)
            continue;
        if (capital_of(logo.front().code) == capital_of(name.front().code) || is_price(logo))
            return 0;
        const auto [above, below] = reach_beyond(own, name);
        // A line above "350", or the tail of a "g", reaches beyond on one side.
        if (!(atEnd ? logo : name).front().startsWord && std::min(above, below) <= BEYOND)
            return 0;
        const bool isWord = above <= BEYOND && mean_confidence(logo) > UNSURE,
                   isDrawn = !isWord && float(own.height()) > LOWEST * float(usual) && looks_drawn(page, logo),
                   isDoubtful = (float(tallest(name)) > NAME * float(usual) || std::min(above, below) > BEYOND) &&
                                float(tallest(logo)) > HIGHER * float(tallest(name)) && is_drawing(page, logo, usual);
        return isDrawn || isDoubtful ? count : 0;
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
        std::erase_if(zones[i].lines,
                      [&](const ReadLine &line) { return line.empty() || is_drawing(page, line, usual); });
        for (ReadLine &line : zones[i].lines)
            drop(line, [&](Letters letters, bool atEnd) { return count_of_logo(page, letters, atEnd, usual); });
    }
}

} // namespace reading
