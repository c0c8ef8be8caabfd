// Streams through the classes of hosts, on all media.
#include <chrono>
#include <sys/resource.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

#include "media.h"

namespace fs = std::filesystem;

namespace {

constexpr int MEDIA[] = {FM_PLAIN, FM_COMPOUND, FM_MEMORY};
constexpr uint32_t SHARED = FM_READ_WRITE | FM_DENY_NONE;

} // namespace

TEST_CASE("any order of reads, writes and seeks gives the bytes of a plain text")
{
    const Media media;
    for (const int medium : MEDIA) {
        CAPTURE(medium);
        const std::string name = media.stream(medium, "random");
        CFMStream stream(name.c_str(), FM_CREATE | FM_READ_WRITE | FM_EXCLUSIVE);
        std::string truth;
        size_t position = 0;
        std::mt19937 random(5);
        for (int step = 0; step < 3000; ++step) {
            uint32_t done = 0;
            std::string block(random() % 3000, char('a' + random() % 26));
            switch (random() % 6) {
            case 0:
            case 1:
                REQUIRE(stream.Write(block.data(), uint32_t(block.size()), done) == FM_OK);
                truth.resize(std::max(truth.size(), position + block.size()));
                truth.replace(position, block.size(), block);
                position += block.size();
                break;
            case 2: {
                const std::string expected = truth.substr(std::min(position, truth.size()), block.size());
                REQUIRE(stream.Read(block.data(), uint32_t(block.size()), done) == FM_OK);
                REQUIRE(block.substr(0, done) == expected);
                position += done;
                break;
            }
            case 3:
                position = random() % (truth.size() + 1);
                REQUIRE(stream.Seek(int32_t(position), 0, done) == FM_OK);
                REQUIRE(done == position);
                break;
            case 4: {
                const auto back = int32_t(random() % (truth.size() + 1));
                position = truth.size() - size_t(back);
                REQUIRE(stream.Seek(-back, 2, done) == FM_OK);
                REQUIRE(done == position);
                break;
            }
            default:
                if (random() % 20)
                    break;
                truth.resize(random() % 60000);
                REQUIRE(stream.SetStreamSize(uint32_t(truth.size())) == FM_OK);
                REQUIRE(stream.Seek(0, 0, done) == FM_OK);
                position = 0;
            }
        }
        CHECK(stream.Close() == FM_OK);
        CHECK(media.read(name) == truth);
        if (medium == FM_PLAIN)
            CHECK(file_text(name) == truth);

        CFMStream log(name.c_str(), FM_READ_WRITE | FM_APPEND);
        uint32_t place = 0;
        CHECK(log.Seek(0, 0, place) == FM_OK);
        CHECK(log.Write("end", 3, place) == FM_OK);
        CHECK(log.Close() == FM_OK);
        CHECK(media.read(name) == truth + "end");
    }
}

TEST_CASE("seeking before the start is refused, and 32 bits never wrap")
{
    const Media media;
    for (const int medium : MEDIA) {
        CAPTURE(medium);
        media.write(media.stream(medium, "s"), "0123456789");
        CFMStream stream(media.stream(medium, "s").c_str(), FM_READ_WRITE);
        uint32_t place = 77;
        CHECK(stream.Seek(-1, 0, place) == FM_INVALID_PARAMETER);
        CHECK(stream.Seek(-11, 2, place) == FM_INVALID_PARAMETER);
        CHECK(place == 77);
        CHECK(stream.GetLastError() == FM_INVALID_PARAMETER);
        CHECK(stream.GetLastError() == FM_OK);
        char tail[8];
        CHECK(stream.Read(tail, 8, 7, place) == FM_OK);
        CHECK(std::string(tail, place) == "789");
        CHECK(stream.Write("x", 1, 12, place) == FM_OK); // the gap is zeros
        CHECK(stream.Close() == FM_OK);
        CHECK(media.read(media.stream(medium, "s")) == std::string("0123456789\0\0x", 13));
    }
}

