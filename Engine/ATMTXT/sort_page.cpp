// Puts recognised letters into the order in which a document says them.
//
// Letters arrive line by line as the engines read them. They are cut into lines wherever a line ends or the
// table cell changes, lines are sorted by cell and baseline and gathered into paragraphs by their shape, and the
// letters are written out in that order with the ends of words, lines, paragraphs, cells and zones marked.

#include <algorithm>
#include <map>

#include "ATMTXT/page.h"
#include "output.h"

namespace atm {

namespace {

// The cell whose rectangle holds the letter's centre. One outside all of them goes into the last, but in sorted text it stays where it
// is: it may be of a zone above the table that was deleted.
int find_cell(const Page &page, const LETTER &letter)
{
    const Zone &zone = page.zones[letter.zone];
    if (!zone.table())
        return zone.firstCell;
    const int x = (2 * letter.left + letter.width - 1) / 2, y = (2 * letter.top + letter.height) / 2;
    for (int cell = zone.firstCell; cell <= zone.lastCell; ++cell) {
        const RECT &rect = page.cells[size_t(cell)].rect;
        if (rect.left <= x && x <= rect.right && rect.top <= y && y <= rect.bottom)
            return cell;
    }
    return page.isInOrder ? std::min(zone.firstCell + letter.cell, zone.lastCell) : zone.lastCell;
}

// At least a quarter of the letter, across and down.
bool reaches_into(const LETTER &letter, const RECT &cell)
{
    const int across = std::min<int>(cell.right, letter.left + letter.width) - std::max<int>(cell.left, letter.left);
    const int down = std::min<int>(cell.bottom, letter.top + letter.height) - std::max<int>(cell.top, letter.top);
    return 4 * across >= letter.width && 4 * down >= letter.height;
}

// A cell's border that touches a word leaves its letters together: they go where most of them lie.
void keep_word(const Page &page, LETTER *first, LETTER *end)
{
    if (std::all_of(first, end, [&](const LETTER &letter) { return letter.cell == first->cell; }))
        return;
    std::map<uint16_t, int> letters; // by cell
    for (const LETTER *letter = first; letter != end; ++letter)
        ++letters[letter->cell];
    const uint16_t most = std::max_element(letters.begin(), letters.end(), [](const auto &a, const auto &b) {
                              return a.second < b.second;
                          })->first;
    for (LETTER *letter = first; letter != end; ++letter)
        if (reaches_into(*letter, page.cells[most].rect))
            letter->cell = most;
}

// Letters of a zone that does not exist join the last zone before them.
void settle_cells(Page &page)
{
    uint16_t lastZone = 0;
    for (int i = 0; i < page.letterCount; ++i) {
        LETTER &letter = page.letters[i];
        if (letter.zone >= page.zones.size())
            letter.zone = lastZone;
        lastZone = letter.zone;
        letter.cell = uint16_t(find_cell(page, letter));
    }
    LETTER *const end = page.letters + page.letterCount;
    for (LETTER *first = page.letters, *next; first != end; first = next) {
        for (next = first + 1;
             next != end && !next->spaces && !(next[-1].ends & LETTER_END_LINE) && next->zone == first->zone;)
            ++next;
        keep_word(page, first, next);
    }
}

bool starts_line(const Page &page, int i)
{
    return i == 0 || (page.letters[i - 1].ends & LETTER_END_LINE) || page.letters[i - 1].zone != page.letters[i].zone;
}

// Whether a letter reaches over several lines of which one begins with `beside`.
bool is_initial(const LETTER &letter, const LETTER &beside)
{
    const int right = letter.left + letter.width, middle = beside.top + beside.height / 2;
    return letter.zone == beside.zone && letter.height > 2 * beside.height && beside.left >= right &&
           beside.left - right < letter.height && letter.top <= middle && middle <= letter.top + letter.height;
}

// The first letter of the topmost line beside an initial; -1 when the letter is none.
int line_beside(const Page &page, int initial)
{
    const LETTER *letters = page.letters;
    const bool alone = (letters[initial].ends & LETTER_END_LINE) != 0;
    if (!alone && !is_initial(letters[initial], letters[initial + 1]))
        return -1;
    int top = alone ? -1 : initial + 1;
    auto consider = [&](int line) {
        const bool higher = top < 0 || letters[line].top < letters[top].top;
        if (higher && starts_line(page, line) && is_initial(letters[initial], letters[line]))
            top = line;
    };
    for (int line = initial - 1; line >= 0 && letters[line].zone == letters[initial].zone; --line)
        consider(line);
    for (int line = initial + 1; line < page.letterCount && letters[line].zone == letters[initial].zone; ++line)
        consider(line);
    return top;
}

// An initial belongs to the first of the lines that stand beside it, whichever the engine read it with.
void raise_initials(Page &page)
{
    LETTER *letters = page.letters;
    for (int i = 0; i < page.letterCount; ++i) {
        if (!starts_line(page, i) || page.zones[letters[i].zone].table())
            continue;
        const int line = line_beside(page, i);
        if (line < 0)
            continue;
        letters[i].ends &= uint8_t(~LETTER_END_LINE);
        if (line < i)
            std::rotate(letters + line, letters + i, letters + i + 1);
        else
            std::rotate(letters + i, letters + i + 1, letters + line);
    }
}

// Letters that a host has added know nothing of their row, but those beside them do.
int known_row_line(const Page &page, int i)
{
    const LETTER *letter = page.letters + i, *const last = page.letters + page.letterCount - 1;
    while (!letter->origin && letter != last && !(letter->ends & LETTER_END_LINE) && letter[1].cell == letter->cell)
        ++letter;
    return row_line_of(*letter);
}

void build_lines(Page &page, bool sortedBefore)
{
    std::vector<int> formerCells; // by letter
    for (int i = 0; i < page.letterCount; ++i)
        formerCells.push_back(page.letters[i].cell);
    settle_cells(page);
    page.letters[page.letterCount - 1].ends |= LETTER_END_LINE;
    raise_initials(page);

    std::map<std::pair<int, int>, int> rowLines; // lines ended so far, by zone and top of the table row
    LineBuilder builder(page);
    int rowLine = 0;
    for (int i = 0; i < page.letterCount; ++i) {
        LETTER &letter = page.letters[i];
        const bool table = page.zones[letter.zone].table();
        const std::pair row{int(letter.zone), int(page.cells[letter.cell].rect.top)};
        if (!builder.open()) {
            builder.start(i, letter.cell);
            rowLine = !table ? 0 : sortedBefore ? known_row_line(page, i) : rowLines[row];
        }
        builder.add(i);
        if (table && (letter.ends & LETTER_END_LINE))
            ++rowLines[row];
        if (i + 1 < page.letterCount && page.letters[i + 1].cell != letter.cell)
            letter.ends |= LETTER_END_LINE;
        if (letter.ends & LETTER_END_LINE) {
            page.lines.push_back(builder.close());
            page.lines.back().rowLine = rowLine;
            page.lines.back().formerCell = formerCells[size_t(page.lines.back().firstLetter)];
        }
    }
}

// A cell that a host has joined holds the lines of several: those beside each other become one, and those below follow.
void join_lines_of_cells(Page &page)
{
    const auto isIn = [&](const Line &line, const Line &cell) {
        return line.cell == cell.cell && page.zones[size_t(page.cells[size_t(line.cell)].zone)].table();
    };
    const auto wereApart = [](const Line &line, const Line &other) { // in one cell, however close
        return line.formerCell == other.formerCell && line.rowLine != other.rowLine;
    };
    for (auto first = page.lines.begin(), end = first; first != page.lines.end(); first = end) {
        while (++end != page.lines.end() && isIn(*end, *first) && !wereApart(*end, *first) &&
               2 * (end->baseline - first->baseline) < first->maxHeight)
            ;
        std::stable_sort(first, end, [](const Line &a, const Line &b) { return a.left < b.left; });
        int row = first->rowLine;
        if (first != page.lines.begin() && isIn(*first, first[-1]))
            row = std::max(row, first[-1].rowLine + 1);
        for (auto line = first; line != end; ++line) {
            line->rowLine = row;
            if (line == first)
                continue;
            page.letters[line[-1].lastLetter].ends = 0;
            page.letters[line->firstLetter].spaces = std::max<uint8_t>(page.letters[line->firstLetter].spaces, 1);
        }
    }
}

// Gathers the sorted lines of one cell into paragraphs.
class ParagraphBuilder {
public:
    ParagraphBuilder(Page &page, Cell &cell, int cellIndex, int first, int end)
        : page_(page), cell_(cell), cellIndex_(cellIndex), end_(end)
    {
        open(first, 1);
    }

