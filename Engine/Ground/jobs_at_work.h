// Whether a page is alone: what may turn out to be of no use is worked out ahead only while nobody else needs the processor.
#pragma once

// How many jobs (Ground/job_worker.h) are under way in this process, for as many pages.
int jobs_at_work() noexcept;
