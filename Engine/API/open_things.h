// What a host may have left open; the stop closes it.
#pragma once

#include "zovtypes.h"

void close_line_streams();             // image_lines.cpp
void free_document_texts();            // documents.cpp
void close_maintenance_dictionary();   // dictionary.cpp
ZOVAPI void ZovStopPreprocessWorker(); // preprocess.cpp
