// Adds pages to the documents that this engine writes.
#pragma once

#include "page_reader.h"
#include "zovtypes.h"

namespace asian {

enum class Format { TEXT = 0, XML = 1, RTF = 2 };

struct Look {
    Format format;
    bool places;       // XML: of every sign
    bool verticalForm; // signs of vertical lines as they stand there
};

struct PageText {
    int width, height, resolution;
    std::vector<Zone> zones;
};

// A new document, or one more page in a document of that format. What else the file held is replaced.
ZOVERR add_page(const char *file, PageText page, const Look &look);

} // namespace asian
