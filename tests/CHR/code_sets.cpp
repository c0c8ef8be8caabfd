#include <cstdio>
#include <cstring>
#include <doctest/doctest.h>
#include <iconv.h>
#include <map>
#include <string>

#include "chr.h"
#include "zovcore.h"
#include "zovfile.h"

namespace {

struct Start {
    Start() { REQUIRE(ChrInit() == ZOV_OK); }
    ~Start() { ChrQuit(); }
};

// The byte of a character in a code page of the system's converter, 0 none.
class SystemConverter {
public:
    explicit SystemConverter(const char *codePage) : converter_(iconv_open(codePage, "UTF-16LE")) {}
    ~SystemConverter() { iconv_close(converter_); }
    bool known() const { return converter_ != iconv_t(-1); }
    uint8_t operator()(char16_t unicode) const
    {
        char byte = 0, *in = reinterpret_cast<char *>(&unicode), *out = &byte;
        size_t inSize = sizeof unicode, outSize = 1;
        iconv(converter_, nullptr, nullptr, nullptr, nullptr);
        return iconv(converter_, &in, &inSize, &out, &outSize) == 0 ? uint8_t(byte) : uint8_t(0);
    }

private:
    iconv_t converter_;
};

using Differences = std::map<char16_t, uint8_t>;

// Latin letters for Greek ones of the same shape, plain quotation marks and hyphens.
Differences with_shapes(Differences own)
{
    own.insert({{u'„', 0x22}, {u'“', 0x22}, {u'”', 0x22}, {0xAD, 0x2D}, {u'—', 0x2D}, {u'‹', 0x3C}, {u'›', 0x3E}});
    return own;
}

Differences with_greek(Differences own)
{
    own.insert({{u'‚', 0x60}, {u'‘', 0x60}, {u'’', 0x27}, {u'–', 0x2D}, {u'■', 0},   {u'Α', 'A'}, {u'Β', 'B'},
                {u'Ε', 'E'},  {u'Ζ', 'Z'},  {u'Η', 'H'},  {u'Ι', 'I'},  {u'Κ', 'K'}, {u'Μ', 'M'}, {u'Ν', 'N'},
                {u'Ο', 'O'},  {u'Ρ', 'P'},  {u'Τ', 'T'},  {u'Υ', 'Y'},  {u'Χ', 'X'}, {u'ο', 'o'}, {u'υ', 'u'}});
    return with_shapes(own);
}

} // namespace

TEST_CASE("Code sets with a published code page")
{
    struct {
        uint32_t set;
        const char *codePage;
        Differences own;
    } const cases[] = {
        {0, "CP437",
         with_greek({{u'•', 0xF9},
                     {u'∎', 0xFE},
                     {u'¶', 0x14},
                     {u'¦', 0xB3},
                     {u'§', 0x15},
                     {u'Έ', 0x90},
                     {u'ε', 0},
                     {u'ό', 0xA2},
                     {u'ύ', 0xA3},
                     {u'ϋ', 0x81},
                     {u'φ', 0}})},
        {1, "HP-ROMAN8",
         with_greek({{u'•', 0xF2},
                     {u'∎', 0xFC},
                     {u'¦', 0x7C},
                     {u'Ά', 0xE0},
                     {u'Έ', 0xDC},
                     {u'Ί', 0xE5},
                     {u'Ό', 0xE7},
                     {u'Ύ', 0xB1},
                     {u'ό', 0xC6},
                     {u'ύ', 0xC7},
                     {u'ϋ', 0xCF}})},
        {2, "CP1252", {{u'∎', 0x7F}, {u'Ž', 0}, {u'ž', 0}}},
        {4, "CP737",
         with_shapes({{u'•', 0xF9},
                      {u'∎', 0xFE},
                      {u'ß', 0x99},
                      {u'²', 0},
                      {u'·', 0},
                      {u'÷', 0},
                      {u'■', 0},
                      {u'°', 0},
                      {u'Ϊ', 0},
                      {u'Ϋ', 0}})},
        {5, "CP1253", {{u'∎', 0x7F}, {u'ª', 0xAA}, {u'µ', 0}}},
        {6, "CP1250", {{u'∎', 0x7F}}},
        {7, "CP1254", {{u'∎', 0x7F}, {u'ƒ', 0}}},
        {8, "CP1257", {{u'∎', 0x7F}, {u'²', 0}, {u'¸', 0}, {u'¯', 0}, {u'¨', 0}, {u'¢', 0}}},
        {9, "CP1251", {{u'∎', 0x7F}, {u'€', 0}}},
        {14,
         "MACINTOSH",
         {{u'¸', 0xFE}, {0xAD, 0xD0}, {u'Δ', 0xC6}, {u'Π', 0xB8}, {u'Σ', 0xB7}, {u'σ', 0xB6}, {u'◊', 0}, {u'ı', 0}}},
        {16, "MAC-CENTRALEUROPE", {{0xAD, 0xD0}, {u'Δ', 0xC6}, {u'Σ', 0xB7}, {u'σ', 0xB6}, {u'◊', 0}}},
    };
    for (const auto &test : cases) {
        CAPTURE(std::string(test.codePage));
        SystemConverter converter(test.codePage);
        REQUIRE(converter.known());
        for (int32_t i = 0; i < CHR_COUNT; ++i) {
            const CHRINFO &character = *ChrGetChrInfo(i);
            CAPTURE(int(character.unicode));
            auto own = test.own.find(character.unicode);
            CHECK(character.bytes[test.set] == (own != test.own.end() ? own->second : converter(character.unicode)));
        }
    }
}

