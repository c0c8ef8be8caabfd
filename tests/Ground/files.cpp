// Files behind handles, beside the C library's own streams.
#include <cstdio>
#include <doctest/doctest.h>
#include <fstream>
#include <random>
#include <signal.h>
#include <sstream>
#include <string>
#include <sys/stat.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>
#include <vector>

#include "Ground/file_layer.h"
#include "Ground/replace_file.h"
#include "Ground/temporary_file.h"
#include "zovcore.h"
#include "zovfile.h"

namespace {

std::string content_of(const std::string &name)
{
    std::ifstream file(name, std::ios::binary);
    std::ostringstream bytes;
    bytes << file.rdbuf();
    return bytes.str();
}

void write_file(const std::string &name, const std::string &text) { std::ofstream(name, std::ios::binary) << text; }

std::string read_all(uint32_t file)
{
    uint32_t size = 0, got = 0;
    REQUIRE(ZovGetFileSize(file, &size) == ZOV_OK);
    std::string bytes(size, 0);
    REQUIRE(ZovSeek(file, 0, ZOV_FROM_START) == ZOV_OK);
    REQUIRE(ZovRead(file, bytes.data(), size, &got) == ZOV_OK);
    REQUIRE(got == size);
    return bytes;
}

struct Folder {
    std::string path = "files_test_XXXXXX";
    Folder()
    {
        REQUIRE(mkdtemp(path.data()));
        path += '/';
    }
    ~Folder()
    {
        ZovRemove((path + "*").c_str());
        rmdir(path.c_str());
    }
};

} // namespace

TEST_CASE("any sequence of operations leaves what it leaves in an ordinary stream")
{
    std::mt19937 random(1);
    auto below = [&](int limit) { return static_cast<int>(random() % limit); };
    for (int round = 0; round < 30; ++round) {
        TemporaryFile name("seq");
        uint32_t files[2];
        REQUIRE(ZovOpen(name.name().c_str(), ZOV_READ_WRITE_CREATE, &files[0]) == ZOV_OK);
        REQUIRE(ZovOpen("*sequence", ZOV_READ_WRITE_CREATE, &files[1]) == ZOV_OK);
        FILE *stream = std::tmpfile();
        for (int step = 0; step < 300; ++step) {
            int count = below(4) ? below(200) : below(70000);
            int origin = below(3), offset = below(3000) - 1000, operation = below(3);
            long before = std::ftell(stream);
            std::vector<char> out(count + 1), expected(count + 1);
            for (char &byte : out)
                byte = static_cast<char>(random());
            size_t done = 0;
            int moved = 0;
            if (operation == 0)
                done = std::fwrite(out.data(), 1, count, stream);
            else if (operation == 1)
                done = std::fread(expected.data(), 1, count, stream);
            else
                moved = std::fseek(stream, offset, origin);
            std::fseek(stream, 0, SEEK_CUR); // a stream wants this between reading and writing
            for (uint32_t file : files) {
                CAPTURE(round);
                CAPTURE(step);
                CAPTURE(file);
                uint32_t position = 0, part = 0;
                REQUIRE(ZovTell(file, &position) == ZOV_OK);
                REQUIRE(position == before);
                if (operation == 0) {
                    REQUIRE(ZovWrite(file, out.data(), count, &part) == ZOV_OK);
                    REQUIRE(part == done);
                } else if (operation == 1) {
                    std::vector<char> in(count + 1);
                    REQUIRE(ZovRead(file, in.data(), count, &part) == ZOV_OK);
                    REQUIRE(part == done);
                    REQUIRE(in == expected);
                } else {
                    REQUIRE(ZovSeek(file, offset, origin) == (moved ? ZOV_FILE_SEEK : ZOV_OK));
                }
            }
        }
        std::fseek(stream, 0, SEEK_END);
        std::string expected(std::ftell(stream), 0);
        std::rewind(stream);
        REQUIRE(std::fread(expected.data(), 1, expected.size(), stream) == expected.size());
        std::fclose(stream);
        CHECK(read_all(files[0]) == expected);
        CHECK(read_all(files[1]) == expected);
        ZovClose(files[0]);
        ZovRemove("*sequence");
    }
}

