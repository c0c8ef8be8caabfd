// Names of engines and languages by the numbers in a letter's origin.
#pragma once

#include <cstdint>

const char *vote_engine_name(uint32_t number);
const char *vote_language_name(int32_t language);
