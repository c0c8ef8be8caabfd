// Which paragraphs are parts of one.
//
// A paragraph goes on in the next one when its last line is full or its sentence unfinished and the next one begins
// in the middle of a sentence; captions and headlines of another size may stand between the two.

#include <algorithm>
#include <cstdlib>
#include <span>
#include <utility>

#include "chr.h"
#include "lines/lines.h"
#include "rects.h"
#include "steps.h"

namespace {

bool ends_in_sentence(const TextLine &line) { return ChrIsAlNum(line.last) || is_any_of(line.last, u",-–—&"); }

// The next line's first word would not have fitted.
bool is_full(const TextParagraph &paragraph, const TextLine &next)
{
    int edge = paragraph.room;
    if (paragraph.lines.size() > 1) {
        edge = 0;
        for (const TextLine &line : paragraph.lines)
            edge = std::max(edge, line.right);
    }
    return paragraph.lines.back().right + next.firstWord > edge;
}

// What lies between two paragraphs: nothing, the end of a column, a table, or text of another kind.
enum class Between { Nothing, Column, Table, Text };

bool is_typewritten(const TextParagraph &paragraph)
{
    constexpr int FIXED_PITCH = 2; // the first such font
    return paragraph.lines.front().runs.front().style.font >= FIXED_PITCH;
}

// Page numbers, programs, and sentences that the page leaves space above are texts of their own.
bool stands_alone(const TextParagraph &next, const TextParagraph &paragraph, Between between)
{
    return is_number(next.lines.front()) || (is_row(next.lines.front()) && is_row(paragraph.lines.back())) ||
           is_typewritten(next) != is_typewritten(paragraph) ||
           (between == Between::Nothing && next.apart && ChrIsUpper(next.lines.front().first));
}

bool goes_on_in(const TextParagraph &paragraph, const TextParagraph &next, Between between)
{
    constexpr int TWIPS_PER_POINT = 20;
    const bool nearby = between < Between::Table;
    const TextLine &last = paragraph.lines.back(), &first = next.lines.front();
    const int size = paragraph.size(), nextSize = next.size();
    const bool small = ChrIsLower(first.first) != 0 || is_any_of(first.first, u"&");
    if (last.stopsShort || stands_alone(next, paragraph, between) || !share_ground(last, first) ||
        (between == Between::Nothing && ends_program_line(last, first, paragraph.room)))
        return false;
    if (between == Between::Nothing && small && first.hangs)
        return true;
    const bool sameSize =
        similar_size(size, nextSize) || (nearby && small && 4 * std::abs(size - nextSize) <= nextSize);
    if (!sameSize || is_item(first) || paragraph.lines.front().kept || first.kept)
        return false;
    if (last.divided) // "Smith-" may go on with "Jones"
        return small || (nearby && ChrIsUpper(first.first) && look_alike(paragraph, next));
    const bool several = paragraph.lines.size() > 1 || (between == Between::Nothing && is_item(last));
    if (!ends_in_sentence(last) || !(several || (nearby && look_alike(paragraph, next))))
        return false;
    const bool full = is_full(paragraph, first);
    if (!several && !full && is_any_of(last.last, u","))
        return false; // "Sehr geehrte Frau Klein,"
    if (!full && between != Between::Nothing && has_label(paragraph.lines.front()))
        return false; // of a table, which parts it from the text below
    if (small)
        return full || several || next.lines.size() > 1;
    const bool letter = ChrIsUpper(first.first) || ChrIsDigit(first.first);
    return nearby && letter && full && several && (ChrIsLower(last.last) || is_any_of(last.last, u",")) &&
           (first.hangs || next.firstIndent < nextSize * TWIPS_PER_POINT / 2) && look_alike(paragraph, next);
}

// A paragraph of a page; none: no block.
struct Place {
    TextBlock *block = nullptr;
    size_t paragraph = 0;
};

// A text between the two has the better claim when it is unfinished, too: it may follow a heading in smaller letters.
bool is_rest_of_nearer_text(const std::vector<TextBlock> &page, size_t block, size_t found, const TextParagraph &rest)
{
    for (size_t b = block + 1; b < found; ++b) {
        if (!page[b].paragraphs.empty() && goes_on_in(page[b].paragraphs.back(), rest, Between::Column))
            return true;
    }
    return false;
}

// Where the last paragraph of a block goes on in a later block. Captions, headlines and quotations may come before the
// rest, but what stands below text of another kind is a footer, or a text of its own.
Place continuation(std::vector<TextBlock> &page, size_t block)
{
    const TextParagraph &paragraph = page[block].paragraphs.back();
    Between between = Between::Column;
    for (size_t b = block + 1; b < page.size(); ++b) {
        if (between == Between::Text && OverlapAcross(page[block].rect, page[b].rect))
            return {};
        if (!page[b].rows.empty())
            between = std::max(between, Between::Table);
        for (size_t p = 0; p < page[b].paragraphs.size(); ++p) { // none in pictures and tables
            const TextParagraph &next = page[b].paragraphs[p];
            if (goes_on_in(paragraph, next, between))
                return is_rest_of_nearer_text(page, block, b, next) ? Place{} : Place{&page[b], p};
            if (similar_size(paragraph.size(), next.size()))
                return {};
            between = Between::Text;
        }
    }
    return {};
}

// Lines that run around a quotation or a picture are narrower than those below it: in one frame all would be as narrow. A single
// line may be indented; the last one of a text ends where it likes.
bool are_as_wide(std::span<const TextLine> above, std::span<const TextLine> below)
{
    constexpr size_t FEW = 4;                   // lines next to where the text goes on
    constexpr int SAME = 8, OF_SINGLE_LINE = 2; // an eighth of the narrower one, half of the wider one
    above = above.last(std::min(FEW, above.size()));
    below = below.first(std::min(FEW, below.size()));
    const auto sides = [](std::span<const TextLine> lines) {
        return std::pair(std::ranges::min(lines, {}, &TextLine::left).left,
                         std::ranges::max(lines, {}, &TextLine::right).right);
    };
    const auto [left, right] = sides(above);
    const auto [leftBelow, rightBelow] = sides(below);
    const auto [narrower, wider] = std::minmax({right - left, rightBelow - leftBelow});
    const int most = above.size() > 1 && below.size() > 1 ? narrower / SAME : wider / OF_SINGLE_LINE;
    const bool endsText = below.size() == 1 && rightBelow < right;
    return std::abs(left - leftBelow) <= most && (endsText || std::abs(right - rightBelow) <= most);
}

// Where blocks keep their places, text goes on right below itself or through columns that it fills.
bool may_hold_rest(const TextBlock &next, size_t rest, const TextBlock &block, const std::vector<TextBlock> &page)
{
    if (next.text || block.text)
        return next.text == block.text;
    const RECT between{std::max(block.rect.left, next.rect.left), block.rect.bottom,
                       std::min(block.rect.right, next.rect.right), next.rect.top};
    return between.left < between.right && between.top <= between.bottom &&
           are_as_wide(block.paragraphs.back().lines, next.paragraphs[rest].lines) &&
           std::none_of(page.begin(), page.end(), [&](const TextBlock &other) {
               return &other != &block && &other != &next && Overlap(other.rect, between);
           });
}

void join_within(std::vector<TextParagraph> &paragraphs)
{
    for (size_t p = 0; p + 1 < paragraphs.size();) {
        if (goes_on_in(paragraphs[p], paragraphs[p + 1], Between::Nothing)) {
            append(paragraphs[p], paragraphs[p + 1]);
            paragraphs.erase(paragraphs.begin() + std::ptrdiff_t(p) + 1);
        } else {
            ++p;
        }
    }
}

// A few lines in the letters of the page's text, without a sentence: a title may have as many.
bool is_address(const TextParagraph &paragraph, int usualSize)
{
    constexpr size_t FEWEST_LINES = 3, MOST_LINES = 8, LONGEST = 30; // letters
    const auto &lines = paragraph.lines;
    if (std::any_of(lines.begin(), lines.end(), [](const TextLine &line) { return text_of(line).size() > LONGEST; }))
        return false;
    return lines.size() >= FEWEST_LINES && lines.size() <= MOST_LINES && similar_size(paragraph.size(), usualSize) &&
           !lines.back().runs.front().style.bold && !is_any_of(lines.back().last, u".?!:;,”\"");
}

// Of the longest text.
int usual_size(const std::vector<TextBlock> &page)
{
    const auto lines = [](const TextBlock &block) {
        size_t count = 0;
        for (const TextParagraph &paragraph : block.paragraphs)
            count += paragraph.lines.size();
        return count;
    };
    const auto longest = std::max_element(page.begin(), page.end(),
                                          [&](const TextBlock &a, const TextBlock &b) { return lines(a) < lines(b); });
    return longest == page.end() ? 0 : longest->size();
}

} // namespace

