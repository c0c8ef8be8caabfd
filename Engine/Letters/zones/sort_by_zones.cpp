// Letters zone by zone: SortLettersByZones.
//
// Engines and hosts leave letters with the number of a zone that they do not lie in. Such a letter moves to the zone
// that holds its centre; where zones overlap, neighbours in the text decide, as long as that makes the text run through
// the zones more orderly.
#include <algorithm>
#include <vector>

#include "Ground/guard.h"
#include "IMG/registry.h"
#include "Letters/zones/letter_box.h"
#include "decomp.h"
#include "img.h"

namespace {

using letters::box;
using letters::touches;

class ZoneSorter {
public:
    ZoneSorter(const CImage &image, LETTER *letters, int count)
        : image_(image), letters_(letters), count_(count), other_(size_t(count), -1)
    {
    }

    void sort()
    {
        for (int i = 0; i < count_; ++i)
            settle(i);
        for (int64_t before = INT64_MAX, now = disorder(); now < before; before = now, now = disorder()) {
            stop_point();
            for (int i = 1; i < count_; ++i)
                pull_back(i);
            for (int i = count_ - 1; i > 0; --i)
                pull_back(i);
        }
        std::stable_sort(letters_, letters_ + count_, [](const LETTER &a, const LETTER &b) { return a.zone < b.zone; });
    }

private:
    bool is_zone(int i) const { return i >= 0 && i < image_.ZoneCount(); }

    // The letter's second choice, or its first where its zone is elsewhere.
    void settle(int i)
    {
        LETTER &letter = letters_[i];
        const int x = letter.left + letter.width / 2, y = letter.top + letter.height / 2;
        int zone = 0;
        for (; zone < image_.ZoneCount(); ++zone)
            if (zone != letter.zone && Contains(image_.Zone(zone).rect, {x, y, x, y}))
                break;
        if (!is_zone(zone))
            return;
        if (is_zone(letter.zone) && touches(box(letter), image_.Zone(letter.zone).rect))
            other_[size_t(i)] = zone;
        else
            letter.zone = uint16_t(zone);
    }

    int64_t disorder() const
    {
        int64_t found = 0;
        for (int i = 0; i < count_; ++i)
            found += (i > 0 && letters_[i - 1].zone > letters_[i].zone) + !is_zone(letters_[i].zone);
        return found;
    }

    // A letter whose successor lies in an earlier zone follows it there if it can.
    void pull_back(int i)
    {
        LETTER &before = letters_[i - 1];
        const int zone = letters_[i].zone, other = other_[size_t(i)], otherBefore = other_[size_t(i) - 1];
        if (zone >= before.zone || !is_zone(zone))
            return;
        if (otherBefore == zone || Overlap(box(before), image_.Zone(zone).rect))
            before.zone = uint16_t(zone);
        else if (is_zone(other) && other == otherBefore)
            before.zone = uint16_t(other);
    }

    const CImage &image_;
    LETTER *letters_;
    const int count_;
    std::vector<int> other_;
};

bool in_order(const CImage &image, const LETTER *letters, int count)
{
    for (int i = 1; i < count; ++i)
        if (letters[i].zone < letters[i - 1].zone || letters[i].left > image.Width() || letters[i].top > image.Height())
            return false;
    return true;
}

void mark_ends(LETTER *letters, int count)
{
    for (int i = 0; i + 1 < count; ++i)
        if (letters[i].zone == letters[i + 1].zone)
            letters[i].ends &= uint8_t(~LETTER_END_ZONE);
        else
            letters[i].ends |= LETTER_END_LINE | LETTER_END_ZONE;
    letters[count - 1].ends |= LETTER_END_LINE;
}

} // namespace

void SortLettersByZones(HIMG handle)
{
    guarded([handle] {
        const ImageTurn turn(handle, PageUse::CHANGES);
        const CImage *image = turn.image();
        int32_t count = 0;
        LETTER *letters = image ? image->GetText(&count) : nullptr;
        if (!letters || count <= 0)
            return ZOV_OK;
        if (!in_order(*image, letters, count))
            ZoneSorter(*image, letters, count).sort();
        mark_ends(letters, count);
        return ZOV_OK;
    });
}
