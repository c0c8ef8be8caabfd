// Small square boxes to tick, in running text and in tables.
//
// The networks know no such sign and read "L]", "iS" or "HB". So boxes are taken out before a zone is read, and put back as
// signs that tell whether they are ticked. A box that holds a letter stays in the ink.
#pragma once

#include "print/zones.h"

namespace reading {

struct TickBox {
    Box box;
    bool ticked;
    int stroke;  // pixels
    bool isSure; // else a black bar hides where a tick may be
};

// `known`: from other zones of the page, whose boxes are as large.
std::vector<TickBox> take_out_tick_boxes(Ink &ink, const std::vector<TickBox> &known = {});

// Puts each box into the line that it stands in; one that stands alone is a line. Where no letter was read there are none:
// they say nothing there, not even which way up the page lies.
void put_back_tick_boxes(const std::vector<TickBox> &boxes, std::vector<ReadLine> &lines);

} // namespace reading
