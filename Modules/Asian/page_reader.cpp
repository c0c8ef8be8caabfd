#include "page_reader.h"

#include <algorithm>
#include <exception>
#include <tesseract/ocrclass.h>
#include <thread>

#include "Platform/locks.h"
#include "blobs.h"
#include "languages.h"
#include "one_thread.h"
#include "open_engine.h"
#include "own_calls.h"
#include "zovcore.h"

namespace asian {
namespace {

std::string taken(char *text)
{
    const std::unique_ptr<char[]> owned(text);
    return text ? text : "";
}

// The layout wants paper around the ink.
constexpr int MARGIN = 20;

Place place_of(const tesseract::PageIterator &found, tesseract::PageIteratorLevel level, const Place &zone)
{
    int left = 0, top = 0, right = 0, bottom = 0;
    found.BoundingBox(level, &left, &top, &right, &bottom);
    left = std::clamp(left - MARGIN, 0, zone.width);
    top = std::clamp(top - MARGIN, 0, zone.height);
    right = std::clamp(right - MARGIN, left, zone.width);
    bottom = std::clamp(bottom - MARGIN, top, zone.height);
    return {zone.left + left, zone.top + top, right - left, bottom - top};
}

PixPtr cut_out(Pix *page, const Place &place)
{
    const PixPtr picture = zones::clip(page, place);
    return PixPtr(pixAddBorder(picture.get(), MARGIN, pixGetDepth(page) == 1 ? 0 : 255));
}

void show(tesseract::TessBaseAPI &engine, Pix *picture, int resolution, tesseract::PageSegMode mode)
{
    engine.SetPageSegMode(mode);
    engine.SetImage(picture);
    engine.SetSourceResolution(std::max(70, resolution));
}

bool runs_down(tesseract::TessBaseAPI &engine, const Place &zone)
{
    const std::unique_ptr<tesseract::PageIterator> found(engine.AnalyseLayout());
    if (!found)
        return false;
    int down = 0, across = 0; // area of the blocks
    do {
        tesseract::Orientation orientation;
        tesseract::WritingDirection direction;
        tesseract::TextlineOrder order;
        float skew;
        found->Orientation(&orientation, &direction, &order, &skew);
        const Place block = place_of(*found, tesseract::RIL_BLOCK, zone);
        (direction == tesseract::WRITING_DIRECTION_TOP_TO_BOTTOM ? down : across) += block.width * block.height;
    } while (found->Next(tesseract::RIL_BLOCK));
    return down > across;
}

std::vector<Paragraph> paragraphs_of(tesseract::TessBaseAPI &engine, const Place &zone)
{
    std::vector<Paragraph> paragraphs;
    const std::unique_ptr<tesseract::ResultIterator> found(engine.GetIterator());
    if (!found)
        return paragraphs;
    do {
        if (found->Empty(tesseract::RIL_SYMBOL))
            continue;
        if (paragraphs.empty() || found->IsAtBeginningOf(tesseract::RIL_PARA))
            paragraphs.push_back({taken(found->GetUTF8Text(tesseract::RIL_PARA)), {}});
        std::vector<TextLine> &lines = paragraphs.back().lines;
        if (lines.empty() || found->IsAtBeginningOf(tesseract::RIL_TEXTLINE)) {
            std::string text = taken(found->GetUTF8Text(tesseract::RIL_TEXTLINE));
            text.erase(text.find_last_not_of("\n ") + 1);
            lines.push_back({text, place_of(*found, tesseract::RIL_TEXTLINE, zone), {}});
        }
        lines.back().signs.push_back({taken(found->GetUTF8Text(tesseract::RIL_SYMBOL)),
                                      place_of(*found, tesseract::RIL_SYMBOL, zone),
                                      int(found->Confidence(tesseract::RIL_SYMBOL))});
    } while (found->Next(tesseract::RIL_SYMBOL));
    return paragraphs;
}

// Short texts are sometimes found only in part. When much ink lies outside all blocks, all of it is one.
void cover_ink(Pix *page, const Place &area, std::vector<Block> &blocks)
{
    constexpr float ENOUGH = 0.7f;
    const PixPtr cut = zones::clip(page, area);
    const PixPtr ink(pixConvertTo1(cut.get(), 128));
    Box *bounds = nullptr;
    if (!ink || pixClipToForeground(ink.get(), nullptr, &bounds) != 0 || !bounds)
        return;
    Place all;
    boxGetGeometry(bounds, &all.left, &all.top, &all.width, &all.height);
    boxDestroy(&bounds);
    int total = 0, rest = 0;
    pixCountPixels(ink.get(), &total, nullptr);
    for (const Block &block : blocks)
        pixRasterop(ink.get(), block.place.left - area.left, block.place.top - area.top, block.place.width,
                    block.place.height, PIX_CLR, nullptr, 0, 0);
    pixCountPixels(ink.get(), &rest, nullptr);
    if (float(total - rest) < ENOUGH * float(total))
        blocks = {{{area.left + all.left, area.top + all.top, all.width, all.height}, true}};
}

// The layout takes parts of vertical signs for blocks of their own.
void drop_inner_blocks(std::vector<Block> &blocks)
{
    const std::vector<Block> all = blocks;
    std::erase_if(blocks, [&](const Block &inner) {
        const Place &a = inner.place;
        return std::any_of(all.begin(), all.end(), [&](const Block &outer) {
            const Place &b = outer.place;
            const int width = std::min(a.right(), b.right()) - std::max(a.left, b.left),
                      height = std::min(a.bottom(), b.bottom()) - std::max(a.top, b.top);
            return outer.isText && a.width * a.height < b.width * b.height && width > 0 && height > 0 &&
                   5 * width * height > 4 * a.width * a.height;
        });
    });
}

} // namespace

PageReader::PageReader() = default;
PageReader::~PageReader() { reading::forget_model_file(); }

PageReader::Engine PageReader::take(const std::string &model)
{
    {
        std::lock_guard lock(mutex_);
        const auto found =
            std::find_if(idle_.begin(), idle_.end(), [&](const auto &idle) { return idle.first == model; });
        if (found != idle_.end()) {
            Engine engine = std::move(found->second);
            idle_.erase(found);
            return engine;
        }
    }
    Engine engine = reading::open_engine(model, reading::ModelKind::NETWORKS);
    if (!engine) {
        ZovSetError(ZOV_MODULE_NOT_FOUND, 0, ("No data for " + model).c_str());
        throw ZOV_MODULE_NOT_FOUND;
    }
    engine->SetVariable("preserve_interword_spaces", "1"); // else there are blanks between the signs
    return engine;
}

void PageReader::give_back(const std::string &model, Engine engine)
{
    engine->Clear();
    std::lock_guard lock(mutex_);
    idle_.emplace_back(model, std::move(engine));
}

Zone PageReader::read_zone(Pix *page, const std::string &model, const Place &place, const std::atomic<bool> &stopped)
{
    Zone zone{place, false, {}};
    std::string used = model;
    const PixPtr picture = cut_out(page, place);
    const int resolution = pixGetYRes(page);
    Engine engine = take(model);
    show(*engine, picture.get(), resolution, tesseract::PSM_AUTO);
    if (reading::has_model(model + "_vert") && runs_down(*engine, place)) {
        zone.isVertical = true;
        give_back(used, std::move(engine));
        used = model + "_vert";
        engine = take(used);
        show(*engine, picture.get(), resolution, tesseract::PSM_SINGLE_BLOCK_VERT_TEXT);
    }
    const auto recognize = [&] {
        tesseract::ETEXT_DESC monitor;
        monitor.cancel_this = const_cast<std::atomic<bool> *>(&stopped);
        monitor.cancel = [](void *flag, int) { return static_cast<std::atomic<bool> *>(flag)->load(); };
        if (engine->Recognize(&monitor) == 0 && !stopped)
            zone.paragraphs = paragraphs_of(*engine, place);
    };
    recognize();
    if (zone.paragraphs.empty() && !stopped) { // a line or two may be too little for the layout
        show(*engine, picture.get(), resolution, tesseract::PSM_SINGLE_BLOCK);
        recognize();
    }
    give_back(used, std::move(engine));
    return zone;
}

std::vector<Zone> PageReader::read(Pix *page, const std::string &model, const std::vector<Place> &places,
                                   const std::function<bool(double)> &watch)
{
    constexpr auto PAUSE = std::chrono::milliseconds(50);
    std::vector<Zone> zones(places.size());
    std::atomic<bool> stopped = false;
    std::atomic<size_t> next = 0;
    platform::Mutex mutex; // of the next three
    platform::Condition changed;
    size_t done = 0;
    std::exception_ptr failure;
    const auto work = [&] {
        reading::work_alone();
        const reading::OwnCalls ours;
        for (size_t i = next++; i < places.size(); i = next++) {
            std::exception_ptr own;
            try {
                if (!stopped)
                    zones[i] = read_zone(page, model, places[i], stopped);
            } catch (...) {
                own = std::current_exception();
                stopped = true;
            }
            std::lock_guard lock(mutex);
            failure = failure ? failure : own;
            ++done;
            changed.notify_one();
        }
    };
    std::vector<std::jthread> threads;
    const size_t count = std::min(places.size(), size_t(std::max(1u, std::thread::hardware_concurrency())));
    while (threads.size() < count)
        threads.emplace_back(work);
    std::unique_lock lock(mutex);
    while (done < places.size()) {
        changed.wait_for(lock, PAUSE, [&, before = done] { return done != before; });
        const double share = double(done) / double(places.size());
        lock.unlock();
        if (!stopped && !watch(share))
            stopped = true;
        lock.lock();
    }
    lock.unlock();
    threads.clear();
    if (failure)
        std::rethrow_exception(failure);
    return zones;
}

std::vector<Block> PageReader::find_blocks(Pix *page, const std::string &model, const Place &area)
{
    std::vector<Block> blocks;
    Engine engine = take(model);
    const PixPtr picture = cut_out(page, area);
    show(*engine, picture.get(), pixGetYRes(page), tesseract::PSM_AUTO);
    if (const std::unique_ptr<tesseract::PageIterator> found{engine->AnalyseLayout()})
        do {
            const tesseract::PolyBlockType type = found->BlockType();
            const bool isPicture = tesseract::PTIsImageType(type);
            if (isPicture || tesseract::PTIsTextType(type))
                blocks.push_back({place_of(*found, tesseract::RIL_BLOCK, area), !isPicture});
        } while (found->Next(tesseract::RIL_BLOCK));
    give_back(model, std::move(engine));
    drop_inner_blocks(blocks);
    cover_ink(page, area, blocks);
    return blocks;
}

} // namespace asian
