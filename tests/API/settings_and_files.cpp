// What hosts set, and what they do with image files and images: each function of the interface does its work.
#include <algorithm>
#include <cstring>
#include <doctest/doctest.h>
#include <filesystem>
#include <fstream>
#include <string>
#include <thread>
#include <vector>

#include "zovapi.h"

namespace {

struct Library {
    Library()
    {
        ZOVERR code = ZovInit(0);
        REQUIRE((code == ZOV_OK || code == ZOV_INIT_WARNING));
    }
    ~Library()
    {
        ZovSetDefaults();
        CHECK(ZovQuit() == ZOV_OK);
    }
};

struct Folder {
    std::filesystem::path path;
    Folder()
    {
        std::string name = (std::filesystem::temp_directory_path() / "hostXXXXXX").string();
        REQUIRE(mkdtemp(name.data()));
        path = name;
    }
    ~Folder() { std::filesystem::remove_all(path); }
    std::string operator/(const char *name) const { return path / name; }
};

// A setting is set to each value and asked for it.
template <class Value>
struct Setting {
    const char *name;
    ZOVERR (*set)(Value);
    ZOVERR (*get)(Value *);
    std::vector<Value> values;
};

template <class Value>
void check(const std::vector<Setting<Value>> &settings)
{
    for (const Setting<Value> &setting : settings)
        for (Value value : setting.values) {
            CAPTURE(setting.name);
            Value found = value + 1;
            CHECK(setting.set(value) == ZOV_OK);
            CHECK(setting.get(&found) == ZOV_OK);
            CHECK(found == value);
        }
}

// A page that tells its number: that many black pixels.
HIMG numbered_page(int number)
{
    HIMG image = nullptr;
    REQUIRE(ZovCreateImg(64, 16, 300, 300, 1, &image) == ZOV_OK);
    std::vector<uint8_t> line(8);
    for (int i = 0; i < number; ++i)
        line[i / 8] |= 0x80 >> i % 8;
    IMG_INFO info{64, 1, 300, 300, 8, 1};
    SIZE size{64, 1};
    REQUIRE(ZovPutImgArea(&info, line.data(), image, 0, 3, &size) == ZOV_OK);
    return image;
}

int black_pixels(HIMG image)
{
    IMG_INFO info{};
    void *bits = nullptr;
    if (ZovGetImgArea(image, nullptr, nullptr, &info, &bits) != ZOV_OK)
        return -1;
    int count = 0;
    for (int32_t i = 0; i < info.bytesPerLine * info.height; ++i)
        count += __builtin_popcount(static_cast<uint8_t *>(bits)[i]);
    CHECK(ZovFreeImgArea(bits) == ZOV_OK);
    return count;
}

std::string pages_of(const std::string &file)
{
    std::string numbers;
    int32_t count = 0;
    CHECK(ZovGetImgFilePageCount(file.c_str(), &count) == ZOV_OK);
    for (int32_t page = 0; page < count; ++page) {
        HIMG image = nullptr;
        CHECK(ZovLoadImgFilePage(file.c_str(), page, &image) == ZOV_OK);
        numbers += std::to_string(black_pixels(image));
        CHECK(ZovFreeImg(image) == ZOV_OK);
    }
    return numbers;
}

template <class Get>
std::vector<std::string> names(Get first, Get next)
{
    std::vector<std::string> all;
    char name[100];
    for (ZOVERR code = first(name, sizeof name); code == ZOV_OK && all.size() < 200; code = next(name, sizeof name))
        all.push_back(name);
    return all;
}

} // namespace

