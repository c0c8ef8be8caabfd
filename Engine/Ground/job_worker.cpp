// The watchdog's two sides.
//
// Caller and work share one Job. The caller waits for its end or for a call to the host, which it makes itself, and
// starts its clock anew after each. When the clock runs out it marks the job as abandoned: from then on the work
// finds a stop at every stop_point() and nobody behind its calls. Work that unwinds within GRACE gives its thread
// back; a thread that hangs in a foreign library is let go and ends when its call does.
#include "Ground/job_worker.h"

#include <atomic>
#include <chrono>
#include <cxxabi.h>
#include <exception>
#include <system_error>
#include <thread>
#include <utility>

#include "Ground/early_work.h"
#include "Ground/faults.h"
#include "Ground/guard.h"
#include "Ground/jobs_at_work.h"
#include "Ground/page_turns.h"
#include "Ground/thread_settings.h"
#include "Platform/forks.h"
#include "Platform/locks.h"

namespace {

constexpr std::chrono::milliseconds GRACE{100};

struct Job {
    JobWorker::Work work;
    ThreadSettingsBlock settings;
    std::shared_ptr<EarlyWork> early;
    const uint32_t forks = platform::forks(); // of the process that has its thread
    bool inCallersThread = false;
    std::atomic<bool> stop{false};
    LPCALLBACKFN lastCallback = nullptr; // with the last report, of the job's own thread
    PROGRESSMONITOR last{};
    std::atomic<ZOVERR> toldAgain{ZOV_STOPPED}; // what the host answered to its repetition, for the next report

    platform::Mutex mutex; // guards all below
    platform::Condition changed;
    const std::function<void()> *call = nullptr; // waits to be made in the caller's thread
    std::exception_ptr callFailure;
    bool abandoned = false;
    bool letGo = false; // counted in `lettingGo` until it ends
    bool done = false;
    ZOVERR result = ZOV_OK;
};

platform::PerProcess<std::atomic<int>> lettingGo, atWork;

struct AtWork {
    AtWork() { ++*atWork; }
    ~AtWork() { --*atWork; }
    AtWork(const AtWork &) = delete;
    AtWork &operator=(const AtWork &) = delete;
};
platform::PerProcess<std::atomic<bool>> allStops;

// The jobs that this thread waits for, in callbacks of one another.
struct Waiting {
    explicit Waiting(Job &awaited);
    ~Waiting();
    Waiting(const Waiting &) = delete;
    Waiting &operator=(const Waiting &) = delete;

