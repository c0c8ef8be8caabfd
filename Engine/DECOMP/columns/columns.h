// Which texts stand side by side, and whether they are read across, row by row, or down, one after the other.
//
// All of it is found from the words of the page, before anything is smeared or joined. Blocks change with every scan of a
// sheet; where its words stand does not. What is found stays in the Context: Context::alleys is the white that parts texts, and
// Context::areas the lists, tables and cards that belong together (page/known_areas.h). No later step closes an alley again:
// smearing leaves it white, no table from words lies across one, and a block that still does is cut there.
//
// The searches are steps of one table (find_columns.cpp). One for another kind of list is a file of its own and a row there, and
// a kind in page/known_areas.h where later steps do with it what they do with no other.
#pragma once

#include <vector>

#include "DECOMP/page/page.h"

namespace decomp {

void FindPhrases(Context &); // words with no more than a space between them, and no gutter of an index: phrases.cpp
void FindColumns(Context &);
std::span<const Step> ColumnSearches();

// ---- alleys.cpp ----
std::vector<Alley> AlleysOfProse(const Context &);
// The longest alley with a third of an inch of the rectangle on either side. Null for none.
const Alley *AlleyAcross(const Context &, const RECT &);
void KeepAlleysWhite(const Context &, ReducedBitmap &);

// ---- headlines_over_alleys.cpp ----
std::vector<RECT> WhiteAroundHeadlines(const Context &); // between lines over the upper ends of alleys and the columns

// ---- alleys_at_rules.cpp ----
void FindAlleysBetween(Context &, std::vector<RECT> boxes);

// ---- alleys_at_folds.cpp ----
// Where a sheet in landscape is folded, or two pages lie side by side: white parts it into halves or thirds.
std::vector<int> FoldsOf(const SIZE &page, const std::vector<RECT> &texts, int fifth);

// ---- cards_in_frames.cpp, cards_with_pictures.cpp, cards_in_white.cpp ----
// Each finds cards where nothing else has told them.
void FindFramedCards(Context &);       // unless they are a table
void FindCardsWithPictures(Context &); // and the white between them, when the pictures are known
void FindCardsInWhite(Context &);      // when the texts are

// ---- rows_of_labels.cpp, rows_to_write_on.cpp, rows_with_notes.cpp ----
// The areas of rows that are read across, from top to bottom.
std::vector<RECT> FindLabelRows(const Context &, const PageRows &);     // "Born" and a date, an item and its price
std::vector<RECT> FindRowsToWriteOn(const Context &, const PageRows &); // "Name ______ Born ______"
// Dates, places and page numbers at the right margin, each on the line that it belongs to: the lines of the page that end with
// some at this edge, from the word before the white in front of them.
std::vector<RECT> LinesWithNotes(const Context &, int edge);
constexpr int WIDEST_NOTE = 150; // hundredths of an inch

// ---- rows_around_lines.cpp ----
std::vector<RECT> LinesOf(Words);
// Each of the lines stands halfway down its row, among one or more others, and as many of these lie above it as below. Where the
// rows begin, below the head; empty when some line does not fit.
std::vector<int> RowsAround(const std::vector<RECT> &lines, const std::vector<RECT> &others, int height);

// ---- read_across.cpp ----
// Whether texts side by side belong together, line by line: names and amounts, years and what happened then. Steps that join
// such texts, or part them, ask here.
bool ReadTogether(const Context &, const Words &left, const Words &right);
// One is surely read after the other, also where nothing but the white between them tells that they are two.
bool ReadApart(const Context &, const Words &left, const Words &right);

// ---- figures.cpp ----
// Figures with points among them, or below each other with white between. Words in capitals have neither, but for a date before
// each line.
bool AreFigures(const Context &, const Column &);

// ---- table_or_texts.cpp ----
enum class ColumnKind {
    Table, // the right column answers the left one line by line
    Texts, // each is read from top to bottom
    Blocks // of a few lines each; others may stand below them, and are read after them
};
ColumnKind KindOf(const Context &, const std::vector<Column> &); // from left to right
// Short ones, each with its value beside it.
bool AreLabels(const Context &, const Column &labels, const Column &values);
bool IsNumbers(const Context &, const Column &); // and other signs as high as capitals

// What the letters of a column tell without being read.
struct LetterCount {
    int letters = 0, tall = 0; // as high as digits and capitals: all in numbers, a third to a half in words
    int low = 0;     // a, c, e: none in numbers and capitals, also where print is so small that tall ones differ
    int names = 0;   // lines that begin with a tall one, as names and sentences do; text that goes on seldom does
    int numbers = 0; // lines of tall ones alone
    int colons = 0, hyphens = 0; // lines that end with one
    int innerPoints = 0;         // as amounts and times have them
};
LetterCount CountLetters(const Context &, const Column &);
bool IsNumbers(const LetterCount &);
bool HavePoints(const LetterCount &); // as amounts do

} // namespace decomp
