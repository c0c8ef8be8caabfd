#include "letter_shapes.h"

#include <algorithm>
#include <optional>

#include "chr.h"
#include "print_shape.h"

namespace reading {
namespace {

constexpr int LEAST_HEIGHT = 12; // pixels; smaller letters look too much alike

// Letters without accents, figures and brackets: all that is printed often enough to be compared.
constexpr std::string_view COMPARED = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789()[]{}%$";

bool is_digit(char sign) { return sign >= '0' && sign <= '9'; }
bool is_capital(char sign) { return sign >= 'A' && sign <= 'Z'; }
bool is_small(char sign) { return sign >= 'a' && sign <= 'z'; }
bool is_letter(char sign) { return is_capital(sign) || is_small(sign); }

bool is_sure(const ReadLetter &letter)
{
    constexpr float SURE = 98.95f; // per cent, the most that there is
    return letter.known || letter.confidence >= SURE;
}

struct Print {
    ReadLetter *letter;
    char sign;                       // of COMPARED
    char last, next;                 // signs beside it in its word; 0 none, or another character
    bool inNumber;                   // its word has two figures and no letter
    std::optional<PrintShape> shape; // once it is needed
};

class Page {
public:
    Page(const Bitmap &bits) : bits_(bits)
    {
        for (const char sign : COMPARED)
            codes_.emplace_back(U2I(char16_t(sign)), sign);
        std::ranges::sort(codes_);
    }

    void add(ReadLine &line)
    {
        const Box all{0, 0, bits_.width(), bits_.height()};
        for (size_t first = 0, end; first < line.size(); first = end) {
            std::string word;
            for (end = first; end < line.size() && (end == first || !line[end].startsWord); ++end)
                word += sign_of(line[end]);
            const bool isNumber = std::ranges::count_if(word, is_digit) > 1 && std::ranges::none_of(word, is_letter);
            for (size_t i = 0; i < word.size(); ++i)
                if (const Box &box = line[first + i].box;
                    word[i] && box.height() >= LEAST_HEIGHT && common(box, all) == box)
                    prints_.push_back({&line[first + i], word[i], i > 0 ? word[i - 1] : '\0',
                                       i + 1 < word.size() ? word[i + 1] : '\0', isNumber, std::nullopt});
        }
    }

    void correct()
    {
        std::vector<std::pair<ReadLetter *, char>> changes;
        for (Print &print : prints_)
            if (!is_sure(*print.letter))
                if (const char sign = right_sign(print); sign != print.sign)
                    changes.emplace_back(print.letter, sign);
        for (const auto &[letter, sign] : changes)
            letter->code = U2I(char16_t(sign));
    }

private:
    char sign_of(const ReadLetter &letter) const
    {
        const auto found = std::ranges::lower_bound(codes_, letter.code, {}, &std::pair<uint16_t, char>::first);
        return found != codes_.end() && found->first == letter.code ? found->second : '\0';
    }

    const PrintShape &shape_of(Print &print)
    {
        if (!print.shape)
            print.shape = measure_shape(bits_, print.letter->box);
        return *print.shape;
    }

    char right_sign(Print &doubtful);

    const Bitmap &bits_;
    std::vector<std::pair<uint16_t, char>> codes_;
    std::vector<Print> prints_;
};

// How far a shape is from those of one sign that are most like it.
class Nearest {
public:
    void add(float difference)
    {
        for (float &other : least_)
            if (difference < other)
                std::swap(difference, other);
    }
    float mean() const { return (least_[0] + least_[1] + least_[2]) / 3; }

private:
    static constexpr float FAR = 255;
    std::array<float, 3> least_{FAR, FAR, FAR};
};

// Small capitals look like small letters.
bool is_small_capital(const Print &print, char sign)
{
    return is_capital(print.sign) && sign == print.sign - 'A' + 'a' &&
           (is_capital(print.last) || is_capital(print.next));
}

// Whether the signs beside it allow another in its place. In print without serifs, or where letters touch, all strokes look alike.
bool may_be(const Print &print, char sign)
{
    constexpr std::string_view STROKES = "liI1";
    if (STROKES.find(print.sign) != STROKES.npos && STROKES.find(sign) != STROKES.npos)
        return print.sign == '1' ? !print.inNumber && !is_digit(print.last) && !is_digit(print.next)
               : sign == '1'     ? !is_letter(print.next)
                                 : print.sign == 'l' && sign == 'I' && is_capital(print.next);
    const bool begins = print.sign == 'O' && sign == '0' && !print.last;
    return sign != print.last && sign != print.next && !begins &&
           !is_small_capital(print, sign); // boxes slip by a letter
}

// What the letter was read as, unless it looks like several of another sign, and far less like its own.
char Page::right_sign(Print &doubtful)
{
    constexpr float LIKELY = 97, LIKE = 16, LIKE_WITHOUT_OWN = 10, LESS = 0.6f, WITHOUT_OWN = 100;
    const Box &box = doubtful.letter->box;
    if (4 * box.width() <= box.height()) // nothing but a stroke
        return doubtful.sign;
    std::array<Nearest, 128> nearest;
    for (Print &print : prints_)
        if (&print != &doubtful && print.letter->confidence >= LIKELY && have_one_size(box, print.letter->box))
            nearest[size_t(print.sign)].add(difference(shape_of(doubtful), shape_of(print)));
    const float own = nearest[size_t(doubtful.sign)].mean();
    char best = doubtful.sign;
    float least = std::min(LESS * own, own < WITHOUT_OWN ? LIKE : LIKE_WITHOUT_OWN);
    for (const char sign : COMPARED)
        if (const float mean = nearest[size_t(sign)].mean(); mean < least) {
            best = sign;
            least = mean;
        }
    return may_be(doubtful, best) ? best : doubtful.sign;
}

} // namespace

void correct_doubtful_letters(const PageToRead &page, std::vector<ReadZone> &zones)
{
    Page all(page.bits);
    for (size_t i = 0; i < zones.size(); ++i)
        if (!is_limited(page.jobs[i].allowed))
            for (ReadLine &line : zones[i].lines)
                all.add(line);
    all.correct();
}

} // namespace reading