TEST_CASE("what a host sets comes back")
{
    Library library;
    check<int32_t>({
        {"source", ZovSetImgSource, ZovGetImgSource, {2, 1}},
        {"resolution enhancement", ZovSetImgResolEnhancement, ZovGetImgResolEnhancement, {0, 2}},
        {"inversion", ZovSetImgInvert, ZovGetImgInvert, {1, 2}},
        {"deskew", ZovSetImgDeskew, ZovGetImgDeskew, {1, 0}},
        {"stretch mode", ZovSetImgStretchMode, ZovGetImgStretchMode, {3, 0}},
        {"specks", ZovSetImgDespeckleMode, ZovGetImgDespeckleMode, {1, 0}},
        {"quality", ZovSetJPGQuality, ZovGetJPGQuality, {50, -1}},
        {"filling method", ZovSetDefaultFillingMethod, ZovGetDefaultFillingMethod, {1, 0}},
        {"time-out", ZovSetTimeOut, ZovGetTimeOut, {5000, -1}},
        {"spelling language", ZovSetSpellLanguage, ZovGetSpellLanguage, {-1, -2}},
    });
    check<uint32_t>({
        {"layout", ZovSetDecompMethod, ZovGetDecompMethod, {2, 0}},
        {"tables without rules", ZovSetNongriddedTableDetect, ZovGetNongriddedTableDetect, {3, 0}},
        {"speed", ZovSetRMTradeoff, ZovGetRMTradeoff, {2, 0}},
        {"fax", ZovSetKelFaxed, ZovGetKelFaxed, {1, 0}},
        {"one column", ZovSetForceSingleColumn, ZovGetForceSingleColumn, {1, 0}},
        {"output level", ZovSetOutputLevel, ZovGetOutputLevel, {1, 2, 0}},
        {"spelling", ZovSetSpell, ZovGetSpell, {0, 1}},
        {"correction", ZovSetSpellCorrection, ZovGetSpellCorrection, {1, 0}},
        {"suspects", ZovSetSuspectLevel, ZovGetSuspectLevel, {1, 2}},
        {"filter", ZovSetDefaultFilter, ZovGetDefaultFilter, {CHR_DIGIT, CHR_ALL}},
    });
    check<uint8_t>({{"mark of suspects", ZovSetSuspect, ZovGetSuspect, {'#', 0xE4}}});

    int32_t resident = 0;
    CHECK(ZovSetRMResident(RM_KEL, 1) == ZOV_OK);
    CHECK(ZovGetRMResident(RM_KEL, &resident) == ZOV_OK);
    CHECK(resident == 1);
    CHECK(ZovSetRMResident(15, 1) == ZOV_PARAMETER);
    char text[100] = "";
    CHECK(ZovSetRMSpecParams(RM_KEL, "a=1") == ZOV_OK);
    CHECK(ZovGetRMSpecParams(RM_KEL, text, sizeof text) == ZOV_OK);
    CHECK(std::string(text) == "a=1");
    CHECK(ZovSetRMSpecParams(RM_KEL, "") == ZOV_OK);

    char section[20] = "";
    CHECK(ZovSetUserDictionary("/nowhere/words", "names") == ZOV_OK);
    CHECK(ZovGetUserDictionary(text, sizeof text, section, sizeof section) == ZOV_OK);
    CHECK(std::string(text) == "/nowhere/words");
    CHECK(std::string(section) == "names");
    CHECK(ZovSetUserDictionary(nullptr, nullptr) == ZOV_OK);
    CHECK(ZovSetVerticalDictionary("/nowhere/terms") == ZOV_OK);
    CHECK(ZovGetVerticalDictionary(text, sizeof text) == ZOV_OK);
    CHECK(std::string(text) == "/nowhere/terms");
    CHECK(ZovSetVerticalDictionary(nullptr) == ZOV_OK);

    LANG_ENA can{}, german{}, found{};
    CHECK(ZovGetOcrLanguagesCapa(can) == ZOV_OK);
    CHECK(can[0]);
    CHECK(!can[36]); // nobody has taught an engine Aymara
    german[1] = 1;
    CHECK(ZovSetLanguages(german) == ZOV_OK);
    CHECK(ZovGetLanguages(found) == ZOV_OK);
    CHECK(std::memcmp(german, found, sizeof found) == 0);
    char16_t characters[10], symbol = 0;
    CHECK(ZovSetLanguagesPlus(u"ő") == ZOV_OK);
    CHECK(ZovGetLanguagesPlus(characters, sizeof characters) == ZOV_OK);
    CHECK(std::u16string(characters) == u"ő");
    uint32_t enabled = 0;
    CHECK(ZovIsChrEnabled(u'ő', &enabled) == ZOV_OK);
    CHECK(enabled);
    CHECK(ZovSetMissingSymbol(u'?') == ZOV_OK);
    CHECK(ZovGetMissingSymbol(&symbol) == ZOV_OK);
    CHECK(symbol == u'?');
}

