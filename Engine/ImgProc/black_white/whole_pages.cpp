#include "ImgProc/black_white/whole_pages.h"

#include <algorithm>

#include "IMG/image_calls.h"
#include "ImgProc/black_white/letter_count.h"
#include "rects.h"

LineConversion conversion_of(const CImage *image, int mode, int brightness)
{
    LineConversion conversion;
    conversion.size = image->Size();
    conversion.resolution = image->Resolution();
    conversion.depth = image->BitsPerPixel();
    conversion.mode = mode;
    conversion.brightness = brightness;
    conversion.palette = image->GetPaletteAddress();
    return conversion;
}

FoundOnPage convert_once(CImage *image, const LineConversion &conversion, CImage *out)
{
    LineConverter converter(conversion);
    {
        const LockedPixels pixels(image);
        for (int y = 0; y < pixels.height; ++y)
            converter.take(pixels.line(y));
    }
    converter.finish(out);
    return {converter.found_faint_print(), converter.found_partly_faint_print(), converter.grounds(),
            converter.pattern(), converter.pale_page()};
}

void convert_on_grounds(CImage *image, LineConversion conversion, std::vector<uint8_t> grounds, CImage *out)
{
    if (grounds.empty())
        return;
    conversion.grounds = std::move(grounds);
    convert_once(image, conversion, out);
}

void convert_faint(CImage *image, LineConversion conversion, int brightness, CImage *out)
{
    conversion.faintPrint = true;
    conversion.brightness = brightness;
    convert_on_grounds(image, conversion, convert_once(image, conversion, out).grounds, out);
}

std::vector<RECT> find_letters(CImage *page)
{
    std::vector<RECT> letters = LetterCount(page, SMALL_PRINT).boxes_on(page, nullptr);
    std::erase_if(letters, [](const RECT &mark) { return Width(mark) > 2 * Height(mark); });
    return letters;
}
