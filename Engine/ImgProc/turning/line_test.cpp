// Reads single lines of the page as they stand and upside down: the way that is read with less doubt is the right one. Ten lines are tried until one is clear; then their sums decide. Rows of small
// digits may read better upside down by chance, so a page is turned only for letters that can be read well.

#include "ImgProc/turning/line_test.h"

#include <algorithm>

#include "Ground/stop_point.h"
#include "ImgProc/turning/single_lines.h"

namespace {

class LineTest {
public:
    LineTest(CImage &bin, const LinedGlyphs &text, UpDownVote &vote, int slope, bool vertical)
        : lines_(bin, text, vote, slope, vertical), vote_(vote), vertical_(vertical)
    {
    }

    int decide()
    {
        constexpr int ATTEMPTS = 10, UNREADABLE = 150;
        BothWays sums;
        int tried = 0, wereRead = 0;
        for (int attempt = 0; attempt < ATTEMPTS; ++attempt) {
            stop_point();
            const TextLine *line = lines_.next();
            if (!line)
                break;
            BothWays readings;
            ++tried;
            if (!lines_.read(*line, attempt, readings))
                continue;
            ++wereRead;
            if (const int clear = judge(readings))
                return clear;
            const Reading &up = readings.upright, &down = readings.turned;
            if (up.doubt >= UNREADABLE * up.letters && down.doubt >= UNREADABLE * down.letters)
                continue;
            add(sums.upright, up);
            add(sums.turned, down);
        }
        if (tried && !wereRead)
            return NOT_READ;
        const int undecided = vertical_ ? NO_TEXT : 0;
        if (sums.upright.letters < FEW_LETTERS || sums.turned.letters < FEW_LETTERS)
            return undecided;
        const int up = sums.upright.per_letter(), down = sums.turned.per_letter();
        if (vertical_)
            return std::min(up, down) > HOPELESS ? undecided : up >= down ? -1 : 1;
        return 6 * down < 5 * up && down <= HOPELESS ? -1 : 6 * up < 5 * down ? 1 : 0;
    }

private:
    static constexpr int FEW_LETTERS = 10, SURE = 10, HOPELESS = 50; // the last two are doubts of a letter

    static void add(Reading &sum, const Reading &reading)
    {
        sum.letters += reading.letters;
        sum.doubt += reading.doubt;
    }

    // Clear only when the better way has much less doubt; less is asked where the ascenders say the same.
    int judge(const BothWays &readings) const
    {
        constexpr int VOTE = 100;
        const Reading &up = readings.upright, &down = readings.turned;
        const int64_t p = int64_t(down.letters) * up.doubt, q = int64_t(up.letters) * down.doubt;
        const bool upright = p < q;
        const Reading &better = upright ? up : down;
        const bool few = better.letters < FEW_LETTERS && (vertical_ || !upright); // digits read by chance
        if (better.doubt > (few ? SURE : HOPELESS) * better.letters)
            return 0;
        const int direction = upright ? 1 : -1;
        const int factor = vote_.confidence > VOTE && vote_.direction == direction ? 5 : 7;
        return factor * std::min(p, q) < 4 * std::max(p, q) ? direction : 0;
    }

    SingleLines lines_;
    const UpDownVote &vote_;
    const bool vertical_;
};

} // namespace

int test_lines(CImage &bin, const LinedGlyphs &text, UpDownVote &vote, int slope, bool vertical)
{
    return LineTest(bin, text, vote, slope, vertical).decide();
}
