// Zone files: "QZ", a zero, the length and the number of the records, the records, and the tables of the zones.
//
// Coordinates count 1200 to the inch, so that the zones fit the page scanned at another resolution. Files that
// begin with other letters are read as well; the letters tell what the records hold. A file without letters holds a
// number and short records.
#include <algorithm>
#include <string_view>
#include <vector>

#include "Ground/guard.h"
#include "Ground/replace_file.h"
#include "IMG/registry.h"
#include "OCRMGR/manager_state.h"
#include "OCRMGR/zones/filter_numbers.h"
#include "OCRMGR/zones/text_in_zones.h"
#include "OCRMGR/zones/zone_record.h"
#include "OCRMGR/zones/zones.h"
#include "imgapi.h"
#include "zovfile.h"

namespace {

constexpr uint32_t UNITS_PER_INCH = 1200;
constexpr size_t MAGIC = 3, HEADER = 4, SHORT_RECORD = 16;

// ---- saving ----

uint32_t to_units(int32_t pixels, int32_t resolution)
{
    return static_cast<uint32_t>(uint64_t(uint32_t(pixels)) * UNITS_PER_INCH / uint32_t(std::max(1, resolution)));
}

ZoneRecord saved_record(const CZone &zone, const CImage &image)
{
    CZone copy = zone;
    copy.rect = {int32_t(to_units(zone.rect.left, image.XRes())), int32_t(to_units(zone.rect.top, image.YRes())),
                 int32_t(to_units(zone.rect.right, image.XRes())), int32_t(to_units(zone.rect.bottom, image.YRes()))};
    return zone_record(copy);
}

// A file that is not there yet comes into being; one that is keeps its zones.
void touch(const char *name)
{
    uint32_t file = 0;
    if (ZovOpen(name, ZOV_WRITE_CREATE, &file) == ZOV_OK)
        ZovClose(file);
}

ZOVERR save(const CImage &image, const char *name, bool filtered, uint32_t userdata)
{
    std::vector<uint8_t> bytes;
    uint32_t count = 0;
    for (int32_t i = 0; i < image.ZoneCount(); ++i)
        if (!filtered || image.Zone(i).userdata == userdata) {
            const ZoneRecord record = saved_record(image.Zone(i), image);
            bytes.insert(bytes.end(), record.begin(), record.end());
            ++count;
        }
    if (count == 0) {
        touch(name);
        return record(ZOV_OCR_NO_ZONES);
    }
    if (count > UINT16_MAX)
        return record(ZOV_PARAMETER);
    const uint8_t header[] = {'Q', 'Z', 0, sizeof(ZoneRecord), 0, uint8_t(count), uint8_t(count >> 8)};
    bytes.insert(bytes.begin(), std::begin(header), std::end(header));

    FileReplacement file(name);
    if (file.open() != ZOV_OK)
        return ZovSetError(ZOV_FILE_OPEN, 0, name);
    uint32_t done = 0;
    if (ZovWrite(file.handle(), bytes.data(), uint32_t(bytes.size()), &done) != ZOV_OK || done != bytes.size())
        return ZovSetError(ZOV_FILE_WRITE, 0, name);
    if (ZOVERR code = image.SaveTableInfo(file.handle(), filtered, userdata))
        return code;
    return file.commit() == ZOV_OK ? record(ZOV_OK) : ZovSetError(ZOV_FILE_WRITE, 0, name);
}

// ---- loading ----

class OpenFile {
public:
    explicit OpenFile(const char *name)
    {
        if (ZovOpen(name, ZOV_READ, &handle_) != ZOV_OK)
            handle_ = 0;
    }
    ~OpenFile()
    {
        if (handle_)
            ZovClose(handle_);
    }
    OpenFile(const OpenFile &) = delete;
    OpenFile &operator=(const OpenFile &) = delete;

    uint32_t handle() const { return handle_; }

    // The next bytes; fewer at the end of the file.
    std::vector<uint8_t> read(size_t count) const
    {
        uint32_t size = 0, position = 0, done = 0;
        if (ZovGetFileSize(handle_, &size) != ZOV_OK || ZovTell(handle_, &position) != ZOV_OK)
            return {};
        std::vector<uint8_t> bytes(std::min<size_t>(count, size - std::min(size, position)));
        if (!bytes.empty() && ZovRead(handle_, bytes.data(), uint32_t(bytes.size()), &done) != ZOV_OK)
            done = 0;
        bytes.resize(done);
        return bytes;
    }

private:
    uint32_t handle_ = 0;
};

// Where the numbers of a file are measured in.
struct Scale {
    int32_t x, y;
    uint32_t units;

