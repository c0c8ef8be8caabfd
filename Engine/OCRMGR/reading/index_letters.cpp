// FlagIndexLetters marks what stands above or below the baseline: short words between two others, such as exponents,
// and single letters and signs in a word. Hosts call it for letters that they have.
//
// How far a sign must be off depends on the sign: a comma lies lower than a quotation mark. All distances are parts of
// the font's height; letters whose size is unknown are left alone.
#include <algorithm>
#include <cstdlib>
#include <span>
#include <string_view>
#include <vector>

#include "OCRMGR/reading/letter_marks.h"
#include "chr.h"
#include "ocr.h"

namespace {

using Letters = std::span<LETTER>;

constexpr uint8_t UNKNOWN_SIZE = 255;
constexpr uint16_t BULLET = 0x201E, FULL_STOP = 0x202E, COMMA = 0x202C;

struct Part {
    int32_t numerator, denominator;
    int32_t of(int32_t height) const { return height * numerator / denominator; }
};

// Raised: top and bottom, moved down by these parts of the height, still lie above the baseline. Lowered: both lie
// below it.
struct Limits {
    Part raisedTop, raisedBottom, loweredTop, loweredBottom;

    int32_t shift(int32_t top, int32_t bottom, int32_t height, int32_t baseline) const
    {
        if (top + raisedTop.of(height) < baseline && bottom + raisedBottom.of(height) < baseline)
            return 1;
        return baseline < top + loweredTop.of(height) && baseline < bottom + loweredBottom.of(height) ? -1 : 0;
    }
};

constexpr Limits USUAL{{11, 10}, {5, 10}, {5, 10}, {-1, 10}};
constexpr struct {
    const char *signs;
    Limits limits;
} LIMITS[] = {
    {"0123456789", {{9, 10}, {7, 24}, {5, 10}, {-1, 10}}}, {"()[]{}", {{10, 10}, {7, 24}, {5, 10}, {-1, 10}}},
    {"'`", {{16, 10}, {9, 10}, {5, 10}, {-1, 10}}},        {"\"", {{16, 10}, {7, 10}, {-2, 10}, {-5, 10}}},
    {"*", {{12, 10}, {5, 10}, {5, 10}, {-1, 10}}},         {",", {{4, 10}, {2, 15}, {-1, 10}, {-5, 10}}},
    {"-", {{11, 20}, {5, 10}, {1, 10}, {-2, 10}}},         {".", {{4, 10}, {3, 10}, {-1, 10}, {-2, 10}}},
    {"_", {{11, 10}, {5, 10}, {-5, 10}, {-6, 10}}},        {"p", {{11, 10}, {5, 10}, {4, 10}, {-3, 10}}},
};

const Limits &limits_of(uint16_t code)
{
    const char base = static_cast<char>(code & 0xFF);
    for (const auto &row : LIMITS)
        if (base && std::string_view(row.signs).find(base) != std::string_view::npos)
            return row.limits;
    return USUAL;
}

// Signs that stand high by nature, and are told as one.
constexpr Limits SIGN_LIMITS{{10, 11}, {5, 15}, {5, 10}, {-1, 10}};
constexpr struct {
    uint16_t codes[2];
    size_t length;
    bool endsWord;
} SIGNS[] = {{{0x4328}, 1, false},        // copyright
             {{0x5228}, 1, false},        // registered
             {{0x2054, 0x204D}, 2, true}, // T M
             {{0x5428}, 1, true}};        // trade mark

struct Word {
    Letters letters;
    int32_t baseline;
    int32_t height; // of its font in pixels, 0 unknown

    bool ends_line() const { return letters.back().ends & LETTER_END_LINE; }
};

int32_t bottom_of(const LETTER &letter) { return letter.top + letter.height; }
bool is_drop_cap(const LETTER &letter) { return letter.marks & LETTER_MARK_DROP_CAP; }

class Marker {
public:
    explicit Marker(int32_t resolution) : resolution_(resolution) {}

    void mark(Letters letters)
    {
        const std::vector<Word> words = split(letters);
        for (size_t i = 0; i < words.size(); ++i) {
            const Word *before = i > 0 && !words[i - 1].ends_line() ? &words[i - 1] : nullptr;
            const Word *next = i + 1 < words.size() && !words[i].ends_line() ? &words[i + 1] : nullptr;
            if (!is_text(words[i].letters) || (before && next && mark_word(*before, words[i], *next)) ||
                (next && is_shifted_pair(words[i], *next)))
                continue;
            mark_letters(words[i]);
        }
    }

private:
    int32_t height_of(const LETTER &letter) const
    {
        return letter.size == UNKNOWN_SIZE ? 0 : resolution_ * letter.size / 100;
    }

