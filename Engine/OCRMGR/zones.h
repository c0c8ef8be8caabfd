// Zones that lie on a page.
#pragma once

#include "img.h"

// The rectangle is none turned inside out, and no edge lies outside the page.
bool lies_on(const RECT &rect, const CImage &page);
