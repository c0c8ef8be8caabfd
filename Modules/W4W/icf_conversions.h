// What converters of the intermediate file offer. Each module has a table of its own, OFFERS.
#pragma once

#include <span>
#include <string>

#include "convmodule.h"
#include "document.h"

struct Conversion {
    const Document &document;
    const char *name; // of the file to write
    CONV_PROGRESS progress;
};

struct Offer {
    const char *name, *code, *extension;
    ZOVERR (*write)(const Conversion &);
    bool inPlaces = false;              // text that came in frames can stand where these stood
    std::string (*missing)() = nullptr; // the program that it needs, when that is not there
};

extern const std::span<const Offer> OFFERS;
