// Where places of the upright, straightened page lie in the scan that it was made from. XML tells these.
#pragma once

#include "atm.h"

class ScanPlaces {
public:
    explicit ScanPlaces(const AtmPage &page);

    SIZE size() const { return size_; }
    // The box around a place; a page that was turned or straightened comes back as it lay.
    RECT operator()(const RECT &place) const;

private:
    POINT point(double x, double y) const;

    SIZE page_, size_; // of the page, and of the scan
    int rotation_, fax_;
    double tangent_;
};
