// bench_corrections IMAGE...    what the correction of misread words mends and spoils
//
// Beside each image lies its text as printed, NAME.txt; vote_pages.py sets such pages. A word counts as right when the
// text has it, wherever it stands. With the letters' own alternatives, 37 words were mended for each one spoilt; a pair of
// letters belongs into Data/tev.szo when it mends five.
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <map>
#include <string>
#include <vector>

#include "chr.h"
#include "rounds.h"
#include "spell.h"
#include "utf8.h"
#include "zovapi.h"

namespace {

using Words = std::map<std::string, int>;

// Without the signs around it, so that a doubtful comma does not hide a word.
std::string bare(const std::string &word)
{
    auto isSign = [](char letter) { return std::ispunct(uint8_t(letter)) != 0; };
    const auto first = std::find_if_not(word.begin(), word.end(), isSign);
    return {first, std::find_if_not(word.rbegin(), std::make_reverse_iterator(first), isSign).base()};
}

std::vector<std::string> words_of(HIMG page)
{
    LETTER *letters = nullptr;
    int32_t count = 0;
    ZovGetLetters(page, &letters, &count);
    std::vector<std::string> words(1);
    for (int32_t i = 0; i < count; ++i) {
        append_utf8(words.back(), letters[i].code);
        if (letters[i].ends & LETTER_END_WORD)
            words.emplace_back();
    }
    ZovFreeLetters(page, letters);
    return words;
}

Words truth_of(std::filesystem::path image)
{
    std::ifstream file(image.replace_extension(".txt"));
    Words words;
    for (std::string word; file >> word;)
        ++words[bare(word)];
    return words;
}

struct Totals {
    int mended = 0, spoilt = 0, others = 0;
} totals;

void read(const char *image)
{
    HIMG page = nullptr;
    if (ZovLoadImgFilePage(image, 0, &page) != ZOV_OK) {
        std::printf("%s cannot be read\n", image);
        return;
    }
    ZovPreprocessImg(page);
    ZovLocateZones(page, nullptr);
    ZovRecognize(page, ".");
    const std::vector<std::string> before = words_of(page);
    const double time = bench::milliseconds([&] { SpellAll(page); });
    const std::vector<std::string> after = words_of(page);
    uint32_t all, alternatives, confusions, wildcards;
    SpellGetCorrWordNum(&all, &alternatives, &confusions, &wildcards);
    std::printf("%s: %.1f ms, %u by alternatives, %u by confusions, %u filled in\n", image, time, alternatives,
                confusions, wildcards);
    const Words truth = truth_of(image);
    for (size_t i = 0; i < std::min(before.size(), after.size()); ++i) {
        if (before[i] == after[i])
            continue;
        const bool was = truth.count(bare(before[i])), is = truth.count(bare(after[i]));
        ++(was == is ? totals.others : is ? totals.mended : totals.spoilt);
        std::printf("  %s %s -> %s\n",
                    was == is ? "      "
                    : is      ? "mended"
                              : "spoilt",
                    before[i].c_str(), after[i].c_str());
    }
    ZovFreeImg(page);
}

} // namespace

int main(int count, char **images)
{
    ZovInit(0);
    ZovSetImgSource(IMG_SOURCE_FILE);
    SpellSetLang(0);
    for (int i = 1; i < count; ++i)
        read(images[i]);
    std::printf("mended %d, spoilt %d, neither %d\n", totals.mended, totals.spoilt, totals.others);
    ZovQuit();
}
