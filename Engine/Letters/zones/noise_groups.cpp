// Which groups of text zones only seem to hold text: strips, scattered marks, the inside of pictures.
//
// The letters are judged first: how many were read with certainty, and how much of the group they cover. What is no text
// is a picture when it is large or lies among pictures, and noise when it is a strip or lies alone.
#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "Ground/guard.h"
#include "Letters/zones/zone_groups.h"
#include "chr.h"
#include "img.h"

namespace letters {

namespace {

constexpr int SURE = 65;           // below this doubt
constexpr double NOTE_AREA = .125; // square inches; larger groups that are no text are pictures

// What specks, rules and edges are read as; compared with the base character.
bool is_thin(uint16_t code)
{
    // strchr() also finds the closing zero of the string, so a base of 0 must be turned away
    // first.
    const char base = char(code & 0xFF);
    return base && std::strchr("()[]{}!?>\x1E#%&@\\^_|~\x82$+/*-,.`ilxI1", base);
}

struct Spread {
    int64_t heights = 0, widths = 0, tops = 0;
};

// Gives squared deviations, not their roots. Heights of 10, 20 and 30 give 200 / 2 = 100; with one
// or two letters the plain sum is returned.
Spread spread_of(const std::vector<const LETTER *> &letters)
{
    const int n = int(letters.size());
    const auto deviation = [&](auto &&value) {
        int64_t sum = 0, squares = 0;
        for (const LETTER *letter : letters)
            sum += value(*letter);
        for (const LETTER *letter : letters)
            squares += (value(*letter) - sum / n) * (value(*letter) - sum / n);
        return n > 2 ? squares / (n - 1) : squares;
    };
    return {deviation([](const LETTER &l) { return int64_t(l.height); }),
            deviation([](const LETTER &l) { return int64_t(l.width); }),
            deviation([](const LETTER &l) { return int64_t(l.top); })};
}

enum class Content { TEXT, NO_TEXT, STRIP };

bool is_strip(const ZoneGroup &group)
{
    const int64_t w = Width(group.rect), h = Height(group.rect);
    const int n = group.letterCount;
    // The narrower the strip, the more letters it may hold: at a width of 10, a height of 170 is a
    // strip with up to 63 letters, a height of 90 with up to 10. Flat, wide groups never match.
    return (h > 20 * w && n < 128) || (h > 16 * w && n < 64) || (h > 10 * w && n < 32) || (h > 8 * w && n <= 10);
}

// The cheap tests by count and shape come first; only groups they leave open have their letters
// looked at.
Content judge_letters(const CImage &image, const ZoneGroup &group)
{
    constexpr int MOST = 150, FEW = 15;
    const int n = group.letterCount;
    if (n > MOST)
        return Content::TEXT;
    if (n == 0)
        return Content::NO_TEXT;
    if (is_strip(group))
        return Content::STRIP;
    const int64_t w = Width(group.rect), h = Height(group.rect), area = w * h;
    // Wider than four thirds of the height and with 8 letters or more, a group passes as text
    // however doubtful they are.
    if (4 * h < 3 * w && n >= 8)
        return Content::TEXT;

    int32_t all = 0;
    const LETTER *text = image.GetText(&all);
    std::vector<const LETTER *> letters;
    // The range may hold letters of other groups, so each is checked by its zone.
    for (int i = group.firstLetter; i <= group.lastLetter; ++i)
        if (std::binary_search(group.zones.begin(), group.zones.end(), int(text[i].zone)))
            letters.push_back(text + i);
    int unread = 0, sure = 0, doubtful = 0;
    int64_t sureArea = 0, doubtfulArea = 0;
    for (const LETTER *letter : letters) {
        const int64_t box = int64_t(letter->width) * letter->height;
        // Thin characters count as doubtful even when they were read with certainty.
        if (letter->code == CHR_REJECTED) {
            ++unread;
        } else if ((letter->doubt & LETTER_DOUBT_MASK) < SURE && !is_thin(letter->code)) {
            ++sure;
            sureArea += box;
        } else {
            ++doubtful;
            doubtfulArea += box;
        }
    }

    // Each sign against text adds a point, and little sure area can add two. With 12 letters, of
    // them 4 unread, 2 sure and 6 doubtful, and hardly any sure area, the score is 2 + 1 = 3.
    int score = n < 3 && sure == 0;
    score += n >= 2 && unread >= n / 2;
    score += n >= 4 && doubtful >= n / 2 + n / 4;
    if (sureArea < area / 8 && sure < 30)
        score += 1 + (n >= 8 && unread >= n / 8);
    score += sure < n / 4;
    bool noText = score > 0;
    // Exceptions in favour of text: a low score in a wide group, several sure letters in a very
    // flat one, or up to three doubtful letters that fill more than three eighths of the area.
    if ((score < 2 && 2 * h <= w) || (sure > 5 && 16 * h < w) ||
        (score < 3 && n < 4 && doubtfulArea > area / 4 + area / 8))
        noText = false;
    if (n < FEW) {
        // The limits are squares, like the spreads. At 300 dpi down is 8192 and across 4096, that
        // is deviations of about 90 and 64 pixels.
        const int64_t x = image.XRes(), y = image.YRes(), down = y * y * 512 / 5625, across = x * x * 256 / 5625;
        const Spread spread = spread_of(letters);
        // Comes after the exceptions and can overrule them, but only if height, width and position
        // all scatter.
        noText |= spread.heights > down && spread.widths > across && spread.tops > down;
    }
    return noText ? Content::NO_TEXT : Content::TEXT;
}

// ---- surroundings ----

GroupKind kind_of_region(const std::vector<ZoneGroup> &groups, const ZoneGroup &centre, const CImage &image,
                         const RECT &region)
{
    const int64_t area = Area(region);
    int64_t text = 0, pictures = 0;
    for (const ZoneGroup &group : groups) {
        if (&group == &centre || SameRect(group.rect, region) ||
            std::none_of(group.zones.begin(), group.zones.end(),
                         [&](int zone) { return Overlap(image.Zone(zone).rect, region); }))
            continue;
        // The area of the region is added for each group, so even a small one that just reaches in
        // has weight. In a region of 1000, two texts of 100 make 2200 and a picture of 200 makes
        // 1200; as 2200 is not more than 2400, the region counts as picture.
        if (group.kind == GroupKind::TEXT)
            text += group.area + area;
        else if (group.kind == GroupKind::PICTURE)
            pictures += group.area + area;
    }
    if (text + pictures < area / 2 || text + pictures == 0)
        return GroupKind::DELETED;
    return text > 2 * pictures ? GroupKind::TEXT : GroupKind::PICTURE;
}

GroupKind judge_surroundings(const CImage &image, const std::vector<ZoneGroup> &groups, const ZoneGroup &group)
{
    const RECT &r = group.rect;
    const int w = Width(r), h = Height(r);
    if (h > 10 * int64_t(w) && group.letterCount < 20)
        return GroupKind::DELETED;
    const RECT wide = Widened(r, 3 * (w / 2), 3 * (h / 2));
    const RECT around = {std::max(wide.left, 0), std::max(wide.top, 0), std::min(wide.right, image.Width()),
                         std::min(wide.bottom, image.Height())};
    // These edges make a grid of three by three regions with the group in the middle.
    const int xs[] = {around.left, r.left, r.right, around.right}, ys[] = {around.top, r.top, r.bottom, around.bottom};
    const bool cutX[] = {around.left != wide.left, false, around.right != wide.right};
    const bool cutY[] = {around.top != wide.top, false, around.bottom != wide.bottom};
    int text = 0, pictures = 0, empty = 0;
    for (int y = 0; y < 3; ++y)
        for (int x = 0; x < 3; ++x) {
            // Columns and rows cut off by the edge of the page are left out, as they would be
            // judged on too little space.
            if ((x == 1 && y == 1) || cutX[x] || cutY[y])
                continue;
            // Regions beside, above and below count 2 and corners 1, so a group away from the
            // edges has 12 votes around it.
            const GroupKind kind = kind_of_region(groups, group, image, {xs[x], ys[y], xs[x + 1], ys[y + 1]});
            (kind == GroupKind::TEXT      ? text
             : kind == GroupKind::PICTURE ? pictures
                                          : empty) += x == 1 || y == 1 ? 2 : 1;
        }
    if (double(w) * h > NOTE_AREA * image.XRes() * image.YRes())
        return GroupKind::PICTURE;
    if (pictures > empty && pictures > text)
        return GroupKind::PICTURE;
    // Empty regions must outnumber both others to delete a group that has letters; on a tie it
    // stays text.
    return (empty > text && empty > pictures) || group.letterCount == 0 ? GroupKind::DELETED : GroupKind::TEXT;
}

} // namespace

void rate_groups(const CImage &image, std::vector<ZoneGroup> &groups)
{
    for (ZoneGroup &group : groups) {
        stop_point();
        if (group.kind != GroupKind::TEXT || group.protectedText)
            continue;
        const Content content = judge_letters(image, group);
        if (content == Content::TEXT)
            continue;
        // The new kind is written at once and is seen by kind_of_region() for the groups that
        // follow, so the order of the groups has an influence. A group judged noise no longer
        // counts as text around others.
        group.kind = content == Content::STRIP ? GroupKind::DELETED : judge_surroundings(image, groups, group);
        group.verdict = group.kind == GroupKind::DELETED   ? Verdict::DELETE
                        : group.kind == GroupKind::PICTURE ? Verdict::PICTURE
                                                           : Verdict::NONE;
    }
}

} // namespace letters
