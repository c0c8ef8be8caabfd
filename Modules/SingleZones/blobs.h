// Connected ink of a zone, taken out of it piece by piece.
#pragma once

#include "pix.h"
#include "places.h"

namespace zones {

struct Blob {
    Place place;
    PixPtr ink; // as large as the place
    int pixels = 0;
};

std::vector<Blob> find_blobs(Pix *ink);
PixPtr clip(Pix *ink, const Place &place);
// Both in one picture.
Blob join(Blob &&a, Blob &&b);
// Of the same ink.
inline Blob copy(const Blob &blob) { return {blob.place, PixPtr(pixClone(blob.ink.get())), blob.pixels}; }

} // namespace zones
