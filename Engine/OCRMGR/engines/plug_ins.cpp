// Plug-ins: found, listed, and loaded for one call.
//
// A plug-in may throw: that ends while its library is still there, and costs its own zones only.
#include "OCRMGR/engines/plug_ins.h"

#include <algorithm>
#include <atomic>
#include <string>

#include "Base/registry.h"
#include "Ground/entry_table.h"
#include "Ground/guard.h"
#include "OCRMGR/manager_state.h"
#include "imgapi.h"
#include "plugin_abi.h"

namespace {

constexpr size_t MOST_PLUG_INS = 16; // of a kind
constexpr int32_t FIRST_ID = 1000;

ENTRY_TABLE(OcrPlugInEntries, OCR_PLUGIN_ENTRIES);
ENTRY_TABLE(ImgPlugInEntries, IMG_PLUGIN_ENTRIES);

struct PlugIn {
    uint32_t id;
    int32_t version;
    std::string file, name;
};

struct Kind {
    const char *key; // in the registry
    const char *init, *quit, *getVersion;
    std::vector<PlugIn> plugIns = {};
    std::atomic<size_t> walked{0}; // by the host

    const PlugIn *find(uint32_t id) const
    {
        const auto found = std::find_if(plugIns.begin(), plugIns.end(), [&](const PlugIn &p) { return p.id == id; });
        return found == plugIns.end() ? nullptr : &*found;
    }
};

Kind &engines()
{
    static Kind &kind = *new Kind{"Software\\Hollbeck\\Stellan\\12\\REMPlugIns", "modInit", "modQuit", "modGetVer"};
    return kind;
}

Kind &filters()
{
    static Kind &kind = *new Kind{"Software\\Hollbeck\\Stellan\\12\\PEMPlugIns", "modIInit", "modIQuit", "modIGetVer"};
    return kind;
}

class Library {
public:
    explicit Library(const std::string &file) : code(ZovLoadModule(file.c_str(), &handle)) {}
    ~Library()
    {
        if (handle)
            ZovFreeModule(handle);
    }
    Library(const Library &) = delete;
    Library &operator=(const Library &) = delete;

    HDYNMODULE handle = nullptr;
    const ZOVERR code;
};

// ---- the list ----

// Answers 0 with the version when the plug-in starts.
ZOVERR try_out(const Kind &kind, const std::string &file, int32_t &version)
{
    Library library(file);
    if (library.code != ZOV_OK)
        return library.code;
    return guarded([&] {
        ZOVERR (*init)(uint32_t) = nullptr;
        ZOVERR (*quit)() = nullptr;
        int32_t (*getVersion)() = nullptr;
        ZOVERR code =
            bind_entries(library.handle, {{kind.init, &init}, {kind.quit, &quit}, {kind.getVersion, &getVersion}});
        if (code != ZOV_OK)
            return code;
        code = init(0);
        if (code == ZOV_OK)
            version = getVersion();
        quit();
        return code;
    });
}

// Beside the library, or by its full path: a path that depends on the host's folder could lead anywhere.
bool is_safe_name(const std::string &file)
{
    return !file.empty() && (file.front() == '/' || file.find('/') == std::string::npos);
}

void scan(Kind &kind)
{
    kind.plugIns.clear();
    kind.walked = 0;
    for (const std::string &subkey : registry::subkeys(registry::MACHINE, kind.key)) {
        const std::string key = std::string(kind.key) + "\\" + subkey;
        const auto file = registry::text(registry::MACHINE, key, "ProcessInterface");
        const auto id = registry::number(registry::MACHINE, key, "ID");
        int32_t version = 0;
        if (kind.plugIns.size() == MOST_PLUG_INS || !file || !id || !is_safe_name(*file) ||
            try_out(kind, *file, version) != ZOV_OK)
            continue;
        const auto name = registry::text(registry::MACHINE, key, "Name");
        kind.plugIns.push_back({*id, version, *file, name.value_or(subkey)});
    }
}

ZOVERR list_entry(const Kind &kind, const char **name, uint32_t *id, uint32_t *version)
{
    if (kind.walked >= kind.plugIns.size())
        return ZOV_ALREADY_OPEN;
    const PlugIn &plugIn = kind.plugIns[kind.walked];
    if (name)
        *name = plugIn.name.c_str();
    if (id)
        *id = plugIn.id;
    if (version)
        *version = static_cast<uint32_t>(plugIn.version);
    return ZOV_OK;
}

ZOVERR first_entry(Kind &kind, const char **name, uint32_t *id, uint32_t *version)
{
    kind.walked = 0;
    return list_entry(kind, name, id, version);
}

ZOVERR next_entry(Kind &kind, const char **name, uint32_t *id, uint32_t *version)
{
    if (kind.walked < kind.plugIns.size())
        ++kind.walked;
    return list_entry(kind, name, id, version);
}

// ---- a page, line by line ----

struct ImageReader {
    explicit ImageReader(HIMG image) : code(ImgStartRead(image, nullptr, IMG_ROTATE_NO, &handle, &bytesPerLine)) {}
    ~ImageReader()
    {
        if (handle)
            ImgStopRead(handle);
    }
    ImageReader(const ImageReader &) = delete;
    ImageReader &operator=(const ImageReader &) = delete;

