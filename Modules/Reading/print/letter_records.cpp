// A line's baseline runs through the feet of its letters. Sizes follow from capital heights: letters that only
// reach the x-height are scaled up by the ratio that the page itself shows. Words whose strokes are clearly thicker
// than most, measured against their height, are bold; the weights that are handed out are the means of both kinds,
// so that a uniform text has a uniform weight.
#include "print/letter_records.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <span>
#include <string_view>

#include "chr.h"
#include "medians.h"
#include "print/place.h"

namespace reading {
namespace {

// Bold text has strokes 1.5 to 2 times as thick.
constexpr float BOLD_RATIO = 1.3f, BOLD_WORD = 1.3f;

struct Baseline {
    float slope = 0, offset = 0;
    float at(const Box &box) const { return offset + slope * float(box.left + box.right) / 2; }
};

bool stands_on_baseline(uint16_t code)
{
    uint32_t size = 0;
    return ChrIsAlNum(code) && ChrSizeAttrib(code, &size) == ZOV_OK && !(size & (SIZE_BELOW | SIZE_DEEP));
}

Baseline fit_baseline(const ReadLine &line)
{
    std::vector<const Box *> feet;
    for (const ReadLetter &letter : line)
        if (stands_on_baseline(letter.code))
            feet.push_back(&letter.box);
    if (feet.empty())
        for (const ReadLetter &letter : line)
            feet.push_back(&letter.box);
    Baseline baseline;
    std::vector<float> values;
    const size_t half = (feet.size() + 1) / 2;
    if (feet.size() >= 8) {
        for (size_t i = 0; i + half < feet.size(); ++i)
            values.push_back(float(feet[i + half]->bottom - feet[i]->bottom) /
                             std::max(1.0f, float(feet[i + half]->left - feet[i]->left)));
        baseline.slope = median(values);
        values.clear();
    }
    for (const Box *box : feet)
        values.push_back(float(box->bottom) - baseline.slope * float(box->left + box->right) / 2);
    baseline.offset = median(values);
    return baseline;
}

struct Word {
    size_t first, last;   // letters of the line
    float capital = 0;    // height of a capital in pixels
    float weight = 0;     // stroke width in hundredths of it, 0 unknown
    float correction = 1; // of the weight, for letters that look thin
    bool figures = false; // nothing but digits and signs
    bool bold = false, italic = false;
};

// Distances between the middles of neighbouring letters, and what they are in most fonts. Digits are left out, which are
// equally wide there, too.
struct Steps {
    std::vector<float> seen, usual;
};

struct Line {
    const ReadLine *letters;
    Baseline baseline;
    std::vector<Word> words;
    float capital = 0;
    bool fixedPitch = false, serif = true;
    std::vector<float> feet; // of its letters, as measure_foot() tells them
    Steps steps;
};

// Letters by height: capitals, letters with an ascender, letters as high as an x, and digits, which are as high as a
// capital in one font and as an x in the next.
enum class Stature { other, capital, ascender, small, figure };

Stature stature(uint16_t code)
{
    uint32_t size = 0;
    const char base = char(code & 0xFF);
    if (!ChrIsAlNum(code) || ChrSizeAttrib(code, &size) != ZOV_OK || (size & SIZE_ABOVE) || base == 't' ||
        base == 'i' || base == 'j')
        return Stature::other;
    if (base >= '0' && base <= '9')
        return Stature::figure;
    if (!(size & SIZE_CAPITAL))
        return Stature::small;
    return ChrIsLower(code) ? Stature::ascender : Stature::capital;
}

// Heights above the baseline, or above one that lies higher by `lift`.
std::vector<float> heights(const Line &line, size_t first, size_t last, Stature wanted, float lift = 0)
{
    std::vector<float> result;
    for (size_t i = first; i < last; ++i) {
        const ReadLetter &letter = (*line.letters)[i];
        if (stature(letter.code) == wanted)
            result.push_back(line.baseline.at(letter.box) - lift - float(letter.box.top));
    }
    return result;
}

// How much higher than its line a word stands, as a date does beside a large title; 0 for a little.
float lift_of(const Line &line, const Word &word)
{
    constexpr size_t FEWEST = 3;
    constexpr float LEAST = 0.15f; // of a capital
    std::vector<float> lifts;
    for (size_t i = word.first; i < word.last; ++i) {
        const ReadLetter &letter = (*line.letters)[i];
        if (stature(letter.code) != Stature::other)
            lifts.push_back(line.baseline.at(letter.box) - float(letter.box.bottom));
    }
    const float lift = lifts.size() < FEWEST ? 0 : median(lifts);
    return lift > LEAST * line.capital ? lift : 0;
}

std::vector<Word> cut_words(const ReadLine &letters)
{
    std::vector<Word> words;
    for (size_t i = 0; i < letters.size(); ++i) {
        if (i == 0 || letters[i].startsWord)
            words.push_back({i, i});
        words.back().last = i + 1;
    }
    return words;
}

// Height of a capital over that of the other letters.
struct Ratios {
    float ascender, small;
};

bool has_letters(const Line &line, const Word &word)
{
    return std::any_of(line.letters->begin() + long(word.first), line.letters->begin() + long(word.last),
                       [](const ReadLetter &letter) { return ChrIsAlNum(letter.code) && !ChrIsDigit(letter.code); });
}

float capital_height(const Line &line, size_t first, size_t last, const Ratios &ratios, float lift = 0)
{
    std::vector<float> values = heights(line, first, last, Stature::capital, lift);
    for (float height : heights(line, first, last, Stature::ascender, lift))
        values.push_back(height * ratios.ascender);
    for (float height : heights(line, first, last, Stature::small, lift))
        values.push_back(height * ratios.small);
    if (!values.empty())
        return median(values);
    // Some figures may have taken in dots of the line above.
    std::vector<float> figures = heights(line, first, last, Stature::figure, lift);
    std::ranges::sort(figures);
    return figures.empty() ? 0 : figures[(figures.size() - 1) / 2];
}

// Those of a line. What rises far above its other letters is a box to tick, or the like.
std::vector<float> capital_heights(const Line &line)
{
    constexpr float HIGHEST = 1.15f; // over an ascender
    std::vector<float> capitals = heights(line, 0, line.letters->size(), Stature::capital);
    const float ascender = median(heights(line, 0, line.letters->size(), Stature::ascender));
    std::erase_if(capitals, [=](float height) { return ascender > 0 && height > HIGHEST * ascender; });
    return capitals;
}

// From the lines that show both; fonts differ.
float measure_ratio(std::span<const Line> lines, Stature other, float usual)
{
    std::vector<float> ratios;
    for (const Line &line : lines) {
        const std::vector<float> capitals = capital_heights(line);
        const std::vector<float> others = heights(line, 0, line.letters->size(), other);
        if (!capitals.empty() && others.size() >= 3 && median(others) > 0)
            ratios.push_back(median(capitals) / median(others));
    }
    constexpr size_t FEWEST = 3; // a single letter may be misread, and says little against the page
    const float less = ratios.size() < FEWEST ? 0.93f : 0.8f;
    return ratios.empty() ? usual : std::clamp(median(ratios), less * usual, usual / less);
}

Ratios measure_ratios(std::span<const Line> lines, const Ratios &usual = {0.95f, 1.42f})
{
    return {measure_ratio(lines, Stature::ascender, usual.ascender), measure_ratio(lines, Stature::small, usual.small)};
}

bool alike(float a, float b, float tolerance) { return std::abs(a - b) <= tolerance * b; }

// Of letters that do not tell how high a capital is: "it" may be all that a field holds.
float highest_letter(std::span<const Line> lines)
{
    float highest = 0;
    for (const Line &line : lines)
        for (const ReadLetter &letter : *line.letters)
            if (ChrIsAlNum(letter.code))
                highest = std::max(highest, line.baseline.at(letter.box) - float(letter.box.top));
    return highest;
}

// Sizes that differ less than measuring allows are equal: a word takes its line's, a line its zone's.
void measure_sizes(std::span<Line> lines, const Ratios &ratiosOfPage)
{
    const Ratios ratios = measure_ratios(lines, ratiosOfPage);
    std::vector<float> all;
    for (Line &line : lines) {
        line.capital = capital_height(line, 0, line.letters->size(), ratios);
        if (line.capital > 0)
            all.push_back(line.capital);
    }
    const float common = all.empty() ? highest_letter(lines) : median(all);
    for (Line &line : lines) {
        if (line.capital <= 0 || alike(line.capital, common, 0.1f))
            line.capital = common;
        for (Word &word : line.words) {
            const float lift = lift_of(line, word);
            word.capital = capital_height(line, word.first, word.last, ratios, lift);
            word.figures = !has_letters(line, word);
            const float lowFigures = median(heights(line, word.first, word.last, Stature::figure, lift)) * ratios.small;
            if (word.capital <= 0 || word.last - word.first < 3 || alike(word.capital, line.capital, 0.2f) ||
                alike(lowFigures, line.capital, 0.1f))
                word.capital = line.capital;
        }
    }
}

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

// ---- fonts ----

bool is_letter(const ReadLetter &letter) { return ChrIsAlNum(letter.code) && !ChrIsDigit(letter.code); }

Steps measure_steps(const ReadLine &line)
{
    constexpr float BETWEEN = 0.16f; // letters, in heights of a capital
    const LetterWidths widths;
    Steps steps;
    for (size_t i = 1; i < line.size(); ++i)
        if (const ReadLetter &last = line[i - 1], &next = line[i];
            !next.startsWord && is_letter(next) && is_letter(last)) {
            steps.seen.push_back(float(next.box.left + next.box.right - last.box.left - last.box.right) / 2);
            steps.usual.push_back((widths.of(I2U(last.code)) + widths.of(I2U(next.code))) / 2 + BETWEEN);
        }
    return steps;
}

// Mean distance from the median, against it.
float scatter(const std::vector<float> &values)
{
    const float usual = median(values);
    if (usual <= 0) // letters read twice
        return 1;
    float sum = 0;
    for (const float value : values)
        sum += std::abs(value - usual);
    return sum / (usual * float(values.size()));
}

// A typewriter's letters stand at one distance, others as far apart as their widths ask for: lower than 0.7 for the one,
// higher for the others.
float unevenness(const Steps &steps)
{
    constexpr float INACCURACY = 0.02f;
    std::vector<float> stretched;
    for (size_t i = 0; i < steps.seen.size(); ++i)
        stretched.push_back(steps.seen[i] / steps.usual[i]);
    return std::max(scatter(steps.seen), INACCURACY / 2) / (scatter(stretched) + INACCURACY);
}

constexpr size_t ENOUGH_STEPS = 12;

// A few words in a typewriter's letters make no typewritten line.
bool is_typewritten(const Steps &steps)
{
    constexpr float SAME = 0.12f, TYPEWRITTEN = 0.6f;
    const float usual = median(steps.seen);
    const auto same = std::ranges::count_if(steps.seen, [=](float step) { return alike(step, usual, SAME); });
    return steps.seen.size() >= ENOUGH_STEPS && 10 * size_t(same) >= 9 * steps.seen.size() &&
           unevenness(steps) < TYPEWRITTEN;
}

// How many more lines are typewritten than not, of those long enough to be told for sure.
int count_typewritten(std::span<const Line> lines)
{
    int count = 0;
    for (const Line &line : lines)
        if (line.steps.seen.size() >= ENOUGH_STEPS)
            count += is_typewritten(line.steps) ? 1 : -1;
    return count;
}

void add(std::vector<float> &values, const std::vector<float> &more)
{
    values.insert(values.end(), more.begin(), more.end());
}

// The page's typewriter: from letter to letter, in heights of a capital, and the feet of its letters; 0 when there is none.
struct Typewriter {
    float step = 0, foot = 0;
};

Typewriter find_typewriter(std::span<const Line> lines)
{
    std::vector<float> steps, feet;
    for (const Line &line : lines)
        if (line.capital > 0 && is_typewritten(line.steps)) {
            steps.push_back(median(line.steps.seen) / line.capital);
            add(feet, line.feet);
        }
    return {median(steps), median(feet)};
}

constexpr float CLEARLY_NONE = 1.1f, SERIF = 1.2f, CLEAR_SERIF = 1.35f; // feet of letters

// A line is what its zone or its page is, unless its letters say otherwise.
void mark_typewritten(std::span<Line> zone, bool page, const Typewriter &typewriter)
{
    constexpr size_t FEWEST = 5;
    constexpr float UNEVEN = 0.85f, SAME_STEP = 0.15f;
    const bool expected = page || count_typewritten(zone) > 0;
    for (Line &line : zone) {
        const float foot = median(line.feet);
        const bool lacksSerifs = typewriter.foot > CLEAR_SERIF && foot > 0 && foot < CLEARLY_NONE;
        const bool fits = line.steps.seen.size() < FEWEST
                              ? !lacksSerifs
                              : unevenness(line.steps) < UNEVEN &&
                                    alike(median(line.steps.seen), typewriter.step * line.capital, SAME_STEP);
        line.fixedPitch = expected ? fits : is_typewritten(line.steps);
    }
}

// These end in a bow or below the line there, with serifs or without.
bool bends_in_italics(uint16_t code)
{
    return std::string_view("fmnr").find(char(code & 0xFF)) != std::string_view::npos;
}

std::vector<float> measure_feet(const ReadLine &line)
{
    std::vector<float> feet;
    for (const ReadLetter &letter : line)
        if (letter.foot > 0 && !(letter.slant > 1 && bends_in_italics(letter.code)))
            feet.push_back(letter.foot);
    return feet;
}

// Lines that say little go with their zone, and such zones with their page.
void mark_serifs(std::span<Line> zone, const std::vector<float> &feetOfPage)
{
    std::vector<float> all;
    for (const Line &line : zone)
        add(all, line.feet);
    for (Line &line : zone) {
        const std::vector<float> &telling = !line.feet.empty() ? line.feet : !all.empty() ? all : feetOfPage;
        line.serif = line.fixedPitch || telling.empty() || median(telling) >= SERIF;
    }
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

bool leans(const Line &line)
{
    return 2 * std::ranges::count_if(*line.letters, [](const ReadLetter &letter) { return letter.slant > 1; }) >
           std::ssize(*line.letters);
}

// Lines of one size and weight are set in one typeface, unless a line clearly shows another. Italics show it badly.
void settle_serifs(std::vector<Line> &lines)
{
    constexpr float SAME_SIZE = 0.08f;
    const auto bold = [](const Line &line) { return !line.words.empty() && line.words.front().bold; };
    for (Line &line : lines) {
        const bool leaning = leans(line);
        const float own = median(line.feet);
        if (line.fixedPitch || (!leaning && (own > CLEAR_SERIF || (own > 0 && own < CLEARLY_NONE))))
            continue;
        std::vector<float> feet;
        for (const Line &other : lines)
            if (!other.fixedPitch && bold(other) == bold(line) && leans(other) == leaning &&
                alike(other.capital, line.capital, SAME_SIZE))
                add(feet, other.feet);
        if (!feet.empty())
            line.serif = median(feet) >= SERIF;
    }
}

// A word that does not tell, or only with a letter or two, goes with its neighbours. So does a number: figures lean by
// themselves, and of 107 that looked slanted between upright words three were.
void mark_italic(std::vector<Line> &lines)
{
    std::vector<Word *> words;
    std::vector<bool> sure;
    for (Line &line : lines)
        for (Word &word : line.words) {
            const std::span<const ReadLetter> letters(line.letters->data() + word.first, word.last - word.first);
            const float slant = letters.front().slant;
            word.italic = slant > 1;
            words.push_back(&word);
            sure.push_back(slant > 0 && letters.size() >= 3 && std::ranges::any_of(letters, is_letter));
        }
    for (size_t i = 0; i < words.size(); ++i) {
        if (sure[i])
            continue;
        const bool before = i > 0 && words[i - 1]->italic;
        size_t next = i + 1;
        while (next < words.size() && !sure[next])
            ++next;
        const bool after = next < words.size() ? words[next]->italic : before;
        if (before == after)
            words[i]->italic = before;
    }
}

// One space between words; more where the gap is far wider than the line's others, as between columns.
int spaces_before(const Line &line, size_t word, float usualGap)
{
    if (word == 0)
        return 0;
    const ReadLetter &last = (*line.letters)[line.words[word - 1].last - 1];
    const ReadLetter &next = (*line.letters)[line.words[word].first];
    const float gap = float(next.box.left - last.box.right);
    if (gap < 3 * usualGap || gap < 2 * line.capital)
        return 1;
    return std::clamp(int(gap / std::max(1.0f, 0.5f * line.capital)), 1, 255);
}

float usual_gap(const Line &line)
{
    std::vector<float> gaps;
    for (size_t i = 1; i < line.words.size(); ++i)
        gaps.push_back(float((*line.letters)[line.words[i].first].box.left -
                             (*line.letters)[line.words[i - 1].last - 1].box.right));
    return median(gaps);
}

// The models are never surer than 99.6 per cent, and on real pages every other letter below 97 is wrong.
uint8_t doubt_of(float confidence, const Manner &manner)
{
    return uint8_t(std::clamp((manner.sure - confidence) * manner.doubtPerCent, 0.0f, 127.0f));
}

// Of letters with such capitals, in points: these are higher in a sans serif than in others. In a typewriter's font text
// stands as wide as on the page.
uint8_t size_of(float capital, const Line &line, float typewriterStep, int resolution)
{
    constexpr float POINTS_PER_INCH = 72, SANS = 0.72f, SERIF = 0.67f, STEP = 0.6f, // of the letters' size
        USUAL_STEP = 0.98f;                                                         // heights of a capital
    const float share = line.fixedPitch ? STEP / (typewriterStep > 0 ? typewriterStep : USUAL_STEP)
                        : line.serif    ? SERIF
                                        : SANS;
    return uint8_t(std::clamp(std::lround(POINTS_PER_INCH * capital / share / float(resolution)), 1L, 254L));
}

void append(std::vector<LETTER> &letters, const Line &line, int zone, float typewriterStep, int resolution,
            const Manner &manner)
{
    const float gap = usual_gap(line);
    for (size_t w = 0; w < line.words.size(); ++w) {
        const Word &word = line.words[w];
        for (size_t i = word.first; i < word.last; ++i) {
            const ReadLetter &read = (*line.letters)[i];
            const bool dropCapital = i == 0 && ChrIsAlNum(read.code) &&           // a frame's stroke may be as tall
                                     float(read.box.height()) > 2 * word.capital; // stands on a later line
            const float capital = dropCapital ? float(read.box.height()) : word.capital;
            LETTER letter{};
            letter.left = uint16_t(read.box.left);
            letter.top = uint16_t(read.box.top);
            letter.width = uint16_t(read.box.width());
            letter.height = uint16_t(read.box.height());
            letter.baseline =
                int16_t(dropCapital ? read.box.height() : std::lround(line.baseline.at(read.box)) - read.box.top);
            letter.spaces = i == word.first ? uint8_t(spaces_before(line, w, gap)) : 0;
            letter.code = read.code;
            letter.alt1 = read.others[0];
            letter.alt2 = read.others[1];
            letter.zone = uint16_t(zone);
            letter.origin = uint32_t(manner.engine) << LETTER_ORIGIN_ENGINE_SHIFT;
            letter.weight = uint8_t(std::clamp(std::lround(word.weight), 0L, 255L));
            letter.doubt = read.code == CHR_REJECTED ? 127 : doubt_of(read.confidence, manner);
            letter.style =
                uint8_t((word.bold ? LETTER_STYLE_BOLD : 0) | (word.italic ? LETTER_STYLE_ITALIC : 0) |
                        (read.underlined ? LETTER_STYLE_UNDERLINED : 0) | (line.serif ? LETTER_STYLE_SERIF : 0) |
                        (line.fixedPitch ? 0 : LETTER_STYLE_PROPORTIONAL));
            letter.size = size_of(capital, line, typewriterStep, resolution);
            letter.ends = i + 1 == line.letters->size() ? LETTER_END_LINE : 0;
            letter.language = letter.language2 = -1;
            letters.push_back(letter);
        }
    }
}

} // namespace

std::vector<LETTER> make_letters(const std::vector<ReadZone> &zones, int resolution, const Manner &manner)
{
    std::vector<Line> lines;
    std::vector<int> zoneOf;
    std::vector<float> feet;
    for (const ReadZone &zone : zones)
        for (const ReadLine &letters : zone.lines) {
            Line &line = lines.emplace_back(Line{&letters, fit_baseline(letters), cut_words(letters)});
            line.feet = measure_feet(letters);
            line.steps = measure_steps(letters);
            add(feet, line.feet);
            zoneOf.push_back(zone.index);
        }
    const Ratios ratios = measure_ratios(lines); // a list of small letters does not show them
    std::vector<std::span<Line>> own;
    for (size_t first = 0; const ReadZone &zone : zones) {
        own.push_back(std::span(lines).subspan(first, zone.lines.size()));
        first += zone.lines.size();
        measure_sizes(own.back(), ratios);
        measure_weights(own.back());
    }
    const bool typewritten = count_typewritten(lines) > 0;
    const Typewriter typewriter = find_typewriter(lines);
    for (const std::span<Line> zone : own) {
        mark_typewritten(zone, typewritten, typewriter);
        mark_serifs(zone, feet);
    }
    take_off_spread(lines);
    mark_bold(lines);
    settle_serifs(lines);
    mark_italic(lines);
    std::vector<LETTER> letters;
    for (size_t i = 0; i < lines.size(); ++i)
        append(letters, lines[i], zoneOf[i], typewriter.step, resolution, manner);
    return letters;
}

} // namespace reading
