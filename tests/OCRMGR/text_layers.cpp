// Pages of PDF files bring their text along: letters where the file says that they stand.
#include "chr.h"
#include "page.h"
#include "zovcore.h"

namespace {

// The letters that a sheet was set with, with another text in the same places.
PDFINFO *layer_of(const Sheet &sheet, const std::u32string &text)
{
    auto *info = new PDFINFO{};
    info->letterCount = uint32_t(sheet.letters.size());
    info->letters = static_cast<LETTER *>(ZovMemAlloc(ZOV_MEM_ZERO, info->letterCount * sizeof(LETTER)));
    size_t at = 0;
    for (uint32_t i = 0; i < info->letterCount; ++i) {
        const SetLetter &set = sheet.letters[i];
        LETTER &letter = info->letters[i];
        while (text[at] == U' ')
            ++at;
        letter.code = U2I(char16_t(text[at++]));
        letter.left = uint16_t(set.left), letter.top = uint16_t(set.top);
        letter.width = uint16_t(set.right - set.left), letter.height = uint16_t(set.bottom - set.top);
        letter.baseline = int16_t(set.baseline - set.top);
        letter.spaces = set.startsWord;
        letter.size = 12;
        letter.language = letter.language2 = -1;
        if (i + 1 == info->letterCount || sheet.letters[i + 1].line != set.line)
            letter.ends = LETTER_END_LINE;
    }
    return info;
}

} // namespace

TEST_CASE("The text of a PDF page corrects what is read from it")
{
    const struct {
        const char32_t *printed, *typed;
        const char *text;
    } cases[] = {
        {U"The qu1ck brown fox jumps over the 1azy dog.", U"The quick brown fox jumps over the lazy dog.",
         "The quick brown fox jumps over the lazy dog."},
        {U"The quick brown fox jumps over the lazy dog.", U"Bce dabfe cdadb fab dcbda fadb bcd edbc bde.",
         "The quick brown fox jumps over the lazy dog."},
    };
    for (const auto &test : cases) {
        Sheet sheet(1400, 500, 200);
        sheet.font(DEJAVU + "DejaVuSans.ttf", 12);
        sheet.write(test.printed);
        Page page(sheet);
        page.add_whole_page();
        CImage::CheckHandle(page)->SetPdfInfo(layer_of(sheet, test.typed));
        REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
        CHECK(page.text() == test.text);
    }
}
