// From the result file to each kind of document.

#include "conversions.h"

#include <filesystem>

#include "fm.h"
#include "office.h"
#include "reader/document_reader.h"
#include "words/placed_text.h"
#include "writers.h"
#include "zovfile.h"

namespace {

constexpr int HALF = 50; // per cent: reading; then the document is written

bool read_document(const Conversion &conversion, Document &document, Lines lines, PagePictures *pictures)
{
    for (DocumentReader reader(conversion.resultFile, lines, pictures); reader.read_page(document);) {
        if (conversion.progress && conversion.progress(reader.percent() * HALF / 100))
            return false;
    }
    apply_parameters(document, conversion.output, conversion.paragraphs, conversion.characters);
    return true;
}

ZOVERR write_text_file(const Conversion &conversion, Lines lines, std::string (*write)(const Document &))
{
    Document document;
    if (!read_document(conversion, document, lines, nullptr))
        return ZOV_STOPPED;
    return write_file(conversion.document, write(document));
}

// As the page looks, when the host wants it.
Lines lines_for(const OUTDOCUMENT &output)
{
    const bool asPage = output.TextInBoxes && output.PaperSize == OUT_AUTO && output.Margins == OUT_AUTO;
    return asPage ? Lines::IN_PLACE : Lines::FLOW;
}

using Writer = void (*)(const Document &, const Output &);

ZOVERR write_with_pictures(const Conversion &conversion, Lines lines, Writer write)
{
    Document document;
    PagePictures pictures(conversion.original, conversion.output.RetainGraphics);
    if (!read_document(conversion, document, lines, &pictures))
        return ZOV_STOPPED;
    const auto writer = [&](const Output &output) { write(document, output); };
    const ZOVERR code = write_file(conversion.document, writer, conversion.progress, HALF);
    return code == ZOV_OK && pictures.incomplete() ? ZOV_TXT_PICTURE : code;
}

// Only what goes into a compound file is made elsewhere; a bar may also be part of a file's name.
bool lies_in_storage(const std::string &name, const std::string &work)
{
    return name.find('|') != name.npos && name.substr(0, name.rfind('/') + 1) != work.substr(0, work.rfind('/') + 1);
}

bool put_in_place(const std::string &work, const std::string &name)
{
    std::error_code failure;
    if (name.find('|') != name.npos && !lies_in_storage(name, work)) {
        std::filesystem::rename(work, name, failure);
        return !failure;
    }
    FMInit(); // a host may have started nothing but the output
    return CFMStream::Move(name.c_str(), work.c_str()) == FM_OK;
}

} // namespace

ZOVERR to_html(const Conversion &conversion)
{
    return write_with_pictures(
        conversion, lines_for(conversion.output),
        [](const Document &document, const Output &output) { write_html(document, HtmlLevel::HTML_4, output); });
}

ZOVERR to_html_3_2(const Conversion &conversion)
{
    return write_with_pictures(conversion, Lines::FLOW, [](const Document &document, const Output &output) {
        write_html(document, HtmlLevel::HTML_3_2, output);
    });
}

ZOVERR to_rtf(const Conversion &conversion)
{
    return write_with_pictures(
        conversion, lines_for(conversion.output),
        [](const Document &document, const Output &output) { write_rtf(document, RtfFor::WINDOWS, output); });
}

ZOVERR to_word(const Conversion &conversion)
{
    Document document;
    PagePictures pictures(conversion.original, conversion.output.RetainGraphics);
    if (!read_document(conversion, document, lines_for(conversion.output), &pictures))
        return ZOV_STOPPED;
    const auto write = [&](const Output &output) { write_rtf(document, RtfFor::WINDOWS, output); };
    const ZOVERR code = write_with(word_program(), conversion.document, write, conversion.progress, HALF);
    return code == ZOV_OK && pictures.incomplete() ? ZOV_TXT_PICTURE : code;
}

ZOVERR to_excel(const Conversion &conversion)
{
    Document document;
    if (!read_document(conversion, document, Lines::FLOW, nullptr))
        return ZOV_STOPPED;
    return write_with(
        excel_program(ExcelFormat::EXCEL_97), conversion.document,
        [&](const Output &output) { output(write_sheets(document), 100); }, conversion.progress, HALF);
}

ZOVERR to_ebook(const Conversion &conversion)
{
    Document document;
    PagePictures pictures(conversion.original, conversion.output.RetainGraphics);
    if (!read_document(conversion, document, Lines::FLOW, &pictures))
        return ZOV_STOPPED;
    const bool inMemory = conversion.target[0] == '*'; // where modules can't rename
    const std::string name = conversion.target + std::string(".html"),
                      work = inMemory ? name : conversion.document + std::string(".html"),
                      address =
                          name.substr(inMemory ? 1 : name.find_last_of(lies_in_storage(name, work) ? "|" : "/") + 1);
    const auto write = [&](const Output &output) { write_html(document, HtmlLevel::EBOOK, output); };
    if (inMemory)
        ZovRemove(name.c_str()); // an older text may be longer
    ZOVERR code = write_file(work.c_str(), write, conversion.progress, HALF);
    if (code == ZOV_OK)
        code = write_file(conversion.document, write_ebook_package(document, address));
    if (code == ZOV_OK && work != name && !put_in_place(work, name))
        code = ZOV_FILE_WRITE;
    if (code != ZOV_OK) {
        ZovRemove(work.c_str());
        return code;
    }
    return pictures.incomplete() ? ZOV_TXT_PICTURE : ZOV_OK;
}

ZOVERR to_text(const Conversion &conversion)
{
    return write_text_file(conversion, Lines::FLOW, [](const Document &document) { return write_text(document); });
}

ZOVERR to_text_without_spaces(const Conversion &conversion)
{
    return write_text_file(conversion, Lines::FLOW,
                           [](const Document &document) { return write_text(document, TextForm::LINES); });
}

ZOVERR to_text_with_lines(const Conversion &conversion)
{
    return write_text_file(conversion, Lines::STAY, [](const Document &document) { return write_text(document); });
}

ZOVERR to_text_in_places(const Conversion &conversion)
{
    std::string text;
    PlacedPages pages(conversion.resultFile);
    for (PlacedPage page; pages.read(page);) {
        if (!text.empty())
            text += conversion.output.RetainpageBreaks ? "\f" : "\n";
        text += place_text(page);
        if (conversion.progress && conversion.progress(pages.percent()))
            return ZOV_STOPPED;
    }
    return write_file(conversion.document, text);
}

ZOVERR to_comma_delimited(const Conversion &conversion)
{
    return write_text_file(conversion, Lines::FLOW,
                           [](const Document &document) { return write_delimited(document, ','); });
}

ZOVERR to_tab_delimited(const Conversion &conversion)
{
    return write_text_file(conversion, Lines::FLOW,
                           [](const Document &document) { return write_delimited(document, '\t'); });
}
