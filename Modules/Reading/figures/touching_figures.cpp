// A network of lines may pass over a figure that touches the one beside it. That one has the ink of both then, and is twice as wide as the
// others. Between two figures it may have taken the ink of one of these, and stays as it is.
#include <algorithm>
#include <array>
#include <optional>

#include "chr.h"
#include "figures/figure_network.h"
#include "figures/figures.h"
#include "medians.h"

namespace reading {
namespace {

// Of the figures in the same word that are as high, without any 1; 0 when there are none.
int usual_width(const ReadLine &line, size_t i)
{
    constexpr int ALIKE = 8; // a part of their height that they differ by
    size_t first = i, end = i + 1;
    while (first > 0 && !line[first].startsWord)
        --first;
    while (end < line.size() && !line[end].startsWord)
        ++end;
    std::vector<int> widths;
    for (size_t j = first; j < end; ++j)
        if (j != i && is_figure(line[j]) && line[j].code != U2I(u'1') &&
            ALIKE * std::abs(line[j].box.height() - line[i].box.height()) <= line[i].box.height())
            widths.push_back(line[j].box.width());
    return widths.empty() ? 0 : median(std::move(widths));
}

Box ink_in(const Bitmap &page, const Box &area)
{
    Box box;
    for (const Blob &blob : find_ink(page, area).blobs)
        box.add(blob.box);
    return box;
}

// Where the two hang together least.
std::array<Box, 2> halves_of(const Bitmap &page, const Box &box)
{
    int cut = 0, least = INT32_MAX;
    for (int x = box.left + 2 * box.width() / 5; x <= box.left + 3 * box.width() / 5; ++x) {
        int black = 0;
        for (int y = box.top; y < box.bottom; ++y)
            black += page.is_black(x, y);
        if (black < least)
            least = black, cut = x;
    }
    return {ink_in(page, {box.left, box.top, cut, box.bottom}), ink_in(page, {cut, box.top, box.right, box.bottom})};
}

std::optional<uint16_t> sure_figure(const FigureLikelihoods &seen)
{
    constexpr float SURE = 0.95f;
    const auto best = std::max_element(seen.begin(), seen.end());
    return *best < SURE || best + 1 == seen.end() ? std::nullopt
                                                  : std::optional(uint16_t(U2I(u'0') + (best - seen.begin())));
}

// The two figures in the ink of one, when both are sure and the one that was read is among them; the other one was passed over. It may
// only be the first one where `begins`, and the second one where `ends`.
std::vector<ReadLetter> parted(const PageToRead &page, const ReadLetter &letter, bool begins, bool ends)
{
    constexpr float DOUBTFUL = 90; // per cent
    const std::array<Box, 2> halves = halves_of(page.bits, letter.box);
    if (halves[0].empty() || halves[1].empty())
        return {};
    const std::vector<FigureLikelihoods> seen = see_figures(page.bits, page.shades, halves);
    const std::optional<uint16_t> codes[] = {sure_figure(seen[0]), sure_figure(seen[1])};
    if (!codes[0] || !codes[1] || !((begins && codes[1] == letter.code) || (ends && codes[0] == letter.code)))
        return {};
    std::vector<ReadLetter> two(2, letter);
    for (size_t i = 0; i < 2; ++i) {
        two[i].code = *codes[i];
        two[i].box = halves[i];
        two[i].confidence = std::min(letter.confidence, DOUBTFUL);
    }
    two[1].startsWord = false;
    return two;
}

constexpr float LEAST = 1.5f, MOST = 2.6f; // usual widths of one that has the ink of two

// A network of lines may also put a figure beside its ink, and the next one has it then: nothing was passed over.
bool lacks_ink(const ReadLetter &figure, const Box &next, float usual)
{
    return float(figure.box.width()) >= LEAST * usual ||
           2 * float(overlap(figure.box.left, figure.box.right, next.left, next.right)) >= usual;
}

void read_line(const PageToRead &page, ReadLine &line)
{
    constexpr int LEAST_HEIGHT = 12; // pixels
    const Box all{0, 0, page.bits.width(), page.bits.height()};
    for (size_t i = 0; i < line.size(); ++i) {
        const Box box = line[i].box;
        const bool begins = i == 0 || line[i].startsWord || !is_figure(line[i - 1]);
        const bool ends = i + 1 == line.size() || line[i + 1].startsWord || !is_figure(line[i + 1]);
        if (!is_figure(line[i]) || !(begins || ends) || box.height() < LEAST_HEIGHT || common(box, all) != box)
            continue;
        const float width = float(box.width()), usual = float(usual_width(line, i));
        if (width < LEAST * usual || width > MOST * usual || (!begins && lacks_ink(line[i - 1], box, usual)) ||
            (!ends && lacks_ink(line[i + 1], box, usual)))
            continue;
        if (const std::vector<ReadLetter> two = parted(page, line[i], begins, ends); !two.empty()) {
            line[i] = two[0];
            line.insert(line.begin() + ptrdiff_t(++i), two[1]);
        }
    }
}

} // namespace

void read_touching_figures(const PageToRead &page, std::vector<ReadZone> &zones)
{
    for (size_t zone = 0; zone < zones.size(); ++zone)
        if (allows_all_figures(page.jobs[zone].allowed))
            for (ReadLine &line : zones[zone].lines)
                read_line(page, line);
}

} // namespace reading
