// The engine for Japanese, Chinese and Korean pages as the recognition manager sees it.
//
// The models know the full character set; that switch and the two bytes of AsianRec are taken and change nothing.
#include <algorithm>
#include <cstdlib>
#include <memory>
#include <mutex>
#include <optional>

#include "Platform/locks.h"
#include "blobs.h"
#include "documents.h"
#include "engine_abi.h"
#include "guarded.h"
#include "img.h"
#include "imgapi.h"
#include "imgproc.h"
#include "open_engine.h"
#include "readers/reader.h"
#include "rects.h"
#include "zone_reader.h"
#include "zovcore.h"

#define DECLARE(result, name, arguments) extern "C" QV_EXPORT result name arguments;
ASIAN_ENTRIES(DECLARE)

namespace {

using namespace asian;

constexpr const char *MODELS[] = {"jpn", "chi_sim", "chi_tra", "kor"};

platform::Mutex mutex;              // of all that follows
std::shared_ptr<PageReader> reader; // a call holds its own, so that none is pulled from under it
ASIAN_SETTINGS settings{};
ENGINE_PROGRESS_FN progress = nullptr;

struct Call {
    std::shared_ptr<PageReader> reader;
    ASIAN_SETTINGS settings;
    ENGINE_PROGRESS_FN progress;

    const char *model() const { return MODELS[std::min<size_t>(settings.language, std::size(MODELS) - 1)]; }
};

Call begin()
{
    std::lock_guard lock(mutex);
    if (!reader)
        throw ZOV_NOT_INIT;
    return {reader, settings, progress};
}

CImage &image_of(HIMG handle)
{
    CImage *image = CImage::CheckHandle(handle);
    if (!image)
        throw ZOV_IMG_HANDLE;
    return *image;
}

std::vector<Place> own_zones(const CImage &page)
{
    std::vector<Place> places;
    for (int i = 0; i < page.ZoneCount(); ++i) {
        const CZone &zone = page.Zone(i);
        const RECT area = Intersect(zone.rect, page.Bounds());
        if (zone.rm == RM_ASN && !is_picture(zone.type) && !Empty(area))
            places.push_back({area.left, area.top, Width(area), Height(area)});
    }
    return places;
}

void count(const std::vector<Zone> &zones, STATISTIC &statistics)
{
    constexpr int SURE = 98; // per cent: half of the wrong signs are below, and one right one in seventy
    for (const Zone &zone : zones)
        for (const Paragraph &paragraph : zone.paragraphs)
            for (const TextLine &line : paragraph.lines)
                for (const Sign &sign : line.signs) {
                    ++statistics.letters;
                    statistics.suspects += sign.confidence < SURE;
                }
}

// Per cent; 0 for fewer signs.
float confidence_of(const std::vector<Zone> &zones, int fewest = 1)
{
    int sum = 0, signs = 0;
    for (const Zone &zone : zones)
        for (const Paragraph &paragraph : zone.paragraphs)
            for (const TextLine &line : paragraph.lines)
                for (const Sign &sign : line.signs) {
                    sum += sign.confidence;
                    ++signs;
                }
    return signs >= fewest ? float(sum) / float(signs) : 0;
}

// Signs of a poor copy that can be read are surer than those that were read wrongly or upside down.
constexpr float RUBBISH = 94;

// Per cent, of the first lines.
float confidence_of_beginning(Pix *page, const Call &call)
{
    constexpr float ENOUGH = 1.5f; // inches
    constexpr int FEWEST = 6;
    const PixPtr ink = made(pixConvertTo1(page, 128));
    Box *bounds = nullptr;
    if (pixClipToForeground(ink.get(), nullptr, &bounds) != 0 || !bounds)
        return 0;
    Place lines;
    boxGetGeometry(bounds, &lines.left, &lines.top, &lines.width, &lines.height);
    boxDestroy(&bounds);
    lines.height = std::min(lines.height, int(ENOUGH * float(pixGetYRes(page))));
    return confidence_of(call.reader->read(page, call.model(), {lines}, [](double) { return true; }), FEWEST);
}

// How often the page was turned to the right by a quarter: as it reads best. None where nothing can be read. All four ways are
// read, as a few signs that lie on their side may look legible.
std::optional<int> find_turns(Pix *page, const Call &call)
{
    int best = 0;
    float most = 0;
    for (int turns = 0; turns < 4; ++turns) {
        const PixPtr upright = made(pixRotateOrth(page, (4 - turns) % 4));
        pixSetResolution(upright.get(), pixGetXRes(page), pixGetYRes(page));
        const float confidence = confidence_of_beginning(upright.get(), call);
        if (confidence > most) {
            most = confidence;
            best = turns;
        }
    }
    return most >= RUBBISH ? std::optional(best) : std::nullopt;
}

} // namespace

ZOVERR AsianInit()
{
    static std::once_flag once;
    std::call_once(once, [] { reading::stop_at_exit([] { AsianQuit(); }); });
    return guarded([] {
        auto made = std::make_shared<PageReader>(); // models load with the first page
        std::lock_guard lock(mutex);
        reader = std::move(made);
        return ZOV_OK;
    });
}

ZOVERR AsianQuit()
{
    std::shared_ptr<PageReader> last;
    std::lock_guard lock(mutex);
    last.swap(reader);
    return ZOV_OK;
}