    Job &job;
    Waiting *const outer;
};
thread_local Waiting *waitedFor = nullptr;
Waiting::Waiting(Job &awaited) : job(awaited), outer(std::exchange(waitedFor, this)) {}
Waiting::~Waiting() { waitedFor = outer; }

thread_local Job *current = nullptr;
thread_local const std::atomic<bool> *isUnwanted = nullptr;

ZOVERR run_in_callers_thread(const JobWorker::Work &work)
{
    if (current) // inside a job already: its watchdog and its stop serve this work too
        return guarded(work);
    const AtWork counted;
    Job job;
    job.inCallersThread = true;
    current = &job;
    ZOVERR result = guarded(work);
    current = nullptr;
    return result;
}

void run_in_own_thread(Job &job)
{
    *ZovGetThreadSettings() = job.settings;
    const EarlyWork::Here here(job.early);
    current = &job;
    ZOVERR result = ZOV_OK;
    {
        const AtWork counted;
        result = guarded(job.work);
    }
    current = nullptr;
    job.work = nullptr; // frees what the work owned while the caller still waits

    std::lock_guard lock(job.mutex);
    job.result = result;
    job.done = true;
    if (job.letGo)
        --*lettingGo;
    job.changed.notify_all();
}

// Their threads find nobody behind their calls.
void abandon_awaited_jobs()
{
    for (const Waiting *waiting = waitedFor; waiting; waiting = waiting->outer) {
        Job &job = waiting->job;
        if (job.forks != platform::forks())
            continue;
        const std::lock_guard lock(job.mutex);
        if (!std::exchange(job.letGo, true))
            ++*lettingGo;
        job.abandoned = job.stop = true;
        job.changed.notify_all();
    }
}

// A thread may end in the host's function: Python ends those that still run when the script is over. It would unwind through
// engines that cannot bear it, and the system would abort the program. So it stays here.
__attribute__((no_sanitize("null"))) // the system throws no object there
void call_host(const std::function<void()> &call)
{
    try {
        call();
    } catch (const abi::__forced_unwind &) {
        abandon_awaited_jobs();
        if (!current) // else work that it has shared out may still go on
            leave_calls();
        for (const std::atomic<uint32_t> never{0};;)
            platform::sleep_on(never, 0, std::chrono::hours(24));
    }
}

// Makes the call that the work waits for.
void serve(Job &job, std::unique_lock<platform::Mutex> &lock)
{
    const std::function<void()> &call = *job.call;
    lock.unlock();
    std::exception_ptr failure;
    try {
        call_host(call);
    } catch (...) {
        failure = std::current_exception(); // thrown on in the thread that asked
    }
    lock.lock();
    job.callFailure = failure;
    job.call = nullptr;
    job.changed.notify_all();
}

// False when the job stayed silent for too long.
bool wait_for_end(Job &job, std::chrono::milliseconds timeout, std::unique_lock<platform::Mutex> &lock)
{
    while (!job.done && job.forks == platform::forks()) {
        if (job.call)
            serve(job, lock);
        else if (!job.changed.wait_for(lock, timeout, [&] { return job.done || job.call; }) && !faultLeftToDebugger)
            return false;
    }
    return true;
}

// Whether the thread that waits for this work has no callback: a job has a copy of its settings.
bool nobody_listens(LPCALLBACKFN callback)
{
    const ThreadSettingsBlock &settings = *ZovGetThreadSettings();
    return callback == apicallback && !settings.callback && !settings.callback2;
}

} // namespace

StopsUnwanted::StopsUnwanted(const std::atomic<bool> &unwanted) { isUnwanted = &unwanted; }
StopsUnwanted::~StopsUnwanted() { isUnwanted = nullptr; }

void stop_point()
{
    if (isUnwanted && isUnwanted->load(std::memory_order_relaxed))
        throw JobStopped{};
    if (current && (current->stop.load(std::memory_order_relaxed) || allStops->load(std::memory_order_relaxed)))
        throw JobStopped{};
}

bool stop_requested() noexcept { return *allStops || (current && current->stop); }

bool in_host_thread(const std::function<void()> &call)
{
    Job *job = current;
    if (!job || job->inCallersThread) {
        const TurnsGivenBack back; // the host may call whatever it likes
        call_host(call);
        return true;
    }
    std::unique_lock lock(job->mutex);
    job->changed.wait(lock,
                      [&] { return !job->call || job->abandoned; }); // parts of the work may call at the same time
    if (job->abandoned)
        return false;
    job->call = &call;
    job->changed.notify_all();
    job->changed.wait(lock, [&] { return job->call != &call || job->abandoned; });
    if (job->call == &call) {
        job->call = nullptr;
        return false;
    }
    if (std::exception_ptr failure = std::exchange(job->callFailure, nullptr))
        std::rethrow_exception(failure);
    return true;
}

ZOVERR report_to_host(const std::function<ZOVERR()> &report) noexcept
{
    if (stop_requested())
        return current ? current->toldAgain.exchange(ZOV_STOPPED) : ZOV_STOPPED;
    ZOVERR answer = ZOV_STOPPED;
    try {
        in_host_thread([&] { answer = report(); });
    } catch (...) {
        answer = ZOV_FAULT;
    }
    if (current && current->forks != platform::forks()) // returned in a forked child
        answer = ZOV_STOPPED;
    if (answer != ZOV_OK && current)
        current->stop = true;
    return answer;
}

ZOVERR report_to_host(LPCALLBACKFN callback, PROGRESSMONITOR *record) noexcept
{
    EarlyWork *early = EarlyWork::here().get();
    if (!early && nobody_listens(callback)) // a report would begin the time limit anew
        return stop_requested() ? ZOV_STOPPED : ZOV_OK;
    if (current && !early) {
        current->lastCallback = callback;
        current->last = {record->process, record->percent, 0, 0, 0, nullptr};
    }
    return report_to_host([&] { return early ? early->keep(callback, *record) : callback(record); });
}

