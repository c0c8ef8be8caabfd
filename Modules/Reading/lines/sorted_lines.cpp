// A line that is read by itself has to hold all of its letters, and none of another line.
#include <algorithm>

#include "lines/line_shape.h"
#include "lines/lines.h"

namespace reading {
namespace {

float middle(const Box &box) { return 0.5f * float(box.left + box.right); }

void add(const Ink &ink, uint32_t blob, TextLine &line)
{
    const auto place = std::find_if(line.blobs.begin(), line.blobs.end(), [&](uint32_t other) {
        return ink.blobs[other].box.left > ink.blobs[blob].box.left;
    });
    line.blobs.insert(place, blob);
    line.box.add(ink.blobs[blob].box);
}

// Whether a blob stands in a gap of that line.
bool lies_within(const Ink &ink, const Box &box, const TextLine &line, const LineShape &shape)
{
    constexpr float ABOVE = 1.15f, BELOW = 0.35f; // heights of a capital
    const float away = 0.5f * float(box.top + box.bottom) - shape.baseline(middle(box));
    return away > -ABOVE * shape.capital && away < BELOW * shape.capital &&
           float(box.height()) < ABOVE * shape.capital &&
           std::none_of(line.blobs.begin(), line.blobs.end(), [&](uint32_t other) {
               const Box &letter = ink.blobs[other].box;
               return 2 * overlap(box.left, box.right, letter.left, letter.right) >
                      std::min(box.width(), letter.width());
           });
}

// Lines among blobs that were given to others, above or below which they stand.
std::vector<TextLine> find_lost_lines(Ink &ink, const std::vector<uint32_t> &lost)
{
    Ink rest{std::move(ink.runs), {}};
    for (uint32_t blob : lost)
        rest.blobs.push_back(ink.blobs[blob]);
    std::vector<TextLine> lines = find_lines(rest);
    ink.runs = std::move(rest.runs);
    std::vector<uint32_t> places = lost; // where some were cut in two, there are more now
    for (size_t i = 0; i < rest.blobs.size(); ++i) {
        if (i < lost.size()) {
            ink.blobs[lost[i]] = rest.blobs[i];
            continue;
        }
        places.push_back(uint32_t(ink.blobs.size()));
        ink.blobs.push_back(rest.blobs[i]);
    }
    for (TextLine &line : lines)
        for (std::vector<uint32_t> *blobs : {&line.blobs, &line.dropCapital})
            for (uint32_t &blob : *blobs)
                blob = places[blob];
    return lines;
}

// Small print beside a title may have been taken for its dots and accents.
void part_rows(Ink &ink, std::vector<TextLine> &lines)
{
    constexpr float ABOVE = 1.25f, BELOW = 0.4f; // heights of a capital
    constexpr size_t ENOUGH_TO_TELL = 6;
    const std::vector<LineShape> shapes = measure_lines(ink, lines);
    std::vector<uint32_t> lost;
    for (size_t i = 0; i < lines.size(); ++i) {
        const auto first = std::stable_partition(lines[i].blobs.begin(), lines[i].blobs.end(), [&](uint32_t blob) {
            const Box &box = ink.blobs[blob].box;
            const float baseline = shapes[i].baseline(middle(box));
            return float(box.bottom) > baseline - ABOVE * shapes[i].capital &&
                   float(box.top) < baseline + BELOW * shapes[i].capital;
        });
        if (lines[i].blobs.end() - first < long(ENOUGH_TO_TELL))
            continue;
        lost.insert(lost.end(), first, lines[i].blobs.end());
        lines[i].blobs.erase(first, lines[i].blobs.end());
        lines[i].box = {};
        for (uint32_t blob : lines[i].blobs)
            lines[i].box.add(ink.blobs[blob].box);
    }
    if (lost.empty())
        return;
    for (TextLine &line : find_lost_lines(ink, lost)) {
        const auto below = std::find_if(lines.begin(), lines.end(),
                                        [&](const TextLine &other) { return other.box.bottom > line.box.bottom; });
        lines.insert(below, std::move(line));
    }
}

// Quotation marks, and letters beside a taller line, may have been found as a line of their own.
void join_pieces(const Ink &ink, std::vector<TextLine> &lines)
{
    constexpr float LOW = 0.6f;
    const std::vector<LineShape> shapes = measure_lines(ink, lines);
    for (size_t i = 0; i < lines.size(); ++i) {
        std::vector<uint32_t> stay;
        std::vector<std::pair<uint32_t, size_t>> go;
        for (uint32_t blob : lines[i].blobs) {
            const Box &box = ink.blobs[blob].box;
            size_t home = 0;
            while (home < lines.size() && (home == i || lines[home].blobs.size() <= lines[i].blobs.size() ||
                                           !lies_within(ink, box, lines[home], shapes[home])))
                ++home;
            if (home < lines.size())
                go.emplace_back(blob, home);
            if (home == lines.size() || float(box.height()) > LOW * shapes[i].capital)
                stay.push_back(blob);
        }
        if (go.size() < lines[i].blobs.size()) // only what is no letter of this line
            std::erase_if(
                go, [&](const auto &one) { return std::find(stay.begin(), stay.end(), one.first) != stay.end(); });
        else
            stay.clear();
        for (const auto &[blob, home] : go)
            add(ink, blob, lines[home]);
        lines[i].blobs = std::move(stay);
    }
}

} // namespace

void sort_out(Ink &ink, std::vector<TextLine> &lines)
{
    constexpr int THIN = 10; // times as high as wide
    part_rows(ink, lines);
    join_pieces(ink, lines);
    std::erase_if(lines, [&](const TextLine &line) { // strokes of a frame, or of a next column
        return line.dropCapital.empty() && std::all_of(line.blobs.begin(), line.blobs.end(), [&](uint32_t blob) {
                   const Box &box = ink.blobs[blob].box;
                   return box.height() > THIN * box.width();
               });
    });
}

} // namespace reading
