// Compound files: elements, names, the two homes of a stream, and what is left after a crash.
#include <algorithm>
#include <cstdlib>
#include <doctest/doctest.h>
#include <filesystem>
#include <fstream>
#include <map>
#include <random>
#include <thread>
#include <utility>

#include "FileMan/Compound/cfb.h"

namespace fs = std::filesystem;

namespace {

struct Folder {
    fs::path path = fs::temp_directory_path() / ("qv-cfb-" + std::to_string(std::random_device()()));
    Folder() { fs::create_directories(path); }
    ~Folder() { fs::remove_all(path); }
    std::string operator/(const char *name) const { return path / name; }
};

std::string content(const cfb::Stream &stream)
{
    std::string text(size_t(stream.size()), 0);
    CHECK(stream.read(0, text.data(), text.size() + 10) == text.size());
    return text;
}

void put(cfb::Stream stream, const std::string &text)
{
    stream.resize(text.size());
    stream.write(0, text.data(), text.size());
}

template <class Work>
int failure_of(Work work)
{
    try {
        work();
    } catch (const cfb::Error &error) {
        return int(error.failure);
    }
    return -1;
}

std::string pattern(size_t size, int seed)
{
    std::string text(size, 0);
    for (size_t i = 0; i < size; ++i)
        text[i] = char(i * 7 + i / 251 + size_t(seed));
    return text;
}

// All streams with their content, by path.
void collect(const cfb::Storage &storage, const std::string &path, std::map<std::string, std::string> &all)
{
    for (const cfb::Entry &entry : storage.list()) {
        const std::string name = path + "/" + std::string(entry.name.begin(), entry.name.end());
        if (entry.isStorage)
            all[name] = "storage", collect(storage.storage(entry.name), name, all);
        else
            all[name] = content(storage.stream(entry.name));
    }
}

} // namespace

TEST_CASE("elements are made, found in any case, renamed, moved, copied and destroyed")
{
    Folder folder;
    const std::string path = folder / "job.stg";
    {
        auto file = cfb::File::create(path);
        cfb::Storage root = file->root(), pages = root.create_storage(u"Pages");
        put(pages.create_stream(u"one"), "first");
        put(pages.create_stream(u"\u00e9t\u00e9"), "summer");
        CHECK(content(pages.stream(u"\u00c9T\u00c9")) == "summer");
        CHECK(failure_of([&] { pages.create_stream(u"ONE"); }) == int(cfb::Failure::EXISTS));
        CHECK(failure_of([&] { pages.create_stream(std::u16string(32, u'x')); }) == int(cfb::Failure::NAME));
        CHECK(failure_of([&] { pages.create_stream(u"a/b"); }) == int(cfb::Failure::NAME));
        pages.create_stream(std::u16string(31, u'x'));
        pages.destroy(std::u16string(31, u'X'));
        pages.rename(u"one", u"One"); // onto itself
        CHECK(failure_of([&] { pages.rename(u"One", u"\u00e9t\u00e9"); }) == int(cfb::Failure::EXISTS));

        cfb::Storage copy = root.create_storage(u"Copy");
        pages.copy_to(copy);
        put(copy.create_stream(u"more"), "kept");
        pages.copy_to(copy); // merges
        CHECK(copy.list().size() == 3);
        CHECK(failure_of([&] { root.copy_element(u"Pages", pages, u"inner"); }) == int(cfb::Failure::ACCESS));
        CHECK(failure_of([&] { root.move_element(u"Pages", pages, u"inner"); }) == int(cfb::Failure::ACCESS));

        cfb::Stream gone = copy.stream(u"more");
        root.move_element(u"Copy", pages, u"Inner");
        CHECK(content(gone) == "kept");
        pages.destroy(u"Inner");
        CHECK(failure_of([&] { gone.write(0, "x", 1); }) == int(cfb::Failure::DESTROYED));
        file->commit();
        CHECK(cfb::File::open(path) == file); // once in a process
    }
    auto file = cfb::File::open(path);
    std::map<std::string, std::string> all;
    collect(file->root(), "", all);
    CHECK(all.size() == 3);
    CHECK(all["/Pages/One"] == "first");

    std::ofstream(folder / "text") << "no compound file, however long it is";
    CHECK(!cfb::File::is_compound(folder / "text"));
    CHECK(failure_of([&] { cfb::File::open(folder / "text"); }) == int(cfb::Failure::FOREIGN));
    CHECK(failure_of([&] { cfb::File::open(folder / "none"); }) == int(cfb::Failure::NOT_FOUND));
}

