// PDF files that other programs made: their pages as images, their text, and what becomes of bad ones.

#include <algorithm>
#include <doctest/doctest.h>
#include <fcntl.h>
#include <fstream>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include "chr.h"
#include "imf.h"
#include "imgapi.h"
#include "pdfmodule.h"
#include "pictures.h"
#include "utf8.h"
#include "zovapi.h"

namespace {

// The module goes with ImfQuit, and its programs with it.
struct PdfReading {
    PdfReading() { ImfInit(); }
    ~PdfReading() { ImfQuit(); }
};

struct Loaded {
    ZOVERR code;
    Image image;
};

Loaded load(const std::string &path, int page = 0)
{
    HIMG image = nullptr;
    const ZOVERR code = ImfLoadPage(path.c_str(), page, &image);
    return {code, Image(image)};
}

std::vector<pid_t> children()
{
    std::vector<pid_t> found;
    for (const auto &thread : std::filesystem::directory_iterator("/proc/self/task")) {
        std::ifstream list(thread.path() / "children");
        for (pid_t child; list >> child;)
            found.push_back(child);
    }
    return found;
}

void write(const std::string &path, const std::string &text) { std::ofstream(path, std::ios::binary) << text; }

// One page without a table of contents, which readers make up for. `page`: further entries of it.
std::string document(const std::string &page, const std::string &content)
{
    return "%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj\n2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj\n"
           "3 0 obj<</Type/Page/Parent 2 0 R/Resources<</Font<</F 5 0 R/G 6 0 R>>>>/Contents 4 0 R" +
           page + ">>endobj\n4 0 obj<</Length " + std::to_string(content.size()) + ">>stream\n" + content +
           "\nendstream endobj\n5 0 obj<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>endobj\n"
           "6 0 obj<</Type/Font/Subtype/Type1/BaseFont/Times-BoldItalic>>endobj\ntrailer<</Root 1 0 R>>\n%%EOF\n";
}

// Words of the layer, a line of it as a line.
std::string text_of(const LETTER *letters, uint32_t count)
{
    std::string text;
    for (const LETTER *letter = letters; letter != letters + count; ++letter) {
        char16_t character = 0;
        ChrConv2Unicode(letter->code, &character);
        text.append(letter->spaces, ' ');
        append_utf8(text, character);
        if (letter->ends & LETTER_END_LINE)
            text += '\n';
    }
    return text;
}

bool touches_ink(const LETTER &letter, const Picture &page)
{
    const int right = letter.left + letter.width - 1, bottom = letter.top + letter.height - 1;
    bool sides[4] = {};
    for (int y = letter.top; y <= bottom; ++y) {
        for (int x = letter.left; x <= right; ++x) {
            if (page.at(x, y) < 160) {
                sides[0] |= x == letter.left;
                sides[1] |= x == right;
                sides[2] |= y == letter.top;
                sides[3] |= y == bottom;
            }
        }
    }
    return sides[0] && sides[1] && sides[2] && sides[3];
}

} // namespace

TEST_CASE_FIXTURE(PdfReading, "A scan comes out of a PDF file as it went in")
{
    const Folder folder;
    const std::string path = folder / "x.pdf";
    const struct {
        Kind kind;
        int depth, loaded;
    } cases[] = {{Kind::Print, 1, 1}, {Kind::Grey, 8, 24}, {Kind::Color, 24, 24}};
    for (const auto &c : cases) {
        const Picture picture = drawn(c.kind, 1237, 831);
        for (int page = 0; page < 2; ++page)
            REQUIRE(ImfSave((folder / "x.tif").c_str(), FF_TIFNO, image_of(picture, c.depth).get(), page) == ZOV_OK);
        REQUIRE(folder.run("tiff2pdf -z -o x.pdf x.tif"));
        IMG_INFO info{};
        int32_t format = 0, pages = 0;
        CHECK(ImfGetPageCount(path.c_str(), &pages) == ZOV_OK);
        CHECK(pages == 2);
        CHECK(ImfGetPageInfo(path.c_str(), 1, &info, &format) == ZOV_OK);
        CHECK((info.width == 1237 && info.height == 831 && info.xres == 300 && info.bitsPerPixel == 24));
        CHECK(format == FF_PDF);

        const Loaded last = load(path, 1);
        REQUIRE(last.code == ZOV_OK);
        CHECK(CImage::CheckHandle(last.image.get())->BitsPerPixel() == c.loaded);
        CHECK(picture_of(last.image.get()).colored() == picture.colored());
        CHECK(load(path, 2).code == ZOV_IMF_PAGE);

        ZovSetImgConvMode(IMG_CONV_GRAY); // greys are those that other files give
        const Loaded grey = load(path), other = load(folder / "x.tif");
        ZovSetImgConvMode(IMG_CONV_NO);
        const std::vector<uint8_t> greys = picture_of(grey.image.get()).samples,
                                   expected = picture_of(other.image.get()).samples;
        CHECK(std::equal(greys.begin(), greys.end(), expected.begin(), expected.end(),
                         [](int a, int b) { return std::abs(a - b) <= 2; }));

        std::ifstream file(path, std::ios::binary);
        const std::string bytes{std::istreambuf_iterator<char>(file), {}};
        const std::string memory =
            "*" + std::to_string(reinterpret_cast<uintptr_t>(bytes.data())) + "," + std::to_string(bytes.size());
        const Loaded fromMemory = load(memory);
        REQUIRE(fromMemory.image);
        CHECK(picture_of(fromMemory.image.get()).colored() == picture.colored());
    }
}

