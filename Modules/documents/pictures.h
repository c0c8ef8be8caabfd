// Pictures for documents: JPEG for grey and coloured ones, PNG for black and white.
#pragma once

#include "document.h"

// An area of the image, or all of it. An empty file when it cannot be read.
Picture encode_picture(HIMG image, const RECT *area);
