// One call at a time on a page, and nobody locked out.
#include "Ground/page_turns.h"

#include <atomic>
#include <doctest/doctest.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

namespace {

struct TwoPages {
    char first = 0, second = 0; // their addresses count
    TwoPages()
    {
        page_comes(&first);
        page_comes(&second);
    }
    ~TwoPages()
    {
        page_goes(&first);
        page_goes(&second);
    }
};

ZOVERR ask(const void *page, PageUse use) { return PageTurn(page, use).refusal(); }

ZOVERR ask_elsewhere(const void *page, PageUse use)
{
    ZOVERR answer = ZOV_OK;
    std::thread([&] { answer = ask(page, use); }).join();
    return answer;
}

} // namespace

TEST_CASE("a page in work is read by everybody and changed by nobody")
{
    TwoPages pages;
    const PageTurn turn(&pages.first, PageUse::READS);
    CHECK(ask(&pages.first, PageUse::CHANGES) == ZOV_OK); // within the same call
    {
        const TurnsGivenBack back; // the host is called
        for (const auto from : {ask, ask_elsewhere}) {
            CHECK(from(&pages.first, PageUse::READS) == ZOV_OK);
            CHECK(from(&pages.first, PageUse::CHANGES) == ZOV_IMG_LOCKED);
            CHECK(from(&pages.second, PageUse::CHANGES) == ZOV_OK);
            CHECK(from(nullptr, PageUse::READS) == ZOV_IMG_HANDLE);
        }
        CHECK_FALSE(bool(NoCalls()));
    }
    CHECK(ask(&pages.first, PageUse::CHANGES) == ZOV_OK);
}

TEST_CASE("threads that take two pages in opposite order do not wait for each other")
{
    TwoPages pages;
    int changes = 0; // without a lock of its own: turns are enough
    std::atomic<int> counted{0};
    const auto work = [&](const void *one, const void *other) {
        for (int i = 0; i < 3000; ++i) {
            const PageTurn outer(one, PageUse::READS), inner(other, PageUse::READS);
            REQUIRE(!outer.refusal());
            REQUIRE(!inner.refusal());
            ++changes;
            ++counted;
        }
    };
    std::thread there(work, &pages.second, &pages.first);
    work(&pages.first, &pages.second);
    there.join();
    CHECK(changes == counted);
}

TEST_CASE("the library is stopped after short calls, and new ones wait")
{
    TwoPages pages;
    std::atomic<bool> begun{false}, ended{false}, after{false};
    std::thread call([&] {
        const PageTurn turn(&pages.first, PageUse::CHANGES);
        begun = true;
        std::this_thread::sleep_for(std::chrono::milliseconds(30));
        ended = true;
    });
    while (!begun)
        std::this_thread::yield();
    std::thread late;
    {
        const NoCalls alone;
        CHECK(bool(alone));
        CHECK(ended);
        late = std::thread([&] {
            const PageTurn turn(&pages.second, PageUse::READS);
            after = true;
        });
        std::this_thread::sleep_for(std::chrono::milliseconds(30));
        CHECK_FALSE(after);
    }
    late.join();
    call.join();
    const LongCall conversion;
    CHECK_FALSE(bool(NoCalls()));
}

TEST_CASE("a forked child has all pages to itself")
{
    TwoPages pages;
    std::atomic<bool> begun{false}, end{false};
    std::thread call([&] {
        const PageTurn turn(&pages.first, PageUse::CHANGES);
        begun = true;
        while (!end)
            std::this_thread::yield();
    });
    while (!begun)
        std::this_thread::yield();
    const pid_t child = fork();
    if (!child) {
        alarm(10);
        _exit(ask(&pages.first, PageUse::CHANGES));
    }
    int status = -1;
    waitpid(child, &status, 0);
    CHECK(status == 0);
    end = true;
    call.join();
}
