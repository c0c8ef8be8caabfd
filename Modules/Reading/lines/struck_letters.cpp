// Where ink goes on at both sides of a line, it belongs to a stroke that the line crosses. One that strikes words out crosses many.
#include "lines/struck_letters.h"

#include <algorithm>

namespace reading {

namespace {

enum Sides : uint8_t { NONE = 0, ABOVE = 1, BELOW = 2, BOTH = ABOVE | BELOW };

class TakenLine {
public:
    TakenLine(std::span<const Run> line, const Box &box, std::span<const Run> rest)
        : box_(box), line_(line), rest_(rest), edges_(size_t(box.width()), {box.bottom, box.top})
    {
        for (const Run &run : line)
            for (int x = run.left; x < run.right; ++x) {
                Edges &edges = edges_[size_t(x - box.left)];
                edges.top = std::min(edges.top, run.y);
                edges.bottom = std::max(edges.bottom, run.y + 1);
            }
    }

    // Few letters reach through an underline, and none through a line between two rows. What is no line, but a slice of a picture or
    // the feet of letters that touch, has ink all along its sides.
    bool strikes_out() const
    {
        constexpr int CROSSED = 12, WHITE = 8; // a twelfth of its length, an eighth
        return CROSSED * std::ranges::count(sides_with_ink(BEYOND, SLANT), BOTH) >= box_.width() &&
               WHITE * std::ranges::count(sides_with_ink(0, 0), NONE) >= box_.width();
    }

    void add_strokes(std::vector<Run> &strokes) const
    {
        const std::vector<uint8_t> sides = sides_with_ink(0, SLANT), beside = sides_with_ink(0, 0),
                                   beyond = sides_with_ink(BEYOND, SLANT); // the line's own frayed edges end there
        const auto is_stroke = [&](int x) {
            const size_t column = size_t(x - box_.left);
            return sides[column] == BOTH && beside[column] != NONE && beyond[column] != NONE;
        };
        for (const Run &run : line_)
            for (int x = run.left; x < run.right; ++x) {
                const int from = x;
                while (x < run.right && is_stroke(x))
                    ++x;
                if (x > from)
                    strokes.push_back({run.y, from, x});
            }
    }

private:
    static constexpr int SLANT = 1;  // pixel beside its place, where a stroke may go on
    static constexpr int BEYOND = 1; // pixel: past frayed edges

    struct Edges {
        int top, bottom;
    };

    // For each column, `distance` pixels away from the line. `slant`: how far beside it a stroke may go on.
    std::vector<uint8_t> sides_with_ink(int distance, int slant) const
    {
        std::vector<uint8_t> sides(edges_.size());
        for (auto run = std::ranges::lower_bound(rest_, box_.top - 1 - distance, {}, &Run::y);
             run != rest_.end() && run->y <= box_.bottom + distance; ++run)
            for (int x = std::max(run->left - slant, box_.left); x < std::min(run->right + slant, box_.right); ++x) {
                const Edges &edges = edges_[size_t(x - box_.left)];
                if (run->y == edges.top - 1 - distance)
                    sides[size_t(x - box_.left)] |= ABOVE;
                if (run->y == edges.bottom + distance)
                    sides[size_t(x - box_.left)] |= BELOW;
            }
        return sides;
    }

    const Box box_;
    const std::span<const Run> line_, rest_;
    std::vector<Edges> edges_; // of each column: the line may be slanted
};

} // namespace

std::vector<Run> strokes_under_lines(std::vector<Run> lines, std::span<const Run> rest)
{
    Ink taken;
    add_blobs(taken, std::move(lines));
    std::vector<Run> strokes;
    for (const Blob &blob : taken.blobs)
        if (const TakenLine line(taken.runs_of(blob), blob.box, rest); line.strikes_out())
            line.add_strokes(strokes);
    return strokes;
}

} // namespace reading
