// The pages of a result file with every word at its place, for documents that look like the page.
#pragma once

#include <string>
#include <vector>

#include "atm.h"
#include "document.h"

struct PlacedWord {
    std::u16string text;     // from left to right, whichever way the script runs
    std::vector<int> colors; // marks of its letters, as TextStyle::color; none: no letter has one
    RECT box{};              // around the ink, pixels
    int baseline = 0;
    int size = 0;     // points
    int fontName = 0; // of OUTCHARACTER::FontNames
    bool bold = false, italic = false, underlined = false;
    int zone = 0, line = 0; // numbers within the page
    float sureness = 1;     // 0 to 1, mean of its letters
    bool suspect = false;
    bool divided = false;         // goes on in the next line
    uint16_t first = 0, last = 0; // internal codes of its ends; the hyphen that divides it is none
};

struct PlacedStamp {
    RECT place; // pixels
    int zone;   // of its words; 0 none
};

struct PlacedPage {
    AtmPage header;
    std::vector<PlacedWord> words;
    std::vector<RECT> pictures; // pixels
    std::vector<RECT> rules;    // ruling lines
    std::vector<Panel> panels;  // behind text
    std::vector<PlacedStamp> stamps;
};

class PlacedPages {
public:
    explicit PlacedPages(const char *file) : reader_(file) {}

    // The next page; false at the end. Throws AtmError.
    bool read(PlacedPage &page);
    int percent() const { return reader_.percent(); }

private:
    void add_zone(PlacedPage &page);
    void add_ground(const std::string &tag, const std::vector<int> &fields, PlacedPage &page);
    void add_letter(const LETTER &letter, PlacedPage &page);
    void end_word(PlacedPage &page);
    void place_lines_of_code(PlacedPage &page);
    void text_record(const std::string &tag, PlacedPage &page);

    AtmReader reader_;
    std::vector<RECT> zones_; // of the page, pixels
    PlacedWord look_;         // of the letters that come next
    std::vector<LETTER> word_;
    std::vector<int> wordColors_, openColors_;
    int linesOfCode_ = 0; // that have ended within the line
};