TEST_CASE("a file that is read ahead shows what another handle writes")
{
    TemporaryFile name("two");
    write_file(name.name(), "old text");
    uint32_t reader, writer, got;
    char text[9] = "";
    REQUIRE(ZovOpen(name.name().c_str(), ZOV_READ, &reader) == ZOV_OK);
    REQUIRE(ZovOpen(name.name().c_str(), ZOV_WRITE_CREATE, &writer) == ZOV_OK);
    REQUIRE(ZovRead(reader, text, 1, &got) == ZOV_OK);
    REQUIRE(ZovWriteString(writer, "new") == ZOV_OK);
    REQUIRE(ZovRead(reader, text + 1, 7, &got) == ZOV_OK);
    CHECK(std::string(text) == "oew text");
    ZovClose(reader);
    ZovClose(writer);
}

TEST_CASE("files in memory")
{
    uint32_t file, got, size;
    char text[32] = "";
    void *data;

    REQUIRE(ZovOpen("*scans/kept", ZOV_WRITE_CREATE, &file) == ZOV_OK);
    CHECK(ZovRead(file, text, 1, &got) == ZOV_FILE_READ);
    REQUIRE(ZovWriteString(file, "content") == ZOV_OK);
    ZovClose(file);
    REQUIRE(ZovOpen("*scans/kept", ZOV_READ, &file) == ZOV_OK);
    CHECK(ZovWriteString(file, "x") == ZOV_FILE_WRITE);
    CHECK(read_all(file) == "content");
    CHECK(ZovGetMemFilePtr("*scans/kept", &data, &size) == ZOV_OK);
    CHECK(std::string(static_cast<char *>(data), size) == "content");
    ZovRemove("*scans/kept");
    CHECK(ZovGetMemFilePtr("*scans/kept", &data, &size) == ZOV_FILE_ACCESS);
    CHECK(ZovOpen("*scans/kept", ZOV_READ, &file) == ZOV_FILE_OPEN);
    CHECK(ZovOpen("*scans/kept", ZOV_READ_WRITE, &file) == ZOV_FILE_OPEN);

    const char memory[] = "0123456789 and more";
    std::string name = '*' + std::to_string(reinterpret_cast<uintptr_t>(memory)) + ",10";
    REQUIRE(ZovOpen(name.c_str(), ZOV_READ, &file) == ZOV_OK);
    CHECK(ZovRead(file, text, 20, &got) == ZOV_OK);
    CHECK(std::string(text, got) == "0123456789");
    ZovClose(file);
    CHECK(ZovGetMemFilePtr(name.c_str(), &data, &size) == ZOV_FILE_ACCESS);
}

TEST_CASE("each opening of a file in memory has a place of its own")
{
    std::string bytes(100000, 0);
    for (size_t i = 0; i < bytes.size(); ++i)
        bytes[i] = char(i * i >> 7);
    uint32_t kept = 0, reader = 0, got = 0;
    REQUIRE(ZovOpen("*shared", ZOV_WRITE_CREATE, &kept) == ZOV_OK);
    REQUIRE(ZovWrite(kept, bytes.data(), uint32_t(bytes.size()), nullptr) == ZOV_OK);
    const std::string view = '*' + std::to_string(reinterpret_cast<uintptr_t>(bytes.data())) + ",100000";
    std::vector<std::thread> threads;
    std::vector<int> wrong(8);
    for (int t = 0; t < 8; ++t)
        threads.emplace_back([&, t] {
            for (int round = 0; round < 50; ++round) {
                std::string read(bytes.size(), 0);
                uint32_t file = 0, done = 0;
                wrong[t] += ZovOpen(t % 2 ? "*shared" : view.c_str(), ZOV_READ, &file) != ZOV_OK;
                for (size_t at = 0; at < read.size(); at += done = 1000)
                    ZovRead(file, read.data() + at, 1000, &done);
                wrong[t] += read != bytes;
                ZovClose(file);
            }
        });
    for (int round = 0; round < 50; ++round) // it grows meanwhile
        CHECK(ZovWrite(kept, bytes.data(), uint32_t(bytes.size()), nullptr) == ZOV_OK);
    for (std::thread &thread : threads)
        thread.join();
    for (int count : wrong)
        CHECK(count == 0);

    char text[8] = "";
    REQUIRE(ZovOpen("*shared", ZOV_READ, &reader) == ZOV_OK);
    ZovClose(kept);
    {
        FileReplacement file("*shared");
        REQUIRE(file.open() == ZOV_OK);
        REQUIRE(ZovWriteString(file.handle(), "new") == ZOV_OK);
        REQUIRE(file.commit() == ZOV_OK);
    }
    CHECK(ZovRead(reader, text, 7, &got) == ZOV_OK); // the old one
    CHECK(std::string(text) == bytes.substr(0, 7).c_str());
    ZovClose(reader);
    REQUIRE(ZovOpen("*shared", ZOV_READ, &reader) == ZOV_OK);
    CHECK(read_all(reader) == "new");
    ZovRemove("*shared");
}

