// Pages of PDF files bring their text along: letters where the file says that they stand.
#include <span>

#include "chr.h"
#include "imgapi.h"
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

// Black pixels in each letter's box.
std::vector<int> ink_of(CImage &page, std::span<const LETTER> letters)
{
    const BitmapLock lock(&page);
    std::vector<int> ink;
    for (const LETTER &letter : letters) {
        ink.push_back(0);
        for (int y = letter.top; y < letter.top + letter.height; ++y)
            for (int x = letter.left; x < letter.left + letter.width; ++x)
                ink.back() += page.GetLineAddress(y)[x / 8] >> (7 - x % 8) & 1;
    }
    return ink;
}
std::vector<int> ink_of(CImage &page)
{
    return ink_of(page, {page.GetPdfInfo()->letters, page.GetPdfInfo()->letterCount});
}

} // namespace

TEST_CASE("The text of a PDF page stays on its ink when the page is straightened")
{
    Sheet sheet(1400, 500, 200);
    sheet.font(DEJAVU + "DejaVuSans.ttf", 12);
    sheet.write(U"The quick brown fox jumps over the lazy dog in 1642, and again in 1643 and 1644.");
    for (const bool inWorker : {true, false}) {
        CAPTURE(inWorker);
        Page page(sheet);
        CImage &image = *CImage::CheckHandle(page);
        image.SetPdfInfo(
            layer_of(sheet, U"The quick brown fox jumps over the lazy dog in 1642, and again in 1643 and 1644."));
        const std::vector<int> before = ink_of(image);
        ZovSetImgRotation(IMG_ROTATE_NO);
        ZovSetImgDeskew(IMG_DESKEW_SET);
        ZovSetImgSlope(40);
        REQUIRE((inWorker ? ZovPreprocessImg(page) : ImgDeskew(page, 40)) == ZOV_OK);
        ZovSetImgDeskew(IMG_DESKEW_AUTO);
        ZovSetImgRotation(IMG_ROTATE_AUTO);
        CHECK(image.GetSlope() == 40);
        const std::vector<int> after = ink_of(image);
        for (size_t i = 0; i < before.size(); ++i)
            CHECK(after[i] > before[i] / 2);
    }
}

TEST_CASE("Text that was read stays on its ink when the page is turned or straightened")
{
    Sheet sheet(1400, 500, 200);
    sheet.font(DEJAVU + "DejaVuSans.ttf", 12);
    sheet.write(U"The quick brown fox jumps over the lazy dog in 1642, and again in 1643 and 1644.");
    using Turn = ZOVERR (*)(HIMG);
    const Turn turns[] = {[](HIMG page) { return ZovRotateImg(page, IMG_ROTATE_RIGHT); },
                          [](HIMG page) { return ZovRotateImg(page, IMG_ROTATE_DOWN); },
                          [](HIMG page) { return ZovDeskewImg(page, 40); },
                          [](HIMG page) {
                              ZovSetImgRotation(IMG_ROTATE_LEFT);
                              ZovSetImgDeskew(IMG_DESKEW_SET);
                              ZovSetImgSlope(40);
                              const ZOVERR code = ZovPreprocessImg(page);
                              ZovSetImgDeskew(IMG_DESKEW_AUTO);
                              ZovSetImgRotation(IMG_ROTATE_AUTO);
                              return code;
                          }};
    for (const Turn &turn : turns) {
        CAPTURE(&turn - turns);
        Page page(sheet);
        CImage &image = *CImage::CheckHandle(page);
        const auto ink = [&image] {
            int32_t count = 0;
            const LETTER *const letters = image.GetText(&count);
            return ink_of(image, {letters, size_t(count)});
        };
        REQUIRE(ZovRecognize(page, ".") == ZOV_OK);
        const std::vector<int> before = ink();
        REQUIRE(before.size() > 60);
        REQUIRE(turn(page) == ZOV_OK);
        const std::vector<int> after = ink();
        for (size_t i = 0; i < before.size(); ++i)
            CHECK(after[i] > before[i] / 2);
    }
}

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
