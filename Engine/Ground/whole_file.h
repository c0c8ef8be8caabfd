// Small files at once.
#pragma once

#include <string>

#include "zovtypes.h"

ZOVERR read_whole_file(const std::string &name, std::string &content);