TEST_CASE("a storage is copied while another thread moves the one it goes to")
{
    Folder folder;
    const auto file = cfb::File::create(folder / "job.stg");
    cfb::Storage root = file->root(), shelf = root.create_storage(u"shelf");
    put(root.create_storage(u"page").create_stream(u"text"), "all of it");
    cfb::Storage target = root.create_storage(u"target");
    std::thread moving([&, from = root, to = shelf]() mutable {
        for (int i = 0; i < 100; ++i, std::swap(from, to))
            from.move_element(u"target", to, u"target");
    });
    for (int i = 0; i < 100; ++i)
        root.copy_element(u"page", target, u"page");
    moving.join();
    CHECK(content(target.storage(u"page").stream(u"text")) == "all of it");
}

TEST_CASE("streams of any size keep their bytes while they grow and shrink")
{
    Folder folder;
    const std::string path = folder / "sizes.stg";
    std::mt19937 random(7);
    std::map<std::u16string, std::string> truth;
    auto file = cfb::File::create(path);
    bool reopen = false;
    for (int step = 0; step < 3000; ++step) {
        if (std::exchange(reopen, false)) {
            file.reset();
            file = cfb::File::open(path);
        }
        const std::u16string name = {char16_t(u'a' + random() % 12)};
        cfb::Storage root = file->root();
        std::string &text = truth[name];
        cfb::Stream stream = root.find(name) ? root.stream(name) : root.create_stream(name);
        const size_t place = random() % (text.size() + 700);
        switch (random() % 8) {
        case 0:
            text.resize(random() % (random() % 4 ? 9000 : 200000));
            stream.resize(text.size());
            break;
        case 1:
            root.destroy(name);
            truth.erase(name);
            break;
        case 2:
            file->commit();
            reopen = random() % 4 == 0;
            break;
        default:
            const std::string part = pattern(random() % (random() % 3 ? 900 : 30000), step);
            if (text.size() < place + part.size() && !part.empty())
                text.resize(place + part.size());
            std::copy(part.begin(), part.end(), text.begin() + long(part.empty() ? 0 : place));
            stream.write(place, part.data(), part.size());
        }
    }
    file->commit();
    file.reset();
    file = cfb::File::open(path);
    CHECK(file->root().list().size() == truth.size());
    for (const auto &[name, text] : truth)
        CHECK(content(file->root().stream(name)) == text);
}

TEST_CASE("storages that nobody touches keep their elements while others come and go")
{
    Folder folder;
    const std::string path = folder / "many.stg";
    std::map<std::string, std::string> before, after;
    {
        auto file = cfb::File::create(path);
        for (char16_t i = 0; i < 26; ++i) {
            const std::u16string name(1, char16_t(u'A' + i));
            put(file->root().create_storage(name).create_stream(name), std::string(i, 'x'));
        }
        file->commit();
        collect(file->root(), "", before);
    }
    for (int round = 0; round < 30; ++round) {
        auto file = cfb::File::open(path);
        const std::u16string name = {u'n', char16_t(u'a' + round % 15)};
        round < 15 ? void(file->root().create_stream(name)) : file->root().destroy(name);
        file->commit();
    }
    for (const char16_t *name : {u"A", u"K", u"R", u"Z"}) {
        auto file = cfb::File::open(path);
        cfb::Storage storage = file->root().storage(name);
        storage.rename(name, u"other");
        storage.rename(u"other", name);
        file->commit();
    }
    collect(cfb::File::open(path)->root(), "", after);
    CHECK(after == before);
}

// A file as some other program may have made it: a sector for the table, then the directory. Its elements lie within each
// other, but for the last, a stream of the size given.
std::string foreign_file(uint32_t version, uint32_t storages, uint64_t streamSize)
{
    const uint32_t sector = version == 3 ? 512 : 4096, records = storages + 2;
    const uint32_t sectors = (records * 128 + sector - 1) / sector;
    std::string file(sector * (sectors + 2), 0);
    const auto put = [&](size_t at, uint64_t value, int bytes) {
        for (int i = 0; i < bytes; ++i)
            file[at + size_t(i)] = char(value >> 8 * i);
    };
    file.replace(0, 8, "\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1");
    for (const auto &[at, value] :
         {std::pair{24u, 0x3Eu}, {26, version}, {28, 0xFFFE}, {30, version == 3 ? 9u : 12}, {32, 6}})
        put(at, value, 2);
    for (const auto &[at, value] :
         {std::pair{44u, 1u}, {48, 1}, {56, 4096}, {60, 0xFFFFFFFE}, {68, 0xFFFFFFFE}, {76, 0}})
        put(at, value, 4);
    for (uint32_t i = 0; i < sector / 4; ++i)
        put(sector + 4 * i, i == 0 ? 0xFFFFFFFD : i < sectors ? i + 1 : i == sectors ? 0xFFFFFFFE : 0xFFFFFFFF, 4);
    for (uint32_t i = 0; i < records; ++i) {
        const size_t at = 2 * sector + 128 * i;
        const bool isLast = i + 1 == records;
        put(at, 'a', 2);
        put(at + 64, 4, 2);
        put(at + 66, i == 0 ? 5 : isLast ? 2 : 1, 1);
        put(at + 68, 0xFFFFFFFFFFFFFFFF, 8);
        put(at + 76, isLast ? 0xFFFFFFFF : i + 1, 4);
        put(at + 116, isLast ? 0 : 0xFFFFFFFE, 4);
        put(at + 120, isLast ? streamSize : 0, 8);
    }
    return file;
}

