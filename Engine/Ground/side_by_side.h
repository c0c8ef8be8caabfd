// Parts of a page's work at the same time: a page is read alone on a machine most of whose cores wait.
//
//   side_by_side([&] { left = search(...); }, [&] { right = search(...); });
//
//   PartBeside other([&] { left = search(...); });    // goes on while this thread does what it has to do
//   other.finish();                                   // now it has ended
//
// Each has pixels and images of its own, or such that nobody changes, and a part beside never calls the host.
#pragma once

#include <atomic>
#include <exception>
#include <functional>
#include <memory>

#include "Ground/early_work.h"
#include "Ground/job_worker.h"
#include "Ground/run_beside.h"
#include "Platform/cores.h"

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

// Items that need nothing of each other, each in the first of a few threads that is free.
inline void each_beside(size_t count, const std::function<void(size_t item)> &work)
{
    std::atomic<size_t> next{0};
    const auto go_on = [&] {
        for (size_t item = next++; item < count; item = next++)
            work(item);
    };
    if (count < 2 || platform::usable_cores() < 2)
        return go_on();
    side_by_side([&] { side_by_side(go_on, go_on); }, [&] { side_by_side(go_on, go_on); });
}

// Lines that need nothing of each other, in bands.
inline void in_bands(int lines, const std::function<void(int first, int end)> &work)
{
    constexpr int BANDS = 4, FEWEST = 200; // a thread takes as long to begin as some dozen lines
    if (lines < FEWEST)
        return work(0, lines);
    each_beside(BANDS, [&](size_t i) { work(lines * int(i) / BANDS, lines * int(i + 1) / BANDS); });
}
