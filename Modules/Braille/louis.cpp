/*
 * Turns lines of cells into characters with liblouis. The language is not known from the cells, so
 * the rules of the enabled languages are tried: cells are translated to text and back, and the
 * rules that return the most words unchanged are used for the whole zone. Each character then gets
 * a place from the cells it came out of. Calls into the library are made under one lock, which
 * translate and forget_rules take, so the helpers must not be called without it.
 */
#include "louis.h"

#include <algorithm>
#include <liblouis/liblouis.h>
#include <mutex>
#include <string>

#include "Platform/locks.h"
#include "chr.h"

namespace braille {
namespace {

using namespace zones;

constexpr widechar EMPTY_CELL = 0x2800; // the cells of Unicode follow by their dots

struct Rules {
    // Null where a language has no such rules; choose_rules passes over these.
    const char *full = nullptr, *contracted = nullptr;
};

// By number of the language. Only what comes back as it went in.
Rules rules_of(int language)
{
    switch (language) {
    case 1: return {"de-g1.ctb"};
    case 2: return {"fr-bfu-comp6.utb", "fr-bfu-g2.ctb"};
    case 3: return {"nl-NL-g0.utb"};
    case 4: return {"no-no-g0.utb"};
    case 5: return {"sv-g0.utb", "sv-g2.ctb"};
    case 6: return {"fi.utb"};
    case 7: return {"da-dk-g16.ctb", "da-dk-g26.ctb"};
    case 8: return {"is.ctb"};
    case 9: return {"pt-pt-g1.utb"};
    case 10: return {"es-g1.ctb"};
    case 11: return {"ca-g1.ctb"};
    case 13: return {"mt.ctb"};
    case 14: return {"el.ctb"};
    case 15: return {"Pl-Pl-g1.utb"};
    case 16: return {"cs-g1.ctb"};
    case 17: return {"sk-g1.ctb"};
    case 18: return {"hu-hu-g1.ctb"};
    case 20: return {"hr-g1.ctb"};
    case 21: return {"ro.ctb"};
    case 23: return {"tr-g1.ctb", "tr-g2.ctb"};
    case 24: return {"et-g0.utb"};
    case 26: return {"lt-6dot.utb"};
    case 30: return {"ru-litbrl.ctb"};
    case 33: return {"uk.utb"};
    case 53: return {"ga-g1.utb", "ga-g2.ctb"};
    case 108: return {"cy-cy-g1.utb", "cy-cy-g2.ctb"};
    default: return {"en-ueb-g1.ctb", "en-ueb-g2.ctb"}; // the letters are the same in all Latin scripts
    }
}

using Text = std::vector<widechar>;

struct Translated {
    Text text;
    std::vector<int> origin; // for each character
};

Translated run(bool back, const std::string &rules, const Text &from)
{
    // Both lengths go in as room and come back as what was used, so the output is made large first
    // and cut afterwards.
    int inLength = int(from.size()), outLength = 16 * inLength + 64;
    Translated result{Text(size_t(outLength)), std::vector<int>(size_t(outLength))};
    std::vector<int> forward(from.size() + 1);
    const int done = (back ? lou_backTranslate : lou_translate)(rules.c_str(), from.data(), &inLength,
                                                                result.text.data(), &outLength, nullptr, nullptr,
                                                                forward.data(), result.origin.data(), nullptr, 0);
    // A failed run gives an empty text, which choose_rules counts as few or no matches and
    // translate drops as an empty line.
    result.text.resize(size_t(done ? outLength : 0));
    result.origin.resize(result.text.size());
    return result;
}

// Words that come back as they were found.
int same_words(const Text &cells, const Text &again)
{
    int same = 0;
    // Words are compared by position, so one blank too many shifts those after it. Two blanks in a
    // row enclose an empty word, which counts as well.
    for (size_t a = 0, b = 0; a < cells.size() && b < again.size();) {
        const auto endOf = [](const Text &text, size_t from) {
            return size_t(std::find(text.begin() + long(from), text.end(), EMPTY_CELL) - text.begin());
        };
        const size_t endA = endOf(cells, a), endB = endOf(again, b);
        // Both ends are given, so words of different length are never equal.
        same += std::equal(cells.begin() + long(a), cells.begin() + long(endA), again.begin() + long(b),
                           again.begin() + long(endB));
        a = endA + 1;
        b = endB + 1;
    }
    return same;
}

Text text_of(const CellLine &line)
{
    Text text;
    for (const Cell &cell : line)
        text.push_back(EMPTY_CELL + cell.dots);
    return text;
}

std::string choose_rules(const std::vector<CellLine> &lines)
{
    std::vector<std::string> candidates;
    const auto add = [&](const char *name) {
        // The display table in front makes the library take and give cells as Unicode Braille,
        // which text_of and same_words expect.
        const std::string rules = name ? std::string("unicode.dis,") + name : "";
        if (name && std::find(candidates.begin(), candidates.end(), rules) == candidates.end())
            candidates.push_back(rules);
    };
    LANG_ENA languages{};
    ChrGetLanguages(languages);
    for (int language = 0; language < ZOV_LANGUAGES; ++language)
        if (languages[language]) {
            add(rules_of(language).full);
            add(rules_of(language).contracted);
        }
    if (candidates.empty())
        add(rules_of(0).full);
    std::string best;
    // Below zero, so the first candidate is taken even if no word comes back. On a tie the earlier
    // one stays: lower language numbers first, full before contracted.
    int most = -1;
    for (const std::string &rules : candidates) {
        int same = 0;
        for (const CellLine &line : lines) {
            const Text cells = text_of(line);
            same += same_words(cells, run(false, rules, run(true, rules, cells).text).text);
        }
        if (same > most) {
            most = same;
            best = rules;
        }
    }
    return best;
}

// Characters out of one cell share its place.
Line place_characters(const Translated &translated, const CellLine &cells)
{
    Line line;
    uint8_t spaces = 0;
    // Needs at least one cell in the line, which make_cells and find_cells see to.
    const auto cell_of = [&](size_t i) { return std::clamp(translated.origin[i], 0, int(cells.size()) - 1); };
    for (size_t i = 0; i < translated.text.size();) {
        size_t end = i + 1;
        while (end < translated.text.size() && cell_of(end) == cell_of(i))
            ++end;
        // Cells up to the next origin belong to this group. With origins 0, 1, 1, 1, 3 the three
        // characters from cell 1 share cells 1 and 2, each with a third of the width.
        const int next = end < translated.text.size() ? cell_of(end) : int(cells.size());
        const Place place =
            united(cells[size_t(cell_of(i))].place, cells[size_t(std::max(cell_of(i), next - 1))].place);
        const int width = std::max(1, place.width / int(end - i));
        for (size_t k = i; k < end; ++k) {
            const widechar code = translated.text[k];
            if (code == ' ' || code == EMPTY_CELL) {
                // Spaces are not characters of their own but a count on the next one, held at 255
                // so that it does not wrap to 0. Those at the end of a line are dropped.
                spaces += spaces < 255;
                continue;
            }
            const int left = place.left + int(k - i) * width;
            // A code beyond 16 bits does not fit a char16_t, and a cut one would be another
            // character.
            line.characters.push_back({code < 0x10000 ? char16_t(code) : REJECTED,
                                       {left, place.top, width, place.height},
                                       0,
                                       line.characters.empty() ? uint8_t(0) : spaces});
            spaces = 0;
        }
        i = end;
    }
    return line;
}

platform::Mutex mutex; // the library keeps its rules for the process

} // namespace

Lines translate(const std::vector<CellLine> &cells)
{
    // Held to the end, so forget_rules cannot free the tables during a translation.
    std::lock_guard lock(mutex);
    lou_setLogLevel(LOU_LOG_OFF);
    Lines lines;
    if (cells.empty())
        return lines;
    // Chosen from all lines together, as a single short line may come back unchanged under several
    // rules.
    const std::string rules = choose_rules(cells);
    for (const CellLine &line : cells)
        if (Line text = place_characters(run(true, rules, text_of(line)), line); !text.characters.empty())
            lines.push_back(std::move(text));
    return lines;
}

void forget_rules()
{
    std::lock_guard lock(mutex);
    lou_free();
}

} // namespace braille
