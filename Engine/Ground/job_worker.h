// Long work under a watchdog: in a thread of its own, while the caller waits, serves the host's callbacks and
// gives up when the work stays silent for too long.
//
//   static JobWorker worker;
//   auto job = std::make_shared<Preparation>(copy of the image);       // owns all that the work touches
//   ZOVERR code = worker.run([job] { return job->work(); }, timeout);  // 214: `job` is lost, use nothing of it
//
// No thread is ever killed. A job that must end early is told so at its next stop_point(), which throws: it
// unwinds through owning objects, so every lock, buffer and bitmap lock must belong to one. A call that hangs in a
// foreign library is left to end alone; the next job gets a new thread.
#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <vector>

#include "Ground/stop_point.h"
#include "Platform/forks.h"
#include "Platform/locks.h"
#include "zovcore.h"

// Calls the host in the thread that waits for this job, or directly when the thread works on no job. False when
// the job was abandoned and nobody waits any more: the call was then not made.
bool in_host_thread(const std::function<void()> &call);

// The same for a progress report. An answer other than 0 stops the job: its next stop_point() throws, and further
// reports answer 196 without asking the host again.
ZOVERR report_to_host(const std::function<ZOVERR()> &report) noexcept;
// Kept until the page's turn when this is early work (Ground/early_work.h).
ZOVERR report_to_host(LPCALLBACKFN callback, PROGRESSMONITOR *record) noexcept;
// The last of these once more, so that a host can stop work that is long at one step.
ZOVERR report_again() noexcept;

// How many calls that nobody waits for any more are still running. While there are any, quit, reset or unload no
// module that they may be inside.
int abandoned_jobs() noexcept;

// For a part of the work that another thread does while this one waits for it (Ground/run_beside.h): it stops when this thread's
// job does, and has its settings.
std::function<void()> as_part_of_job(std::function<void()> work);

// For the end of the program. All work in this process is told to stop, in jobs and outside, or no longer; those that this
// thread itself waits for, since a callback of theirs brought the end about, are abandoned.
void stop_all_work(bool stop);

class JobWorker {
public:
    using Work = std::function<ZOVERR()>;

    JobWorker() = default;
    ~JobWorker();
    JobWorker(const JobWorker &) = delete;
    JobWorker &operator=(const JobWorker &) = delete;

    // Answers what `work` answers; 196 for a stop; as guarded() for other exceptions; 214 when `timeout`
    // milliseconds passed without a callback (0: at once). With -1, or inside another job, the work runs in the
    // calling thread. The work's thread has a copy of the caller's settings. Several threads may call at once. A child that a
    // callback has forked and that returns from it gets 196: the work goes on in its parent.
    ZOVERR run(Work work, int32_t timeout);

    // Ends the threads that wait for work.
    void stop();

private:
    struct Thread;
    std::shared_ptr<Thread> take_thread();

    platform::Mutex mutex_;
    platform::PerProcess<std::vector<std::shared_ptr<Thread>>> idle_;
};
