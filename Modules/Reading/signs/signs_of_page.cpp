#include <algorithm>

#include "chr.h"
#include "medians.h"
#include "print/print_shape.h"
#include "print/zones.h"
#include "signs/signs.h"

namespace reading {
namespace {

constexpr int LEAST_HEIGHT = 12; // pixels; smaller signs look too much alike
constexpr float LIKE = 12, UNLIKE = 24;

bool is_code(const ReadLetter &letter, char16_t code) { return letter.code == U2I(code); }

struct Place {
    ReadLine &line;
    size_t at;

    ReadLetter &letter() const { return line[at]; }
    bool begins_word() const { return at == 0 || line[at].startsWord; }
    bool ends_word() const { return at + 1 == line.size() || line[at + 1].startsWord; }
    // From the letter before, farther than figures are.
    bool is_apart() const
    {
        constexpr float SPACE = 0.35f; // heights of it
        const Box &own = letter().box, &last = line[at - std::min<size_t>(at, 1)].box;
        return float(own.left - last.right) > SPACE * float(own.height());
    }
    bool is_behind_figure() const { return at > 0 && ChrIsDigit(line[at - 1].code); }
    bool is_behind_another_one() const
    {
        return at > 0 && is_code(line[at - 1], u'1') && are_as_large(line[at - 1].box, letter().box);
    }
    bool is_before_figure() const { return !ends_word() && ChrIsDigit(line[at + 1].code); }
    bool is_beside_letter() const
    {
        return (!begins_word() && ChrIsAlpha(line[at - 1].code)) || (!ends_word() && ChrIsAlpha(line[at + 1].code));
    }
    // Or is followed by one other sign: not "||".
    bool ends_text() const
    {
        const auto ends = [&](size_t next) { return next >= line.size() || line[next].startsWord; };
        return ends(at + 1) || (ends(at + 2) && !ChrIsAlNum(line[at + 1].code) && line[at + 1].code != letter().code);
    }
};

// "5l" and "0.5l": a longer number is one.
bool is_short_number(const Place &place)
{
    constexpr int MOST_FIGURES = 2;
    int figures = 0;
    for (size_t k = place.at; k > 0 && !place.line[k].startsWord; --k)
        figures += ChrIsDigit(place.line[k - 1].code);
    return figures <= MOST_FIGURES;
}

bool is_unopened_bracket(const Place &place)
{
    return is_code(place.letter(), u']') && place.is_behind_figure() &&
           std::none_of(place.line.begin(), place.line.begin() + long(place.at),
                        [](const ReadLetter &letter) { return is_code(letter, u'['); });
}

bool may_be_litre(const Place &place)
{
    const ReadLetter &letter = place.letter();
    const bool isStroke = is_code(letter, u'1') || (place.is_apart() && is_unopened_bracket(place));
    return isStroke && place.is_behind_figure() && place.ends_text() && is_short_number(place) &&
           !place.is_behind_another_one();
}

bool begins_amount_or_code(const Place &place)
{
    return place.begins_word() && place.is_before_figure() &&
           (is_code(place.letter(), u'5') || is_code(place.letter(), u'$') || is_code(place.letter(), u'\u00A3'));
}

// Those whose neighbours tell what they are.
class Prints {
public:
    explicit Prints(const Bitmap &page) : page_(page) {}

    void add(const Place &place)
    {
        const ReadLetter &letter = place.letter();
        if (is_code(letter, u'1') && place.is_before_figure())
            add(ones_, letter.box);
        else if (is_code(letter, u'l') && !place.begins_word() && ChrIsLower(place.line[place.at - 1].code))
            add(ells_, letter.box);
        else if (is_code(letter, u'5') && !place.begins_word())
            add(fives_, letter.box);
        else if (is_code(letter, u'S') && place.is_beside_letter())
            add(esses_, letter.box);
        else if (is_code(letter, u'\u00A3') && place.is_before_figure())
            add(pounds_, letter.box);
    }

    char16_t litre_or(const Place &place, char16_t read) const
    {
        constexpr float FARTHER = 6, TIMES = 2, TIMES_APART = 1.6f, FOREIGN = 20;
        constexpr size_t SEVERAL = 3, ENOUGH = 5;
        const PrintShape shape = measure_shape(page_, place.letter().box);
        const bool isApart = place.is_apart();
        const bool hasElls = !ells_.empty(); // a Greek page has none
        const float ell = hasElls ? nearest(shape, ells_).mean(SEVERAL) : 0, one = nearest(shape, ones_).least();
        if (ell > UNLIKE)
            return read;
        const bool isForeign = isApart && ones_.size() >= ENOUGH && one >= std::max(TIMES_APART * ell, FOREIGN);
        const bool isUnlikeOnes = isForeign || (hasElls && ell <= LIKE && one >= std::max(TIMES * ell, ell + FARTHER));
        return (one < NearestShapes::UNKNOWN && isUnlikeOnes) || (isApart && has_width_of_ells(place.letter().box))
                   ? u'l'
                   : read;
    }

