#pragma once

#include "chk.h"
#include "lines.h"

// Tells hyphens that belong to a word from those that only divide it, by the dictionaries of the text's language.
class Hyphens {
public:
    explicit Hyphens(int language) : language_(language) {}
    Hyphens(const Hyphens &) = delete;
    Hyphens &operator=(const Hyphens &) = delete;
    ~Hyphens();

    int language() const { return language_; }
    // Of the hyphen at the end of a line.
    bool belongs_to_word(const TextLine &line, const TextLine &next);

private:
    bool is_word(const std::u16string &text);

    const int language_;
    HCHK check_ = nullptr;
};
