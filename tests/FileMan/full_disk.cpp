// Every kind of change on a disk that is full from its first write on, from its second, and so on.
//
// Afterwards the whole old content is there or the whole new one, and the code tells which.
#include <functional>
#include <utility>

#include "ATMTXT/host_page.h"
#include "atm.h"
#include "disk.h"
#include "imf.h"
#include "media.h"
#include "ocr.h"
#include "output.h"

namespace fs = std::filesystem;

namespace {

struct Change {
    std::string what;
    std::function<void()> prepare;
    std::function<bool()> fails; // when the change does
    std::function<std::string()> content;
};

int timesFull = 0; // in one test case

void check_at_each_write(const Change &change)
{
    CAPTURE(change.what);
    change.prepare();
    const std::string before = change.content();
    REQUIRE(!change.fails());
    const std::string after = change.content();
    REQUIRE(before != after);
    for (int writes = 0;; ++writes) {
        CAPTURE(writes);
        change.prepare();
        REQUIRE(change.content() == before);
        disk::fill_after(writes);
        const bool failed = change.fails(), wasFull = disk::empty();
        const bool isWhole = change.content() == (failed ? before : after);
        CHECK(isWhole);
        timesFull += wasFull;
        if (!wasFull) {
            CHECK(!failed);
            break;
        }
    }
}

const std::string OLD(70000, 'o'), NEW(90000, 'n');

bool fails_to_write(CFMStream &stream, const std::string &text)
{
    uint32_t done = 0;
    return stream.SetStreamSize(0) || stream.Write(text.data(), uint32_t(text.size()), done);
}

// A host that commits whatever Write said.
void check_first_write(const Media &media, const std::string &name, uint32_t variant)
{
    bool wasFull = true;
    for (int writes = 0; wasFull; ++writes) {
        CAPTURE(writes);
        media.write(name, OLD);
        disk::fill_after(writes);
        bool isChanged = false;
        {
            CFMStream stream;
            uint32_t done;
            if (!stream.Open(name.c_str(), FM_READ_WRITE | variant)) {
                const bool isWritten = !stream.Write("n", 1, done), isCommitted = !stream.Commit();
                isChanged = isWritten && isCommitted;
            }
        }
        wasFull = disk::empty();
        const bool isWhole = media.read(name) == (isChanged ? "n" : "o") + OLD.substr(1);
        CHECK(isWhole);
    }
}

// A host that commits whatever Revert said: when that failed, the host's own text is still there, and whole.
void check_revert(const Media &media, const std::string &name, uint32_t variant)
{
    bool wasFull = true;
    for (int writes = 0; wasFull; ++writes) {
        CAPTURE(writes);
        media.write(name, OLD);
        disk::fill_after(writes);
        bool isHostsText = false;
        {
            CFMStream stream;
            isHostsText = !stream.Open(name.c_str(), FM_READ_WRITE | variant) && !fails_to_write(stream, NEW) &&
                          stream.Revert() && !stream.Commit();
        }
        wasFull = disk::empty();
        const bool isWhole = media.read(name) == (isHostsText ? NEW : OLD);
        CHECK(isWhole);
    }
}

// All that is in a storage.
std::string listing(CFMStorage &storage)
{
    std::string all;
    char name[40];
    uint16_t kind = 0;
    bool found = false;
    for (auto code = storage.EnumFirstElement("*.*", name, sizeof name, kind, found); code == FM_OK && found;
         code = storage.EnumNextElement(name, sizeof name, kind, found)) {
        CFMStorage inner;
        CFMStream stream;
        uint32_t size = 0;
        if (kind == FM_STORAGE && storage.OpenStorage(name, FM_READ | FM_DENY_NONE, inner) == FM_OK)
            all += name + ("(" + listing(inner) + ") ");
        else if (storage.OpenStream(name, FM_READ | FM_DENY_NONE, stream) == FM_OK &&
                 stream.GetStreamSize(size) == FM_OK)
            all += name + (":" + std::to_string(size) + " ");
    }
    return all;
}

} // namespace

TEST_CASE("a full disk leaves a stream its old content or the new one, and the code tells which")
{
    const Media media;
    const std::string source = media / "source";
    media.write(source, NEW);
    for (const std::string &name : {media / "plain", media / "x.stg|s"}) {
        const auto prepare = [&] { media.write(name, OLD); };
        const auto content = [&] { return media.read(name); };
        check_at_each_write({"copy", prepare,
                             [&] { return CFMStream::Copy(name.c_str(), source.c_str(), 0, false) != FM_OK; },
                             content});
        for (const uint32_t variant : {FM_TRANSACTED, FM_COPY_ON_WRITE}) {
            const std::string what = name + (variant == FM_TRANSACTED ? ", transacted" : ", copy-on-write");
            check_at_each_write({what, prepare,
                                 [&] {
                                     CFMStream stream;
                                     return stream.Open(name.c_str(), FM_READ_WRITE | variant) ||
                                            fails_to_write(stream, NEW) || stream.Commit();
                                 },
                                 content});
            check_first_write(media, name, variant);
            check_revert(media, name, variant);
        }
    }
    check_at_each_write({"written in place", [&] { media.write(media / "x.stg|s", OLD); },
                         [&] {
                             CFMStream stream((media / "x.stg|s").c_str(), FM_READ_WRITE);
                             uint32_t done;
                             const bool failed = stream.Write(NEW.data(), uint32_t(NEW.size()), done);
                             CHECK(stream.Close() == FM_OK); // what was taken is kept, and nobody else is hindered
                             return failed;
                         },
                         [&] { return media.read(media / "x.stg|s"); }});
    CHECK(std::exchange(timesFull, 0) > 10);
}

