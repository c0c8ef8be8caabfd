// Most are one solid piece, which no letter as wide as high is; the sides of that piece tell which.
#include <numeric>

#include "chr.h"
#include "medians.h"
#include "print/ink_rows.h"
#include "signs/signs.h"

namespace reading {
namespace {

constexpr char32_t BALL = U'\u2022', SQUARE = U'\u25A0', SMALL_SQUARE = U'\u25AA', ARROWHEAD = U'\u25BA',
                   DIAMOND = U'\u2666', TICK = U'\u2713';
constexpr size_t LEAST_ROWS = 7; // smaller signs are balls and squares

struct Sides {
    float left, right; // shares of the width
};

Sides sides_at(const std::vector<InkRow> &rows, float height, int width)
{
    const InkRow &row = row_at(rows, height);
    return {float(row.left) / float(width), float(row.right) / float(width)};
}

// Without holes, but for the shine of a ball.
bool is_solid(const std::vector<InkRow> &rows)
{
    int ink = 0, inside = 0;
    for (const InkRow &row : rows) {
        ink += row.ink;
        inside += std::max(0, row.width());
    }
    return 10 * ink >= 9 * inside;
}

// A square is as wide in its first row as in the middle. Near both ends a diamond is a quarter as wide, a ball two thirds,
// and an arrowhead is there on its left side only. An E and a > have one run of ink in each row, too, but fill less of their box,
// an S is narrow above or below its middle, and a plus all the way to it.
char32_t solid_sign(const std::vector<InkRow> &rows, int width, bool isSmall)
{
    constexpr float HIGH = 0.12f, LOW = 0.86f;
    const Sides high = sides_at(rows, HIGH, width), middle = sides_at(rows, 0.5f, width),
                low = sides_at(rows, LOW, width);
    const float inner = std::min(high.left, low.left), outer = std::max(high.right, low.right);
    const float widths = std::accumulate(rows.begin(), rows.end(), 0.0f,
                                         [](float sum, const InkRow &row) { return sum + float(row.width()); });
    const float full = widths / float(width * int(rows.size()));
    if (middle.right < 0.85f)
        return U'\0';
    if (full > 0.85f &&
        float(std::min(rows.front().width(), rows.back().width())) >= (isSmall ? 0.85f : 0.7f) * float(width))
        return isSmall ? SMALL_SQUARE : SQUARE;
    if (full > 0.33f && middle.left < 0.45f && outer < 0.65f && std::max(high.left, low.left) < 0.2f &&
        sides_at(rows, 0.3f, width).right > 0.45f)
        return ARROWHEAD;
    if (middle.left > 0.15f)
        return U'\0';
    const int narrower = std::min(row_at(rows, 0.3f).width(), row_at(rows, 0.7f).width());
    if (inner > 0.25f && outer < 0.75f && rows.size() >= LEAST_ROWS && 5 * narrower > 2 * width)
        return DIAMOND;
    const bool isRound = row_at(rows, LOW).width() <= row_at(rows, 0.5f).width(); // a bold "a" is widest near its foot
    return full > 0.62f && 4 * narrower >= 3 * width && isRound ? BALL : U'\0';
}

// A short stroke down and a long one up to the right: both arms of a V are as high.
bool is_tick(const std::vector<InkRow> &rows, int width)
{
    const Sides top = sides_at(rows, 0.08f, width), high = sides_at(rows, 0.3f, width),
                foot = sides_at(rows, 0.97f, width);
    return rows.size() >= LEAST_ROWS && top.left > 0.6f && high.left > 0.4f && high.right < top.right - 0.05f &&
           foot.left > 0.05f && foot.right < 0.65f;
}

// An empty ball is a ring that stands higher than an o, but no degree sign. A © has more within its ring.
bool is_ring(const PlacedLetter &letter, float aboveFoot, float height)
{
    constexpr float LARGEST = 0.95f, LEAST_ABOVE = 0.04f, MOST_ABOVE = 0.6f; // heights of the letters
    const Box &box = letter.box;
    const InkRow middle = row_at(rows_of(letter), 0.5f);
    const int x = (box.left + box.right) / 2, y = (box.top + box.bottom) / 2;
    const auto is_in_middle = [=](const Run &run) { return run.y == y; };
    const bool isEmpty =
        std::ranges::count_if(letter.ink, is_in_middle) <= 2 && std::ranges::none_of(letter.ink, [=](const Run &run) {
            return is_in_middle(run) && run.left <= x && x < run.right;
        });
    return isEmpty && 5 * middle.width() > 4 * box.width() && float(box.height()) < LARGEST * height &&
           aboveFoot > LEAST_ABOVE * height && aboveFoot < MOST_ABOVE * height &&
           6 * std::abs(box.width() - box.height()) <= std::max(box.width(), box.height());
}

char32_t sign_of(const PlacedLetter &letter, float height)
{
    constexpr float LEAST = 0.15f, SMALL = 1.1f, MOST = 2.1f; // heights of the letters
    const int width = letter.box.width(), own = letter.box.height();
    if (float(own) < LEAST * height || float(own) > MOST * height || 10 * width < 6 * own || 10 * own < 6 * width)
        return U'\0';
    const std::vector<InkRow> rows = rows_of(letter);
    if (is_tick(rows, width))
        return TICK;
    return is_solid(rows) ? solid_sign(rows, width, float(own) < SMALL * height) : U'\0';
}

void join(PlacedLetter &letter, const PlacedLetter &other)
{
    letter.box.add(other.box);
    letter.ink.insert(letter.ink.end(), other.ink.begin(), other.ink.end());
}

// What stands before the first letter and was not read, without specks.
PlacedLetter unread_ink(const std::vector<PlacedLetter> &line, float height, const Ink &ink,
                        const std::vector<uint32_t> &blobs)
{
    constexpr float LEAST = 0.2f;
    PlacedLetter unread{};
    for (uint32_t blob : blobs)
        if (const Box &box = ink.blobs[blob].box;
            box.right <= line.front().box.left && float(box.height()) > LEAST * height) {
            unread.box.add(box);
            const std::span<const Run> runs = ink.runs_of(ink.blobs[blob]);
            unread.ink.insert(unread.ink.end(), runs.begin(), runs.end());
        }
    return unread;
}

// One piece of ink that was read as two letters was cut between them.
bool is_whole(std::span<const PlacedLetter> letters)
{
    return letters.size() == 1 || (letters.size() == 2 && letters[0].box.right == letters[1].box.left);
}

bool are_apart(const PlacedLetter &last, const PlacedLetter &next, float height)
{
    return float(next.box.left - last.box.right) >= 0.25f * height;
}

// The code of what stands apart from the text, with its middle beside that of the letters; 0 when it is no sign.
char32_t sign_before(std::span<const PlacedLetter> text, const PlacedLetter &sign, float height)
{
    constexpr float HIGHEST = 1.2f, LOWEST = 0.25f;
    constexpr size_t BESIDE = 6; // letters; a line may slant
    std::vector<int> feet;
    for (const PlacedLetter &letter : text.first(std::min(text.size(), BESIDE)))
        feet.push_back(letter.box.bottom);
    const float foot = float(median(feet)), middle = foot - 0.5f * float(sign.box.top + sign.box.bottom);
    if (sign.ink.empty() || !are_apart(sign, text.front(), height) || middle > HIGHEST * height ||
        middle < LOWEST * height)
        return U'\0';
    return text.front().character.startsWord && is_ring(sign, foot - float(sign.box.bottom), height)
               ? BALL
               : sign_of(sign, height);
}

// The ball of a list whose text is read by itself.
void read_lone_ball(PlacedLetter &letter)
{
    constexpr std::u32string_view MISTAKEN = U"@e\u00A9\u00AE\u00B0*oO0";
    if (MISTAKEN.find(letter.character.code) != MISTAKEN.npos && sign_of(letter, float(letter.box.height())) == BALL)
        letter.character.code = BALL;
}

} // namespace

void read_list_sign(std::vector<PlacedLetter> &line, const Ink &ink, const std::vector<uint32_t> &blobs)
{
    constexpr size_t ENOUGH_TO_TELL = 3; // letters
    if (line.size() == 1)
        read_lone_ball(line.front());
    if (line.size() < ENOUGH_TO_TELL)
        return;
    std::vector<int> heights; // without points and dashes
    for (const PlacedLetter &letter : line)
        if (ChrIsAlNum(U2I(char16_t(letter.character.code))))
            heights.push_back(letter.box.height());
    if (heights.empty())
        return;
    const float height = float(median(heights));
    size_t read = 0;
    PlacedLetter sign = unread_ink(line, height, ink, blobs);
    char32_t code = sign_before(line, sign, height);
    if (!code) {
        sign = line.front();
        for (read = 1; read < line.size() && !are_apart(sign, line[read], height); ++read)
            join(sign, line[read]);
        if (read == line.size() || !is_whole({line.data(), read}))
            return;
        code = sign_before(std::span(line).subspan(read), sign, height);
    }
    // The ink of a ball that was not read may have gone to the first letter of its item.
    const bool isLetter = read == 1 && !line[1].character.startsWord && line.front().character.known &&
                          ChrIsAlNum(U2I(char16_t(line.front().character.code)));
    if (!code || isLetter)
        return;
    sign.character = {code, sign.box, 100, true};
    line.erase(line.begin(), line.begin() + long(read));
    line.front().character.startsWord = true;
    line.insert(line.begin(), std::move(sign));
}

} // namespace reading
