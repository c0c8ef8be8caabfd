// Writes pages into result files.
#pragma once

#include <string>

#include "ATMTXT/page.h"
#include "atm.h"

namespace atm {

// The records of one page; lengths in `header` are filled in here.
std::string page_records(const Page &page, const AtmPage &header);

// A host may scan each next sheet into the same image file. Pages before this one that came from there name no image any
// more, or the document would show this sheet's pictures on them.
ZOVERR forget_replaced_image(const char *resultFile, const AtmPage &header);

// Appends a whole page to a result file, or nothing of it. 2564: the file holds something else, or was cut short.
ZOVERR append_to_file(const char *file, const std::string &records);

} // namespace atm
