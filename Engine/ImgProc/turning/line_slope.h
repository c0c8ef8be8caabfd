// The slope of a page's lines, told so fast that it can be asked for every page.
#pragma once

class CImage;

// Per mille, positive when the lines sink to the right; 0 where the page has no lines that agree on a slope. It tells
// slopes up to 60; what a page of any slope needs is ImageSkewDetect.
int slope_of_lines(CImage &blackWhite);
