#include "conversions.h"
#include "late_module.h"
#include "office.h"
#include "pdf/pdf_writer.h"
#include "words/alto_writer.h"

namespace {

constinit LateModule pdfWriter("PdfWriter.so");

template <PdfKind KIND>
ZOVERR to_pdf(const Conversion &conversion)
{
    const auto write = pdfWriter.find(write_pdf, "write_pdf");
    return write ? write(conversion.resultFile, conversion.original, conversion.document, KIND, conversion.progress,
                         conversion.output, conversion.characters)
                 : ZOV_MODULE_LOAD;
}

ZOVERR to_alto(const Conversion &conversion)
{
    return write_file(
        conversion.document,
        [&](const Output &output) { write_alto(conversion.resultFile, conversion.characters, output); },
        conversion.progress);
}

constexpr Offer ALL[] = {
    {"Word 97, 2000 XP converter", "1", "doc", to_word, missing_word_program},
    {"Excel converter", "2", "xls", to_excel, missing_excel_program},
    {"HTML 4.0 converter", "3", "html", to_html},
    {"HTML 3.2 converter", "4", "html", to_html_3_2},
    {"Adobe PDF converter", "5", "pdf", to_pdf<PdfKind::TEXT>},
    {"Adobe PDF with image substitutes converter", "7", "pdf", to_pdf<PdfKind::SUBSTITUTES>},
    {"Adobe PDF with image on text converter", "8", "pdf", to_pdf<PdfKind::IMAGE_ON_TEXT>},
    {"Adobe PDF, image only converter", "9", "pdf", to_pdf<PdfKind::IMAGE>},
    {"RTF Word 6.0/95 converter", "15", "rtf", to_rtf},
    {"RTF Word 97 converter", "16", "rtf", to_rtf},
    {"RTF Word 2000 converter", "17", "rtf", to_rtf},
    {"WordPad converter", "20", "rtf", to_rtf},
    {"Standard Text converter", "21", "txt", to_text},
    {"Smart Text converter", "22", "txt", to_text},
    {"Stripped Text converter", "23", "txt", to_text_without_spaces},
    {"Plain Text converter", "24", "txt", to_text_without_spaces},
    {"Comma Delimited Text converter", "25", "txt", to_comma_delimited},
    {"Tab Delimited converter", "26", "txt", to_tab_delimited},
    {"Formatted converter", "27", "txt", to_text_in_places},
    {"XML converter", "29", "xml", to_alto},
    {"eBook converter", "30", "opf", to_ebook},
};

} // namespace

const std::span<const Offer> OFFERS = ALL;