TEST_CASE_FIXTURE(PdfReading,
                  "A black-and-white scan keeps its pixels, unless it is too coarse for what else is on its page")
{
    const Folder folder;
    const Picture fax = drawn(Kind::Print, 1728, 1143);
    REQUIRE(ImfSave((folder / "x.tif").c_str(), FF_TIFNO, image_of(fax, 1).get(), 0) == ZOV_OK);
    write(folder / "typed.pdf", document("/MediaBox[0 0 610 840]", "BT /F 20 Tf 100 400 Td (Received) Tj ET"));
    REQUIRE(folder.run("tiff2pdf -r o -x 204 -y 98 -o x.pdf x.tif && qpdf x.pdf --rotate=+90 -- turned.pdf && "
                       "qpdf --warning-exit-0 x.pdf --overlay typed.pdf -- typed-on.pdf 2>/dev/null && "
                       "tiff2pdf -r o -x 200 -y 200 -o fine.pdf x.tif && "
                       "qpdf --warning-exit-0 fine.pdf --overlay typed.pdf -- stamped.pdf 2>/dev/null && "
                       "qpdf --warning-exit-0 fine.pdf --overlay fine.pdf -- twice.pdf 2>/dev/null"));
    const auto scan = [&](const char *name) {
        HIMG image = nullptr;
        CHECK(ImfLoadScan((folder / name).c_str(), 0, &image) == ZOV_OK);
        return Image(image);
    };
    const Image alone = scan("x.pdf"), turned = scan("turned.pdf"), typedOn = scan("typed-on.pdf"),
                stamped = scan("stamped.pdf"), twice = scan("twice.pdf");
    REQUIRE((alone && turned && typedOn && stamped && twice));
    IMG_INFO info{};
    CHECK(ImgGetInfo(alone.get(), &info) == ZOV_OK);
    CHECK((info.xres == 204 && info.yres == 98 && info.bitsPerPixel == 1));
    CHECK(picture_of(alone.get()).colored() == fax.colored());
    CHECK(picture_of(turned.get()).width == fax.height);
    CHECK(picture_of(typedOn.get()).width == 2541); // at 300 dpi, as other pages
    CHECK(picture_of(stamped.get()).width == fax.width);
    CHECK(picture_of(twice.get()).colored() == fax.colored()); // one picture over the other, no strips
}

TEST_CASE_FIXTURE(PdfReading,
                  "A black-and-white scan in strips keeps all of its lines, also under a stamp when it is fine enough")
{
    const Folder folder;
    const Picture page = drawn(Kind::Print, 1728, 1143);
    REQUIRE(ImfSave((folder / "x.tif").c_str(), FF_TIFNO, image_of(page, 1).get(), 0) == ZOV_OK);
    write(folder / "typed.pdf", document("/MediaBox[0 0 610 840]", "BT /F 20 Tf 100 200 Td (Received) Tj ET"));
    // Its tiles are as wide as the page: 400 lines, 400 and 343.
    REQUIRE(
        folder.run("tiffcp -t -w 1728 -l 400 x.tif strips.tif && tiff2pdf -r o -x 200 -y 200 -o x.pdf strips.tif && "
                   "qpdf x.pdf --rotate=+90 -- turned.pdf && "
                   "qpdf --warning-exit-0 x.pdf --overlay typed.pdf -- typed-on.pdf 2>/dev/null && "
                   "tiff2pdf -r o -x 100 -y 100 -o y.pdf strips.tif && "
                   "qpdf --warning-exit-0 y.pdf --overlay typed.pdf -- coarse.pdf 2>/dev/null"));
    const auto scan = [&](const char *name) {
        HIMG image = nullptr;
        REQUIRE(ImfLoadScan((folder / name).c_str(), 0, &image) == ZOV_OK);
        return picture_of(Image(image).get()).colored();
    };
    Picture turned = {page.height, page.width, 1, page.samples};
    for (int y = 0; y < page.height; ++y)
        for (int x = 0; x < page.width; ++x)
            turned.at(page.height - 1 - y, x) = page.at(x, y);
    CHECK(scan("x.pdf") == page.colored());
    CHECK(scan("turned.pdf") == turned.colored());
    CHECK(scan("typed-on.pdf").width == page.width);
    CHECK(scan("coarse.pdf").width == 5184); // at 300 dpi, as other pages
}

