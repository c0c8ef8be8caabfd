// What stands around the letters of a text and is none: the cells of tables and their ruling lines, frames, boxes to tick,
// leaders, pictures, drawings.
//
// It is taken out of the ink of a zone before its lines are found, since it would be read as letters and would tie lines
// together. What a reader of the page wants to see is put back when they are read. Answers of take_out_...() tell where
// something was.
#pragma once

#include <string_view>

#include "lines/lines.h"
#include "print/place.h"
#include "print/zones.h"

class CImage;

namespace reading {

// ---- inner_pictures.cpp ----
// Pictures inside a text: those in the cells of a table, and those that stand in the rows of a list. Takes their ink from the
// page: it was read as letters, and as ends of the words beside it.
void clear_inner_pictures(Bitmap &page, const CImage &image, const std::vector<ZoneJob> &jobs);

// ---- table.cpp ----
// A cell's text is read with the cells above and below it, as the text of a narrow column, so that nothing beside it
// mixes in. Afterwards the lines that stand side by side are one line again.
//
// Takes the ruling lines between the cells from the page, and dark grounds; answers where the lines were.
std::vector<Box> clean_cells(Bitmap &page, const std::vector<TableCell> &cells, int resolution);
// The ink of each column, from left to right, without what is left of ruling lines. A cell that is wider than those
// around it is a column of its own, and so is what is printed much larger or smaller. Each piece of ink lies in one column only,
// that of the nearest cell.
std::vector<Ink> share_ink(const Ink &ink, const std::vector<TableCell> &cells, int resolution);
// Lines of all columns, from top to bottom; those at the same height become one.
std::vector<ReadLine> join_columns(std::vector<ReadLine> lines);

// ---- tick_boxes.cpp ----
// Small square boxes to tick, in running text and in tables.
//
// The networks know no such sign and read "L]", "iS" or "HB". So boxes are taken out before a zone is read, and put back as
// signs that tell whether they are ticked. A box that holds a letter stays in the ink.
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

// ---- frames.cpp ----
// Frames around words and numbers: links, buttons, the name of a key. Their sides would be read as brackets and strokes, and
// their letters as one with them. Takes frames around what is no higher than a line of text.
std::vector<Box> take_out_frames(Ink &ink);
// The dashed sides of coupons and tickets, and dotted ones of cells, which would be read as strokes and colons.
std::vector<Box> take_out_dashed_sides(Ink &ink);

// ---- pieces_beside_text.cpp ----
// Where a zone reaches a pixel or two into the letters beside it, their edges were read as signs before and behind its lines. Most
// of such a letter lies outside; a stop or an I of its own that the zone cuts is as narrow there.
void drop_edges_of_others(const Bitmap &page, const Box &zone, Ink &ink);
// The upright sides of a frame, thin strokes from one rule to another, are no letters of the field inside. Where the zone ends
// at the letters, they run through it.
void drop_sides(const Bitmap &page, const Box &zone, const std::vector<Box> &rules, const Ink &ink,
                std::vector<TextLine> &lines);
// A browser draws a frame around each cell: the pieces of a faint one came out as "[8338" or "16448".
void drop_pieces_of_sides(const Ink &ink, const std::vector<TableCell> &cells, int resolution,
                          std::vector<TextLine> &lines);

// ---- typed_rules.cpp ----
// The lines of a table that a typewriter draws with rows of hyphens or equal signs. They part its rows as a ruling line does.
// Cell by cell they would be read as dashes and underscores among the words.
std::vector<Box> take_out_typed_rules(Ink &ink, const std::vector<TableCell> &cells);

// ---- leaders.cpp ----
// Rows of dots that lead to a page number. They would be read as rubbish, and are put back as full stops.
using Leader = std::vector<Box>; // its dots from left to right
std::vector<Leader> take_out_leaders(Ink &ink);
void put_back_leaders(const std::vector<Leader> &leaders,
                      std::vector<ReadLine> &lines); // each into the line that it stands in

// ---- cell_signs.cpp ----
// Signs that stand for a value in a table: a dash, two dots, and the bar of a timetable for a train that does not stop. The
// models overlook what has no letters beside it. Each is a line of its own. `isRuled`: beside the column run ruling lines,
// whose pieces look like bars.
std::vector<std::vector<PlacedLetter>> take_out_cell_signs(Ink &column, bool isRuled, std::string_view allowed,
                                                           int resolution);

// ---- drawings.cpp ----
// Logos, icons and patterns that came out as a few letters, of which the networks were surer than of what single_lines.cpp throws
// away. Takes their lines out of the zones of the page's jobs, before the cells of a row are joined.
void drop_drawings(const Bitmap &page, const std::vector<ZoneJob> &jobs, std::vector<ReadZone> &zones);

} // namespace reading
