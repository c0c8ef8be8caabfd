// Where long work may end early: when the host stops it, or nobody waits for it any more (Ground/job_worker.h).
#pragma once

// Thrown by stop_point(). Only JobWorker and guarded() catch it; a `catch (...)` elsewhere must throw it on.
struct JobStopped {};

// Call it in every long loop (per line, zone, stage). Does nothing outside a job.
void stop_point();

// For callbacks that are reached through a foreign library, where nothing may be thrown: answer 196 when true.
bool stop_requested() noexcept;
