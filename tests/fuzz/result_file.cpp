// Reads invented result files, and writes documents of what they hold.
#include "document_reader.h"
#include "placed_words.h"
#include "writers.h"
#include "zovfile.h"

namespace {

constexpr char NAME[] = "*result";

void read_as_text(Lines lines)
{
    Document document;
    for (DocumentReader reader(NAME, lines, nullptr); reader.read_page(document);) {}
    const Output nowhere = [](std::string_view, int) {};
    write_text(document);
    write_html(document, HtmlLevel::HTML_4, nowhere);
    write_rtf(document, RtfFor::WINDOWS, nowhere);
    write_sheets(document);
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    uint32_t file = 0;
    ZovRemove(NAME);
    if (ZovOpen(NAME, ZOV_WRITE_CREATE, &file) != ZOV_OK || ZovWrite(file, data, uint32_t(size), nullptr) != ZOV_OK)
        return 0;
    ZovClose(file);
    try {
        read_as_text(Lines::FLOW);
    } catch (const AtmError &) {
    }
    try {
        PlacedPages pages(NAME);
        for (PlacedPage page; pages.read(page);) {}
    } catch (const AtmError &) {
    }
    return 0;
}
