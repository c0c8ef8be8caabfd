// Two parts of a page's work at the same time: a page is read alone on a machine most of whose cores wait.
//
//   side_by_side([&] { left = search(...); }, [&] { right = search(...); });
//
// Each has pixels and images of its own, or such that nobody changes, and neither calls the host.
#pragma once

#include <exception>
#include <functional>
#include <memory>

#include "Ground/early_work.h"
#include "Ground/job_worker.h"
#include "Ground/run_beside.h"

// The first has another thread. Throws what either of them throws, when both have ended.
inline void side_by_side(const std::function<void()> &beside, const std::function<void()> &here)
{
    std::exception_ptr failure;
    {
        const WorkBeside thread(as_part_of_job([&] {
            const EarlyWork::Here silent(std::make_shared<EarlyWork>()); // the last error is what this thread says
            try {
                beside();
            } catch (...) {
                failure = std::current_exception();
            }
        }));
        here();
    }
    if (failure)
        std::rethrow_exception(failure);
}
