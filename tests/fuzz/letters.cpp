// Letters, zones and ruling lines of any kind through all services that work on recognised pages.
//
// Letters mostly follow each other, as on a line, so that words, columns and tables arise; some jump anywhere.
#include <algorithm>
#include <cstdlib>
#include <memory>
#include <vector>

#include "decomp.h"
#include "img.h"
#include "imgapi.h"
#include "zovcore.h"

namespace {

// Deals out the input without owning it. Past the end byte() gives 0, so a short input still makes
// a complete page and callers need not check.
class Bytes {
public:
    Bytes(const uint8_t *data, size_t size) : next_(data), end_(data + size) {}
    bool more() const { return next_ < end_; }
    int byte() { return more() ? *next_++ : 0; }
    int word() { return byte() << 8 | byte(); }

private:
    const uint8_t *next_, *end_;
};

void add_zones(Bytes &bytes, CImage &image)
{
    for (int left = bytes.byte() % 8; left > 0; --left) {
        tagZONE zone{};
        const int x = bytes.byte() * 12, y = bytes.byte() * 16;
        // The left edge lies between -100 and 2960, so a zone may stick out of the page, which is
        // 2480 wide. A zero for width or height makes it empty.
        zone.rect = {x - 100, y - 100, x - 100 + bytes.byte() * 12, y - 100 + bytes.byte() * 16};
        zone.type = "1tgGHi0t"[bytes.byte() % 8];
        zone.fm = bytes.byte() % 8;
        zone.seq = bytes.byte() % 4;
        image.InsertZone(image.ZoneCount(), &zone);
        CZone &added = image.Zone(image.ZoneCount() - 1);
        added.zflags = uint8_t(bytes.byte() & 2);
        const SIZE size{zone.rect.right - zone.rect.left, zone.rect.bottom - zone.rect.top};
        // The table gets the size of its zone, not a place on the page: check_tables measures
        // cells from the zone's corner.
        if (bytes.byte() % 4 == 0)
            added.SetTable(std::make_unique<CTable>(size, image.Resolution(), 1));
    }
}

std::vector<tagZOVLINE> read_lines(Bytes &bytes, bool vertical)
{
    std::vector<tagZOVLINE> lines(size_t(bytes.byte() % 8));
    for (tagZOVLINE &line : lines) {
        // Lengths run from -448 to 3122, so a line may also end before its start; the slope of -8
        // to 7 tilts it a little.
        const int x = bytes.byte() * 10, y = bytes.byte() * 14, length = (bytes.byte() - 32) * 14;
        const int slope = bytes.byte() % 16 - 8;
        line = {x, y, x + (vertical ? slope : length), y + (vertical ? length : slope), 0, 3, 0};
    }
    return lines;
}

void add_letters(Bytes &bytes, CImage &image)
{
    int x = 200, y = 200, zone = 0;
    std::vector<LETTER> letters;
    while (bytes.more()) {
        // The low five bits place the letter: 0 jumps, 1 to 3 begin a line, 4 to 8 leave a gap of
        // 120 to 240, the rest follow on directly. The upper three bits each replace a usual size,
        // width or height by one from the input.
        const int kind = bytes.byte();
        LETTER letter{};
        if (kind % 32 == 0) {
            x = bytes.word(), y = bytes.word(), zone = bytes.byte() % 16 == 15 ? 0xFFFF : bytes.byte() % 8;
        } else if (kind % 32 < 4) {
            x = 200 + bytes.byte() % 6 * 350, y += 45;
            if (!letters.empty())
                letters.back().ends |= LETTER_END_LINE | LETTER_END_WORD;
        } else if (kind % 32 < 9) {
            x += kind % 32 * 30;
            if (!letters.empty())
                letters.back().ends |= LETTER_END_WORD;
        }
        // Positions wrap at 65536 here while x and y run on: after a jump to 65535 the next letter
        // stands at 21.
        letter.left = uint16_t(x), letter.top = uint16_t(y);
        letter.width = kind & 64 ? uint16_t(bytes.byte() * 3) : 20;
        letter.height = kind & 128 ? uint16_t(bytes.byte() * 3) : 30;
        const uint16_t codes[] = {0x2041, 0x2061, 0x2031, 0x2032, 0x202E, 0x2024, 0x202D, CHR_REJECTED};
        letter.code = codes[bytes.byte() % 8];
        letter.size = kind & 32 ? uint8_t(bytes.byte()) : 10;
        letter.zone = uint16_t(zone);
        letters.push_back(letter);
        // The step ignores the width: usual letters, 20 wide, stand 2 apart, wider ones overlap
        // the next.
        x += 22;
    }
    // Inserted only now, because a later letter may still set the end marks of the one before it.
    for (size_t i = 0; i < letters.size(); ++i)
        image.InsertLetter(int32_t(i), &letters[i]);
}

// Cells lie inside their zone.
void check_tables(const CImage &image)
{
    for (int i = 0; i < image.ZoneCount(); ++i) {
        const CZone &zone = image.Zone(i);
        const int width = zone.rect.right - zone.rect.left, height = zone.rect.bottom - zone.rect.top;
        // In an empty or reversed zone no cell could pass the test below.
        if (!zone.Table() || width <= 0 || height <= 0)
            continue;
        for (const CELL_INFO &cell : zone.Table()->Cells())
            if (cell.rect.left < 0 || cell.rect.top < 0 || cell.rect.right > width || cell.rect.bottom > height)
                std::abort();
    }
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    ImgSetDespeckle(0); // would take most of the time
    Bytes bytes(data, size);
    const int order = bytes.byte(), resolution = bytes.byte();
    CImage image;
    // Three in four resolutions are 300, the others 1 to 253 (a byte of 8 gives 9), never 0.
    image.Create({2480, 3508}, {resolution % 4 ? 300 : 1 + resolution, resolution % 4 ? 300 : 1 + resolution}, 1);
    const HIMG handle = image.Handle();
    add_zones(bytes, image);
    std::vector<tagZOVLINE> horizontal = read_lines(bytes, false), vertical = read_lines(bytes, true);
    add_letters(bytes, image);
    // TableParse gets the addresses of these pointers and counts, so later steps work with
    // whatever it leaves in them.
    tagZOVLINE *across = horizontal.data(), *down = vertical.data();
    int32_t acrossCount = int32_t(horizontal.size()), downCount = int32_t(vertical.size());
    // Two bits of the order choose each step, lowest first, and a service may come repeatedly or
    // not at all: 0xE4 runs cases 0, 1, 2, 3.
    for (int step = 0; step < 4; ++step)
        switch (order >> 2 * step & 3) {
        case 0: FindNonGriddedTables(handle, 0, across, acrossCount, down, downCount); break;
        case 1: TableParse(handle, &across, &acrossCount, &down, &downCount); break;
        case 2: SortLettersByCells(handle, nullptr); break;
        case 3: ConsolidatePage(handle, order & 1 ? 0x10000 : 0x40000); break;
        }
    check_tables(image);
    DecompRendRayZones(handle);
    return 0;
}
