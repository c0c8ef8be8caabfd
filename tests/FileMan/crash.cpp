// What a compound file shows after a crash: this program records all writes to it, and puts together what the disk may
// hold when the machine stops at any moment.
//
// Up to the last wait for the disk everything is there. Of the later writes any may be missing, and one may be torn;
// the header alone is written in one piece.
#include <csignal>
#include <doctest/doctest.h>
#include <filesystem>
#include <fstream>
#include <map>
#include <random>
#include <string>
#include <sys/wait.h>
#include <unistd.h>
#include <vector>

#include "FileMan/Compound/cfb.h"
#include "disk.h"

namespace fs = std::filesystem;

namespace {

using disk::Event;
using disk::recording;

void apply(const Event &event, std::string &image, size_t bytes)
{
    if (event.kind == Event::SIZE)
        image.resize(size_t(event.place));
    if (event.kind != Event::WRITE)
        return;
    if (image.size() < size_t(event.place) + bytes)
        image.resize(size_t(event.place) + bytes);
    image.replace(size_t(event.place), bytes, event.data, 0, bytes);
}

using Content = std::map<std::u16string, std::string>;

Content read_all(const std::string &path)
{
    Content content;
    const auto file = cfb::File::open(path);
    const cfb::Storage root = file->root();
    for (const cfb::Entry &entry : root.list()) {
        std::string &text = content[entry.name];
        text.resize(size_t(entry.size));
        root.stream(entry.name).read(0, text.data(), text.size());
    }
    return content;
}

// Any change to the elements, the same for the same number.
void change(cfb::Storage root, unsigned number)
{
    std::mt19937 random(number);
    for (unsigned i = 0; i < 1 + random() % 4; ++i) {
        const std::u16string name = {u'p', char16_t(u'a' + random() % 9)};
        const bool there = root.find(name).has_value();
        if (there && random() % 5 == 0) {
            root.destroy(name);
            continue;
        }
        cfb::Stream stream = there ? root.stream(name) : root.create_stream(name);
        if (random() % 3 == 0)
            stream.resize(random() % 12000);
        const std::string text(random() % (random() % 2 ? 300 : 9000), char('A' + number % 26));
        stream.write(random() % (stream.size() + 1), text.data(), text.size());
    }
}

} // namespace

TEST_CASE("after a crash at any moment the file shows one commit or the next")
{
    const fs::path memory = "/dev/shm"; // the waits are recorded, and need not be long
    const fs::path folder =
        (fs::exists(memory) ? memory : fs::temp_directory_path()) / ("qv-crash-" + std::to_string(getpid()));
    fs::create_directories(folder);
    const std::string path = folder / "live.stg", after = folder / "after.stg";
    std::vector<Event> events;
    std::vector<size_t> commitEnd; // how many events each commit had seen
    std::vector<Content> states;
    {
        auto file = cfb::File::create(path);
        states.push_back({});
        std::ifstream made(path, std::ios::binary);
        events.push_back({Event::WRITE, 0, std::string(std::istreambuf_iterator<char>(made), {})});
        events.push_back({Event::WAIT, 0, {}});
        commitEnd.push_back(events.size());
        for (unsigned number = 1; number <= 150; ++number) {
            recording = &events;
            change(file->root(), number);
            file->commit();
            recording = nullptr;
            commitEnd.push_back(events.size());
            states.push_back(read_all(path));
        }
    }

    std::mt19937 random(1);
    std::string synced;
    size_t syncedEvents = 0, state = 0;
    int wrong = 0, crashes = 0;
    for (size_t cut = 1; cut <= events.size(); ++cut) {
        while (state + 1 < commitEnd.size() && commitEnd[state + 1] <= cut)
            ++state;
        if (events[cut - 1].kind == Event::WAIT) {
            for (; syncedEvents < cut; ++syncedEvents)
                apply(events[syncedEvents], synced, events[syncedEvents].data.size());
            continue;
        }
        for (int variant = 0; variant < 2; ++variant) {
            std::string image = synced;
            for (size_t i = syncedEvents; i < cut; ++i) {
                const size_t bytes = events[i].data.size();
                const bool isHeader = events[i].kind == Event::WRITE && events[i].place == 0;
                if (variant == 0 || random() % 3)
                    apply(events[i], image, isHeader || random() % 4 ? bytes : random() % (bytes + 1));
            }
            std::ofstream(after, std::ios::binary) << image;
            ++crashes;
            try {
                const Content found = read_all(after);
                const size_t first = state ? state - 1 : 0;
                bool known = false;
                for (size_t k = first; k < std::min(state + 2, states.size()); ++k)
                    known |= found == states[k];
                wrong += !known;
            } catch (const cfb::Error &) {
                ++wrong;
            }
        }
    }
    CHECK(crashes > 2000);
    CHECK(wrong == 0);
    fs::remove_all(folder);
}

TEST_CASE("a program that is killed while it writes leaves a whole file")
{
    const std::string path = fs::temp_directory_path() / ("qv-killed-" + std::to_string(getpid()) + ".stg");
    cfb::File::create(path)->root().create_stream(u"count").write(0, "\0", 1);
    for (int round = 0; round < 20; ++round) {
        int begun[2];
        REQUIRE(pipe(begun) == 0);
        const pid_t child = fork();
        REQUIRE(child >= 0);
        if (child == 0) {
            auto file = cfb::File::open(path);
            cfb::Stream a = file->root().find(u"a") ? file->root().stream(u"a") : file->root().create_stream(u"a");
            cfb::Stream b = file->root().find(u"b") ? file->root().stream(u"b") : file->root().create_stream(u"b");
            for (unsigned i = 0;; ++i) { // both change together
                const std::string text(3000 + i % 3 * 1000, char('a' + i % 26));
                a.resize(text.size());
                b.resize(text.size());
                a.write(0, text.data(), text.size());
                b.write(0, text.data(), text.size());
                file->commit();
                if (i == 0 && write(begun[1], "", 1) != 1)
                    _exit(1);
            }
        }
        char byte;
        CHECK(read(begun[0], &byte, 1) == 1);
        usleep(useconds_t(round * 300));
        kill(child, SIGKILL);
        waitpid(child, nullptr, 0);
        close(begun[0]);
        close(begun[1]);
        const Content found = read_all(path);
        REQUIRE(found.count(u"a"));
        CHECK(found.at(u"a") == found.at(u"b"));
    }
    fs::remove(path);
}
