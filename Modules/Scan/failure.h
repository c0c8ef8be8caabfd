// What goes wrong with a scanner: thrown inside the module, a VSCSTATUS outside.
#pragma once

#include <sane/sane.h>
#include <string>
#include <utility>

#include "scandrv.h"

class Failure {
public:
    explicit Failure(VSC_CODE code, std::string about = "") : code(code), about(std::move(about)) {}
    explicit Failure(SANE_Status status, std::string about = "");

    const VSC_CODE code;
    const SANE_Status detail = SANE_STATUS_GOOD;
    const std::string about; // which device, which setting
};

// Throws unless the status is good.
void check(SANE_Status status, const std::string &about = "");