ZOVERR report_again() noexcept
{
    if (!current || EarlyWork::here() || !current->lastCallback)
        return stop_requested() ? ZOV_STOPPED : ZOV_OK;
    PROGRESSMONITOR record = current->last;
    const ZOVERR answer = report_to_host(current->lastCallback, &record);
    if (answer != ZOV_OK)
        current->toldAgain = answer;
    return answer;
}

std::function<void()> as_part_of_job(std::function<void()> work)
{
    return [work = std::move(work), job = current, settings = *ZovGetThreadSettings()] {
        *ZovGetThreadSettings() = settings;
        Job *const before = std::exchange(current, job);
        work();
        current = before;
    };
}

int abandoned_jobs() noexcept { return *lettingGo; }
int jobs_at_work() noexcept { return *atWork; }

void stop_all_work(bool stop)
{
    *allStops = stop;
    if (stop)
        abandon_awaited_jobs();
}

// A thread that works on one job after the other.
struct JobWorker::Thread {
    platform::Mutex mutex;
    platform::Condition changed;
    std::shared_ptr<Job> job;
    bool quit = false;
    std::thread handle;

    void give(std::shared_ptr<Job> next)
    {
        std::lock_guard lock(mutex);
        job = std::move(next);
        changed.notify_one();
    }

    void end()
    {
        std::lock_guard lock(mutex);
        quit = true;
        changed.notify_one();
    }

    static void main(std::shared_ptr<Thread> self)
    {
        work_for_another_thread();
        for (;;) {
            std::shared_ptr<Job> job;
            {
                std::unique_lock lock(self->mutex);
                self->changed.wait(lock, [&] { return self->job || self->quit; });
                if (!self->job)
                    return;
                job = std::move(self->job);
                self->job = nullptr;
            }
            run_in_own_thread(*job);
        }
    }
};

// Does not wait for the threads: at the end of the process they touch only what they own.
JobWorker::~JobWorker()
{
    for (auto &thread : *idle_) {
        thread->end();
        thread->handle.detach();
    }
}

void JobWorker::stop()
{
    std::vector<std::shared_ptr<Thread>> threads;
    {
        std::lock_guard lock(mutex_);
        threads.swap(*idle_);
    }
    for (auto &thread : threads) {
        thread->end();
        thread->handle.join();
    }
}

std::shared_ptr<JobWorker::Thread> JobWorker::take_thread()
{
    {
        std::lock_guard lock(mutex_);
        if (!idle_->empty()) {
            auto thread = std::move(idle_->back());
            idle_->pop_back();
            return thread;
        }
    }
    auto thread = std::make_shared<Thread>();
    thread->handle = std::thread(Thread::main, thread);
    return thread;
}

ZOVERR JobWorker::run(Work work, int32_t timeout)
{
    if (timeout == 0)
        return ZOV_TIMEOUT;
    const TurnsGivenBack back; // the job has a page of its own
    if (timeout < 0 || current)
        return run_in_callers_thread(work);

    std::shared_ptr<Thread> thread;
    try {
        thread = take_thread();
    } catch (const std::system_error &) { // the system has no thread left
        return run_in_callers_thread(work);
    }
    auto job = std::make_shared<Job>();
    job->work = std::move(work);
    job->settings = *ZovGetThreadSettings();
    job->early = EarlyWork::here();
    thread->give(job);

    const Waiting waiting(*job);
    std::unique_lock lock(job->mutex);
    bool inTime = wait_for_end(*job, std::chrono::milliseconds(timeout), lock);
    if (job->forks != platform::forks())
        return ZOV_STOPPED;
    if (!inTime) {
        job->abandoned = true;
        job->stop = true;
        job->changed.notify_all();
        if (!job->changed.wait_for(lock, GRACE, [&] { return job->done; })) {
            job->letGo = true;
            ++*lettingGo;
            thread->end();
            thread->handle.detach();
            return ZOV_TIMEOUT;
        }
    }
    ZOVERR result = inTime ? job->result : ZOV_TIMEOUT;
    lock.unlock();
    std::lock_guard poolLock(mutex_);
    idle_->push_back(std::move(thread));
    return result;
}