TEST_CASE("Text through the export set")
{
    Start start;
    struct {
        const char *set;
        const char16_t *text;
        std::string bytes;
        ZOVERR result;
    } const cases[] = {
        {"windows ansi  ", u"Añ€", "A\xF1\x80", ZOV_OK},
        {"Windows Cyrillic", u"Жук", "\xC6\xF3\xEA", ZOV_OK},
        {"Windows ANSI", u"ŵīıж\xFFFD", "wii^~", ZOV_CHR_NO_EQUIVALENT}, // stand-ins
        {"Bit7 for RTF", u"Ætéρ", "Ater", ZOV_OK},
        {"Unicode", u"Aж", {"A\0\x36\x04", 4}, ZOV_OK},
        {"WordPerfect", u"Aé", {"A\xF0\x29\x01\xF0", 5}, ZOV_OK},
        {"WordPerfect Old", u"Aé", {"A\xC0\x29\x01\xC0", 5}, ZOV_OK},
        {"WordPerfect No", u"Aé", {"A\0\x29\x01", 4}, ZOV_OK},
        {"Windows ANSI", u"a漢", "a", ZOV_CHR_UNKNOWN},
    };
    for (const auto &test : cases) {
        CAPTURE(std::string(test.set));
        CHECK(ChrSetExport(test.set) == ZOV_OK);
        uint8_t bytes[16];
        uint32_t size = sizeof bytes;
        CHECK(ChrConvExportFromUnicodeString(test.text, &size, bytes) == test.result);
        CHECK(std::string(bytes, bytes + size) == test.bytes);
        char16_t back[8];
        if (test.result || !std::strcmp(test.set, "Bit7 for RTF"))
            continue;
        CHECK(ChrConvExport2UnicodeString(bytes, sizeof back, back) == ZOV_OK);
        CHECK(back == std::u16string(test.text));
        CHECK(ChrConvExport2UnicodeString(bytes, 4, back) == ZOV_CHR_BUFFER); // and ends the text
        CHECK((back[0] == test.text[0] && back[1] == 0));
    }
    CHECK(ChrSetExport("No such set") == ZOV_CHR_ARGUMENT);
}

TEST_CASE("WordPerfect's own characters are read by a reader of its documents")
{
    Start start;
    // The shortest documents of versions 5 and 6: where the text begins, product, file type, version.
    const std::string version5("\xFFWPC\x1A\0\0\0\x01\x0A\0\x01\0\0\0\0\xFB\xFF\0\0\0\0\0\0\0\0", 26);
    std::string version6("\xFFWPC\0\x02\0\0\x01\x0A\x02\x01\0\0\x1E\0", 16);
    version6.resize(30);
    version6 += std::string("\x02\0\x01\0", 4);
    version6.resize(512);
    struct {
        const char *set;
        const std::string &head;
    } const cases[] = {{"WordPerfect Old", version5}, {"WordPerfect", version6}};
    for (const auto &test : cases) {
        CAPTURE(std::string(test.set));
        CHECK(ChrSetExport(test.set) == ZOV_OK);
        uint8_t bytes[200];
        uint32_t size = sizeof bytes;
        CHECK(ChrConvExportFromUnicodeString(u"AéŁŵ•€Ωω“”—½Жщй", &size, bytes) == ZOV_OK);
        std::FILE *file = std::fopen("chr_test.wpd", "wb");
        REQUIRE(file);
        std::fwrite(test.head.data(), 1, test.head.size(), file);
        std::fwrite(bytes, 1, size, file);
        std::fclose(file);
        std::FILE *reader = popen("wpd2text chr_test.wpd", "r");
        REQUIRE(reader);
        char text[200] = "";
        CHECK(std::fscanf(reader, "%199s", text) == 1);
        pclose(reader);
        std::remove("chr_test.wpd");
        CHECK(std::string(text) == "AéŁŵ•€Ωω“”—½Жщй");
    }
}

TEST_CASE("Words and bytes of a named set")
{
    EXPORTSET *set;
    REQUIRE(ChrCreateTmpSet("Windows Eastern", &set) == ZOV_OK);
    char bytes[32];
    CHECK(ChrConvTmpSetFromUnicode2Bit8String(u"žluťoučký", set, bytes) == ZOV_OK);
    CHECK(std::string(bytes) == "\x9Elu\x9Dou\xE8k\xFD");
    char16_t *text = reinterpret_cast<char16_t *>(bytes); // in the same memory
    CHECK(ChrConvTmpSetFromBit82UnicodeString(bytes, set, text) == ZOV_OK);
    CHECK(std::u16string(text) == u"žluťoučký");
    char16_t unicode;
    CHECK(ChrConvTmpSetFromBit82Unicode(0xBD, set, &unicode) == ZOV_OK); // known to the code page only
    CHECK(unicode == u'˝');
    ChrFreeTmpSet(set);
    CHECK(ChrConv8_2_Unicode('a', "Unicode", &unicode) == ZOV_CHR_ARGUMENT);
}

