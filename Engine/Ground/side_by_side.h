// Parts of a page's work at the same time: a page is read alone on a machine most of whose cores wait.
//
//   side_by_side([&] { left = search(...); }, [&] { right = search(...); });
//
//   PartBeside other([&] { left = search(...); });    // goes on while this thread does what it has to do
//   other.finish();                                   // now it has ended
//
// Each has pixels and images of its own, or such that nobody changes, and a part beside never calls the host.
#pragma once

#include <exception>
#include <functional>
#include <memory>

#include "Ground/early_work.h"
#include "Ground/job_worker.h"
#include "Ground/run_beside.h"

// What the part uses has to outlive the object.
class PartBeside {
public:
    explicit PartBeside(std::function<void()> part)
        : thread_(as_part_of_job([this, part = std::move(part)] {
              const EarlyWork::Here silent(
                  std::make_shared<EarlyWork>()); // the last error is what the other thread says
              try {
                  part();
                  hasEnded_ = true;
              } catch (...) {
                  failure_ = std::current_exception();
              }
          }))
    {
    }
    PartBeside(const PartBeside &) = delete;
    PartBeside &operator=(const PartBeside &) = delete;

    // Throws what it threw.
    void finish()
    {
        thread_.wait();
        if (failure_)
            std::rethrow_exception(failure_);
        if (!hasEnded_) // in a forked child it never does
            throw JobStopped{};
    }

private:
    bool hasEnded_ = false;
    std::exception_ptr failure_;
    const WorkBeside thread_;
};

// The first has another thread. Throws what either of them throws, when both have ended.
inline void side_by_side(const std::function<void()> &beside, const std::function<void()> &here)
{
    PartBeside other(beside);
    here();
    other.finish();
}

// Lines that need nothing of each other, in bands with a thread each.
inline void in_bands(int lines, const std::function<void(int first, int end)> &work)
{
    constexpr int FEWEST = 200; // a thread takes as long to begin as some dozen lines
    if (lines < FEWEST)
        return work(0, lines);
    const int quarter = lines / 4;
    side_by_side([&] { side_by_side([&] { work(0, quarter); }, [&] { work(quarter, 2 * quarter); }); },
                 [&] { side_by_side([&] { work(2 * quarter, 3 * quarter); }, [&] { work(3 * quarter, lines); }); });
}
