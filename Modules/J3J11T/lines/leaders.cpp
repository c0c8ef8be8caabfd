// Dots that lead to a page number or a price.
//
// A page fills the line with them; a document keeps one sign for all, which each writer sets in its own way.

#include <algorithm>

#include "chr.h"
#include "lines.h"

namespace {

constexpr size_t FEWEST_DOTS = 7; // fewer may end a sentence
constexpr const char *FEW_DOTS = " ..... ";

struct Stretch {
    size_t start, end;
    std::string text = {}; // instead of what stands there
};

// With the spaces around it. The full stop of an abbreviation before it stays: "Letters etc. ........ 9"
Stretch find_leader(const std::string &text, size_t from)
{
    while ((from = text.find('.', from)) != text.npos) {
        const size_t end = std::min(text.find_first_not_of(". ", from), text.size());
        if (size_t(std::count(text.begin() + std::ptrdiff_t(from), text.begin() + std::ptrdiff_t(end), '.')) <
            FEWEST_DOTS) {
            from = end;
            continue;
        }
        if (from > 0 && text[from - 1] != ' ' && text.compare(from, 4, ". ..") == 0)
            ++from;
        while (from > 0 && text[from - 1] == ' ')
            --from;
        return {from, end};
    }
    return {text.size(), text.size()};
}

void replace(TextLine &line, const Stretch &stretch)
{
    const size_t length = stretch.end - stretch.start;
    size_t before = 0;
    bool written = false;
    for (TextRun &run : line.runs) {
        const size_t size = run.text.size(), start = std::clamp(stretch.start, before, before + size) - before,
                     end = std::clamp(stretch.end, before, before + size) - before;
        before += size;
        if (start == end)
            continue;
        run.text.replace(start, end - start, written ? "" : stretch.text);
        written = true;
    }
    std::erase_if(line.runs, [](const TextRun &run) { return run.text.empty(); });
    for (TextMark &mark : line.marks) {
        if (mark.at >= stretch.end)
            mark.at -= length - stretch.text.size();
        else
            mark.at = std::min(mark.at, stretch.start + stretch.text.size());
    }
}

std::vector<Stretch> find_leaders(const std::string &text)
{
    std::vector<Stretch> leaders;
    for (Stretch next = find_leader(text, 0); next.start < next.end; next = find_leader(text, next.end))
        leaders.push_back(next);
    return leaders;
}

} // namespace

bool ends_in_dots(const TextLine &line)
{
    constexpr std::string_view DOTS = ".......";
    std::string text = text_of(line);
    std::erase(text, ' ');
    return text.size() > DOTS.size() && text.ends_with(DOTS);
}

bool leads_to_number(const TextLine &line)
{
    if (ends_in_dots(line)) // the number got lost
        return true;
    if (!ChrIsDigit(line.last) && !is_any_of(line.last, u"ivxlc"))
        return false;
    const std::string text = text_of(line);
    const size_t dots = text.rfind("...."), word = text.rfind(' ');
    const bool oneWord = word == text.npos || word <= dots + 4;
    const bool leader = dots != text.npos && (oneWord || text.find_first_not_of("0123456789., -", dots) == text.npos);
    return leader || (line.lastApart && ChrIsDigit(line.last));
}

void make_blanks_of_dots(TextLine &line)
{
    std::vector<Stretch> blanks = find_leaders(text_of(line));
    if (blanks.size() < 2)
        return;
    const std::vector<TextGap> spaces = line.spaces;
    line.gaps.clear();
    for (size_t i = blanks.size(); i-- > 0;) {
        Stretch &blank = blanks[i];
        const auto behind =
            std::find_if(spaces.begin(), spaces.end(), [&](const TextGap &gap) { return gap.at == blank.end; });
        const auto before =
            std::find_if(spaces.begin(), spaces.end(), [&](const TextGap &gap) { return gap.at > blank.start; });
        blank.text = {' ', BLANK, ' '};
        replace(line, blank);
        for (TextGap &gap : line.gaps)
            gap.at -= blank.end - blank.start - blank.text.size();
        line.gaps.insert(line.gaps.begin(), {blank.start + 1, behind == spaces.end() ? line.right : behind->from,
                                             before == spaces.end() ? line.left : before->from});
    }
    line.kept = true;
}

void shorten_leaders(TextLine &line, bool inTable, bool flowsOn)
{
    const std::string text = text_of(line);
    std::vector<Stretch> leaders = find_leaders(text);
    if (leaders.empty() || leaders.front().end - leaders.front().start == text.size())
        return;        // a line to write on
    line.gaps.clear(); // dots lead over them
    for (Stretch &leader : leaders) {
        const bool atEdge = leader.start == 0 || leader.end == text.size();
        leader.text = inTable && atEdge                          ? ""
                      : inTable || flowsOn || leaders.size() > 1 ? FEW_DOTS
                                                                 : std::string(1, LEADER);
    }
    for (size_t i = leaders.size(); i-- > 0;)
        replace(line, leaders[i]);
}