TEST_CASE("opens go together as their modes allow")
{
    const Media media;
    const struct {
        uint32_t first, second;
        _FM_ERROR answer;
    } cases[] = {
        {SHARED, SHARED, FM_OK},
        {SHARED, FM_CREATE, FM_ACCESS_DENIED},
        {SHARED, FM_EXCLUSIVE | FM_READ, FM_SHARE_VIOLATION},
        {FM_EXCLUSIVE | FM_READ, SHARED, FM_SHARE_VIOLATION},
        {FM_READ | FM_DENY_WRITE, FM_READ | FM_DENY_NONE, FM_OK},
        {FM_READ | FM_DENY_WRITE, SHARED, FM_SHARE_VIOLATION},
        {FM_READ | FM_DENY_WRITE, SHARED | FM_CREATE, FM_SHARE_VIOLATION}, // would empty it
        {FM_READ | FM_DENY_READ, FM_READ | FM_DENY_NONE, FM_SHARE_VIOLATION},
        {FM_READ | FM_DENY_READ, SHARED, FM_OK},
        {FM_CREATE | SHARED, FM_READ | FM_DENY_WRITE, FM_SHARE_VIOLATION},
        {SHARED, FM_READ | FM_DENY_READ, FM_SHARE_VIOLATION},
    };
    media.write(media / "a", "text");
    fs::create_symlink(media / "a", media / "link");
    for (const auto &c : cases) {
        CAPTURE(c.first);
        CAPTURE(c.second);
        CFMStream first((media / "a").c_str(), c.first), second;
        CHECK(second.Open((media / "./link").c_str(), c.second) == c.answer);
    }
    CHECK(file_text(media / "a") == ""); // emptied by the create that was allowed
    bool inUse = true;
    CHECK(CFMStream::IsInUse((media / "a").c_str(), inUse) == FM_OK);
    CHECK(!inUse);

    CFMStream inside(media.stream(FM_COMPOUND, "s").c_str(), FM_CREATE | FM_READ_WRITE), whole;
    CHECK(whole.Open((media / "x.stg").c_str(), FM_READ | FM_DENY_NONE) == FM_SHARE_VIOLATION); // its container
}

TEST_CASE("what cannot be done is answered with a code, and told")
{
    const Media media;
    CFMStream stream;
    uint32_t count = 5;
    char text[8];
    CHECK(stream.Read(text, 1, count) == FM_ACCESS_DENIED);
    CHECK(count == 5);
    CHECK(stream.Close() == FM_ACCESS_DENIED);
    CHECK(stream.Open((media / "").c_str(), FM_READ) == FM_INVALID_NAME);
    CHECK(stream.Open((media / "none").c_str(), FM_READ) == FM_NOT_FOUND);
    CHECK(stream.Open((media / "none/f").c_str(), FM_CREATE) == FM_NOT_FOUND);
    CHECK(stream.Open((media / "x.stg|none").c_str(), FM_READ) == FM_NOT_FOUND);
    CHECK(stream.Open((media / "x.stg|a/b").c_str(), FM_CREATE) == FM_INVALID_NAME);
    CHECK(stream.Open("?12345", FM_READ) == FM_NOT_FOUND);
    CHECK(stream.Open((media / "new/deep/f").c_str(), FM_CREATE_PATH | FM_READ) == FM_OK);
    CHECK(stream.Write("x", 1, count) == FM_ACCESS_DENIED);
    CHECK(fs::is_regular_file(media / "new/deep/f"));

    const CFMStream failed((media / "none").c_str(), FM_READ);
    CHECK(!failed.CFMStreamExcp::IsOpen());
    try {
        CFMStreamExcp().Open((media / "none").c_str(), FM_READ);
        FAIL("nothing was thrown");
    } catch (const CFMError &error) {
        CHECK(error.get_m_Id() == FM_NOT_FOUND);
        CHECK(std::string(error.GetLastErrorStr()) == "CNormalFile::OpenStream");
    }
}

TEST_CASE("clones and views have positions of their own")
{
    const Media media;
    for (const int medium : MEDIA) {
        CAPTURE(medium);
        media.write(media.stream(medium, "s"), "0123456789");
        CFMStream stream(media.stream(medium, "s").c_str(), FM_READ), clone, view, inner;
        uint32_t place = 0;
        char text[10];
        const auto next = [&](CFMStream &from) {
            uint32_t count = 0;
            CHECK(from.Read(text, 2, count) == FM_OK);
            return std::string(text, count);
        };
        CHECK(stream.Seek(3, 0, place) == FM_OK);
        CHECK(stream.Clone(clone) == FM_OK);
        CHECK(stream.OpenAtOffset(view) == FM_OK);
        CHECK(next(stream) == "34");
        CHECK(next(clone) == "34");
        CHECK(view.Tell(place) == FM_OK);
        CHECK(place == 0);
        CHECK(view.Seek(-1, 1, place) == FM_FAILED);
        CHECK(view.Seek(2, 0, place) == FM_OK);
        CHECK(view.OpenAtOffset(inner) == FM_OK); // from where the view stands
        CHECK(next(inner) == "56");
        CHECK(inner.Seek(0, 0, place) == FM_OK);
        CHECK(next(inner) == "56");
        CHECK(inner.GetStreamSize(place) == FM_OK);
        CHECK(place == 10);

        CFMStream byNumber(
            ("?" + std::to_string(reinterpret_cast<uintptr_t>(static_cast<CFMStreamExcp *>(&stream)))).c_str(), 0);
        CHECK(next(byNumber) == "56");
        CHECK(stream.Close() == FM_OK);
        CHECK(next(byNumber) == "78");
    }
}