ZOVERR AsianRec(HIMG handle, STATISTIC *statistics, ENGINE_PROGRESS_FN report, uintptr_t, uint8_t, uint8_t,
                const char *document)
{
    return guarded([&] {
        if (!statistics)
            return ZOV_NULL_POINTER;
        const uint32_t start = ZovGetTimeMSec();
        const Call call = begin();
        CImage &page = image_of(handle);
        ZOVERR stopped = ZOV_OK;
        const auto watch = [&](double done) {
            PROGRESSMONITOR record{};
            record.process = 5;
            record.percent = uint32_t(99 * done);
            stopped = report ? report(&record) : ZOV_OK;
            return stopped == ZOV_OK;
        };
        PageText text = {page.Width(), page.Height(), page.YRes(), {}};
        text.zones =
            call.reader->read(zones::picture_of(page, page.Bounds()).get(), call.model(), own_zones(page), watch);
        if (stopped)
            return stopped;
        const bool isRead = confidence_of(text.zones) >= RUBBISH;
        count(text.zones, *statistics);
        ZOVERR code = ZOV_OK;
        if (document && *document)
            code = add_page(document, std::move(text),
                            {Format(std::min(call.settings.format, 2u)), call.settings.detailedXml != 0,
                             call.settings.verticalPunctuation != 0});
        statistics->recognitionTime += ZovGetTimeMSec() - start;
        return code != ZOV_OK || isRead ? code : ZOV_OCR_NO_TEXT;
    });
}

ZOVERR AsianDecomp(HIMG handle, const RECT *area)
{
    return guarded([&] {
        const Call call = begin();
        CImage &page = image_of(handle);
        PROGRESSMONITOR record{};
        record.process = 3;
        if (const ZOVERR stopped = call.progress ? call.progress(&record) : ZOV_OK)
            return stopped;
        const RECT whole = page.Bounds();
        if (!area)
            area = &whole;
        if (!page.RectValidate(area))
            return ZOV_PARAMETER;
        const std::vector<Block> blocks =
            call.reader->find_blocks(zones::picture_of(page, page.Bounds()).get(), call.model(),
                                     {area->left, area->top, area->right - area->left, area->bottom - area->top});
        page.FreeZoneBuffer();
        for (const Block &block : blocks) {
            ZONE zone{};
            zone.rect = {block.place.left, block.place.top, block.place.right(), block.place.bottom()};
            zone.seq = page.ZoneCount() + 1;
            zone.type = char(block.isText ? ZONE_TEXT : ZONE_PICTURE);
            page.InsertZone(page.ZoneCount(), &zone);
        }
        return ZOV_OK;
    });
}

ZOVERR AsianSetDef()
{
    std::lock_guard lock(mutex);
    settings = {};
    return ZOV_OK;
}

ZOVERR AsianSetCallBack(ENGINE_PROGRESS_FN callback)
{
    std::lock_guard lock(mutex);
    progress = callback;
    return ZOV_OK;
}

ZOVERR AsianSetSettings(const ASIAN_SETTINGS *given)
{
    if (!given)
        return ZOV_NULL_POINTER;
    std::lock_guard lock(mutex);
    settings = *given;
    return ZOV_OK;
}

ZOVERR AsianGetSettings(ASIAN_SETTINGS *out)
{
    if (!out)
        return ZOV_NULL_POINTER;
    std::lock_guard lock(mutex);
    *out = settings;
    return ZOV_OK;
}

// The orientation of these scripts shows in the shapes of their signs, whatever the language.
ZOVERR AsianImgAnalyse(HIMG handle, int32_t *slope, int32_t *rotation)
{
    return guarded([&] {
        if (!slope || !rotation)
            return ZOV_NULL_POINTER;
        CImage &page = image_of(handle);
        const auto engine = reading::open_engine("osd", reading::ModelKind::ORIENTATION);
        if (!engine) {
            ZovSetError(ZOV_MODULE_NOT_FOUND, 0, "No data for osd");
            return ZOV_MODULE_NOT_FOUND;
        }
        const PixPtr picture = zones::picture_of(page, page.Bounds());
        engine->SetPageSegMode(tesseract::PSM_OSD_ONLY);
        engine->SetImage(picture.get());
        engine->SetSourceResolution(std::max(70, page.YRes()));
        constexpr float SURE = 4;
        int degrees = 0;
        float sure = 0, scriptSure = 0;
        const char *script = nullptr;
        const bool isFound =
            engine->DetectOrientationScript(&degrees, &sure, &script, &scriptSure); // not a line or two
        int turns = isFound ? degrees / 90 % 4 : 0;
        if (!isFound || sure < SURE) {
            const std::optional<int> best = find_turns(picture.get(), begin());
            if (!best && !isFound)
                return ZOV_OCR_NO_TEXT;
            turns = best.value_or(turns);
        }
        constexpr int32_t TURNS[] = {IMG_ROTATE_NO, IMG_ROTATE_LEFT, IMG_ROTATE_DOWN, IMG_ROTATE_RIGHT};
        *rotation = TURNS[turns];
        POINT lean{0, 1000}; // with the quarter turns
        HIMG binary = nullptr;
        if (const ZOVERR code = ImgGetOCRImg(handle, &binary))
            return code;
        ImageSkewDetect(&image_of(binary), *rotation, &lean);
        const bool isTurned = std::abs(lean.x) > std::abs(lean.y);
        *slope = isTurned ? -1000 * lean.y / lean.x : lean.y ? 1000 * lean.x / lean.y : 0;
        return ZOV_OK;
    });
}
