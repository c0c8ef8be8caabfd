// The lines of a page while their letter records are made: what is measured of their words, and in which order.
#pragma once

#include <cmath>

#include "chr.h"
#include "print/zones.h"

namespace reading {

struct Baseline {
    float slope = 0, offset = 0;
    float at(const Box &box) const { return offset + slope * float(box.left + box.right) / 2; }
};

struct Word {
    size_t first, last;   // letters of the line
    float capital = 0;    // height of a capital in pixels
    float weight = 0;     // stroke width in hundredths of it, 0 unknown
    float correction = 1; // of the weight, for letters that look thin
    bool figures = false; // nothing but digits and signs
    bool bold = false, italic = false;
};

// Distances between the middles of neighbouring letters, and what they are in most fonts. Digits are left out, which are
// equally wide there, too.
struct Steps {
    std::vector<float> seen, usual;
};

struct Line {
    const ReadLine *letters;
    Baseline baseline;
    std::vector<Word> words;
    float capital = 0;
    bool fixedPitch = false, serif = true;
    std::vector<float> feet; // of its letters, as measure_foot() tells them
    Steps steps;
};

inline bool alike(float a, float b, float tolerance) { return std::abs(a - b) <= tolerance * b; }

inline bool is_letter(const ReadLetter &letter) { return ChrIsAlNum(letter.code) && !ChrIsDigit(letter.code); }

inline void add(std::vector<float> &values, const std::vector<float> &more)
{
    values.insert(values.end(), more.begin(), more.end());
}

// ---- letter_sizes.cpp ----
Baseline fit_baseline(const ReadLine &line);

// Height of a capital over that of the other letters.
struct Ratios {
    float ascender, small;
};

Ratios measure_ratios(std::span<const Line> lines, const Ratios &usual = {0.95f, 1.42f});
void measure_sizes(std::span<Line> lines, const Ratios &ratiosOfPage);

// ---- typewriters.cpp ----
Steps measure_steps(const ReadLine &line);
// How many more lines are typewritten than not, of those long enough to be told for sure.
int count_typewritten(std::span<const Line> lines);

// The page's typewriter: from letter to letter, in heights of a capital, and the feet of its letters; 0 when there is none.
struct Typewriter {
    float step = 0, foot = 0;
};

Typewriter find_typewriter(std::span<const Line> lines);
void mark_typewritten(std::span<Line> zone, bool page, const Typewriter &typewriter);

// ---- typefaces.cpp ----
constexpr float CLEARLY_NONE = 1.1f, SERIF = 1.2f, CLEAR_SERIF = 1.35f; // feet of letters
std::vector<float> measure_feet(const ReadLine &line);
void mark_serifs(std::span<Line> zone, const std::vector<float> &feetOfPage);
void settle_serifs(std::vector<Line> &lines); // once bold words are known
void mark_italic(std::vector<Line> &lines);

// ---- bold_words.cpp ----
void measure_weights(std::span<Line> lines);
void take_off_spread(std::vector<Line> &lines);
void mark_bold(std::vector<Line> &lines);

} // namespace reading
