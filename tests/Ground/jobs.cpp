// Long work under its watchdog.
#include <algorithm>
#include <array>
#include <atomic>
#include <chrono>
#include <doctest/doctest.h>
#include <filesystem>
#include <stdexcept>
#include <thread>

#include "Ground/job_worker.h"
#include "Ground/jobs_at_work.h"
#include "Ground/last_error.h"
#include "Ground/side_by_side.h"
#include "Ground/thread_settings.h"
#include "zovapi.h"

using namespace std::chrono;

namespace {

struct Counted {
    static std::atomic<int> alive;
    Counted() { ++alive; }
    Counted(const Counted &) { ++alive; }
    ~Counted() { --alive; }
};
std::atomic<int> Counted::alive{0};

// Waits until the calls that were given up have ended.
void wait_for_abandoned()
{
    for (int i = 0; i < 1000 && abandoned_jobs(); ++i)
        std::this_thread::sleep_for(milliseconds(5));
    REQUIRE(abandoned_jobs() == 0);
}

} // namespace

TEST_CASE("a job that never returns is given up on time, twice, and the next one works")
{
    JobWorker worker;
    std::atomic<bool> end{false};
    for (int round = 1; round <= 2; ++round) {
        auto start = steady_clock::now();
        ZOVERR code = worker.run(
            [&end] { // as inside a foreign library: no stop point
                while (!end)
                    std::this_thread::sleep_for(milliseconds(1));
                return ZOV_OK;
            },
            100);
        auto took = steady_clock::now() - start;
        CHECK(code == ZOV_TIMEOUT);
        CHECK(took >= milliseconds(100));
        CHECK(took < milliseconds(10000));
        CHECK(abandoned_jobs() == round);
    }
    CHECK(worker.run([] { return ZOV_IMF_PAGE; }, 10000) == ZOV_IMF_PAGE);

    HDYNMODULE module = nullptr;
    void *entry = nullptr;
    std::filesystem::copy_file("QVApiTest.so", "QVApiStays.so", std::filesystem::copy_options::overwrite_existing);
    REQUIRE(ZovLoadModule("./QVApiStays.so", &module) == ZOV_OK);
    std::filesystem::remove("QVApiStays.so");
    REQUIRE(ZovGetModuleprocaddr(module, "answer", &entry) == ZOV_OK);
    ZovFreeModule(module);
    CHECK(reinterpret_cast<int (*)()>(entry)() == 42); // a call may still be inside: it stays

    end = true;
    wait_for_abandoned();
}

TEST_CASE("a job that is given up unwinds through its objects")
{
    JobWorker worker;
    ZOVERR code = worker.run(
        [counted = Counted()] {
            Counted local;
            for (;;) {
                stop_point();
                std::this_thread::sleep_for(milliseconds(1));
            }
            return ZOV_OK;
        },
        50);
    CHECK(code == ZOV_TIMEOUT);
    CHECK(abandoned_jobs() == 0);
    CHECK(Counted::alive == 0);
}

TEST_CASE("the host is called in its own thread, and each call starts the clock anew")
{
    for (int32_t timeout : {1000, -1}) {
        CAPTURE(timeout);
        JobWorker worker;
        std::thread::id host = std::this_thread::get_id(), inJob;
        int calls = 0;
        ZOVERR code = worker.run(
            [&] {
                inJob = std::this_thread::get_id();
                for (int i = 0; i < 5; ++i) {
                    std::this_thread::sleep_for(milliseconds(timeout / 4)); // together longer than the limit
                    report_to_host([&] {
                        calls += std::this_thread::get_id() == host;
                        return ZOV_OK;
                    });
                }
                return ZOV_OK;
            },
            timeout);
        CHECK(code == ZOV_OK);
        CHECK(calls == 5);
        CHECK((inJob == host) == (timeout == -1));
    }
}

TEST_CASE("a host can end work that is long at one step, and its answer reaches the next report")
{
    static int asked;
    for (int32_t timeout : {10000, -1}) {
        CAPTURE(timeout);
        asked = 0;
        ZOVERR next = ZOV_OK;
        const LPCALLBACKFN host = [](PROGRESSMONITOR *report) {
            return report->process != 2 || report->percent != 8 || ++asked == 3 ? ZOV_ABORTED : ZOV_OK;
        };
        const ZOVERR code = JobWorker().run(
            [&] {
                PROGRESSMONITOR step{2, 8, 0, 0, 0, nullptr};
                report_to_host(host, &step);
                while (report_again() == ZOV_OK) {}
                next = report_to_host(host, &step);
                stop_point();
                return ZOV_OK;
            },
            timeout);
        CHECK(asked == 3);
        CHECK(next == ZOV_ABORTED);
        CHECK(code == ZOV_STOPPED);
    }
}

TEST_CASE("how jobs end")
{
    JobWorker worker;
    for (int32_t timeout : {10000, -1}) {
        CAPTURE(timeout);
        int asked = 0;
        auto stopped = [&]() -> ZOVERR {
            Counted local;
            for (;;) {
                report_to_host([&] { return ++asked == 3 ? ZOV_IMG_NONE : ZOV_OK; });
                stop_point();
            }
        };
        CHECK(worker.run(stopped, timeout) == ZOV_STOPPED);
        CHECK(asked == 3);
        CHECK(Counted::alive == 0);

        CHECK(worker.run([]() -> ZOVERR { throw std::runtime_error("x"); }, timeout) == ZOV_FAULT);
        CHECK(worker.run([]() -> ZOVERR { throw ZOV_ENTRY_MISSING; }, timeout) == ZOV_ENTRY_MISSING);
        CHECK(worker.run([]() -> ZOVERR { throw std::bad_alloc(); }, timeout) == ZOV_NO_MEMORY);
        CHECK(worker.run([&]() -> ZOVERR { return worker.run([] { return ZOV_IMF_PAGE; }, timeout); }, timeout) ==
              ZOV_IMF_PAGE);
    }
    bool ran = false;
    auto run = [&] {
        ran = true;
        return ZOV_OK;
    };
    CHECK(worker.run(run, 0) == ZOV_TIMEOUT);
    CHECK(!ran);
    worker.stop();
    CHECK(worker.run(run, 1000) == ZOV_OK);
}

