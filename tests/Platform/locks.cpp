#include "Platform/locks.h"

#include <doctest/doctest.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>
#include <vector>

using namespace std::chrono_literals;

TEST_CASE("a forked child finds free what other threads of its parent hold")
{
    platform::Mutex mutex;
    platform::RecursiveMutex recursive;
    platform::Condition changed;
    bool isHeld = false, ends = false;
    std::thread holder([&] {
        const std::lock_guard first(recursive);
        std::unique_lock lock(mutex);
        isHeld = true;
        changed.notify_all();
        lock.unlock();
        lock.lock(); // held from now on, until the parent has had its children
        while (!ends) {
            lock.unlock();
            std::this_thread::yield();
            lock.lock();
        }
    });
    {
        std::unique_lock lock(mutex);
        REQUIRE(changed.wait_for(lock, 10s, [&] { return isHeld; }));
    }
    CHECK(!recursive.try_lock());
    for (int i = 0; i < 50; ++i) {
        const pid_t child = fork();
        if (child == 0) {
            alarm(5);
            int count = 0;
            for (int j = 0; j < 100; ++j) {
                const std::lock_guard one(recursive), again(recursive);
                const std::lock_guard other(mutex);
                ++count;
            }
            _exit(count == 100 ? 0 : 1);
        }
        int status = -1;
        waitpid(child, &status, 0);
        REQUIRE(status == 0);
    }
    {
        const std::lock_guard lock(mutex);
        ends = true;
    }
    holder.join();
}

TEST_CASE("threads take turns, and whoever waits for a change hears of it")
{
    constexpr int THREADS = 4, ROUNDS = 2000;
    platform::Mutex mutex;
    platform::Condition changed;
    int turn = 0, rounds = 0;
    std::vector<std::thread> threads;
    for (int mine = 0; mine < THREADS; ++mine)
        threads.emplace_back([&, mine] {
            for (int i = 0; i < ROUNDS; ++i) {
                std::unique_lock lock(mutex);
                changed.wait(lock, [&] { return turn == mine; });
                ++rounds;
                turn = (turn + 1) % THREADS;
                changed.notify_all();
            }
        });
    for (std::thread &thread : threads)
        thread.join();
    CHECK(rounds == THREADS * ROUNDS);
    std::unique_lock lock(mutex);
    CHECK(!changed.wait_for(lock, 20ms, [] { return false; }));
}
