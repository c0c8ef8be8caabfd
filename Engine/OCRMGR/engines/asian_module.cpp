// Starting that engine, handing it the host's settings, and giving it a document to write to.
//
// The document takes a page at a time: the engine gets a copy of what is there, adds to it, and the copy takes the old
// one's place when the page is done.
#include "OCRMGR/engines/asian_module.h"

#include <array>

#include "Ground/guard.h"
#include "Ground/replace_file.h"
#include "Ground/stop_point.h"
#include "OCRMGR/engines/engines.h"
#include "OCRMGR/reading/page_job.h"
#include "OCRMGR/settings/engine_settings.h"

namespace {

// Files in memory are opened for writing too: to be read only, a name like "*4096" is an address. This fails only when
// there is none.
ZOVERR open_existing(const std::string &name, uint32_t &file)
{
    if (name[0] == '*') {
        ZovOpen(name.c_str(), ZOV_READ_WRITE, &file);
        return ZOV_OK;
    }
    int32_t missing = 0; // in: whether it exists
    ZovAccess(name.c_str(), &missing);
    return missing ? ZOV_OK : ZovOpen(name.c_str(), ZOV_READ, &file);
}

// Copies nothing when there is no such file yet.
ZOVERR copy_file(const std::string &name, uint32_t to)
{
    uint32_t from = 0;
    if (ZOVERR code = open_existing(name, from); code != ZOV_OK || !from)
        return code;
    std::array<char, 65536> buffer;
    ZOVERR code = ZOV_OK;
    for (uint32_t done = 1, written = 0; code == ZOV_OK && done > 0;) {
        code = ZovRead(from, buffer.data(), uint32_t(buffer.size()), &done);
        if (code == ZOV_OK && done > 0)
            code = ZovWrite(to, buffer.data(), done, &written);
    }
    ZovClose(from);
    return code;
}

} // namespace

OAsian::OAsian() : PartnerModule({"Asian.so", MODULE_ASIAN, RM_ASN, {1, 2, 7, 8, 9}, true}) {}

// What the host has set outlives the engine.
ZOVERR OAsian::start(int32_t &) { return entries_.AsianInit(); }

void OAsian::prepare(ENGINE_PROGRESS_FN progress)
{
    const AsianSettings own = engine_settings().asian;
    ASIAN_SETTINGS settings{};
    entries_.AsianGetSettings(&settings);
    settings.language = uint16_t(own.language);
    settings.detailedXml = own.detailedXml;
    settings.fullCharacterSet = own.fullCharacterSet;
    settings.format = own.format;
    settings.verticalPunctuation = own.verticalPunctuation;
    entries_.AsianSetSettings(&settings);
    entries_.AsianSetCallBack(progress);
}

ZOVERR OAsian::Recognize(HIMG handle, STATISTIC *statistics, ENGINE_LETTER_FN)
{
    if (!loaded_)
        return last_error();
    const CImage *image = CImage::CheckHandle(handle);
    if (!image)
        return ZOV_IMG_HANDLE;
    if (image->ZoneCount() == 0)
        return ZOV_OCR_NO_ZONES;
    const PageJob *page = page_in_work();
    const std::string document = page ? page->document : std::string();
    const auto read = [&](const char *name) {
        begin_pass(FM_ASIAN);
        prepare(callback_context());
        return entries_.AsianRec(handle, statistics, callback_context(), 0, 0, uint8_t(engine_settings().asian.flag),
                                 name);
    };
    return guarded([&] {
        if (document.empty())
            return read("");
        FileReplacement file(document);
        if (ZOVERR code = file.open())
            return code;
        if (file.work_name() != document) // else a device or a host's stream, which only takes
            if (ZOVERR code = copy_file(document, file.handle()))
                return code;
        const ZOVERR code = read(file.work_name().c_str());
        if (code == ZOV_OK && stop_requested()) // nobody waits for it any more
            return ZOV_STOPPED;
        if (code != ZOV_OK && code != ZOV_OCR_NO_TEXT)
            return code;
        const ZOVERR written = file.commit();
        return written != ZOV_OK ? written : code;
    });
}

ZOVERR OAsian::LocateZones(HIMG image, const RECT *area)
{
    if (!loaded_)
        return ZOV_MODULE_NOT_FOUND;
    prepare(ZoneProgress);
    return guarded([&] { return entries_.AsianDecomp(image, area); });
}

ZOVERR OAsian::DetectSkew(HIMG image, int32_t *slope, int32_t *rotation)
{
    if (!loaded_)
        return ZOV_NOT_LOADED;
    prepare(nullptr);
    return guarded([&] { return entries_.AsianImgAnalyse(image, slope, rotation); });
}

ZOVERR OcrAsianDetectSkewAndOrientation(HIMG image, int32_t *slope, int32_t *rotation)
{
    return asian_module().DetectSkew(image, slope, rotation);
}