TEST_CASE("Languages with a dictionary are listed, once each")
{
    char home[1024];
    REQUIRE(ZovGetHomePath(home, sizeof home) == ZOV_OK);
    const std::string british = std::string(home) + "en_GB"; // beside the American one
    const std::string esperanto = std::string(home) + "eo";
    for (const std::string &dictionary : {british, esperanto}) {
        std::ofstream(dictionary + ".aff") << "SET ISO8859-1\n";
        std::ofstream(dictionary + ".dic") << "1\nlorry\n";
    }
    {
        Library library;
        std::vector<int32_t> languages(1);
        CHECK(ZovGetFirstSpellLanguage(&languages[0]) == ZOV_OK);
        CHECK(languages[0] == LANG_ENGLISH); // is installed with the library
        ZOVERR end;
        for (int32_t language; !(end = ZovGetNextSpellLanguage(&language)); languages.push_back(language))
            CHECK(std::count(languages.begin(), languages.end(), language) == 0);
        CHECK(end == ZOV_SPELL_NO_MORE);

        int32_t language = 0;
        ZovGetFirstSpellLanguage(&language);
        std::thread([] { // comes as far as the next one
            int32_t other = 0;
            ZovGetFirstSpellLanguage(&other);
            ZovGetNextSpellLanguage(&other);
        })
            .join();
        CHECK(ZovGetNextSpellLanguage(&language) == ZOV_OK);
        CHECK(language == languages[1]);
    }
    for (const std::string &dictionary : {british, esperanto}) {
        std::filesystem::remove(dictionary + ".aff");
        std::filesystem::remove(dictionary + ".dic");
    }
}

TEST_CASE("code pages and document formats are found by name")
{
    Library library;
    std::vector<std::string> pages = names(ZovGetFirstCodePage, ZovGetNextCodePage);
    CHECK(pages.size() > 5);
    char name[100];
    uint32_t type = 0;
    for (const std::string &page : pages) {
        CAPTURE(page);
        CHECK(ZovGetCodePageInfo(page.c_str(), name, sizeof name, &type) == ZOV_OK);
        CHECK(ZovSetCodePage(page.c_str()) == ZOV_OK);
        CHECK(ZovGetCodePage(name, sizeof name) == ZOV_OK);
        CHECK(name == page);
    }
    REQUIRE(ZovSetCodePage("Windows ANSI") == ZOV_OK);
    uint8_t byte[4] = {};
    char16_t unicode = 0;
    uint16_t code = 0;
    uint32_t length = 0;
    CHECK(ZovConvertUnicode2CodePage(u'é', byte) == ZOV_OK);
    CHECK(byte[0] == 0xE9);
    CHECK(ZovConvertCodePage2Unicode(0xE9, &unicode) == ZOV_OK);
    CHECK(unicode == u'é');
    CHECK(ZovConvertCodePage2Intern(byte, &code) == ZOV_OK);
    CHECK(ZovConvertIntern2CodePage(code, sizeof byte, byte, &length) == ZOV_OK);
    CHECK(byte[0] == 0xE9);
    CHECK(length == 1);

    char16_t missing[300] = u"";
    CHECK(ZovSetLanguagesPlus(u"Ж") == ZOV_OK);
    CHECK(ZovCheckCodePage(missing, sizeof missing) == ZOV_CHR_FILTERED);
    CHECK(std::u16string(missing).find(u'Ж') != std::u16string::npos);
    CHECK(std::u16string(missing).find(u'A') == std::u16string::npos);

    std::vector<std::string> formats = names(ZovGetFirstTextFormat, ZovGetNextTextFormat);
    CHECK(formats.size() >= 2);
    for (const std::string &format : formats) {
        CAPTURE(format);
        OUTPUTCONVERTERINFO info{};
        CHECK(ZovGetTextFormatInfo(format.c_str(), &info) == ZOV_OK);
        CHECK(std::strlen(info.extension) >= 3);
        const ZOVERR code = ZovSetTextFormat(format.c_str());
        CHECK((code == ZOV_OK || code == ZOV_TXT_ENTRIES)); // office programs that write some formats may be missing
        CHECK(ZovGetTextFormat(name, sizeof name) == ZOV_OK);
        CHECK(name == format);
    }

    const struct {
        ZOVERR (*first)(char *, uint32_t), (*next)(char *, uint32_t);
        const std::vector<std::string> &names;
    } lists[] = {{ZovGetFirstCodePage, ZovGetNextCodePage, pages},
                 {ZovGetFirstTextFormat, ZovGetNextTextFormat, formats}};
    for (const auto &list : lists) { // another thread reads it meanwhile
        CHECK(list.first(name, sizeof name) == ZOV_OK);
        std::thread([&] { names(list.first, list.next); }).join();
        CHECK(list.next(name, sizeof name) == ZOV_OK);
        CHECK(name == list.names[1]);
    }

    OUTDOCUMENT document{};
    OUTCHARACTER character{};
    CHECK(ZovGetOutputParameters(&document, nullptr, &character, nullptr) == ZOV_OK);
    document.TableMethod ^= 1;
    const int32_t wanted = document.TableMethod;
    CHECK(ZovSetOutputParameters(&document, nullptr, nullptr, nullptr) == ZOV_OK);
    CHECK(ZovGetOutputParameters(&document, nullptr, nullptr, nullptr) == ZOV_OK);
    CHECK(document.TableMethod == wanted);

    const std::string usual = character.FontNames[0];
    OUTCHARACTER other = character;
    other.FontNames[0] = "Another";
    CHECK(ZovSetOutputParameters(nullptr, nullptr, &other, nullptr) == ZOV_OK);
    CHECK(ZovSetOutputParameters(nullptr, nullptr, &character, nullptr) == ZOV_OK); // put back as it was handed out
    CHECK(ZovGetOutputParameters(nullptr, nullptr, &other, nullptr) == ZOV_OK);
    CHECK(other.FontNames[0] == usual);
}