TEST_CASE("what a stream has taken before the disk was full is kept, and so is the work of others")
{
    const Media media;
    const std::string block(1000, 'b');
    for (int writes = 0; writes < 100; ++writes) {
        CAPTURE(writes);
        CFMStorage((media / "x.stg|").c_str(), FM_CREATE | FM_READ_WRITE).CFMStorageExcp::Close();
        CFMStream greedy((media / "x.stg|greedy").c_str(), FM_CREATE | FM_READ_WRITE);
        CFMStream other((media / "x.stg|other").c_str(), FM_CREATE | FM_READ_WRITE);
        uint32_t done = 0, taken = 0;
        CHECK(other.Write("work", 4, done) == FM_OK);
        disk::fill_after(writes);
        while (greedy.Write(block.data(), uint32_t(block.size()), done) == FM_OK)
            taken += done;
        CHECK(greedy.Close() == FM_OK);
        CHECK(other.Close() == FM_OK);
        disk::empty();
        CHECK(media.read(media / "x.stg|greedy").size() == taken);
        CHECK(media.read(media / "x.stg|other") == "work");
    }
}

TEST_CASE("a full disk leaves a storage as it was or as it was to be")
{
    const Media media;
    const std::string path = media / "x.stg|";
    const auto prepare = [&] {
        for (const std::string name : {"x.stg|", "x.stg|a|", "x.stg|b|"})
            CFMStorage((media / name).c_str(), FM_CREATE | FM_READ_WRITE).CFMStorageExcp::Close();
        for (const std::string name : {"x.stg|a|one", "x.stg|a|two", "x.stg|b|one"})
            media.write(media / name, OLD.substr(0, 3000 * name.size()));
    };
    const auto content = [&] {
        CFMStorage storage(path.c_str(), FM_READ | FM_DENY_NONE);
        return listing(storage);
    };
    const std::pair<const char *, std::function<bool(CFMStorage &)>> changes[] = {
        {"create",
         [](CFMStorage &s) {
             CFMStorage made;
             return s.CreateStorage("c", FM_READ_WRITE, made) != FM_OK;
         }},
        {"remove", [](CFMStorage &s) { return s.RemoveElement("a") != FM_OK; }},
        {"rename", [](CFMStorage &s) { return s.RenameElement("a", "c") != FM_OK; }},
        {"copy", [&](CFMStorage &s) {
             CFMStorage from, to;
             return s.OpenStorage("a", FM_READ, from) || s.OpenStorage("b", FM_READ_WRITE, to) || to.CopyTo(from);
         }}};
    for (const auto &[what, change] : changes)
        check_at_each_write({what, prepare,
                             [&, make = change] {
                                 CFMStorage storage;
                                 return storage.Open(path.c_str(), FM_READ_WRITE) || make(storage);
                             },
                             content});
    for (const uint32_t variant : {FM_TRANSACTED, FM_COPY_ON_WRITE})
        check_at_each_write({variant == FM_TRANSACTED ? "transacted" : "copy-on-write", prepare,
                             [&] {
                                 CFMStorage storage, inner;
                                 CFMStream stream;
                                 const uint32_t mode = FM_READ_WRITE | (variant == FM_TRANSACTED ? 0 : FM_IN_COPY);
                                 return storage.Open(path.c_str(), FM_READ_WRITE | variant) ||
                                        storage.OpenStorage("a", FM_READ_WRITE, inner) ||
                                        inner.OpenStream("one", mode, stream) || fails_to_write(stream, NEW) ||
                                        stream.Close() || storage.Commit();
                             },
                             content});
    CHECK(std::exchange(timesFull, 0) > 10);
}

TEST_CASE("a full disk costs no document, no result file, no zones and no scanned pages")
{
    const Media media;
    const std::string result = media / "result", document = media / "document", zones = media / "zones";
    REQUIRE(AtmInit() == ZOV_OK);
    REQUIRE(TxtInit(nullptr) == ZOV_OK);
    REQUIRE(TxtSetTextformat("Text - Standard") == ZOV_OK);
    const HostPage page, wider(100);
    REQUIRE(AtmSort(page.image) == ZOV_OK);
    const auto one_page = [&] {
        fs::remove(result);
        REQUIRE(AtmConvert(page.image, result.c_str(), 0) == ZOV_OK);
    };
    check_at_each_write({"result file", one_page, [&] { return AtmConvert(page.image, result.c_str(), 0) != ZOV_OK; },
                         [&] { return file_text(result); }});
    one_page();
    TXTCONVERT request{result.c_str(), document.c_str(), 0};
    check_at_each_write({"document", [&] { media.write(document, OLD); },
                         [&] { return TxtConvert(&request) != ZOV_OK; }, [&] { return file_text(document); }});
    check_at_each_write({"zones", [&] { REQUIRE(ZoneSaveZones(page.image, zones.c_str()) == ZOV_OK); },
                         [&] { return ZoneSaveZones(wider.image, zones.c_str()) != ZOV_OK; },
                         [&] { return file_text(zones); }});
    const std::string scans = media / "scans.tif";
    const auto add = [&](int append) { return ImfSave(scans.c_str(), FF_TIFNO, page.image, append) != ZOV_OK; };
    check_at_each_write({"scans", [&] { REQUIRE(!add(0)); }, [&] { return add(1); },
                         [&] {
                             std::string pages;
                             HIMG image = nullptr;
                             for (int i = 0; ImfLoadPage(scans.c_str(), i, &image) == ZOV_OK; ++i, ImgFree(image))
                                 pages += "page ";
                             return pages;
                         }});
    CHECK(std::exchange(timesFull, 0) > 5);
    TxtQuit();
    AtmQuit();
}
