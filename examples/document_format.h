#pragma once

#include <string>

// The format of a document by its ending, as ZovSetTextFormat takes it; null for an unknown one.
const char *format_for(const std::string &document);
