// A page is read in bands, one to a thread.
#include "readers/reader.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "readers/enlarging.h"
#include "readers/forks.h"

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
    PixPtr large = enlarge(pix_, enlarged);
    pixDestroy(&pix_);
    pix_ = large.release();
    left_ = int(std::lround(float(left_) * enlarged));
    top_ = int(std::lround(float(top_) * enlarged));
}

Picture::~Picture() { pixDestroy(&pix_); }

// ---- threads ----

std::vector<std::vector<CharacterLine>> Reader::read_all(std::span<const Picture *const> pictures,
                                                         const ReadingMode &mode, const StopTest &stop)
{
    std::vector<std::vector<CharacterLine>> all;
    for (const Picture *picture : pictures)
        all.push_back(read(*picture, mode, stop));
    return all;
}

struct ReaderPool::Batch {
    std::vector<Task> tasks;
    size_t next = 0, done = 0, running = 0;
    bool ahead = false;
    const uint32_t forks = platform::forks(); // of the process that has the threads
    std::exception_ptr failure;               // of a task, for the caller
    platform::Condition changed;
};

ReaderPool::ReaderPool(int threads, const std::string &languages, const Manner &manner, MakeReader make)
    : manner_(manner), make_(std::move(make))
{
    const std::lock_guard lock(mutex_);
    threads_.reserve(size_t(threads));
    try {
        for (; atWork_ < threads; ++atWork_)
            start(languages, atWork_ == 0);
    } catch (const std::exception &) { // no thread or no memory is left: those that have begun will do
    }
    if (!atWork_)
        loaded_ = true; // the models come with the first page
}

void ReaderPool::start(const std::string &languages, bool first)
{
    threads_.emplace_back([this, languages, first, loading = std::make_unique<Loading>()]() mutable {
        std::unique_ptr<Reader> reader;
        bool goesOn = false;
        try {
            reader = make_();
            goesOn = !manner_.loadsAhead || load(*reader, languages, first);
        } catch (const std::exception &) { // no memory is left
            const std::lock_guard lock(mutex_);
            --atWork_;
            loaded_ = true;
            wake_.notify_all();
        }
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
        do_next_task(reader, lock);
    }
}

// Gives the lock back meanwhile.
void ReaderPool::do_next_task(Reader &reader, std::unique_lock<platform::Mutex> &lock)
{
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

bool ReaderPool::ready()
{
    std::unique_lock lock(mutex_);
    wake_.wait(lock, [&] { return loaded_.has_value(); });
    return *loaded_;
}

std::shared_ptr<ReaderPool::Batch> ReaderPool::begin(std::vector<Task> tasks, bool ahead)
{
    const auto batch = std::make_shared<Batch>();
    batch->tasks = std::move(tasks);
    batch->ahead = ahead;
    if (batch->tasks.empty())
        return batch;
    const std::lock_guard lock(mutex_);
    // Short work first: a single line does not wait for the rest of a page.
    const auto later = std::find_if(batches_.begin(), batches_.end(), [&](const auto &other) {
        return !ahead && (other->ahead || other->tasks.size() - other->next > batch->tasks.size());
    });
    batches_.insert(later, batch);
    wake_.notify_all();
    return batch;
}

// Call under the lock.
void ReaderPool::drop_waiting(const std::shared_ptr<Batch> &batch)
{
    std::erase(batches_, batch);
    batch->done += batch->tasks.size() - batch->next;
    batch->next = batch->tasks.size();
}

void ReaderPool::withdraw(const std::shared_ptr<Batch> &batch)
{
    if (batch->forks != platform::forks()) // the threads are its parent's
        return;
    std::unique_lock lock(mutex_);
    drop_waiting(batch);
    batch->changed.wait(lock, [&] { return batch->running == 0; });
}

void ReaderPool::finish(const std::shared_ptr<Batch> &batch, const std::function<bool(double done)> &watch)
{
    const size_t count = batch->tasks.size();
    std::unique_ptr<Reader> callersReader; // when there is no thread for it
    std::unique_lock lock(mutex_);
    bool going = true, toldEnd = count == 0;
    while (batch->done < count || (going && !toldEnd)) {
        if (!atWork_ && !batches_.empty()) {
            if (!callersReader)
                try {
                    callersReader = make_();
                } catch (...) {
                    lock.unlock();
                    withdraw(batch);
                    throw;
                }
            do_next_task(*callersReader, lock);
        } else if (batch->done < count) {
            batch->changed.wait_for(lock, std::chrono::milliseconds(50),
                                    [&, before = batch->done] { return batch->done != before; });
        }
        if (!going)
            continue;
        const double done = double(batch->done) / double(count);
        toldEnd = done == 1;
        lock.unlock();
        try {
            going = watch(done);
        } catch (...) {
            withdraw(batch);
            throw;
        }
        lock.lock();
        if (batch->forks != platform::forks())
            return; // the host forked in its callback, and this is the child: the threads are its parent's
        if (!going)
            drop_waiting(batch);
    }
    if (batch->failure)
        std::rethrow_exception(batch->failure);
}

void ReaderPool::run(std::vector<Task> tasks, const std::function<bool(double done)> &watch)
{
    finish(begin(std::move(tasks), false), watch);
}

} // namespace reading
