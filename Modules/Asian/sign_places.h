// Where the signs of a Korean line begin and end, told by the white columns between them. All signs of the script are as wide.
#pragma once

#include <vector>

#include "pix.h"
#include "readers/reader.h"

namespace asian {

// Not a Latin letter, figure or sign.
bool is_syllable(const reading::Character &sign);
bool is_sure_syllable(const reading::Character &sign);

// White columns, `to` not among them.
struct Gap {
    int from, to;

    int middle() const { return (from + to) / 2; }
    int width() const { return to - from; }
};

class SignPlaces {
public:
    // `height`: of a full sign.
    SignPlaces(const reading::CharacterLine &line, Pix *picture, int height);

    float pitch() const { return pitch_; } // from a syllable to the next one
    Gap start_of(const reading::CharacterLine &line, size_t syllable) const;
    Gap end_of(const reading::Character &sign) const;
    Gap start_of_line() const { return gaps_.front(); }
    Gap end_of_line() const { return gaps_.back(); }
    bool is_space(Gap gap) const;
    bool has_space_at(int column) const;
    // More than a stroke of a sign beside it.
    bool has_ink_between(Gap left, Gap right) const;

    // Boxes of the syllables from edge to edge; the network's lie up to a third of a sign behind.
    void put_right(reading::CharacterLine &line) const;

private:
    Gap nearest(float column) const;
    int end_of_word(int seen) const;

    const float pitch_;
    std::vector<Gap> gaps_; // with one at each end of the line, which may be empty
};

} // namespace asian
