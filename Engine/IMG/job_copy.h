// Long work on a page under the watchdog: preparing, zoning, recognising.
//
// A job never touches the caller's image: when it is given up after a time-out, that image must stay as it was while
// the job may still be running. So it works on a copy, and what it found is taken back when it ended by itself. Jobs that only
// read the page share its pixels.
#pragma once

#include <functional>
#include <memory>

#include "Ground/job_worker.h"
#include "Ground/page_turns.h"
#include "img.h"

// Answers what `work` answers, 214 when it was given up, or what went wrong on the way back. `work` owns all that it
// touches besides its page. The caller has a turn with the image (Ground/page_turns.h); while the work runs, others may
// read it.
ZOVERR run_on_copy(JobWorker &worker, int32_t timeOut, CImage &image, PageUse use,
                   std::function<ZOVERR(CImage &page)> work,
                   const std::function<ZOVERR(std::shared_ptr<CImage> copy)> &takeBack);

// Bitmap, palette, zones with their tables, file name, history and the image for recognition; no letters and no text
// layer. Null on failure, with the code in the image error word.
std::shared_ptr<CImage> copy_for_job(CImage &image, PageUse use);

// Another image with the same pixels, for a thread beside this one that only reads them. Null where they cannot be shared, as
// those of black-and-white pages.
std::unique_ptr<CImage> same_pixels(CImage &image);

// The image becomes what the copy is now. It keeps its own letters, and its text layer unless the page was turned.
ZOVERR take_back(CImage &image, const std::shared_ptr<CImage> &copy);

// For a job that only read the page: the image for recognition that it may have made.
void take_back_twin(CImage &image, CImage &copy);
// For a job that looked for zones.
void take_back_zones(CImage &image, CImage &copy);