    void *handle = nullptr;
    uint16_t bytesPerLine = 0;
    const ZOVERR code; // 211: a line is too long for plug-ins
};

// start and stop are called around the lines, however they end.
template <class Start, class Write, class Stop>
ZOVERR hand_over(HIMG image, Start &&start, Write &&write, Stop &&stop)
{
    IMG_INFO info{};
    if (ZOVERR code = ImgGetInfo(image, &info))
        return code;
    ImageReader reader(image);
    if (reader.code != ZOV_OK)
        return reader.code;
    std::vector<uint8_t> line(reader.bytesPerLine);
    info.bytesPerLine = reader.bytesPerLine;
    start(info);
    ZOVERR code = ZOV_OK;
    for (int32_t y = 0; y < info.height && code == ZOV_OK; ++y) {
        code = ImgLineRead(reader.handle, line.data());
        if (code == ZOV_OK)
            code = write(line.data());
    }
    stop();
    return code;
}

// ---- recognition ----

ZOVERR process(const OcrPlugInEntries &plugIn, uint32_t id, CImage &image, PageJob &page, STATISTIC &statistics)
{
    if (plugIn.modInit(0) != ZOV_OK)
        return ZOV_ALREADY_INIT;
    if (ZOVERR code = hand_over(image.Handle(), plugIn.modStartWriteImg, plugIn.modWriteImg, plugIn.modStopWriteImg))
        return code;
    for (int32_t i = 0; i < image.ZoneCount(); ++i)
        if (uint32_t(image.Zone(i).rm) == id) {
            plugIn.modAddZone(image.Zone(i), static_cast<uint32_t>(page.plugInZones.size()));
            page.plugInZones.push_back(static_cast<uint16_t>(i));
        }
    ENGINE_COUNTS counts{};
    const size_t before = page.letters.size();
    const uint32_t start = ZovGetTimeMSec();
    const ZOVERR code = plugIn.modProcess(counts, CollectLettersU, OcrProgress);
    statistics.recognitionTime += ZovGetTimeMSec() - start;
    statistics.letters += counts[0];
    statistics.suspects += counts[1];
    statistics.rejects += counts[2];
    // Plug-ins were never held to answer well: one that delivered letters has done its work.
    return page.letters.size() > before && !page.stopped ? ZOV_OK : code;
}

ZOVERR read_zones(const PlugIn &plugIn, CImage &image, PageJob &page, STATISTIC &statistics)
{
    Library library(plugIn.file);
    if (library.code != ZOV_OK)
        return library.code;
    OcrPlugInEntries entries;
    if (ZOVERR code = entries.bind(library.handle))
        return code;
    const ZOVERR code = guarded([&] { return process(entries, plugIn.id, image, page, statistics); });
    page.plugInZones.clear();
    return code;
}

// ---- images ----

// The plug-in's image as one of ours.
ZOVERR fetch_image(const ImgPlugInEntries &plugIn, HIMG *image)
{
    IMG_INFO info{};
    uint16_t bytesPerLine = 0;
    if (ZOVERR code = plugIn.modIGetImgInfo(&info))
        return code;
    if (info.height <= 0) // our writer would take lines without end, but nobody tells which is the last
        return ZOV_PARAMETER;
    void *writer = nullptr;
    if (ZOVERR code = ImgStartWrite(&info, &writer))
        return code;
    ZOVERR code = plugIn.modIStartReadImg(&bytesPerLine);
    // Whatever the two say of a line's length, it has room.
    const int64_t pixels = (int64_t(info.width) * info.bitsPerPixel + 31) / 32 * 4;
    std::vector<uint8_t> line(size_t(std::max({pixels, int64_t(info.bytesPerLine), int64_t(UINT16_MAX)})));
    for (int32_t y = 0; y < info.height && code == ZOV_OK; ++y) {
        code = plugIn.modIReadImg(line.data());
        if (code == ZOV_OK)
            code = ImgLineWrite(writer, line.data());
    }
    plugIn.modIStopReadImg();
    const ZOVERR stopped = ImgStopWrite(writer, image);
    return code != ZOV_OK ? code : stopped;
}

ZOVERR filter(const ImgPlugInEntries &plugIn, HIMG *image)
{
    HIMG filtered = nullptr;
    ZOVERR code = hand_over(*image, plugIn.modIStartWriteImg, plugIn.modIWriteImg, plugIn.modIStopWriteImg);
    if (code == ZOV_OK)
        code = plugIn.modIProcessImg(OcrProgress);
    if (code == ZOV_OK) {
        code = fetch_image(plugIn, &filtered);
        plugIn.modIFreeImg();
    }
    if (code == ZOV_OK)
        code = ImgFree(*image);
    if (code == ZOV_OK)
        *image = filtered;
    else if (filtered)
        ImgFree(filtered);
    return code;
}

} // namespace

