// Behind a number the models expect another figure, or the word "I". What the page has elsewhere tells: the letters l of its
// words differ from its ones by their flag, or their foot.
#include "strokes_of_page.h"

#include <algorithm>

#include "chr.h"
#include "print_shape.h"

namespace reading {
namespace {

constexpr int LEAST_HEIGHT = 12; // pixels; smaller strokes look too much alike

bool is_code(const ReadLetter &letter, char16_t code) { return letter.code == U2I(code); }

// Its last letter, or followed by one sign.
bool ends_word(const ReadLine &line, size_t i)
{
    const auto ends = [&](size_t next) { return next >= line.size() || line[next].startsWord; };
    return ends(i + 1) || (ends(i + 2) && !ChrIsAlpha(line[i + 1].code) && !ChrIsDigit(line[i + 1].code));
}

// "5l" and "0.5l": a longer number is one.
bool is_short(const ReadLine &line, size_t i)
{
    constexpr int MOST_FIGURES = 2;
    int figures = 0;
    for (size_t k = i; k > 0 && !line[k].startsWord; --k)
        figures += ChrIsDigit(line[k - 1].code);
    return figures <= MOST_FIGURES;
}

bool may_be_litre(const ReadLine &line, size_t i)
{
    return i > 0 && (is_code(line[i], u'1') || is_code(line[i], u'I')) && ChrIsDigit(line[i - 1].code) &&
           ends_word(line, i) && is_short(line, i);
}

// The strokes of the page that their neighbours tell.
class Strokes {
public:
    explicit Strokes(const Bitmap &page) : page_(page) {}

    void add(const ReadLine &line)
    {
        for (size_t i = 0; i < line.size(); ++i) {
            const bool isFirst = i == 0 || line[i].startsWord, isLast = i + 1 == line.size() || line[i + 1].startsWord;
            if (is_code(line[i], u'1') && !isLast && ChrIsDigit(line[i + 1].code))
                add(ones_, line[i].box);
            else if (is_code(line[i], u'l') && !isFirst && ChrIsLower(line[i - 1].code))
                add(ells_, line[i].box);
            else if (is_code(line[i], u'I') && !may_be_litre(line, i))
                add(capitals_, line[i].box);
        }
    }

    bool is_litre(const ReadLetter &letter) const
    {
        constexpr float LIKE = 12, FARTHER = 6, UNLIKE = 2; // differences; times as much
        constexpr size_t SEVERAL = 3;
        if (!is_clear(letter.box))
            return false;
        const PrintShape shape = measure_shape(page_, letter.box);
        const float ell = nearest(shape, ells_).mean(SEVERAL);
        const auto is_unlike = [&](const std::vector<PrintShape> &others) {
            const float other = nearest(shape, others).least();
            return other < NearestShapes::UNKNOWN && other >= std::max(UNLIKE * ell, ell + FARTHER);
        };
        return ell <= LIKE && is_unlike(ones_) && (is_code(letter, u'1') || is_unlike(capitals_));
    }

private:
    bool is_clear(const Box &box) const
    {
        return box.height() >= LEAST_HEIGHT && common(box, {0, 0, page_.width(), page_.height()}) == box;
    }

    void add(std::vector<PrintShape> &shapes, const Box &box)
    {
        constexpr size_t ENOUGH = 40;
        if (shapes.size() < ENOUGH && is_clear(box))
            shapes.push_back(measure_shape(page_, box));
    }

    static NearestShapes nearest(const PrintShape &shape, const std::vector<PrintShape> &others)
    {
        constexpr int OTHER_SIZE = 8; // of the height
        NearestShapes found;
        for (const PrintShape &other : others)
            if (OTHER_SIZE * std::abs(other.box.height() - shape.box.height()) <= shape.box.height())
                found.add(difference(shape, other));
        return found;
    }

    const Bitmap &page_;
    std::vector<PrintShape> ones_, ells_, capitals_;
};

} // namespace

void read_litres_of_page(const PageToRead &page, std::vector<ReadZone> &zones)
{
    std::vector<ReadLetter *> doubtful;
    for (size_t i = 0; i < zones.size(); ++i)
        if (!is_limited(page.jobs[i].allowed))
            for (ReadLine &line : zones[i].lines)
                for (size_t k = 0; k < line.size(); ++k)
                    if (may_be_litre(line, k))
                        doubtful.push_back(&line[k]);
    if (doubtful.empty())
        return;
    Strokes strokes(page.bits);
    for (const ReadZone &zone : zones)
        for (const ReadLine &line : zone.lines)
            strokes.add(line);
    for (ReadLetter *letter : doubtful)
        if (strokes.is_litre(*letter))
            letter->code = U2I(u'l');
}

} // namespace reading
