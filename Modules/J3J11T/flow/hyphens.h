#pragma once

#include "chk.h"
#include "document.h"

// Tells hyphens that belong to a word from those that only divide it, by the dictionaries of the text's language.
class Hyphens {
public:
    explicit Hyphens(int language, Blocks blocks = Blocks::FLOW) : language_(language), blocks_(blocks) {}
    Hyphens(const Hyphens &) = delete;
    Hyphens &operator=(const Hyphens &) = delete;
    ~Hyphens();

    int language() const { return language_; }
    // Of the hyphen at the end of a line.
    bool belongs_to_word(const TextLine &line, const TextLine &next);
    // What joins both parts of the word. Text that looks like its page may be divided there again.
    std::string between(const TextLine &line, const TextLine &next);

private:
    bool is_word(const std::u16string &text);

    const int language_;
    const Blocks blocks_;
    HCHK check_ = nullptr;
};
