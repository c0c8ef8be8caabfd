#include "ATMTXT/intermediate/paper.h"

#include <algorithm>
#include <iterator>

#include "document_numbers.h"

namespace icf {

Paper find_paper(int width, int height)
{
    constexpr int ROUNDED = 72; // a scanner's page may be some pixels larger than its paper
    Paper page{width >= height, std::min(width, height), std::max(width, height)};
    const SIZE *best = &DOCUMENT_PAPERS[0];
    int64_t smallest = INT64_MAX;
    for (const SIZE &paper : DOCUMENT_PAPERS) {
        const int right = paper.cx - page.width, below = paper.cy - page.height;
        const int64_t left = int64_t(std::max(right, 0)) * std::max(below, 0);
        if (right > -ROUNDED && below > -ROUNDED && left < smallest) {
            smallest = left;
            best = &paper;
        }
    }
    return paper_of(int(best - DOCUMENT_PAPERS), page.landscape);
}

Paper paper_of(int number, bool landscape)
{
    const SIZE &size = DOCUMENT_PAPERS[number >= 0 && number < int(std::size(DOCUMENT_PAPERS)) ? number : 0];
    return landscape ? Paper{true, size.cy, size.cx} : Paper{false, size.cx, size.cy};
}

} // namespace icf
