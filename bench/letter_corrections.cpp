// Which correction changed a letter: for a page that came out with other letters than were printed.
//
//   bench_letter_corrections [-l LANGUAGES] IMAGE...
//   bench_letter_corrections [-l LANGUAGES] --without CORRECTION IMAGE...   names the lines that change when it is left out
//
// Images and languages are those of ./recognize. Each line that was corrected stands there as the networks had read it and as the
// corrections left it, and between the two what each of them changed, in their order:
//
//   Silver button 3, 11, 39
//       read_underscores          Silver button -> Silver_button
//       read_low_capitals         Silver_button -> silver_button
//       read_lookalikes           1l, -> 11,
//   silver_button 3, 11, 39
//
// The function of a correction is found by its name. The cells of a table are corrected one by one, and then in their rows.
//
// What is wrong in the first line was read so, or preferred by a dictionary: Modules/Reading/readers/reader.h and listed_words.h.
// What a host's own dictionary changes after the last one is shown by bench_corrections.
#include <algorithm>
#include <atomic>
#include <cstdio>
#include <filesystem>
#include <mutex>
#include <span>
#include <string>
#include <tuple>
#include <unistd.h>
#include <vector>

#include "../examples/languages.h"
#include "../examples/photograph.h"
#include "../examples/resolution.h"
#include "imf.h"
#include "rects.h"
#include "utf8.h"
#include "watched_corrections.h"
#include "zovapi.h"

namespace {

// ---- lines, and what they differ in ----

struct Letter {
    char32_t code;
    bool startsWord, isDoubtful;
    RECT box;
};
using Line = std::vector<Letter>;

Letter letter_of(char32_t code, bool startsWord, float confidence, const reading::Box &box)
{
    const float doubt = (reading::NETWORKS.sure - confidence) * reading::NETWORKS.doubtPerCent;
    return {code, startsWord, doubt >= float(LETTER_DOUBT_SUSPECT), {box.left, box.top, box.right, box.bottom}};
}

Line line_of(const std::vector<reading::PlacedLetter> &letters)
{
    Line line;
    for (const auto &[character, box, ink] : letters)
        line.push_back(letter_of(character.code, character.startsWord, character.confidence, box));
    return line;
}

Line line_of(const reading::ReadLine &letters)
{
    Line line;
    for (const reading::ReadLetter &letter : letters) {
        char16_t code = 0;
        ChrConv2Unicode(letter.code, &code);
        line.push_back(letter_of(code, letter.startsWord, letter.confidence, letter.box));
    }
    return line;
}

RECT place_of(const Line &line)
{
    RECT place{};
    for (const Letter &letter : line)
        place = Hull(place, letter.box);
    return place;
}

// Rows may be so tight that they overlap.
bool is_beside(const RECT &a, const RECT &b)
{
    const int middle = (a.top + a.bottom) / 2;
    return OverlapAcross(a, b) && b.top <= middle && middle < b.bottom;
}

std::vector<std::string> words_of(const Line &line)
{
    std::vector<std::string> words;
    for (const Letter &letter : line) {
        if (words.empty() || letter.startsWord)
            words.emplace_back();
        append_utf8(words.back(), letter.code);
    }
    return words;
}

std::string joined(std::span<const std::string> words)
{
    std::string text;
    for (const std::string &word : words)
        text += (&word == words.data() ? "" : " ") + word;
    return text;
}
std::string text_of(const Line &line) { return joined(words_of(line)); }

std::string changed_words(std::span<const std::string> old, std::span<const std::string> now)
{
    while (!old.empty() && !now.empty() && old.front() == now.front()) {
        old = old.subspan(1);
        now = now.subspan(1);
    }
    while (!old.empty() && !now.empty() && old.back() == now.back()) {
        old = old.first(old.size() - 1);
        now = now.first(now.size() - 1);
    }
    if (old.size() == now.size())
        for (size_t i = 0; i < old.size(); ++i)
            if (old[i] == now[i])
                return changed_words(old.first(i), now.first(i)) + ", " + changed_words(old.subspan(i), now.subspan(i));
    return joined(old) + " -> " + joined(now);
}

std::string changed_doubts(const Line &before, const Line &after, const std::vector<std::string> &words)
{
    std::string text;
    size_t word = 0;
    for (size_t i = 0, told = words.size(); i < after.size(); ++i) {
        word += i > 0 && after[i].startsWord;
        if (before[i].isDoubtful == after[i].isDoubtful || word == told)
            continue;
        text += (text.empty() ? "(" : " (") + words[word] + (after[i].isDoubtful ? " is doubtful)" : " is sure)");
        told = word;
    }
    return text;
}

// Empty when they look alike.
std::string difference(const Line &before, const Line &after)
{
    const std::vector<std::string> old = words_of(before), now = words_of(after);
    return old == now ? changed_doubts(before, after, now) : changed_words(old, now);
}

// ---- what the corrections did ----

struct CorrectedLine {
    RECT place;
    std::string read, changes, now;
};

struct Corrections {
    std::mutex mutex; // lines are read side by side
    std::atomic<bool> areWatched = false;
    std::string languages;
    std::vector<CorrectedLine> lines;
    std::vector<RECT> places; // of the page's lines, in reading order

