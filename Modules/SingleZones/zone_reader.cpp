/*
 * Reads the zones of a page that belong to one module and sends the host a record for each
 * character found. For each zone, read() asks the host whether to go on, cuts out the ink, calls
 * readZone and delivers the lines before it turns to the next. Readers count places from the
 * zone's corner, and record_of moves them to the page. A zone that fails leaves the others to be
 * read, while a code other than ZOV_OK from the host ends the work at once.
 */
#include "zone_reader.h"

#include <algorithm>
#include <cmath>
#include <new>

#include "chr.h"
#include "guarded.h"
#include "img.h"
#include "imgapi.h"
#include "zovcore.h"

namespace zones {
namespace {

constexpr uint8_t USUAL_SIZE = 10; // points

PixPtr ink_of(const CImage &page, const RECT &area)
{
    const int width = area.right - area.left, height = area.bottom - area.top;
    PixPtr ink(pixCreate(width, height, 1));
    if (!ink)
        throw std::bad_alloc();
    uint32_t *line = pixGetData(ink.get());
    for (int y = area.top; y < area.bottom; ++y, line += pixGetWpl(ink.get()))
        CopyBitSpan(reinterpret_cast<uint8_t *>(line), 0, page.GetLineAddress(y), area.left, width);
    // The image library keeps the leftmost pixel in the highest bit of a 32-bit word; on
    // little-endian machines, bytes copied in order must be turned round for that.
    pixEndianByteSwap(ink.get());
    return ink;
}

// What the page shows there, whatever became of it in black and white.
PixPtr greys_of(CImage &page, const RECT &area, float enlarged)
{
    if (page.BitsPerPixel() == 1)
        return nullptr;
    // The area counts pixels of the black and white picture, which may be larger than the page:
    // with a factor of 2, 300 there is 150 here. The part is scaled to the area's size at the end,
    // so greys and ink match point for point.
    const auto back = [&](int at, int end) { return std::clamp(int(std::lround(float(at) / enlarged)), 0, end); };
    const RECT part = {back(area.left, page.Width() - 1), back(area.top, page.Height() - 1),
                       back(area.right, page.Width()), back(area.bottom, page.Height())};
    if (part.left >= part.right || part.top >= part.bottom)
        return nullptr;
    return made(pixScaleToSize(picture_of(page, part).get(), area.right - area.left, area.bottom - area.top));
}

// The host hears of the work now and then, not for each of a hundred boxes.
class Progress {
public:
    explicit Progress(ENGINE_PROGRESS_FN report) : report_(report) {}
    ZOVERR tell(int done, int all)
    {
        constexpr uint32_t PAUSE = 20; // milliseconds
        const uint32_t now = ZovGetTimeMSec();
        // The first call gets through without a pause, and silence counts as success. The unsigned
        // difference stays right when the clock wraps round.
        if (!report_ || (done > 0 && now - last_ < PAUSE))
            return ZOV_OK;
        last_ = now;
        PROGRESSMONITOR record{};
        record.process = 5;
        // Stays below 100, as done counts the zones before this one: the second of four is told as
        // 24.
        record.percent = uint32_t(99 * done / std::max(1, all));
        return report_(&record);
    }

private:
    const ENGINE_PROGRESS_FN report_;
    uint32_t last_ = 0;
};

uint16_t internal_code(char16_t unicode)
{
    uint16_t code = 0;
    // The mark of rejection, a failed conversion and a code of zero come out alike, as
    // CHR_REJECTED.
    return unicode != REJECTED && ChrConvFromUnicode(unicode, &code) == ZOV_OK && code ? code : uint16_t(CHR_REJECTED);
}

// Engines guess at what a cell or a frame takes up, and the library drops letters that leave the page.
Place inside(const Place &place, int width, int height)
{
    // At least one pixel remains even of a place outside: left 120 and width 10 in a zone of 100
    // become left 99 and width 1. The zone itself must not be empty.
    const int left = std::clamp(place.left, 0, width - 1), top = std::clamp(place.top, 0, height - 1);
    return {left, top, std::clamp(place.right(), left + 1, width) - left,
            std::clamp(place.bottom(), top + 1, height) - top};
}

LETTER record_of(const Character &character, const Line &line, const RECT &area, int resolution)
{
    const Place place = inside(character.place, area.right - area.left, area.bottom - area.top);
    LETTER letter{};
    letter.left = uint16_t(area.left + place.left);
    letter.top = uint16_t(area.top + place.top);
    letter.width = uint16_t(place.width);
    letter.height = uint16_t(place.height);
    // Counted down from the letter's top; where the reader gives a negative one, the bottom edge
    // serves.
    letter.baseline = int16_t(character.baseline < 0 ? place.height : character.baseline - place.top);
    letter.spaces = character.spaces;
    letter.code = internal_code(character.unicode);
    letter.doubt = letter.code == CHR_REJECTED ? 127 : character.doubt;
    // A capital of 30 pixels at 300 dpi gives 10. The limits keep the number above zero and within
    // a byte.
    letter.size = line.capital > 0 ? uint8_t(std::clamp(std::lround(100 * line.capital / float(resolution)), 1L, 254L))
                                   : USUAL_SIZE;
    letter.language = letter.language2 = -1;
    return letter;
}

ZOVERR deliver_lines(const Lines &lines, const RECT &area, int resolution, int32_t module, int zone, uint32_t *counts,
                     ENGINE_LETTER_FN deliver)
{
    for (const Line &line : lines)
        for (const Character &character : line.characters) {
            LETTER letter = record_of(character, line, area, resolution);
            letter.zone = uint16_t(zone);
            letter.origin = uint32_t(module) << LETTER_ORIGIN_ENGINE_SHIFT;
            letter.ends = &character == &line.characters.back() ? LETTER_END_LINE : 0;
            if (const ZOVERR code = deliver(&letter))
                return code;
            // Letters, doubtful ones and rejected ones, added to what the caller's counters hold
            // once the host has taken the letter.
            ++counts[0];
            counts[1] += letter.doubt >= LETTER_DOUBT_SUSPECT;
            counts[2] += letter.code == CHR_REJECTED;
        }
    return ZOV_OK;
}

std::vector<int> own_zones(const CImage &image, int32_t module, std::initializer_list<int32_t> fillingMethods)
{
    std::vector<int> own;
    for (int i = 0; i < image.ZoneCount(); ++i) {
        const CZone &zone = image.Zone(i);
        if (zone.rm == module && !is_passed_over(zone) &&
            std::find(fillingMethods.begin(), fillingMethods.end(), zone.fm) != fillingMethods.end())
            own.push_back(i);
    }
    return own;
}

} // namespace

PixPtr picture_of(CImage &page, const RECT &area)
{
    CImage part;
    const bool isMade = page.BitsPerPixel() == 1 ? part.GetImageArea(&page, &area, nullptr, IMG_STRETCH_DELETE)
                                                 : part.ConvertImageArea(&page, 8, &area);
    if (!isMade)
        throw ZOV_NO_MEMORY;
    const BitmapLock lock(&part);
    // Rounded up to whole bytes: 10 pixels of one bit take 2.
    const int depth = part.BitsPerPixel(), bytes = (part.Width() * depth + 7) / 8;
    PixPtr pix = made(pixCreate(part.Width(), part.Height(), depth));
    if (!lock)
        throw std::bad_alloc();
    uint32_t *line = pixGetData(pix.get());
    for (int y = 0; y < part.Height(); ++y, line += pixGetWpl(pix.get()))
        std::copy_n(part.GetLineAddress(y), bytes, reinterpret_cast<uint8_t *>(line));
    pixEndianByteSwap(pix.get());
    pixSetResolution(pix.get(), page.XRes(), page.YRes());
    return pix;
}

ZOVERR read(int32_t module, std::initializer_list<int32_t> fillingMethods, HIMG handle, uint32_t *counts,
            ENGINE_PROGRESS_FN report, ENGINE_LETTER_FN deliver,
            const std::function<Lines(const Zone &)> &readZone) noexcept
{
    return guarded([&] {
        if (!counts || !deliver)
            return ZOV_NULL_POINTER;
        HIMG found = nullptr;
        if (const ZOVERR code = ImgGetOCRImg(handle, &found))
            return code;
        CImage *binary = CImage::CheckHandle(found), *page = CImage::CheckHandle(handle);
        if (!binary || !page)
            return ZOV_IMG_HANDLE;
        const BitmapLock lock(binary);
        if (!lock)
            return ZOV_NO_MEMORY;
        Progress progress(report);
        ZOVERR result = ZOV_OK;
        const std::vector<int> own = own_zones(*binary, module, fillingMethods);
        for (size_t i = 0; i < own.size(); ++i) {
            if (const ZOVERR stopped = progress.tell(int(i), int(own.size())))
                return stopped;
            const RECT &rect = binary->Zone(own[i]).rect;
            // Cut to the picture, since ink_of reads its lines straight from there; what is empty
            // after that is passed over.
            const RECT area = {std::max(0, rect.left), std::max(0, rect.top), std::min(binary->Width(), rect.right),
                               std::min(binary->Height(), rect.bottom)};
            if (area.left >= area.right || area.top >= area.bottom)
                continue;
            Lines lines;
            const ZOVERR code = guarded([&] {
                const float enlarged = float(binary->Width()) / float(std::max(1, page->Width()));
                // The greys are made only if the reader asks for them. That function refers to
                // locals of this round, so it must not be called after readZone has returned.
                lines = readZone({ink_of(*binary, area), binary->YRes(), binary->Zone(own[i]).fm, enlarged, own[i],
                                  [&] { return greys_of(*page, area, enlarged); }});
                return ZOV_OK;
            });
            // The first failure is kept for the end. The lines are still empty then, so nothing is
            // delivered for this zone and the next gets its turn.
            if (result == ZOV_OK)
                result = code;
            if (const ZOVERR stopped = deliver_lines(lines, area, binary->YRes(), module, own[i], counts, deliver))
                return stopped;
        }
        return result;
    });
}

} // namespace zones