TEST_CASE("Sets from a file")
{
    char home[1024];
    REQUIRE(ZovGetHomePath(home, sizeof home) == ZOV_OK);
    std::string file = std::string(home) + "chr_test.set";
    std::FILE *out = std::fopen(file.c_str(), "wb");
    REQUIRE(out);
    std::fputs("notes\r\n"
               "set 3: Own ANSI        Code Page 1252  \r\n"
               " 164: U 20AC\r\n"
               " 165: s : 198\r\n"
               " 166: [e']\n"
               " 97:-\n"
               "\t98: -\n"
               "set 3: Broken          Code Page 1252  \n"
               " 300: U 20AC\n"
               "Set 1:Special         Special CodePage\n"
               " 200 : U 41\n",
               out);
    std::fclose(out);
    {
        Start start;
        CODEPAGEINFO info;
        CHECK(ChrGetCodePageInfoStruc("own ansi", &info) == ZOV_OK);
        CHECK((info.kind == CODEPAGE_WINDOWS && info.codePage == 1252));
        CHECK(ChrGetCodePageInfoStruc("Special", &info) == ZOV_OK);
        CHECK(info.kind == CODEPAGE_MULTILINGUAL);
        CHECK(ChrGetCodePageInfoStruc("Broken", &info) == ZOV_CHR_ARGUMENT);

        CHECK(ChrSetExport("Own ANSI") == ZOV_OK);
        struct {
            char16_t unicode;
            uint8_t byte;
            ZOVERR result;
        } const cases[] = {
            {u'€', 164, ZOV_OK},
            {u'Ж', 165, ZOV_OK},
            {u'b', 'b', ZOV_OK},
            {u'¤', '$', ZOV_CHR_NO_EQUIVALENT},
            {u'a', '^', ZOV_CHR_NO_EQUIVALENT},
        };
        for (auto [unicode, byte, result] : cases) {
            uint8_t converted;
            CHECK(ChrConvUnicodeBit8(unicode, &converted) == result);
            CHECK(converted == byte);
        }
        char16_t unicode;
        CHECK(ChrConvBit8Unicode(128, &unicode) == ZOV_CHR_NO_EQUIVALENT); // the euro moved away
        std::remove(file.c_str());
        CHECK(ChrSetExport("Special") == ZOV_CHR_SET_FILE);
    }
    std::remove(file.c_str());
}

TEST_CASE("Sets that hosts may choose")
{
    Start start;
    std::string names;
    char name[20];
    uint16_t multilingual;
    for (ZOVERR result = ChrGetfirstSet(sizeof name, name, &multilingual); !result;
         result = ChrGetnextSet(sizeof name, name, &multilingual))
        names += std::string(name) + (multilingual ? "*," : ",");
    CHECK(names == "Windows ANSI,Windows Greek,Windows Eastern,Windows Turkish,Windows Baltic,Windows Cyrillic,"
                   "Code Page 437,Greek-ELOT,Greek-MEMOTEK,Macintosh,Mac INSO Latin 2,Mac Central EU,Mac Primus CEu,"
                   "Unicode*,WordPerfect*,EBCDIC          *,Roman 8,");

    LANG_ENA russian = {};
    russian[34] = 1;
    CHECK(ChrSetLanguages(russian) == ZOV_OK);
    uint16_t lacking[4];
    CHECK(ChrCheckSet(sizeof lacking, lacking) == ZOV_CHR_FILTERED);
    uint32_t none;
    CHECK(ChrRecommend8bitCodePage(CODEPAGE_WINDOWS, sizeof name, name, &none) == ZOV_OK);
    CHECK((std::string(name) == "Windows Cyrillic" && !none));
    CHECK(ChrSetExport(name) == ZOV_OK);
    CHECK(ChrCheckSetFiltered(CHR_UPPER | CHR_LOWER, sizeof lacking, lacking) == ZOV_OK);
    CHECK(ChrRecommend8bitCodePage(0, sizeof name, name, &none) == ZOV_OK);
    CHECK(none);
}

TEST_CASE("Comparing exported text without regard to case")
{
    Start start;
    struct {
        const char *a, *b;
        int sign;
    } const cases[] = {
        {"abc", "ABC", 0}, {"\xC9t\xE9", "\xE9T\xC9", 0}, {"abc", "ab", 1}, {"ab", "abc", -1}, {"abd", "ABC", 1},
        {"e", "\xC9", -1},
    };
    for (auto [a, b, sign] : cases) {
        int32_t difference;
        CHECK(Chr8CompIString(a, b, &difference) == ZOV_OK);
        CHECK((difference > 0) - (difference < 0) == sign);
    }
}
