// How the lines of a block are aligned: left, right, at the decimal point or in the middle.
//
// Text is measured by the ends of its lines. In a column of numbers only digits count: signs, brackets and footnotes
// hang out of it.
#include <algorithm>
#include <cstdlib>

#include "Ground/stop_point.h"
#include "Letters/tables/text_page.h"
#include "chr.h"
#include "qvkit/stats.h"

namespace letters {

namespace {

constexpr int ALIGNED = 9; // pixels of mean deviation

struct TextLine {
    int first, last; // words
};

// Reading order: lines from the top, their words from the left.
std::vector<TextLine> sort_words(const TextPage &page, TextBlock &block)
{
    std::vector<int> &words = block.words;
    const auto rect = [&](int i) -> const RECT & { return page.word(i).rect; };
    std::stable_sort(words.begin(), words.end(), [&](int a, int b) { return rect(a).top < rect(b).top; });
    std::vector<TextLine> lines;
    for (auto start = words.begin(); start != words.end();) {
        int64_t bottoms = 0, count = 0;
        auto end = start;
        for (; end != words.end() && (count == 0 || rect(*end).top < bottoms / count); ++end, ++count)
            bottoms += rect(*end).bottom;
        std::stable_sort(start, end, [&](int a, int b) { return rect(a).left < rect(b).left; });
        lines.push_back({*start, end[-1]});
        start = end;
    }
    return lines;
}

class AlignmentMeter {
public:
    AlignmentMeter(const TextPage &page, TextBlock &block) : page_(page), block_(block), lines_(sort_words(page, block))
    {
        block.alignment = 0;
        block.leftEdge = block.rightEdge = block.centre = -1;
    }

    void measure()
    {
        if (block_.isText())
            measure_text();
        else
            measure_numbers();
    }

private:
    struct Trim {
        int low, high; // percent
    };

    // The common place of the samples; false where they are scattered.
    static bool common(const CMean &samples, Trim trim, int &place)
    {
        int deviation = 0, count = 0;
        place = samples.GetDisp(trim.low, 0, trim.high, 0, deviation, count);
        return count > 0 && deviation < ALIGNED;
    }

    void set(const CMean &samples, Trim trim, int TextBlock::*edge, Alignment flag)
    {
        int place;
        if (!common(samples, trim, place))
            return;
        block_.*edge = place;
        block_.alignment |= flag;
    }

    const Word &first(const TextLine &line) const { return page_.word(line.first); }
    const Word &last(const TextLine &line) const { return page_.word(line.last); }
    int middle(const TextLine &line) const { return (first(line).rect.left + last(line).rect.right) / 2; }
    bool few_words(int perLine) const { return int(block_.words.size()) <= perLine * int(lines_.size()); }

    void measure_text()
    {
        CMean lefts, rights, middles;
        for (const TextLine &line : lines_) {
            lefts.Add(first(line).rect.left);
            rights.Add(last(line).rect.right);
            if (few_words(3))
                middles.Add(middle(line));
        }
        set(lefts, {0, 20}, &TextBlock::leftEdge, ALIGNED_LEFT);
        set(rights, {30, 0}, &TextBlock::rightEdge, ALIGNED_RIGHT);
        set(middles, {15, 15}, &TextBlock::centre, ALIGNED_CENTRE);
    }

    void measure_numbers()
    {
        if (few_words(2))
            measure_points();
        measure_digits<true>({0, 15}, &TextBlock::leftEdge, ALIGNED_LEFT);
        measure_digits<false>({15, 0}, &TextBlock::rightEdge, ALIGNED_RIGHT);
    }

    void measure_points()
    {
        CMean middles, points;
        int separated = 0;
        for (const TextLine &line : lines_) {
            middles.Add(middle(line));
            const Word &a = first(line), &b = last(line);
            const bool useLast = int64_t(b.alphabetic) * a.letterCount <= int64_t(a.alphabetic) * b.letterCount;
            const Word &number = useLast ? b : a;
            const LETTER *start = &page_.first_letter(number), *letter = start + number.letterCount;
            while (letter > start && !is_separator(letter[-1].code))
                --letter;
            separated += letter > start;
            points.Add(letter > start ? letter[-1].left + letter[-1].width : number.rect.left - block_.unit / 2);
        }
        if (2 * separated >= int(lines_.size()))
            set(points, {10, 10}, &TextBlock::centre, ALIGNED_AT_POINT);
        else
            set(middles, {15, 15}, &TextBlock::centre, ALIGNED_CENTRE);
    }

