#include <algorithm>
#include <climits>

#include "lines/growing_lines.h"

namespace reading {
namespace {

constexpr size_t MOST_FIGURES = 3;
constexpr float BLANK = 1.25f; // distances of two lines, from one text to the next

int middle(const Box &box) { return (box.top + box.bottom) / 2; } // of its height

// Letters from left to right.
class Search {
public:
    Search(const Ink &ink, int capital, const std::vector<uint32_t> &letters)
        : ink_(ink), height_(float(capital)), letters_(letters)
    {
        std::ranges::sort(letters_, {}, [&](uint32_t letter) { return ink.blobs[letter].box.left; });
    }

    std::vector<std::vector<uint32_t>> numbers() const
    {
        constexpr float COLUMN = 3; // heights that the numbers may begin apart
        std::vector<std::vector<uint32_t>> found;
        for (size_t i = 0; i < letters_.size() && float(box(i).left - box(0).left) < COLUMN * height_; ++i)
            if (begins_row(i))
                if (std::vector<uint32_t> number = number_from(i); stands_beside_text(number))
                    found.push_back(std::move(number));
        return found;
    }

private:
    const Box &box(size_t i) const { return ink_.blobs[letters_[i]].box; }

    bool begins_row(size_t i) const
    {
        for (size_t j = 0; j < i; ++j)
            if (overlap(box(j).top, box(j).bottom, box(i).top, box(i).bottom) > 0)
                return false;
        return true;
    }

    std::vector<uint32_t> number_from(size_t first) const
    {
        constexpr float CLOSE = 0.5f; // heights between its figures
        std::vector<uint32_t> number{letters_[first]};
        Box last = box(first);
        for (size_t i = first + 1; i < letters_.size() && float(box(i).left - last.right) < CLOSE * height_; ++i)
            if (4 * overlap(box(i).top, box(i).bottom, last.top, last.bottom) > 3 * last.height()) {
                number.push_back(letters_[i]);
                last = box(i);
            }
        return number;
    }

    // Well apart from the letters on its right, and level with none of their lines. No stroke of a frame.
    bool stands_beside_text(const std::vector<uint32_t> &number) const
    {
        constexpr float APART = 1.5f, REACH = 20, NEAR = 1.2f, ASTRAY = 0.25f, LEVEL = 0.12f; // heights
        constexpr int ENOUGH = 5, FEW = 10;                                                   // letters; one of so many
        constexpr int THIN = 6;                                                               // times as high as wide
        const Box &last = ink_.blobs[number.back()].box;
        if (number.size() > MOST_FIGURES || last.height() >= THIN * last.width())
            return false;
        int beside = 0, level = 0;
        for (size_t i = 0; i < letters_.size(); ++i) {
            const float gap = float(box(i).left - last.right);
            if (box(i).right <= last.right || gap > REACH * height_ ||
                float(std::abs(middle(box(i)) - middle(last))) > NEAR * height_)
                continue;
            if (gap < APART * height_)
                return false;
            ++beside;
            level += float(std::abs(box(i).bottom - last.bottom)) < ASTRAY * height_ ||
                     float(std::abs(box(i).top - last.top)) < LEVEL * height_; // a y hangs below its line
        }
        return beside >= ENOUGH && FEW * level < beside && stands_alone(number);
    }

    // A scrap of a picture has others around it.
    bool stands_alone(const std::vector<uint32_t> &number) const
    {
        constexpr int NEAR = 2, SPECK = 3; // heights, parts of a height
        const Box &first = ink_.blobs[number.front()].box, &last = ink_.blobs[number.back()].box;
        const auto isNear = [&](const Blob &blob) {
            const Box &other = blob.box;
            return other.left < last.right && SPECK * other.height() > first.height() &&
                   float(std::abs(middle(other) - middle(last))) < NEAR * height_;
        };
        return size_t(std::ranges::count_if(ink_.blobs, isNear)) == number.size();
    }

