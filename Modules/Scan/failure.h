// What goes wrong with a scanner: thrown on both sides, carried over from the program to the module.
#pragma once

#include <cstdint>
#include <string>
#include <utility>

#include "scandrv.h"

struct Failure {
    explicit Failure(VSC_CODE code, std::string about = "") : code(code), about(std::move(about)) {}

    VSC_CODE code;
    std::string about;   // which device, which setting
    uint32_t detail = 0; // the driver's own number
    std::string words{}; // and what it says about it
};
