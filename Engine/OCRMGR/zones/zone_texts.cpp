// Zones from text files, in pixels. Two forms: "[Zones" with a line for each zone,
//
//   name=left,top,right,bottom,filling method,filter,type
//
// and "[Main]" with a section Zone0, Zone1, ... for each: Rect=left,top,right,bottom, Properties=filling method,
// filter,type, and for a table Row0, Row1, ...=bottom edge of the row, right edges of its cells.
#include <algorithm>
#include <cstdlib>
#include <string>
#include <vector>

#include "Base/ini_file.h"
#include "Ground/guard.h"
#include "Ground/whole_file.h"
#include "IMG/registry.h"
#include "OCRMGR/manager_state.h"
#include "OCRMGR/zones/filter_numbers.h"
#include "OCRMGR/zones/zones.h"
#include "Platform/ascii.h"
#include "zonetable.h"

namespace {

// Without blanks around it, and without one pair of quotation marks.
std::string bare(const std::string &text)
{
    constexpr const char *BLANKS = " \t\r";
    const size_t first = text.find_first_not_of(BLANKS), last = text.find_last_not_of(BLANKS);
    if (first == text.npos)
        return {};
    std::string rest = text.substr(first, last - first + 1);
    if (rest.size() >= 2 && rest.front() == '"' && rest.back() == '"')
        rest = rest.substr(1, rest.size() - 2);
    return rest;
}

std::vector<std::string> lines_of(const std::string &text)
{
    std::vector<std::string> lines;
    for (size_t start = 0; start < text.size();) {
        const size_t end = std::min(text.find('\n', start), text.size());
        lines.push_back(bare(text.substr(start, end - start)));
        start = end + 1;
    }
    return lines;
}

// Numbers with one character between them.
std::vector<int32_t> numbers(const std::string &text)
{
    std::vector<int32_t> values;
    for (const char *at = text.c_str(); *at;) {
        char *end = nullptr;
        values.push_back(static_cast<int32_t>(std::clamp<long long>(std::strtoll(at, &end, 10), INT32_MIN, INT32_MAX)));
        if (end == at)
            values.pop_back();
        at = *end ? end + 1 : end;
    }
    return values;
}

tagZONE zone_of(const std::vector<int32_t> &rect, const std::vector<int32_t> &properties)
{
    tagZONE zone{};
    zone.rect = {rect[0], rect[1], rect[2], rect[3]};
    zone.type = ZONE_TEXT;
    if (properties.size() >= 3) {
        zone.fm = properties[0];
        zone.filter = properties[1];
        zone.type = static_cast<char>(properties[2]);
    }
    return zone;
}

// ---- one line for a zone ----

ZOVERR load_lines(CImage &image, const std::vector<std::string> &lines)
{
    constexpr size_t VALUES = 7;
    if (image.ZoneCount() > 0)
        image.FreeZoneBuffer();
    for (size_t i = 1; i < lines.size(); ++i) {
        const size_t equals = lines[i].find('=');
        if (equals == std::string::npos)
            break;
        const std::vector<int32_t> values = numbers(lines[i].substr(equals + 1));
        if (values.size() < VALUES)
            break;
        CZone zone(zone_of(values, {values.begin() + 4, values.end()}));
        zone.filter = filter_of_number(zone.filter);
        if (lies_on(zone.rect, image))
            if (ZOVERR code = ZoneInsert(image.Handle(), &zone, image.ZoneCount()))
                return code;
    }
    return ZOV_OK;
}

// ---- one section for a zone ----

void add_rows(CImage &image, int32_t index, const IniFile &file, const std::string &section)
{
    const RECT zone = image.Zone(index).rect;
    int32_t top = zone.top;
    for (int row = 0;; ++row) {
        const std::vector<int32_t> edges = numbers(file.value(section, "Row" + std::to_string(row)).value_or(""));
        if (edges.empty())
            return;
        int32_t left = zone.left;
        for (size_t i = 1; i < edges.size() && edges[i] >= 1; ++i) {
            CELL_INFO cell{};
            cell.rect = {left, top, edges[i], edges[0]};
            cell.reference = -1;
            if (TableInsertCell(image.Handle(), index, &cell) != ZOV_OK)
                break;
            left = edges[i];
        }
        top = edges[0];
    }
}

// The zones that the page has stay, behind the new ones.
ZOVERR load_sections(CImage &image, const IniFile &file)
{
    for (int32_t index = 0;; ++index) {
        const std::string section = "Zone" + std::to_string(index);
        const auto edges = file.value(section, "Rect");
        if (!edges)
            return ZOV_OK;
        const std::vector<int32_t> rect = numbers(*edges);
        const std::vector<int32_t> properties = numbers(file.value(section, "Properties").value_or(""));
        if (rect.size() < 4)
            return ZOV_FILE_READ;
        tagZONE zone = zone_of(rect, properties);
        zone.seq = index;
        if (!lies_on(zone.rect, image))
            return ZOV_OCR_ZONE_INSERT;
        if (!image.InsertZone(index, &zone))
            return ZOV_NO_MEMORY;
        if (zone.type == ZONE_TABLE)
            add_rows(image, index, file, section);
        if (properties.empty())
            return ZOV_OK;
    }
}

} // namespace

ZOVERR ZoneLoadZones2(HIMG handle, const char *name)
{
    const ImageTurn turn(handle, PageUse::CHANGES);
    CImage *image = turn.image();
    if (!image)
        return record(turn.refusal(ZOV_IMG_NONE));
    if (!name)
        return ZovSetError(ZOV_PARAMETER, 0, "FileName");
    return guarded([&] {
        std::string text;
        if (read_whole_file(name, text) != ZOV_OK)
            return ZovSetError(ZOV_FILE_OPEN, 0, name);
        const std::string start = text.substr(0, 6);
        const bool sections = ascii::same(start, "[Main]");
        if (!sections && !ascii::same(start, "[Zones"))
            return ZovSetError(ZOV_FILE_READ, 0, name);
        const ZOVERR code = sections ? load_sections(*image, IniFile(text)) : load_lines(*image, lines_of(text));
        manager().zoneOrigin = ORIGIN_EDITED;
        return record(code);
    });
}
