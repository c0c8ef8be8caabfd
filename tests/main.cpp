#define DOCTEST_CONFIG_IMPLEMENT
#include <doctest/doctest.h>

#ifdef __SANITIZE_ADDRESS__

#include <chrono>
#include <filesystem>
#include <thread>

// The search for leaks at the end stumbles over threads that are just ending, as those of abandoned calls may be.
static void wait_for_ending_threads()
{
    const auto count = [] { return std::distance(std::filesystem::directory_iterator("/proc/self/task"), {}); };
    for (auto before = count() + 1; count() < before;) {
        before = count();
        std::this_thread::sleep_for(std::chrono::milliseconds(500));
    }
}

#else

static void wait_for_ending_threads() {}

#endif

int main(int argc, char **argv)
{
    const int failed = doctest::Context(argc, argv).run();
    wait_for_ending_threads();
    return failed;
}
