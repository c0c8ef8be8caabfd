// Where the lines of a paragraph stand on the page, for documents that look like it.

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "atm.h"
#include "lines/lines.h"
#include "measures/letter_widths.h"
#include "medians.h"
#include "steps.h"

namespace {

constexpr int TWIPS_PER_POINT = 20;

// Those before the text goes on in another column.
std::span<const TextLine> lines_below_each_other(const std::vector<TextLine> &lines)
{
    size_t count = 1;
    while (count < lines.size() && lines[count].baseline > lines[count - 1].baseline)
        ++count;
    return {lines.data(), count};
}

int line_step(std::span<const TextLine> lines)
{
    std::vector<int> steps;
    for (size_t i = 1; i < lines.size(); ++i)
        steps.push_back(lines[i].baseline - lines[i - 1].baseline);
    return steps.empty() ? 0 : lower_median(steps);
}

// Of the lines to what their text takes in the document's fonts, per cent.
int letter_width(std::span<const TextLine> lines, int size, int resolution)
{
    constexpr int USUAL = 100;
    int64_t onPage = 0, usual = 0; // the latter in thousandths of the letters' size
    for (const TextLine &line : lines) {
        if (!line.gaps.empty() || leads_to_number(line))
            continue;
        onPage += line.right - line.left;
        for (const TextRun &run : line.runs)
            usual += text_width(run.text, run.style);
        if (line.runs.back().text.ends_with(' '))
            usual -= text_width(" ", line.runs.back().style);
        if (line.divided)
            usual += text_width("-", line.runs.back().style);
    }
    const int64_t twips = usual * size * TWIPS_PER_POINT / 1000;
    return twips > 0 ? int(int64_t(PixelsToTwips(int(onPage), resolution)) * 100 / twips) : USUAL;
}

bool stand_apart(const TextParagraph &paragraph)
{
    const bool left = paragraph.alignment == LEFT || paragraph.alignment == JUSTIFIED;
    const TextLine &first = paragraph.lines.front();
    return std::any_of(paragraph.lines.begin(), paragraph.lines.end(), [&](const TextLine &line) {
        return !line.gaps.empty() || leads_to_number(line) ||
               (left && 3 * std::abs(line.left - first.left) > line.height);
    });
}

// Letters that touch the line above are measured too large: no print is higher than its lines, but for headings.
void fit_size(TextParagraph &paragraph, int step)
{
    constexpr size_t FEWEST_LINES = 3;
    constexpr int NEAREST = 85; // lines, per cent of their letters' size
    const int size = paragraph.size(), most = step / TWIPS_PER_POINT;
    if (paragraph.lines.size() < FEWEST_LINES || most < 1 || step * 100 >= NEAREST * size * TWIPS_PER_POINT)
        return;
    for (TextLine &line : paragraph.lines) {
        for (TextRun &run : line.runs)
            run.style.size = std::max(run.style.size * most / size, 1);
    }
}

} // namespace

void part_lines_in_places(std::vector<TextParagraph> &paragraphs)
{
    std::vector<TextParagraph> parted;
    for (TextParagraph &paragraph : paragraphs) {
        const bool apart = stand_apart(paragraph);
        std::vector<TextLine> lines = std::exchange(paragraph.lines, {});
        bool begins = true;
        for (TextLine &line : lines) {
            if (begins)
                parted.push_back(paragraph);
            begins = apart && line.kept && !line.divided;
            parted.back().lines.push_back(std::move(line));
        }
    }
    paragraphs = std::move(parted);
}

void find_place(TextParagraph &paragraph, int resolution)
{
    const std::span<const TextLine> lines = lines_below_each_other(paragraph.lines);
    const auto twips = [resolution](int pixels) { return PixelsToTwips(pixels, resolution); };
    const bool apart = lines.size() == 1 || paragraph.lines.front().kept || // each line begins where it likes
                       paragraph.alignment == RIGHT || paragraph.alignment == CENTRE;
    int left = lines.back().left, right = 0;
    for (const TextLine &line : lines) {
        if (apart || &line != lines.data())
            left = std::min(left, line.left);
        right = std::max(right, line.right);
    }
    TextPlace &place = paragraph.place;
    place.lines = int(lines.size());
    place.margin = twips(paragraph.margin);
    place.left = paragraph.item ? twips(paragraph.margin) + paragraph.leftIndent : twips(left);
    place.right = twips(right);
    place.baseline = twips(lines.front().baseline);
    place.lastBaseline = twips(lines.back().baseline);
    place.linesBehind = int(paragraph.lines.size() - lines.size());
    place.endBehind = place.linesBehind ? twips(paragraph.lines.back().baseline) : 0;
    place.step = twips(line_step(lines));
    fit_size(paragraph, place.step);
    place.letterWidth = letter_width(lines, paragraph.size(), resolution);
    place.firstIndent = twips(lines.front().left) - place.left;
}
