// Transacted and copy-on-write work: what happens stays in a copy until Commit.
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>
#include <vector>

#include "media.h"

namespace fs = std::filesystem;

namespace {

constexpr int MEDIA[] = {FM_PLAIN, FM_COMPOUND, FM_MEMORY};

// Copies lie in a folder of the test's own, so that it sees whether they go.
struct Copies : Media {
    fs::path folder = fs::temp_directory_path() / ("qv-copies-" + std::to_string(std::random_device()()));

    Copies()
    {
        fs::create_directories(folder);
        setenv("TEMP", folder.c_str(), 1);
    }
    ~Copies()
    {
        CHECK(fs::is_empty(folder));
        unsetenv("TEMP");
        fs::remove_all(folder);
    }
};

void put(CFMStream &stream, const std::string &text)
{
    uint32_t done = 0;
    CHECK(stream.SetStreamSize(0) == FM_OK);
    CHECK(stream.Write(text.data(), uint32_t(text.size()), done) == FM_OK);
}

std::string content(CFMStream &stream)
{
    uint32_t size = 0, done = 0;
    CHECK(stream.GetStreamSize(size) == FM_OK);
    std::string text(size, 0);
    CHECK(stream.Read(text.data(), size, 0, done) == FM_OK);
    return text.substr(0, done);
}

// The places of a small compound file's directory records, in their order.
std::vector<size_t> records_of(const std::string &bytes)
{
    constexpr size_t SECTOR = 512, RECORD = 128;
    const auto number = [&](size_t at) {
        uint32_t value;
        std::memcpy(&value, &bytes.at(at), sizeof value);
        return value;
    };
    std::vector<size_t> places;
    for (uint32_t sector = number(48); sector < 128; sector = number((number(76) + 1) * SECTOR + 4 * sector))
        for (size_t i = 0; i < SECTOR / RECORD; ++i)
            places.push_back((sector + 1) * SECTOR + i * RECORD);
    return places;
}

} // namespace

TEST_CASE("a stream changes at Commit, and not before")
{
    const Copies media;
    for (const uint32_t variant : {FM_TRANSACTED, FM_COPY_ON_WRITE})
        for (const int medium : MEDIA) {
            CAPTURE(variant);
            CAPTURE(medium);
            const std::string name = media.stream(medium, "s");
            const bool isTransacted = variant == FM_TRANSACTED;
            media.write(name, "old text");
            CFMStream stream(name.c_str(), FM_READ_WRITE | variant), clone;
            uint32_t place = 0;
            char two[2];
            CHECK(stream.Read(two, 2, place) == FM_OK);
            CHECK(stream.Write("NEW", 3, place) == FM_OK);
            CHECK(stream.Tell(place) == FM_OK);
            CHECK(place == 5);
            CHECK(content(stream) == "olNEWext");
            CHECK(stream.Clone(clone) == (isTransacted ? FM_OK : FM_ACCESS_DENIED));
            if (isTransacted) {
                CHECK(content(clone) == "olNEWext"); // the same copy
                CHECK(stream.Seek(5, 0, place) == FM_OK);
                CHECK(stream.OpenAtOffset(clone) == FM_OK);
                CHECK(clone.Read(two, 2, 0, place) == FM_OK);
                CHECK(std::string(two, 2) == "ex");
            }
            clone.Close();
            CHECK(stream.Revert() == FM_OK);
            CHECK(content(stream) == "old text");
            put(stream, "committed");
            CHECK(stream.Commit() == FM_OK);
            put(stream, "lost");
            CHECK(stream.Close() == FM_OK);
            CHECK(media.read(name) == "committed");

            CHECK(stream.Open(name.c_str(), FM_CREATE | FM_READ_WRITE | variant) == FM_OK);
            CHECK(content(stream) == "");
            put(stream, "newer");
            CHECK(stream.Close() == FM_OK);
            CHECK(media.read(name) == "committed");

            const std::string made = media.stream(medium, "made");
            CHECK(stream.Open(made.c_str(), FM_CREATE | FM_READ_WRITE | variant) == FM_OK);
            put(stream, "made");
            bool exists = false;
            CHECK(CFMStream::IsExistingStream(made.c_str(), exists) == FM_OK);
            CHECK(exists == !isTransacted);
            CHECK(stream.Commit() == FM_OK);
            CHECK(stream.Close() == FM_OK);
            CHECK(media.read(made) == "made");
            CHECK(CFMStream::Remove(made.c_str()) == FM_OK);

            CFMStream other(name.c_str(), FM_READ | FM_DENY_NONE);
            CHECK(stream.Open(name.c_str(), FM_READ | variant) == FM_ACCESS_DENIED); // must be alone
            other.Close();
            CHECK(stream.Open(name.c_str(), FM_READ | variant | FM_DENY_NONE) == FM_SHARE_VIOLATION);
        }
}

