// Which zone a text layer's letters and lines belong to. Pictures take none.
#include "Vote/TextLayer/steps.h"

namespace voting {
namespace {

bool takes_text(const CZone &zone) { return !is_passed_over(zone); }

bool meets_across(const RECT &rect, const LETTER &letter)
{
    // The comparison is strict: a letter that only touches the rectangle's edge does not meet it.
    return std::max<int32_t>(rect.left, letter.left) < std::min(rect.right, right_of(letter));
}

bool meets(const RECT &rect, const LETTER &letter)
{
    return meets_across(rect, letter) &&
           std::max<int32_t>(rect.top, letter.top) < std::min(rect.bottom, bottom_of(letter));
}

// The first zone that fits, or the number of zones.
template <class Fits>
uint16_t find_zone(const CImage &image, Fits &&fits)
{
    int32_t i = 0;
    // Where zones overlap, the one with the lowest index wins. Zones that take no text are skipped
    // before `fits` is asked.
    while (i < image.ZoneCount() && !(takes_text(image.Zone(i)) && fits(image.Zone(i).rect)))
        ++i;
    return uint16_t(i);
}

// Text never runs on from one place in the reading order to another. Letters in no zone are a place of their own.
void part_zones(Letters &letters, const CImage &image)
{
    // Zones with the same seq count as one place. Numbers from ZoneCount() up share INT64_MAX, so
    // two neighbours that both lie in no zone are not parted.
    const auto sequence = [&](uint16_t zone) {
        return zone < image.ZoneCount() ? int64_t(image.Zone(zone).seq) : INT64_MAX;
    };
    for (size_t i = 1; i < letters.size(); ++i)
        if (letters[i].zone != letters[i - 1].zone && sequence(letters[i].zone) != sequence(letters[i - 1].zone)) {
            letters[i - 1].ends |= ENDS;
            ensure_space(letters[i]);
        }
}

} // namespace

void assign_letter_zones(Letters &letters, const CImage &image)
{
    // Each letter is placed by its own box, so one line may spread over several zones;
    // part_zones() then ends the line wherever the place changes.
    for (LETTER &letter : letters)
        letter.zone = find_zone(image, [&](const RECT &rect) { return meets(rect, letter); });
    part_zones(letters, image);
}

void drop_underlines(Letters &letters, const RECT *places, int32_t count)
{
    for (size_t i = 0; i < letters.size(); ++i) {
        if (letters[i].code != LOW_LINE ||
            std::none_of(places, places + count, [&](const RECT &rect) { return meets(rect, letters[i]); }))
            continue;
        // The letter is marked, not erased, so indices stay valid. The next one gets a space, or
        // the text on both sides of the underline would run together.
        letters[i].zone = DROPPED;
        if (i + 1 < letters.size())
            ensure_space(letters[i + 1]);
    }
}

void grow_zones(CImage &image, const Letters &letters)
{
    std::vector<RECT> rects;
    for (int32_t i = 0; i < image.ZoneCount(); ++i)
        rects.push_back(image.Zone(i).rect);
    for (const LETTER &letter : letters) {
        // Letters without a zone carry the number of zones or more, which would index past the end
        // of `rects`.
        if (letter.zone >= rects.size())
            continue;
        RECT &rect = rects[letter.zone];
        // A rectangle only grows here: each side moves outwards to take in the letter or stays.
        rect = {std::min<int32_t>(rect.left, letter.left), std::min<int32_t>(rect.top, letter.top),
                std::max(rect.right, right_of(letter)), std::max(rect.bottom, bottom_of(letter))};
    }
    for (int32_t i = 0; i < image.ZoneCount(); ++i)
        image.SetZoneRect(i, &rects[size_t(i)]);
}

void assign_line_zones(Letters &letters, const CImage &image)
{
    for_each_line(letters, [&](size_t start, size_t end) {
        int64_t sum = 0;
        for (size_t i = start; i < end; ++i)
            sum += baseline_of(letters[i]);
        // The mean baseline decides for the whole line. Baselines 100, 102 and 104 give 102, which
        // fits a zone with top 90 and bottom 103 but not one with bottom 102.
        const int64_t baseline = sum / int64_t(end - start);
        const LETTER &first = letters[start];
        uint16_t zone = find_zone(image, [&](const RECT &rect) {
            return meets_across(rect, first) && rect.top <= baseline && baseline < rect.bottom;
        });
        // No zone holds the baseline below the first letter, so one that merely meets that
        // letter's box will do. If this fails too, the line is in no zone.
        if (zone == image.ZoneCount())
            zone = find_zone(image, [&](const RECT &rect) { return meets(rect, first); });
        for (size_t i = start; i < end; ++i)
            letters[i].zone = zone;
    });
    part_zones(letters, image);
}

} // namespace voting
