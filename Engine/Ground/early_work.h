// Work on a page before the host asked for it, in a thread that the host does not know. What the host would have been told
// is kept, and told in its own thread when the page's turn comes.
//
//   auto early = std::make_shared<EarlyWork>();
//   { const EarlyWork::Here here(early); ... }    // in the other thread: errors, times and reports of progress are kept
//   early->tell_host();                           // in the host's thread, when the other is done
#pragma once

#include <atomic>
#include <memory>
#include <vector>

#include "Ground/last_error.h"
#include "Ground/page_statistics.h"
#include "zovcore.h"

class EarlyWork {
public:
    // The calling thread does this work while one lives, and so do the jobs that it waits for.
    class Here {
    public:
        explicit Here(std::shared_ptr<EarlyWork> work);
        ~Here();
        Here(const Here &) = delete;
        Here &operator=(const Here &) = delete;

    private:
        std::shared_ptr<EarlyWork> outer_;
    };
    static const std::shared_ptr<EarlyWork> &here(); // null in a thread that works for the host

    // 0; 196 when nobody wants the work any more.
    ZOVERR keep(LPCALLBACKFN callback, const PROGRESSMONITOR &report);
    void give_up() { unwanted_ = true; }

    // A question that only the host can answer came up: the work must be done again in its thread.
    void ask_host() { hostWasAsked_ = true; }
    bool host_was_asked() const { return hostWasAsked_; }

    // What the host answers: 0, or 196 when it stops the work.
    ZOVERR tell_host();

    LastError error;
    PageStatistics statistics;

private:
    struct Report {
        LPCALLBACKFN callback;
        PROGRESSMONITOR record;
    };
    std::vector<Report> reports_;
    std::atomic<bool> unwanted_{false}, hostWasAsked_{false};
};
