// One lock guards all pages; it is held for a few instructions at a time.
#include "Ground/page_turns.h"

#include <mutex>
#include <new>
#include <unordered_map>

#include "Platform/forks.h"
#include "Platform/locks.h"

struct Page {
    const void *of = nullptr;            // the page whose twin this is
    const ThreadTurns *thread = nullptr; // whose turn it is
    int inWork = 0;                      // turns that were given back for a while
    int inReading = 0;                   // those of them that only read: nothing may change until they are taken again
};

struct ThreadTurns {
    PageTurn *last = nullptr;
    bool counts = true; // for who wants to stop the library
    int longCalls = 0;  // that this thread has a part in

    void begin(); // the first turn, or all of them again
    void end();
    void give_back();
    void take_again(PageTurn *turns);
    void forget(const Page &page); // it goes during this thread's turn

    static bool are_free(const PageTurn *turns);
};

namespace {

void count_down(int &number) // 0 in a child that was forked meanwhile
{
    if (number > 0)
        --number;
}

struct Pages {
    platform::Mutex mutex; // held across a fork, so that the child finds the table whole
    platform::Condition changed;
    int waiting = 0; // for `changed`
    std::unordered_map<const void *, Page> all;

    int shortCalls = 0, longCalls = 0;         // threads with turns; and with turns given back, or without any
    const ThreadTurns *stopsLibrary = nullptr; // this thread; others wait
    const ThreadTurns *endsProgram = nullptr;  // this thread; others are refused

    Page *find(const void *page)
    {
        auto found = all.find(page);
        while (found != all.end() && found->second.of)
            found = all.find(found->second.of);
        return found == all.end() ? nullptr : &found->second;
    }

    void tell() // that something is free
    {
        if (waiting)
            changed.notify_all();
    }

    template <class Ready>
    void wait(std::unique_lock<platform::Mutex> &lock, Ready ready)
    {
        ++waiting;
        changed.wait(lock, ready);
        --waiting;
    }

    void begin_long_call(ThreadTurns &thread)
    {
        ++longCalls;
        ++thread.longCalls;
    }
    void end_long_call(ThreadTurns &thread)
    {
        count_down(longCalls);
        count_down(thread.longCalls);
    }

    // A forked child has nobody else's turns, and nobody waits there.
    void begin_anew()
    {
        for (auto &[address, page] : all)
            page = {page.of};
        waiting = shortCalls = longCalls = 0;
        stopsLibrary = endsProgram = nullptr;
    }
};

// Made on first use and never destroyed: images may be made before main and deleted after it.
Pages &pages()
{
    static Pages &only = []() -> Pages & {
        platform::around_forks([] { pages().mutex.lock(); }, [] { pages().mutex.unlock(); },
                               [] {
                                   pages().begin_anew();
                                   pages().mutex.unlock();
                               });
        return *new Pages;
    }();
    return only;
}

thread_local ThreadTurns mine;

bool is_refused() { return pages().endsProgram && pages().endsProgram != &mine; }

bool may_begin() { return !pages().stopsLibrary || pages().stopsLibrary == &mine; }

} // namespace

void ThreadTurns::begin() { pages().shortCalls += counts; }

void ThreadTurns::end()
{
    if (counts)
        count_down(pages().shortCalls);
    pages().tell();
}

void ThreadTurns::give_back()
{
    for (PageTurn *turn = last; turn; turn = turn->outer_)
        if (turn->page_) {
            turn->page_->thread = nullptr;
            ++turn->page_->inWork;
            turn->page_->inReading += turn->use_ == PageUse::READS;
        }
    last = nullptr;
    if (counts)
        pages().begin_long_call(*this);
    end();
}

void ThreadTurns::take_again(PageTurn *turns)
{
    for (PageTurn *turn = turns; turn; turn = turn->outer_)
        if (turn->page_) {
            turn->page_->thread = this;
            count_down(turn->page_->inWork);
            if (turn->use_ == PageUse::READS)
                count_down(turn->page_->inReading);
        }
    last = turns;
    if (counts)
        pages().end_long_call(*this);
    begin();
}

void ThreadTurns::forget(const Page &page)
{
    for (PageTurn *turn = last; turn; turn = turn->outer_)
        if (turn->page_ == &page)
            turn->page_ = nullptr;
}

bool ThreadTurns::are_free(const PageTurn *turns)
{
    for (; turns; turns = turns->outer_)
        if (turns->page_ && (turns->page_->thread || (turns->use_ == PageUse::CHANGES && turns->page_->inReading > 0)))
            return false;
    return true;
}

