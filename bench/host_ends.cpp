// Programs that end while one of their threads works: at a random moment of each kind of long work, by exit(), by leaving
// main(), or after ZovQuit(). None may crash, and none may take more than two seconds longer.
//
//   bench_host_ends [PROGRAMS [WORK]]    500 of all kinds
//
// The last kind of work, "workers", is one host that forks twice as many of them while it has files open (host_workers.h).
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <map>
#include <random>
#include <sys/wait.h>
#include <thread>

#include "host_workers.h"

using namespace host;

namespace {

constexpr int KINDS = 3, PATIENCE = 2; // seconds

// Ends as `kind` says, `microseconds` after the work has begun.
int be_a_program(const Work &work, int kind, int microseconds)
{
    make_folder();
    make_files();
    const HIMG page = work.page();
    std::thread([&] {
        reset_settings();
        for (uint64_t result = 0;;)
            work.work(page, result);
    }).detach();
    std::this_thread::sleep_for(std::chrono::microseconds(microseconds));
    dprintf(STDOUT_FILENO, "%s\n", folder.c_str()); // from here on time counts
    if (kind == 1)
        ZovQuit();
    if (kind == 2)
        return 0;
    exit(0);
}

struct Count {
    int programs = 0, crashed = 0, late = 0, silent = 0;
    double longest = 0; // seconds
};

void watch(const std::string &self, const Work &work, int kind, int microseconds, Count &count)
{
    const std::string command = "exec timeout -s KILL 30 " + self + " - " + work.name + ' ' + std::to_string(kind) +
                                ' ' + std::to_string(microseconds) + " 2>/dev/null";
    std::FILE *output = popen(command.c_str(), "r");
    char its[256] = "";
    ++count.programs;
    count.silent += !std::fgets(its, sizeof its, output);
    const auto before = std::chrono::steady_clock::now();
    const int status = pclose(output);
    const double seconds = std::chrono::duration<double>(std::chrono::steady_clock::now() - before).count();
    count.longest = std::max(count.longest, seconds);
    const bool isLate = seconds > PATIENCE + .5;
    count.late += isLate;
    count.crashed += status != 0;
    if (isLate || status != 0)
        std::printf("%s, kind %d, after %d us: status %d, %.2f s\n", work.name, kind, microseconds, status, seconds);
    its[std::strcspn(its, "\n")] = '\0';
    if (*its)
        fs::remove_all(its);
}

} // namespace

int main(int count, char **arguments)
{
    const std::vector<std::string> given(arguments + 1, arguments + count);
    if (given.size() == 4 && given[0] == "-") {
        for (const Work &work : WORKS)
            if (work.name == given[1])
                return be_a_program(work, std::stoi(given[2]), std::stoi(given[3]));
        return 1;
    }
    if (given.size() == 2 && given[0] == "--workers") {
        make_folder();
        int workerFaults = 1;
        try {
            workerFaults = WorkersAndFiles().run(std::stoi(given[1]));
        } catch (const WorkerEnds &) { // this is a worker
            return 0;
        }
        fs::current_path("/");
        fs::remove_all(folder);
        return workerFaults != 0;
    }
    const int programs = given.empty() ? 500 : std::stoi(given[0]);
    const std::string self = fs::canonical("/proc/self/exe");
    std::mt19937 random(7);
    int faults = 0;
    for (const Work &work : WORKS) {
        if (given.size() > 1 && given[1] != work.name)
            continue;
        Count all;
        for (int i = 0; i < std::max(1, programs / int(given.size() > 1 ? 1 : WORKS.size())); ++i)
            watch(self, work, i % KINDS, int(random() % 400000), all);
        std::printf("%-10s %d programs: %d crashed, %d late, longest end %.2f s\n", work.name, all.programs,
                    all.crashed, all.late, all.longest);
        std::fflush(stdout);
        faults += all.crashed + all.late + all.silent;
    }
    if (given.size() < 2 || given[1] == "workers")
        faults += std::system((self + " --workers " + std::to_string(2 * programs)).c_str()) != 0;
    return faults != 0;
}
