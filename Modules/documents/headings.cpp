#include "headings.h"

#include <algorithm>
#include <cctype>
#include <map>
#include <string_view>

namespace {

struct Candidate {
    const TextParagraph *paragraph;
    int size;
    bool bold, line, aboveText; // one bold line; text follows it
};

std::vector<const TextParagraph *> paragraphs_of(const Document &document, std::vector<bool> &apart)
{
    std::vector<const TextParagraph *> all;
    for (const TextPage &page : document.pages) {
        for (const TextBlock &block : page.blocks) {
            if (!block.rows.empty()) { // no text, whatever stands above it
                all.push_back(nullptr);
                apart.push_back(true);
            }
            for (const TextParagraph &paragraph : block.paragraphs) {
                all.push_back(&paragraph);
                apart.push_back(paragraph.apart || (&paragraph == &block.paragraphs.front() && !block.continues));
            }
        }
    }
    return all;
}

bool is_bold(const TextParagraph &paragraph)
{
    return !paragraph.runs.empty() &&
           std::all_of(paragraph.runs.begin(), paragraph.runs.end(), [](const TextRun &run) { return run.style.bold; });
}

bool is_short_text(const std::string &text)
{
    constexpr size_t LONGEST = 200;
    constexpr std::ptrdiff_t FEWEST_LETTERS = 3;
    return text.size() <= LONGEST && std::count_if(text.begin(), text.end(), [](unsigned char c) {
                                         return c >= 0x80 || std::isalpha(c);
                                     }) >= FEWEST_LETTERS;
}

// A title ends without a stop; what ends with a colon is the beginning of its paragraph.
bool may_be_title(const std::string &text)
{
    constexpr size_t LONGEST_LINE = 100;
    return text.size() <= LONGEST_LINE && text.find('\n') == text.npos &&
           std::string_view(".,;:-").find(text[text.find_last_not_of(' ')]) == std::string_view::npos;
}

bool is_text(const TextParagraph *paragraph)
{
    constexpr size_t SHORTEST = 60;
    return paragraph && !is_bold(*paragraph) && !paragraph->has_leader() && paragraph->text().size() >= SHORTEST;
}

std::vector<Candidate> find_candidates(const Document &document)
{
    std::vector<bool> apart;
    const std::vector<const TextParagraph *> all = paragraphs_of(document, apart);
    std::vector<Candidate> candidates;
    for (size_t i = 0; i < all.size(); ++i) {
        const std::string text = all[i] ? all[i]->text() : "";
        if (!is_short_text(text) || all[i]->has_leader())
            continue;
        const bool bold = is_bold(*all[i]), line = bold && apart[i] && may_be_title(text);
        candidates.push_back({all[i], all[i]->size(), bold, line, i + 1 < all.size() && is_text(all[i + 1])});
    }
    return candidates;
}

// The size that a measured one stands for: the most frequent one takes its neighbours, and so on.
std::map<int, int> group_sizes(const std::vector<Candidate> &candidates)
{
    constexpr int SCATTER_SHARE = 10;
    std::map<int, int> counts, groups;
    for (const Candidate &candidate : candidates)
        ++counts[candidate.size];
    while (!counts.empty()) {
        const int size = std::max_element(counts.begin(), counts.end(), [](const auto &a, const auto &b) {
                             return a.second < b.second;
                         })->first;
        const int near = std::max(size / SCATTER_SHARE, 1);
        for (auto other = counts.lower_bound(size - near); other != counts.end() && other->first <= size + near;
             other = counts.erase(other))
            groups[other->first] = size;
    }
    return groups;
}

int level_of(int size, int documentSize)
{
    const int percent = size * 100 / std::max(documentSize, 1);
    return percent < 120 ? 0 : percent >= 180 ? 1 : percent >= 140 ? 2 : 3;
}

} // namespace

Headings::Headings(const Document &document)
{
    constexpr int LOWEST = 3, SEVERAL = 2;
    const int documentSize = document.size();
    const std::vector<Candidate> candidates = find_candidates(document);
    std::map<int, int> sizes = group_sizes(candidates), boldLines;
    for (const Candidate &candidate : candidates)
        boldLines[sizes[candidate.size]] += candidate.line && candidate.aboveText;
    for (const Candidate &candidate : candidates) {
        const int size = sizes[candidate.size];
        int level = level_of(size, documentSize);
        if (!level && candidate.line && boldLines[size] >= SEVERAL && 10 * size >= 9 * documentSize)
            level = LOWEST;
        if (level)
            headings_[candidate.paragraph] = {level, size, candidate.bold};
    }
}

Headings::Heading Headings::operator[](const TextParagraph &paragraph) const
{
    const auto heading = headings_.find(&paragraph);
    return heading == headings_.end() ? Heading() : heading->second;
}

std::string title_of(const Document &document, const Headings &headings)
{
    constexpr size_t LONGEST = 80;
    std::string first;
    for (const TextPage &page : document.pages) {
        for (const TextBlock &block : page.blocks) {
            for (const TextParagraph &paragraph : block.paragraphs) {
                std::string text = paragraph.text();
                std::replace(text.begin(), text.end(), '\n', ' ');
                if (headings[paragraph].level)
                    return text;
                if (first.empty())
                    first = text;
            }
        }
    }
    if (first.size() > LONGEST)
        first.resize(first.find_last_of(' ', LONGEST) == first.npos ? 0 : first.find_last_of(' ', LONGEST));
    return first.empty() ? "Document" : first;
}