    char16_t one_or(const Place &place, char16_t read) const
    {
        return nearest(measure_shape(page_, place.letter().box), ones_).mean(1) <= LIKE ? u'1' : read;
    }

    char16_t start_of_number(const Place &place, char16_t read) const
    {
        constexpr float LESS = 0.6f; // of the difference from a five
        constexpr size_t SEVERAL = 3;
        const PrintShape shape = measure_shape(page_, place.letter().box);
        const float five = nearest(shape, fives_).mean(1);
        if (nearest(shape, esses_).mean(SEVERAL) < std::min(UNLIKE, LESS * five))
            return u'S'; // "S228-72" comes out as "$228-72", and without dollars as "5228-72"
        if (five <= LIKE || (read == u'5' && five < UNLIKE))
            return u'5';
        return nearest(shape, pounds_).mean(1) <= LIKE ? u'\u00A3' : read;
    }

    bool is_clear(const Box &box) const
    {
        return box.height() >= LEAST_HEIGHT && common(box, {0, 0, page_.width(), page_.height()}) == box;
    }

private:
    void add(std::vector<PrintShape> &shapes, const Box &box)
    {
        constexpr size_t ENOUGH = 40;
        if (shapes.size() < ENOUGH && is_clear(box))
            shapes.push_back(measure_shape(page_, box));
    }

    // The shapes are compared box by box, whatever their widths: a one with a flag and a foot is far wider than an l.
    bool has_width_of_ells(const Box &box) const
    {
        constexpr size_t SEVERAL = 3;
        constexpr float SAME = 0.05f, OTHER = 0.1f; // of the height
        const auto width = [](const Box &of) { return float(of.width()) / float(of.height()); };
        const auto usual = [&](const std::vector<PrintShape> &shapes) {
            std::vector<float> widths;
            for (const PrintShape &shape : shapes)
                widths.push_back(width(shape.box));
            return median(widths);
        };
        return ells_.size() >= SEVERAL && ones_.size() >= SEVERAL && std::abs(width(box) - usual(ells_)) <= SAME &&
               std::abs(width(box) - usual(ones_)) >= OTHER;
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
    std::vector<PrintShape> ones_, ells_, fives_, esses_, pounds_;
};

struct Rule {
    bool (*mayApply)(const Place &);
    char16_t (Prints::*tell)(const Place &, char16_t read) const;
};

constexpr Rule RULES[] = {{may_be_litre, &Prints::litre_or},
                          {is_unopened_bracket, &Prints::one_or},
                          {begins_amount_or_code, &Prints::start_of_number}};

template <class Visit>
void visit_letters(const PageToRead &page, std::vector<ReadZone> &zones, Visit visit)
{
    for (size_t i = 0; i < zones.size(); ++i)
        if (!is_limited(page.jobs[i].allowed))
            for (ReadLine &line : zones[i].lines)
                for (size_t k = 0; k < line.size(); ++k)
                    visit(Place{line, k});
}

void settle(const Place &place, const Rule &rule, const Prints &prints)
{
    constexpr float DOUBTFUL = 90; // per cent
    ReadLetter &letter = place.letter();
    if (prints.is_clear(letter.box))
        letter.code = U2I((prints.*rule.tell)(place, char16_t(I2U(letter.code))));
    if (!place.is_apart() || place.begins_word())
        return;
    if (is_code(letter, u'l'))
        letter.startsWord = true;
    else if (may_be_litre(place))
        letter.confidence = std::min(letter.confidence, DOUBTFUL);
}

} // namespace

void read_signs_of_page(const PageToRead &page, std::vector<ReadZone> &zones)
{
    std::vector<std::pair<Place, const Rule *>> doubtful;
    visit_letters(page, zones, [&](const Place &place) {
        for (const Rule &rule : RULES)
            if (rule.mayApply(place))
                doubtful.emplace_back(place, &rule);
    });
    if (doubtful.empty())
        return;
    Prints prints(page.bits);
    visit_letters(page, zones, [&](const Place &place) { prints.add(place); });
    for (const auto &[place, rule] : doubtful)
        settle(place, *rule, prints);
}

} // namespace reading