    std::vector<Word> split(Letters letters) const
    {
        std::vector<Word> words;
        for (size_t start = 0, end; start < letters.size(); start = end) {
            end = start + 1;
            while (end < letters.size() && !letters[end].spaces && !(letters[end - 1].ends & LETTER_END_LINE))
                ++end;
            const Letters word = letters.subspan(start, end - start);
            std::vector<int32_t> baselines;
            for (const LETTER &letter : word)
                baselines.push_back(letter.top + letter.baseline);
            std::sort(baselines.rbegin(), baselines.rend());
            words.push_back({word, baselines[(baselines.size() + 2) / 4], height_of(word.front())});
        }
        return words;
    }

    // Long words must not be made of signs, such as a row of dots.
    static bool is_text(Letters word)
    {
        size_t alphabetic = 0, digits = 0;
        for (const LETTER &letter : word)
            if (ChrIsAlpha(letter.code))
                ++alphabetic;
            else if (ChrIsDigit(letter.code))
                ++digits;
        const size_t others = word.size() - alphabetic - digits;
        return word.size() < 11 ? alphabetic + digits > 0
                                : alphabetic + digits > others || (alphabetic < 2 && digits > 4);
    }

    // A word that is off the common baseline of its neighbours.
    static bool mark_word(const Word &before, const Word &word, const Word &next)
    {
        if (is_drop_cap(word.letters.front()) || std::abs(before.baseline - next.baseline) >= 4 || !word.height ||
            word.height > before.height)
            return false;
        const auto [upper, lower] = std::minmax(before.baseline, next.baseline);
        const int32_t shift = std::max({upper - word.baseline, word.baseline - lower, 0});
        if (100 * shift <= 15 * before.height)
            return false;
        set_style(word.letters, before.baseline <= word.baseline ? -1 : 1);
        return true;
    }

    // Two words on baselines of their own: neither tells where the other's letters should stand.
    static bool is_shifted_pair(const Word &word, const Word &next)
    {
        const int32_t height = std::min(word.height, next.height);
        return height && word.letters.back().left < next.letters.front().left + 4 * height &&
               height < 3 * std::abs(word.baseline - next.baseline);
    }

    static void set_style(Letters letters, int32_t shift)
    {
        for (LETTER &letter : letters)
            letter.style |= shift > 0 ? LETTER_STYLE_RAISED : LETTER_STYLE_LOWERED;
    }

    void mark_letters(const Word &word) const
    {
        uint16_t lastCode = 0; // of the last marked letter
        int32_t lastShift = 0;
        for (size_t i = 0, length; i < word.letters.size(); i += length) {
            const LETTER &letter = word.letters[i];
            length = 1;
            const int32_t height = height_of(letter);
            if (!height || letter.code == CHR_REJECTED || letter.code == BULLET || is_drop_cap(letter))
                continue;
            int32_t shift = limits_of(letter.code).shift(letter.top, bottom_of(letter), height, word.baseline);
            if (letter.code == FULL_STOP && (lastCode == FULL_STOP || lastCode == COMMA) && shift != lastShift)
                shift = 0;
            if (shift == 0)
                if (const size_t sign = sign_length(word.letters.subspan(i))) {
                    length = sign;
                    shift = sign_shift(word.letters.subspan(i, sign), word.baseline);
                }
            if (shift == 0)
                continue;
            set_style(word.letters.subspan(i, length), shift);
            lastCode = letter.code;
            lastShift = shift;
        }
    }

    static size_t sign_length(Letters rest)
    {
        for (const auto &sign : SIGNS)
            if (rest.size() >= sign.length && (!sign.endsWord || rest.size() == sign.length) &&
                std::equal(sign.codes, sign.codes + sign.length, rest.begin(),
                           [](uint16_t code, const LETTER &letter) { return letter.code == code; }))
                return sign.length;
        return 0;
    }

    int32_t sign_shift(Letters sign, int32_t baseline) const
    {
        int32_t top = INT32_MAX, bottom = 0, height = 0;
        for (const LETTER &letter : sign) {
            top = std::min(top, int32_t(letter.top));
            bottom = std::max(bottom, bottom_of(letter));
            height = std::max(height, height_of(letter));
        }
        return SIGN_LIMITS.shift(top, bottom, height, baseline);
    }

    int32_t resolution_;
};

} // namespace

ZOVERR FlagIndexLetters(HIMG handle)
{
    return mark_letters(handle,
                        [](std::span<LETTER> letters, const CImage &image) { Marker(image.YRes()).mark(letters); });
}
