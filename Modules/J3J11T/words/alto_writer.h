// XML in the form that libraries and archives keep recognised pages in (ALTO 3): every word with its place, its look and
// how sure it is.
#pragma once

#include "writers.h"

void write_alto(const char *resultFile, const OUTCHARACTER &characters, const Output &output);
