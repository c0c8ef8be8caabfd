// From the result file to each kind of document.
//
// The file is read into a Document, which Modules/documents writes: its writers.h is the guide to how that looks. What the
// document holds is decided here, in rooms that each decide one thing and include only those above them:
//
//   lines     What the lines of a page tell: items, numbers, leaders, columns, where lines end on purpose, and what stands on the
//             right or in the middle.
//   rules     What is drawn around text: ruling lines, boxes to fill in, shades.
//   pictures  Where pictures go, what of them was taken for text, and how they are cut from the scan.
//   flow      Which lines make a paragraph, and what becomes of their hyphens, indents, lists and styles, and of marks around
//             what may be misread.
//   reader    The result file, record by record, and the order in which all this is done for a page.
//   words     Documents that have every word at its place: XML, and text that looks like its page.
//   pdf       PDF files, which have it as well: the scan, the text beneath or instead of it, fonts, pictures.
//
// The text of a document flows, or stands where it stood on the page: lines_for() tells which. Only the latter has ruling lines
// outside tables, boxes to fill in, and shades.
//
// What a converter module of this family offers stands in a table of its own, OFFERS, in the folder `offers`; PDF and XML begin
// there, too. Modules/W4W makes its documents with the help of `flow` and `pictures`.
#pragma once

#include <span>
#include <string>

#include "convmodule.h"

struct Conversion {
    const char *resultFile; // or a copy of it with marks
    const char *document;   // to write
    const char *original;   // the result file: pages' images may lie beside it
    const char *target;     // the name that the document gets when it is complete
    CONV_PROGRESS progress;
    const OUTDOCUMENT &output;
    const OUTPARAGRAPH &paragraphs;
    const OUTCHARACTER &characters;
};

struct Offer {
    const char *name, *code, *extension;
    ZOVERR (*write)(const Conversion &); // 2575: without some of its pictures
    std::string (*missing)() = nullptr;  // the program that it needs, when that is not there
};

extern const std::span<const Offer> OFFERS;

ZOVERR to_html(const Conversion &conversion);
ZOVERR to_html_3_2(const Conversion &conversion);
ZOVERR to_rtf(const Conversion &conversion);
ZOVERR to_word(const Conversion &conversion);
ZOVERR to_excel(const Conversion &conversion);
// The text lies in a file beside the document, with its name and ".html" behind it.
ZOVERR to_ebook(const Conversion &conversion);
ZOVERR to_text(const Conversion &conversion);
ZOVERR to_text_without_spaces(const Conversion &conversion);
ZOVERR to_text_with_lines(const Conversion &conversion); // as on the page
ZOVERR to_text_in_places(const Conversion &conversion);  // looks like the page, by spaces
ZOVERR to_comma_delimited(const Conversion &conversion);
ZOVERR to_tab_delimited(const Conversion &conversion);
