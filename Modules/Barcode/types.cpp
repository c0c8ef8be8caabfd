/*
 * Decides under which enabled type a decoded code is reported, and in what form its text goes out.
 * Each function tries the types of one code in a fixed order and returns the first that is enabled
 * and fits, so the order of the tests is the order of preference. An empty result means that no
 * enabled type fits.
 */
#include "types.h"

#include <cstring>
#include <numeric>

namespace {

bool is_checked_by_3(const std::string &digits) // as EAN and ITF count: every other digit three times, from the right
{
    // The check digit is part of the sum, with weight 1: 12345670 gives 60 and passes.
    int sum = 0;
    for (size_t i = 0; i < digits.size(); ++i)
        sum += (digits[digits.size() - 1 - i] - '0') * (i % 2 ? 3 : 1);
    return sum % 10 == 0;
}

bool is_checked_by_43(const std::string &signs)
{
    static const std::string VALUES = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ-. $/+%";
    if (signs.size() < 2)
        return false;
    // Signs must come from VALUES, where the place of a sign is its value. CODE39W: the first six
    // add up to 75, 75 % 43 is 32, and W has the value 32.
    const size_t sum = std::accumulate(signs.begin(), signs.end() - 1, size_t(0),
                                       [](size_t all, char sign) { return all + VALUES.find(sign); });
    return VALUES[sum % VALUES.size()] == signs.back();
}

// One of $ % / + and a capital stand for another character; 0 for none.
int shifted(char shift, char capital)
{
    const int letter = capital - 'A'; // 0 to 25
    if (letter < 0 || letter > 25)
        return 0;
    switch (shift) {
    case '$': return 1 + letter;
    case '+': return 'a' + letter;
    case '/': return letter < 15 ? '!' + letter : capital == 'Z' ? ':' : 0;
    case '%': { // five letters for each of these rows of signs
        // First signs of the rows: %K is letter 10, so row 2, place 0, which is '['.
        static constexpr int ROWS[] = {27, ';', '[', '{'};
        return letter < 20 ? ROWS[letter / 5] + letter % 5 : capital == 'V' ? '@' : capital == 'W' ? '`' : 0;
    }
    default: return 0;
    }
}

std::optional<std::string> full_ascii(const std::string &signs)
{
    std::string text;
    for (size_t i = 0; i < signs.size(); ++i) {
        if (!std::strchr("$%/+", signs[i])) {
            text += signs[i];
            continue;
        }
        // A shift sign at the end, or before a sign that it cannot change, makes the whole text
        // fail; code39_content then goes on to the next types.
        const int code = i + 1 < signs.size() ? shifted(signs[i], signs[i + 1]) : 0;
        if (!code)
            return {};
        text += char(code);
        ++i;
    }
    return text;
}

std::optional<Content> upc_content(const Enabled &enabled, BarType plain, const std::string &digits)
{
    // A code with a supplement is never reported as the plain type, even if only that is enabled.
    const BarType type = digits.find(' ') != std::string::npos ? BAR_SUPPLEMENT : plain;
    if (enabled[type])
        return Content{type, digits};
    return {};
}

} // namespace

std::optional<Content> itf_content(const Enabled &enabled, const std::string &digits)
{
    if (enabled[BAR_ITF_CHECKED] && is_checked_by_3(digits))
        return Content{BAR_ITF_CHECKED, digits};
    if (enabled[BAR_ITF])
        return Content{BAR_ITF, digits};
    return {};
}

std::optional<Content> code39_content(const Enabled &enabled, const std::string &signs)
{
    if (enabled[BAR_39_CHECKED] && is_checked_by_43(signs))
        return Content{BAR_39_CHECKED, signs};
    // Text without shift signs passes as well, so the types below are reached only if this one is
    // off or the text fails: "A$" does.
    if (enabled[BAR_39_ASCII])
        if (const auto text = full_ascii(signs))
            return Content{BAR_39_ASCII, *text};
    if (enabled[BAR_39_STARS])
        return Content{BAR_39_STARS, '*' + signs + '*'};
    if (enabled[BAR_39])
        return Content{BAR_39, signs};
    return {};
}

std::optional<Content> codabar_content(const Enabled &enabled, const std::string &signs)
{
    if (enabled[BAR_CODABAR_ENDS])
        return Content{BAR_CODABAR_ENDS, signs};
    // Both ends are cut off, and something must be left between them: A12B becomes 12.
    if (enabled[BAR_CODABAR] && signs.size() > 2)
        return Content{BAR_CODABAR, signs.substr(1, signs.size() - 2)};
    return {};
}

std::optional<Content> code128_content(const Enabled &enabled, const std::string &text, bool ucc, int check)
{
    // The value of the check sign matters only for the type after this: 0 is sent as 194, 1 as 33,
    // 94 as 126 and 95 as 195.
    if (ucc && enabled[BAR_UCC_128])
        return Content{BAR_UCC_128, text};
    // As fonts for this code have it: where no printable character is left, letters from 194 on.
    if (enabled[BAR_128_CHECK_SENT])
        return Content{BAR_128_CHECK_SENT, text + char(check == 0 ? 194 : check < 95 ? check + 32 : check + 100)};
    if (enabled[BAR_128])
        return Content{BAR_128, text};
    return {};
}

std::optional<Content> ean_content(const Enabled &enabled, const std::string &digits)
{
    return upc_content(enabled, BAR_EAN, digits);
}

// Every UPC-A code is an EAN code with a zero before it.
std::optional<Content> upc_a_content(const Enabled &enabled, const std::string &digits)
{
    // The zero is added only if UPC-A is off and EAN is on; with a supplement both calls ask for
    // the same type.
    if (const auto content = upc_content(enabled, BAR_UPC_A, digits))
        return content;
    return upc_content(enabled, BAR_EAN, '0' + digits);
}

std::optional<Content> upc_e_content(const Enabled &enabled, const std::string &digits)
{
    return upc_content(enabled, BAR_UPC_E, digits);
}