    void build(bool table)
    {
        bool alone = true; // the first line after a break behind a line is compared with itself
        for (int i = first_; i < end_; ++i) {
            const Line &line = page_.lines[size_t(i)];
            const Line &previous = alone ? line : page_.lines[size_t(i) - 1];
            alone = false;
            switch (table ? Continue : judge(line, previous)) {
            case Continue:
                ++count_;
                right_ = std::max(right_, line.right);
                left_ = std::min(left_, line.left);
                if (rightEdges_.size() < MOST_EDGES)
                    rightEdges_.push_back(line.right);
                break;
            case BreakBefore:
                close(i - 1);
                open(i, 1);
                break;
            case BreakAfter:
                close(i);
                open(i + 1, 0);
                alone = true;
                break;
            }
        }
        close(end_ - 1);
    }

private:
    enum Verdict { Continue, BreakBefore, BreakAfter };
    static constexpr size_t MOST_EDGES = 255;

    void open(int line, int count)
    {
        first_ = line;
        count_ = count;
        rightEdges_.clear();
        if (line < end_) {
            left_ = page_.lines[size_t(line)].left;
            right_ = page_.lines[size_t(line)].right;
        }
    }

    void close(int last)
    {
        if (last < first_)
            return;
        Paragraph paragraph;
        paragraph.firstLine = first_;
        paragraph.lastLine = last;
        paragraph.cell = cellIndex_;
        page_.paragraphs.push_back(paragraph);
        cell_.lastParagraph = int(page_.paragraphs.size()) - 1;
        if (cell_.firstParagraph < 0)
            cell_.firstParagraph = cell_.lastParagraph;
    }

