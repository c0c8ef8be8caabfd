#include "ATMTXT/intermediate/paper.h"

#include <algorithm>
#include <iterator>

namespace icf {

namespace {

constexpr SIZE PAPERS[] = {
    {11905, 16837},                                                                              // A4
    {47678, 67407},                                                                              // A0
    {33675, 47678}, {23811, 33675}, {16837, 23811}, {8390, 11905},  {5952, 8390},  {4195, 5952}, // A1 to A7
    {56692, 79370},                                                                              // B0
    {39685, 56692}, {28346, 39685}, {19842, 28346}, {14173, 19842}, {9921, 14173}, {7086, 9921},
    {4932, 7086},   {12240, 15840}, // Letter
    {12240, 20160},                 // Legal
    {10440, 15120},                 // Executive
};

} // namespace

Paper find_paper(int width, int height)
{
    constexpr int ROUNDED = 72; // a scanner's page may be some pixels larger than its paper
    Paper page{width >= height, std::min(width, height), std::max(width, height)};
    const SIZE *best = &PAPERS[0];
    int64_t smallest = INT64_MAX;
    for (const SIZE &paper : PAPERS) {
        const int right = paper.cx - page.width, below = paper.cy - page.height;
        const int64_t left = int64_t(std::max(right, 0)) * std::max(below, 0);
        if (right > -ROUNDED && below > -ROUNDED && left < smallest) {
            smallest = left;
            best = &paper;
        }
    }
    return paper_of(int(best - PAPERS), page.landscape);
}

Paper paper_of(int number, bool landscape)
{
    const SIZE &size = PAPERS[number >= 0 && number < int(std::size(PAPERS)) ? number : 0];
    return landscape ? Paper{true, size.cy, size.cx} : Paper{false, size.cx, size.cy};
}

} // namespace icf
