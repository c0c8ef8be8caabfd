// The file layer's own doors; the functions on files are in zovfile.h.
#pragma once

#include <string>

#include "zovtypes.h"

// Loads the file-manager module when it lies beside the library: it then serves all files but those in memory.
void start_file_layer();
// Frees the files in memory and the module.
void stop_file_layer();

// Names with their "*"; a missing file is left at that.
void remove_memory_file(const std::string &name);
// Takes the place of a file that has the new name already.
void rename_memory_file(const std::string &from, const std::string &to);
