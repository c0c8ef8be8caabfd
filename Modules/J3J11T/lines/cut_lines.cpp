// Lines that have to be cut in two, with all that stands in them.

#include <algorithm>
#include <string_view>

#include "lines.h"

namespace {

// What stands in a line is known by the bytes of text before it.
void forget_before(TextLine &line, size_t bytes)
{
    for (std::vector<TextGap> *gaps : {&line.gaps, &line.spaces}) {
        std::erase_if(*gaps, [=](const TextGap &gap) { return gap.at <= bytes; });
        for (TextGap &gap : *gaps)
            gap.at -= bytes;
    }
    std::erase_if(line.marks, [=](const TextMark &mark) { return mark.at < bytes; });
    for (TextMark &mark : line.marks)
        mark.at -= bytes;
}

void cut_mark_of_rule(TextLine &line)
{
    constexpr std::string_view MARK = "| ";
    std::string &first = line.runs.front().text;
    if (first.starts_with(MARK)) {
        first.erase(0, MARK.size());
        forget_before(line, MARK.size());
    }
    if (first.empty())
        line.runs.erase(line.runs.begin());
}

} // namespace

TextLine cut_at(TextLine &line, TextGap gap)
{
    TextLine rest = line;
    rest.left = gap.place;
    line.right = gap.from;
    size_t before = 0;
    const auto split = std::find_if(line.runs.begin(), line.runs.end(), [&](const TextRun &run) {
        before += run.text.size();
        return before > gap.at;
    });
    const auto index = split - line.runs.begin();
    rest.runs.erase(rest.runs.begin(), rest.runs.begin() + index);
    const size_t kept = split->text.size() - (before - gap.at);
    rest.runs.front().text.erase(0, kept);
    split->text.resize(kept);
    line.runs.erase(kept ? split + 1 : split, line.runs.end());
    const auto isBehind = [&](const auto &place) { return place.at >= gap.at; };
    std::erase_if(line.gaps, isBehind);
    std::erase_if(line.spaces, isBehind);
    std::erase_if(line.marks, isBehind);
    forget_before(rest, gap.at);
    cut_mark_of_rule(rest);
    return rest;
}