void scan_plug_ins()
{
    scan(engines());
    scan(filters());
}

void forget_plug_ins()
{
    engines().plugIns.clear();
    filters().plugIns.clear();
}

bool has_plug_in_zones(const CImage &image)
{
    for (int32_t i = 0; i < image.ZoneCount(); ++i)
        if (image.Zone(i).rm >= FIRST_ID)
            return true;
    return false;
}

// Zones of a plug-in that is not registered are left alone.
ZOVERR run_plug_ins(CImage &image, PageJob &page, STATISTIC &statistics)
{
    ZOVERR first = ZOV_OK;
    for (const PlugIn &plugIn : engines().plugIns) {
        bool used = false;
        for (int32_t i = 0; i < image.ZoneCount(); ++i)
            used |= uint32_t(image.Zone(i).rm) == plugIn.id;
        if (!used)
            continue;
        begin_pass(FM_NO_OCR);
        const ZOVERR code = read_zones(plugIn, image, page, statistics);
        ZovTrace(TRACE_LINE | TRACE_DETAIL, "OCRPlugIn %d: %x\n", int(plugIn.id), code);
        if (page.stopped)
            return code;
        if (first == ZOV_OK)
            first = code;
    }
    return first;
}

ZOVERR OcrGetFirstPlugIn(const char **name, uint32_t *id, uint32_t *version)
{
    return first_entry(engines(), name, id, version);
}

ZOVERR OcrGetNextPlugIn(const char **name, uint32_t *id, uint32_t *version)
{
    return next_entry(engines(), name, id, version);
}

ZOVERR OcrGetFirstImgPlugIn(const char **name, uint32_t *id, uint32_t *version)
{
    return first_entry(filters(), name, id, version);
}

ZOVERR OcrGetNextImgPlugIn(const char **name, uint32_t *id, uint32_t *version)
{
    return next_entry(filters(), name, id, version);
}

// Some plug-ins keep something for their own use when they start. Whether this one does is its own affair.
ZOVERR OcrSetPlugInSTS(uint32_t id, uint32_t)
{
    if (const PlugIn *plugIn = engines().find(id)) {
        Library library(plugIn->file);
        OcrPlugInEntries entries;
        if (library.code == ZOV_OK && entries.bind(library.handle) == ZOV_OK)
            guarded([&] { return entries.modInit(0); });
    }
    return ZOV_OK;
}

ZOVERR OcrFilterImg(HIMG *image, uint32_t id)
{
    if (!image)
        return record(ZOV_NULL_POINTER);
    const PlugIn *plugIn = filters().find(id);
    if (!plugIn)
        return record(ZOV_MODULE_NOT_FOUND);
    Library library(plugIn->file);
    if (library.code != ZOV_OK)
        return library.code;
    ImgPlugInEntries entries;
    if (ZOVERR code = entries.bind(library.handle))
        return code;
    return record(guarded([&] { return filter(entries, image); }));
}
