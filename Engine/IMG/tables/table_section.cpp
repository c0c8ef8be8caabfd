// The section of a zone file that holds the tables.
//
// Little-endian words: version, number of tables; for each table the place of its zone among the zones written and the
// number of cells; for each cell its edges relative to the zone in 1/1200 inch, flags, border widths, and from version
// 3 on border styles. Version 1 has no number of tables: they run to the end of the file.

#include <algorithm>
#include <memory>
#include <vector>

#include "Ground/guard.h"
#include "IMG/answers.h"
#include "IMG/cells.h"
#include "qvkit/kernels.h"
#include "zovfile.h"

namespace {

constexpr uint32_t UNITS_PER_INCH = 1200;

class SectionWriter {
public:
    void word(uint32_t value) { put(value, 2); }
    void length(int32_t pixels, int32_t resolution)
    {
        put(uint32_t(uint64_t(uint32_t(pixels)) * UNITS_PER_INCH / uint32_t(resolution)), 4);
    }
    void cell(const CELL_INFO &cell, SIZE resolution)
    {
        length(cell.rect.left, resolution.cx);
        length(cell.rect.top, resolution.cy);
        length(cell.rect.right, resolution.cx);
        length(cell.rect.bottom, resolution.cy);
        word(cell.flags & CELL_SELECTED);
        for (int32_t side = SIDE_LEFT; side <= SIDE_BOTTOM; side++)
            put(get_border(cell, side).width, 1);
        word(0);
        for (int32_t side = SIDE_LEFT; side <= SIDE_BOTTOM; side++)
            put(get_border(cell, side).style, 1);
    }

    ZOVERR write(uint32_t file) const
    {
        uint32_t done = 0;
        const ZOVERR code = ZovWrite(file, bytes_.data(), uint32_t(bytes_.size()), &done);
        return code || done == bytes_.size() ? code : ZOVERR(ZOV_FILE_WRITE);
    }

private:
    void put(uint32_t value, int bytes)
    {
        for (; bytes > 0; bytes--, value >>= 8)
            bytes_.push_back(uint8_t(value));
    }

    std::vector<uint8_t> bytes_;
};

// Reads the parts of the section; a failure is thrown as its status.
class SectionReader {
public:
    explicit SectionReader(uint32_t file) : file_(file) {}

    // False at the end of the file.
    bool next_word(uint32_t &value)
    {
        uint8_t bytes[2] = {};
        const bool complete = read(bytes, 2) == 2;
        value = bytes[0] | bytes[1] << 8;
        return complete;
    }
    uint32_t word()
    {
        uint32_t value;
        if (!next_word(value))
            throw ZOV_FILE_READ;
        return value;
    }
    CELL_INFO cell(SIZE resolution, bool withStyles)
    {
        uint8_t bytes[28] = {};
        const uint32_t size = withStyles ? 28 : 24;
        if (read(bytes, size) != size)
            throw ZOV_FILE_READ;
        CELL_INFO cell{};
        cell.rect = {pixels(bytes, resolution.cx), pixels(bytes + 4, resolution.cy), pixels(bytes + 8, resolution.cx),
                     pixels(bytes + 12, resolution.cy)};
        for (int32_t side = SIDE_LEFT; side <= SIDE_BOTTOM; side++)
            set_border(cell, side, {std::min<uint8_t>(bytes[17 + side], 128), bytes[23 + side]});
        cell.reference = -1;
        return cell;
    }

private:
    uint32_t read(uint8_t *bytes, uint32_t count)
    {
        uint32_t done = 0;
        check_code(ZovRead(file_, bytes, count, &done));
        return done;
    }
    static int32_t pixels(const uint8_t *bytes, int32_t resolution)
    {
        const uint64_t units = bytes[0] | bytes[1] << 8 | bytes[2] << 16 | uint32_t{bytes[3]} << 24;
        return int32_t(std::min<uint64_t>(units * uint32_t(resolution) / UNITS_PER_INCH, INT32_MAX));
    }

    uint32_t file_;
};

} // namespace

ZOVERR CImage::SaveTableInfo(uint32_t file, int32_t select, uint32_t userdata) const
{
    return flat([&]() -> ZOVERR {
        const auto selected = [&](const CZone &zone) { return !select || zone.userdata == userdata; };
        SectionWriter section;
        section.word(3);
        section.word(uint32_t(std::count_if(zones_.begin(), zones_.end(),
                                            [&](const CZone &zone) { return selected(zone) && zone.Table(); })));
        uint32_t place = 0;
        for (const CZone &zone : zones_) {
            if (!selected(zone))
                continue;
            if (const CTable *table = zone.Table()) {
                section.word(place);
                section.word(uint32_t(table->Cells().size()));
                for (const CELL_INFO &cell : table->Cells())
                    section.cell(cell, Resolution());
            }
            place++;
        }
        return RetImgErrorCode(section.write(file));
    });
}

// A cell may come from anywhere: what reaches over its zone is cut off, and what is empty then is left out.
ZOVERR CImage::LoadTableInfo(uint32_t file, int32_t first)
{
    return flat([&]() -> ZOVERR {
        for (int32_t i = std::max(first, 0); i < ZoneCount(); i++)
            zones_[i].SetTable(nullptr);
        SectionReader section(file);
        uint32_t version, place;
        if (!section.next_word(version))
            return ZOV_OK;
        if (version < 1 || version > 3)
            return RetImgErrorCode(ZOV_PARAMETER);
        for (uint32_t left = version == 1 ? UINT32_MAX : section.word(); left > 0; left--) {
            if (version == 1 && !section.next_word(place))
                return ZOV_OK;
            if (version > 1)
                place = section.word();
            const int64_t target = int64_t{first} + place;
            if (target < 0 || target >= ZoneCount())
                return RetImgErrorCode(ZOV_PARAMETER);
            CZone &zone = zones_[size_t(target)];
            const RECT all{0, 0, zone.rect.right - zone.rect.left, zone.rect.bottom - zone.rect.top};
            std::vector<CELL_INFO> cells;
            for (uint32_t count = section.word(); count > 0; count--) {
                CELL_INFO cell = section.cell(Resolution(), version == 3);
                if (RIntersectRect(&cell.rect, &cell.rect, &all))
                    cells.push_back(cell);
            }
            auto table = std::make_unique<CTable>(SIZE{all.right, all.bottom}, Resolution(), std::move(cells));
            table->Sort();
            zone.SetTable(std::move(table));
        }
        return ZOV_OK;
    });
}
