// How the kit for two-dimensional bar codes is to read. The host's other settings give the usual values; a parameter file
// may change them, in its section "Parameters".
#pragma once

#include <array>
#include <optional>
#include <string>

#include "zovtypes.h"

struct Barcode2dParameters {
    std::string options; // "C": check digits; "F=0" to "F=4": filter
    int quality = 1;     // 1 finds most, 10 is fastest
    double width = 0, height = 0;
    int orientation = 5;
    std::optional<std::array<int, 3>> searchOrder;
    int most = 10, fewestCharacters = 4, fewestPartial = 0;
    int fixedLength = 0;
};

Barcode2dParameters usual_barcode2d_parameters(bool checkDigits, uint32_t tradeoff, bool faxed);
// Keys that the file lacks change nothing, nor does a file that is not there.
void read_barcode2d_parameters(const std::string &file, Barcode2dParameters &parameters);
