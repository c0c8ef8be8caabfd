#include "Platform/named_lock.h"

#include <cstdio>
#include <doctest/doctest.h>
#include <signal.h>
#include <stdlib.h>
#include <string>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

#include "Ground/temporary_file.h"

using platform::NamedLock;

namespace {

bool taken_elsewhere(NamedLock &lock, int milliseconds)
{
    bool taken = false;
    std::thread([&] {
        const NamedLock::Hold hold(lock, milliseconds);
        taken = bool(hold);
    }).join();
    return taken;
}

// Runs in a process of its own; its answer is the process's.
template <class Work>
pid_t start(Work work)
{
    const pid_t child = fork();
    if (child == 0)
        _exit(work());
    return child;
}

int answer_of(pid_t child)
{
    int status = 0;
    waitpid(child, &status, 0);
    return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

void raise_number(const std::string &file)
{
    int number = 0;
    if (std::FILE *in = std::fopen(file.c_str(), "r")) {
        std::fscanf(in, "%d", &number);
        std::fclose(in);
    }
    if (std::FILE *out = std::fopen(file.c_str(), "w")) {
        std::fprintf(out, "%d", number + 1);
        std::fclose(out);
    }
}

} // namespace

TEST_CASE("a thread may hold a lock several times, and keeps others out until the last hold is gone")
{
    const std::string name = "/scans/a name of any length " + std::string(500, 'x');
    NamedLock lock(name), same(name);
    REQUIRE(lock.lock());
    REQUIRE(same.lock());
    lock.unlock();
    CHECK_FALSE(taken_elsewhere(lock, 20));
    same.unlock();
    CHECK(taken_elsewhere(lock, 20));
    lock.unlock(); // one too many
    CHECK(taken_elsewhere(lock, 20));

    REQUIRE(lock.lock());
    NamedLock other("another name");
    CHECK(taken_elsewhere(other, 20));
    lock.unlock();
}

TEST_CASE("threads of several processes lose no step")
{
    constexpr int STEPS = 250;
    const TemporaryFile file("UT");
    const auto raise = [&] {
        NamedLock lock("test of steps");
        for (int i = 0; i < STEPS; ++i) {
            const NamedLock::Hold hold(lock);
            if (!hold)
                return 1;
            raise_number(file.name());
        }
        return 0;
    };
    const pid_t children[] = {start(raise), start(raise)};
    std::thread one(raise), two(raise);
    one.join();
    two.join();
    for (const pid_t child : children)
        CHECK(answer_of(child) == 0);
    raise_number(file.name());
    int number = 0;
    std::FILE *in = std::fopen(file.name().c_str(), "r");
    REQUIRE(std::fscanf(in, "%d", &number) == 1);
    std::fclose(in);
    CHECK(number == 4 * STEPS + 1);
}

TEST_CASE("a killed holder frees the lock, also when it has forked meanwhile")
{
    int ready[2];
    REQUIRE(pipe(ready) == 0);
    const pid_t holder = start([&] {
        NamedLock lock("test of death");
        if (!lock.lock())
            return 1;
        const pid_t child = fork();
        if (child != 0 && write(ready[1], &child, sizeof child) != sizeof child)
            return 1;
        return pause();
    });
    pid_t child = 0;
    REQUIRE(read(ready[0], &child, sizeof child) == sizeof child);
    NamedLock lock("test of death");
    CHECK_FALSE(lock.lock(50));
    kill(holder, SIGKILL);
    CHECK(answer_of(holder) == -1);
    CHECK(lock.lock(2000));
    lock.unlock();
    kill(child, SIGKILL);
    close(ready[0]);
    close(ready[1]);
}

TEST_CASE("a child holds none of its parent's locks")
{
    NamedLock lock("test of a child");
    REQUIRE(lock.lock());
    CHECK(answer_of(start([&] { return lock.lock(20) ? 1 : 0; })) == 0);
    lock.unlock();
    CHECK(answer_of(start([&] { return lock.lock(2000) ? 0 : 1; })) == 0);
}
