// Folders and compound storages through the classes of hosts.
#include <algorithm>
#include <csignal>
#include <fcntl.h>
#include <set>
#include <sys/file.h>
#include <sys/wait.h>
#include <unistd.h>

#include "media.h"

namespace fs = std::filesystem;

namespace {

constexpr uint32_t SHARED = FM_READ_WRITE | FM_DENY_NONE;

std::set<std::string> names_in(CFMStorage &storage, const char *pattern)
{
    std::set<std::string> names;
    char name[40];
    uint16_t kind = 0;
    bool found = false;
    for (auto code = storage.EnumFirstElement(pattern, name, sizeof name, kind, found); code == FM_OK && found;
         code = storage.EnumNextElement(name, sizeof name, kind, found))
        names.insert(name + std::string(kind == FM_STORAGE ? "/" : ""));
    return names;
}

} // namespace

TEST_CASE("elements are made, listed, renamed, moved, copied and removed in folders and compound files")
{
    const Media media;
    fs::create_directory(media / "folder");
    for (const std::string root : {"folder/", "x.stg|"}) {
        CAPTURE(root);
        const bool isFolder = root.back() == '/';
        CFMStorage storage, inner;
        CFMStream stream;
        uint32_t count, kind = 0;
        bool exists = false;
        REQUIRE(storage.Open((media / root).c_str(), SHARED) == FM_OK);
        REQUIRE(storage.CreateStream("one.txt", SHARED, stream) == FM_OK);
        CHECK(stream.Write("first", 5, count) == FM_OK);
        CHECK(stream.GetStreamType(kind) == FM_OK);
        CHECK(kind == uint32_t(FM_STREAM | (isFolder ? FM_PLAIN : FM_COMPOUND)));
        CHECK(storage.RemoveElement("one.txt") == FM_ACCESS_DENIED); // is open
        CHECK(storage.RenameElement("one.txt", "two") == FM_ACCESS_DENIED);
        CHECK(stream.Close() == FM_OK);

        REQUIRE(storage.CreateStorage("sub", SHARED, inner) == FM_OK);
        REQUIRE(inner.CreateStream("deep", SHARED, stream) == FM_OK);
        CHECK(inner.Close() == FM_OK);
        CHECK(storage.RenameElement("sub", "other") == FM_ACCESS_DENIED); // something in it is open
        CHECK(CFMStorage::Remove((media / root).c_str(), true) == FM_ACCESS_DENIED);
        CHECK(stream.Close() == FM_OK);
        REQUIRE(storage.OpenStorage("sub", SHARED, inner) == FM_OK);

        CHECK(storage.CopyElementTo("one.txt", inner, "copy") == FM_OK);
        CHECK(storage.CopyElementTo("sub", inner, "copy2") != FM_OK);
        CHECK(storage.MoveElementTo("one.txt", inner, "deep") == FM_EXISTS); // nothing is taken away
        CHECK(storage.MoveElementTo("one.txt", inner, "moved.txt") == FM_OK);
        CHECK(names_in(storage, "*.*") == std::set<std::string>{"sub/"});
        CHECK(names_in(inner, "*.*") == std::set<std::string>{"copy", "deep", "moved.txt"});
        CHECK(names_in(inner, "*").size() == (isFolder ? 3 : 2));
        CHECK(inner.IsExistingElement("deep", exists) == FM_OK);
        CHECK(exists);
        CHECK(media.read(media / (root + (isFolder ? "sub/copy" : "sub|copy"))) == "first");

        CFMStorage target, parent;
        REQUIRE(storage.CreateStorage("target", SHARED, target) == FM_OK);
        CHECK(target.CopyTo(inner) == FM_OK);
        CHECK(names_in(target, "*.*").size() == 3);
        CHECK(inner.CopyTo(storage) == FM_ACCESS_DENIED); // into itself
        CHECK(inner.GetParentStorage(parent) == FM_OK);
        CHECK(names_in(parent, "*.*") == std::set<std::string>{"sub/", "target/"}); // still there

        char name[300];
        CHECK(inner.GetStorageName(name, sizeof name) == FM_OK);
        CHECK(name == media / root + (isFolder ? "sub/" : "sub|"));
        CHECK(inner.GetStorageName(name, 5) == FM_OK);
        CHECK(std::string(name) == (media / root).substr(0, 4));
        CHECK(inner.GetLastError() == FM_BUFFER_TOO_SMALL);
        CHECK(inner.RemoveElement("copy") == FM_OK);
        CHECK(inner.RemoveElement("copy") == (isFolder ? FM_FAILED : FM_OK));
        CHECK(inner.Close() == FM_OK);
        CHECK(storage.RemoveElement("sub") == (isFolder ? FM_NOT_EMPTY : FM_OK));
    }
}

