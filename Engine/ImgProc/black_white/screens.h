#pragma once

#include "zovtypes.h"

class CImage;

// Shaded boxes and tinted paper of a 1-bit page are drawn with dots: print on them becomes black on white, or white on
// solid black. Photographs and other pages stay as they are.
ZOVERR ClearScreens(CImage *image);
