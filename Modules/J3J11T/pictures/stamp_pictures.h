// The stamps of recognised pages, for documents.
#pragma once

#include <memory>

#include "atm.h"
#include "img.h"

// The ink of the stamp at that place, without the print below it. `colors`: the page as the document shows its pictures; null where
// it is not loaded. Null when the stamp cannot be had.
std::shared_ptr<CImage> stamp_of_page(const AtmPage &page, const char *resultFile, const RECT &place, HIMG colors);
