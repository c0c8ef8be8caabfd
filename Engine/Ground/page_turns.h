// Who may work on a page: one call at a time, whatever threads the host has.
//
// An exported function that is given a page takes a turn with it and keeps it until it returns; calls of other threads
// wait. Nobody waits for long, and no two threads for each other, because a thread gives its turns back while it waits for
// a job, for the host's callback, or for another page. Its pages are in work then: others may read them, and what would
// change or free them is refused with 779, also when a callback asks for it. In the same way the library can be stopped
// between short calls, and not during long ones.
//
// Functions that are called with an image rather than a handle take no turn: their caller has it.
#pragma once

#include <chrono>

#include "zovcore.h"

enum class PageUse {
    READS,  // also builds what a page keeps for later, such as its black-and-white twin
    CHANGES // pixels, zones, letters; frees the page
};

struct Page;
struct ThreadTurns;

class PageTurn {
public:
    // Waits for its turn. Within another call of this thread that has the page it costs next to nothing.
    PageTurn(const void *page, PageUse use);
    ~PageTurn();
    PageTurn(const PageTurn &) = delete;
    PageTurn &operator=(const PageTurn &) = delete;

    // 0; 777: there is no such page (any more); 779: it is in work; 194: the program ends.
    ZOVERR refusal() const { return refusal_; }

private:
    friend struct ThreadTurns;
    const PageUse use_;
    bool taken_ = false; // an outer call may have the turn already
    Page *page_ = nullptr;
    PageTurn *outer_ = nullptr;
    ZOVERR refusal_ = ZOV_OK;
};

// While one lives, the thread has given its turns back; then it takes them again.
class TurnsGivenBack {
public:
    TurnsGivenBack();
    ~TurnsGivenBack();
    TurnsGivenBack(const TurnsGivenBack &) = delete;
    TurnsGivenBack &operator=(const TurnsGivenBack &) = delete;

private:
    PageTurn *const turns_;
};

// Around a call that takes long or needs the modules: the library cannot be stopped meanwhile.
class LongCall {
public:
    LongCall();
    ~LongCall();
    LongCall(const LongCall &) = delete;
    LongCall &operator=(const LongCall &) = delete;

    // 0; 194: the program ends.
    ZOVERR refusal() const { return refusal_; }

private:
    ZOVERR refusal_ = ZOV_OK;
};

// Around the stop of the library: waits for short calls and keeps new ones waiting. False while a long one is under way.
class NoCalls {
public:
    NoCalls();
    ~NoCalls();
    NoCalls(const NoCalls &) = delete;
    NoCalls &operator=(const NoCalls &) = delete;
    explicit operator bool() const { return alone_; }

private:
    bool alone_;
};

// For the end of the program, which this thread brings about: from now on the calls of other threads are refused. False
// when some that were under way have not ended in time.
bool refuse_calls_of_others(std::chrono::steady_clock::time_point last);
bool program_ends(); // in another thread

// The turns of this thread keep nobody from stopping the library: it works for another one, or is given up.
void work_for_another_thread();
// It will never come back from the host: its calls count as ended.
void leave_calls();

// Pages as they come and go. A page that goes waits for the call that another thread is in.
void page_comes(const void *page);
void page_goes(const void *page);
bool page_exists(const void *page);
// A twin belongs to its page: a turn with one is a turn with both. Null parts them.
void page_belongs_to(const void *twin, const void *page);
