// Whether the letters of a page are as wide as print is.
#pragma once

#include "geometry.h"

// What brings letters that are far too narrow to a common width on the page, the plane of the transform; 1 for all others, and
// where too few are found. Reads work, letters and nodes.
double missing_width(const IMG3D &record, const CTransform &t);