TEST_CASE("copies of a process that was killed go when the next one makes some")
{
    const Copies media;
    media.write(media / "s", "text");
    const auto work = [&] { return CFMStream((media / "s").c_str(), FM_READ_WRITE | FM_TRANSACTED); };
    const pid_t killed = fork();
    if (killed == 0) {
        const CFMStream stream = work();
        raise(SIGKILL);
    }
    waitpid(killed, nullptr, 0);
    CHECK(!fs::is_empty(media.folder));
    {
        const CFMStream stream = work();
        CHECK(std::distance(fs::directory_iterator(media.folder), {}) == 1);
    }
    CHECK(fs::is_empty(media.folder));
}

TEST_CASE("clones of a transacted stream take back what either has committed")
{
    const Copies media;
    for (const int medium : MEDIA) {
        CAPTURE(medium);
        const std::string name = media.stream(medium, "s");
        media.write(name, "old");
        CFMStream stream(name.c_str(), FM_READ_WRITE | FM_TRANSACTED), clone;
        REQUIRE(stream.Clone(clone) == FM_OK);
        put(stream, "committed");
        CHECK(stream.Commit() == FM_OK);
        put(clone, "lost");
        CHECK(clone.Revert() == FM_OK);
        CHECK(content(stream) == "committed");
        CHECK(clone.Commit() == FM_OK); // has nothing to bring back
        CHECK(stream.Close() == FM_OK);
        CHECK(clone.Close() == FM_OK);
        CHECK(media.read(name) == "committed");
        media.write(name, std::string(100000, 'x')); // grows: nobody has it any more
    }
}

TEST_CASE("a transacted compound file or storage changes as a whole")
{
    const Copies media;
    media.write(media / "x.stg|kept", "kept");
    CFMStorage made((media / "x.stg|sub|").c_str(), FM_CREATE | FM_READ_WRITE);
    made.Close();
    media.write(media / "x.stg|sub|old", "old");
    for (const std::string root : {"x.stg|", "x.stg|sub|", "new.stg|", "x.stg|new|"}) {
        CAPTURE(root);
        const std::string path = media / root;
        const bool isNew = root.find("new") != std::string::npos;
        CFMStorage storage;
        CFMStream stream;
        REQUIRE(storage.Open(path.c_str(), FM_READ_WRITE | FM_TRANSACTED | (isNew ? FM_CREATE : 0)) == FM_OK);
        if (!isNew)
            CHECK(storage.RemoveElement(root == "x.stg|" ? "kept" : "old") == FM_OK);
        REQUIRE(storage.CreateStream("added", FM_READ_WRITE, stream) == FM_OK);
        char name[300];
        CHECK(stream.GetStreamName(name, sizeof name) == FM_OK);
        CHECK(name == path + "added");
        put(stream, "added");
        CHECK(stream.Close() == FM_OK);
        CHECK(storage.Commit() == FM_OK);
        CHECK(storage.RemoveElement("added") == FM_OK);
        CHECK(media.read(path + "added") == "added");
        CHECK(storage.Revert() == FM_OK);
        REQUIRE(storage.OpenStream("added", FM_READ_WRITE, stream) == FM_OK);
        CHECK(content(stream) == "added");
        put(stream, "lost");
        CHECK(storage.Close() == FM_OK);
        CHECK(stream.Close() == FM_OK); // still had its copy
        CHECK(media.read(path + "added") == "added");
        bool exists = true;
        CHECK(CFMStream::IsExistingStream((path + (root == "x.stg|" ? "kept" : "old")).c_str(), exists) == FM_OK);
        CHECK(!exists);
    }
    CHECK(media.read(media / "x.stg|sub|added") == "added");
    CFMStorage folder;
    CHECK(folder.Open((media / "").c_str(), FM_READ_WRITE | FM_TRANSACTED) == FM_ACCESS_DENIED);
}

