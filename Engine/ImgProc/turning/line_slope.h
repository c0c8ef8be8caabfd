// The slope of a page's lines, told so fast that it can be asked for every page.
#pragma once

class CImage;

// Per mille, positive when the lines sink to the right; 0 where the page has no lines that agree on a slope. It tells
// slopes up to 60; what a page of any slope needs is ImageSkewDetect.
int slope_of_lines(CImage &blackWhite);
// Of a prepared page, which may still hang by up to 9: the likeliest, for whoever knows that there are lines.
int slope_of_prepared(CImage &blackWhite);
