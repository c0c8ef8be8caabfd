#pragma once

#include "zovtypes.h"

class CImage;

// Takes the specks out of a 1-bit page that is covered with them; other pages stay as they are.
ZOVERR ClearDust(CImage *image);
