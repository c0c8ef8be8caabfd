// Which pieces of the smeared page make one text: the steps of the pipeline.
//
// SegmentReducedImage smears the page and runs them; their order and what each is for stand in the table of pipeline.cpp. They
// know blocks as rectangles only, no words and no lines, and read the page's reduced bitmap where they need its ink.
#pragma once

#include "DECOMP/page/page.h"

namespace decomp {

// Fills the block table and runs the pipeline over it. True when everything was merged into one block because too many were left.
// Throws a status when the image cannot be read.
bool SegmentReducedImage(Context &);
std::span<const Step> PipelineSteps();

} // namespace decomp
