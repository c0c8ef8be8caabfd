// Underlines are longer than any letter, but for those of the raised cents of a price.
#include <algorithm>
#include <climits>

#include "lines/lines.h"
#include "lines/struck_letters.h"

namespace reading {
namespace {

// The arcs of a large 3 hold long runs, too, but lie on more ink than a rule is thick.
bool is_part_of_stroke(const Ink &ink, const Box &rule, int thickness)
{
    const int beyond = std::max(2, thickness + 1 - rule.height());
    int above = 0, below = 0;
    for (const Run &run : ink.runs) {
        const int shared = std::max(0, overlap(run.left, run.right, rule.left, rule.right));
        above += run.y == rule.top - beyond ? shared : 0;
        below += run.y == rule.bottom - 1 + beyond ? shared : 0;
    }
    return 4 * std::max(above, below) > 3 * rule.width();
}

// Takes thin horizontal rules of at least `length` pixels out of the ink, underlines that touch their letters included, and answers
// where they were.
std::vector<Box> remove_rules(Ink &ink, int length, int thickness)
{
    std::vector<Run> bars;
    for (const Blob &blob : ink.blobs)
        std::ranges::copy_if(ink.runs_of(blob), std::back_inserter(bars),
                             [&](const Run &run) { return run.right - run.left >= length; });
    std::sort(bars.begin(), bars.end(), comes_before);
    std::vector<Box> rules; // bars that lie on each other
    for (const Run &bar : bars) {
        const auto below = std::find_if(rules.rbegin(), rules.rend(), [&](const Box &rule) {
            return rule.bottom >= bar.y &&
                   2 * overlap(rule.left, rule.right, bar.left, bar.right) > bar.right - bar.left;
        });
        if (below == rules.rend())
            rules.push_back({bar.left, bar.y, bar.right, bar.y + 1});
        else
            below->add({bar.left, bar.y, bar.right, bar.y + 1});
    }
    std::erase_if(rules, [&](const Box &rule) {
        return rule.height() > thickness || (rule.width() < 2 * length && is_part_of_stroke(ink, rule, thickness));
    });
    if (rules.empty())
        return rules;

    const auto nearRule = [&](const Box &box, int margin) {
        return std::any_of(rules.begin(), rules.end(), [&](const Box &rule) {
            return box.top >= rule.top - margin && box.bottom <= rule.bottom + margin &&
                   overlap(rule.left - length, rule.right + length, box.left, box.right) > 0;
        });
    };
    std::vector<Run> rest, lines; // not of blobs that were taken out: they would come back
    for (const Blob &blob : ink.blobs)
        for (const Run &run : ink.runs_of(blob)) {
            const bool isOfRule =
                run.right - run.left >= length / 3 && nearRule({run.left, run.y, run.right, run.y + 1}, 1);
            (isOfRule ? lines : rest).push_back(run);
        }
    std::sort(rest.begin(), rest.end(), comes_before);
    const std::vector<Run> strokes = strokes_under_lines(std::move(lines), rest);
    rest.insert(rest.end(), strokes.begin(), strokes.end());
    ink = {};
    add_blobs(ink, std::move(rest));
    // What is left of their frayed edges and slanted ends.
    std::erase_if(ink.blobs, [&](const Blob &blob) {
        const bool flat = blob.box.height() <= thickness && blob.box.width() >= 3 * blob.box.height();
        return (flat || blob.box.height() <= 2) && nearRule(blob.box, thickness);
    });
    return rules;
}

// Two figures stand on a short flat stroke side by side and end the price, a taller one before them reaches further down, and
// nothing is close below, as in a fraction. `boxes`: of all blobs, from left to right.
bool is_underline_of_cents(const Box &rule, const std::vector<Box> &boxes)
{
    constexpr float CLOSE = 0.4f, DOWN = 0.1f; // heights of a figure
    constexpr float WHOLE = 0.75f;             // of the stroke
    Box cents;
    int figures = 0, below = INT_MAX;
    bool isRaised = false;
    for (auto box = std::ranges::lower_bound(boxes, rule.left - 2 * rule.width(), {}, &Box::left);
         box != boxes.end() && box->left < rule.right + rule.width(); ++box) {
        const auto is_within = [height = float(box->height())](int distance, float reach) {
            return float(distance) < reach * height;
        };
        if (box->right <= rule.left) {
            isRaised |= box->top < rule.top && !is_within(box->bottom - rule.bottom, DOWN) &&
                        is_within(rule.left - box->right, 1);
        } else if (box->left >= rule.right) {
            if (box->top < rule.bottom && 4 * (rule.top - box->bottom) < rule.width() &&
                is_within(box->left - rule.right, CLOSE))
                return false;
        } else if (box->top >= rule.bottom) {
            below = std::min(below, box->top - rule.bottom);
        } else if (box->bottom <= rule.top && is_within(rule.top - box->bottom, CLOSE)) {
            cents.add(*box);
            ++figures;
        }
    }
    return isRaised && figures == 2 && float(cents.width()) > WHOLE * float(rule.width()) &&
           float(below) > CLOSE * float(cents.height());
}

// Such an underline is as short as a dash: it is none of the letters and no line of its own. Answers where such ones were.
std::vector<Box> take_out_underlines_of_cents(Ink &ink)
{
    constexpr int FLAT = 5; // times as wide as high
    std::vector<Box> boxes, underlines;
    for (const Blob &blob : ink.blobs)
        boxes.push_back(blob.box);
    std::ranges::sort(boxes, {}, &Box::left);
    std::erase_if(ink.blobs, [&](const Blob &blob) {
        const bool isUnderline = blob.box.width() >= FLAT * blob.box.height() && is_underline_of_cents(blob.box, boxes);
        if (isUnderline)
            underlines.push_back(blob.box);
        return isUnderline;
    });
    return underlines;
}

// The lower side of a frame: from one of its ends at least an upright one rises past the line. Faint ones may be missing.
bool is_of_frame(const Bitmap &page, const Box &rule, const Box &line)
{
    constexpr int ABOVE = 3, BESIDE = 3; // pixels
    const auto has_ink = [&](int x, int y) {
        return !find_ink(page, {x - BESIDE, y, x + BESIDE + 1, y + 1}).blobs.empty();
    };
    const auto rises_at = [&](int x) { return has_ink(x, rule.top - ABOVE) && has_ink(x, line.top - ABOVE); };
    return rises_at(rule.left) || rises_at(rule.right - 1);
}

} // namespace

std::vector<Box> take_out_rules(Ink &ink)
{
    const int typical = typical_height(ink);
    std::vector<Box> rules = remove_rules(ink, 3 * typical, std::max(4, typical / 4));
    const std::vector<Box> underlines = take_out_underlines_of_cents(ink);
    rules.insert(rules.end(), underlines.begin(), underlines.end());
    return rules;
}

std::vector<Box> underlines_below(const Bitmap &page, const Box &zone, const Ink &ink,
                                  const std::vector<TextLine> &lines)
{
    constexpr int BESIDE = 5; // a frame leaves more than a fifth of a letter's height beside the text
    if (lines.empty())
        return {};
    const int height = typical_height(ink);
    Ink below = find_ink(page, {zone.left - height, zone.bottom, zone.right + height, zone.bottom + height});
    std::vector<Box> rules = remove_rules(below, 3 * height, std::max(4, height / 4));
    std::erase_if(rules, [&](const Box &rule) {
        return std::ranges::none_of(lines, [&](const TextLine &line) {
            return BESIDE * std::abs(rule.left - line.box.left) < height &&
                   BESIDE * std::abs(rule.right - line.box.right) < height && rule.top - line.box.bottom < height &&
                   !is_of_frame(page, rule, line.box);
        });
    });
    return rules;
}

} // namespace reading
