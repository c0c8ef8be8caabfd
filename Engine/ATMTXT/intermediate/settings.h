// What the selected format and the host's output parameters ask of an intermediate file.
#pragma once

#include <string>

#include "ATMTXT/text_output.h"

namespace icf {

struct Settings {
    explicit Settings(const TextOutput &output);

    // The host's, but for what the format changes.
    OUTDOCUMENT document;
    OUTPARAGRAPH paragraph;
    OUTCHARACTER character; // fonts are in `fonts`
    std::string fonts[5];   // with the name of their character set where that helps

    // What the format's converter expects.
    bool usePudra = false;     // 16-bit characters, and no positions from the paper's edge
    bool useXCS = false;       // accented letters as records
    bool useCTXParam = false;  // centred lines have parameters
    bool isRTF = false;        // positions count from the margin
    bool isASCIITable = false; // lines of a table begin without a tab
    bool addFontTag = true;

private:
    void set_options(const Format &format);
    void adjust_fonts();
};

} // namespace icf
