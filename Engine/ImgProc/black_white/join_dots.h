#pragma once

#include "zovtypes.h"

class CImage;

// The letters of needle printers are rows of dots that often do not touch. On a black-and-white page of such print they
// become strokes, which finding and reading text need; `joined` says so. Other pages stay as they are.
ZOVERR JoinDots(CImage *image, bool &joined);
