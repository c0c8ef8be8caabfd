// A pattern of a user dictionary: a regular expression that must match a whole word.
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
    explicit Pattern(std::u16string text);

    // One that cannot be understood matches nothing.
    bool is_valid() const { return anyCase_.compiled(text_); }
    bool matches(std::u16string_view word, bool sameCase = false) const;
    // The template with the parts of a word that matches ($1, ${name}); false when it cannot be filled in.
    bool replace(std::u16string_view word, std::u16string_view replacement, std::u16string &result) const;

private:
    class Form { // many patterns of a file are never asked, and few in both forms
    public:
        explicit Form(uint32_t options) : options_(options) {}
        ~Form();
        pcre2_real_code_16 *compiled(const std::u16string &text) const;

    private:
        const uint32_t options_;
        mutable std::once_flag once_;
        mutable pcre2_real_code_16 *code_ = nullptr;
    };

    const std::u16string text_;
    const Form anyCase_, sameCase_;
};

} // namespace spell