TEST_CASE("an exclusive stream and its clone see what the other writes")
{
    const Media media;
    for (const int medium : MEDIA) {
        CAPTURE(medium);
        media.write(media.stream(medium, "s"), "0123456789");
        CFMStream stream(media.stream(medium, "s").c_str(), FM_READ_WRITE | FM_EXCLUSIVE), clone;
        uint32_t count;
        char text[3] = "";
        REQUIRE(stream.Clone(clone) == FM_OK);
        CHECK(clone.Read(text, 2, count) == FM_OK);
        CHECK(stream.Write("X", 1, 2, count) == FM_OK);
        CHECK(clone.Read(text, 2, count) == FM_OK);
        CHECK(std::string(text) == "X3");
    }
}

TEST_CASE("a stream copied within itself is copied as it was")
{
    const Media media;
    std::string text(300000, 0);
    for (size_t i = 0; i < text.size(); ++i)
        text[i] = char('a' + i / 1000 % 26);
    const struct {
        size_t from, to;
        uint32_t most;
    } cases[] = {{0, 100000, 200000}, {100000, 0, 200000}, {0, 300000, 50000000}, {1000, 71000, 50000000}};
    for (const int medium : {FM_PLAIN, FM_COMPOUND})
        for (const auto &c : cases) {
            CAPTURE(medium);
            CAPTURE(c.to);
            const std::string name = media.stream(medium, "s");
            media.write(name, text);
            CFMStream source(name.c_str(), SHARED), target;
            uint32_t place = 0, copied = 0;
            CHECK(source.Clone(target) == FM_OK);
            CHECK(source.Seek(int32_t(c.from), 0, place) == FM_OK);
            CHECK(target.Seek(int32_t(c.to), 0, place) == FM_OK);
            CHECK(source.CopyTo(target, c.most, copied) == FM_OK);
            const std::string part = text.substr(c.from, c.most);
            std::string wanted = text;
            wanted.resize(std::max(text.size(), c.to + part.size()));
            wanted.replace(c.to, part.size(), part);
            CHECK(copied == part.size());
            CHECK(target.Tell(place) == FM_OK);
            CHECK(place == c.to + part.size());
            source.Close();
            target.Close();
            const bool isRight = media.read(name) == wanted;
            CHECK(isRight);
        }
}

TEST_CASE("a stream that was opened for reading is not changed")
{
    const Media media;
    for (const int medium : MEDIA)
        for (const uint32_t variant : {FM_DIRECT, FM_TRANSACTED, FM_COPY_ON_WRITE}) {
            CAPTURE(medium);
            CAPTURE(variant);
            const std::string name = media.stream(medium, "s");
            media.write(name, "text");
            CFMStream stream(name.c_str(), FM_READ | variant);
            CHECK(stream.SetStreamSize(0) == FM_ACCESS_DENIED);
            CHECK(stream.Commit() == (variant == FM_TRANSACTED ? FM_ACCESS_DENIED : FM_OK));
            CHECK(stream.Close() == FM_OK);
            CHECK(media.read(name) == "text");
        }
}

TEST_CASE("memory streams keep their bytes between opens, and in place while two use them")
{
    const Media media;
    media.write("*Scan", "page");
    CHECK(media.read("*scan") == "page");
    CFMStream first("*scan", FM_READ_WRITE), second("*SCAN", FM_READ_WRITE);
    uint8_t *data = nullptr;
    uint32_t size = 0;
    CHECK(first.GetMemFilePtr(data, size) == FM_OK);
    CHECK(std::string(reinterpret_cast<char *>(data), size) == "page");
    CHECK(first.SetStreamSize(100000) == FM_NO_MEMORY);
    CHECK(CFMStream::Remove("*scan") == FM_ACCESS_DENIED);
    CHECK(second.Close() == FM_OK);
    CHECK(first.SetStreamSize(100000) == FM_OK);
    CHECK(first.Close() == FM_OK);
    CHECK(CFMStream::Remove("*scan") == FM_OK);
    CHECK(CFMStream::Remove("*scan") == FM_NOT_FOUND);
    CFMStream plain((media / "f").c_str(), FM_CREATE | FM_READ_WRITE);
    CHECK(plain.GetMemFilePtr(data, size) == FM_ACCESS_DENIED);
}

