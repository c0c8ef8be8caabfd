// A page is read in bands, one to a thread.
#include "readers/reader_pool.h"

#include <algorithm>

#include "readers/forks.h"

namespace reading {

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
