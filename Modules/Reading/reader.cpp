// A page is read in bands, one to a thread, because the library's own threads gain nothing on it.
#include "reader.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <tesseract/baseapi.h>
#include <tesseract/ocrclass.h>
#include <tesseract/resultiterator.h>

#include "forks.h"
#include "one_thread.h"
#include "open_engine.h"
#include "utf8.h"

namespace reading {
namespace {

constexpr int RIM = 10; // white pixels around the text; without them the outermost letters suffer

// Pixels [left, right) of a line of 32-bit words, the highest bit leftmost.
void set_pixels(uint32_t *line, int left, int right)
{
    const int first = left / 32, last = (right - 1) / 32;
    const uint32_t from = ~uint32_t{0} >> (left % 32), to = ~uint32_t{0} << (31 - (right - 1) % 32);
    if (first == last) {
        line[first] |= from & to;
        return;
    }
    line[first] |= from;
    std::fill(line + first + 1, line + last, ~uint32_t{0});
    line[last] |= to;
}

std::u32string decode(std::string_view text)
{
    std::u32string codes;
    while (!text.empty())
        codes += take_character(text);
    return codes;
}

} // namespace

Picture::Picture(const Box &area, int depth)
    : pix_(pixCreate(area.width() + 2 * RIM, area.height() + 2 * RIM, depth)), left_(area.left - RIM),
      top_(area.top - RIM)
{
    if (!pix_)
        throw std::bad_alloc();
}

Picture::Picture(const Box &area, const Ink &ink, std::span<const uint32_t> blobs) : Picture(area, 1)
{
    uint32_t *bits = pixGetData(pix_);
    const int wordsPerLine = pixGetWpl(pix_);
    for (uint32_t blob : blobs)
        for (const Run &run : ink.runs_of(ink.blobs[blob]))
            set_pixels(bits + size_t(run.y - top_) * wordsPerLine, run.left - left_, run.right - left_);
}

Picture::Picture(const ShadedText &text, float enlarged) : Picture(text.area, 8)
{
    pixSetAll(pix_);
    auto *bytes = reinterpret_cast<uint8_t *>(pixGetData(pix_));
    const size_t bytesPerLine = size_t(pixGetWpl(pix_)) * sizeof(uint32_t), width = size_t(text.area.width());
    for (size_t y = 0; y < size_t(text.area.height()); ++y)
        std::memcpy(bytes + (y + RIM) * bytesPerLine + RIM, &text.pixels[y * width], width);
    pixEndianByteSwap(pix_); // the library's words begin with their highest byte
    if (enlarged == 1)
        return;
    Pix *large = pixScaleGrayLI(pix_, enlarged, enlarged);
    if (!large)
        throw std::bad_alloc();
    pixDestroy(&pix_);
    pix_ = large;
    left_ = int(std::lround(float(left_) * enlarged));
    top_ = int(std::lround(float(top_) * enlarged));
}

Picture::~Picture() { pixDestroy(&pix_); }

// The steps of small letters hide their shape.
PixPtr enlarge(Pix *picture)
{
    L_KERNEL *soft = kernelCreateFromString(3, 3, 1, 1, "1 2 1 2 4 2 1 2 1");
    const PixPtr grey(pixConvertTo8(picture, 0)), smooth(pixConvolve(grey.get(), soft, 8, 1));
    kernelDestroy(&soft);
    return made(pixScaleGray2xLI(smooth.get()));
}

namespace {

PixPtr reduce(Pix *picture, float scale)
{
    const PixPtr grey(pixConvertTo8(picture, 0));
    return made(pixScaleAreaMap(grey.get(), scale, scale));
}

// Most choices have no likelihood at all, and would make common words of rare ones.
std::array<char32_t, 2> others_of(const tesseract::ResultIterator &symbol, char32_t read)
{
    constexpr float SURE = 99.3f; // what such letters might also be has spoilt as many words as it mended
    std::array<std::pair<float, char32_t>, 2> best{};
    if (symbol.Confidence(tesseract::RIL_SYMBOL) > SURE)
        return {};
    tesseract::ChoiceIterator choice(symbol);
    do {
        const char *text = choice.GetUTF8Text();
        const std::u32string codes = text ? decode(text) : U"";
        if (codes.size() != 1 || codes[0] == read || codes[0] == U' ')
            continue;
        const std::pair<float, char32_t> other{choice.Confidence(), codes[0]};
        if (other.first > best[0].first)
            best = {other, best[0]};
        else if (other.first > best[1].first)
            best[1] = other;
    } while (choice.Next());
    return {best[0].second, best[1].second};
}

class LibraryReader : public Reader {
public:
    explicit LibraryReader(bool shapes) : shapes_(shapes) {}
    bool start(const std::string &languages) override;
    std::vector<CharacterLine> read(const Picture &picture, const ReadingMode &mode, const StopTest &stop) override;

private:
    const bool shapes_;
    std::unique_ptr<tesseract::TessBaseAPI> engine_;
    std::string languages_, allowed_;
    bool others_ = false, hasty_ = false;
};

// How long the library tries to put the pieces of broken letters together, and how many characters it compares them with.
// On 18 poor pages a vote gains as much from the hasty reading.
void set_haste(tesseract::TessBaseAPI &engine, bool hasty)
{
    constexpr const char *LIMITS[][3] = {{"segsearch_max_futile_classifications", "20", "10"},
                                         {"language_model_viterbi_list_max_num_prunable", "10", "3"},
                                         {"classify_class_pruner_threshold", "229", "234"}};
    for (const auto &[name, usual, less] : LIMITS)
        engine.SetVariable(name, hasty ? less : usual);
}

} // namespace

void stop_at_exit(void (*stop)())
{
    tesseract::TessBaseAPI::ClearPersistentCache(); // makes the models' home, which goes after all that is set up later
    std::atexit(stop);
}

bool LibraryReader::start(const std::string &languages)
{
    if (engine_ && languages_ == languages)
        return true;
    auto engine = open_engine(languages, shapes_ ? ModelKind::SHAPES : ModelKind::NETWORKS);
    if (!engine)
        return false;
    engine_ = std::move(engine);
    languages_ = languages;
    allowed_.clear();
    others_ = hasty_ = false;
    return true;
}

std::vector<CharacterLine> LibraryReader::read(const Picture &picture, const ReadingMode &mode, const StopTest &stop)
{
    std::vector<CharacterLine> lines;
    if (!start(mode.languages))
        throw NoModel{};
    if (allowed_ != mode.allowed) {
        engine_->SetVariable("tessedit_char_whitelist", mode.allowed.c_str());
        allowed_ = mode.allowed;
    }
    if (others_ != mode.others && !shapes_) {
        engine_->SetVariable("lstm_choice_mode", mode.others ? "2" : "0");
        others_ = mode.others;
    }
    if (hasty_ != mode.hasty && shapes_) {
        set_haste(*engine_, mode.hasty);
        hasty_ = mode.hasty;
    }
    if (shapes_)
        engine_->ClearAdaptiveClassifier(); // it learns while it reads: a text must not depend on what came before it
    tesseract::ETEXT_DESC monitor;
    monitor.cancel = [](void *test, int) { return (*static_cast<const StopTest *>(test))(); };
    monitor.cancel_this = const_cast<StopTest *>(&stop);

    engine_->SetPageSegMode(mode.singleLetter ? tesseract::PSM_SINGLE_CHAR : tesseract::PSM_SINGLE_BLOCK);
    const float scale = mode.scale;
    const PixPtr other = scale > 1 ? enlarge(picture.pix()) : scale < 1 ? reduce(picture.pix(), scale) : nullptr;
    engine_->SetImage(other ? other.get() : picture.pix());
    engine_->SetSourceResolution(int(float(mode.resolution) * scale));
    if (engine_->Recognize(&monitor)) { // stopped: words that were not read yet must not be asked for their text
        engine_->Clear();
        return lines;
    }
    const std::unique_ptr<tesseract::ResultIterator> symbol(engine_->GetIterator());
    if (symbol && !symbol->Empty(tesseract::RIL_SYMBOL)) {
        bool startsWord = false;
        do {
            if (lines.empty() || symbol->IsAtBeginningOf(tesseract::RIL_TEXTLINE))
                lines.emplace_back();
            const std::unique_ptr<char[]> text(symbol->GetUTF8Text(tesseract::RIL_SYMBOL));
            Box box;
            if (!text || !symbol->BoundingBox(tesseract::RIL_SYMBOL, &box.left, &box.top, &box.right, &box.bottom))
                continue;
            for (int *side : {&box.left, &box.top, &box.right, &box.bottom})
                *side = int(float(*side) / scale);
            const std::u32string codes = decode(text.get());
            startsWord |= symbol->IsAtBeginningOf(tesseract::RIL_WORD);
            for (size_t i = 0; i < codes.size(); ++i) { // a ligature counts as its letters
                if (codes[i] == U' ')                   // in a zone that takes few characters, where others stand
                    continue;
                const int width = box.width(), count = int(codes.size());
                const Box part{picture.left() + box.left + width * int(i) / count, picture.top() + box.top,
                               picture.left() + box.left + width * int(i + 1) / count, picture.top() + box.bottom};
                lines.back().push_back({codes[i], part, symbol->Confidence(tesseract::RIL_SYMBOL), startsWord});
                startsWord = false;
            }
            if (others_ && codes.size() == 1 && codes[0] != U' ')
                lines.back().back().others = others_of(*symbol, codes[0]);
        } while (symbol->Next(tesseract::RIL_SYMBOL));
    }
    engine_->Clear();
    std::erase_if(lines, [](const CharacterLine &line) { return line.empty(); });
    return lines;
}

std::unique_ptr<Reader> library_reader() { return std::make_unique<LibraryReader>(false); }
std::unique_ptr<Reader> shape_reader() { return std::make_unique<LibraryReader>(true); }

// ---- threads ----

struct ReaderPool::Batch {
    std::vector<Task> tasks;
    size_t next = 0, done = 0, running = 0;
    std::exception_ptr failure; // of a task, for the caller
    platform::Condition changed;
};

ReaderPool::ReaderPool(int threads, const std::string &languages, const Manner &manner, MakeReader make)
    : manner_(manner), make_(std::move(make))
{
    for (int i = 0; i < threads; ++i)
        threads_.emplace_back([this, languages, i, loading = std::make_unique<Loading>()]() mutable {
            work_alone();
            const std::unique_ptr<Reader> reader = make_();
            const bool goesOn = !manner_.loadsAhead || load(*reader, languages, i == 0);
            loading.reset();
            if (goesOn)
                work(*reader);
        });
}

ReaderPool::~ReaderPool()
{
    {
        std::lock_guard lock(mutex_);
        quit_ = true;
    }
    wake_.notify_all();
    for (std::thread &thread : threads_)
        thread.join();
}

// The first thread loads alone, so that a single line can be read as early as possible. False at the end.
bool ReaderPool::load(Reader &reader, const std::string &languages, bool first)
{
    if (!first) {
        std::unique_lock lock(mutex_);
        wake_.wait(lock, [&] { return quit_ || loaded_; });
        if (quit_)
            return false;
    }
    const bool loaded = reader.start(languages);
    std::lock_guard lock(mutex_);
    if (first)
        loaded_ = loaded;
    wake_.notify_all();
    return true;
}

void ReaderPool::work(Reader &reader)
{
    std::unique_lock lock(mutex_);
    for (;;) {
        wake_.wait(lock, [&] { return quit_ || !batches_.empty(); });
        if (quit_)
            return;
        const std::shared_ptr<Batch> batch = batches_.front();
        const Task task = std::move(batch->tasks[batch->next++]);
        if (batch->next == batch->tasks.size())
            batches_.erase(batches_.begin());
        ++batch->running;
        lock.unlock();
        std::exception_ptr failure;
        try {
            task(reader);
        } catch (...) {
            failure = std::current_exception();
        }
        lock.lock();
        if (failure)
            batch->failure = failure;
        --batch->running;
        ++batch->done;
        batch->changed.notify_all();
    }
}

bool ReaderPool::ready()
{
    std::unique_lock lock(mutex_);
    wake_.wait(lock, [&] { return loaded_.has_value(); });
    return *loaded_;
}

void ReaderPool::run(std::vector<Task> tasks, const std::function<bool(double done)> &watch)
{
    if (tasks.empty())
        return;
    const auto batch = std::make_shared<Batch>();
    const size_t count = tasks.size();
    batch->tasks = std::move(tasks);
    std::unique_lock lock(mutex_);
    // Short work first: a single line does not wait for the rest of a page.
    const auto longer = std::find_if(batches_.begin(), batches_.end(),
                                     [&](const auto &other) { return other->tasks.size() - other->next > count; });
    batches_.insert(longer, batch);
    wake_.notify_all();
    const auto withdraw = [&] { // what is not started yet
        std::erase(batches_, batch);
        batch->done += count - batch->next;
        batch->next = count;
    };
    bool going = true;
    while (batch->done < count) {
        batch->changed.wait_for(lock, std::chrono::milliseconds(50),
                                [&, before = batch->done] { return batch->done != before; });
        if (!going)
            continue;
        const double done = double(batch->done) / double(count);
        lock.unlock();
        try {
            going = watch(done);
        } catch (...) {
            lock.lock();
            withdraw();
            batch->changed.wait(lock, [&] { return batch->running == 0; });
            throw;
        }
        lock.lock();
        if (!going)
            withdraw();
    }
    if (batch->failure)
        std::rethrow_exception(batch->failure);
}

} // namespace reading