TEST_CASE("storages keep their class ids in commits and copies, and no free record stands before a used one")
{
    const Copies media;
    const std::string file = media / "x.stg", copy = media / "y.stg", ID = "0123456789abcdef";
    for (const char *name : {"|a", "|b", "|c", "|d", "|e"})
        media.write(file + name, name);
    CFMStorage storage((file + "|").c_str(), FM_READ_WRITE), inner;
    CHECK(storage.CreateStorage("inner", FM_READ_WRITE, inner) == FM_OK);
    inner.Close();
    storage.Close();
    std::string bytes = file_text(file);
    for (const size_t record : records_of(bytes))
        if (bytes[record + 66] == 1 || bytes[record + 66] == 5) // a storage, or the root
            bytes.replace(record + 80, ID.size(), ID);
    std::ofstream(file, std::ios::binary) << bytes;

    CHECK(storage.Open((file + "|").c_str(), FM_READ_WRITE | FM_TRANSACTED) == FM_OK);
    CHECK(storage.RemoveElement("a") == FM_OK);
    CHECK(storage.Commit() == FM_OK);
    CHECK(storage.Close() == FM_OK);
    {
        CFMStorage from((file + "|").c_str(), FM_READ), to((copy + "|").c_str(), FM_CREATE | FM_READ_WRITE);
        CHECK(to.CopyTo(from) == FM_OK);
    }
    for (const std::string &name : {file, copy}) {
        bytes = file_text(name);
        std::string types;
        for (const size_t record : records_of(bytes)) {
            types += char('0' + bytes[record + 66]);
            if (types.back() == '1' || types.back() == '5')
                CHECK(bytes.substr(record + 80, ID.size()) == ID);
        }
        const size_t used = types.find('0');
        CHECK(used == 6);
        CHECK(types.find_first_not_of('0', used) == std::string::npos);
    }
}

TEST_CASE("a compound file that is protected against writing is not opened for it")
{
    const Media media;
    const std::string file = media / "x.stg";
    fs::permissions(media.path, fs::perms::all);
    fs::permissions(file, fs::perms(0444));
    const pid_t user = fork();
    if (user == 0) {
        const bool isRoot = geteuid() == 0; // who may write everything
        CFMStorage storage;
        bool right = !isRoot || setuid(65534) == 0;
        for (const uint32_t variant : {FM_DIRECT, FM_TRANSACTED})
            right = right && storage.Open((file + "|").c_str(), FM_READ_WRITE | variant) == FM_ACCESS_DENIED;
        _exit(right && storage.Open((file + "|").c_str(), FM_READ) == FM_OK ? 0 : 1);
    }
    int status = -1;
    waitpid(user, &status, 0);
    CHECK(status == 0);
}

