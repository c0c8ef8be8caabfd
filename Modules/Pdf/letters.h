// The text of a PDF page as letter records.
#pragma once

#include "document.h"
#include "pdfmodule.h"

std::vector<LETTER> letter_records(const PageText &text);
std::vector<PDFFONT> font_records(const PageText &text);
