// Open eBook 1.0: the package names the file with the text, its title and its language.

#include <cstdio>

#include "address.h"
#include "chr.h"
#include "headings.h"
#include "writers.h"
#include "xml_text.h"

namespace {

std::string language_code(uint32_t lcid)
{
    LANGINFO info{};
    for (int32_t language = 0; ChrGetLanguageInfo(language, &info) == ZOV_OK; ++language) {
        if (lcid && info.lcid == lcid)
            return info.code;
    }
    return "und";
}

// The same for the same text: readers tell books apart by it.
std::string identifier(const Document &document)
{
    uint64_t hash = 0xCBF29CE484222325;
    for (const TextPage &page : document.pages) {
        for (const TextBlock &block : page.blocks) {
            for (const TextParagraph &paragraph : block.paragraphs) {
                for (const char c : paragraph.text())
                    hash = (hash ^ uint8_t(c)) * 0x100000001B3;
            }
        }
    }
    char text[32];
    std::snprintf(text, sizeof(text), "qvkit-%016llx", static_cast<unsigned long long>(hash));
    return text;
}

} // namespace

std::string write_ebook_package(const Document &document, const std::string &text)
{
    return "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n"
           "<!DOCTYPE package PUBLIC \"+//ISBN 0-9673008-1-9//DTD OEB 1.0 Package//EN\""
           " \"http://openebook.org/dtds/oeb-1.0/oebpkg1.dtd\">\n"
           "<package unique-identifier=\"book\">\n<metadata>\n"
           "<dc-metadata xmlns:dc=\"http://purl.org/dc/elements/1.0/\""
           " xmlns:oebpackage=\"http://openebook.org/namespaces/oeb-package/1.0/\">\n"
           "<dc:Title>" +
           xml_text(title_of(document, Headings(document))) + "</dc:Title>\n<dc:Identifier id=\"book\">" +
           identifier(document) + "</dc:Identifier>\n<dc:Language>" + language_code(document.language) +
           "</dc:Language>\n</dc-metadata>\n</metadata>\n<manifest>\n<item id=\"text\" href=\"" + address_of(text) +
           "\" media-type=\"text/x-oeb1-document\"/>\n</manifest>\n<spine>\n<itemref idref=\"text\"/>\n</spine>\n"
           "</package>\n";
}