    // The edge of the digits. Where some lines begin (or end) with something else, all are measured again: each by its
    // outer letter or the one beside it, whichever is nearer to the edge of the others.
    template <bool LEFT>
    void measure_digits(Trim trim, int TextBlock::*edge, Alignment flag)
    {
        const auto outer = [&](const TextLine &line) -> const Word & { return LEFT ? first(line) : last(line); };
        const auto place_of = [](const LETTER &l) { return LEFT ? l.left : l.left + l.width; };
        const auto letter_of = [&](const Word &w) { return LEFT ? &page_.first_letter(w) : &page_.last_letter(w); };
        CMean digits;
        int found = 0;
        for (const TextLine &line : lines_)
            if (const Word &word = outer(line); ChrIsDigit(letter_of(word)->code)) {
                digits.Add(LEFT ? word.rect.left : word.rect.right);
                ++found;
            }
        int place = 0;
        const bool aligned = common(digits, trim, place);
        if (found == int(lines_.size()) || (found > 0 && !aligned)) {
            set(digits, trim, edge, flag);
            return;
        }
        CMean all;
        for (const TextLine &line : lines_) {
            const Word &word = outer(line);
            const LETTER *letter = letter_of(word);
            int at = LEFT ? word.rect.left : word.rect.right;
            if (word.letterCount > 1 && !ChrIsDigit(letter->code)) {
                const int beside = place_of(letter[LEFT ? 1 : -1]);
                if (found == 0 || std::abs(beside - place) < std::abs(at - place))
                    at = beside;
            }
            all.Add(at);
        }
        set(all, trim, edge, flag);
    }

    const TextPage &page_;
    TextBlock &block_;
    const std::vector<TextLine> lines_;
};

} // namespace

void measure_alignment(TextPage &page, TextBlock &block) { AlignmentMeter(page, block).measure(); }

void measure_alignment(TextPage &page)
{
    for (const int i : page.order)
        if (page.block(i).candidate) {
            stop_point();
            measure_alignment(page, page.block(i));
        }
}

namespace {

// Whether a column of short lines stands beside the block, from its first line to its last. Then the block is a column
// of a table, too, with sentences in its cells.
bool stands_beside_cells(const TextPage &page, const TextBlock &block)
{
    const RECT &rect = block.rect;
    const auto has_cells = [](const TextBlock &b) { return b.candidate && b.wordCount <= 3 * b.lines; };
    return std::any_of(page.order.begin(), page.order.end(), [&](int i) {
        const TextBlock &first = page.block(i);
        if (!has_cells(first) || OverlapAcross(first.rect, rect) ||
            std::abs(first.rect.top - rect.top) > 2 * block.unit)
            return false;
        int lines = 0, bottom = 0;
        for (const int k : page.order) {
            const TextBlock &cells = page.block(k);
            if (!OverlapDown(cells.rect, rect) || !OverlapAcross(cells.rect, first.rect))
                continue;
            if (!has_cells(cells))
                return false;
            lines += cells.lines;
            bottom = std::max(bottom, cells.rect.bottom);
        }
        return lines >= 3 && 3 * lines <= 4 * block.lines && bottom >= rect.bottom - Height(rect) / 4;
    });
}

// Whether the block is the last line of running text above it, and no head of a table.
bool ends_paragraph(const TextPage &page, const TextBlock &block)
{
    return block.lines == 1 && block.left < 0 && block.right < 0 &&
           std::any_of(block.above.begin(), block.above.end(), [&](int i) {
               const TextBlock &text = page.block(i);
               return !text.candidate && text.lines > 1 && block.rect.top - text.rect.bottom < block.unit &&
                      std::abs(text.rect.left - block.rect.left) < block.unit;
           });
}

} // namespace

// What fills the width of the page, and paragraphs: aligned lines of many words, few of which begin a sentence.
void drop_running_text(TextPage &page)
{
    for (const int i : page.order) {
        TextBlock &block = page.block(i);
        const int lines = block.lines, words = block.wordCount, capitals = block.capitalLines;
        const bool fillsPage =
            block.rect.left - 4 * block.unit < page.textLeft && block.rect.right + 4 * block.unit > page.textRight;
        const bool paragraph = block.isText() && block.alignment & (ALIGNED_LEFT | ALIGNED_RIGHT) && lines >= 4 &&
                               (words > 10 * lines || (words > 5 * lines && capitals < .6 * (lines + 1)) ||
                                (words > 1.8 * lines && capitals <= .52 * (lines + 1)));
        if (block.candidate &&
            (fillsPage || (paragraph && !stands_beside_cells(page, block)) || ends_paragraph(page, block)))
            block.candidate = false;
    }
}

} // namespace letters