    Verdict judge(const Line &line, const Line &previous) const
    {
        constexpr int STEADY_EDGES = 300, FAR_FROM_EDGE = 100;
        if (&line != &previous && are_rows(page_, previous, line))
            return BreakBefore;
        const int64_t gap = int64_t(previous.minGap) + previous.right;
        if (line.right > right_ && line.firstWord < line.right - gap)
            return BreakBefore;
        if (line.firstWord < right_ - gap) // the first word would have fitted on the line before
            return BreakBefore;
        if (line.right < (left_ + right_) / 2) // a short last line
            return BreakAfter;
        if (rightEdges_.size() >= 2 && variance(rightEdges_) < STEADY_EDGES &&
            std::abs(line.right - mean(rightEdges_)) > FAR_FROM_EDGE)
            return BreakAfter;
        if (count_ >= 3 && std::abs(line.left - previous.left) > 2 * previous.size && !passes_initial(line))
            return BreakBefore;
        if (std::abs(line.size - previous.size) > previous.size / 3)
            return BreakBefore;
        return left_ < line.right && line.left < right_ ? Continue : BreakBefore;
    }

    // The first line below a drop capital, which goes back to the margin.
    bool passes_initial(const Line &line) const
    {
        const Line &first = page_.lines[size_t(first_)];
        const LETTER &initial = page_.letters[first.firstLetter], &next = page_.letters[first.firstLetter + 1];
        return first.lastLetter > first.firstLetter && initial.height > 2 * next.height &&
               std::abs(line.left - initial.left) <= 2 * line.size;
    }