    void add(std::string_view name, const Line &before, const Line &after)
    {
        const std::string change = difference(before, after), read = text_of(before);
        if (change.empty())
            return;
        const RECT place = place_of(before);
        auto line = std::ranges::find_if(
            lines, [&](const CorrectedLine &l) { return l.now == read && is_beside(place, l.place); });
        if (line == lines.end())
            line = lines.insert(line, {place, read, {}, {}});
        char start[60];
        std::snprintf(start, sizeof start, "    %-36.*s ", int(name.size()), name.data());
        line->changes += start + change + '\n';
        line->now = text_of(after);
    }

    // In reading order, cells before their row.
    std::string text()
    {
        const auto order = [&](const CorrectedLine &line) {
            const RECT &place = line.place;
            const auto row = std::ranges::find_if(places, [&](const RECT &r) { return is_beside(place, r); });
            return std::tuple(row - places.begin(), place.right, -place.left, line.read);
        };
        std::ranges::sort(lines, {}, order);
        std::string text;
        for (const CorrectedLine &line : lines)
            text += line.read + '\n' + line.changes + line.now + "\n\n";
        return text;
    }
} gCorrections;

std::string gLeftOut;
std::atomic<bool> gWasLeftOut = false;

} // namespace

bool reading::correction_runs(std::string_view name)
{
    if (name != gLeftOut)
        return true;
    gWasLeftOut = true;
    return false;
}

void reading::correction_ran(std::string_view name, const std::vector<PlacedLetter> &before, const LineRead &line)
{
    const std::lock_guard lock(gCorrections.mutex);
    if (!gCorrections.areWatched || line.languages.size() < gCorrections.languages.size())
        return;
    if (line.languages.size() > gCorrections.languages.size()) { // up to now it was tried which of them is the page's
        gCorrections.languages = line.languages;
        gCorrections.lines.clear();
    }
    gCorrections.add(name, line_of(before), line_of(line.letters));
}

void reading::correction_ran(std::string_view name, const std::vector<ReadZone> &before,
                             const std::vector<ReadZone> &after)
{
    const std::lock_guard lock(gCorrections.mutex);
    if (!gCorrections.areWatched)
        return;
    const bool isFirst = gCorrections.places.empty();
    for (size_t zone = 0; zone < after.size(); ++zone)
        for (size_t i = 0; i < after[zone].lines.size(); ++i) {
            const Line line = line_of(before[zone].lines[i]);
            if (isFirst)
                gCorrections.places.push_back(place_of(line));
            gCorrections.add(name, line, line_of(after[zone].lines[i]));
        }
}