TEST_CASE("a storage that is opened again or asked for is never made anew")
{
    const Media media;
    media.write(media / "x.stg|kept", "kept");
    CFMStorage storage, inner, parent;
    CFMStream stream;
    REQUIRE(storage.Open((media / "x.stg|").c_str(), SHARED) == FM_OK);
    REQUIRE(storage.CreateStorage("sub", SHARED, inner) == FM_OK);
    REQUIRE(inner.CreateStream("s", SHARED, stream) == FM_OK);
    CHECK(inner.GetParentStorage(parent) == FM_OK);
    CFMStorage copy(inner);
    CHECK(names_in(copy, "*") == std::set<std::string>{"s"});
    CHECK(stream.GetStorage(copy) == FM_OK);
    CHECK(names_in(copy, "*") == std::set<std::string>{"s"});
    copy = storage;
    CHECK(names_in(copy, "*") == std::set<std::string>{"kept", "sub/"});
    CFMStorage other;
    CHECK(other.Open((media / "x.stg|").c_str(), FM_CREATE | SHARED) == FM_SHARE_VIOLATION); // would take all away
    CHECK(storage.CreateStream("sub", SHARED, stream) == FM_EXISTS);
    stream.Close();
    CHECK(media.read(media / "x.stg|kept") == "kept");
}

TEST_CASE("what is asked of the wrong storage is refused")
{
    const Media media;
    media.write(media / "file", "text");
    CFMStorage storage, compound((media / "x.stg|").c_str(), FM_READ | FM_DENY_NONE);
    CFMStream stream;
    const struct {
        std::string path;
        uint32_t mode;
        _FM_ERROR answer;
    } cases[] = {
        {media / "file", FM_READ, FM_INVALID_NAME},
        {media / "none/", FM_READ, FM_NOT_FOUND},
        {media / "file/", FM_READ, FM_FAILED},
        {media / "file|", FM_READ, FM_EXISTS}, // no compound file
        {media / "none|", FM_READ_WRITE | FM_CREATE_PATH, FM_NOT_FOUND},
        {media / "new|", FM_CREATE | FM_READ, FM_INVALID_FLAG},
        {media / "none/new|", FM_CREATE | FM_READ_WRITE, FM_NOT_FOUND},
        {media / "", FM_CREATE, FM_EXISTS},
        {"*memory|", FM_READ, FM_INVALID_NAME},
        {"", FM_READ, FM_NOT_FOUND},
        {"?1", FM_READ, FM_FAILED},
    };
    for (const auto &c : cases) {
        CAPTURE(c.path);
        CHECK(storage.Open(c.path.c_str(), c.mode) == c.answer);
    }
    CHECK(storage.Open((media / "new/deep/x.stg|").c_str(), FM_CREATE | FM_CREATE_PATH | FM_READ_WRITE) == FM_OK);
    CHECK_THROWS_AS(CFMStorage((media / "none/").c_str(), FM_READ), CFMError);
    CHECK(compound.CreateStream("s", SHARED, stream) == FM_ACCESS_DENIED); // open for reading
    REQUIRE(storage.Open((media / "").c_str(), SHARED) == FM_OK);
    CHECK(storage.CopyTo(compound) == FM_ACCESS_DENIED); // another medium
    CHECK(storage.MoveElementTo("file", compound, "file") == FM_ACCESS_DENIED);
    CHECK(file_text(media / "file") == "text");
    IPropertySetStorage *properties = reinterpret_cast<IPropertySetStorage *>(&storage);
    CHECK(compound.GetIPropertySetStorage(properties) == FM_OK);
    CHECK(!properties);
    bool is = false;
    CHECK(CFMStorage::IsItCompoundStorage((media / "x.stg|").c_str(), is) == FM_OK);
    CHECK(is);
    CHECK(CFMStorage::IsItCompoundStorage((media / "file|").c_str(), is) == FM_OK);
    CHECK(!is);
}

