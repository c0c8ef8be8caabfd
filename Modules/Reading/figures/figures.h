// Figures that were misread, halved or left out, and the units behind them. `blobs` are those of the line.
#pragma once

#include "print/place.h"

namespace reading {

struct PageToRead;
struct ReadZone;
struct ZoneJob;

// Whether a zone that takes these characters takes every figure. In others the figures stay as they were read.
bool allows_all_figures(const std::string &allowed);

// ---- halved_figures.cpp ----
// A figure that is read as two: 31.36 came out as 31.236.
void read_halved_figures(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs,
                         const ReadPlace &read);

// ---- litres.cpp ----
// "0.5 l" comes out as "0.51" or "0.5 1".
void read_litres(std::vector<PlacedLetter> &line);

// ---- units.cpp ----
// Units behind a number: the models read "Ib", "02", "pm", "mmol/I" and "5 Q" for pounds, ounces, micrometres, litres and ohms.
void correct_units(std::vector<PlacedLetter> &line);

// ---- overlooked_ink.cpp ----
// Ink beside a figure that the models took for nothing: an amount may have one more figure, or another sign.
void doubt_figures_beside_overlooked_ink(std::vector<PlacedLetter> &line, const Ink &ink,
                                         const std::vector<uint32_t> &blobs);

// ---- old_figures.cpp ----
// Old-style figures, most of them as low as small letters: 540.00 came out as $40.00, and 11 as II. The zones are those of
// these jobs; a limited one keeps what was read.
void read_old_figures(const std::vector<ZoneJob> &jobs, std::vector<ReadZone> &zones);

// ---- faded_fours.cpp ----
// Fours of which a black-and-white scan left little more than the stem: "$40.00" came out as "$10.00", without doubt. They are
// read as fours, and are doubtful. Where dust may look like one, a 1 is, too.
void read_faded_fours(const PageToRead &page, std::vector<ReadZone> &zones);

// ---- figure_shapes.cpp ----
// Figures that are misread though they are printed clearly: 3,534.50 as 3,934.50. Nothing in a number tells that one of its
// figures is wrong. But the page's other figures are set in the same type: one that looks like its fives, and like none of its
// nines, is a five. The zones are those of the page's jobs; one that takes only some figures keeps what was read.
void correct_figures(const PageToRead &page, std::vector<ReadZone> &zones);

// ---- touching_figures.cpp ----
// A figure that touches the one beside it and was passed over: "12.72" came out as "2.72".
void read_touching_figures(const PageToRead &page, std::vector<ReadZone> &zones);

// ---- doubtful_figures.cpp ----
// Figures that the networks of lines doubt are looked at by themselves: "5.00" came out as "6.00", and "0.20" as "0.26".
void read_doubtful_figures(const PageToRead &page, std::vector<ReadZone> &zones);

} // namespace reading
