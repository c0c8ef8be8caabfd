// Loads converter modules. The one used last stays loaded until another is needed.
#pragma once

#include <memory>
#include <string>

#include "zovcore.h"

// The address of a function; its module stays loaded as long as the entry is held.
using ConverterEntry = std::shared_ptr<void>;

// Finds the function in the module with that full path; 2571, with the path as the error's text, when the module
// cannot be loaded or lacks it. One that has written documents with "WFWto" is told by "WFWCleanup", if it has that,
// before it is unloaded.
ZOVERR find_converter(const std::string &path, const char *function, ConverterEntry &entry);

void release_converter();
