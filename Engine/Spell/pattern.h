// A pattern of a user dictionary: a regular expression that must match a whole word, in any case.
//
// Patterns come from files, so none can hold a page: a match that takes too long is none. One pattern may be used by
// several threads at once.
#pragma once

#include <mutex>
#include <string>
#include <string_view>

struct pcre2_real_code_16;

namespace spell {

class Pattern {
public:
    explicit Pattern(std::u16string text) : text_(std::move(text)) {}
    ~Pattern();
    Pattern(const Pattern &) = delete;
    Pattern &operator=(const Pattern &) = delete;

    // One that cannot be understood matches nothing.
    bool is_valid() const { return compiled(); }
    bool matches(std::u16string_view word) const;
    // The template with the parts of a word that matches ($1, ${name}); false when it cannot be filled in.
    bool replace(std::u16string_view word, std::u16string_view replacement, std::u16string &result) const;

private:
    pcre2_real_code_16 *compiled() const;

    const std::u16string text_;
    mutable std::once_flag once_; // many patterns of a file are never asked
    mutable pcre2_real_code_16 *code_ = nullptr;
};

} // namespace spell
