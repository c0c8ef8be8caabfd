#include <algorithm>
#include <climits>
#include <cmath>

#include "lines/growing_lines.h"
#include "medians.h"

namespace reading {
namespace {

constexpr size_t MOST_LETTERS = 3; // of a number

Box box_of(const Ink &ink, std::span<const uint32_t> blobs)
{
    Box box;
    for (uint32_t blob : blobs)
        box.add(ink.blobs[blob].box);
    return box;
}

// Letters at the height of a box, from left to right, that begin in that range.
std::vector<Box> letters_beside(const Ink &ink, std::span<const uint32_t> letters, const Box &box, int from, int to)
{
    std::vector<Box> beside;
    for (uint32_t letter : letters)
        if (const Box &other = ink.blobs[letter].box;
            other.left >= from && other.left < to &&
            2 * overlap(other.top, other.bottom, box.top, box.bottom) > std::min(other.height(), box.height()))
            beside.push_back(other);
    std::sort(beside.begin(), beside.end(), [](const Box &a, const Box &b) { return a.left < b.left; });
    return beside;
}

// Small print in two rows or more. In a single one it is far smaller, or the letter is an ordinary capital.
bool is_small_print(const std::vector<Box> &letters, const Box &initial)
{
    constexpr size_t ENOUGH = 5;
    constexpr float LARGER = 1.6f, ANY = 1.15f, ANY_OF_ROW = 1.5f; // than most letters, and than any, such as a j
    if (letters.size() < ENOUGH)
        return false;
    std::vector<int> heights;
    int highest = INT_MAX; // foot of a letter
    for (const Box &letter : letters) {
        heights.push_back(letter.height());
        highest = std::min(highest, letter.bottom);
    }
    const auto below =
        std::count_if(letters.begin(), letters.end(), [&](const Box &letter) { return letter.top >= highest; });
    const float any = 4 * size_t(below) >= letters.size() ? ANY : ANY_OF_ROW;
    return LARGER * float(median(heights)) <= float(initial.height()) &&
           any * float(*std::max_element(heights.begin(), heights.end())) <= float(initial.height());
}

// As round as a dot, since small letters stand there, too.
bool is_dot(const Blob &blob)
{
    constexpr int FULL = 7, OUT_OF_ROUND = 4; // tenths of its box, parts of its height
    const int width = blob.box.width(), height = blob.box.height();
    return 10 * blob.area >= FULL * width * height && OUT_OF_ROUND * std::abs(width - height) <= height;
}

std::vector<uint32_t>::iterator find_stop(const Ink &ink, std::vector<uint32_t> &blobs, const Box &initial)
{
    constexpr float SMALLEST = 0.1f, LARGEST = 0.35f, NEAR = 0.3f, ASTRAY = 0.1f; // heights of the initial
    const float height = float(initial.height());
    const auto is_stop = [&](uint32_t blob) {
        const Box &box = ink.blobs[blob].box;
        const float size = float(box.height()) / height;
        return is_dot(ink.blobs[blob]) && size > SMALLEST && size < LARGEST && box.left >= initial.right &&
               float(box.left - initial.right) < NEAR * height &&
               std::abs(float(box.bottom - initial.bottom)) < ASTRAY * height;
    };
    return std::find_if(blobs.begin(), blobs.end(), is_stop);
}

} // namespace

std::vector<std::vector<uint32_t>> take_initials(const Ink &ink, int capital, std::vector<uint32_t> &letters,
                                                 std::vector<uint32_t> &marks)
{
    constexpr int THIN = 6;                   // times as high as wide: a rule
    constexpr float LARGER = 1.4f;            // than usual capitals
    constexpr float CLOSE = 0.5f, BESIDE = 5; // heights of the initial
    std::vector<uint32_t> tall;
    for (uint32_t letter : letters)
        if (const Box &box = ink.blobs[letter].box; float(box.height()) >= LARGER * float(capital) &&
                                                    box.height() < THIN * box.width() && box.width() < 2 * box.height())
            tall.push_back(letter);
    std::sort(tall.begin(), tall.end(),
              [&](uint32_t a, uint32_t b) { return ink.blobs[a].box.left < ink.blobs[b].box.left; });
    std::vector<std::vector<uint32_t>> initials;
    std::vector<bool> used(ink.blobs.size());
    for (size_t i = 0; i < tall.size(); ++i) {
        if (used[tall[i]])
            continue;
        std::vector<uint32_t> initial{tall[i]};
        const Box first = ink.blobs[tall[i]].box;
        for (size_t j = i + 1; j < tall.size() && initial.size() <= MOST_LETTERS; ++j) {
            const Box &next = ink.blobs[tall[j]].box, last = ink.blobs[initial.back()].box;
            if (float(next.left - last.right) < CLOSE * float(first.height()) &&
                4 * overlap(next.top, next.bottom, first.top, first.bottom) > 3 * first.height())
                initial.push_back(tall[j]);
        }
        const Box box = box_of(ink, initial);
        const int reach = int(BESIDE * float(box.height()));
        if (initial.size() > MOST_LETTERS || !letters_beside(ink, letters, box, box.left - reach, box.left).empty() ||
            !is_small_print(letters_beside(ink, letters, box, box.right, box.right + reach), box))
            continue;
        for (std::vector<uint32_t> *others : {&letters, &marks}) // a large stop is as high as a small letter
            if (const auto stop = find_stop(ink, *others, box); stop != others->end()) {
                initial.push_back(*stop);
                others->erase(stop);
                break;
            }
        for (uint32_t blob : initial)
            used[blob] = true;
        initials.push_back(std::move(initial));
    }
    std::erase_if(letters, [&](uint32_t letter) { return used[letter]; });
    return initials;
}

void give_initials(const Ink &ink, std::vector<std::vector<uint32_t>> initials, std::vector<TextLine> &lines)
{
    for (std::vector<uint32_t> &initial : initials) {
        const Box box = box_of(ink, initial);
        const auto home = std::find_if(lines.begin(), lines.end(), [&](const TextLine &line) {
            return line.box.right > box.right && 2 * line.box.bottom > box.top + box.bottom - box.height() / 2 &&
                   overlap(line.box.top, line.box.bottom, box.top, box.bottom) > 0;
        });
        if (home != lines.end())
            home->dropCapital = std::move(initial);
    }
}

} // namespace reading
