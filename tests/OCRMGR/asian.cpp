// Japanese, Chinese and Korean pages: found, read and written by an engine of their own.
#include <filesystem>
#include <fstream>
#include <sstream>
#include <unistd.h>

#include "OCRMGR/manager_state.h"
#include "forms.h"
#include "ocr.h"

namespace {

const std::string CJK = "/usr/share/fonts/opentype/noto/NotoSansCJK-Regular.ttc";

class AsianMode {
public:
    AsianMode()
    {
        start_library();
        OcrSetOmniFontEngineMode(MODE_ASIAN);
    }
    ~AsianMode()
    {
        OcrSetOmniFontEngineMode(MODE_CHOOSE);
        OcrAsnSetLanguages(0, 0);
        OcrAsnSetSettings(0, 0, 0, 0);
        std::filesystem::remove(document);
    }
    std::string written() const
    {
        std::stringstream text;
        text << std::ifstream(document).rdbuf();
        return text.str();
    }

    const std::string document = std::filesystem::temp_directory_path() / ("asian." + std::to_string(getpid()));
};

Sheet set(const std::vector<std::u32string> &lines, bool vertical)
{
    Sheet sheet(1500, 1500, 300);
    sheet.font(CJK, 11);
    for (size_t line = 0; line < lines.size(); ++line)
        for (size_t i = 0; i < lines[line].size(); ++i) {
            if (vertical)
                sheet.move(1300 - 90 * int(line), 150 + 48 * int(i));
            else if (i == 0)
                sheet.move(150, 200 + 90 * int(line));
            if (vertical || i == 0)
                sheet.write(vertical ? lines[line].substr(i, 1) : lines[line]);
        }
    return sheet;
}

} // namespace

TEST_CASE("Asian pages are found, read and written")
{
    const AsianMode mode;
    const std::vector<std::u32string> japanese = {U"日本語の文章を読み取ることができます。",
                                                  U"東京の天気は晴れです。明日は雨が降るでしょう。"};
    const struct {
        uint32_t language;
        std::vector<std::u32string> lines;
        bool vertical;
        std::string text;
    } cases[] = {
        {0, japanese, false,
         "日本語の文章を読み取ることができます。\n東京の天気は晴れです。明日は雨が降るでしょう。\n"},
        {0, japanese, true, "日本語の文章を読み取ることができます。\n東京の天気は晴れです。明日は雨が降るでしょう。\n"},
        {1, {U"中国的首都是北京。"}, false, "中国的首都是北京。\n"},
        {2, {U"臺灣的天氣很好。"}, false, "臺灣的天氣很好。\n"},
        {3, {U"한국어 문장을 읽을 수 있습니다."}, false, "한국어 문장을 읽을 수 있습니다.\n"},
    };
    for (const auto &c : cases) {
        CAPTURE(c.text);
        OcrAsnSetLanguages(c.language, 0);
        Page page(set(c.lines, c.vertical), true);
        CHECK(ZovRecognize(page, mode.document.c_str()) == ZOV_OK);
        CHECK(mode.written() == c.text);
        std::filesystem::remove(mode.document);
    }

    // Pages are added to the document, in any format; nothing is written without a name.
    OcrAsnSetLanguages(3, 0);
    Page page(set(cases[4].lines, false), true);
    const struct {
        uint32_t format, detailed;
        std::vector<std::string> parts; // in this order
    } formats[] = {
        {0, 0, {"한국어 문장을 읽을 수 있습니다.\n", "\f", "한국어 문장을 읽을 수 있습니다.\n"}},
        {1,
         0,
         {"<?xml", "<page width=\"1500\"", "<line>한국어 문장을 읽을 수 있습니다.</line>", "</page>\n<page",
          "</document>"}},
        {1, 1, {"<sign left=\"", "confidence=\"", "\">한</sign>", "</document>"}},
        {2, 0, {"{\\rtf1", "\\u-10916?\\u-21139?\\u-14924? ", "\\par\n\\page\n", "\\par\n}"}},
    };
    for (const auto &f : formats) {
        OcrAsnSetSettings(f.format, f.detailed, 0, 0);
        for (int time = 0; time < 2; ++time)
            CHECK(ZovRecognize(page, mode.document.c_str()) == ZOV_OK);
        const std::string text = mode.written();
        size_t at = 0;
        for (const std::string &part : f.parts) {
            CAPTURE(part);
            at = text.find(part, at);
            REQUIRE(at != text.npos);
            at += part.size();
        }
        CHECK(at + 1 >= text.size());
    }
    // Blank pages leave it alone, and begin none.
    Page blank(set({}, false), true);
    const std::string before = mode.written();
    CHECK(ZovRecognize(blank, mode.document.c_str()) == ZOV_OCR_NO_ZONES);
    CHECK(mode.written() == before);
    std::filesystem::remove(mode.document);
    CHECK(ZovRecognize(blank, mode.document.c_str()) == ZOV_OCR_NO_ZONES);
    CHECK_FALSE(std::filesystem::exists(mode.document));
    // Documents in memory grow as well.
    OcrAsnSetSettings(0, 0, 0, 0);
    for (int time = 0; time < 2; ++time)
        CHECK(ZovRecognize(page, "*asian") == ZOV_OK);
    uint32_t file = 0, size = 0;
    void *data = nullptr;
    REQUIRE(ZovOpen("*asian", ZOV_READ_WRITE, &file) == ZOV_OK);
    REQUIRE(ZovGetMemFilePtr(file, &data, &size) == ZOV_OK);
    const std::string line = cases[4].text;
    CHECK(std::string(static_cast<char *>(data), size) == line + "\f" + line);
    ZovClose(file);
    std::filesystem::remove(mode.document);
    CHECK(ZovRecognize(page, nullptr) == ZOV_OK);
    CHECK(ZovRecognize(page, ".") == ZOV_OK);
    CHECK_FALSE(std::filesystem::exists(mode.document));
}

