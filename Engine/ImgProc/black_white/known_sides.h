// Which pale print of a page belongs to this side of the sheet. Each black-and-white image that is made of the page asks for it:
// the answers for the last pages are kept.
#pragma once

#include <functional>
#include <memory>

#include "ImgProc/turning/other_side.h"

struct PaleSides {
    double ink = 0; // the share of the paper's level that only ink is below; 0 where nothing shows through
    SIZE size{};    // of the page on which its print has these places
    PrintOfSides print;
    bool mayStay = false; // it is too pale to come out, and this side has letters that a darker cut would break
};

std::shared_ptr<const PaleSides> known_sides(CImage &page, const std::function<PaleSides()> &look);
