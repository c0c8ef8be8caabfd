// The file layer's own doors; the functions on files are in zovfile.h.
#pragma once

#include <string>

#include "zovtypes.h"

// Loads the file-manager module when it lies beside the library: it then serves all files but those in memory.
ZOVAPI void ZovFileLayerStart();
// Frees the files in memory and the module.
ZOVAPI void ZovFileLayerStop();

// Reads one line of text, at most size - 1 characters, and ends it with a line feed however the file does; a longer
// line comes in pieces. Null at the end of the file and when reading fails.
ZOVAPI char *ZovReadTextLine(char *buffer, int32_t size, uint32_t handle);

// Names with their "*". False when there is no such file.
bool remove_memory_file(const std::string &name);
// Takes the place of a file that has the new name already.
void rename_memory_file(const std::string &from, const std::string &to);