TEST_CASE("a copy-on-write storage keeps the copies of its streams until Commit")
{
    const Copies media;
    fs::create_directories(media / "folder/sub");
    CFMStorage((media / "x.stg|sub|").c_str(), FM_CREATE | FM_READ_WRITE).CFMStorageExcp::Close();
    for (const std::string root : {"folder/", "x.stg|"}) {
        CAPTURE(root);
        const bool isFolder = root == "folder/";
        const std::string path = media / root, deep = path + (isFolder ? "sub/deep" : "sub|deep");
        media.write(path + "one", "one");
        media.write(path + "two", "two");
        media.write(deep, "deep");
        CFMStorage storage(path.c_str(), FM_READ_WRITE | FM_COPY_ON_WRITE), sub;
        CFMStream stream;
        constexpr uint32_t IN_COPY = FM_READ_WRITE | FM_IN_COPY;
        REQUIRE(storage.OpenStream("one", IN_COPY, stream) == FM_OK);
        CHECK(content(stream) == "one");
        put(stream, "ONE");
        CHECK(stream.Close() == FM_OK);
        CHECK(media.read(path + "one") == "one");
        REQUIRE(storage.OpenStorage("sub", FM_READ_WRITE, sub) == FM_OK);
        REQUIRE(sub.OpenStream("deep", IN_COPY, stream) == FM_OK);
        put(stream, "DEEP");
        CHECK(stream.Close() == FM_OK);
        CHECK(media.read(deep) == "deep");
        CFMStream other;
        uint32_t count = 0;
        REQUIRE(storage.OpenStream("two", IN_COPY | FM_DENY_NONE, stream) == FM_OK);
        REQUIRE(storage.OpenStream("two", IN_COPY | FM_DENY_NONE, other) == FM_OK);
        CHECK(stream.Write("T", 1, count) == FM_OK);
        CHECK(other.Write("O", 1, 2, count) == FM_OK); // into the same copy
        CHECK(content(stream) == "TwO");
        other.Close();
        REQUIRE(storage.OpenStream("one", IN_COPY, stream) == FM_OK); // finds its copy again
        CHECK(content(stream) == "ONE");
        if (!isFolder) { // compound files are searched by path too
            CFMStream byPath(deep.c_str(), IN_COPY);
            CHECK(content(byPath) == "DEEP");
        }
        CHECK(storage.RemoveElement("two") == FM_NOT_WITH_COPY);
        CHECK(storage.RenameElement("two", "three") == FM_NOT_WITH_COPY);
        CHECK(storage.Revert() == FM_OK);
        CHECK(content(stream) == "one");
        put(stream, "ONE!");
        CHECK(storage.Commit() == FM_OK);
        CHECK(media.read(path + "one") == "ONE!");
        CHECK(media.read(path + "two") == "two");
        CHECK(media.read(deep) == "deep");
        CHECK(stream.Revert() == FM_OK);
        CHECK(content(stream) == "ONE!");
    }
}

TEST_CASE("a commit that fails leaves the element as it was")
{
    const Copies media;
    media.write(media / "x.stg|s", "old");
    media.write(media / "x.stg|other", "other");
    CFMStorage storage((media / "x.stg|").c_str(), FM_READ_WRITE | FM_TRANSACTED);
    CFMStream stream;
    REQUIRE(storage.CreateStream("s", FM_READ_WRITE, stream) == FM_OK);
    put(stream, std::string(300000, 'n'));
    stream.Close();
    CHECK(std::system(("cp '" + (media / "x.stg") + "' '" + (media / "before") + "'").c_str()) == 0);
    REQUIRE(fs::exists(media / "before"));
    // A limit on the size of files stands for a full disk.
    rlimit limit{};
    getrlimit(RLIMIT_FSIZE, &limit);
    const rlim_t usual = limit.rlim_cur;
    std::signal(SIGXFSZ, SIG_IGN);
    limit.rlim_cur = 100000;
    setrlimit(RLIMIT_FSIZE, &limit);
    const _FM_ERROR code = storage.Commit();
    limit.rlim_cur = usual;
    setrlimit(RLIMIT_FSIZE, &limit);
    CHECK(code == FM_FULL);
    CHECK(media.read(media / "x.stg|s") == "old");
    CHECK(storage.Commit() == FM_OK); // there is room again
    CHECK(storage.Close() == FM_OK);
    CHECK(media.read(media / "x.stg|s").size() == 300000);
}
