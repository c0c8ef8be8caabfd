// Loads converter modules. The one used last stays loaded until another is needed.
#pragma once

#include <string>

#include "zovcore.h"

// The entry of a converter module, given by its full path; 2571, with the path as the error's text, when the module
// cannot be loaded or lacks it.
ZOVERR converter_entry(const std::string &path, const char *entry, void **address);

template <class Function>
ZOVERR converter_entry(const std::string &path, const char *entry, Function *&function)
{
    void *address = nullptr;
    const ZOVERR code = converter_entry(path, entry, &address);
    function = reinterpret_cast<Function *>(address);
    return code;
}

void release_converter();