TEST_CASE("text lines end alike, whatever system wrote them")
{
    uint32_t file;
    REQUIRE(ZovOpen("*lines", ZOV_READ_WRITE_CREATE, &file) == ZOV_OK);
    ZovWriteString(file, "ab\r\n\ncd\r\nlong line\nlast");
    ZovSeek(file, 0, ZOV_FROM_START);
    std::string lines;
    char line[6];
    while (ZovReadTextLine(line, sizeof line, file))
        lines += std::string(line) + '|';
    CHECK(lines == "ab\n|\n|cd\n|long |line\n|last\n|");
    ZovRemove("*lines");
}

TEST_CASE("what cannot be opened says why, and the host may ask for another attempt")
{
    uint32_t file;
    struct Case {
        const char *name;
        int32_t mode;
        ZOVERR code;
    } cases[] = {{"no such file", ZOV_READ, ZOV_FILE_NOT_FOUND},
                 {"no such folder/file", ZOV_READ_WRITE_CREATE, ZOV_FILE_NOT_FOUND},
                 {"/", ZOV_READ, ZOV_FILE_ACCESS},
                 {"any", 3, ZOV_FILE_MODE},
                 {"any", 4, ZOV_FILE_MODE}};
    for (const Case &c : cases) {
        CAPTURE(c.name);
        CHECK(ZovOpen(c.name, c.mode, &file) == c.code);
        char text[64];
        CHECK(ZovGetLastError(nullptr, text, sizeof text) == c.code);
        CHECK(std::string(text) == c.name);
    }

    static int asked = 0;
    ZovSetErrorCallback([](int32_t) -> int32_t { return ++asked < 3; });
    CHECK(ZovOpen("no such file", ZOV_READ, &file) == ZOV_FILE_NOT_FOUND);
    ZovSetErrorCallback(nullptr);
    CHECK(asked == 3);
}

TEST_CASE("there are 49 handles, and no two threads get one")
{
    Folder folder;
    std::vector<std::thread> threads;
    std::vector<int> wrong(8);
    for (int t = 0; t < 8; ++t)
        threads.emplace_back([&, t] {
            std::string name = folder.path + std::to_string(t), text = "text of thread " + std::to_string(t);
            for (int round = 0; round < 200; ++round) {
                uint32_t file = 0, got = 0;
                std::string back(text.size(), 0);
                wrong[t] += ZovOpen(name.c_str(), ZOV_READ_WRITE_CREATE, &file) != ZOV_OK ||
                            ZovWriteString(file, text.c_str()) != ZOV_OK ||
                            ZovSeek(file, 0, ZOV_FROM_START) != ZOV_OK ||
                            ZovRead(file, back.data(), back.size(), &got) != ZOV_OK || back != text;
                ZovClose(file);
            }
        });
    for (std::thread &thread : threads)
        thread.join();
    for (int count : wrong)
        CHECK(count == 0);

    std::vector<uint32_t> files;
    uint32_t file;
    std::string name = folder.path + "0";
    while (ZovOpen(name.c_str(), ZOV_READ, &file) == ZOV_OK)
        files.push_back(file);
    CHECK(files.size() == 49);
    CHECK(ZovGetLastError(nullptr, nullptr, 0) == ZOV_FILE_OPEN);
    for (uint32_t open : files)
        ZovClose(open);
}

