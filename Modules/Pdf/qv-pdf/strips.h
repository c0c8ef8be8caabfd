// SPDX-License-Identifier: GPL-2.0-or-later
// This file is part of qv-pdf, which may be passed on and changed under the GNU General Public License, version 2 or any
// later one. It comes without any warranty.
//
// Scans that lie on their page in strips, one below the other.
//
// A picture is drawn to the end of the last pixel that it touches, so a strip becomes a line higher than it is, and all of its
// lines are blurred. Drawn four times as high, each line is repeated and not blurred, and the two in its middle are the
// strip's own whatever was added at its end.
#pragma once

#include <poppler-image.h>

constexpr int STRETCH = 4;

// The page with its own lines, or columns where it lies on its side. What is grey there was not drawn line by line.
poppler::image without_stretch(const poppler::image &drawn, bool lies);