TEST_CASE("only what is an element is opened as one, and nothing that somebody holds is replaced")
{
    const Media media;
    CFMStorage storage, inner, other;
    CFMStream stream;
    uint32_t count = 0;
    REQUIRE(storage.Open((media / "x.stg|").c_str(), SHARED) == FM_OK);
    REQUIRE(storage.CreateStorage("in", SHARED, inner) == FM_OK);
    REQUIRE(storage.CreateStorage("other", SHARED, other) == FM_OK);
    for (const char *name : {"", ".", "..", "in|", "in|.", "|"}) {
        CAPTURE(name);
        CHECK(storage.OpenStream(name, SHARED, stream) == FM_INVALID_NAME);
        CHECK(storage.CreateStream(name, SHARED, stream) == FM_INVALID_NAME);
    }
    media.write(media / "x.stg|other|s", "other");
    REQUIRE(inner.CreateStream("s", FM_READ_WRITE | FM_EXCLUSIVE, stream) == FM_OK);
    CHECK(inner.CopyTo(other) == FM_ACCESS_DENIED);
    CHECK(stream.Write("kept", 4, count) == FM_OK);
    CHECK(stream.Close() == FM_OK);
    CHECK(media.read(media / "x.stg|in|s") == "kept");
    CHECK(inner.CopyTo(other) == FM_OK);
    CHECK(media.read(media / "x.stg|in|s") == "other");
}

TEST_CASE("a folder goes with all that is in it, and nothing that links lead to")
{
    const Media media;
    fs::create_directories(media / "tree/deep");
    fs::create_directory(media / "safe");
    media.write(media / "safe/file", "text");
    media.write(media / "tree/deep/file", "text");
    fs::create_directory_symlink(media / "safe", media / "tree/link");
    fs::permissions(media / "tree/deep/file", fs::perms::owner_read);
    CHECK(CFMStorage::Remove((media / "tree/").c_str(), false) == FM_ACCESS_DENIED); // protected
    CHECK(CFMStream::Remove((media / "tree/deep/file").c_str()) == FM_ACCESS_DENIED);
    CHECK(CFMStorage::Remove((media / "tree/").c_str(), true) == FM_OK);
    CHECK(!fs::exists(media / "tree"));
    CHECK(file_text(media / "safe/file") == "text");

    const fs::path before = fs::current_path();
    fs::current_path(media / "safe");
    for (const char *nothing : {"", "|"})
        CHECK(CFMStorage::Remove(nothing, true) == FM_NOT_FOUND);
    fs::current_path(before);
    CHECK(file_text(media / "safe/file") == "text");

    char name[300];
    REQUIRE(CFMStorage::GetTempStorageName(name, sizeof name) == FM_OK);
    CHECK(CFMStorage::Remove(name, true) == FM_OK); // ours alone
    CHECK(fs::exists(fs::temp_directory_path()));
}

TEST_CASE("a compound file that another program has stays as it is")
{
    const Media media;
    media.write(media / "x.stg|s", "text");
    const std::string path = media / "x.stg", before = file_text(path);
    int ready[2];
    REQUIRE(pipe(ready) == 0);
    const pid_t other = fork();
    if (other == 0) {
        flock(open(path.c_str(), O_RDONLY), LOCK_EX);
        CHECK(write(ready[1], "", 1) == 1);
        for (;;)
            pause();
    }
    char byte;
    REQUIRE(read(ready[0], &byte, 1) == 1);
    CFMStream stream;
    CHECK(stream.Open((path + "|s").c_str(), FM_READ_WRITE) == FM_SHARE_VIOLATION);
    CHECK(CFMStream::Copy((path + "|t").c_str(), (path + "|s").c_str(), 0, false) == FM_SHARE_VIOLATION);
    CHECK(CFMStream::Remove((path + "|s").c_str()) == FM_SHARE_VIOLATION);
    CFMStorage storage;
    CHECK(storage.Open((path + "|").c_str(), FM_CREATE | FM_READ_WRITE) == FM_SHARE_VIOLATION);
    CHECK(CFMStorage::Remove((path + "|").c_str(), true) == FM_SHARE_VIOLATION);
    bool exists = false; // may be asked all the same
    CHECK(CFMStream::IsExistingStream((path + "|s").c_str(), exists) == FM_OK);
    CHECK(exists);
    kill(other, SIGKILL); // a dead process holds nothing
    waitpid(other, nullptr, 0);
    close(ready[0]);
    close(ready[1]);
    CHECK(file_text(path) == before);
    CHECK(stream.Open((path + "|s").c_str(), FM_READ_WRITE) == FM_OK);
}