TEST_CASE_FIXTURE(PdfReading, "Forked processes read a document that their parent has open, each its own pages")
{
    const Folder folder;
    const std::string path = folder / "x.pdf";
    const Picture pictures[] = {drawn(Kind::Color, 1237, 831), drawn(Kind::Color, 831, 1237)};
    for (int page = 0; page < 2; ++page)
        REQUIRE(ImfSave((folder / "x.tif").c_str(), FF_TIFNO, image_of(pictures[page], 24).get(), page) == ZOV_OK);
    REQUIRE(folder.run("tiff2pdf -z -o x.pdf x.tif"));
    const auto reads = [&](int first) {
        int wrong = 0;
        for (int i = 0; i < 6; ++i) {
            const int page = (first + i) % 2;
            const Loaded loaded = load(path, page);
            wrong += !loaded.image || picture_of(loaded.image.get()).colored() != pictures[page].colored();
        }
        return wrong;
    };
    REQUIRE(reads(0) == 0);
    std::vector<pid_t> children;
    for (int i = 0; i < 4; ++i) {
        children.push_back(fork());
        if (children.back() == 0)
            _exit(reads(i));
    }
    CHECK(reads(1) == 0);
    for (const pid_t child : children) {
        int status = -1;
        waitpid(child, &status, 0);
        CHECK(status == 0);
    }
    alarm(60);
    while (wait(nullptr) > 0) {} // a host may wait for all that it has started, and comes back
    alarm(0);
    for (const auto &file : std::filesystem::directory_iterator("/proc/self/fd")) { // deleted, it would fill the disk
        std::error_code gone;
        CHECK(std::filesystem::read_symlink(file, gone) != std::filesystem::canonical(path));
    }
}

TEST_CASE_FIXTURE(PdfReading, "The text of a page lies on its ink, whichever way the page is turned and cut")
{
    const Folder folder;
    const std::string path = folder / "x.pdf";
    const std::string content = "BT /F 12 Tf 72 200 Td (Two quick words) Tj 0 -20 Td (and ) Tj /G 12 Tf (more) Tj ET "
                                "BT /F 12 Tf 0 1 -1 0 250 60 Tm (upwards) Tj ET";
    for (const char *page : {"/MediaBox[0 0 300 260]", "/MediaBox[0 0 300 260]/Rotate 90",
                             "/MediaBox[0 0 300 260]/Rotate 180", "/MediaBox[-50 0 900 900]/CropBox[40 50 290 250]"}) {
        CAPTURE(std::string(page));
        write(path, document(page, content));
        const Loaded loaded = load(path);
        REQUIRE(loaded.code == ZOV_OK);
        PDFINFO *info = nullptr;
        REQUIRE(ImfGetPdfInfo(path.c_str(), 0, &info) == ZOV_OK);
        REQUIRE(info);
        std::string text = text_of(info->letters, info->letterCount);
        for (const char *line : {"Two quick words\n", "and more\n", "upwards\n"})
            CHECK(text.find(line) != text.npos);
        const Picture picture = picture_of(loaded.image.get());
        Picture grey = {picture.width, picture.height, 1, {}};
        for (size_t i = 0; i < picture.samples.size(); i += size_t(picture.channels))
            grey.samples.push_back(picture.samples[i]);
        CHECK(std::all_of(info->letters, info->letters + info->letterCount,
                          [&](const LETTER &letter) { return touches_ink(letter, grey); }));

        CHECK(info->attributes == PDFINFO_FONT_FLAG); // neither font lies in the file
        REQUIRE(info->fontCount == 2);
        const auto *fonts = static_cast<const PDFFONT *>(info->fonts);
        const bool first = std::string(fonts[0].name) == "Times-BoldItalic";
        CHECK((fonts[!first].style & (LETTER_STYLE_BOLD | LETTER_STYLE_ITALIC)) ==
              (LETTER_STYLE_BOLD | LETTER_STYLE_ITALIC));
        CHECK((fonts[!first].letters == 4 && fonts[!first].size == 12));
        ImfFreePdfInfo(info);
    }
    write(path, document("/MediaBox[0 0 300 260]", "0 0 9 9 re f"));
    PDFINFO *info = nullptr;
    REQUIRE(ImfGetPdfInfo(path.c_str(), 0, &info) == ZOV_OK);
    CHECK((info->letterCount == 0 && info->attributes == PDFINFO_NO_LETTERS));
    ImfFreePdfInfo(info);
}

