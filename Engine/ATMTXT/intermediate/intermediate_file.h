// The intermediate file: pages in words of page layout, for the converters that do not read the result file.
//
//   ATM2ICF    writes it from a result file
//   ICF2DOC    lets the format's converter make a document of it
//   keep_copy  leaves one beside it for people who look for a fault, when the registry asks for that
//
// It is made of the same records as the result file (records.h), but letters are bytes of the current export code set
// between the records. A document begins with DID and its settings; a page is paper and margins, then its zones:
//
//   APO ... APF      a frame around a zone, when text stays where it stood; else ZPL, the place of the zone
//   RUL NTB IPS SBF  before a paragraph: tab stops, indents, space; ERJ BRA BCA BRJ its alignment; RSP line spacing
//   SPF BBT ITO BUL  font, bold, italic, underlined (EBT ITF EUL off); BCL ECL a colour
//   SNL HNL          end of a line, of a paragraph; SHC a hyphen that divides a word
//   CDS BCM BRO BCO HCB ECM   a table: columns, start, row, cell, end of a cell, end
//   CRL                       behind BRO: the lines around its cells, where they are no full grid
//   CWD                       behind RUL: the widths of a row's cells, where they stand between tabs
//   PDS PCT          a picture: size, pixels as hexadecimal text
//
// How it is made: settings.h holds what the format and the host ask for, result_page.h reads a page, record_writer.h
// knows every record, and page_converter.h walks over the page. Lengths are twips, also in tenths of an inch and lines.
#pragma once

#include <string>

#include "ATMTXT/text_output.h"

// Writes the intermediate file for the selected format. `resultFile` is the host's, beside which pictures may lie;
// `atmFile` is it or a copy with marks. 2575: complete but for a picture.
ZOVERR ATM2ICF(const TextOutput &output, const std::string &atmFile, const std::string &resultFile,
               const std::string &icfFile);

// Status: 2688 and up are the converter's own results. The intermediate file may be gone afterwards.
ZOVERR ICF2DOC(const std::string &home, const Format &format, const std::string &icfFile, const std::string &document);

// The machine's value "ICF file" under "Software\\Morvandel" gives its name.
void keep_copy(const std::string &icfFile);
