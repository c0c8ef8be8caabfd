// Figures and amounts, told by the marks that they are made of.
#include "DECOMP/columns/searches.h"
#include "IMG/marks.h"
#include "imgproc.h"
#include "medians.h"

namespace decomp {

namespace {

// As wide as a third of a letter's height and more, and most lines go on behind it.
bool white_runs_down(const Context &c, const Column &column)
{
    constexpr int NARROWEST = 3;
    const RECT area = Intersect(column.rect, {0, 0, c.pageWidth, c.pageHeight});
    std::vector<uint16_t> ink(size_t(std::max(Width(area), 0)) + 1);
    if (Empty(area) || ImageRowHist(c.image, &area, ink.data()) != ZOV_OK)
        return false;
    const auto go_on_behind = [&](int x) {
        return 2 * std::count_if(column.lines.begin(), column.lines.end(),
                                 [x](const RECT &line) { return line.left < x && line.right > x; }) >
               column.count();
    };
    for (int x = 0, start = 0; x < Width(area); ++x)
        if (ink[size_t(x)]) {
            if (NARROWEST * (x - start) > c.words.height() && go_on_behind(area.left + start))
                return true;
            start = x + 1;
        }
    return false;
}

} // namespace

bool HavePoints(const LetterCount &count)
{
    constexpr int WITH_POINT = 8; // one in eight figures at least
    return WITH_POINT * count.innerPoints >= count.tall;
}

bool AreFigures(const Context &c, const Column &column)
{
    constexpr int SOME_LOW = 2; // letters of a hundred, where coarse figures differ in height
    const LetterCount count = CountLetters(c, column);
    return (IsNumbers(count) || 100 * count.low < SOME_LOW * count.letters) &&
           (HavePoints(count) || white_runs_down(c, column));
}

bool IsAmount(const Context &c, const RECT &word, int letterHeight)
{
    constexpr int WIDEST = 10; // heights of a letter
    constexpr int ALIKE = 12;  // hundredths of a digit's height
    if (Width(word) > WIDEST * letterHeight)
        return false;
    std::vector<RECT> letters;
    std::vector<int> heights;
    add_marks(c.image, &word, letters);
    for (const RECT &letter : letters)
        heights.push_back(Height(letter));
    const int digit = median(heights);
    std::sort(letters.begin(), letters.end(), [](const RECT &a, const RECT &b) { return a.left < b.left; });
    const auto is_point = [&](const RECT &r) {
        return 2 * Height(r) < digit && r.top + r.bottom > word.top + word.bottom;
    };
    const auto is_digit = [&](const RECT &r) { return 100 * std::abs(Height(r) - digit) <= ALIKE * digit; };
    const auto inner = [&](auto is) {
        return letters.size() > 2 && std::any_of(letters.begin() + 1, letters.end() - 1, is);
    };
    return inner(is_point) && !inner([&](const RECT &r) { return !is_point(r) && !is_digit(r); });
}

} // namespace decomp
