#include "page_reader.h"

#include <algorithm>
#include <climits>
#include <cstdlib>
#include <exception>
#include <system_error>
#include <tesseract/resultiterator.h>
#include <thread>

#include "Platform/locks.h"
#include "blobs.h"
#include "one_thread.h"
#include "open_engine.h"
#include "readers/languages.h"
#include "utf8.h"
#include "words.h"
#include "zovcore.h"

namespace asian {
namespace {

// The layout wants paper around the ink.
constexpr int MARGIN = 20;

Place place_on_page(const reading::Box &box, const Place &zone)
{
    const int left = std::clamp(box.left - MARGIN, 0, zone.width), top = std::clamp(box.top - MARGIN, 0, zone.height),
              right = std::clamp(box.right - MARGIN, left, zone.width),
              bottom = std::clamp(box.bottom - MARGIN, top, zone.height);
    return {zone.left + left, zone.top + top, right - left, bottom - top};
}

Place place_of(const tesseract::PageIterator &found, tesseract::PageIteratorLevel level, const Place &zone)
{
    reading::Box box;
    found.BoundingBox(level, &box.left, &box.top, &box.right, &box.bottom);
    return place_on_page(box, zone);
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

// What stands where in a picture, by a first look at it.
struct Layout {
    std::vector<Block> blocks;
    bool runsDown = false; // most of the text

    bool has_pictures() const
    {
        return std::any_of(blocks.begin(), blocks.end(), [](const Block &block) { return !block.isText; });
    }
};

// A model that knows no lines that run down has none: they are level ones with wide gaps.
Layout find_layout(tesseract::TessBaseAPI &engine, const std::string &model, const Place &zone)
{
    Layout layout;
    const std::unique_ptr<tesseract::PageIterator> found(engine.AnalyseLayout(true));
    if (!found)
        return layout;
    int down = 0, across = 0; // area of the blocks
    do {
        const tesseract::PolyBlockType type = found->BlockType();
        const bool isPicture = tesseract::PTIsImageType(type);
        if (!isPicture && !tesseract::PTIsTextType(type))
            continue;
        tesseract::Orientation orientation;
        tesseract::WritingDirection direction;
        tesseract::TextlineOrder order;
        float skew;
        found->Orientation(&orientation, &direction, &order, &skew);
        const Place block = place_of(*found, tesseract::RIL_BLOCK, zone);
        layout.blocks.push_back({block, !isPicture});
        (direction == tesseract::WRITING_DIRECTION_TOP_TO_BOTTOM ? down : across) += block.width * block.height;
    } while (found->Next(tesseract::RIL_BLOCK));
    layout.runsDown = down > across && reading::has_model(model + "_vert");
    return layout;
}

// Texts of several lines beside each other; above each other, where lines run down. The blocks of a single column tear
// syllables apart and leave out what does not fit into them, so they are only good for this. Parts of torn lines touch.
bool has_columns(const Layout &layout, int resolution)
{
    constexpr float LEAST_DEPTH = 0.5f, LEAST_WIDTH = 1; // inches: several lines, of several signs
    constexpr float TOUCH = 0.04f;                       // inches
    const auto shared = [](int a, int aLength, int b, int bLength) {
        return std::min(a + aLength, b + bLength) - std::max(a, b);
    };
    const auto are_columns = [&](const Block &one, const Block &other) {
        const Place &a = one.place, &b = other.place;
        int depth = shared(a.top, a.height, b.top, b.height), along = shared(a.left, a.width, b.left, b.width),
            width = std::min(a.width, b.width);
        if (layout.runsDown) {
            std::swap(depth, along);
            width = std::min(a.height, b.height);
        }
        return one.isText && other.isText && 10 * along < width && float(width) >= LEAST_WIDTH * float(resolution) &&
               float(depth) >= LEAST_DEPTH * float(resolution) && float(std::abs(along)) > TOUCH * float(resolution);
    };
    for (size_t i = 0; i < layout.blocks.size(); ++i)
        for (size_t j = 0; j < i; ++j)
            if (are_columns(layout.blocks[i], layout.blocks[j]))
                return true;
    return false;
}

// The ink within that part of the picture, on the page.
Place place_of_ink(Pix *picture, const reading::Box &part, const Place &zone)
{
    const PixPtr cut = zones::clip(picture, {part.left, part.top, part.width(), part.height()});
    const PixPtr ink(cut ? pixConvertTo1(cut.get(), 128) : nullptr);
    reading::Box box = part;
    Box *bounds = nullptr;
    if (ink && pixClipToForeground(ink.get(), nullptr, &bounds) == 0 && bounds) {
        int left, top, width, height;
        boxGetGeometry(bounds, &left, &top, &width, &height);
        boxDestroy(&bounds);
        box = {part.left + left, part.top + top, part.left + left + width, part.top + top + height};
    }
    return place_on_page(box, zone);
}

// Japanese and Chinese signs, and their punctuation.
bool needs_no_spaces(char32_t character)
{
    return (character >= 0x3000 && character < 0xA000) || (character >= 0xFF00 && character < 0xFFF0);
}

void add_word(const std::vector<SeenSign> &seen, Pix *grey, const Place &zone, TextLine &line)
{
    char32_t last = 0;
    for (const SeenSign &one : seen) {
        Sign sign;
        append_utf8(sign.text, one.code);
        sign.place = place_of_ink(grey, one.box, zone);
        sign.confidence = one.confidence;
        const bool isClose = needs_no_spaces(last) && needs_no_spaces(one.code);
        if (one.startsWord && !line.text.empty() && !isClose)
            line.text += ' ';
        last = one.code;
        line.text += sign.text;
        line.signs.push_back(std::move(sign));
    }
}

// Whether the lines that were found hold all the ink, but for specks.
bool holds_all(tesseract::PageIterator &found, Pix *ink)
{
    constexpr float SPECKS = 0.02f; // share of the ink
    const PixPtr rest = made(pixCopy(nullptr, ink));
    do {
        reading::Box line;
        if (found.BoundingBox(tesseract::RIL_TEXTLINE, &line.left, &line.top, &line.right, &line.bottom))
            pixRasterop(rest.get(), line.left, line.top, line.width(), line.height(), PIX_CLR, nullptr, 0, 0);
    } while (found.Next(tesseract::RIL_TEXTLINE));
    int all = 0, left = 0;
    pixCountPixels(ink, &all, nullptr);
    pixCountPixels(rest.get(), &left, nullptr);
    return float(left) <= SPECKS * float(all);
}

// Taken for a single block, Korean syllables stay whole, but sometimes a row of a table is left out.
void find_lines_of_column(tesseract::TessBaseAPI &engine, int resolution)
{
    const PixPtr text(engine.GetThresholdedImage()); // the first layout took the ruling lines out
    show(engine, text.get(), resolution, tesseract::PSM_SINGLE_BLOCK);
    const std::unique_ptr<tesseract::PageIterator> found(engine.AnalyseLayout(true));
    if (!found || !holds_all(*found, text.get()))
        show(engine, text.get(), resolution, tesseract::PSM_SINGLE_COLUMN);
}

// Along a line, and across the lines.
struct Stretch {
    int begin, end, thickness, middle;
};

Stretch stretch_of(const Place &place, bool isVertical)
{
    return isVertical ? Stretch{place.top, place.bottom(), place.width, -place.left - place.width / 2}
                      : Stretch{place.left, place.right(), place.height, place.top + place.height / 2};
}

// The first word of a line, or its first sign where the script has no blanks.
int first_word(const TextLine &line, bool isVertical)
{
    const size_t blank = line.text.find(' ');
    size_t bytes = 0, last = 0;
    while (blank != line.text.npos && last + 1 < line.signs.size() && (bytes += line.signs[last].text.size()) < blank)
        ++last;
    return stretch_of(line.signs[last].place, isVertical).end - stretch_of(line.signs[0].place, isVertical).begin;
}

// Whether a line is further from the one above it than lines are around the two.
bool has_space_above(const std::vector<Stretch> &lines, size_t line)
{
    const auto step = [&](size_t to) {
        const int distance = to > 0 && to < lines.size() ? lines[to].middle - lines[to - 1].middle : 0;
        return distance > lines[line].thickness ? distance : INT_MAX; // specks beside a line are none
    };
    const int64_t here = lines[line].middle - lines[line - 1].middle, usual = std::min(step(line - 1), step(line + 1));
    return 5 * here > 7 * usual;
}

// Only the last line of a paragraph leaves room for what comes next, and no space parts its lines. A date or a title may begin
// further in than the text below it.
void part_paragraphs(std::vector<Paragraph> &paragraphs, bool isVertical)
{
    constexpr int FREE_SIGNS = 3; // a line may end early where a mark must not begin the next one
    std::vector<Paragraph> parted;
    for (Paragraph &paragraph : paragraphs) {
        std::vector<Stretch> lines;
        int edge = 0;
        for (const TextLine &line : paragraph.lines) {
            lines.push_back(stretch_of(line.place, isVertical));
            edge = std::max(edge, lines.back().end);
        }
        const auto begins_anew = [&](size_t i) {
            const Stretch &above = lines[i - 1], &line = lines[i];
            const int room = edge - above.end - first_word(paragraph.lines[i], isVertical);
            return std::max(room, above.begin - line.begin) > FREE_SIGNS * line.thickness || has_space_above(lines, i);
        };
        for (size_t i = 0; i < lines.size(); ++i) {
            if (i == 0 || begins_anew(i))
                parted.emplace_back();
            parted.back().lines.push_back(std::move(paragraph.lines[i]));
        }
    }
    paragraphs = std::move(parted);
}

std::vector<Paragraph> read_paragraphs(tesseract::TessBaseAPI &engine, Pix *picture, bool isVertical,
                                       const Models &models, const Place &zone, const std::atomic<bool> &stopped)
{
    std::vector<Paragraph> paragraphs;
    std::unique_ptr<tesseract::ResultIterator> found(engine.GetIterator()); // of a layout that was found before
    if (!found) {
        const std::unique_ptr<tesseract::PageIterator> layout(engine.AnalyseLayout(true));
        found.reset(layout ? engine.GetIterator() : nullptr);
    }
    if (!found)
        return paragraphs;
    const PixPtr grey = made(pixConvertTo8(picture, 0));
    for (const Word &word : find_words(*found, isVertical, grey.get())) {
        if (stopped)
            break;
        if (word.startsParagraph)
            paragraphs.emplace_back();
        std::vector<TextLine> &lines = paragraphs.back().lines;
        if (lines.empty() || word.startsLine)
            lines.push_back({"", place_on_page(word.line, zone), {}});
        add_word(read_word(grey.get(), word, models), grey.get(), zone, lines.back());
    }
    for (Paragraph &paragraph : paragraphs)
        std::erase_if(paragraph.lines, [](const TextLine &line) { return line.signs.empty(); });
    part_paragraphs(paragraphs, isVertical);
    for (Paragraph &paragraph : paragraphs) {
        for (const TextLine &line : paragraph.lines)
            paragraph.text += line.text + '\n';
    }
    return paragraphs;
}

bool knows_latin(const reading::Model &model)
{
    return std::ranges::any_of(model.signs, [](const auto &sign) { return sign.text == U"A"; });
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
PageReader::~PageReader() = default;

PageReader::Engine PageReader::take()
{
    {
        std::lock_guard lock(mutex_);
        if (!idle_.empty()) {
            Engine engine = std::move(idle_.back());
            idle_.pop_back();
            return engine;
        }
    }
    return reading::open_engine("", reading::ModelKind::LAYOUT);
}

void PageReader::give_back(Engine engine)
{
    engine->Clear();
    std::lock_guard lock(mutex_);
    idle_.push_back(std::move(engine));
}

std::shared_ptr<const reading::LoadedModel> PageReader::model_of(const std::string &name)
{
    std::lock_guard lock(mutex_);
    auto &model = models_[name];
    if (!model)
        model = reading::load_model(name);
    if (!model) {
        ZovSetError(ZOV_MODULE_NOT_FOUND, 0, ("No data for " + name).c_str());
        throw ZOV_MODULE_NOT_FOUND;
    }
    return model;
}

Zone PageReader::read_zone(Pix *page, const std::string &model, const Place &place, const std::atomic<bool> &stopped)
{
    Zone zone{place, false, {}};
    const PixPtr picture = cut_out(page, place);
    const int resolution = pixGetYRes(page);
    Engine engine = take();
    show(*engine, picture.get(), resolution, tesseract::PSM_AUTO);
    const Layout layout = find_layout(*engine, model, place);
    zone.isVertical = layout.runsDown;
    if (zone.isVertical)
        show(*engine, picture.get(), resolution, tesseract::PSM_SINGLE_BLOCK_VERT_TEXT);
    else if (!has_columns(layout, resolution))
        find_lines_of_column(*engine, resolution);
    const auto loaded = model_of(zone.isVertical ? model + "_vert" : model);
    const auto english = knows_latin(*loaded->model) || !reading::has_model("eng") ? nullptr : model_of("eng");
    const Models models{*loaded->model, english ? english->model.get() : nullptr};
    const auto read = [&] {
        zone.paragraphs = read_paragraphs(*engine, picture.get(), zone.isVertical, models, place, stopped);
    };
    read();
    if (zone.paragraphs.empty() && !stopped) { // a line or two may be too little for the layout
        show(*engine, picture.get(), resolution, tesseract::PSM_SINGLE_BLOCK);
        read();
    }
    give_back(std::move(engine));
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
    try {
        while (threads.size() < count)
            threads.emplace_back(work);
    } catch (const std::system_error &) { // no thread is left: those that have begun will do, or this one
        if (threads.empty())
            work();
    }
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
    Engine engine = take();
    const PixPtr picture = cut_out(page, area);
    const int resolution = pixGetYRes(page);
    show(*engine, picture.get(), resolution, tesseract::PSM_AUTO);
    Layout layout = find_layout(*engine, model, area);
    give_back(std::move(engine));
    if (!layout.has_pictures() && !has_columns(layout, resolution))
        layout.blocks.clear(); // one zone with all ink loses nothing
    drop_inner_blocks(layout.blocks);
    cover_ink(page, area, layout.blocks);
    return layout.blocks;
}

} // namespace asian
