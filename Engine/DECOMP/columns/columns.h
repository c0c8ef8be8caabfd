// Which texts stand side by side, and whether they are read across, row by row, or down, one after the other.
#pragma once

#include <vector>

#include "DECOMP/page/page.h"

namespace decomp {

// The words of Context::image, joined to phrases where no gutter parts them.
PageWords WordsOfPage(const Context &);

// Alleys: white that runs down between two columns of prose.
//
// They are found once, from the words of the page, before anything is smeared or joined, and no step closes one again:
// smearing leaves them white, no table from words lies across one, and a block that still does is cut there. How many
// rounds of smearing a page takes differs from scan to scan; where its lines end does not.

std::vector<Alley> FindAlleys(const Context &); // from Context::words

// Between tables that stand side by side, each under lines of its own: alleys_at_rules.cpp.
std::vector<Alley> AlleysBetweenRules(const Context &);

// Between boxes with text that stand side by side, as in a diagram: there, too.
std::vector<Alley> AlleysBetweenBoxes(const Context &); // that ruling lines form
std::vector<Alley> AlleysBetweenBoxes(const Context &, std::vector<RECT> boxes);

// Of two columns that quotations or pictures interrupt, where only a few lines stand between these: alleys_in_line.cpp.
std::vector<Alley> AlleysInLine(const Context &);

// Of two columns of single lines far apart, as a form has them, where nothing else is known yet: alleys_in_forms.cpp.
std::vector<Alley> AlleysBetweenSparseColumns(const Context &);

// Text on a tall dark panel and text beside it never belong together, though the steps see both black on white.
std::vector<Alley> SidesOfPanels(const Context &);

// The tables that stand across both columns beside an alley, and its parts above and below them: alleys_around_tables.cpp.
std::vector<RECT> TablesAcross(const Context &, const RECT &alley);
std::vector<RECT> WithoutTablesAcross(const Context &, const RECT &alley);

// The white at the folds of a leaflet: alleys_at_folds.cpp.
std::vector<Alley> AlleysAtFolds(const Context &);

// As far as text goes on beside it on both sides.
RECT WithWhiteAboveAndBelow(const Context &, const RECT &strip);

// One that is known in part becomes longer.
void AddAlley(std::vector<Alley> &, const Alley &);

// The longest alley with a third of an inch of the rectangle on either side. Null for none.
const Alley *AlleyAcross(const Context &, const RECT &);

void KeepAlleysWhite(const Context &, ReducedBitmap &);

// Where a sheet in landscape is folded, or two pages lie side by side: white parts it into halves or thirds.
std::vector<int> FoldsOf(const SIZE &page, const std::vector<RECT> &texts, int fifth);

// White between columns of one width whose lines end in numbers, as those of an index do.
//
// It is found from single words, before any are joined: an index is full of numbers with much room between them, and where
// that much counts as a space, the words of two columns would become one.

std::vector<RECT> FindEvenGutters(const Context &, const PageWords &singleWords);

// Tables of contents and indexes: dots lead from the entries to their numbers, which end below each other.
//
// A column of entries is one text, and what stands beside it is another: their lines are so short, and so few of them stand
// level, that neither the white between two columns nor the rows of one show otherwise.

std::vector<RECT> ColumnsOfEntries(const Context &);

// At their right edge: numbers that get no shorter from top to bottom. Those of an index or a price list do. False
// as well for a column that cuts the lines of a wider text.
bool HoldsPageNumbers(const Context &, const RECT &column);

// Where they stand side by side and Context::alleys has no white between them yet, or only a part of it.
std::vector<Alley> AlleysBetweenEntries(const Context &, const std::vector<RECT> &columns);

// Quotations and headings set large between columns, as the words of the page show them.

// Large lines that lie across an alley's place, close above or below it, with text of the columns beside them. With the
// white above and below.
std::vector<RECT> QuotationsBetweenColumns(const Context &);

// Columns of words, and what they are: texts that stand side by side, or a table.
//
// The same picture is a table when the right column answers the left one line by line: names and prices, dates and what
// happened.

// Short labels, each with its value beside it: "Guest", "Room", "Arrival" of a bill.
bool AreLabels(const Context &, const Column &labels, const Column &values);
// Labels are shorter than their values, or both are so narrow that no columns of text would be.
bool HaveWidthsOfLabels(const Context &, const Column &labels, const Column &values);

// A heading of several lines beside a text that runs on: read across, its lines would break sentences.
bool HeadsText(const Context &, const Column &heading, const Column &text);

// Nothing stands beside the first line alone: "Opening hours", and below it days and hours.
bool AreRowsBelowHeading(const Context &, const Column &left, const Column &right);

bool IsNumbers(const Context &, const Column &); // and other signs as high as capitals

// What the letters of a column tell without being read.
struct LetterCount {
    int letters = 0, tall = 0; // as high as digits and capitals: all in numbers, a third to a half in words
    int names = 0;   // lines that begin with a tall one, as names and sentences do; text that goes on seldom does
    int numbers = 0; // lines of tall ones alone
    int colons = 0, hyphens = 0; // lines that end with one
};
LetterCount CountLetters(const Context &, const Column &);

// Columns of pixels in a gap that hold dots: those that lead over it are low and fill it, the stroke of a frame is high, and
// dust fills nothing.
int DotsIn(const Context &, const RECT &gap);

enum class ColumnKind {
    Table,
    Texts, // each is read from top to bottom
    Blocks // of a few lines each; others may stand below them, and are read after them
};
ColumnKind KindOf(const Context &, const std::vector<Column> &); // from left to right

// Two columns side by side: are they read across, row by row, or down, one after the other?
//
// Labels and values, names and prices, a table are read across; addresses, notices, prose, two lists with a heading each
// down. No single measure tells the two apart, so the rule is learnt from many pages with known text: bench/read_across.py
// makes it anew.

PairMeasures MeasurePair(const Context &, const Column &left, const Column &right);

// Above 0 across, below 0 down; beyond SURE nearly certain. Of the pairs between LIKELY and SURE 82 of 83 are read across.
float ReadAcross(const PairMeasures &);
constexpr float LIKELY = 1, SURE = 2.5f;

// Whether texts that stand side by side belong together, line by line: names and amounts, years and what happened then.
//
// Steps that join such texts, or part them, ask here.

bool ReadTogether(const Context &, const Words &left, const Words &right);

// One is surely read after the other, also where nothing but the white between them tells that they are two.
bool ReadApart(const Context &, const Words &left, const Words &right);

// Columns that stand side by side, and how they are read.
//
// They are found from the words of the page alone (page_words.h), before anything is joined, so they do not change with the
// blocks of a scan: words with white between them that runs down over two rows and more.

// Finds all pairs of the page (Context::pairs) and asks of each whether it is read across (read_across.cpp). Where that is
// sure, its rows are among Context::readAcross, or the white between the two is an alley. What is left open the later steps
// decide.
void DecideColumnPairs(Context &);

// The white between two columns that are read down, as far as it reaches above and below them: white_of_pairs.cpp.
RECT WhiteBetween(const Context &, const ColumnPair &);

// Labels and their values: rows that are read across, however far the two stand apart.
//
// "Born" and a date, a year and what happened then, an item and its price. All sections of a page that share the edge at
// which their values begin are judged together, so one of a single row is found as well, and headings may stand in
// between.

// The areas of such rows, from top to bottom.
std::vector<RECT> FindLabelRows(const Context &, const PageRows &);

// Lines to write on: "Name ______ Born ______" is one line, however much room the answer has.

// The areas of such rows below each other, from top to bottom.
std::vector<RECT> FindRowsToWriteOn(const Context &, const PageRows &);

// Questions and their answers, each of several lines.
//
// Both begin anew on the same line, again and again, with white above them. A question is read to its end before its answer,
// so they are the cells of a table, whatever else stands on the page.

// Where they begin, from top to bottom; empty for other columns.
std::vector<int> QuestionsIn(const Context &, const ColumnPair &);

// Two columns of figures that an alley parts are rows: they join Context::readAcross, and the alley goes.
void KeepFigureRows(Context &);

// Dates, places and page numbers at the right margin, each on the line that it belongs to.

// The lines of the page that end with some at this edge: they, and the words before the white in front of them.
std::vector<RECT> LinesWithNotes(const Context &, int edge);

// Fewer than the lines that they stand beside, as other lines of the page have them.
bool AreRightNotes(const Context &, const Column &entries, const Column &notes);
constexpr int WIDEST_NOTE = 150; // hundredths of an inch

} // namespace decomp
