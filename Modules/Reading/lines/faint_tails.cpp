// Specks of noise stand above the dots of a page as often as below them; those of tails hang below.
#include <algorithm>

#include "lines/line_shape.h"
#include "lines/lines.h"

namespace reading {
namespace {

// Blobs that are in no line, from left to right.
class Specks {
public:
    Specks(const Ink &ink, const std::vector<TextLine> &lines) : ink_(ink), used_(ink.blobs.size())
    {
        for (const TextLine &line : lines)
            for (uint32_t blob : line.blobs)
                used_[blob] = true;
        for (uint32_t i = 0; i < ink.blobs.size(); ++i)
            if (!used_[i])
                specks_.push_back(i);
        std::sort(specks_.begin(), specks_.end(), [&](uint32_t a, uint32_t b) { return left_of(a) < left_of(b); });
    }

    bool begin_in(const Box &area) const
    {
        auto speck = first_from(area.left);
        while (speck != specks_.end() && left_of(*speck) < area.right &&
               (ink_.blobs[*speck].box.top < area.top || ink_.blobs[*speck].box.top >= area.bottom))
            ++speck;
        return speck != specks_.end() && left_of(*speck) < area.right;
    }

    // Those that go down from a dot, each near the one before.
    std::vector<uint32_t> take_tail(const Box &dot, int longest, int least)
    {
        constexpr int STEP = 3; // pixels to the next speck
        std::vector<uint32_t> tail;
        int area = 0, foot = dot.bottom;
        for (bool grows = true; grows;) {
            grows = false;
            for (auto speck = first_from(dot.left - dot.width());
                 speck != specks_.end() && left_of(*speck) <= dot.right; ++speck) {
                const Blob &blob = ink_.blobs[*speck];
                if (used_[*speck] || blob.box.top < dot.bottom || blob.box.top > foot + STEP ||
                    blob.box.height() > longest || blob.box.bottom > dot.bottom + longest + STEP)
                    continue;
                used_[*speck] = grows = true;
                tail.push_back(*speck);
                area += blob.area;
                foot = std::max(foot, blob.box.bottom);
            }
        }
        return area < least ? std::vector<uint32_t>() : tail;
    }

private:
    int left_of(uint32_t blob) const { return ink_.blobs[blob].box.left; }
    std::vector<uint32_t>::const_iterator first_from(int x) const
    {
        return std::ranges::lower_bound(specks_, x, {}, [&](uint32_t blob) { return left_of(blob); });
    }

    const Ink &ink_;
    std::vector<bool> used_;
    std::vector<uint32_t> specks_;
};

} // namespace

void find_faint_tails(const Ink &ink, std::vector<TextLine> &lines)
{
    constexpr float DOT = 0.35f, FOOT = 0.2f; // heights of a letter
    struct Dot {
        size_t line;
        Box box;
        int longest; // tail
    };
    std::vector<Dot> dots;
    const std::vector<LineShape> shapes = measure_lines(ink, lines);
    for (size_t i = 0; i < lines.size(); ++i) {
        const float height = float(median_height(ink, lines[i].blobs));
        const auto is_dot = [&](const Box &box) { return float(std::max(box.width(), box.height())) <= DOT * height; };
        const auto is_part_of_letter = [&](const Box &dot) { // thin ones fall to pieces
            return std::ranges::any_of(lines[i].blobs, [&](uint32_t blob) {
                const Box &other = ink.blobs[blob].box;
                return overlap(dot.left, dot.right, other.left, other.right) > 0 && !is_dot(other);
            });
        };
        for (uint32_t blob : lines[i].blobs)
            if (const Box &dot = ink.blobs[blob].box;
                is_dot(dot) &&
                std::abs(float(dot.bottom) - shapes[i].baseline(0.5f * float(dot.left + dot.right))) <= FOOT * height &&
                !is_part_of_letter(dot))
                dots.push_back({i, dot, int(DOT * height)});
    }
    Specks specks(ink, lines);
    const auto below = std::ranges::count_if(dots, [&](const Dot &dot) {
        return specks.begin_in(
            {dot.box.left - dot.box.width(), dot.box.bottom, dot.box.right, dot.box.bottom + dot.longest});
    });
    const auto above = std::ranges::count_if(dots, [&](const Dot &dot) {
        return specks.begin_in({dot.box.left, dot.box.top - dot.longest, dot.box.right + dot.box.width(), dot.box.top});
    });
    // A single pixel is noise where as many stand above the dots as below.
    constexpr int OF_NOISE = 3, OF_CLEAN_PAGES = 1, RARELY = 8;
    const int least = RARELY * above < below ? OF_CLEAN_PAGES : OF_NOISE;
    for (const Dot &dot : dots) {
        const std::vector<uint32_t> tail = specks.take_tail(dot.box, dot.longest, least);
        lines[dot.line].blobs.insert(lines[dot.line].blobs.end(), tail.begin(), tail.end());
    }
}

} // namespace reading
