// How much of a text came out: the share of its characters in order, and the share of its words found anywhere.
#pragma once

#include <algorithm>
#include <cstring>
#include <map>
#include <numeric>
#include <sstream>
#include <string>
#include <vector>

struct Agreement {
    double characters, words;
};

// Dots before a page number, and lines to write on.
inline bool is_leader(const std::string &word)
{
    return word.size() > 2 && word.find_first_not_of("._-") == std::string::npos;
}

// One sign for all that look alike, and words divided at a line end whole again.
inline std::string plain(std::string text)
{
    const char *const signs[][2] = {{"‘", "'"}, {"’", "'"}, {"“", "\""}, {"”", "\""}, {"''", "\""},
                                    {"–", "-"}, {"—", "-"}, {"*", "•"},  {"-\n", ""}};
    for (const auto &[sign, same] : signs)
        for (size_t at = 0; (at = text.find(sign, at)) != std::string::npos; at += std::strlen(same))
            text.replace(at, std::strlen(sign), same);
    return text;
}

inline std::vector<std::string> words_of(const std::string &text)
{
    std::istringstream stream(plain(text));
    std::vector<std::string> words;
    for (std::string word; stream >> word;)
        if (!is_leader(word))
            words.push_back(word);
    return words;
}

inline std::string joined(const std::vector<std::string> &words)
{
    return std::accumulate(words.begin(), words.end(), std::string(),
                           [](const std::string &text, const std::string &word) { return text + word + ' '; });
}

// Characters that are put in, left out or changed between two texts.
inline int edits_between(const std::string &a, const std::string &b)
{
    std::vector<int> row(b.size() + 1); // between the beginnings of both texts
    std::iota(row.begin(), row.end(), 0);
    for (size_t i = 0; i < a.size(); ++i) {
        int diagonal = row[0]++;
        for (size_t j = 0; j < b.size(); ++j) {
            const int edits = std::min(diagonal + (a[i] != b[j]), 1 + std::min(row[j], row[j + 1]));
            diagonal = row[j + 1];
            row[j + 1] = edits;
        }
    }
    return row.back();
}

inline Agreement compare_texts(const std::string &truth, const std::string &found)
{
    const std::vector<std::string> expected = words_of(truth), read = words_of(found);
    const std::string text = joined(expected);
    std::map<std::string, int> left;
    for (const std::string &word : read)
        ++left[word];
    const auto hits =
        std::count_if(expected.begin(), expected.end(), [&](const std::string &word) { return left[word]-- > 0; });
    return {std::max(0.0, 1 - double(edits_between(text, joined(read))) / double(text.size())),
            double(hits) / double(expected.size())};
}

inline std::vector<std::string> lines_of(const std::string &text)
{
    std::istringstream stream(plain(text));
    std::vector<std::string> lines;
    for (std::string line; std::getline(stream, line);)
        if (const std::string words = joined(words_of(line)); !words.empty())
            lines.push_back(words);
    return lines;
}

// Rows of tables, headings and paragraphs of the truth that are each a line of their own in the text that was found.
inline int whole_lines(const std::string &truth, const std::string &found)
{
    constexpr size_t MISREAD = 5; // one character in so many at most
    const std::vector<std::string> expected = lines_of(truth), read = lines_of(found);
    return int(std::count_if(expected.begin(), expected.end(), [&](const std::string &line) {
        const size_t most = line.size() / MISREAD;
        return std::any_of(read.begin(), read.end(), [&](const std::string &other) {
            return std::max(line.size(), other.size()) - std::min(line.size(), other.size()) <= most &&
                   size_t(edits_between(line, other)) <= most;
        });
    }));
}
