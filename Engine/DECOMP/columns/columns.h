// Which texts stand side by side, and whether they are read across, row by row, or down, one after the other.
//
// All of it is found from the words of the page, before anything is smeared or joined. Blocks change with every scan of a
// sheet; where its words stand does not. What is found stays in the Context, and no later step closes an alley again:
// smearing leaves it white, no table from words lies across one, and a block that still does is cut there.
//
// FindColumns (flow.cpp) asks in this order:
//   WordsOfPage         words, joined to phrases where no gutter of an index parts them
//   FindTerms           terms of a glossary, whose explanations all begin at one place
//   FindAlleys          white that runs down between columns of prose, and the other searches for alleys: between tables,
//                       boxes, entries of contents, at folds
//   DecideColumnPairs   all other columns side by side: alleys where they are read down, rows where they are read across,
//                       by rows of labels, questions and notes, and by a rule that was learnt from many pages
//   KeepFigureRows      columns of figures are rows after all
//   TablesOfFigures     payrolls, ledgers, balances: no alley runs through one, and no later step parts its rows
#pragma once

#include <vector>

#include "DECOMP/page/page.h"

namespace decomp {

// ---- phrases.cpp ----
PageWords SingleWordsOfPage(const Context &); // of Context::image
PageWords WordsOfPage(const Context &, const PageWords &singleWords);
inline PageWords WordsOfPage(const Context &c) { return WordsOfPage(c, SingleWordsOfPage(c)); }

// ---- alleys.cpp ----
std::vector<Alley> FindAlleys(const Context &); // between columns of prose
// Text on a tall dark panel and text beside it never belong together, though the steps see both black on white.
std::vector<Alley> SidesOfPanels(const Context &);
void AddAlley(std::vector<Alley> &, const Alley &);              // one that is known in part becomes longer
RECT WithWhiteAboveAndBelow(const Context &, const RECT &strip); // as far as text goes on beside it on both sides
// The longest alley with a third of an inch of the rectangle on either side. Null for none.
const Alley *AlleyAcross(const Context &, const RECT &);
void KeepAlleysWhite(const Context &, ReducedBitmap &);

// ---- headlines_over_alleys.cpp ----
std::vector<RECT> WhiteAroundHeadlines(const Context &); // between lines over the upper ends of alleys and the columns

// ---- alleys_around_tables.cpp ----
std::vector<RECT> TablesAcross(const Context &, const RECT &alley);        // that stand across both columns beside it
std::vector<RECT> WithoutTablesAcross(const Context &, const RECT &alley); // its parts above and below them

// ---- alleys_at_rules.cpp ----
std::vector<Alley> AlleysBetweenRules(const Context &); // between tables side by side, each under lines of its own
// Between the texts of a diagram, in boxes; those that ruling lines form, where no others are given.
std::vector<Alley> AlleysBetweenBoxes(const Context &);
std::vector<Alley> AlleysBetweenBoxes(const Context &, std::vector<RECT> boxes);

// ---- lists_side_by_side.cpp ----
// Lists of the same columns, as names, streets and telephone numbers: each is read across, and an alley parts it from the next.
void FindLists(Context &, const PageWords &singleWords);

// ---- alleys_at_folds.cpp ----
std::vector<Alley> AlleysAtFolds(const Context &); // of a leaflet
// Where a sheet in landscape is folded, or two pages lie side by side: white parts it into halves or thirds.
std::vector<int> FoldsOf(const SIZE &page, const std::vector<RECT> &texts, int fifth);

// ---- alleys_beside_labels.cpp ----
void FindSideColumns(Context &); // alleys between rows of labels and a column beside them that is read for itself

// ---- alleys_in_forms.cpp ----
// Between columns of single lines far apart, where nothing else is known yet.
std::vector<Alley> AlleysBetweenSparseColumns(const Context &);

// ---- alleys_in_indexes.cpp ----
// White between columns of one width whose lines end in numbers. It needs single words: an index is full of numbers with much
// room before them, and where that counts as a space, the words of two columns would become one.
std::vector<RECT> FindEvenGutters(const Context &, const PageWords &singleWords);

// ---- contents.cpp ----
// Columns in which dots lead from entries to numbers that end below each other. Each is one text: its lines are so short, and so
// few of them stand level with others, that neither alleys nor rows show otherwise.
std::vector<RECT> ColumnsOfEntries(const Context &);
// At their right edge: numbers that get no shorter from top to bottom. Those of an index or a price list do. False
// as well for a column that cuts the lines of a wider text.
bool HoldsPageNumbers(const Context &, const RECT &column);

// ---- quotations.cpp ----
// Large lines that lie across an alley's place, close above or below it, with text of the columns beside them: makes
// Context::quotations and, of them, Context::decks. With the white above and below.
void FindQuotations(Context &);

// ---- column_pairs.cpp, white_of_pairs.cpp ----
// Finds Context::pairs, and asks of each whether it is read across. Where that is sure, its rows are among
// Context::readAcross, or the white between the two is an alley. What is left open the later steps decide.
void DecideColumnPairs(Context &);
// The white between two columns that are read down, as far as it reaches above and below them.
RECT WhiteBetween(const Context &, const ColumnPair &);

// ---- rows_of_labels.cpp, rows_to_write_on.cpp ----
// The areas of rows that are read across, from top to bottom.
std::vector<RECT> FindLabelRows(const Context &, const PageRows &);     // "Born" and a date, an item and its price
std::vector<RECT> FindRowsToWriteOn(const Context &, const PageRows &); // "Name ______ Born ______"

// ---- rows_of_terms.cpp ----
// Terms and their explanations, also where little white stands between the two: commands, and what they do.
std::vector<TermRows> FindTerms(const Context &, const PageWords &singleWords);

// ---- tables_of_figures.cpp ----
std::vector<RECT> TablesOfFigures(const Context &, const PageWords &singleWords);
// Text beside a table may stand level with its rows. Most of its lines go on from the one above, and begin with a small letter.
bool BelongToFigures(const Context &, const Column &figures, const Column &beside);
void KeepFigureTables(Context &); // no alley runs through one of Context::figures

// ---- statements.cpp ----
std::vector<Statement> FindStatements(const Context &, const PageWords &singleWords);

// ---- centred_cells.cpp ----
std::vector<CellTable> TablesOfCentredCells(const Context &);

bool IsAllOf(const Context &, const RECT &table, const RECT &block);
// The table that a block is; null for none.
template <class Table>
const Table *TableIn(const Context &c, const std::vector<Table> &tables, const RECT &block)
{
    const auto table =
        std::find_if(tables.begin(), tables.end(), [&](const Table &t) { return IsAllOf(c, t.rect, block); });
    return table == tables.end() ? nullptr : &*table;
}

// ---- cards_in_frames.cpp, cards_with_pictures.cpp, cards_in_white.cpp ----
// Each finds Context::cards where nothing else has told them.
void FindFramedCards(Context &);       // unless they are a table
void FindCardsWithPictures(Context &); // and the white between them, when the pictures are known
void FindCardsInWhite(Context &);      // when the texts are

// ---- priced_lists.cpp ----
std::vector<RECT> PricedLists(const Context &, const PageWords &singleWords); // with notes below their items

// ---- rows_of_figures.cpp ----
// Digits with a point, a comma or a colon among them, maybe in brackets or behind a sign.
bool IsAmount(const Context &, const RECT &word, int letterHeight);
// Two columns of figures that an alley parts join Context::readAcross, and the alley goes.
void KeepFigureRows(Context &);

// ---- rows_of_questions.cpp ----
// Where questions and their answers, each of several lines, begin on the same line again and again, with white above; from top
// to bottom. They are the cells of a table, whatever else stands on the page. Empty for other columns.
std::vector<int> QuestionsIn(const Context &, const ColumnPair &);

// ---- rows_with_notes.cpp ----
// Dates, places and page numbers at the right margin, each on the line that it belongs to: the lines of the page that end with
// some at this edge, from the word before the white in front of them.
std::vector<RECT> LinesWithNotes(const Context &, int edge);
// Fewer than the lines that they stand beside, as other lines of the page have them.
bool AreRightNotes(const Context &, const Column &entries, const Column &notes);
constexpr int WIDEST_NOTE = 150; // hundredths of an inch

// ---- read_across.cpp ----
PairMeasures MeasurePair(const Context &, const Column &left, const Column &right);
Reading ReadingOf(const PairMeasures &);
// Whether texts side by side belong together, line by line: names and amounts, years and what happened then. Steps that join
// such texts, or part them, ask here.
bool ReadTogether(const Context &, const Words &left, const Words &right);
// One is surely read after the other, also where nothing but the white between them tells that they are two.
bool ReadApart(const Context &, const Words &left, const Words &right);

// ---- table_or_texts.cpp ----
enum class ColumnKind {
    Table, // the right column answers the left one line by line
    Texts, // each is read from top to bottom
    Blocks // of a few lines each; others may stand below them, and are read after them
};
ColumnKind KindOf(const Context &, const std::vector<Column> &); // from left to right
// Short ones, each with its value beside it.
bool AreLabels(const Context &, const Column &labels, const Column &values);
// Labels are shorter than their values, or both are so narrow that no columns of text would be.
bool HaveWidthsOfLabels(const Context &, const Column &labels, const Column &values);
// A heading of several lines beside a text that runs on: read across, its lines would break sentences.
bool HeadsText(const Context &, const Column &heading, const Column &text);
// Nothing stands beside the first line alone: "Opening hours", and below it days and hours.
bool AreRowsBelowHeading(const Context &, const Column &left, const Column &right);
bool IsNumbers(const Context &, const Column &); // and other signs as high as capitals
// With low letters; those in capitals begin below each other and end anywhere, as figures do not.
bool AreWords(const Context &, const Column &);
// Figures with points among them, or below each other with white between. Words in capitals have neither.
bool AreFigures(const Context &, const Column &);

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

// Columns of pixels in a gap that hold dots: those that lead over it are low and fill it, the stroke of a frame is high, and
// dust fills nothing.
int DotsIn(const Context &, const RECT &gap);

} // namespace decomp
