// Small files at once.
#pragma once

#include <string>

#include "zovtypes.h"

ZOVERR read_whole_file(const std::string &name, std::string &content);
// The old file stays until the new one is complete.
ZOVERR write_whole_file(const std::string &name, const std::string &content);
