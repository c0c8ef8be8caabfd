// The steps of find_lines().
#pragma once

#include <algorithm>

#include "lines/lines.h"

namespace reading {

// A line while it grows. Its course is kept so that marks can be placed anywhere along it.
struct Growing {
    struct Point {
        int x;
        float top, bottom;
    };
    std::vector<Point> course;
    std::vector<uint32_t> blobs;

    // The course follows the letters slowly: capitals and descenders are only passing.
    void add(uint32_t index, const Box &box)
    {
        Point next{(box.left + box.right) / 2, float(box.top), float(box.bottom)};
        if (!course.empty()) {
            const Point last = course.back();
            const float before = last.bottom - last.top, now = next.bottom - next.top;
            const bool firstWasLow = course.size() == 1 && now > before; // a comma or a quotation mark
            const float share = firstWasLow || (now < 2 * before && before < 2 * now) ? 0.25f : 0.0f;
            next.top = last.top + share * (next.top - last.top);
            next.bottom = last.bottom + share * (next.bottom - last.bottom);
        }
        course.push_back(next);
        blobs.push_back(index);
    }

    void join(const Ink &ink, const Growing &other)
    {
        course.insert(course.end(), other.course.begin(), other.course.end());
        std::sort(course.begin(), course.end(), [](const Point &a, const Point &b) { return a.x < b.x; });
        blobs.insert(blobs.end(), other.blobs.begin(), other.blobs.end());
        std::sort(blobs.begin(), blobs.end(),
                  [&](uint32_t a, uint32_t b) { return ink.blobs[a].box.left < ink.blobs[b].box.left; });
    }

    // Keeps the blobs in their order.
    void insert(const Ink &ink, uint32_t index)
    {
        const auto place = std::lower_bound(blobs.begin(), blobs.end(), ink.blobs[index].box.left,
                                            [&](uint32_t blob, int x) { return ink.blobs[blob].box.left < x; });
        blobs.insert(place, index);
    }

    const Point &at(int x) const
    {
        const auto after =
            std::lower_bound(course.begin(), course.end(), x, [](const Point &p, int value) { return p.x < value; });
        if (after == course.begin())
            return *after;
        if (after == course.end() || x - (after - 1)->x < after->x - x)
            return *(after - 1);
        return *after;
    }

    // Share of the smaller height that the box and the line have in common; negative: apart.
    float match(const Box &box) const
    {
        const Point &p = at((box.left + box.right) / 2);
        const float shared = std::min(p.bottom, float(box.bottom)) - std::max(p.top, float(box.top));
        return shared / std::max(1.0f, std::min(p.bottom - p.top, float(box.height())));
    }
};

constexpr float OTHER_SIZE = 2.8f; // a drop capital is no letter of the lines beside it, a bracket is

// ---- blob_kinds.cpp ----
// Letters, their marks, and the rest: rules, frames and specks are no text.
enum class Kind { letter, mark, none };
Kind kind_of(const Blob &blob, int typical);
struct Sorted {
    std::vector<uint32_t> letters, marks, specks;
};
Sorted sort_blobs(const Ink &ink, int typical);
int high_letter(const Ink &ink, std::span<const uint32_t> letters); // as high as capitals, even where few are in sight

// ---- initials.cpp ----
// Large letters and numbers beside the first lines of a text: drop capitals, and the steps of a recipe.
//
// Takes them out of the letters, from which lines are made: they would tie two lines together. A full stop goes along.
std::vector<std::vector<uint32_t>> take_initials(const Ink &ink, int capital, std::vector<uint32_t> &letters,
                                                 std::vector<uint32_t> &marks);
// Each goes with the topmost line on its right.
void give_initials(const Ink &ink, std::vector<std::vector<uint32_t>> initials, std::vector<TextLine> &lines);

// ---- numbers_beside.cpp ----
// Numbers in the middle beside a text of several lines, or in a disc that is higher than its line: the steps of instructions.
//
// Takes them out of the letters, from which lines are made: no line is theirs. `capital`: height of a letter.
std::vector<std::vector<uint32_t>> take_numbers_beside(const Ink &ink, int capital, std::vector<uint32_t> &letters);
// A larger one was an initial until the lines were known.
bool stands_in_middle(const Ink &ink, std::span<const uint32_t> number, const std::vector<TextLine> &lines);
// Each goes before the first line of its text.
void give_numbers_beside(const Ink &ink, std::vector<std::vector<uint32_t>> numbers, std::vector<TextLine> &lines);

// ---- rows_of_dashes.cpp ----
// Rules of dashes between two lines, as tills print them. Takes them out of the letters and marks, which would go to these lines: an
// amount above "=====" was read with it. Each is a line of its own.
std::vector<Growing> take_typed_rules(const Ink &ink, int typical, std::vector<uint32_t> &letters,
                                      std::vector<uint32_t> &marks);

// ---- growing_lines.cpp ----
std::vector<Growing> grow_lines(const Ink &ink, std::vector<uint32_t> &letters);

// ---- touching_lines.cpp ----
void part_touching_lines(Ink &ink, int typical, std::vector<Growing> &lines);

// ---- marks.cpp ----
// Those that are no lines become marks again: they lie beside another one, which is at least so high.
void release_marks(const Ink &ink, int typical, std::vector<Growing> &lines, std::vector<uint32_t> &marks,
                   float least = 0);
void add_small_print(const Ink &ink, std::vector<Growing> &lines, std::vector<uint32_t> &marks,
                     const std::vector<uint32_t> &specks);
void place_marks(const Ink &ink, int typical, int capital, std::vector<Growing> &lines,
                 const std::vector<uint32_t> &marks, bool inCells);

// ---- frame_strokes.cpp ----
void drop_frame_strokes(const Ink &ink, int capital, std::vector<uint32_t> &blobs);

} // namespace reading
