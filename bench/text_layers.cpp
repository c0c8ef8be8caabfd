// bench_text_layers FOLDER PDF...: what becomes of the text layers of PDF pages. text_layers.py makes such pages and counts.
//
// For each page FOLDER then holds NAME-N.layer, .read and .joined: the layer put in order, what is recognised without it,
// and both together.
#include <cstdio>
#include <filesystem>
#include <fstream>

#include "Vote/voting.h"
#include "chr.h"
#include "imf.h"
#include "img.h"
#include "utf8.h"
#include "zovapi.h"

namespace {

using Letters = std::vector<LETTER>;

// Any number of spaces before a letter becomes one blank, and none is written at the start of a
// line. The line break follows the letter that carries LETTER_END_LINE, so a text whose last
// letter lacks it ends without one.
void write_text(const std::string &file, const Letters &letters)
{
    std::string text;
    bool lineStart = true;
    for (const LETTER &letter : letters) {
        if (letter.spaces && !lineStart)
            text += ' ';
        append_utf8(text, I2U(letter.code));
        lineStart = letter.ends & LETTER_END_LINE;
        if (lineStart)
            text += '\n';
    }
    std::ofstream(file) << text;
}

// Returns a copy, since the page is recognised again and freed later.
Letters recognised(CImage &page)
{
    ZovRecognize(page.Handle(), ".");
    int32_t count = 0;
    const LETTER *const letters = page.GetText(&count);
    return {letters, letters + count};
}

// Returns false when the page cannot be loaded, by which main knows that the file has no further
// page.
bool read_page(const char *file, int32_t number, const std::string &name)
{
    HIMG handle = nullptr;
    ZovSetImgFileName(file);
    ZovSetImgFilePage(number);
    if (ZovLoadImg(&handle) != ZOV_OK || !handle)
        return false;
    CImage &page = *CImage::CheckHandle(handle);
    ZovPreprocessImg(handle);
    ZovLocateZones(handle, nullptr);
    LETTER *typed = nullptr;
    uint32_t count = 0;
    if (page.GetPdfInfo())
        ImfGetTextFromPdfInfo(page.GetPdfInfo(), &typed, &count);
    // Taken while the PDF information is still attached. Without it the list is empty.
    const Letters layer(typed, typed + count);
    write_text(name + ".joined", recognised(page));
    // The order counts: the first recognition has the text layer at hand, the second must do
    // without it.
    page.SetPdfInfo(nullptr);
    write_text(name + ".read", recognised(page));
    Letters ordered;
    PDFINFO info{};
    // With an empty list in place of the recognised letters, only the layer itself is put in
    // order.
    voting::merge_text_layer(handle, nullptr, &info, layer, {}, ordered);
    write_text(name + ".layer", ordered);
    ZovFreeImg(handle);
    return true;
}

} // namespace

int main(int count, char **arguments)
{
    if (count < 3) {
        std::fputs("bench_text_layers FOLDER PDF...\n", stderr);
        return 2;
    }
    ZovInit(0);
    ZovSetImgSource(IMG_SOURCE_FILE);
    ZovSetImgConvMode(IMG_CONV_GRAY);
    // Pages count from 0, so the first of a/b.pdf goes to b-0.layer and its companions.
    for (int i = 2; i < count; ++i)
        for (int32_t page = 0;; ++page) {
            const std::filesystem::path stem = std::filesystem::path(arguments[i]).stem();
            if (!read_page(arguments[i], page,
                           std::string(arguments[1]) + "/" + stem.string() + "-" + std::to_string(page)))
                break;
        }
    return int(ZovQuit());
}
