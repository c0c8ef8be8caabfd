#include "figures/amounts.h"

#include <algorithm>

#include "chr.h"

namespace reading {

std::optional<Amount> amount_at(std::span<const ReadLetter> line, size_t mark, const Misread &misread)
{
    const auto is_mark = [&](size_t i) { return line[i].code == U2I(u'.') || line[i].code == U2I(u','); };
    const auto is_part = [&](size_t i) {
        return is_figure(line[i]) || misread.figures.find(I2U(line[i].code)) != misread.figures.npos;
    };
    const auto is_thousands = [&](size_t i) {
        constexpr size_t GROUP = 4; // figures, and the sign between them
        return i > 0 && is_mark(i) && line[i].code != line[mark].code && is_part(i - 1) && (mark - i) % GROUP == 0;
    };
    const auto is_in_word = [&](size_t i) { return i < line.size() && !line[i].startsWord; };
    const auto goes_on = [&](size_t i) { return i < line.size() && (misread.spaces || !line[i].startsWord); };
    if (!is_mark(mark) || !goes_on(mark))
        return std::nullopt;
    Amount amount{mark, mark};
    while (amount.first > 0 && (is_part(amount.first - 1) || is_thousands(amount.first - 1)) &&
           (amount.first == mark || is_in_word(amount.first)))
        --amount.first;
    for (size_t i = mark + 1; i < amount.end(); ++i)
        if (!goes_on(i) || !is_part(i))
            return std::nullopt;
    const size_t first = amount.first, end = amount.end();
    const bool isSecond = first > 0 && is_in_word(first) && is_mark(first - 1);
    const bool hasMore = is_in_word(end) && (is_part(end) || (is_mark(end) && is_in_word(end + 1) && is_part(end + 1)));
    return first == mark || isSecond || hasMore ? std::nullopt : std::optional(amount);
}

bool is_in_sentence(const ReadLine &line, const Amount &amount)
{
    const size_t next = amount.end();
    const auto is_dash = [](const ReadLetter &sign) { return sign.code == U2I(u'-') || sign.code == U2I(u'\u2013'); };
    return next + 1 < line.size() && (ChrIsLower(line[next + 1].code) || is_dash(line[next]));
}

bool has_false_spaces(const ReadLine &line, const Amount &amount)
{
    constexpr float WITH_SPACE = 2.5f; // steps from figure to figure
    constexpr long LONGEST_CODE = 3;   // letters; a till prints that of the tax there
    const auto step = [&](size_t last, size_t next) {
        return float(line[next].box.left + line[next].box.right - line[last].box.left - line[last].box.right);
    };
    const size_t mark = amount.mark, tens = mark + 1, ones = mark + 2;
    const auto behind = line.begin() + long(amount.end());
    const auto text = std::find_if_not(behind, line.end(), [](const ReadLetter &l) { return ChrIsAlpha(l.code); });
    return step(mark - 1, tens) < WITH_SPACE * step(tens, ones) && text - behind <= LONGEST_CODE;
}

} // namespace reading
