// The private dictionary of a spell context: words in small letters that count as right.
//
// Words are internal codes. A file has one word a line, two bytes for each code; lines end with CR LF or LF.
#pragma once

#include <cstddef>
#include <string>
#include <vector>

#include "zovtypes.h"

namespace spell {

using Codes = std::vector<uint16_t>;

// What may stand around a word: guillemets, too, which are signs elsewhere.
bool is_around_words(uint16_t code);

class PrivateWords {
public:
    // Without a name, and on any failure, there are no words afterwards.
    ZOVERR load(const std::string &file);
    ZOVERR save(const std::string &file);
    void clear() { *this = {}; }

    // Without punctuation at its ends.
    ZOVERR add(Codes word);
    ZOVERR remove(Codes word);
    bool contains(Codes word) const;
    bool is_changed() const { return changed_; }

    const Codes *first();
    const Codes *next(); // null after the last

private:
    std::vector<Codes>::const_iterator place_of(const Codes &word) const;

    std::vector<Codes> words_; // in order
    size_t cursor_ = 0;
    bool changed_ = false;
};

} // namespace spell
