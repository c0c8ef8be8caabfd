// An engine and an image filter in one library. The engine answers each zone with a letter: A for its first zone, B for
// the next, then one that the library does not know; a zone with user data makes it throw. The filter exchanges black and
// white.
#include <algorithm>
#include <string>
#include <vector>

#include "plugin_abi.h"

#define ENTRY extern "C" __attribute__((visibility("default")))

namespace {

IMG_INFO page;
std::vector<std::vector<uint8_t>> lines;
std::vector<ZONE> zones;
size_t next;

} // namespace

ENTRY ZOVERR modRegister(uintptr_t) { return ZOV_OK; }
ENTRY ZOVERR modInit(uint32_t) { return ZOV_OK; }
ENTRY int32_t modGetVer(void) { return 12; }
ENTRY ZOVERR modQuit(void) { return ZOV_OK; }

ENTRY ZOVERR modStartWriteImg(IMG_INFO image)
{
    page = image;
    lines.clear();
    zones.clear();
    return ZOV_OK;
}

ENTRY ZOVERR modWriteImg(const uint8_t *line)
{
    lines.emplace_back(line, line + page.bytesPerLine);
    return ZOV_OK;
}

ENTRY ZOVERR modStopWriteImg(void) { return lines.size() == size_t(page.height) ? ZOV_OK : ZOV_PARAMETER; }

ENTRY ZOVERR modAddZone(ZONE zone, uint32_t number)
{
    if (zone.userdata)
        throw std::string("a zone that this engine cannot stand at all");
    zones.resize(number + 1, zone);
    return ZOV_OK;
}

ENTRY ZOVERR modProcess(uint32_t *counts, ENGINE_LETTER_FN deliver, ENGINE_PROGRESS_FN progress)
{
    PROGRESSMONITOR report{};
    if (ZOVERR code = progress(&report))
        return code;
    for (size_t i = 0; i < zones.size(); ++i) {
        LETTER letter{};
        letter.left = uint16_t(zones[i].rect.left);
        letter.top = uint16_t(zones[i].rect.top);
        letter.width = letter.height = 10;
        letter.code = u"AB漢"[std::min<size_t>(i, 2)];
        letter.zone = uint16_t(i);
        letter.ends = LETTER_END_LINE;
        ++counts[0];
        if (ZOVERR code = deliver(&letter))
            return code;
    }
    return ZOV_OK;
}

ENTRY ZOVERR modIInit(uint32_t) { return ZOV_OK; }
ENTRY int32_t modIGetVer(void) { return 13; }
ENTRY ZOVERR modIQuit(void) { return ZOV_OK; }
ENTRY ZOVERR modIStartWriteImg(IMG_INFO image) { return modStartWriteImg(image); }
ENTRY ZOVERR modIWriteImg(const uint8_t *line) { return modWriteImg(line); }
ENTRY ZOVERR modIStopWriteImg(void) { return ZOV_OK; }

ENTRY ZOVERR modIProcessImg(ENGINE_PROGRESS_FN)
{
    for (auto &line : lines)
        for (uint8_t &byte : line)
            byte = uint8_t(~byte);
    return ZOV_OK;
}

ENTRY ZOVERR modIGetImgInfo(IMG_INFO *image)
{
    *image = page;
    if (page.height == 1)
        image->height = -1;
    return ZOV_OK;
}

ENTRY ZOVERR modIStartReadImg(uint16_t *bytesPerLine)
{
    *bytesPerLine = uint16_t(page.bytesPerLine);
    next = 0;
    return ZOV_OK;
}

ENTRY ZOVERR modIReadImg(uint8_t *line)
{
    if (next == lines.size())
        return ZOV_PARAMETER;
    std::copy(lines[next].begin(), lines[next].end(), line);
    ++next;
    return ZOV_OK;
}

ENTRY ZOVERR modIStopReadImg(void) { return ZOV_OK; }
ENTRY ZOVERR modIFreeImg(void) { return ZOV_OK; }
