// PDF documents that look like the page.
#pragma once

#include "convmodule.h"

enum class PdfKind {
    TEXT,          // text and pictures at their places
    SUBSTITUTES,   // the same, but words that may be misread are shown as they were scanned
    IMAGE_ON_TEXT, // the page's image; the text lies beneath it, to be searched and copied
    IMAGE
};

// Pictures are looked for beside `original`, of which the result file may be a copy. 2575: the document is complete but for
// pictures that could not be loaded; a page without its image shows its text.
extern "C" QV_EXPORT ZOVERR write_pdf(const char *resultFile, const char *original, const char *name, PdfKind kind,
                                      CONV_PROGRESS progress, const OUTDOCUMENT &output,
                                      const OUTCHARACTER &characters);