    Page &page_;
    Cell &cell_;
    int cellIndex_, end_;
    int first_ = 0, count_ = 0, left_ = 0, right_ = 0;
    std::vector<int> rightEdges_;
};

void build_paragraphs(Page &page)
{
    size_t line = 0;
    for (size_t c = 0; c < page.cells.size(); ++c) {
        Cell &cell = page.cells[c];
        const size_t first = line;
        while (line < page.lines.size() && page.lines[line].cell == int(c))
            ++line;
        if (line > first)
            ParagraphBuilder(page, cell, int(c), int(first), int(line)).build(page.zones[size_t(cell.zone)].table());
    }
}

std::vector<LETTER> emit_letters(const Page &page)
{
    std::vector<LETTER> sorted;
    sorted.reserve(size_t(page.letterCount));
    for (const Zone &zone : page.zones) {
        const size_t zoneStart = sorted.size();
        for (int c = zone.firstCell; c <= zone.lastCell; ++c) {
            const Cell &cell = page.cells[size_t(c)];
            if (cell.firstParagraph < 0)
                continue;
            for (int p = cell.firstParagraph; p <= cell.lastParagraph; ++p) {
                const Paragraph &paragraph = page.paragraphs[size_t(p)];
                for (int l = paragraph.firstLine; l <= paragraph.lastLine; ++l) {
                    const Line &line = page.lines[size_t(l)];
                    for (int i = line.firstLetter; i <= line.lastLetter; ++i) {
                        LETTER letter = page.letters[i];
                        letter.cell = uint16_t(c - zone.firstCell);
                        letter.origin &= ~(uint32_t(LETTER_ORIGIN_ROW_MASK) << LETTER_ORIGIN_ROW_SHIFT);
                        letter.origin |= uint32_t(line.rowLine & LETTER_ORIGIN_ROW_MASK) << LETTER_ORIGIN_ROW_SHIFT;
                        sorted.push_back(letter);
                    }
                }
                sorted.back().ends |= LETTER_END_PARAGRAPH;
            }
            if (zone.table())
                sorted.back().ends |= LETTER_END_CELL;
        }
        if (sorted.size() > zoneStart)
            sorted.back().ends |= LETTER_END_ZONE;
    }
    if (!sorted.empty())
        sorted.back().ends |= LETTER_END_PAGE;
    return sorted;
}

// A word that is divided at a line end goes on.
bool divides_word(const LETTER &letter) { return (letter.ends & LETTER_END_LINE) && letter.code == CHR_HYPHEN; }

void mark_word_ends(std::vector<LETTER> &letters)
{
    for (size_t i = 0; i < letters.size(); ++i) {
        LETTER &letter = letters[i];
        const bool spaceFollows = i + 1 < letters.size() && letters[i + 1].spaces;
        const bool ends = (letter.ends & LETTER_END_LINE) || spaceFollows;
        if ((letter.ends & LETTER_END_ZONE) || (ends && !divides_word(letter)))
            letter.ends |= LETTER_END_WORD;
    }
}

} // namespace

std::vector<LETTER> sort_page(Page &page)
{
    // Letters that were sorted before stand cell by cell: what their rows looked like only they can tell.
    constexpr int OURS = LETTER_END_PARAGRAPH | LETTER_END_WORD | LETTER_END_ZONE | LETTER_END_PAGE | LETTER_END_CELL;
    const bool sortedBefore = page.letters[page.letterCount - 1].ends & LETTER_END_PAGE;
    page.isInOrder = sortedBefore && std::any_of(page.letters, page.letters + page.letterCount,
                                                 [](const LETTER &letter) { return letter.ends & LETTER_END_ZONE; });
    if (sortedBefore)
        std::for_each_n(page.letters, page.letterCount, [](LETTER &letter) { letter.ends &= uint8_t(~OURS); });
    build_lines(page, sortedBefore);
    std::stable_sort(page.lines.begin(), page.lines.end(), [&](const Line &a, const Line &b) {
        if (a.cell != b.cell)
            return a.cell < b.cell;
        const bool isTable = page.zones[size_t(page.cells[size_t(a.cell)].zone)].table();
        return (isTable || !page.isInOrder) && a.baseline < b.baseline;
    });
    if (sortedBefore)
        join_lines_of_cells(page);
    build_paragraphs(page);
    std::vector<LETTER> sorted = emit_letters(page);
    mark_word_ends(sorted);
    BoldIgazit(sorted.data(), int32_t(sorted.size()));
    return sorted;
}

} // namespace atm
