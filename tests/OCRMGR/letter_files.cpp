// Letters between host and image, and in dump files. The files' bytes are written out here, apart from the code that
// writes them.
#include <cstring>

#include "files.h"
#include "ocr.h"
#include "page.h"

TEST_CASE("letters of the host come back in their codes")
{
    Sheet sheet(400, 300, 100);
    Page page(sheet);
    LETTER letters[2]{};
    letters[0].code = u'é';
    letters[0].alt1 = u'e';
    letters[0].ends = 0xFF;
    letters[1].code = u'x';
    letters[1].cell = 7;
    letters[1].ends = LETTER_END_LINE | LETTER_END_WORD;
    REQUIRE(ZovPutLetters(page, letters, 2) == ZOV_OK);
    LETTER *internal = nullptr;
    int32_t count = 0;
    REQUIRE(ZovGetLettersI(page, &internal, &count) == ZOV_OK);
    REQUIRE(count == 2);
    CHECK(internal[0].code != u'é');
    ZovFreeLetters(page, internal);
    const std::vector<LETTER> back = page.letters();
    CHECK(back[0].code == u'é');
    CHECK(back[0].alt1 == u'e');
    CHECK(back[0].alt2 == 0);
    CHECK(back[1].cell == 0);

    letters[1].code = letters[1].alt1 = u'漢'; // the library has no code for it
    REQUIRE(ZovPutLetters(page, letters, 2) == ZOV_OK);
    int32_t lost = 0;
    CHECK(ZovGetLastError(&lost, nullptr, 0) == ZOV_CHR_NO_EQUIVALENT);
    CHECK(lost == 1);
    CHECK(page.letters()[1].code == 0xFFFD);
    CHECK(page.letters()[1].alt1 == 0);
}

TEST_CASE("dump files")
{
    Folder folder;
    const std::string name = folder.name + "/letters.lcs";
    LETTER letters[3]{};
    for (int i = 0; i < 3; ++i) {
        letters[i].left = uint16_t(10 * i);
        letters[i].code = uint16_t(0x2041 + i);
        letters[i].language2 = int16_t(i);
    }
    REQUIRE(OcrWriteLcs2(letters, 3, name.c_str()) == ZOV_OK);
    std::string bytes = read(name);
    REQUIRE(bytes.size() == 132);
    CHECK(bytes.substr(0, 8) == std::string("LCS2\3\0\0\0", 8));
    CHECK(std::memcmp(bytes.data() + 8, letters, sizeof letters) == 0);

    Sheet sheet(400, 300, 100);
    Page page(sheet);
    REQUIRE(OcrReadLcs(page, name.c_str()) == ZOV_OK);
    CHECK(page.letters().size() == 3);

    // The older form has 32 bytes for a letter.
    std::string old("LCS1\2\0\0\0", 8);
    for (int i = 0; i < 2; ++i)
        old.append(reinterpret_cast<const char *>(&letters[i + 1]), 32);
    write(name, old + std::string(16, '\0'));
    REQUIRE(OcrReadLcs(page, name.c_str()) == ZOV_OK);
    const std::vector<LETTER> older = page.letters();
    REQUIRE(older.size() == 2);
    CHECK(older[1].left == 20);
    CHECK(older[1].language2 == 0);

    // Broken files leave the letters alone.
    const std::string broken[] = {"", "LCS", "ABCD\2\0\0\0", std::string("LCS2\xFF\xFF\xFF\xFF", 8),
                                  bytes.substr(0, 100)};
    for (const std::string &file : broken) {
        write(name, file);
        CHECK(OcrReadLcs(page, name.c_str()) == ZOV_FILE_READ);
        CHECK(page.letters().size() == 2);
    }
    CHECK(OcrReadLcs(page, (folder.name + "/none").c_str()) != ZOV_OK);
    CHECK(OcrWriteLcs(page, (folder.name + "/none/x").c_str()) != ZOV_OK);

    page.add_zone({1, 2, 300, 200});
    REQUIRE(OcrWriteLcs(page, name.c_str()) == ZOV_OK);
    bytes = read(name);
    REQUIRE(bytes.size() == 8 + 2 * 36 + 16 + 116);
    const size_t zone = 8 + 2 * 36 + 16;
    CHECK(bytes.substr(zone - 16, 16) == std::string("\x64\0\0\0\x90\1\0\0\x2C\1\0\0\1\0\0\0", 16));
    CHECK(bytes.substr(zone + 4, 16) == std::string("\1\0\0\0\2\0\0\0\x2C\1\0\0\xC8\0\0\0", 16));
    CHECK(bytes[zone + 36] == '1');
}
