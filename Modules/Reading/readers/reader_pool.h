// The threads that drive the reading.
//
// ReaderPool has a reader in each of its threads and shares the pictures of a page out among them. Several pages may be in work at
// once.
#pragma once

#include <mutex>
#include <optional>
#include <thread>

#include "Platform/locks.h"
#include "readers/reader.h"

namespace reading {

// Does with as many threads as the system has left. Without any, whoever waits for the letters reads them himself.
class ReaderPool {
public:
    using Task = std::function<void(Reader &)>;

    // The threads of a kind that loads ahead load these models while the caller goes on.
    ReaderPool(int threads, const std::string &languages, const Manner &manner, MakeReader make);
    ~ReaderPool(); // waits for the calls inside the library

    const Manner &manner() const { return manner_; }
    // For such a kind: waits until the first thread has its models; false when they cannot be loaded.
    bool ready();

    // Runs all tasks; the first ones start first. Meanwhile the calling thread calls watch(share done) every now
    // and then; when that answers false no further task is started. What a task throws comes back at the end.
    void run(std::vector<Task> tasks, const std::function<bool(double done)> &watch);

    // The same in two steps. Tasks that are begun ahead wait until nobody else needs the threads.
    struct Batch;
    std::shared_ptr<Batch> begin(std::vector<Task> tasks, bool ahead);
    void finish(const std::shared_ptr<Batch> &batch, const std::function<bool(double done)> &watch);
    // Starts none of its tasks any more, and waits for those that run.
    void withdraw(const std::shared_ptr<Batch> &batch);

private:
    void drop_waiting(const std::shared_ptr<Batch> &batch);
    void start(const std::string &languages, bool first);
    bool load(Reader &reader, const std::string &languages, bool first);
    void work(Reader &reader);
    void do_next_task(Reader &reader, std::unique_lock<platform::Mutex> &lock);

    const Manner manner_;
    const MakeReader make_;
    platform::Mutex mutex_;
    platform::Condition wake_;
    std::vector<std::shared_ptr<Batch>> batches_;
    bool quit_ = false;
    std::optional<bool> loaded_;
    int atWork_ = 0; // threads that have a reader, or will
    std::vector<std::thread> threads_;
};

} // namespace reading