TEST_CASE("copies and moves between media carry every byte; the source goes only then")
{
    const Media media;
    std::string text(300000, 0);
    for (size_t i = 0; i < text.size(); ++i)
        text[i] = char(i * 31 + i / 255);
    for (const int from : MEDIA)
        for (const int to : MEDIA) {
            CAPTURE(from);
            CAPTURE(to);
            const std::string source = media.stream(from, "from"), target = media.stream(to, "to");
            media.write(source, text);
            for (const uint32_t mode : {0u, uint32_t(FM_COPY_ON_WRITE)}) {
                media.write(target, "old");
                CHECK(CFMStream::Copy(target.c_str(), source.c_str(), mode, true) == FM_OK);
                CHECK(media.read(target) == "old" + text);
                CHECK(CFMStream::Copy(target.c_str(), source.c_str(), mode, false) == FM_OK);
                CHECK(media.read(target) == text);
            }
            CHECK(CFMStream::Move(target.c_str(), source.c_str()) == FM_OK);
            CHECK(media.read(target) == text);
            bool exists = true;
            CHECK(CFMStream::IsExistingStream(source.c_str(), exists) == FM_OK);
            CHECK(!exists);
        }
}

TEST_CASE("an element stays whole when it is copied or moved onto itself under another name")
{
    const Media media;
    media.write(media / "a", "text");
    media.write(media / "x.stg|S", "text");
    fs::create_symlink("a", media / "link");
    fs::create_hard_link(media / "a", media / "twin");
    fs::create_directory(media / "d");
    const std::string pairs[][2] = {
        {"a", "./a"}, {"a", "link"}, {"a", "twin"}, {"a", "d/../a"}, {"x.stg|S", "x.stg|.|s"}};
    for (const auto &pair : pairs) {
        CAPTURE(pair[1]);
        CHECK(CFMStream::Copy((media / pair[1]).c_str(), (media / pair[0]).c_str(), 0, false) == FM_ACCESS_DENIED);
        CHECK(CFMStream::Move((media / pair[1]).c_str(), (media / pair[0]).c_str()) == FM_ACCESS_DENIED);
        CFMStream stream((media / pair[0]).c_str(), FM_READ);
        uint32_t copied;
        CHECK(stream.Copy((media / pair[1]).c_str(), copied, 0, false) == FM_ACCESS_DENIED);
        CHECK(stream.Close() == FM_OK);
        CHECK(media.read(media / pair[0]) == "text");
    }
}

TEST_CASE("a full disk costs neither the source nor what the target held")
{
    const Media media;
    media.write(media / "big", std::string(400000, 'b'));
    media.write(media / "old", "old");
    const pid_t child = fork();
    if (child == 0) { // this limit is for a whole process
        signal(SIGXFSZ, SIG_IGN);
        const rlimit limit{100000, 100000};
        setrlimit(RLIMIT_FSIZE, &limit);
        const bool refused = CFMStream::Copy((media / "old").c_str(), (media / "big").c_str(), 0, false) == FM_FULL &&
                             CFMStream::Copy((media / "x.stg|s").c_str(), (media / "big").c_str(), 0, false) == FM_FULL;
        _exit(refused ? 0 : 1);
    }
    int status = -1;
    waitpid(child, &status, 0);
    CHECK(status == 0);
    CHECK(file_text(media / "old") == "old");
    CHECK(file_text(media / "big").size() == 400000);
    CHECK(media.read(media / "x.stg|s") == "(none)");
    CHECK(std::distance(fs::directory_iterator(media.path), {}) == 3); // nothing left behind
}

TEST_CASE("a full disk stops one stream of a compound file, not the others")
{
    const Media media;
    const pid_t child = fork();
    if (child == 0) {
        signal(SIGXFSZ, SIG_IGN);
        const rlimit limit{100000, 100000};
        setrlimit(RLIMIT_FSIZE, &limit);
        CFMStorage storage((media / "x.stg|").c_str(), FM_CREATE | FM_READ_WRITE);
        CFMStream greedy, other, large;
        uint32_t done = 0;
        const std::string start(5000, 'a'), more(400000, 'b');
        storage.CreateStream("greedy", FM_READ_WRITE, greedy);
        greedy.Write(start.data(), uint32_t(start.size()), done);
        storage.CreateStream("large", FM_READ_WRITE, large);
        large.Write(std::string(60000, 'a').data(), 60000, done);
        bool good = storage.Commit() == FM_OK;
        good &= large.Seek(0, 0, done) == FM_OK && large.Write(more.data(), 60000, done) == FM_FULL;
        good &= greedy.Write(more.data(), uint32_t(more.size()), done) == FM_FULL;
        good &= storage.CreateStream("other", FM_READ_WRITE, other) == FM_OK && other.Write("text", 4, done) == FM_OK;
        good &= storage.Commit() == FM_OK;
        _exit(good ? 0 : 1);
    }
    int status = -1;
    waitpid(child, &status, 0);
    CHECK(status == 0);
    CHECK(media.read(media / "x.stg|greedy") == std::string(5000, 'a'));
    CHECK(media.read(media / "x.stg|large") == std::string(60000, 'a'));
    CHECK(media.read(media / "x.stg|other") == "text");
}