    const Ink &ink_;
    const float height_;
    std::vector<uint32_t> letters_;
};

int pitch(const std::vector<TextLine> &lines, size_t line) // from the one above
{
    return middle(lines[line].box) - middle(lines[line - 1].box);
}

// From one line of a text to the next.
int usual_pitch(const std::vector<TextLine> &lines)
{
    int least = INT_MAX;
    for (size_t i = 1; i < lines.size(); ++i)
        if (const int own = pitch(lines, i); 2 * own > lines[i].box.height())
            least = std::min(least, own);
    return least;
}

// Whether a line stands in the middle of lines that begin behind a number, with white above and below them: how many lie above
// it, 0 for none.
size_t lines_around(const std::vector<TextLine> &lines, size_t line, int number, int usual)
{
    const auto is_blank = [&](size_t i) { return float(pitch(lines, i)) > BLANK * float(usual); };
    const auto is_behind = [&](size_t i) { return lines[i].box.left >= number; };
    size_t first = line, end = line + 1;
    while (first > 0 && !is_blank(first))
        if (!is_behind(--first))
            return 0;
    for (; end < lines.size() && !is_blank(end); ++end)
        if (!is_behind(end))
            return 0;
    return line - first == end - 1 - line ? line - first : 0;
}

// The figures at the start of a line, well apart from its words.
std::vector<uint32_t> leading_number(const Ink &ink, const TextLine &line, int capital)
{
    std::vector<uint32_t> blobs = line.blobs;
    const auto box = [&](size_t i) -> const Box & { return ink.blobs[blobs[i]].box; };
    std::ranges::sort(blobs, {}, [&](uint32_t blob) { return ink.blobs[blob].box.left; });
    for (size_t i = 1; i < blobs.size() && i <= MOST_FIGURES; ++i)
        if (box(i).left - box(i - 1).right > capital)
            return {blobs.begin(), blobs.begin() + long(i)};
    return {};
}

// A number on the middle one of three lines goes before the first.
void move_level_numbers(const Ink &ink, std::vector<TextLine> &lines, int usual)
{
    for (size_t i = 1; i + 1 < lines.size(); ++i) {
        const std::vector<uint32_t> number = leading_number(ink, lines[i], lines[i].box.height());
        if (number.empty())
            continue;
        const int right = ink.blobs[number.back()].box.right;
        const size_t above = lines_around(lines, i, right, usual);
        if (!above || !lines[i - above].dropCapital.empty())
            continue;
        std::erase_if(lines[i].blobs, [&](uint32_t blob) { return std::ranges::find(number, blob) != number.end(); });
        lines[i].box = {};
        for (uint32_t blob : lines[i].blobs)
            lines[i].box.add(ink.blobs[blob].box);
        lines[i - above].dropCapital = number;
    }
}

Box box_of(const Ink &ink, std::span<const uint32_t> blobs)
{
    Box box;
    for (uint32_t blob : blobs)
        box.add(ink.blobs[blob].box);
    return box;
}

} // namespace

bool stands_in_middle(const Ink &ink, std::span<const uint32_t> number, const std::vector<TextLine> &lines)
{
    const Box box = box_of(ink, number);
    const int usual = usual_pitch(lines);
    const auto is_beside = [&](size_t i) { return lines[i].box.left >= box.right; };
    size_t first = 0;
    while (first < lines.size() && !(is_beside(first) && lines[first].box.bottom > box.top))
        ++first;
    size_t last = first;
    while (first > 0 && first < lines.size() && is_beside(first - 1) &&
           float(pitch(lines, first)) < BLANK * float(usual))
        --first;
    while (last + 1 < lines.size() && is_beside(last + 1) && float(pitch(lines, last + 1)) < BLANK * float(usual))
        ++last;
    return last < lines.size() && middle(lines[first].box) < box.top &&
           std::abs(middle(lines[first].box) + middle(lines[last].box) - 2 * middle(box)) < usual;
}

std::vector<std::vector<uint32_t>> take_numbers_beside(const Ink &ink, int capital, std::vector<uint32_t> &letters)
{
    std::vector<std::vector<uint32_t>> numbers = Search(ink, capital, letters).numbers();
    for (const std::vector<uint32_t> &number : numbers)
        std::erase_if(letters, [&](uint32_t letter) { return std::ranges::find(number, letter) != number.end(); });
    return numbers;
}

void give_numbers_beside(const Ink &ink, std::vector<std::vector<uint32_t>> numbers, std::vector<TextLine> &lines)
{
    std::ranges::sort(numbers, {}, [&](const std::vector<uint32_t> &number) { return middle(box_of(ink, number)); });
    const int usual = usual_pitch(lines);
    int last = INT_MIN; // the middle of the number above it
    for (std::vector<uint32_t> &number : numbers) {
        const Box box = box_of(ink, number);
        int above = last;
        for (const TextLine &line : lines) // a number may stand level with its line
            if (line.box.left < box.right && middle(line.box) < middle(box))
                above = std::max(above, middle(line.box));
        const auto is_beside = [&](const TextLine &line) {
            return line.box.left >= box.right && line.dropCapital.empty() &&
                   (above == INT_MIN || 2 * middle(line.box) > above + middle(box));
        };
        size_t home = SIZE_MAX;
        for (size_t i = 0; i < lines.size(); ++i)
            if (is_beside(lines[i]) && (home == SIZE_MAX || std::abs(middle(lines[i].box) - middle(box)) <
                                                                std::abs(middle(lines[home].box) - middle(box))))
                home = i;
        if (home == SIZE_MAX)
            continue;
        while (home > 0 && is_beside(lines[home - 1]) && float(pitch(lines, home)) < BLANK * float(usual))
            --home;
        lines[home].dropCapital = std::move(number);
        last = middle(box);
    }
    move_level_numbers(ink, lines, usual);
}

} // namespace reading