namespace {

// ---- pages, as ./recognize reads them ----

HIMG load(const char *file, int32_t number)
{
    HIMG page = nullptr;
    ZovLoadImgFilePage(file, number, &page);
    const std::string straight =
        std::filesystem::temp_directory_path() / ("bench_letter_corrections" + std::to_string(getpid()) + ".jpg");
    if (page && straighten_photograph(page, file, straight)) {
        ZovFreeImg(page);
        ZovLoadImgFilePage(straight.c_str(), 0, &page);
        std::filesystem::remove(straight);
    }
    if (page)
        correct_resolution(&page);
    return page;
}

std::vector<Line> lines_of(HIMG page)
{
    LETTER *letters = nullptr;
    int32_t count = 0;
    ZovGetLetters(page, &letters, &count);
    std::vector<Line> lines;
    for (int32_t i = 0; i < count; ++i) {
        const LETTER &l = letters[i];
        if (i == 0 || letters[i - 1].ends & LETTER_END_LINE)
            lines.emplace_back();
        lines.back().push_back({l.code,
                                l.spaces > 0,
                                (l.doubt & LETTER_DOUBT_MASK) >= LETTER_DOUBT_SUSPECT,
                                {l.left, l.top, l.left + l.width, l.top + l.height}});
    }
    ZovFreeLetters(page, letters);
    return lines;
}

std::vector<Line> read(const char *file, int32_t number)
{
    const HIMG page = load(file, number);
    ZOVERR code = page ? ZovPreprocessImg(page) : ZOV_FILE_READ;
    if (code == ZOV_OK)
        code = ZovLocateZones(page, nullptr);
    gCorrections.areWatched = true; // what was read before showed which way up it lies
    if (code == ZOV_OK)
        code = ZovRecognize(page, ".");
    gCorrections.areWatched = false;
    if (code != ZOV_OK)
        std::fprintf(stderr, "%s: answer %u\n", file, unsigned(code));
    std::vector<Line> lines;
    if (page) {
        lines = lines_of(page);
        ZovFreeImg(page);
    }
    return lines;
}

std::string corrections_of(const char *file, int32_t number)
{
    gCorrections.languages.clear();
    gCorrections.lines.clear();
    gCorrections.places.clear();
    if (read(file, number).empty())
        return "Nothing was read.\n\n";
    return gCorrections.lines.empty() ? "No correction changed anything.\n\n" : gCorrections.text();
}

// The line at the same place, or null.
const Line *same_line(const Line &line, const std::vector<Line> &others)
{
    const Line *same = nullptr;
    int64_t most = 0;
    for (const Line &other : others)
        if (const int64_t common = Area(Intersect(place_of(line), place_of(other))); common > most) {
            most = common;
            same = &other;
        }
    return same;
}

std::string changes_without(const std::string &correction, const char *file, int32_t number)
{
    gLeftOut.clear();
    const std::vector<Line> with = read(file, number);
    gLeftOut = correction;
    const std::vector<Line> without = read(file, number);
    std::string text;
    const auto compare = [&text](const Line &before, const Line &after) {
        if (const std::string change = difference(before, after); !change.empty())
            text += text_of(before) + "\n    " + change + "\n\n";
    };
    for (const Line &line : with) {
        const Line *other = same_line(line, without);
        compare(line, other ? *other : Line());
    }
    for (const Line &line : without)
        if (!same_line(line, with))
            compare({}, line);
    return text;
}

} // namespace

int main(int count, char **arguments)
{
    std::string languages = "english", leftOut;
    std::vector<std::string> images(arguments + 1, arguments + count);
    while (images.size() > 2 && (images[0] == "-l" || images[0] == "--without")) {
        (images[0] == "-l" ? languages : leftOut) = images[1];
        images.erase(images.begin(), images.begin() + 2);
    }
    if (images.empty() || images[0].starts_with('-')) {
        std::fputs("see the head of bench/letter_corrections.cpp\n", stderr);
        return 2;
    }
    ZovInit(0);
    ImfEL(1);
    ZovSetImgSource(IMG_SOURCE_FILE);
    ZovSetImgConvMode(IMG_CONV_GRAY);
    if (!choose_languages(languages))
        return 2;
    for (const std::string &image : images) {
        int32_t pages = 0;
        if (const ZOVERR code = ZovGetImgFilePageCount(image.c_str(), &pages)) {
            std::fprintf(stderr, "%s: answer %u\n", image.c_str(), unsigned(code));
            return 1;
        }
        for (int32_t page = 0; page < pages; ++page) {
            const std::string text =
                leftOut.empty() ? corrections_of(image.c_str(), page) : changes_without(leftOut, image.c_str(), page);
            if (!text.empty())
                std::printf("==== %s, page %d\n\n%s", image.c_str(), page + 1, text.c_str());
        }
    }
    ZovQuit();
    if (!leftOut.empty() && !gWasLeftOut) {
        std::fprintf(stderr, "No correction %s would have run.\n", leftOut.c_str());
        return 1;
    }
    return 0;
}
