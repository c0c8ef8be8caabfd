// The searches of find_columns.cpp, and what they ask each other.
#pragma once

#include "DECOMP/columns/columns.h"

namespace decomp {

// ---- alleys.cpp ----
void FindAlleys(Context &);
void FindSidesOfPanels(Context &);
void AddAlley(std::vector<Alley> &, const Alley &);              // one that is known in part becomes longer
RECT WithWhiteAboveAndBelow(const Context &, const RECT &strip); // as far as text goes on beside it on both sides

// ---- alleys_around_tables.cpp ----
// Its parts above and below those that stand across both columns beside it.
std::vector<RECT> WithoutTablesAcross(const Context &, const RECT &alley);

// ---- alleys_at_rules.cpp, alleys_at_folds.cpp, alleys_beside_labels.cpp, alleys_in_forms.cpp, lists_side_by_side.cpp ----
void FindAlleysBetweenRules(Context &);
void FindAlleysAtFolds(Context &);
void FindSideColumns(Context &);
void FindAlleysInForms(Context &);
void FindLists(Context &);

// ---- alleys_in_indexes.cpp ----
void FindAlleysOfIndexes(Context &);
// White between columns of one width whose lines end in numbers. It needs single words: an index is full of numbers with much
// room before them, and where that counts as a space, the words of two columns would become one.
std::vector<RECT> FindEvenGutters(const Context &, const PageWords &singleWords);

// ---- quotations.cpp ----
// Large lines that lie across an alley's place, close above or below it, with text of the columns beside them: with the
// white above and below.
void FindQuotations(Context &);

// ---- text_boxes.cpp ----
void FindTextBoxes(Context &);

// ---- column_pairs.cpp, white_of_pairs.cpp ----
// Finds Context::pairs, and asks of each whether it is read across, by rows of labels, questions and notes, and by a rule that was
// learnt from many pages. Where that is sure, its rows become an area, or the white between the two an alley. What is left open
// the later steps decide.
void DecideColumnPairs(Context &);
// The white between two columns that are read down, as far as it reaches above and below them. Empty where they are one text.
RECT WhiteBetween(const Context &, const ColumnPair &);

// ---- figures.cpp ----
// Digits with a point, a comma or a colon among them, maybe in brackets or behind a sign.
bool IsAmount(const Context &, const RECT &word, int letterHeight);

// ---- tables_of_figures.cpp ----
void FindFigures(Context &);
// Text beside a table may stand level with its rows. Most of its lines go on from the one above, and begin with a small letter.
bool BelongToFigures(const Context &, const Column &figures, const Column &beside);
void EndAlleysAtTables(Context &);

// ---- rows_of_questions.cpp ----
void FindAnswers(Context &);
// Where questions and their answers, each of several lines, begin on the same line again and again, with white above; from top
// to bottom. They are the cells of a table, whatever else stands on the page. Empty for other columns.
std::vector<int> QuestionsIn(const Context &, const ColumnPair &);

// ---- contents.cpp ----
// Columns in which dots lead from entries to numbers that end below each other. Each is one text: its lines are so short, and so
// few of them stand level with others, that neither alleys nor rows show otherwise.
void FindContents(Context &);
// At their right edge: numbers that get no shorter from top to bottom. Those of an index or a price list do. False
// as well for a column that cuts the lines of a wider text.
bool HoldsPageNumbers(const Context &, const RECT &column);

// ---- priced_lists.cpp, rows_of_terms.cpp, statements.cpp, centred_cells.cpp, rows_around_lines.cpp ----
void FindPrices(Context &);
void FindTerms(Context &); // also where little white stands between the two: commands, and what they do
void FindStatements(Context &);
bool HasUprightLines(const Context &, const RECT &table); // between its columns: they tell the cells better
void FindCentredCells(Context &);
void FindRowsAroundLines(Context &);

// ---- tables_below_heads.cpp ----
void FindTablesBelowHeads(Context &);
// The row has the names of a table's columns, and the lines above it are two texts side by side, as an address and the number of an
// account: where the right one begins, nothing of the table does.
bool StandsBelowTexts(const Context &, const PageRows &, size_t head);

// ---- rows_with_notes.cpp ----
// Fewer than the lines that they stand beside, as other lines of the page have them.
bool AreRightNotes(const Context &, const Column &entries, const Column &notes);

// ---- read_across.cpp ----
PairMeasures MeasurePair(const Context &, const Column &left, const Column &right);
Reading ReadingOf(const PairMeasures &);

// ---- table_or_texts.cpp ----
// Labels are shorter than their values, or both are so narrow that no columns of text would be.
bool HaveWidthsOfLabels(const Context &, const Column &labels, const Column &values);
// A heading of several lines beside a text that runs on: read across, its lines would break sentences.
bool HeadsText(const Context &, const Column &heading, const Column &text);
// Nothing stands beside the first line alone: "Opening hours", and below it days and hours.
bool AreRowsBelowHeading(const Context &, const Column &left, const Column &right);
// With low letters; those in capitals begin below each other and end anywhere, as figures do not.
bool AreWords(const Context &, const Column &);
// Columns of pixels in a gap that hold dots: those that lead over it are low and fill it, the stroke of a frame is high, and
// dust fills nothing.
int DotsIn(const Context &, const RECT &gap);
bool HasLeaders(const Context &, const RECT &gap); // as between the entries of an index and their numbers

} // namespace decomp