TEST_CASE("files by name")
{
    Folder folder;
    const std::string &path = folder.path;
    for (const char *name : {"b.set", "A.SET", "c.txt", "[*].set", "plain"})
        write_file(path + name, "x");
    auto find = [&](const char *pattern) {
        std::string all;
        char name[ZOV_FILE_NAME_SIZE];
        int32_t search = 0;
        for (ZOVERR code = ZovFindFirst((path + pattern).c_str(), &search, name); code == ZOV_OK;
             code = ZovFindNext(search, name))
            all += std::string(name) + ' ';
        ZovFindClose(search);
        return all;
    };
    CHECK(find("*.set") == "A.SET [*].set b.set ");
    CHECK(find("?.s*t") == "A.SET b.set ");
    CHECK(find("*.*") == "A.SET [*].set b.set c.txt plain ");
    CHECK(find("*.doc").empty());
    CHECK(ZovFindClose(0) == ZOV_FILE_NO_MATCH);

    CHECK(ZovRemove((path + "[*].set").c_str()) == ZOV_OK); // the file of exactly this name
    CHECK(find("*.set") == "A.SET b.set ");
    CHECK(ZovRemove((path + "*.set").c_str()) == ZOV_OK);
    CHECK(find("*") == "c.txt plain ");

    std::string foreign = path + "c.txt";
    foreign[foreign.find('/')] = '\\';
    uint32_t file;
    CHECK(ZovOpen(foreign.c_str(), ZOV_READ, &file) == ZOV_OK);
    ZovClose(file);

    char name[1024];
    CHECK(ZovGetTmpFileName(path.c_str(), "n", ".x", name, sizeof name) == ZOV_OK);
    CHECK(name == path + "n1.x");
    write_file(name, "");
    CHECK(ZovGetTmpFileName(path.c_str(), "n", ".x", name, sizeof name) == ZOV_OK);
    CHECK(name == path + "n2.x");
}

TEST_CASE("a file is replaced as a whole or not at all")
{
    Folder folder;
    std::string name = folder.path + "page";
    write_file(name, "old");
    chmod(name.c_str(), 0640);

    SUBCASE("a writer is killed half-way")
    {
        pid_t child = fork();
        if (!child) {
            FileReplacement file(name);
            file.open();
            ZovWriteString(file.handle(), "half of the n");
            raise(SIGKILL);
        }
        int status = 0;
        waitpid(child, &status, 0);
        CHECK(WIFSIGNALED(status));
        CHECK(content_of(name) == "old");
    }
    SUBCASE("a writer gives up")
    {
        {
            FileReplacement file(name);
            REQUIRE(file.open() == ZOV_OK);
            REQUIRE(ZovWriteString(file.handle(), "half") == ZOV_OK);
        }
        CHECK(content_of(name) == "old");
        int32_t search;
        char found[ZOV_FILE_NAME_SIZE];
        REQUIRE(ZovFindFirst((folder.path + "*").c_str(), &search, found) == ZOV_OK);
        CHECK(ZovFindNext(search, found) == ZOV_FILE_NO_MATCH); // nothing left behind
        ZovFindClose(search);
    }
    SUBCASE("a shorter file leaves no old tail and keeps the permissions")
    {
        FileReplacement file(name);
        REQUIRE(file.open() == ZOV_OK);
        REQUIRE(ZovWriteString(file.handle(), "n") == ZOV_OK);
        REQUIRE(file.commit() == ZOV_OK);
        CHECK(content_of(name) == "n");
        struct stat info;
        stat(name.c_str(), &info);
        CHECK((info.st_mode & 0777) == 0640);
    }
    SUBCASE("a file in memory")
    {
        uint32_t memory;
        REQUIRE(ZovOpen("*page", ZOV_WRITE_CREATE, &memory) == ZOV_OK);
        ZovWriteString(memory, "old");
        FileReplacement file("*page");
        REQUIRE(file.open() == ZOV_OK);
        REQUIRE(ZovWriteString(file.handle(), "n") == ZOV_OK);
        REQUIRE(file.commit() == ZOV_OK);
        REQUIRE(ZovOpen("*page", ZOV_READ, &memory) == ZOV_OK);
        CHECK(read_all(memory) == "n");
        ZovRemove("*page");
    }
}
