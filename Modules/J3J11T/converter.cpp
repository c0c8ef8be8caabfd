// The converter's two entries: what it offers, and the conversion.

#include <cstdio>
#include <cstring>
#include <new>

#include "convmodule.h"
#include "pdf_writer.h"
#include "writers.h"
#include "zovcore.h"
#include "zovfile.h"

namespace {

constexpr char HTML[] = "3", TEXT[] = "21";

const struct {
    const char *name, *code, *extension;
} OFFERS[] = {{"HTML 4.0 converter", HTML, "html"},
              {"Adobe PDF converter", "5", "pdf"},
              {"Adobe PDF with image substitutes converter", "7", "pdf"},
              {"Adobe PDF with image on text converter", "8", "pdf"},
              {"Adobe PDF, image only converter", "9", "pdf"},
              {"Standard Text converter", TEXT, "txt"}};

constexpr struct {
    const char *code;
    PdfKind kind;
} PDF_KINDS[] = {
    {"5", PdfKind::TEXT}, {"7", PdfKind::SUBSTITUTES}, {"8", PdfKind::IMAGE_ON_TEXT}, {"9", PdfKind::IMAGE}};

ZOVERR write_file(const char *name, const std::string &text)
{
    uint32_t handle = 0, written = 0;
    ZOVERR code = ZovOpen(name, ZOV_READ_WRITE_CREATE, &handle);
    if (code != ZOV_OK)
        return code;
    code = ZovWrite(handle, text.data(), uint32_t(text.size()), &written);
    const ZOVERR closed = ZovClose(handle);
    if (code != ZOV_OK || closed != ZOV_OK)
        return code != ZOV_OK ? code : closed;
    return written == text.size() ? ZOV_OK : ZOV_FILE_WRITE;
}

ZOVERR convert(const char *resultFile, const char *name, const char *code, CONV_PROGRESS progress,
               const OUTDOCUMENT &output, const OUTPARAGRAPH &paragraphs, const OUTCHARACTER &characters)
{
    for (const auto &pdf : PDF_KINDS) {
        if (std::strcmp(code, pdf.code) == 0)
            return write_pdf(resultFile, name, pdf.kind, progress, output, characters);
    }
    const bool html = std::strcmp(code, HTML) == 0;
    if (!html && std::strcmp(code, TEXT) != 0)
        return ZOV_TXT_UNAVAILABLE;
    Document document;
    for (DocumentReader reader(resultFile); reader.read_page(document);) {
        if (progress && progress(reader.percent()))
            return ZOV_STOPPED;
    }
    apply_parameters(document, paragraphs, characters);
    return write_file(name, html ? write_html(document, output.RetainpageBreaks) : write_text(document));
}

} // namespace

ZOVAPI int32_t JTJGetInfo(uint32_t what, uint32_t index, char *text)
{
    constexpr int32_t COUNT = sizeof(OFFERS) / sizeof(OFFERS[0]);
    if (what == CONV_COUNT)
        return COUNT;
    if (index >= uint32_t(COUNT) || !text)
        return 0;
    const auto &offer = OFFERS[index];
    const char *answer = what == CONV_NAME        ? offer.name
                         : what == CONV_CODE      ? offer.code
                         : what == CONV_EXTENSION ? offer.extension
                                                  : "";
    std::strcpy(text, answer);
    return 0;
}

ZOVAPI int32_t J3JT(const char *resultFile, const char *document, const char *code, CONV_PROGRESS progress,
                    TXTCONVERT *, OUTDOCUMENT *outDocument, OUTPARAGRAPH *outParagraph, OUTCHARACTER *outCharacter,
                    OUTMARK *)
{
    try {
        return int32_t(convert(resultFile, document, code, progress, *outDocument, *outParagraph, *outCharacter));
    } catch (const AtmError &error) {
        return int32_t(error.code);
    } catch (const std::bad_alloc &) {
        return ZOV_NO_MEMORY;
    }
}
