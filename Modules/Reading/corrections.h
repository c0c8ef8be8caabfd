// What corrects the letters that the networks read.
//
// A correction knows one kind of mistake, tells it by the ink and leaves all other letters as they are. Each has a file of
// its own and a row in one of the two tables of corrections.cpp, where the order stands in which they run. Its folder is that of
// what it puts right, whose header tells all mistakes that are known there:
//
//   spaces   Where words begin.
//   letters  Letters that were taken for others, halved, doubled or lost: capitals, single strokes, accents, Roman numerals.
//   figures  Figures on the line, and the units behind them; amounts.h tells what an amount is.
//   signs    All other signs: stops and commas, brackets, the balls of lists, currencies.
//   raised   Small print above or below the line: exponents, cents, fractions, references to notes.
//
// What stands in one place, without the text around it, tell small networks of their own: shapes/ink_network.h.
//
// Stops, dashes and tails that are faint are looked for before anything is read: lines/lines.h. How the picture of a line is made
// stands in readers/line_picture.h, what is read once more in readers/second_look.h, and which words the dictionary prefers in
// readers/listed_words.h. The networks prefer such words as well, so look first at what reaches correct_line():
// bench_letter_corrections shows it, and what each correction changed. Tests read drawn lines:
// tests/OCRMGR/letters_of_pages.cpp, and lists.cpp, old_print.cpp and typed_tables.cpp beside it.
#pragma once

#include <functional>

#include "print/place.h"
#include "print/zones.h"

namespace reading {

// A line that was read, and the ink that it was read from.
struct LineRead {
    std::vector<PlacedLetter> &letters;
    const Ink &ink;
    const std::vector<uint32_t> &blobs; // those of the line
    const Bitmap &page;
    const Shades &shades;                // of the page; empty where it is black and white
    const std::string &languages;        // names of models, joined by +
    const std::string &allowed;          // characters; all when empty
    ReadPlace read_figures;              // whole pieces of ink
    ReadPlace read_part;                 // also cut out of one
    ReadPlace read_letters;              // whole pieces of ink, as letters of all kinds
    std::function<bool(char32_t)> knows; // whether the language's model has learnt a character
    // Some blobs of the line without the others; null where it has letters of several sizes.
    std::function<std::vector<PlacedLetter>(const std::vector<uint32_t> &blobs)> read_rest;
};

void correct_line(LineRead &line);

// What only the lines around a letter tell.
void correct_page(const PageToRead &page, std::vector<ReadZone> &zones);

} // namespace reading
