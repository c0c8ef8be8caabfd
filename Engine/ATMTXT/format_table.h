// The document formats that the library knows, and which of them a converter is there for.
#pragma once

#include <string>
#include <vector>

#include "zovtypes.h"

// How a converter is called: on the result file itself, or on the intermediate file made of it.
enum ConverterRoute { ViaIcf = 0, Direct = 1 };

struct KnownFormat {
    const char *name;          // shown to the host; null for a converter that is known but never listed
    const char *converterName; // as its library reports it; null where it is the name
    const char *library;
    const char *code;
    int category; // 0 plain text, 1 and 2 documents, 3 tables
    const char *extension;
    int charsetKind; // 3 Windows, 2 DOS, 1 a code set of its own
    ConverterRoute route;
    const char *codeSet = nullptr; // that its text needs, whatever the host has chosen
};

// In the order of enumeration; of two formats with one name the first available one counts.
extern const std::vector<KnownFormat> KNOWN_FORMATS;

struct Format {
    std::string name, library, code, extension;
    int category = 1, charsetKind = 0;
    ConverterRoute route = ViaIcf;
    bool available = false;
    std::string codeSet; // that its text needs; empty for the host's choice
};

// The known formats, those available for which a converter lies in the folder, and behind them up to 32 formats
// that only the converters know. What the converters offer is remembered in the folder's "CONVLIST.TXT" when the
// folder can be written.
std::vector<Format> find_formats(const std::string &folder);

// The program that writes the format, as its converter tells, when that is not installed; else empty.
std::string missing_program(const std::string &folder, const Format &format);
