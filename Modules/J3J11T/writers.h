// The documents that this converter writes, in UTF-8.
#pragma once

#include "document.h"

std::string write_text(const Document &document);
std::string write_html(const Document &document, bool page_breaks);
