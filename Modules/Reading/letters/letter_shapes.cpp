#include <algorithm>
#include <optional>

#include "chr.h"
#include "letters/letters.h"
#include "print/print_shape.h"
#include "print/zones.h"

namespace reading {
namespace {

constexpr int LEAST_HEIGHT = 12; // pixels; smaller letters look too much alike

// Letters without accents, figures and brackets: all that is printed often enough to be compared.
constexpr std::string_view COMPARED = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789()[]{}%$";

bool is_capital(char sign) { return sign >= 'A' && sign <= 'Z'; }
bool is_small(char sign) { return sign >= 'a' && sign <= 'z'; }

bool is_stroke(char sign) { return sign == 'l' || sign == 'i' || sign == 'I' || sign == '1'; }
bool is_ring(char sign) { return sign == 'O' || sign == '0'; }

// Also in a listed word a small letter may be another one: "pct." comes out as "pet.".
bool is_doubtful(const ReadLetter &letter, char sign)
{
    constexpr float SURE = 98.95f; // per cent, the most that there is
    constexpr float LISTED = 98;
    return letter.known ? letter.confidence < LISTED && is_small(sign) && !is_stroke(sign) : letter.confidence < SURE;
}

struct Print {
    ReadLetter *letter;
    char sign;                       // of COMPARED
    char last, next;                 // signs beside it in its word; 0 none, or another character
    bool isSure;                     // no letter by itself, and not doubtful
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
            for (size_t i = 0; i < word.size(); ++i)
                if (const Box &box = line[first + i].box;
                    word[i] && box.height() >= LEAST_HEIGHT && common(box, all) == box)
                    prints_.push_back({&line[first + i], word[i], i > 0 ? word[i - 1] : '\0',
                                       i + 1 < word.size() ? word[i + 1] : '\0',
                                       word.size() > 1 && !is_doubtful(line[first + i], word[i]), std::nullopt});
        }
    }

    void correct()
    {
        std::vector<std::pair<ReadLetter *, char>> changes;
        for (Print &print : prints_)
            if (is_doubtful(*print.letter, print.sign))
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

// Small capitals look like small letters.
bool is_small_capital(const Print &print, char sign)
{
    return is_capital(print.sign) && sign == print.sign - 'A' + 'a' &&
           (is_capital(print.last) || is_capital(print.next));
}

// Whether the signs beside it allow another in its place. Strokes and rings are told word by word (lookalikes.cpp).
bool may_be(const Print &print, char sign)
{
    if ((is_stroke(print.sign) && is_stroke(sign)) || (is_ring(print.sign) && is_ring(sign)))
        return false;
    const auto is_beside = [&](char other) { // boxes slip by a letter
        return other == sign || (is_stroke(other) && is_stroke(sign));
    };
    return !is_beside(print.last) && !is_beside(print.next) && !is_small_capital(print, sign);
}

// What the letter was read as, unless it looks like several of another sign, and far less like its own. What was misread once
// is misread again: only sure letters tell what its own sign looks like.
char Page::right_sign(Print &doubtful)
{
    constexpr float LIKELY = 97;                                   // per cent
    constexpr float LIKE = 20, LIKE_WITHOUT_OWN = 12, LESS = 0.6f; // differences; of that from its own sign
    constexpr size_t SEVERAL = 3;
    const Box &box = doubtful.letter->box;
    if (4 * box.width() <= box.height()) // nothing but a stroke
        return doubtful.sign;
    std::array<NearestShapes, 128> nearest;
    for (Print &print : prints_)
        if (&print != &doubtful && print.letter->confidence >= LIKELY &&
            (print.isSure || print.sign != doubtful.sign) && have_one_size(box, print.letter->box))
            nearest[size_t(print.sign)].add(difference(shape_of(doubtful), shape_of(print)));
    const float own = nearest[size_t(doubtful.sign)].mean(1);
    char best = doubtful.sign;
    float least = std::min(LESS * own, own < NearestShapes::UNKNOWN ? LIKE : LIKE_WITHOUT_OWN);
    for (const char sign : COMPARED)
        if (const float mean = nearest[size_t(sign)].mean(SEVERAL); sign != doubtful.sign && mean < least) {
            best = sign;
            least = mean;
        }
    const bool isTold = own < NearestShapes::UNKNOWN || doubtful.sign != 'I'; // names begin with an I, too
    return isTold && may_be(doubtful, best) ? best : doubtful.sign;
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