PageTurn::PageTurn(const void *handle, PageUse use) : use_(use)
{
    Pages &all = pages();
    std::unique_lock lock(all.mutex);
    Page *page = all.find(handle);
    if (page && page->thread == &mine)
        return;
    const auto refuse = [&] {
        refusal_ = is_refused()                                  ? ZOV_NOT_INIT
                   : !page                                       ? ZOV_IMG_HANDLE
                   : use == PageUse::CHANGES && page->inWork > 0 ? ZOV_IMG_LOCKED
                                                                 : ZOV_OK;
        return refusal_ != ZOV_OK;
    };
    const auto free = [&] { return !page->thread && (mine.last || may_begin()); };
    if (!refuse() && !free()) {
        PageTurn *const others = mine.last;
        if (others)
            mine.give_back();
        all.wait(lock, [&] {
            page = all.find(handle); // it may have gone
            return (refuse() || free()) && ThreadTurns::are_free(others);
        });
        if (others)
            mine.take_again(others);
    }
    if (refusal_ != ZOV_OK)
        return;
    page->thread = &mine;
    taken_ = true;
    page_ = page;
    outer_ = mine.last;
    mine.last = this;
    if (!outer_)
        mine.begin();
}

PageTurn::~PageTurn()
{
    if (!taken_)
        return;
    const std::lock_guard lock(pages().mutex);
    if (page_)
        page_->thread = nullptr;
    mine.last = outer_;
    if (outer_)
        pages().tell();
    else
        mine.end();
}

TurnsGivenBack::TurnsGivenBack() : turns_(mine.last)
{
    if (!turns_)
        return;
    const std::lock_guard lock(pages().mutex);
    mine.give_back();
}

TurnsGivenBack::~TurnsGivenBack()
{
    if (!turns_)
        return;
    std::unique_lock lock(pages().mutex);
    if (!ThreadTurns::are_free(turns_))
        pages().wait(lock, [this] { return ThreadTurns::are_free(turns_); });
    mine.take_again(turns_);
}

void work_for_another_thread() { mine.counts = false; }

void leave_calls()
{
    Pages &all = pages();
    const std::lock_guard lock(all.mutex);
    while (mine.longCalls > 0)
        all.end_long_call(mine);
    all.tell();
}

LongCall::LongCall()
{
    Pages &all = pages();
    std::unique_lock lock(all.mutex);
    if (!mine.last && !may_begin())
        all.wait(lock, [] { return may_begin() || is_refused(); });
    refusal_ = is_refused() ? ZOV_NOT_INIT : ZOV_OK;
    all.begin_long_call(mine);
    all.tell(); // who wants to stop the library gives up, and lets the threads go on that this call may wait for
}

LongCall::~LongCall()
{
    const std::lock_guard lock(pages().mutex);
    pages().end_long_call(mine);
    pages().tell();
}

NoCalls::NoCalls()
{
    Pages &all = pages();
    std::unique_lock lock(all.mutex);
    alone_ = !all.longCalls && !all.stopsLibrary;
    if (!alone_)
        return;
    all.stopsLibrary = &mine;
    if (all.shortCalls)
        all.wait(lock, [&] { return !all.shortCalls || all.longCalls; });
    alone_ = !all.longCalls;
    if (!alone_)
        all.stopsLibrary = nullptr;
    all.tell();
}

NoCalls::~NoCalls()
{
    if (!alone_)
        return;
    const std::lock_guard lock(pages().mutex);
    pages().stopsLibrary = nullptr;
    pages().tell();
}

bool refuse_calls_of_others(std::chrono::steady_clock::time_point last)
{
    Pages &all = pages();
    std::unique_lock lock(all.mutex);
    all.endsProgram = &mine;
    all.changed.notify_all();
    ++all.waiting;
    const bool gone = all.changed.wait_for(lock, last - std::chrono::steady_clock::now(), [&] {
        return all.longCalls <= mine.longCalls && all.shortCalls <= (mine.last ? 1 : 0);
    });
    --all.waiting;
    return gone;
}

bool program_ends()
{
    const std::lock_guard lock(pages().mutex);
    return is_refused();
}

void page_comes(const void *page)
{
    const std::lock_guard lock(pages().mutex);
    pages().all.emplace(page, Page{});
}

void page_goes(const void *page)
{
    Pages &all = pages();
    std::unique_lock lock(all.mutex);
    const auto found = all.all.find(page);
    if (found == all.all.end())
        return;
    Page &going = found->second; // stays in its place while others come
    if (going.thread && going.thread != &mine)
        all.wait(lock, [&] { return !going.thread; });
    mine.forget(going);
    all.all.erase(page);
    all.tell();
}

bool page_exists(const void *page)
{
    const std::lock_guard lock(pages().mutex);
    return pages().all.count(page) > 0;
}

void page_belongs_to(const void *twin, const void *page)
{
    const std::lock_guard lock(pages().mutex);
    if (const auto found = pages().all.find(twin); found != pages().all.end())
        found->second.of = page;
}
