// A user dictionary of 100,000 words beside the library for language dictionaries with the same words added: loading
// them in random order, and checks of 10,000 different words, half of them unknown.
#include <algorithm>
#include <cstdio>
#include <fstream>
#include <hunspell/hunspell.hxx>
#include <random>
#include <string>
#include <vector>

#include "Spell/user_words.h"
#include "rounds.h"
#include "spell.h"
#include "zovapi.h"

namespace {

constexpr char FILE_NAME[] = "bench_dictionary.ud", WORDS[] = "bench_dictionary.dic",
               AFFIXES[] = "bench_dictionary.aff";
constexpr size_t COUNT = 100'000, CHECKED = 10'000;

// Syllables, so that many words begin alike, as in a language.
std::vector<std::string> invent(size_t count)
{
    constexpr const char *SYLLABLES[] = {"ba",  "ren", "to",  "li",  "sk",  "or",  "mund", "e",
                                         "chi", "val", "ter", "ons", "da",  "phy", "in",   "gu",
                                         "per", "al",  "ze",  "no",  "car", "mi",  "ust",  "wen"};
    std::mt19937 random(1);
    std::vector<std::string> words;
    while (words.size() < count) {
        while (words.size() < count + count / 4) {
            std::string word;
            for (size_t syllables = 2 + random() % 4; syllables; --syllables)
                word += SYLLABLES[random() % std::size(SYLLABLES)];
            words.push_back(word);
        }
        std::sort(words.begin(), words.end());
        words.erase(std::unique(words.begin(), words.end()), words.end());
    }
    std::shuffle(words.begin(), words.end(), random);
    words.resize(count);
    return words;
}

std::u16string wide(const std::string &word) { return {word.begin(), word.end()}; }

void write(const char *name, const std::string &text) { std::ofstream(name) << text; }

} // namespace

int main()
{
    const std::vector<std::string> all = invent(COUNT + CHECKED / 2);
    const std::vector<std::string> words(all.begin(), all.begin() + COUNT);
    const std::vector<std::string> checked(all.end() - CHECKED, all.end());
    std::string list;
    for (const std::string &word : words)
        list += word + "\n";
    write(FILE_NAME, list);
    write(WORDS, std::to_string(COUNT) + "\n"); // makes room for as many
    write(AFFIXES, "SET ISO8859-1\n");
    ZovInit(0);

    bench::compare(
        "load 100,000 words in random order",
        [] {
            spell::UserWords own;
            spell::read_user_words(FILE_NAME, "", own);
        },
        [&] {
            Hunspell peer(AFFIXES, WORDS);
            for (const std::string &word : words)
                peer.add(word);
        });

    spell::UserWords own;
    spell::read_user_words(FILE_NAME, "", own);
    Hunspell peer(AFFIXES, WORDS);
    for (const std::string &word : words)
        peer.add(word);
    std::vector<std::u16string> wideWords;
    for (const std::string &word : checked)
        wideWords.push_back(wide(word));
    size_t known = 0, peerKnown = 0;
    bench::compare(
        "check 10,000 words",
        [&] {
            known = 0;
            for (const std::u16string &word : wideWords)
                known += own.sections[0]->check(word) != CHK_REJECTED;
        },
        [&] {
            peerKnown = 0;
            for (const std::string &word : checked)
                peerKnown += peer.spell(word);
        });
    std::printf("    both know %zu and %zu of them\n", known, peerKnown);

    SpellSetUD(FILE_NAME, nullptr);
    uint32_t verdict;
    SpellCheckSectionWord(nullptr, wideWords[0].c_str(), &verdict);
    const double each = bench::milliseconds([&] {
                            for (size_t i = 0; i < 1000; ++i)
                                SpellCheckSectionWord(nullptr, wideWords[i].c_str(), &verdict);
                        }) /
                        1000;
    std::printf("%-44s %9.3f ms\n", "SpellCheckSectionWord, each", each);
    ZovQuit();
    for (const char *file : {FILE_NAME, WORDS, AFFIXES})
        std::remove(file);
}