TEST_CASE("pages move between image files")
{
    Library library;
    Folder folder;
    const std::string file = folder / "a.tif", other = folder / "b.tif";
    HIMG page[6] = {};
    for (int i = 1; i < 6; ++i)
        page[i] = numbered_page(i);
    const auto save = [](const std::string &name, HIMG image) { return ZovSaveImg(name.c_str(), FF_TIFG4, image, 1); };
    CHECK(save(file, page[1]) == ZOV_OK);
    CHECK(save(file, page[2]) == ZOV_OK);
    CHECK(save(other, page[3]) == ZOV_OK);
    CHECK(save(other, page[4]) == ZOV_OK);
    CHECK(pages_of(file) == "12");

    CHECK(ZovAppendImgFilePage(file.c_str(), other.c_str(), 0) == ZOV_OK);
    CHECK(pages_of(file) == "123");
    CHECK(ZovInsertImgFilePage(page[5], file.c_str(), 0, FF_TIFHU) == ZOV_OK);
    CHECK(pages_of(file) == "5123");
    CHECK(ZovCopyImgFilePage(other.c_str(), 1, file.c_str(), 1) == ZOV_OK);
    CHECK(pages_of(file) == "54123");
    CHECK(ZovUpdateImgFilePage(page[2], file.c_str(), 0, FF_TIFPB) == ZOV_OK);
    CHECK(ZovReplaceImgFilePage(file.c_str(), 4, other.c_str(), 1) == ZOV_OK);
    CHECK(pages_of(file) == "24124");
    CHECK(ZovDeleteImgFilePage(file.c_str(), 2) == ZOV_OK);
    CHECK(ZovPackImgFile(file.c_str()) == ZOV_OK);
    CHECK(pages_of(file) == "2424");
    CHECK(ZovDeleteImgFilePage(file.c_str(), 9) == ZOV_IMF_FORMAT);

    IMG_INFO info{};
    int32_t format = -1, paletted = -1, answer = -1;
    CHECK(ZovGetImgFilePageInfo(file.c_str(), 1, &info, &format, &paletted) == ZOV_OK);
    CHECK(info.width == 64);
    CHECK(info.xres == 300);
    CHECK(format == FF_TIFG4);
    CHECK(paletted == 0);
    CHECK(ZovIsMultipageImgFileFormat(FF_TIFG4, &answer) == ZOV_OK);
    CHECK(answer == 1);
    CHECK(ZovIsMultipageImgFileFormat(FF_PNG, &answer) == ZOV_OK);
    CHECK(answer == 0);
    CHECK(ZovMatchImgFileFormat(page[1], FF_TIFG4, &answer) == ZOV_OK);
    CHECK(answer == 1);
    CHECK(ZovMatchImgFileFormat(page[1], FF_JPG_GOOD, &answer) == ZOV_OK);
    CHECK(answer == 0);

    const RECT left{0, 0, 3, 16};
    CHECK(ZovSaveImgArea((folder / "c.png").c_str(), FF_PNG, page[5], &left, 0) == ZOV_OK);
    CHECK(pages_of(folder / "c.png") == "3");

    // The file source goes from page to page; an open file is read from its handle.
    HIMG image = nullptr;
    ZovSetImgSource(IMG_SOURCE_FILE);
    CHECK(ZovSetImgFileName(file.c_str()) == ZOV_OK);
    for (int expected : {2, 4}) {
        CHECK(ZovLoadImg(&image) == ZOV_OK);
        CHECK(black_pixels(image) == expected);
        CHECK(ZovFreeImg(image) == ZOV_OK);
    }
    uint32_t handle = 0;
    REQUIRE(ZovOpen(other.c_str(), ZOV_READ, &handle) == ZOV_OK);
    CHECK(ZovLoadImgEx(&image, &handle) == ZOV_OK);
    CHECK(black_pixels(image) == 3);
    CHECK(ZovFreeImg(image) == ZOV_OK);
    CHECK(ZovClose(handle) == ZOV_OK);
    for (int i = 1; i < 6; ++i)
        CHECK(ZovFreeImg(page[i]) == ZOV_OK);
}

