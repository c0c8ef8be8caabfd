// One page of a result file as a list of records, so that it can be looked at ahead and more than once.
#pragma once

#include <cstring>
#include <functional>
#include <vector>

#include "atm.h"

namespace icf {

struct Record {
    char tag[4];             // "ZOV" for a letter
    uint16_t code = 0;       // of the letter, or of the hyphen in "SHL"
    std::vector<int> fields; // "APO": kind, rectangle, adjusted rectangle, number

    bool is(const char (&other)[4]) const { return std::memcmp(tag, other, sizeof(tag)) == 0; }
};

struct ResultPage {
    AtmPage header;
    std::vector<Record> records; // up to EOP
};

// Reads the next page; false at the end of the file. `progress` is called before every record.
bool read_page(AtmReader &reader, ResultPage &page, const std::function<void()> &progress);

} // namespace icf
