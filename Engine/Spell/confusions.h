// Letters that recognition takes for others, such as "m" for "rn".
//
// They stand in a file beside the library: UTF-16 with a byte-order mark; a line with the name of a recognition module
// begins its section, every other line has one or two letters that were read, white space, and one or two letters that
// may have been meant, the likeliest first.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "zovtypes.h"

namespace spell {

class Confusions {
public:
    // 2306 when there is no such file, 2309 when it does not begin with the mark.
    ZOVERR load(const std::string &file);

    // What may have been meant; null when nothing is known.
    const std::vector<std::u16string> *meant(int32_t recognitionModule, const std::u16string &read) const;

private:
    void add_line(std::u16string_view line, int32_t &section);

    std::map<std::pair<int32_t, std::u16string>, std::vector<std::u16string>> table_;
};

// The table in use; never null.
std::shared_ptr<const Confusions> confusions();
void load_confusions(const std::string &file); // an empty table when it cannot be read
void drop_confusions();

} // namespace spell
