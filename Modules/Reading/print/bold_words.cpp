// Words whose strokes are clearly thicker than most, measured against their height, are bold; the weights that are handed out are
// the means of both kinds, so that a uniform text has a uniform weight.
#include <algorithm>
#include <cmath>
#include <limits>
#include <string_view>

#include "chr.h"
#include "medians.h"
#include "print/measured_lines.h"

namespace reading {
namespace {

// Bold text has strokes 1.5 to 2 times as thick.
constexpr float BOLD_RATIO = 1.3f, BOLD_WORD = 1.3f;

// Of the letters that count; 0 when there are none.
template <class Counts>
float mean_stroke(const Line &line, const Word &word, const Counts &counts)
{
    float sum = 0;
    int count = 0;
    for (size_t i = word.first; i < word.last; ++i)
        if (counts((*line.letters)[i].code)) {
            sum += (*line.letters)[i].stroke;
            ++count;
        }
    return count ? sum / float(count) : 0;
}

// Many a typeface has thin stems in its N, bold or not, and an s has hardly an upright stroke; nor have half of the figures.
bool tells_weight(uint16_t code, bool isNumber)
{
    return ChrIsAlNum(code) &&
           std::string_view(isNumber ? "23457" : "Ns").find(char(code & 0xFF)) == std::string_view::npos;
}

struct WordWeight {
    float weight;
    int letters;
};

// Two groups of words, the lighter ones being the first.
struct Split {
    size_t lightWords = 0;
    float threshold = 0, light = 0, heavy = 0; // light and heavy are means
    double clearness = 0;                      // distance of the means in standard deviations inside the groups

