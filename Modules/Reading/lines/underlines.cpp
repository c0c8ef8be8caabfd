// Underlines are longer than any letter, but for those of the raised cents of a price.
#include <algorithm>
#include <climits>

#include "lines/lines.h"

namespace reading {
namespace {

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

} // namespace

std::vector<Box> take_out_rules(Ink &ink)
{
    const int typical = typical_height(ink);
    std::vector<Box> rules = remove_rules(ink, 3 * typical, std::max(4, typical / 4));
    const std::vector<Box> underlines = take_out_underlines_of_cents(ink);
    rules.insert(rules.end(), underlines.begin(), underlines.end());
    return rules;
}

} // namespace reading
