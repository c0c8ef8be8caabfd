// What may turn out to be of no use is worked out ahead only while nobody else needs the processor, and not to its end.
#pragma once

#include <atomic>

// How many jobs (Ground/job_worker.h) are under way in this process, for as many pages.
int jobs_at_work() noexcept;

// While one lives, this thread stops at its next stop_point() when its work is unwanted.
class StopsUnwanted {
public:
    explicit StopsUnwanted(const std::atomic<bool> &unwanted);
    ~StopsUnwanted();
    StopsUnwanted(const StopsUnwanted &) = delete;
    StopsUnwanted &operator=(const StopsUnwanted &) = delete;
};