TEST_CASE("functions on images")
{
    Library library;
    HIMG image = numbered_page(5), result = nullptr;
    const RECT corner{0, 0, 8, 8};
    IMG_INFO info{};
    void *bits = nullptr;
    CHECK(ZovRotateImgArea(image, &corner, IMG_ROTATE_RIGHT, &info, &bits) == ZOV_OK);
    CHECK(static_cast<uint8_t *>(bits)[0] == 0x08); // line 3 from the top is column 3 from the right
    CHECK(ZovFreeImgArea(bits) == ZOV_OK);
    CHECK(ZovInvertImgArea(image, &corner) == ZOV_OK);
    CHECK(black_pixels(image) == 64 - 5);
    CHECK(ZovClearImgArea(image, &corner) == ZOV_OK);
    CHECK(black_pixels(image) == 0);
    CHECK(ZovInvertImgArea(image, nullptr) == ZOV_OK);
    CHECK(black_pixels(image) == 64 * 16);

    const SIZE half{32, 8};
    CHECK(ZovTransformImg(image, nullptr, &half, 8, &result) == ZOV_OK);
    CHECK(ZovGetImgInfo(result, &info) == ZOV_OK);
    CHECK(info.width == 32);
    CHECK(info.bitsPerPixel == 8);
    HIMG twice = nullptr;
    CHECK(ZovConvertImg2BW(result, IMG_CONV_SET, 50, 128, IMG_RESENH_NO, &twice) == ZOV_OK);
    CHECK(black_pixels(twice) == 32 * 8);
    CHECK(ZovFreeImg(twice) == ZOV_OK);

    int32_t paletted = -1;
    uint8_t palette[768] = {}, found[768] = {};
    for (int i = 0; i < 768; ++i)
        palette[i] = static_cast<uint8_t>(i / 3);
    palette[3] = 200;
    CHECK(ZovSetImgPalette(image, palette) == ZOV_PARAMETER); // of one bit
    CHECK(ZovGetImgPalette(result, found) == ZOV_PARAMETER);  // none yet
    CHECK(ZovSetImgPalette(result, palette) == ZOV_OK);
    CHECK(ZovGetImgPalette(result, found) == ZOV_OK);
    CHECK(std::memcmp(palette, found, sizeof found) == 0);
    CHECK(ZovIsImgPalette(result, &paletted) == ZOV_OK);
    CHECK(paletted == 1);
    CHECK(ZovTransformImgPalette(result, nullptr, &half, &twice) == ZOV_OK);
    CHECK(ZovIsImgPalette(twice, &paletted) == ZOV_OK);
    CHECK(paletted == 1);
    CHECK(ZovFreeImg(twice) == ZOV_OK);
    CHECK(ZovFreeImg(result) == ZOV_OK);

    CHECK(ZovRotateImg(image, IMG_ROTATE_RIGHT) == ZOV_OK);
    CHECK(ZovGetImgInfo(image, &info) == ZOV_OK);
    CHECK(info.width == 16);
    POINT corners[2] = {{0, 0}, {0, 0}}; // to the turned image, and back to the page as it was
    CHECK(ZovTransformCoordinates(image, 1, &corners[0], 0) == ZOV_OK);
    CHECK(corners[0].x == 15);
    CHECK(ZovTransformCoordinates(image, 1, &corners[1], 1) == ZOV_OK);
    CHECK(corners[1].y == 15);
    CHECK(ZovDeskewImg(image, 100) == ZOV_OK);
    CHECK(ZovDespeckleImg(image) == ZOV_OK);
    int32_t slope = -1, rotation = -1;
    CHECK(ZovDetectImgSkew(image, &slope, &rotation) == ZOV_OK);
    CHECK(ZovFreeImg(image) == ZOV_OK);

    uint8_t memory[] = {0xFF, 0x80, 0, 0, 0xF0, 0, 0, 0};
    const IMG_INFO size{10, 2, 200, 200, 4, 1};
    uint8_t *given = nullptr;
    CHECK(ZovSetImgMemory(memory, &size) == ZOV_OK);
    CHECK(ZovGetImgMemory2(&given, &info) == ZOV_OK);
    CHECK(given == memory);
    CHECK(info.width == 10);
    ZovSetImgSource(IMG_SOURCE_MEMORY);
    CHECK(ZovLoadImg(&image) == ZOV_OK);
    CHECK(black_pixels(image) == 13);
    CHECK(ZovFreeImg(image) == ZOV_OK);
}