void keep_lines_that_begin_anew(TextParagraph &paragraph)
{
    constexpr size_t LONGEST = 40; // letters
    auto &lines = paragraph.lines;
    const auto beginsAnew = [](const TextLine &line) { return ChrIsUpper(line.first) || ChrIsDigit(line.first); };
    const auto isLong = [](const TextLine &line) { return line.divided || text_of(line).size() > LONGEST; };
    if (!std::all_of(lines.begin() + 1, lines.end(), beginsAnew) || std::any_of(lines.begin(), lines.end(), isLong))
        return;
    for (size_t i = 0; i + 1 < lines.size(); ++i)
        lines[i].kept = true;
}

void join_paragraphs(std::vector<TextBlock> &page, int resolution, Blocks blocks)
{
    const int usualSize = usual_size(page);
    for (TextBlock &block : page) {
        join_within(block.paragraphs);
        for (TextParagraph &paragraph : block.paragraphs) {
            if (blocks == Blocks::FLOW && is_address(paragraph, usualSize))
                keep_lines_that_begin_anew(paragraph);
        }
        if (blocks == Blocks::IN_PLACE) {
            std::for_each(block.paragraphs.begin(), block.paragraphs.end(), keep_lines_that_begin_anew);
            part_lines_in_places(block.paragraphs);
        }
    }
    find_indents(page, resolution, blocks);
    for (size_t b = 0; b < page.size(); ++b) {
        auto &paragraphs = page[b].paragraphs;
        while (!paragraphs.empty()) {
            const auto [next, rest] = continuation(page, b);
            if (!next || (blocks == Blocks::IN_PLACE && !may_hold_rest(*next, rest, page[b], page)))
                break;
            append(paragraphs.back(), next->paragraphs[rest]);
            next->paragraphs.erase(next->paragraphs.begin() + std::ptrdiff_t(rest));
            next->continues |= rest == 0;
            if (!next->paragraphs.empty())
                break;
            if (blocks == Blocks::IN_PLACE && !next->text) // it stands there as well
                page[b].rect = Hull(page[b].rect, next->rect);
        }
    }
}