TEST_CASE("a job has the settings of its caller and keeps its changes to itself")
{
    JobWorker worker;
    std::vector<std::thread> callers;
    std::atomic<int> wrong{0};
    for (int32_t t = 1; t <= 4; ++t)
        callers.emplace_back([&, t] {
            ZovSetImgSlope(t);
            for (int round = 0; round < 50; ++round) {
                int32_t seen = 0;
                worker.run(
                    [&seen] {
                        ZovGetImgSlope(&seen);
                        return ZovSetImgSlope(-1);
                    },
                    10000);
                int32_t own = 0;
                ZovGetImgSlope(&own);
                wrong += seen != t || own != t;
            }
        });
    for (std::thread &caller : callers)
        caller.join();
    CHECK(wrong == 0);
}

TEST_CASE("what a job shares out has its settings, and stops with it")
{
    JobWorker worker;
    ZovSetImgSlope(7);
    int32_t seen = 0;
    bool stopped = false;
    const ZOVERR code = worker.run(
        [&] {
            std::thread(as_part_of_job([&] {
                ZovGetImgSlope(&seen);
                try {
                    for (;; std::this_thread::sleep_for(milliseconds(1)))
                        stop_point();
                } catch (const JobStopped &) {
                    stopped = true;
                }
            })).join();
            return ZOV_OK;
        },
        20);
    ZovSetImgSlope(0);
    CHECK(code == ZOV_TIMEOUT);
    wait_for_abandoned();
    CHECK(seen == 7);
    CHECK(stopped);
}

TEST_CASE("items are worked on side by side, each once, and a failure is told when all have ended")
{
    std::array<std::atomic<int>, 50> done{};
    each_beside(done.size(), [&](size_t i) { ++done[i]; });
    CHECK(std::all_of(done.begin(), done.end(), [](int times) { return times == 1; }));

    std::atomic<int> lines{0};
    in_bands(1001, [&](int first, int end) { lines += end - first; });
    CHECK(lines == 1001);

    std::atomic<bool> hasEnded{false};
    CHECK_THROWS_AS(side_by_side([] { throw std::out_of_range("beside"); },
                                 [&] {
                                     std::this_thread::sleep_for(milliseconds(5));
                                     hasEnded = true;
                                 }),
                    std::out_of_range);
    CHECK(hasEnded);
}

TEST_CASE("parts of a job may call the host at the same time: each call is made, one after the other, in its thread")
{
    constexpr int CALLS = 200;
    const std::thread::id host = std::this_thread::get_id();
    int made = 0, elsewhere = 0;
    const auto call = [&] {
        ++made;
        elsewhere += std::this_thread::get_id() != host;
    };
    JobWorker worker;
    const ZOVERR code = worker.run(
        [&] {
            each_beside(CALLS, [&](size_t) { in_host_thread(call); });
            return ZOV_OK;
        },
        10000);
    CHECK(code == ZOV_OK);
    CHECK(made == CALLS);
    CHECK(elsewhere == 0);
}

TEST_CASE("a part of no use stops by itself, and its thread goes on")
{
    std::atomic<bool> unwanted{false};
    {
        const StopsUnwanted part(unwanted);
        CHECK_NOTHROW(stop_point());
        unwanted = true;
        CHECK_THROWS_AS(stop_point(), JobStopped);
    }
    CHECK_NOTHROW(stop_point());
}

TEST_CASE("progress reaches the callbacks of the waiting thread")
{
    static std::thread::id calledIn;
    static int context;
    ZovSetCBProgMon([](PROGRESSMONITOR *) {
        calledIn = std::this_thread::get_id();
        return ZOV_IMG_NONE;
    });
    ZovSetCallback2([](PROGRESSMONITOR *record,
                       void *given) { return given == &context && record->percent == 7 ? ZOV_OK : ZOV_FAULT; },
                    &context);
    JobWorker worker;
    ZOVERR answer = ZOV_OK;
    auto report = [&answer] {
        PROGRESSMONITOR record{2, 7, 0, 0, 0, nullptr};
        return answer = apicallback(&record);
    };
    CHECK(worker.run(report, 10000) == ZOV_IMG_NONE); // the second callback had nothing against it
    CHECK(answer == ZOV_IMG_NONE);
    CHECK(calledIn == std::this_thread::get_id());

    LPCALLBACKFN inherited = nullptr;
    std::thread([&] { ZovGetCallback(&inherited); }).join();
    CHECK((inherited != nullptr));

    ZovSetCBProgMon(nullptr);
    ZovSetCallback2(nullptr, nullptr);
    CHECK(report() == ZOV_OK);
}

TEST_CASE("a thread knows its own last error, whatever others have recorded since")
{
    ZovSetError(ZOV_IMF_LINE, 7, "");
    std::thread([] { ZovSetError(ZOV_OK, 0, ""); }).join();
    int32_t detail = 0;
    CHECK(own_last_error(detail) == ZOV_IMF_LINE);
    CHECK(detail == 7);
}
