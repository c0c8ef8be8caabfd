// The documents that this converter writes, in UTF-8.
#pragma once

#include "document.h"
#include "output.h"

// Takes away what the host does not want to keep: styles, sizes, alignment.
void apply_parameters(Document &document, const OUTPARAGRAPH &paragraphs, const OUTCHARACTER &characters);

std::string write_text(const Document &document);
std::string write_html(const Document &document, bool pageBreaks);
