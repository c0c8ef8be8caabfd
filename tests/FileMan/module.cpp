// The file-manager module under the functions on files. It is found beside the library only, so these tests run in a
// copy of their program with the module beside it.
#include "ATMTXT/host_page.h"
#include "Ground/file_layer.h"
#include "Ground/file_manager.h"
#include "Ground/replace_file.h"
#include "media.h"
#include "output.h"
#include "zovfile.h"

namespace fs = std::filesystem;

namespace {

std::string read_by_handle(uint32_t handle, uint32_t count)
{
    std::string text(count, 0);
    CHECK(ZovRead(handle, text.data(), count, &count) == ZOV_OK);
    return text.substr(0, count);
}

} // namespace

TEST_CASE("the file-manager module serves all files once it lies beside the library")
{
    const Media media;
    fs::copy("/proc/self/exe", media / "test_FileMan");
    fs::copy("optional/QVFileMan.so", media / "QVFileMan.so");
    fs::create_symlink(fs::absolute("libqvkit.so"), media / "libqvkit.so");
    fs::create_symlink(fs::absolute("J3J11T.DLN"), media / "J3J11T.DLN");
    CHECK(!FileManager::loaded());
    CHECK(std::system(("cd '" + (media / "") + "' && ./test_FileMan --no-skip -tc='module:*'").c_str()) == 0);
}

TEST_CASE("module: a book in a compound file has its text there too" * doctest::skip())
{
    const Media media;
    ZovFileLayerStart();
    const std::string result = media / "result", book = media / "x.stg|book.opf";
    const HostPage page;
    REQUIRE(AtmInit() == ZOV_OK);
    REQUIRE(TxtInit(nullptr) == ZOV_OK);
    REQUIRE(TxtSetTextformat("Open eBook 1.0") == ZOV_OK);
    REQUIRE(AtmSort(page.image) == ZOV_OK);
    REQUIRE(AtmConvert(page.image, result.c_str(), 0) == ZOV_OK);
    TXTCONVERT request{result.c_str(), book.c_str(), 0};
    CHECK(TxtConvert(&request) == ZOV_TXT_PICTURE); // the page was never in a file
    CHECK(media.read(book).find("href=\"book.opf.html\"") != std::string::npos);
    CHECK(media.read(book + ".html").find("nobody hears.") != std::string::npos);
    ZovFileLayerStop();
}

TEST_CASE("module: files and elements of storages behind handles" * doctest::skip())
{
    const Media media;
    ZovFileLayerStart();
    REQUIRE(FileManager::loaded());
    const std::string page = media / "x.stg|page.1", plain = media / "plain";
    for (const std::string &name : {page, plain}) {
        CAPTURE(name);
        uint32_t file = 0, view = 0, count = 0;
        CHECK(ZovOpen(name.c_str(), ZOV_READ_WRITE, &file) == ZOV_FILE_NOT_FOUND);
        REQUIRE(ZovOpen(name.c_str(), ZOV_READ_WRITE_CREATE, &file) == ZOV_OK);
        CHECK(file >= FileManager::FIRST_HANDLE);
        CHECK(ZovWriteString(file, "0123456789") == ZOV_OK);
        CHECK(ZovOpenAtOffset(file, 4, &view) == ZOV_OK);
        CHECK(read_by_handle(view, 2) == "45");
        CHECK(ZovSeek(view, -1, 0) == ZOV_FILE_SEEK);
        CHECK(ZovGetFileSize(view, &count) == ZOV_OK);
        CHECK(count == 10);
        CHECK(ZovClose(view) == ZOV_OK);
        CHECK(ZovClose(file) == ZOV_OK);
        CHECK(ZovRead(file, &count, 1, &count) == ZOV_FILE_READ);
        REQUIRE(ZovOpen(name.c_str(), ZOV_WRITE_CREATE, &file) == ZOV_OK); // empties nothing
        CHECK(ZovWriteString(file, "ab") == ZOV_OK);
        CHECK(ZovClose(file) == ZOV_OK);
        CHECK(media.read(name) == "ab23456789");

        { // a writer that gives up
            FileReplacement lost(name);
            CHECK(lost.open() == ZOV_OK);
            CHECK(ZovWriteString(lost.handle(), "half") == ZOV_OK);
        }
        CHECK(media.read(name) == "ab23456789");
        FileReplacement file2(name);
        CHECK(file2.open() == ZOV_OK);
        CHECK(ZovWriteString(file2.handle(), "new") == ZOV_OK);
        CHECK(file2.commit() == ZOV_OK);
        CHECK(media.read(name) == "new");
    }

    media.write("*host's", "from memory");
    CFMStream own("*host's", FM_READ);
    const auto address = reinterpret_cast<uintptr_t>(static_cast<CFMStreamExcp *>(&own));
    uint32_t file = 0, size = 0;
    void *data = nullptr;
    REQUIRE(ZovOpen(("?" + std::to_string(address)).c_str(), ZOV_READ, &file) == ZOV_OK);
    CHECK(ZovGetMemFilePtr(file, &data, &size) == ZOV_OK);
    CHECK(std::string(static_cast<char *>(data), size) == "from memory");
    CHECK(ZovClose(file) == ZOV_OK);

    char name[300];
    REQUIRE(ZovOpen(page.c_str(), ZOV_READ, &file) == ZOV_OK);
    CHECK(ZovUpdateImageFilename(file, "image.tif", name, sizeof name) == ZOV_OK);
    CHECK(name == media / "x.stg|image.tif");
    CHECK(ZovSetPagesToSaveArray(nullptr) == ZOV_NOT_LOADED);
    CHECK(ZovRemove(page.c_str()) == ZOV_FILE_ACCESS); // is open
    CHECK(ZovClose(file) == ZOV_OK);
    media.write(media / "x.stg|page.2", "text");
    media.write(media / "x.stg|zone.1", "text");
    CHECK(ZovRemove((media / "x.stg|page.*").c_str()) == ZOV_OK);
    CHECK(ZovRemove(page.c_str()) == ZOV_OK);
    const std::pair<const char *, int32_t> elements[] = {{"x.stg|page.2", -1}, {"x.stg|zone.1", 0}, {"plain", 0}};
    for (const auto &[element, answer] : elements) {
        int32_t mode = 5;
        CHECK(ZovAccess((media / element).c_str(), &mode) == ZOV_OK);
        CHECK(mode == answer);
    }
    REQUIRE(ZovOpen(plain.c_str(), ZOV_READ, &file) == ZOV_OK); // left open
    ZovFileLayerStop();
}