TEST_CASE("letters of a host become a document")
{
    Library library;
    Folder folder;
    HIMG image = nullptr;
    REQUIRE(ZovCreateImg(600, 200, 300, 300, 1, &image) == ZOV_OK);
    ZONE zone{};
    zone.rect = {0, 0, 600, 200};
    zone.type = '1';
    REQUIRE(ZovAddZone(image, &zone, 0) == ZOV_OK);
    std::vector<LETTER> letters;
    for (char16_t character : {u'Z', u'é', u'!'}) {
        LETTER letter{};
        letter.left = static_cast<uint16_t>(50 + 40 * letters.size());
        letter.top = 50;
        letter.width = 30;
        letter.height = 40;
        letter.baseline = 40;
        letter.code = letter.alt1 = letter.alt2 = character;
        letter.size = 12;
        letter.language = letter.language2 = -1;
        letters.push_back(letter);
    }
    letters.back().ends = LETTER_END_WORD | LETTER_END_LINE | LETTER_END_PARAGRAPH | LETTER_END_ZONE | LETTER_END_PAGE;
    CHECK(ZovPutLetters(image, letters.data(), 3) == ZOV_OK);
    const std::string result = folder / "page.res";
    CHECK(ZovWriteRDFile(image, result.c_str()) == ZOV_OK);
    CHECK(ZovSetTextFormat("Text - Standard") == ZOV_OK);
    CHECK(ZovConvert2Doc(result.c_str(), ".") == ZOV_OK);
    void *text = nullptr;
    uint32_t length = 0;
    CHECK(ZovGetText(&text, &length) == ZOV_OK);
    CHECK(std::string(static_cast<char *>(text), length).find("Zé!") != std::string::npos);
    CHECK(ZovGetLastError(nullptr, nullptr, 0) == ZOV_OK);
    REQUIRE(ZovSetCodePage("Windows Cyrillic") == ZOV_OK);
    CHECK(ZovSetTextFormat("ASCII Standard for Windows") == ZOV_OK);
    CHECK(ZovConvert2Doc(result.c_str(), ".") == ZOV_OK);
    int32_t lost = 0;
    CHECK(ZovGetLastError(&lost, nullptr, 0) == ZOV_CHR_NO_EQUIVALENT);
    CHECK(lost == 1);
    CHECK(ZovFreeText() == ZOV_OK);
    CHECK(ZovGetText(&text, &length) == ZOV_OK);
    CHECK(length == 0);
    CHECK(ZovFreeRecognitionData(image) == ZOV_OK);
    LETTER *left = nullptr;
    int32_t count = -1;
    CHECK(ZovGetLetters(image, &left, &count) == ZOV_OK);
    CHECK(count == 0);
    CHECK(ZovWriteRDFile(nullptr, result.c_str()) == ZOV_PARAMETER);
    CHECK(ZovFreeImg(image) == ZOV_OK);
}
