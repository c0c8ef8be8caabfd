// The pages of a document, for several processes that read them side by side: each takes the next one that nobody has, and
// all see what became of them. It lives as long as the process.
#pragma once

#include <algorithm>
#include <atomic>
#include <new>
#include <sys/mman.h>

struct PageOutcome {
    bool withText = false, damaged = false;
    bool endsAll = false; // every further page would fail as well
    bool lacksMemory = false;
    char reason[512] = ""; // of the damage
};

class PagesInTurn {
public:
    explicit PagesInTurn(int count)
    {
        const size_t size = sizeof(Shared) + sizeof(Record) * size_t(count);
        void *const memory = mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
        if (memory == MAP_FAILED)
            throw std::bad_alloc();
        shared_ = new (memory) Shared{};
        shared_->last = count;
        records_ = reinterpret_cast<Record *>(shared_ + 1); // zeros: no page is read
    }
    PagesInTurn(const PagesInTurn &) = delete;
    PagesInTurn &operator=(const PagesInTurn &) = delete;

    // The next page, counted from 1, or 0 when none is left.
    int take()
    {
        int page = ++shared_->taken;
        while (page <= shared_->last && is_read(page))
            page = ++shared_->taken;
        return page <= shared_->last ? page : 0;
    }
    void take_again() { shared_->taken = 0; } // what a process took that died

    void set_read(int page, const PageOutcome &outcome)
    {
        records_[page - 1].outcome = outcome;
        records_[page - 1].isRead = true;
        ++shared_->read;
        if (outcome.endsAll)
            end_at(page);
    }
    void end_at(int page) // no process takes one behind it
    {
        for (int last = shared_->last; page < last && !shared_->last.compare_exchange_weak(last, page);) {}
    }
    bool is_read(int page) const { return records_[page - 1].isRead; }
    const PageOutcome &outcome(int page) const { return records_[page - 1].outcome; }

    int read() const { return shared_->read; }
    int last() const { return shared_->last; } // what comes behind a page that ends all is not read

private:
    struct alignas(64) Shared {
        std::atomic<int> taken, read, last;
    };
    struct Record {
        std::atomic<bool> isRead;
        PageOutcome outcome;
    };

    Shared *shared_;
    Record *records_;
};
