// One page of a result file as a list of records, so that it can be looked at ahead and more than once.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "atm.h"

namespace icf {

struct Record {
    std::string tag;         // "ZOV" for a letter
    uint16_t code = 0;       // of the letter, or of the hyphen in "SHL"
    std::vector<int> fields; // "APO": kind, rectangle, adjusted rectangle, number

    bool is(const char *other) const { return tag == other; }
};

struct ResultPage {
    AtmPage header;
    std::vector<Record> records; // up to EOP
};

// Reads the next page; false at the end of the file. `progress` is called before every record.
bool read_page(AtmReader &reader, ResultPage &page, const std::function<void()> &progress);

} // namespace icf
