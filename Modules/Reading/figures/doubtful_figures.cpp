#include <algorithm>

#include "chr.h"
#include "figures/amounts.h"
#include "figures/figure_network.h"
#include "figures/figures.h"
#include "figures/open_figures.h"

namespace reading {
namespace {

constexpr size_t NO_FIGURE = 10; // among the likelihoods

// A number with cents in which one sign is no figure: "5.0U" and "G.00", but not "NO.15".
std::optional<Amount> amount_with_letter(const ReadLine &line, size_t i)
{
    const char16_t letter = I2U(line[i].code);
    const auto is_letter = [&](size_t place) { return place < line.size() && ChrIsAlpha(line[place].code); };
    for (const size_t mark : {i - 2, i - 1, i + 1})
        if (const auto amount = mark < line.size() ? amount_at(line, mark, {{&letter, 1}}) : std::nullopt;
            amount && amount->first <= i) {
            const bool isWord = (line[amount->first].startsWord || !is_letter(amount->first - 1)) &&
                                !(is_letter(amount->end()) && !line[amount->end()].startsWord);
            return isWord ? amount : std::nullopt;
        }
    return std::nullopt;
}

// Amounts stand below amounts, and "D.10" below the other headings of its book.
class Columns {
public:
    explicit Columns(const std::vector<ReadZone> &zones)
    {
        for (const ReadZone &zone : zones)
            for (const ReadLine &line : zone.lines)
                for (size_t i = 0; i < line.size(); ++i)
                    if (const auto amount = amount_at(line, i))
                        amounts_.push_back(line[amount->end() - 1].box);
                    else if (const auto other = is_figure(line[i]) ? std::nullopt : amount_with_letter(line, i))
                        others_.push_back(line[other->end() - 1].box);
    }

    bool have_amounts(const Box &last) const { return count(amounts_, last) > count(others_, last); }

private:
    static long count(const std::vector<Box> &ends, const Box &last)
    {
        return std::ranges::count_if(ends,
                                     [&](const Box &end) { return std::abs(end.right - last.right) < last.height(); });
    }

    std::vector<Box> amounts_, others_; // their last signs
};

// Amounts have no letters, but other numbers do; what came out as a sign is a figure in both.
bool is_in_amount(const ReadLine &line, size_t i, const Columns &columns)
{
    const auto amount = amount_with_letter(line, i);
    return amount && (!ChrIsAlpha(line[i].code) || columns.have_amounts(line[amount->end() - 1].box));
}

} // namespace

void read_doubtful_figures(const PageToRead &page, std::vector<ReadZone> &zones)
{
    constexpr float SURE = 99.5f;    // per cent; of these one in two thousand is wrong
    constexpr int LEAST_HEIGHT = 10; // pixels
    constexpr float CLEARLY = 100;   // times as likely
    constexpr float LIKELIER = 3;    // is enough where the white says so, too
    const Box all{0, 0, page.bits.width(), page.bits.height()};
    const Columns columns(zones);
    std::vector<ReadLetter *> doubtful;
    std::vector<Box> places;
    for (size_t zone = 0; zone < zones.size(); ++zone)
        if (allows_all_figures(page.jobs[zone].allowed))
            for (ReadLine &line : zones[zone].lines)
                for (size_t i = 0; i < line.size(); ++i) {
                    const Box &box = line[i].box;
                    if (line[i].confidence < SURE && box.height() >= LEAST_HEIGHT && common(box, all) == box &&
                        (is_figure(line[i]) || is_in_amount(line, i, columns))) {
                        doubtful.push_back(&line[i]);
                        places.push_back(box);
                    }
                }
    const std::vector<FigureLikelihoods> seen = see_figures(page, places);
    const uint16_t zero = U2I(u'0'); // the others follow
    for (size_t i = 0; i < seen.size(); ++i) {
        ReadLetter &letter = *doubtful[i];
        const size_t read = is_figure(letter) ? size_t(letter.code - zero) : NO_FIGURE;
        const size_t best = size_t(std::max_element(seen[i].begin(), seen[i].end()) - seen[i].begin());
        const float likelier = seen[i][best] / seen[i][read];
        if (best == read || best == NO_FIGURE ||
            !(likelier > CLEARLY || (likelier > LIKELIER && open_figure(page, places[i]) == best)))
            continue;
        letter.code = uint16_t(zero + best);
        letter.confidence = std::min(letter.confidence, 100 * seen[i][best]);
    }
}

} // namespace reading
