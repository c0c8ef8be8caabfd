/*
 * Matches whole words against a PCRE2 pattern and rewrites them with a replacement. Each case form
 * of the pattern is compiled once, on first use, and then shared between threads; one that does
 * not compile matches nothing. Match data and limits belong to the calling thread.
 */
#include "Spell/pattern.h"

#include <memory>
#include <new>

// Must stand before the include, as the header chooses its 16-bit names by it.
#define PCRE2_CODE_UNIT_WIDTH 16
#include <pcre2.h>

namespace spell {
namespace {

constexpr uint32_t MATCH_LIMIT = 100'000; // some milliseconds

// What a match works with; each thread has its own.
struct Workplace {
    std::unique_ptr<pcre2_match_data, decltype(&pcre2_match_data_free)> data{pcre2_match_data_create(32, nullptr),
                                                                             pcre2_match_data_free};
    std::unique_ptr<pcre2_match_context, decltype(&pcre2_match_context_free)> limits{
        pcre2_match_context_create(nullptr), pcre2_match_context_free};

    Workplace()
    {
        if (!data || !limits)
            throw std::bad_alloc();
        // A match that exceeds the limit ends with an error, which matches() treats as no match.
        pcre2_set_match_limit(limits.get(), MATCH_LIMIT);
    }
};

Workplace &workplace()
{
    thread_local Workplace own;
    return own;
}

PCRE2_SPTR units(std::u16string_view text) { return reinterpret_cast<PCRE2_SPTR>(text.data()); }

} // namespace

Pattern::Pattern(std::u16string text) : text_(std::move(text)), anyCase_(PCRE2_CASELESS), sameCase_(0) {}

Pattern::Form::~Form() { pcre2_code_free(code_); }

pcre2_real_code_16 *Pattern::Form::compiled(const std::u16string &text) const
{
    // Concurrent first users wait here for one compilation. A failure leaves code_ null and is not
    // tried again.
    std::call_once(once_, [&] {
        // Anchored here, as the fast matcher takes no such options later.
        constexpr uint32_t ALWAYS =
            PCRE2_UTF | PCRE2_MATCH_INVALID_UTF | PCRE2_UCP | PCRE2_ANCHORED | PCRE2_ENDANCHORED;
        int error;
        PCRE2_SIZE place;
        code_ = pcre2_compile(units(text), text.size(), ALWAYS | options_, &error, &place, nullptr);
        if (code_)
            pcre2_jit_compile(code_, PCRE2_JIT_COMPLETE); // it matches without that too
    });
    return code_;
}

bool Pattern::matches(std::u16string_view word, bool sameCase) const
{
    const pcre2_code *code = (sameCase ? sameCase_ : anyCase_).compiled(text_);
    Workplace &own = workplace();
    // Zero is a match too: it only says that there were more groups than the match data holds.
    // Negative values are no match or an error.
    return code && pcre2_match(code, units(word), word.size(), 0, 0, own.data.get(), own.limits.get()) >= 0;
}

bool Pattern::replace(std::u16string_view word, std::u16string_view replacement, std::u16string &result) const
{
    const pcre2_code *code = anyCase_.compiled(text_);
    Workplace &own = workplace();
    // A first guess: a word of 4 and a replacement of 3 give 8, with one for the final zero. A
    // longer result needs the second try.
    PCRE2_SIZE size = word.size() + replacement.size() + 1;
    for (int tries = 0; code && tries < 2; ++tries) {
        result.resize(size);
        int done = pcre2_substitute(code, units(word), word.size(), 0, PCRE2_SUBSTITUTE_OVERFLOW_LENGTH, own.data.get(),
                                    own.limits.get(), units(replacement), replacement.size(),
                                    reinterpret_cast<PCRE2_UCHAR *>(result.data()), &size);
        if (done >= 0) {
            // On success size leaves out the final zero, so this trims the string to the text.
            result.resize(size);
            return done > 0;
        }
        if (done != PCRE2_ERROR_NOMEMORY) // size now tells what is needed
            break;
    }
    result.clear();
    return false;
}

} // namespace spell
