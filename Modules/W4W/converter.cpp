// The two entries of a converter module: what it offers, and the conversion.

#include <new>

#include "icf_conversions.h"
#include "intermediate_reader.h"
#include "offers.h"

namespace {

constexpr int HALF = 50; // per cent: reading; then the document is written

// File errors are small numbers, among which a converter's warnings stand.
int32_t result_of(ZOVERR code)
{
    constexpr int32_t NOT_WRITTEN = 4, OWN_RESULTS = 64;
    return code == ZOV_OK || int32_t(code) >= OWN_RESULTS ? int32_t(code) : NOT_WRITTEN;
}

// The host may have set one space for all paragraphs. Spaces that differ were measured, and leave out what a line is
// higher than its letters: only that there is one counts.
void settle_spaces(Document &document)
{
    std::vector<TextParagraph *> all;
    for (TextPage &page : document.pages) {
        for (TextBlock &block : page.blocks) {
            for (TextParagraph &paragraph : block.paragraphs)
                all.push_back(&paragraph);
        }
    }
    const bool settled = !all.empty() && all.front()->spaceBefore > 0 &&
                         std::all_of(all.begin(), all.end(), [&](const TextParagraph *paragraph) {
                             return paragraph->spaceBefore == all.front()->spaceBefore;
                         });
    for (TextParagraph *paragraph : all)
        paragraph->spaceBefore = settled ? paragraph->spaceBefore : -1;
}

ZOVERR convert(const char *intermediateFile, const char *name, const Offer &offer, CONV_PROGRESS progress)
{
    Document document;
    document.pageBreaks = false;
    bool pictureMissing = false;
    const Blocks blocks = offer.inPlaces ? Blocks::IN_PLACE : Blocks::FLOW;
    for (IntermediateReader reader(intermediateFile, pictureMissing, blocks); reader.read_page(document);) {
        if (progress && progress(reader.percent() * HALF / 100))
            return ZOV_STOPPED;
    }
    settle_spaces(document);
    const ZOVERR code = offer.write({document, name, progress});
    return code == ZOV_OK && pictureMissing ? ZOV_TXT_PICTURE : code;
}

} // namespace

ZOVAPI int32_t WFWGetInfo(uint32_t what, uint32_t index, char *text) { return tell_offer(OFFERS, what, index, text); }

ZOVAPI int32_t WFWto(const char *intermediateFile, const char *document, const char *code, const char **,
                     CONV_PROGRESS progress)
{
    const Offer *const offer = find_offer(OFFERS, code);
    if (!offer)
        return ZOV_TXT_UNAVAILABLE;
    try {
        return result_of(convert(intermediateFile, document, *offer, progress));
    } catch (const IcfError &error) {
        return result_of(error.code);
    } catch (const std::bad_alloc &) {
        return ZOV_NO_MEMORY;
    }
}
