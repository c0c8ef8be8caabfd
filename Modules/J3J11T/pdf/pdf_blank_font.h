// A font whose letters have widths and nothing to see, for text that stands beneath a picture. It has every character of the
// basic plane, so no font needs to be installed for any script.
#pragma once

#include "pdf_fonts.h"

// Made once, and kept: the drawing library goes on with fonts after a document is done.
const PdfFont &blank_font();
