// What the words of a page tell of its parts before anything is joined: lists, tables and cards, and what is known of the columns
// and rows in them.
//
// The searches that find them stand in columns/find_columns.cpp. What later steps do with an area depends on its kind alone, and
// the groups below say it.
#pragma once

#include <cstdint>
#include <vector>

#include "DECOMP/words/words.h"
#include "rects.h"

namespace decomp {

struct Context;

enum AreaKind : uint32_t {
    READ_ACROSS = 0x1,  // rows of some list: how far it goes on above, below and beside them is found later
    FIGURES = 0x2,      // payrolls, ledgers, balances
    PRICES = 0x4,       // with notes below their items, as menus have them
    TERMS = 0x8,        // with what they mean, as a glossary or a reference card has them
    CONTENTS = 0x10,    // entries with the numbers of their pages: one text
    ANSWERS = 0x20,     // with their questions, each of several lines
    STATEMENT = 0x40,   // figures below a head, which is the first of its rows
    CELLS = 0x80,       // with lines around a common middle, or a picture in each row
    CARDS = 0x100,      // side by side and below each other, each read for itself
    QUOTATIONS = 0x200, // set large between columns
    DECKS = 0x400,      // the same at the head of an article
    TEXT_BOXES = 0x800, // frames that text runs around

    WHOLE_LISTS = FIGURES | PRICES | TERMS | CONTENTS, // are one block until the page is cut: tables/whole_lists.cpp
    WHOLE_ROWS = FIGURES | PRICES | STATEMENT | CELLS, // are parted by no step: tables/tables_of_words.cpp
    OPEN_TABLES = STATEMENT | CELLS,                   // are tables from the beginning: tables/open_tables.cpp
    TABLES_OF_TEXTS = ANSWERS | TERMS,                 // become tables in the end: tables/tables_of_questions.cpp
    INSERTS = QUOTATIONS | DECKS | TEXT_BOXES // interrupt others and are texts of their own: texts/text_beside.cpp
};

struct KnownArea {
    AreaKind kind{};
    RECT rect{};
    std::vector<Span> gaps{}; // between the columns; the sign of a currency belongs to the figure behind it
    std::vector<int> rows{};  // where each but the first begins
};

std::vector<RECT> AreasOf(const Context &, uint32_t kinds);    // in the order in which they were found
void SetAreas(Context &, AreaKind, const std::vector<RECT> &); // in place of all others of this kind
// The open table that a block is all of; null for none.
const KnownArea *KnownTable(const Context &, const RECT &block);

} // namespace decomp
