// make_letters() has the order in which print is measured; measured_lines.h names the files that do.
#include "print/letter_records.h"

#include <algorithm>
#include <cmath>

#include "chr.h"
#include "medians.h"
#include "print/measured_lines.h"

namespace reading {
namespace {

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
