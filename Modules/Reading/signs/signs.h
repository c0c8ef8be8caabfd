// Signs that were taken for others, for letters or for nothing. `blobs` are those of the line; `allowed` are the characters
// that a zone takes, in UTF-8, all when empty.
#pragma once

#include "lines/lines.h"
#include "print/place.h"

namespace reading {

struct PageToRead;
struct ReadZone;

// ---- full_stops.cpp ----
// Full stops and commas that would get lost: 14.40 came out as 1440. Those of thin type, of coarse scans and beside a title are
// no larger than specks, and in no line yet.
void find_small_stops(const Ink &ink, std::vector<TextLine> &lines);
// Those that the models overlooked between two figures, commas also where they touch a one.
void read_overlooked_stops(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs,
                           const ReadFigures &read);
// 15.22 came out as 15822 in type that sets its letters far apart.
void read_stops_taken_for_figures(std::vector<PlacedLetter> &line, const ReadFigures &read);

// ---- faint_tails.cpp ----
// Commas whose tail is a few specks, as find_faint_tails() leaves it: the models see full stops and colons.
void read_faint_tails(std::vector<PlacedLetter> &line);

// ---- kerned_apostrophes.cpp ----
// Apostrophes that a typeface moves close above the letter beside them: "moon’s" came out as "moons". The models overlook them,
// and their ink goes to that letter.
void read_kerned_apostrophes(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs);

// ---- list_signs.cpp ----
// The signs before the items of a list: balls, squares, arrowheads, ticks. The models know none of them and read "@", "Ml",
// "p>" or nothing.
void read_list_sign(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs);

// ---- brackets.cpp ----
// Brackets, whose shape alone is easily mistaken, are told by the ones that they belong to.
void correct_brackets(std::vector<PlacedLetter> &line);

// ---- signs.cpp ----
// Signs that the ink shows better than the models read them.
void correct_signs(std::vector<PlacedLetter> &line, std::string_view allowed);

// ---- address_signs.cpp ----
// Signs of addresses, which the networks take for letters: "http:/Awww", "tugboatOtug.org". Their shapes and places tell.
void correct_address_signs(std::vector<PlacedLetter> &line, std::string_view allowed);

// ---- colons.cpp ----
// Colons between figures: "15:32" may come out as "15232", which no reader would notice.
void read_colons_between_figures(std::vector<PlacedLetter> &line);

// ---- underscores.cpp ----
// Underscores that were not read, in links and the names of functions. On an underline they are taken out with it and leave
// what looks like a space; the networks overlook those that lie deep. The page has what was taken out of the ink.
void read_underscores(std::vector<PlacedLetter> &line, const Bitmap &page);

// ---- rings.cpp ----
// Per cent signs and degrees have rings. One without any is another amount: "⅔", whose figures touch their stroke, is read as
// "%", and a raised "-2" as "°". It stays, but doubtful.
void doubt_signs_without_ring(std::vector<PlacedLetter> &line);

// ---- signs_of_page.cpp ----
// Signs that the text around them does not tell: "5 l" looks like 5 1, "51" like 5], and "£9.41" like 59.41. Their other prints
// on the page do.
void read_signs_of_page(const PageToRead &page, std::vector<ReadZone> &zones);

// ---- comma_tails.cpp ----
// "69.334" for "69,334", and "4," for "4.": the others of the page tell how far the tails of its commas reach.
void compare_commas(const PageToRead &page, std::vector<ReadZone> &zones);

// ---- lost_tails.cpp ----
// Commas of black-and-white pages that came out as full stops, since their tails were too thin for the page.
void read_lost_tails(const PageToRead &page, std::vector<ReadZone> &zones);

// ---- decimal_points.cpp ----
// Points between figures that came out as commas: 14,30 for 14.30.
void correct_decimal_points(std::vector<ReadZone> &zones);

// ---- list_pictures.cpp ----
// Small pictures before the items of a list: shaded balls, icons. The models read "@" or "®]". What looks like that before
// several items, one below the other, becomes a ball. Zones that take only some characters keep what was read.
void read_list_pictures(const PageToRead &page, std::vector<ReadZone> &zones);

} // namespace reading
