#include <algorithm>

#include "chr.h"
#include "figures/figures.h"
#include "print/print_shape.h"
#include "print/zones.h"

namespace reading {
namespace {

constexpr int LEAST_HEIGHT = 12; // pixels; smaller figures look too much alike
constexpr float ALIKE = 12, UNLIKE = 24;

struct Figure {
    ReadLetter *letter;
    PrintShape shape;
};

using Figures = std::array<std::vector<Figure>, 10>; // by what they were read as

bool differ_by_at_most(float limit, const Figure &a, const Figure &b)
{
    return have_one_size(a.shape.box, b.shape.box) && difference(a.shape, b.shape) <= limit;
}

// What it was read as, unless it looks like several of another figure and like none of its own.
size_t right_digit(const Figures &figures, size_t digit, const Figure &figure)
{
    constexpr long SEVERAL = 3;
    if (std::ranges::any_of(figures[digit], [&](const Figure &own) {
            return &own != &figure && differ_by_at_most(UNLIKE, figure, own);
        }))
        return digit;
    for (size_t other = 0; other < figures.size(); ++other)
        if (other != digit && std::ranges::count_if(figures[other], [&](const Figure &like) {
                                  return differ_by_at_most(ALIKE, figure, like);
                              }) >= SEVERAL)
            return other;
    return digit;
}

bool is_round_sign(const ReadLetter &letter)
{
    return std::u16string_view(u"@\u00A9\u00AE").find(I2U(letter.code)) != std::u16string_view::npos;
}

// The zeros of some typefaces have a dot, and are read as signs. These are as wide as high, or their strokes hang together.
bool is_dotted_zero(const Bitmap &page, const ReadLetter &sign)
{
    constexpr int WIDEST = 75; // hundredths of the height
    constexpr int DOT = 3;     // parts of the height and more
    const Box &box = sign.box;
    if (!is_round_sign(sign) || 100 * box.width() >= WIDEST * box.height())
        return false;
    return std::ranges::any_of(find_ink(page, box).blobs, [&](const Blob &blob) {
        return blob.box.left > box.left && blob.box.top > box.top && blob.box.right < box.right &&
               blob.box.bottom < box.bottom && DOT * blob.box.height() <= box.height();
    });
}

// In small print their dot touches the ring: "@%", "@.72" and "16.8@".
bool is_zero_of_number(const ReadLine &line, size_t i)
{
    constexpr int WIDEST = 85; // hundredths of the height
    const auto is = [&](size_t j, char16_t code) { return j < line.size() && line[j].code == U2I(code); };
    const bool begins = i == 0 || line[i].startsWord, ends = i + 1 == line.size() || line[i + 1].startsWord;
    if (!is_round_sign(line[i]) || begins == ends || 100 * line[i].box.width() >= WIDEST * line[i].box.height())
        return false;
    return begins ? is(i + 1, u'%') || (is(i + 1, u'.') && i + 2 < line.size() && is_figure(line[i + 2]))
                  : is(i, u'@') && is_figure(line[i - 1]) && is(i - 2, u'.'); // no trademark: "Java 1.0\u00AE"
}

} // namespace

bool allows_all_figures(const std::string &allowed)
{
    return allowed.empty() ||
           std::ranges::all_of(std::string_view("0123456789"), [&](char c) { return allowed.find(c) != allowed.npos; });
}

void correct_figures(const PageToRead &page, std::vector<ReadZone> &zones)
{
    const uint16_t zero = U2I(u'0'); // the others follow
    const Box all{0, 0, page.bits.width(), page.bits.height()};
    Figures figures;
    for (size_t i = 0; i < zones.size(); ++i) {
        if (!allows_all_figures(page.jobs[i].allowed))
            continue;
        for (ReadLine &line : zones[i].lines)
            for (size_t j = 0; j < line.size(); ++j) {
                ReadLetter &letter = line[j];
                if (is_dotted_zero(page.bits, letter) || is_zero_of_number(line, j))
                    letter.code = zero;
                if (is_figure(letter) && letter.box.height() >= LEAST_HEIGHT && common(letter.box, all) == letter.box)
                    figures[letter.code - zero].push_back({&letter, measure_shape(page.bits, letter.box)});
            }
    }
    for (size_t digit = 0; digit < figures.size(); ++digit)
        for (const Figure &figure : figures[digit])
            figure.letter->code = uint16_t(zero + right_digit(figures, digit, figure));
}

} // namespace reading
