// Fonts made to be read by machines.
#include "forms.h"

namespace {

const std::string OCR_A = "/usr/share/fonts/truetype/ocr-a/OCRA.ttf",
                  OCR_B = "/usr/share/fonts/opentype/ocr-b/OCRB.otf";

} // namespace

TEST_CASE("OCR-A and OCR-B are read in any size, and other print for machines is not guessed")
{
    start_library();
    const std::vector<std::string> lines = {"0123456789 ABCDEFGHIJKLM NOPQRSTUVWXYZ", "abcdefghijklm nopqrstuvwxyz",
                                            "<<DOE<JANE 1974-08-12 +49 (0) 30/1234",
                                            "Total: $ 1,234.56 * 100% = #42; \"ok\"?", "aceno-sum"};
    const struct {
        std::string font;
        int32_t method;
        double points;
        int resolution;
    } cases[] = {{OCR_A, FM_OCRA, 12, 300}, {OCR_A, FM_OCRA, 9, 200},  {OCR_B, FM_OCRB, 12, 300},
                 {OCR_B, FM_OCRB, 10, 300}, {OCR_B, FM_OCRB, 12, 150}, {OCR_A, FM_OCRA, 20, 400}};
    for (const auto &c : cases) {
        CAPTURE(c.font);
        CAPTURE(c.points);
        Sheet sheet(12 * c.resolution, 4 * c.resolution, c.resolution);
        sheet.font(c.font, c.points);
        std::string text;
        for (const std::string &line : lines) {
            sheet.write({line.begin(), line.end()});
            sheet.newline(1.5);
            text += (text.empty() ? "" : " ") + line;
        }
        // The thin rule of a form is no line of characters.
        sheet.rule(c.resolution / 2, 4 * c.resolution - 40, 8 * c.resolution, 2);
        Page page(sheet);
        add_zone(page, {10, 10, sheet.width() - 10, sheet.height() - 10}, c.method);
        CHECK(ZovRecognize(page, ".") == ZOV_OK);
        CHECK(page.text() == text);
        add_zone(page, {10, 10, sheet.width() - 10, sheet.height() - 10}, FM_MICR);
        CHECK(ZovRecognize(page, ".") == ZOV_OCR_STOPPED);
    }
}
