// The texts that travel with TIFF pages, one of each kind for the process.
#pragma once

#include <string>

std::string new_page_description(); // for pages that are written
void set_new_page_description(const std::string &text);
std::string read_description(); // of the page read last
void set_read_description(const std::string &text);
