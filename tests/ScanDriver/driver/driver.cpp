#include <algorithm>
#include <cstring>
#include <filesystem>

#include "script.h"

#define DRIVER extern "C" __attribute__((visibility("default")))

namespace {

const VSCSTATUS GOOD{VSC_OK, 0};

std::string fileName;

uint32_t code_for(const std::map<uint32_t, uint32_t> &codes, uint32_t id)
{
    const auto found = codes.find(id);
    return found == codes.end() ? uint32_t(VSC_OK) : found->second;
}

uint32_t deliver(ScanImageDescriptor *image, VSC_LINE_CALLBACK callback)
{
    *image = script.image;
    image->bufferSize = image->bytesPerLine * 6;
    uint32_t answer = callback(image, UINT32_MAX, 0, 0);
    if (answer == VSC_OK)
        answer = callback(image, image->lines, 0, 0);
    const uint32_t rowsPerLine = image->pixelType & VSC_COLOR_ROWS ? 3 : 1;
    const uint32_t lines = image->lines * (image->pixelType & VSC_COLOR_PLANES ? 3 : 1);
    for (uint32_t done = 0; answer == VSC_OK && done < lines;) {
        const uint32_t count = std::min(2u, lines - done), bytes = image->bytesPerLine * rowsPerLine;
        if (!(image->transfer & 0x4000))
            std::memcpy(image->buffer, script.lines.data() + size_t(done) * bytes, size_t(count) * bytes);
        done += count;
        answer = callback(image, image->lines, done, count);
    }
    return answer == VSC_OK ? callback(image, image->lines, image->lines, 0) : answer;
}

} // namespace

DRIVER VSCSTATUS VscInit(uint32_t, const char *file, const char *, const char *language, uint32_t, uint32_t, uint32_t,
                         uint32_t)
{
    script.settingsFile = file;
    script.language = language ? language : "";
    return GOOD;
}
DRIVER VSCSTATUS VscLoadScannerSpecs(const char *, int32_t, int32_t *scanner, VSCSTATUS *status)
{
    *scanner = 5;
    return *status = GOOD;
}
DRIVER int32_t VscCreateScanSpec(int32_t, VSCSTATUS *status)
{
    *status = {script.specCode, 0};
    return 7;
}
DRIVER void VscSetScanParam(int32_t, uint32_t id, uint16_t value, VSCSTATUS *status)
{
    *status = {code_for(script.refused, id), 0};
    if (status->r == VSC_OK)
        script.parameters[id] = value;
}
DRIVER uint32_t VscGetScanParam(int32_t, uint32_t id, VSCSTATUS *status)
{
    *status = {code_for(script.unread, id), 0};
    return id == VSC_FEEDER ? uint32_t(script.scanned < script.sheets) : script.parameters[id];
}
DRIVER void VscSetScanParamString(int32_t, uint32_t, const char *text, VSCSTATUS *status)
{
    fileName = text;
    *status = GOOD;
}
DRIVER void VscGetScanParamString(int32_t, uint32_t, char *buffer, uint32_t, VSCSTATUS *status)
{
    std::strcpy(buffer, script.file.c_str());
    *status = GOOD;
}
DRIVER void VscGetStatusText(int32_t, uint32_t r, uint32_t, char *buffer, uint32_t size, VSCSTATUS *status)
{
    buffer[script.texts[r].copy(buffer, size - 1)] = '\0';
    *status = GOOD;
}
DRIVER void VscGetScannerInfoString(int32_t, uint32_t, uint32_t, char *buffer, uint16_t, VSCSTATUS *status)
{
    std::strcpy(buffer, "Scripted");
    *status = GOOD;
}
DRIVER uint32_t VscGetScannerInfo(int32_t, uint32_t, uint32_t id, VSCSTATUS *status)
{
    *status = GOOD;
    return script.infos[id];
}
DRIVER uint32_t VscGetScanCapability(int32_t, uint32_t id, VSCSTATUS *status)
{
    *status = GOOD;
    return script.capabilities[id];
}
DRIVER VSCSTATUS VscDeleteScanSpec(int32_t) { return GOOD; }
DRIVER VSCSTATUS VscDeleteScannerSpec(int32_t) { return GOOD; }
DRIVER VSCSTATUS VscQuit(void) { return GOOD; }
DRIVER VSCSTATUS VscCheckScannerInterface(int32_t, char *, uint32_t) { return GOOD; }
DRIVER VSCSTATUS VscCheckScannerReady(int32_t) { return GOOD; }
DRIVER VSCSTATUS VscReserveScanner(int32_t, uint32_t) { return GOOD; }
DRIVER VSCSTATUS VscReleaseScanner(int32_t) { return GOOD; }
DRIVER VSCSTATUS VscWriteScanParams(int32_t) { return GOOD; }
DRIVER void VscGetStandardPaperSize(VSCPP, uint32_t, uint16_t *width, uint16_t *length)
{
    *width = 9921;
    *length = 14031;
}

DRIVER VSCSTATUS VscScanImage(int32_t, uint32_t, ScanImageDescriptor *image, uint32_t, VSC_LINE_CALLBACK callback)
{
    script.pixelTypes.push_back(script.parameters[VSC_PIXELS]);
    if (++script.scanned == script.jamAt)
        return {VSC_JAM, 0};
    if (image)
        return {deliver(image, callback), 0};
    std::filesystem::copy_file(script.file, fileName, std::filesystem::copy_options::overwrite_existing);
    return GOOD;
}
