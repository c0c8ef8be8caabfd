#include "document_format.h"

#include <cstring>
#include <strings.h>

const char *format_for(const std::string &document)
{
    static const struct {
        const char *ending, *format;
    } FORMATS[] = {
        {".txt", "Text - Standard"},
        {".html", "HTML 4.0"},
        {".htm", "HTML 4.0"},
        {".pdf", "Adobe PDF with image on text"},
        {".rtf", "RTF Word 97"},
        {".doc", "Word 97, 2000, XP"},
        {".xls", "Excel 97, 2000"},
        {".csv", "Text - Comma Delimited"},
        {".xml", "XML"},
        {".opf", "Open eBook 1.0"},
    };
    for (const auto &known : FORMATS) {
        const size_t length = std::strlen(known.ending);
        if (document.size() > length && strcasecmp(document.c_str() + document.size() - length, known.ending) == 0)
            return known.format;
    }
    return nullptr;
}
