// Signs that were taken for others, for letters or for nothing. `blobs` are those of the line.
#pragma once

#include "print/place.h"

namespace reading {

class Shades;
struct PageToRead;
struct ReadZone;

// ---- unknown_signs.cpp ----
// Everyday signs that the language's model has not learnt, as \u00B0 in Spanish and @ in Hungarian: it reads others for them, or
// nothing, and errs in the letters beside them. So read() reads the line once more without their ink; it may be null. `takes`: the zone.
using IsSign = std::function<bool(char32_t)>;
using ReadRest = std::function<std::vector<PlacedLetter>(const std::vector<uint32_t> &blobs)>;
void read_unknown_signs(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs,
                        const Bitmap &page, const Shades &shades, const IsSign &knows, const IsSign &takes,
                        const ReadRest &read);

// ---- full_stops.cpp ----
// Full stops and commas that would get lost: 14.40 came out as 1440.
//
// Those that the models overlooked between two figures, commas also where they touch a one.
void read_overlooked_stops(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs,
                           const ReadPlace &read);
// 15.22 came out as 15822 in type that sets its letters far apart.
void read_stops_taken_for_figures(std::vector<PlacedLetter> &line, const ReadPlace &read);

// ---- commas_in_specks.cpp ----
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

// ---- bullets.cpp ----
// Bullets and middle dots within a line, which come out as round letters.
void mark_bullets(std::vector<PlacedLetter> &line);

// ---- dashes.cpp ----
// "-0.45" comes out as "~0.45" or "0.45", "7.50" as "7-50", and dashes of all lengths as one.
void read_overlooked_dashes(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs);
void read_flat_bars_as_dashes(std::vector<PlacedLetter> &line);
void read_short_hyphens_as_points(std::vector<PlacedLetter> &line);
void tell_dashes(std::vector<PlacedLetter> &line);

// ---- quotation_marks.cpp ----
// Double marks that come out as two single ones.
void join_quotation_marks(std::vector<PlacedLetter> &line);

// ---- arithmetic.cpp ----
// A caret that comes out as a star or a quotation mark, and a multiplication sign as an x.
void read_carets(std::vector<PlacedLetter> &line);
void read_times(std::vector<PlacedLetter> &line);

// ---- currencies.cpp ----
// "\u00A35" comes out as "$5", and "US$ 5" as "USS 5".
void read_pounds(std::vector<PlacedLetter> &line);
void read_dollars(std::vector<PlacedLetter> &line);

// ---- currencies_of_page.cpp ----
// "RH4.50" for RM4.50, and "RMO.50" for RM0.50, as the page's other amounts tell.
void compare_currencies(const PageToRead &page, std::vector<ReadZone> &zones);

// ---- unit_prices.cpp ----
// "617.90" and "089.21" for @17.90 and @89.21, where other amounts of the page have such a sign.
void read_unit_prices(const PageToRead &page, std::vector<ReadZone> &zones);

// ---- address_signs.cpp ----
// Signs of addresses, which the networks take for letters: "http:/Awww", "tugboatOtug.org". Their shapes and places tell.
// `allowed`: characters in UTF-8, empty: all.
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

// ---- commas_of_page.cpp ----
// "69.334" for "69,334", and "4," for "4.": the others of the page tell how far the tails of its commas reach.
void compare_commas(const PageToRead &page, std::vector<ReadZone> &zones);

// ---- commas_without_tails.cpp ----
// Commas of black-and-white pages that came out as full stops, since their tails were too thin for the page.
void read_lost_tails(const PageToRead &page, std::vector<ReadZone> &zones);

// ---- faint_points.cpp ----
// "88 17" for 88.17: points that are too pale or too small for the page's ink, among others.
void read_faint_points(const PageToRead &page, std::vector<ReadZone> &zones);

// ---- level_points.cpp ----
// "4,50" for 4.50 in small grey print: what ends where its figures do is no comma.
void read_level_points(const PageToRead &page, std::vector<ReadZone> &zones);

// ---- decimal_points.cpp ----
// Points and commas in numbers, as the page writes its others: "14,30" for 14.30, and "17.64 €" for 17,64 €.
void correct_decimal_points(std::vector<ReadZone> &zones);

// ---- list_pictures.cpp ----
// Small pictures before the items of a list: shaded balls, icons. The models read "@" or "®]". What looks like that before
// several items, one below the other, becomes a ball. Zones that take only some characters keep what was read.
void read_list_pictures(const PageToRead &page, std::vector<ReadZone> &zones);

} // namespace reading