    int32_t along(uint32_t value, int32_t resolution) const
    {
        return int32_t(std::min<uint64_t>(uint64_t{value} * uint32_t(resolution) / units, INT32_MAX));
    }
    RECT rect(uint32_t left, uint32_t top, uint32_t right, uint32_t bottom) const
    {
        return {along(left, x), along(top, y), along(right, x), along(bottom, y)};
    }
    RECT rect(const RecordFields &record, size_t at) const
    {
        return rect(record.word(at), record.word(at + 4), record.word(at + 8), record.word(at + 12));
    }
};

constexpr Scale PIXELS{1, 1, 1};

struct Layout {
    std::string_view letters;
    size_t least; // bytes of a record
    // Gives the zone of a record; `last` is the one before.
    tagZONE (*zone)(const RecordFields &record, const Scale &scale, const tagZONE &last);
    bool appends, tables;
};

tagZONE full_zone(const RecordFields &record, const Scale &scale, const tagZONE &)
{
    tagZONE zone = zone_of_record(record);
    zone.rect = scale.rect(record, 4);
    return zone;
}

tagZONE text_zone(const RecordFields &record, const Scale &scale, const tagZONE &)
{
    tagZONE zone{};
    zone.rect = scale.rect(record, 0);
    zone.seq = int32_t(record.word(16));
    zone.fm = int32_t(record.word(20));
    zone.filter = int32_t(record.word(24));
    zone.type = char(record.byte(28));
    zone.reserved = char(record.byte(29));
    return zone;
}

// One number for the kind of print and its engine; an unknown one repeats the last.
tagZONE kind_zone(const RecordFields &record, const Scale &scale, const tagZONE &last)
{
    constexpr struct {
        int32_t fm, rm;
    } KINDS[] = {{FM_DEFAULT, 0},  {FM_OMNIFONT, 0}, {FM_DOT9, 0},    {FM_BARCODE, 0}, {FM_OMR, 0},
                 {FM_ICR, RM_HNR}, {FM_ICR, RM_RER}, {FM_BRAILLE, 0}, {FM_DOT24, 0},   {FM_NONE, 0}};
    tagZONE zone{};
    zone.rect = scale.rect(record, 0);
    const uint32_t kind = record.word(20);
    zone.fm = kind < std::size(KINDS) ? KINDS[kind].fm : last.fm;
    zone.rm = kind < std::size(KINDS) ? KINDS[kind].rm : last.rm;
    zone.filter = int32_t(record.word(24));
    zone.type = ZONE_TEXT;
    return zone;
}

tagZONE short_zone(const RecordFields &record, const Scale &scale, const tagZONE &)
{
    tagZONE zone{};
    zone.rect = scale.rect(record.half(0), record.half(2), record.half(4), record.half(6));
    zone.seq = int16_t(record.half(8));
    zone.fm = int16_t(record.half(10));
    zone.filter = filter_of_number(int16_t(record.half(12)));
    zone.type = char(record.byte(14));
    zone.reserved = char(record.byte(15));
    return zone;
}

constexpr Layout LAYOUTS[] = {{"QZ", 67, full_zone, true, true},  {"PZ", 67, full_zone, true, true},
                              {"WZ", 67, full_zone, true, true},  {"RT", 30, text_zone, false, false},
                              {"RC", 28, kind_zone, false, true}, {"RZ", SHORT_RECORD, short_zone, true, false}};

ZOVERR add_zones(CImage &image, const std::vector<tagZONE> &zones, int32_t at)
{
    for (const tagZONE &zone : zones)
        if (!image.InsertZone(at++, &zone))
            return ZOV_NO_MEMORY;
    return ZOV_OK;
}

void clear_zones(CImage &image, bool append)
{
    if (!append && image.ZoneCount() > 0)
        image.FreeZoneBuffer();
}

// Sheets of one form come from a scanner in slightly different sizes: a zone at the edge stays there.
void end_at_edge(RECT &rect, const CImage &image)
{
    constexpr int SHARE = 4; // of an inch
    if (rect.left < image.Width() && rect.right - image.Width() <= image.XRes() / SHARE)
        rect.right = std::min(rect.right, image.Width());
    if (rect.top < image.Height() && rect.bottom - image.Height() <= image.YRes() / SHARE)
        rect.bottom = std::min(rect.bottom, image.Height());
}

// Tables name their zones by number: the zones that do not lie on the page go when the tables are read.
ZOVERR load_tables(CImage &image, const OpenFile &file, int32_t first)
{
    ZOVERR code = image.LoadTableInfo(file.handle(), first);
    for (int32_t i = image.ZoneCount(); i-- > 0;)
        if (!lies_on(image.Zone(i).rect, image))
            ZoneDelete(image.Handle(), i);
    return code;
}

ZOVERR load_records(CImage &image, const OpenFile &file, Layout layout, bool append)
{
    const std::vector<uint8_t> header = file.read(HEADER);
    const RecordFields sizes(header);
    const size_t size = sizes.half(0), count = sizes.half(2);
    Scale scale{image.XRes(), image.YRes(), UNITS_PER_INCH};
    append &= layout.appends;
    if (layout.zone == short_zone)
        scale = PIXELS;
    else if (size == SHORT_RECORD)
        layout = {layout.letters, SHORT_RECORD, short_zone, layout.appends, false};
    const std::vector<uint8_t> records = file.read(size * count);
    clear_zones(image, append);
    if (header.size() < HEADER || size < layout.least || records.size() < size * count)
        return ZOV_FILE_READ;

    std::vector<tagZONE> zones;
    tagZONE zone{};
    for (size_t i = 0; i < count; ++i) {
        zone = layout.zone(RecordFields({records.data() + i * size, size}), scale, zone);
        end_at_edge(zone.rect, image);
        const bool good = lies_on(zone.rect, image);
        if (!good && !layout.tables)
            continue;
        if (!good) // holds its place until the tables are read
            zone.rect = {image.Width(), image.Height(), image.Width() + 1, image.Height() + 1};
        zones.push_back(zone);
    }
    const int32_t first = layout.tables ? image.ZoneCount() : 0;
    ZOVERR code = add_zones(image, zones, first);
    return code == ZOV_OK && layout.tables ? load_tables(image, file, first) : code;
}

// A number, then records of a rectangle and a kind.
ZOVERR load_bare_records(CImage &image, const OpenFile &file, bool append)
{
    constexpr size_t RECORD = 24;
    constexpr char TYPES[] = {'O', 'E', ZONE_TABLE, ZONE_LARGE_PICTURE};
    ZovSeek(file.handle(), 0, ZOV_FROM_START);
    const std::vector<uint8_t> header = file.read(4);
    const size_t count = RecordFields(header).word(0);
    const std::vector<uint8_t> records = file.read(count * RECORD);
    if (header.size() < 4 || records.size() < count * RECORD)
        return ZOV_FILE_READ;
    clear_zones(image, append);
    for (size_t i = 0; i < count; ++i) {
        const RecordFields record({records.data() + i * RECORD, RECORD});
        CZone zone;
        zone.rect = PIXELS.rect(record, 0);
        if (!lies_on(zone.rect, image))
            continue;
        zone.userdata = record.word(16);
        const uint16_t kind = record.half(16);
        zone.type = kind < std::size(TYPES) ? TYPES[kind] : '1';
        if (ZOVERR code = ZoneInsert(image.Handle(), &zone, image.ZoneCount()))
            return code;
    }
    return ZOV_OK;
}

ZOVERR load(CImage &image, const char *name, bool append)
{
    const OpenFile file(name);
    if (!file.handle())
        return ZovSetError(ZOV_FILE_OPEN, 0, name);
    const std::vector<uint8_t> magic = file.read(MAGIC);
    if (magic.size() < MAGIC)
        return ZovSetError(ZOV_FILE_READ, 0, name);
    const std::string_view letters(reinterpret_cast<const char *>(magic.data()), 2);
    const Layout *layout = std::find_if(std::begin(LAYOUTS), std::end(LAYOUTS),
                                        [&](const Layout &known) { return known.letters == letters && !magic[2]; });
    const ZOVERR code = OcrEditZones(image, [&] {
        return layout == std::end(LAYOUTS) ? load_bare_records(image, file, append)
                                           : load_records(image, file, *layout, append);
    });
    manager().zoneOrigin = ORIGIN_EDITED;
    return ZovSetError(code, 0, code == ZOV_FILE_READ ? name : "");
}

ZOVERR with_image_and_name(HIMG handle, PageUse use, const char *name, auto &&work)
{
    const ImageTurn turn(handle, use);
    CImage *image = turn.image();
    if (!image)
        return record(turn.refusal(ZOV_IMG_NONE));
    if (!name)
        return ZovSetError(ZOV_PARAMETER, 0, "FileName");
    return guarded([&] { return work(*image); });
}

} // namespace

ZOVERR ZoneSaveZonesI(HIMG handle, const char *name, int32_t filtered, uint32_t userdata)
{
    return with_image_and_name(handle, PageUse::READS, name, [&](const CImage &image) {
        return image.ZoneCount() ? save(image, name, filtered, userdata) : record(ZOV_OCR_NO_ZONES);
    });
}

ZOVERR ZoneSaveZones(HIMG image, const char *name) { return ZoneSaveZonesI(image, name, 0, 0); }

ZOVERR ZoneSaveZonesFilter(HIMG image, const char *name, uint32_t userdata)
{
    return ZoneSaveZonesI(image, name, 1, userdata);
}

ZOVERR ZoneLoadZonesI(HIMG handle, const char *name, int32_t append)
{
    return with_image_and_name(handle, PageUse::CHANGES, name,
                               [&](CImage &image) { return load(image, name, append); });
}

ZOVERR ZoneLoadZones(HIMG image, const char *name) { return ZoneLoadZonesI(image, name, 0); }
ZOVERR ZoneLoadAppendZones(HIMG image, const char *name) { return ZoneLoadZonesI(image, name, 1); }