TEST_CASE("an Asian page that lies upside down is turned, and answers that it could not be read when nobody does")
{
    const AsianMode mode;
    const std::u32string first = U"日本語の文章を読み取ることができます。", second = U"明日は雨が降るでしょう。";
    Page page(set({first, second, first, second}, false), true);
    REQUIRE(ZovRotateImg(page, IMG_ROTATE_DOWN) == ZOV_OK);
    CHECK(ZovRecognize(page, mode.document.c_str()) == ZOV_OCR_NO_TEXT);
    std::filesystem::remove(mode.document);
    CHECK(ZovPreprocessImg(page) == ZOV_OK);
    CHECK(ZovRecognize(page, mode.document.c_str()) == ZOV_OK);
    const std::string both = "日本語の文章を読み取ることができます。\n明日は雨が降るでしょう。\n";
    CHECK(mode.written() == both + both);
}

TEST_CASE("No cell of a ruled table is lost on an Asian page, and no ruling line is read")
{
    const AsianMode mode;
    OcrAsnSetLanguages(3, 0);
    const std::u32string cells[4][3] = {{U"품명", U"수량", U"금액"},
                                        {U"사무용 책상", U"19", U"935,000"},
                                        {U"회전 의자", U"30", U"902,000"},
                                        {U"합계", U"49", U"1837,000"}};
    constexpr int LEFT = 150, TOP = 150, WIDTH = 400, HEIGHT = 90, THICK = 3;
    Sheet sheet(1500, 1000, 300);
    sheet.font(CJK, 11);
    for (int row = 0; row <= 4; ++row)
        sheet.rule(LEFT, TOP + HEIGHT * row, 3 * WIDTH, THICK);
    for (int column = 0; column <= 3; ++column)
        sheet.rule(LEFT + WIDTH * column, TOP, THICK, 4 * HEIGHT);
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 3; ++column) {
            sheet.move(LEFT + WIDTH * column + 30, TOP + HEIGHT * row + 60);
            sheet.write(cells[row][column]);
        }
    Page page(sheet, true);
    REQUIRE(ZovRecognize(page, mode.document.c_str()) == ZOV_OK);
    CHECK(mode.written() == "품명 수량 금액\n사무용 책상 19 935,000\n회전 의자 30 902,000\n합계 49 1837,000\n");
}

