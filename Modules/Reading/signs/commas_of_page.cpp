#include <algorithm>
#include <functional>
#include <optional>
#include <string_view>

#include "chr.h"
#include "medians.h"
#include "print/zones.h"
#include "signs/signs.h"

namespace reading {
namespace {

struct Mark {
    ReadLetter *letter;
    float tail;       // its height and what of it is below the line, in heights of a tall letter
    bool beforeSmall; // a word that begins with a small letter: no sentence does
    bool endsWord;    // and not between two figures
};

bool stands_tall(const ReadLetter &letter)
{
    return ChrIsUpper(letter.code) || ChrIsDigit(letter.code) ||
           std::u16string_view(u"bdfhklt").find(I2U(letter.code)) != std::u16string_view::npos;
}

// By the tall letters near it. None for a mark of small print, where a pixel is all that a tail has.
std::optional<float> measure_tail(const ReadLine &line, size_t i)
{
    constexpr size_t NEAR = 6;
    constexpr int READABLE = 14;    // pixels of a tall letter
    constexpr float HIGHEST = 0.6f; // of it
    std::vector<int> heights, feet;
    for (size_t j = i - std::min(i, NEAR); j < std::min(line.size(), i + NEAR + 1); ++j)
        if (stands_tall(line[j])) {
            heights.push_back(line[j].box.height());
            feet.push_back(line[j].box.bottom);
        }
    const Box &box = line[i].box;
    const int tall = median(heights);
    if (tall < READABLE || float(box.height()) > HIGHEST * float(tall))
        return std::nullopt;
    return float(box.height() + box.bottom - median(feet)) / float(tall);
}

float usual(const std::vector<Mark> &marks)
{
    std::vector<float> tails;
    for (const Mark &mark : marks)
        tails.push_back(mark.tail);
    return median(tails);
}

// As the dots are that lead to the number of a page.
bool stands_beside_another(const ReadLine &line, size_t i)
{
    return (i > 0 && line[i - 1].code == line[i].code) || (i + 1 < line.size() && line[i + 1].code == line[i].code);
}

std::vector<Mark> find_marks(const PageToRead &page, std::vector<ReadZone> &zones, char16_t sign)
{
    std::vector<Mark> marks;
    for (size_t zone = 0; zone < zones.size(); ++zone)
        if (!is_limited(page.jobs[zone].allowed))
            for (ReadLine &line : zones[zone].lines)
                for (size_t i = 0; i < line.size(); ++i)
                    if (line[i].code == U2I(sign) && !stands_beside_another(line, i))
                        if (const std::optional<float> tail = measure_tail(line, i)) {
                            const bool isLast = i + 1 == line.size(), endsWord = isLast || line[i + 1].startsWord;
                            marks.push_back(
                                {&line[i], *tail, !isLast && endsWord && ChrIsLower(line[i + 1].code), endsWord});
                        }
    return marks;
}

// In per cent.
constexpr float SURE = 99.4f;

// The models may be sure of a comma that has left its tail to the letter before.
void correct(const std::vector<Mark> &marks, char16_t sign, const std::function<bool(const Mark &)> &is_other)
{
    for (const Mark &mark : marks)
        if (mark.letter->confidence < SURE && is_other(mark))
            mark.letter->code = U2I(sign);
}

// In some print the models take the round stops behind names and old figures for commas, and doubt half of these: "2, Mary," for
// "2. Mary." The commas that can be no stops have kept their tails there.
void read_round_stops(const std::vector<Mark> &commas, const std::function<bool(const Mark &)> &is_short)
{
    constexpr size_t ENOUGH = 5, SEVERAL = 4;
    constexpr size_t RARER = 3; // so many times is a comma without tail among them
    size_t certain = 0, lost = 0, doubtful = 0;
    std::vector<ReadLetter *> stops;
    for (const Mark &mark : commas) {
        const Box &box = mark.letter->box;
        if (mark.beforeSmall || !mark.endsWord) {
            ++certain;
            lost += is_short(mark);
        } else if (is_short(mark) && 2 * box.height() <= 3 * box.width()) {
            stops.push_back(mark.letter);
            doubtful += mark.letter->confidence < SURE;
        }
    }
    if (certain >= ENOUGH && stops.size() >= SEVERAL && 2 * doubtful >= stops.size() &&
        stops.size() * certain >= RARER * lost * (commas.size() - certain))
        for (ReadLetter *stop : stops)
            stop->code = U2I(u'.');
}

} // namespace

void compare_commas(const PageToRead &page, std::vector<ReadZone> &zones)
{
    constexpr size_t ENOUGH = 5;
    constexpr float APART = 0.08f;                           // heights of a tall letter
    constexpr float STOP = 0.2f, SHORT = 0.5f, COMMA = 0.6f; // of the way from a usual stop to a usual comma
    constexpr size_t MANY = 20;                              // one in so many is misread; more have lost their tails
    const std::vector<Mark> stops = find_marks(page, zones, u'.'), commas = find_marks(page, zones, u',');
    const float none = usual(stops), whole = usual(commas) - none;
    if (stops.size() < ENOUGH || commas.size() < ENOUGH || whole < APART)
        return;
    const auto part = [=](const Mark &mark) { return (mark.tail - none) / whole; };
    const auto is_short = [=](const Mark &mark) { return part(mark) < SHORT; };
    const auto cut = std::ranges::count_if(commas, is_short);
    correct(stops, u',', [=](const Mark &mark) {
        const Box &box = mark.letter->box; // raised figures beside it hide where the line is
        return part(mark) > COMMA && box.height() > box.width();
    });
    if (size_t(cut) <= std::max<size_t>(1, commas.size() / MANY))
        correct(commas, u'.', [=](const Mark &mark) { return part(mark) < STOP && !mark.beforeSmall; });
    else
        read_round_stops(commas, is_short);
}

} // namespace reading
