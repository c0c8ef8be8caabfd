#pragma once

#include "zovtypes.h"

class CImage;

// Makes the strokes of a 1-bit page bolder that was scanned too light, so that their pieces meet again; other pages stay as they
// are.
ZOVERR ThickenThinStrokes(CImage *image);
