// Whose text is it? The host may edit the zones of a page that was read, and the cells of its tables. After each edit the text is put
// into them anew, from where it was read: who puts a zone back has its text back, whatever happened in between.
#pragma once

#include <functional>

#include "img.h"

// Runs work() on the zones of a page or on their cells; the text follows them. It may hold further edits. Rooms up the road find
// it by name.
extern "C" ZOVAPI ZOVERR OcrEditZones(CImage &page, const std::function<ZOVERR()> &work);