TEST_CASE("a stream that asks for more than a compound file holds costs the others nothing")
{
    const Media media;
    CFMStorage storage((media / "x.stg|").c_str(), FM_CREATE | FM_READ_WRITE);
    CFMStream greedy, other;
    uint32_t done = 0;
    CHECK(storage.CreateStream("greedy", FM_READ_WRITE, greedy) == FM_OK);
    CHECK(greedy.Write("text", 4, done) == FM_OK);
    CHECK(greedy.SetStreamSize(0xFFFFFFFF) == FM_FULL);
    CHECK(storage.CreateStream("other", FM_READ_WRITE, other) == FM_OK);
    CHECK(other.Write("more", 4, done) == FM_OK);
    CHECK(storage.Commit() == FM_OK);
    CHECK(std::filesystem::file_size(media / "x.stg") < 10000);
    CHECK(media.read(media / "x.stg|greedy") == "text");
}

TEST_CASE("a locked stream keeps others out: threads and processes")
{
    const Media media;
    media.write(media / "a", "text");
    const std::string path = media / "a";
    CFMStream owner(path.c_str(), SHARED), other(path.c_str(), SHARED);
    uint32_t count = 0;
    char text[4];
    CHECK(owner.Unlock() == FM_ACCESS_DENIED);
    CHECK(owner.Lock(100) == FM_OK);
    CHECK(owner.Lock(100) == FM_LOCK_VIOLATION);
    CHECK(other.Lock(100) == FM_LOCK_VIOLATION);
    CHECK(other.Read(text, 4, count) == FM_OK); // the same thread
    const std::string command = "flock -n '" + path + "' true";
    CHECK(std::system(command.c_str()) != 0);
    std::thread([&] { CHECK(other.Read(text, 4, count) == FM_ACCESS_DENIED); }).join();
    std::thread waiting([&] { CHECK(other.Read(text, 4, 0, count) == FM_OK); });
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    CHECK(owner.Close() == FM_OK); // unlocks
    waiting.join();
    CHECK(std::system(command.c_str()) == 0);
    CHECK(other.Lock(0) == FM_OK);
}

TEST_CASE("threads work side by side in one compound file, one folder and in memory")
{
    const Media media;
    const auto work = [&](int number) {
        for (int round = 0; round < 30; ++round)
            for (const int medium : MEDIA) {
                const std::string name = media.stream(medium, "s" + std::to_string(number)), copy = name + "copy";
                const std::string text(size_t(500 * number + round * 300), char('a' + round % 26));
                media.write(name, text);
                CHECK(CFMStream::Copy(copy.c_str(), name.c_str(), 0, false) == FM_OK);
                CHECK(media.read(copy) == text);
                bool exists = false;
                CHECK(CFMStream::IsExistingStream(media.stream(medium, "s0").c_str(), exists) == FM_OK);
                CHECK(CFMStream::Remove(copy.c_str()) == FM_OK);
            }
    };
    std::thread threads[4];
    for (int i = 0; i < 4; ++i)
        threads[i] = std::thread(work, i);
    for (std::thread &thread : threads)
        thread.join();
}

TEST_CASE("what is open when the file manager stops is complete, and can be closed later")
{
    const Media media;
    CFMStream inside((media / "x.stg|s").c_str(), FM_CREATE | FM_READ_WRITE), memory("*m", FM_READ_WRITE), late;
    uint32_t count;
    CHECK(inside.Write("kept", 4, count) == FM_OK);
    CHECK(FMQuit() == FM_OK);
    CHECK(FMQuit() == FM_OK);
    CHECK(late.Open((media / "f").c_str(), FM_CREATE) == FM_INTERNAL);
    CHECK(inside.Close() == FM_OK);
    CHECK(memory.Close() == FM_OK);
    CHECK(FMInit() == FM_OK);
    CHECK(FMInit() == FM_OK);
    CHECK(media.read(media / "x.stg|s") == "kept");
    CHECK(media.read("*m") == "");
}
