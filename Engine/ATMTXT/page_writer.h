// Writes pages into result files.
#pragma once

#include <string>

#include "ATMTXT/page.h"
#include "atm.h"

namespace atm {

// The records of one page; lengths in `header` are filled in here.
std::string page_records(const Page &page, AtmPage header);

// Appends a whole page to a result file, or nothing of it. 2564: the file holds something else, or was cut short.
ZOVERR append_to_file(const char *file, const std::string &records);

} // namespace atm
