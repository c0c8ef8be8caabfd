#include "Platform/forks.h"

#include <atomic>
#include <doctest/doctest.h>
#include <functional>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

namespace {

bool succeeds_in_child(const std::function<bool()> &test)
{
    const pid_t child = fork();
    if (child == 0) {
        alarm(10);
        _exit(test() ? 0 : 1);
    }
    int status = -1;
    waitpid(child, &status, 0);
    return status == 0;
}

std::atomic<bool> isMaking{false}, mayEnd{false};

int slow_number()
{
    static const int number = [] {
        isMaking = true;
        while (!mayEnd)
            std::this_thread::yield();
        return 7;
    }();
    return number;
}

} // namespace

TEST_CASE("a forked child makes what another thread was making for its function")
{
    std::thread maker(slow_number);
    while (!isMaking)
        std::this_thread::yield();
    CHECK(succeeds_in_child([] {
        mayEnd = true;
        return slow_number() == 7;
    }));
    mayEnd = true;
    maker.join();
    CHECK(slow_number() == 7);
}

TEST_CASE("what tells of threads is as new in a child, and in the child's child")
{
    platform::PerProcess<int> atWork;
    {
        platform::PerProcess<int> gone;
        *gone = 1;
    }
    *atWork = 3;
    CHECK(succeeds_in_child([&] {
        const bool isNew = *atWork == 0;
        *atWork = 2;
        return isNew && succeeds_in_child([&] { return *atWork == 0; }) && *atWork == 2;
    }));
    CHECK(*atWork == 3);
}
