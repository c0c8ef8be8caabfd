// Hosts in containers that allow few threads.
#include <atomic>
#include <cerrno>
#include <climits>
#include <dlfcn.h>
#include <doctest/doctest.h>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <pthread.h>
#include <random>
#include <string>

#include "zovapi.h"

namespace fs = std::filesystem;

namespace {
std::atomic<int> threadsLeft{INT_MAX};
}

// All threads of the program begin here.
extern "C" __attribute__((visibility("default"))) int
pthread_create(pthread_t *thread, const pthread_attr_t *attributes, void *(*work)(void *), void *argument)
{
    static const auto create = reinterpret_cast<decltype(&pthread_create)>(dlsym(RTLD_NEXT, "pthread_create"));
    return --threadsLeft < 0 ? EAGAIN : create(thread, attributes, work, argument);
}

TEST_CASE("pages are read by the threads that there are, or by the host's own")
{
    const fs::path folder = fs::temp_directory_path() / ("qv-threads-" + std::to_string(std::random_device()()));
    fs::create_directories(folder);
    const std::string document = folder / "page.txt", file = QV_TEST_DATA "/page.tif";
    std::string expected;
    for (const int threads : {INT_MAX, 0, 1, 3, 9}) {
        CAPTURE(threads);
        threadsLeft = threads;
        const ZOVERR started = ZovInit(0);
        CHECK((started == ZOV_OK || started == ZOV_INIT_WARNING));
        ZovSetImgSource(IMG_SOURCE_FILE);
        ZovSetImgFileName(file.c_str());
        ZovSetTextFormat("Text - Standard");
        CHECK(ZovProcessPages(document.c_str(), nullptr, nullptr) == ZOV_OK);
        std::ifstream in(document, std::ios::binary);
        const std::string text(std::istreambuf_iterator<char>(in), {});
        expected = expected.empty() ? text : expected;
        CHECK(text.size() > 20);
        CHECK(text == expected);
        setenv("TEMP", folder.c_str(), 1);
        ZovSetImgFileName(file.c_str());
        CHECK(ZovProcessPagesEx(nullptr, nullptr, nullptr) == ZOV_OK);
        unsetenv("TEMP");
        ZovSetDefaults();
        CHECK(ZovQuit() == ZOV_OK);
        CHECK(threadsLeft < (threads ? threads : 0)); // more were asked for
    }
    threadsLeft = INT_MAX;
    CHECK(std::distance(fs::directory_iterator(folder), {}) == 6); // a result of each row of files
    fs::remove_all(folder);
}