TEST_CASE("sizes beyond the file and storages within storages without end are damage")
{
    Folder folder;
    const std::string path = folder / "foreign.stg";
    const auto read = [&] {
        char byte;
        cfb::Storage storage = cfb::File::open(path)->root();
        while (storage.list().at(0).isStorage)
            storage = storage.storage(u"a");
        storage.stream(u"a").read(0, &byte, 1);
    };
    const struct {
        uint32_t version, storages;
        uint64_t size;
        int failure;
    } cases[] = {{3, 0, 0, -1},
                 {4, 3, 0, -1},
                 {3, 0, 100000, int(cfb::Failure::DAMAGED)},
                 {4, 0, UINT64_MAX, int(cfb::Failure::DAMAGED)}, // sums with it begin anew at 0
                 {3, 100, 0, -1},
                 {3, 60000, 0, int(cfb::Failure::DAMAGED)}};
    for (const auto &c : cases) {
        CAPTURE(c.storages);
        CAPTURE(c.size);
        std::ofstream(path, std::ios::binary) << foreign_file(c.version, c.storages, c.size);
        CHECK(failure_of(read) == c.failure);
    }
    auto file = cfb::File::create(path); // what nobody could open again is not made either
    cfb::Storage inner = file->root();
    CHECK(failure_of([&] {
              for (int i = 0; i < 1000; ++i)
                  inner = inner.create_storage(u"a");
          }) == int(cfb::Failure::NAME));
    file->commit();
    inner = file->root();
    file.reset();
    CHECK(cfb::File::open(path)->root().list().size() == 1);
}

TEST_CASE("a file gets shorter when a stream has given its room back")
{
    Folder folder;
    const std::string path = folder / "short.stg";
    {
        auto file = cfb::File::create(path);
        cfb::Stream stream = file->root().create_stream(u"s");
        put(stream, pattern(1000000, 0));
        stream.resize(0);
        file->commit();
    }
    CHECK(fs::file_size(path) < 10000);
}

// Writes each stream's path, size and sum of bytes; ends with an error for anything that is not as the format says.
constexpr char OTHER_READER[] = R"(/usr/bin/python3 -c "
import olefile, sys
file = olefile.OleFileIO(sys.argv[1], raise_defects=olefile.DEFECT_UNSURE)
for path in sorted(file.listdir()):
    data = file.openstream(path).read()
    print('/' + '/'.join(path), len(data), sum(data))
" )";

TEST_CASE("other programs read the same streams")
{
    Folder folder;
    const std::string path = folder / "pages.stg", list = folder / "list";
    std::map<std::string, std::string> all;
    {
        auto file = cfb::File::create(path);
        for (int i = 0; i < 260; ++i) { // 9 MB: more of the table than the header can name
            const std::string digits = std::to_string(i);
            const std::u16string name(digits.begin(), digits.end());
            put(file->root().create_stream(u"page " + name), pattern(i % 3 ? 50000 : size_t(i), i));
            if (i % 20 == 0)
                put(file->root().create_storage(u"box " + name).create_stream(u"inside"), digits);
            if (i % 50 == 0)
                file->commit();
        }
        file->root().destroy(u"page 7");
        file->commit();
        collect(file->root(), "", all);
    }
    REQUIRE(std::system((OTHER_READER + path + " > " + list).c_str()) == 0);
    std::ifstream lines(list);
    size_t streams = 0;
    for (std::string line; std::getline(lines, line); ++streams) {
        const size_t end = line.rfind(' '), middle = line.rfind(' ', end - 1);
        const std::string &text = all[line.substr(0, middle)];
        long sum = 0;
        for (unsigned char byte : text)
            sum += byte;
        CHECK(line.substr(middle + 1) == std::to_string(text.size()) + " " + std::to_string(sum));
    }
    CHECK(streams == size_t(std::count_if(all.begin(), all.end(), [](auto &e) { return e.second != "storage"; })));
    CHECK(std::system(("7zz t " + path + " | grep -qE 'WARN|ERROR'").c_str()) != 0);
}