    // Any scattered weights can be cut in two, but then the halves lie within three deviations.
    bool two_kinds() const { return heavy > light * BOLD_RATIO && clearness > 3; }
};

// The split of sorted weights that leaves the least variance inside both groups.
Split split_weights(std::span<const WordWeight> words)
{
    double sum = 0, squares = 0, count = 0;
    for (const WordWeight &word : words) {
        const double weight = std::log(word.weight);
        sum += weight * word.letters;
        squares += weight * weight * word.letters;
        count += word.letters;
    }
    double lightSum = 0, lightCount = 0, best = 0;
    Split split;
    split.light = split.heavy = count > 0 ? float(std::exp(sum / count)) : 0;
    for (size_t i = 0; i + 1 < words.size(); ++i) {
        lightSum += std::log(words[i].weight) * words[i].letters;
        lightCount += words[i].letters;
        const double light = lightSum / lightCount, heavy = (sum - lightSum) / (count - lightCount);
        const double between = lightCount * (count - lightCount) * (heavy - light) * (heavy - light);
        if (between > best) {
            best = between;
            const double inside = (squares - sum * sum / count - between / count) / count;
            split = {i + 1, std::sqrt(words[i].weight * words[i + 1].weight), float(std::exp(light)),
                     float(std::exp(heavy)), (heavy - light) / std::sqrt(std::max(inside, 1e-9))};
        }
    }
    return split;
}

// No bold type is thrice as heavy as its regular one: such weights come from letters that were read wrongly, and a few of
// them would hide what the others tell. The words are sorted.
void drop_misread(std::vector<WordWeight> &words)
{
    constexpr float MOST = 2.5f; // times as heavy
    if (words.empty())
        return;
    const float usual = words[words.size() / 2].weight;
    std::erase_if(words,
                  [&](const WordWeight &word) { return word.weight < usual / MOST || word.weight > MOST * usual; });
}

int count_letters(std::span<const WordWeight> words)
{
    int count = 0;
    for (const WordWeight &word : words)
        count += word.letters;
    return count;
}

// The weight that parts bold words from others, or infinity when the page has only one kind. That one is never bold: a
// dark print has strokes as thick as a bold one. Nor do a few faint words make all others bold.
float bold_threshold(const std::vector<Line> &lines, bool fixedPitch)
{
    constexpr float LEAST_REGULAR = 0.3f;   // of all letters and figures
    std::vector<WordWeight> words, figures; // the height of digits says little about their size
    for (const Line &line : lines)
        for (const Word &word : line.words)
            if (line.fixedPitch == fixedPitch && word.weight > 0 && word.last - word.first >= 2)
                (word.figures ? figures : words)
                    .push_back({word.weight * (word.figures ? word.correction : 1), int(word.last - word.first)});
    std::sort(words.begin(), words.end(), [](const WordWeight &a, const WordWeight &b) { return a.weight < b.weight; });
    drop_misread(words);
    std::span<const WordWeight> rest = words;
    for (Split split = split_weights(rest); split.two_kinds(); split = split_weights(rest)) {
        const float all = float(count_letters(rest) + count_letters(figures));
        std::erase_if(figures, [&](const WordWeight &word) { return word.weight < split.threshold; });
        rest = rest.subspan(split.lightWords);
        if (float(count_letters(rest) + count_letters(figures)) < (1 - LEAST_REGULAR) * all)
            return std::max(split.threshold, BOLD_WORD * split.light);
    }
    return std::numeric_limits<float>::infinity();
}

struct LineWeight {
    Line *line;
    float weight;
    int words, letters;
};

std::vector<LineWeight> line_weights(std::vector<Line> &lines, bool fixedPitch)
{
    std::vector<LineWeight> weights;
    for (Line &line : lines) {
        std::vector<float> words;
        for (const Word &word : line.words)
            if (line.fixedPitch == fixedPitch && word.weight > 0 && word.last - word.first >= 2 && !word.figures)
                words.push_back(word.weight);
        if (!words.empty())
            weights.push_back({&line, median(words), int(words.size()), int(line.letters->size())});
    }
    return weights;
}

int count_letters(const std::vector<LineWeight> &lines)
{
    int count = 0;
    for (const LineWeight &line : lines)
        count += line.letters;
    return count;
}

// A few headings are no group of their own among the words of a page, but whole lines are measured better than words:
// beside the page's other lines these stand out.
void mark_bold_lines(const std::vector<LineWeight> &lines, const std::vector<LineWeight> &others)
{
    constexpr size_t FEWEST = 6;
    constexpr int ENOUGH_LETTERS = 150;
    constexpr float BOLD = 1.2f, BOLD_ALONE = 1.28f; // lines, and those of one word
    constexpr float CLEAR = 4;                       // usual differences between lines
    if (others.size() < FEWEST && count_letters(others) < ENOUGH_LETTERS)
        return;
    std::vector<float> weights, differences;
    for (const LineWeight &line : others)
        weights.insert(weights.end(), size_t(line.letters), line.weight);
    const float usual = median(weights);
    for (const float weight : weights)
        differences.push_back(std::abs(weight - usual));
    const float clear = usual + CLEAR * median(differences);
    for (const LineWeight &line : lines)
        if (line.weight > clear && line.weight > (line.words > 1 ? BOLD : BOLD_ALONE) * usual)
            for (Word &word : line.line->words)
                word.bold = true;
}

} // namespace

void measure_weights(std::span<Line> lines)
{
    for (Line &line : lines)
        for (Word &word : line.words) {
            const auto tells = [&](uint16_t code) { return tells_weight(code, word.figures); };
            const float all = mean_stroke(line, word, ChrIsAlNum), telling = mean_stroke(line, word, tells);
            if (word.capital > 0)
                word.weight = 100 * all / word.capital;
            if (telling > 0)
                word.correction = telling / all;
        }
}

// Ink spreads by the same width whatever the size of the letters, so that small print looks heavier than it is. Text without
// any spreading has strokes of 9 to 14 hundredths of a capital.
void take_off_spread(std::vector<Line> &lines)
{
    constexpr float USUAL = 11.5f, MOST = 4.5f; // hundredths of a capital
    std::vector<float> weights, capitals;
    for (const Line &line : lines)
        for (const Word &word : line.words)
            if (word.weight > 0) {
                weights.insert(weights.end(), word.last - word.first, word.weight);
                capitals.insert(capitals.end(), word.last - word.first, word.capital);
            }
    const float spread = std::clamp(median(weights) - USUAL, 0.0f, MOST) * median(capitals);
    for (Line &line : lines)
        for (Word &word : line.words)
            if (word.weight > 0)
                word.weight = std::max(1.0f, word.weight - spread / word.capital);
}

// A typewriter's strokes are thicker than those of the text around it, and compared with each other. The headings of a
// typewritten page may be all that is not.
void mark_bold(std::vector<Line> &lines)
{
    constexpr float ALMOST = 0.95f, CLEARLY = 1.15f; // bold: enough beside a bold word, needed by a letter or two alone
    const std::vector<LineWeight> weights[] = {line_weights(lines, false), line_weights(lines, true)};
    const bool headings = 3 * count_letters(weights[false]) < count_letters(weights[true]);
    const float thresholds[] = {headings ? std::numeric_limits<float>::infinity() : bold_threshold(lines, false),
                                bold_threshold(lines, true)};
    for (Line &line : lines) {
        const float threshold = thresholds[line.fixedPitch];
        const auto weight = [&](size_t i) {
            return i < line.words.size() ? line.words[i].weight * line.words[i].correction : 0;
        };
        const auto is_bold = [&](size_t i) { return weight(i) > threshold; };
        for (size_t i = 0; i < line.words.size(); ++i) {
            Word &word = line.words[i];
            const bool isShort = word.last - word.first <= 2 && !word.figures;
            const float needed = is_bold(i - 1) || is_bold(i + 1) ? ALMOST : isShort ? CLEARLY : 1;
            // A dash or a single stop goes with the word before it.
            word.bold = word.weight > 0 ? weight(i) > needed * threshold : i > 0 && line.words[i - 1].bold;
        }
    }
    for (const bool fixedPitch : {false, true})
        if (std::isinf(thresholds[fixedPitch]))
            mark_bold_lines(weights[fixedPitch], weights[fixedPitch || headings]);
    float sums[2] = {}, counts[2] = {};
    for (const Line &line : lines)
        for (const Word &word : line.words)
            if (word.weight > 0) {
                sums[word.bold] += word.weight * float(word.last - word.first);
                counts[word.bold] += float(word.last - word.first);
            }
    for (Line &line : lines)
        for (Word &word : line.words)
            if (counts[word.bold] > 0)
                word.weight = sums[word.bold] / counts[word.bold];
}

} // namespace reading
