#include <algorithm>

#include "chr.h"
#include "figures/amounts.h"
#include "figures/figure_network.h"
#include "figures/figures.h"
#include "figures/open_figures.h"
#include "medians.h"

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

int height_of_figures(const ReadLine &line)
{
    std::vector<int> heights;
    for (const ReadLetter &letter : line)
        if (is_figure(letter))
            heights.push_back(letter.box.height());
    return heights.empty() ? 0 : median(std::move(heights));
}

// Neither a part of one, which is much lower than the others of its line, nor one with the dash or the frame beside it.
bool is_one_figure(const Box &box, int usualHeight)
{
    constexpr int LOWEST = 80, WIDEST = 120; // per cent: of the usual height, and of its own
    return 100 * box.height() >= LOWEST * usualHeight && 100 * box.width() <= WIDEST * box.height();
}

// Of a 4 with pale strokes only the stem may be in its box, and looks like a 1. The place of a whole figure shows the rest.
bool is_stem_of_four(const PageToRead &page, const Box &stem)
{
    constexpr float WIDTH = 0.6f; // of the height
    const int left = std::clamp(stem.right - int(WIDTH * float(stem.height())), 0, stem.left);
    const Box whole{left, stem.top, stem.right, stem.bottom};
    const FigureLikelihoods seen = see_figures(page.bits, page.shades, {&whole, 1}).front();
    return std::ranges::max_element(seen) - seen.begin() == 4;
}

// From what was read to what the network of figures sees, and how much likelier that is.
struct Change {
    size_t read, seen;
    float likelier;
};

enum class Answer { YES, NO, PERHAPS };

// A wrong figure that looks right is worse than a doubtful one: what was read stays where its white speaks for it.
Answer is_right(const Change &change, const PageToRead &page, const Box &place)
{
    constexpr float CLEARLY = 100; // times as likely
    constexpr float LIKELIER = 3;  // is enough where the white says so, too
    if (change.likelier <= LIKELIER)
        return Answer::NO;
    const std::optional<size_t> open = open_figure(page, place);
    const bool wasClosed = change.read == 6 || change.read == 8 || change.read == 9; // as no 5 and no 0 is
    if ((change.likelier <= CLEARLY && !(wasClosed && open == change.seen)) ||
        (change.read == 4 && change.seen == 1 && is_stem_of_four(page, place)))
        return Answer::NO;
    return open == change.read ? Answer::PERHAPS : Answer::YES;
}

std::vector<ReadLetter *> find_doubtful_figures(const PageToRead &page, std::vector<ReadZone> &zones)
{
    constexpr float SURE = 99.5f;    // per cent; of these one in two thousand is wrong
    constexpr int LEAST_HEIGHT = 10; // pixels
    const Box all{0, 0, page.bits.width(), page.bits.height()};
    const Columns columns(zones);
    std::vector<ReadLetter *> doubtful;
    for (size_t zone = 0; zone < zones.size(); ++zone)
        if (allows_all_figures(page.jobs[zone].allowed))
            for (ReadLine &line : zones[zone].lines) {
                const int usualHeight = height_of_figures(line);
                for (size_t i = 0; i < line.size(); ++i) {
                    const Box &box = line[i].box;
                    if (line[i].confidence < SURE && box.height() >= LEAST_HEIGHT && common(box, all) == box &&
                        (is_figure(line[i]) || is_in_amount(line, i, columns)) && is_one_figure(box, usualHeight))
                        doubtful.push_back(&line[i]);
                }
            }
    return doubtful;
}

} // namespace

void read_doubtful_figures(const PageToRead &page, std::vector<ReadZone> &zones)
{
    constexpr float DOUBTFUL = 90; // per cent
    const std::vector<ReadLetter *> doubtful = find_doubtful_figures(page, zones);
    std::vector<Box> places;
    for (const ReadLetter *const letter : doubtful)
        places.push_back(letter->box);
    const std::vector<FigureLikelihoods> seen = see_figures(page.bits, page.shades, places);
    const uint16_t zero = U2I(u'0'); // the others follow
    for (size_t i = 0; i < seen.size(); ++i) {
        ReadLetter &letter = *doubtful[i];
        const size_t read = is_figure(letter) ? size_t(letter.code - zero) : NO_FIGURE;
        const size_t best = size_t(std::max_element(seen[i].begin(), seen[i].end()) - seen[i].begin());
        if (best == read || best == NO_FIGURE)
            continue;
        const Answer answer = is_right({read, best, seen[i][best] / seen[i][read]}, page, places[i]);
        if (answer == Answer::YES)
            letter.code = uint16_t(zero + best);
        if (answer != Answer::NO)
            letter.confidence = std::min(letter.confidence, answer == Answer::YES ? 100 * seen[i][best] : DOUBTFUL);
    }
}

} // namespace reading
