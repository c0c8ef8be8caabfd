// Each zone is cut into bands of a few text lines; the bands of all zones are read side by side, the longest
// first. A band's task also gives the letters their ink, so that little is left to do afterwards.
#include "page.h"

#include <algorithm>
#include <atomic>

#include "bands.h"
#include "corrections.h"
#include "readers/languages.h"

namespace reading {
namespace {

// Per cent, the mean over all letters. A language reads its own texts with a third less doubt than another one does.
float doubt(const std::vector<ReadLine> &lines)
{
    float sum = 0, count = 0;
    for (const ReadLine &line : lines)
        for (const ReadLetter &letter : line) {
            sum += 100 - letter.confidence;
            ++count;
        }
    return count > 0 ? sum / count : 100;
}

size_t count_blobs(const Text &text, const Band &band)
{
    size_t count = 0;
    for (size_t line = band.first; line < band.last; ++line)
        count += text.lines[line].blobs.size();
    return count;
}

// The languages, that of the page first: the one that reads its largest piece with the least doubt.
std::string with_home_first(const std::vector<Text> &texts, const ReadingMode &mode, ReaderPool &readers,
                            const StopTest &stop, const Watch &watch)
{
    const std::vector<std::string> languages = single_models(mode.languages);
    const Text *text = nullptr;
    Band largest{};
    for (const Text &other : texts)
        for (const Band &band : other.bands)
            if (!text || count_blobs(other, band) > count_blobs(*text, largest)) {
                text = &other;
                largest = band;
            }
    if (languages.size() < 2 || !text)
        return mode.languages;
    std::vector<std::pair<float, size_t>> doubts(languages.size());
    std::vector<ReaderPool::Task> tasks;
    for (size_t i = 0; i < languages.size(); ++i)
        tasks.push_back([&, i](Reader &reader) {
            reader.start(mode.languages); // it keeps them all
            ReadingMode alone = mode;
            alone.languages = languages[i];
            doubts[i] = {doubt(read_band(reader, *text, largest, alone, readers.manner(), stop)), i};
        });
    readers.run(std::move(tasks), [&](double) { return watch(0); });
    const size_t home = std::min_element(doubts.begin(), doubts.end())->second;
    std::string ordered = languages[home];
    for (size_t i = 0; i < languages.size(); ++i)
        if (i != home)
            ordered += '+' + languages[i];
    return ordered;
}

} // namespace

struct PageReading::Work {
    const std::vector<ZoneJob> &jobs;
    ReadingMode mode;
    std::vector<Others> others; // of each zone
    std::vector<Text> texts;
    std::atomic<bool> stopped{false};
    const StopTest stop = [this] { return stopped.load(); };
    std::shared_ptr<ReaderPool::Batch> bands;

    bool goes_on(const Watch &watch, double done)
    {
        if (!watch(done))
            stopped = true;
        return !stopped;
    }
    std::vector<ReaderPool::Task> tasks(const Manner &manner);
    std::vector<ReadZone> result(const Bitmap &page);
};

std::vector<ReaderPool::Task> PageReading::Work::tasks(const Manner &manner)
{
    std::vector<std::pair<size_t, ReaderPool::Task>> sized; // with the number of blobs
    for (Text &text : texts)
        for (size_t b = 0; b < text.bands.size(); ++b)
            sized.emplace_back(count_blobs(text, text.bands[b]), [this, &text, b, &manner](Reader &reader) {
                ReadingMode own = mode;
                own.allowed = jobs[text.job].allowed;
                text.read[b] = read_band(reader, text, text.bands[b], own, manner, stop);
            });
    std::stable_sort(sized.begin(), sized.end(), [](const auto &a, const auto &b) { return a.first > b.first; });
    std::vector<ReaderPool::Task> ordered;
    for (auto &[blobs, task] : sized)
        ordered.push_back(std::move(task));
    return ordered;
}

std::vector<ReadZone> PageReading::Work::result(const Bitmap &page)
{
    std::vector<ReadZone> result;
    for (const ZoneJob &job : jobs)
        result.push_back({job.index, {}});
    for (Text &text : texts)
        for (std::vector<ReadLine> &band : text.read)
            std::move(band.begin(), band.end(), std::back_inserter(result[text.job].lines));
    drop_drawings(page, jobs, result);
    for (size_t i = 0; i < jobs.size(); ++i) {
        if (!jobs[i].cells.empty())
            result[i].lines = join_columns(std::move(result[i].lines));
        put_back_leaders(others[i].leaders, result[i].lines);
        put_back_tick_boxes(others[i].boxes, result[i].lines);
    }
    return result;
}

PageReading::PageReading(PageToRead page, std::shared_ptr<ReaderPool> readers, bool ahead, const Watch &watch)
    : page_(std::move(page)), readers_(std::move(readers)), work_(new Work{page_.jobs, page_.mode})
{
    work_->texts = texts_of(page_, readers_->manner(), work_->others);
    work_->mode.languages = with_home_first(work_->texts, page_.mode, *readers_, work_->stop,
                                            [&](double done) { return work_->goes_on(watch, done); });
    std::vector<ReaderPool::Task> tasks;
    if (!work_->stopped)
        tasks = work_->tasks(readers_->manner());
    work_->bands = readers_->begin(std::move(tasks), ahead);
}

PageReading::~PageReading()
{
    work_->stopped = true;
    readers_->withdraw(work_->bands);
}

std::vector<ReadZone> PageReading::finish(const Watch &watch)
{
    readers_->finish(work_->bands, [&](double done) { return work_->goes_on(watch, done); });
    std::vector<ReadZone> result = work_->result(page_.bits);
    correct_page(page_, result);
    return result;
}

} // namespace reading