TEST_CASE("English names on Korean pages are read, with the syllables beside them")
{
    const AsianMode mode;
    OcrAsnSetLanguages(3, 0);
    const std::string text = "계약서 사본을 iPhone 파일로 보내 주세요.\n"
                             "SCSI 케이블 3개와 HX-200 프린터를 주문합니다.\n"
                             "협약(NDA)은 Samsung에서 5년 동안 12% 늘었다.\n";
    Page page(set({U"계약서 사본을 iPhone 파일로 보내 주세요.", U"SCSI 케이블 3개와 HX-200 프린터를 주문합니다.",
                   U"협약(NDA)은 Samsung에서 5년 동안 12% 늘었다."},
                  false),
              true);
    REQUIRE(ZovRecognize(page, mode.document.c_str()) == ZOV_OK);
    CHECK(mode.written() == text);
}

TEST_CASE("level lines that mix scripts are not read as if they leaned")
{
    const AsianMode mode;
    OcrAsnSetLanguages(3, 0);
    HIMG page = nullptr;
    REQUIRE(ZovLoadImgFilePage(QV_TEST_DATA "/level_korean.png", 0, &page) == ZOV_OK);
    CHECK(ZovRecognize(page, mode.document.c_str()) == ZOV_OK);
    CHECK(mode.written().find("케이블 3개와 HX-200 2대를 주문합니다.") != std::string::npos);
    ZovFreeImg(page);
}

TEST_CASE("the paragraphs of an Asian page stay apart")
{
    const AsianMode mode;
    OcrAsnSetSettings(2, 0, 0, 0);
    const std::vector<std::u32string> lines = {U"会議のお知らせ", U"日本語の文章を読み取ることができます。明日は雨が",
                                               U"降るでしょう。", U"東京の天気"};
    Page page(set(lines, false), true);
    REQUIRE(ZovRecognize(page, mode.document.c_str()) == ZOV_OK);
    const std::string text = mode.written();
    size_t paragraphs = 0;
    for (size_t at = 0; (at = text.find("\\par\n", at)) != text.npos; ++at)
        ++paragraphs;
    CHECK(paragraphs == 3);
}

TEST_CASE("a Korean letter in one column is read line by line")
{
    const AsianMode mode;
    OcrAsnSetLanguages(3, 0);
    HIMG page = nullptr;
    REQUIRE(ZovLoadImgFilePage(QV_TEST_DATA "/korean_letter.png", 0, &page) == ZOV_OK);
    CHECK(ZovRecognize(page, mode.document.c_str()) == ZOV_OK);
    CHECK(mode.written().find("네 시에 끝날 예정입니다. 장소는 본사") != std::string::npos);
    ZovFreeImg(page);
}

TEST_CASE("the way up of an Asian page shows in its signs")
{
    start_library();
    const std::u32string line = U"日本語の文章を読み取ることができます。東京の天気は晴れです。";
    const struct {
        int32_t turn, back;
    } cases[] = {{IMG_ROTATE_NO, IMG_ROTATE_NO},
                 {IMG_ROTATE_RIGHT, IMG_ROTATE_LEFT},
                 {IMG_ROTATE_DOWN, IMG_ROTATE_DOWN},
                 {IMG_ROTATE_LEFT, IMG_ROTATE_RIGHT}};
    for (const auto &c : cases) {
        CAPTURE(c.turn);
        Page page(set({line, line, line, line, line, line}, false), true);
        ImageRotate(CImage::CheckHandle(page), c.turn);
        int32_t slope = 9, rotation = 0;
        REQUIRE(OcrAsianDetectSkewAndOrientation(page, &slope, &rotation) == ZOV_OK);
        CHECK(std::abs(slope) <= 2);
        CHECK(rotation == c.back);
    }
}

TEST_CASE("a few lines of Korean stay upright")
{
    const AsianMode mode;
    OcrAsnSetLanguages(3, 0);
    Page page(set({U"안녕하십니까. 다음 주 금요일에 열리는", U"정기 회의에 여러분을 초대합니다.",
                   U"회의는 오후 두 시에 시작하며"},
                  false),
              true);
    int32_t slope = 0, rotation = 0;
    REQUIRE(OcrAsianDetectSkewAndOrientation(page, &slope, &rotation) == ZOV_OK);
    CHECK(rotation == IMG_ROTATE_NO);
}