TEST_CASE_FIXTURE(PdfReading, "An accent that is drawn by itself belongs to its letter")
{
    const Folder folder;
    const std::string path = folder / "x.pdf";
    write(path,
          document("/MediaBox[0 0 300 260]", "BT /F 12 Tf 72 200 Td (M) Tj 11.3 0 Td (\\310) Tj -1.3 0 Td (uller) Tj "
                                             "50 0 Td (caf) Tj 17 0 Td (e) Tj 1.3 0 Td (\\302) Tj ET"));
    PDFINFO *info = nullptr;
    REQUIRE(ImfGetPdfInfo(path.c_str(), 0, &info) == ZOV_OK);
    std::u16string text;
    for (uint32_t i = 0; i < info->letterCount; ++i)
        text += I2U(info->letters[i].code);
    CHECK((text == u"Müllercafé"));
    ImfFreePdfInfo(info);
}

TEST_CASE_FIXTURE(PdfReading, "Documents of version 2 are read as others are, with their text")
{
    const Folder folder;
    const std::string path = folder / "x.pdf";
    write(path, document("/MediaBox[0 0 300 260]", "BT /F 20 Tf 50 100 Td (Received) Tj ET").replace(5, 3, "2.0"));
    CHECK(load(path).code == ZOV_OK);
    PDFINFO *info = nullptr;
    REQUIRE(ImfGetPdfInfo(path.c_str(), 0, &info) == ZOV_OK);
    REQUIRE(info);
    CHECK(text_of(info->letters, info->letterCount) == "Received\n");
    ImfFreePdfInfo(info);
}

TEST_CASE_FIXTURE(PdfReading, "Photographs whose pixels became points are read, and posters keep their small print")
{
    const Folder folder;
    const std::string path = folder / "x.pdf";
    const struct {
        int width, height; // points
        int dots, across;  // per inch; pixels
    } cases[] = {{2384, 3370, 300, 9933}, {6048, 8064, 122, 10229}, {9000, 12000, 82, 10229}};
    for (const auto &c : cases) {
        CAPTURE(c.width);
        write(path, document("/MediaBox[0 0 " + std::to_string(c.width) + " " + std::to_string(c.height) + "]", ""));
        IMG_INFO info{};
        int32_t format = 0;
        CHECK(ImfGetPageInfo(path.c_str(), 0, &info, &format) == ZOV_OK);
        CHECK(info.xres == c.dots);
        CHECK(std::abs(info.width - c.across) <= 2);
    }
}

TEST_CASE_FIXTURE(PdfReading, "Bad PDF files end in a status, and the next one is read")
{
    const Folder folder;
    const std::string good = folder / "good.pdf";
    write(good, document("/MediaBox[0 0 300 260]", "0 0 9 9 re f"));
    REQUIRE(folder.run("qpdf --encrypt secret owner 256 -- good.pdf locked.pdf || test $? = 3"));
    write(folder / "cut.pdf", document("/MediaBox[0 0 300 260]", "").substr(0, 60));
    std::string half = document("/MediaBox[0 0 300 260]", ""); // files for the web begin with their table of contents
    half.erase(half.find("2 0 obj"), half.find("4 0 obj") - half.find("2 0 obj"));
    write(folder / "half.pdf", half);
    write(folder / "vast.pdf", document("/MediaBox[0 0 99999 99999]", ""));
    const struct {
        const char *file;
        ZOVERR code;
    } cases[] = {{"locked.pdf", ZOV_IMF_UNSUPPORTED},
                 {"cut.pdf", ZOV_IMF_READ},
                 {"half.pdf", ZOV_IMF_READ},
                 {"vast.pdf", ZOV_IMF_SIZE}};
    for (const auto &c : cases) {
        CAPTURE(std::string(c.file));
        const Loaded loaded = load(folder / c.file);
        CHECK(loaded.code == c.code);
        CHECK(!loaded.image);
        CHECK(load(good).code == ZOV_OK);
    }
    const std::vector<pid_t> readers = children();
    CHECK(readers.size() == 1);
    for (const pid_t reader : readers)
        kill(reader, SIGKILL);
    CHECK(load(good).code == ZOV_OK);
    ImfQuit();
    CHECK(children().empty());
}
