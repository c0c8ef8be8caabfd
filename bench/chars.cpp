// Text conversion beside the system's converter, and word checks beside the spelling library asked directly.

#include <array>
#include <cstdlib>
#include <fstream>
#include <hunspell/hunspell.hxx>
#include <iconv.h>
#include <random>
#include <string>
#include <vector>

#include "chk.h"
#include "chr.h"
#include "rounds.h"
#include "spell.h"

namespace {

constexpr char AFFIXES[] = "/usr/share/hunspell/en_US.aff", WORDS[] = "/usr/share/hunspell/en_US.dic";

void fail(const char *what)
{
    std::fprintf(stderr, "%s\n", what);
    std::exit(1);
}

std::u16string repeated(const std::u16string &sentence, size_t letters)
{
    std::u16string text;
    while (text.size() < letters)
        text += sentence;
    return text;
}

void bench_conversion(const char *name, const char *set, const char *codePage, const std::u16string &sentence)
{
    const std::u16string text = repeated(sentence, 1 << 20);
    std::vector<uint8_t> ours(text.size() + 1), peers(text.size() + 1);
    std::u16string back(text.size() + 1, u'\0');
    if (ChrSetExport(set))
        fail("no such code set");

    auto convert = [](iconv_t converter, const void *from, size_t fromSize, void *to, size_t toSize) {
        char *in = static_cast<char *>(const_cast<void *>(from)), *out = static_cast<char *>(to);
        if (iconv(converter, &in, &fromSize, &out, &toSize) == size_t(-1))
            fail("the peer cannot convert the text");
    };
    iconv_t to = iconv_open(codePage, "UTF-16LE"), from = iconv_open("UTF-16LE", codePage);
    bench::compare((std::string(name) + ", from Unicode").c_str(),
                   [&] {
                       uint32_t size = uint32_t(ours.size());
                       if (ChrConvExportFromUnicodeString(text.c_str(), &size, ours.data()))
                           fail("the text cannot be converted");
                   },
                   [&] { convert(to, text.data(), text.size() * 2, peers.data(), text.size()); });
    peers.back() = 0;
    if (ours != peers)
        fail("the converted texts differ");
    bench::compare((std::string(name) + ", to Unicode").c_str(),
                   [&] { ChrConvExport2UnicodeString(ours.data(), uint32_t(back.size() * 2), back.data()); },
                   [&] { convert(from, peers.data(), text.size(), back.data(), text.size() * 2); });
    iconv_close(to);
    iconv_close(from);
}

// Entries of the dictionary in any order, without their affixes.
std::vector<std::string> distinct_words(size_t count)
{
    std::ifstream file(WORDS);
    std::vector<std::string> words;
    std::string line;
    std::getline(file, line);
    while (std::getline(file, line))
        words.push_back(line.substr(0, line.find('/')));
    std::shuffle(words.begin(), words.end(), std::mt19937(1));
    words.resize(std::min(words.size(), count));
    return words;
}

// Words as often as texts have them: the one in place n about 1/n as often as the first.
std::vector<std::string> words_of_a_page(const std::vector<std::string> &known, size_t count)
{
    std::vector<std::string> words;
    std::mt19937 random(2);
    std::vector<double> weights;
    for (size_t i = 1; i <= known.size(); ++i)
        weights.push_back(1.0 / double(i));
    std::discrete_distribution<size_t> place(weights.begin(), weights.end());
    while (words.size() < count)
        words.push_back(known[place(random)]);
    return words;
}

void bench_words(const char *name, HCHK check, Hunspell &peer, const std::vector<std::string> &words)
{
    std::vector<std::array<char16_t, 32>> unicode(words.size()); // as close together as the peer's
    for (size_t i = 0; i < words.size(); ++i)
        std::copy_n(words[i].begin(), std::min(words[i].size(), unicode[i].size() - 1), unicode[i].begin());
    size_t ours = 0, peers = 0;
    bench::compare(
        name,
        [&] {
            ours = 0;
            for (const auto &word : unicode) {
                uint32_t verdict;
                ChkWord(check, word.data(), &verdict, nullptr);
                ours += verdict == CHK_FOUND;
            }
        },
        [&] {
            peers = 0;
            for (const std::string &word : words)
                peers += peer.spell(word);
        });
    if (ours != peers)
        fail("the verdicts differ");
}

} // namespace

int main()
{
    if (ChrInit() || SpellInit())
        fail("the library does not start");
    bench_conversion("French", "Windows ANSI", "CP1252", u"Où est passé le garçon qui mangeait du bœuf ? ");
    bench_conversion("Russian", "Windows Cyrillic", "CP1251", u"Съешь ещё этих мягких французских булок. ");

    HCHK check;
    ChkAttachDicts(nullptr, 0, &check);
    DICTDESC dictionary;
    uint32_t count;
    for (ZOVERR end = ChkGetFirstLangDict(&dictionary, &count); !end; end = ChkGetNextLangDict(&dictionary))
        if (std::string(dictionary.text).ends_with("en_US"))
            ChkAddDict(check, dictionary.handle);
    Hunspell peer(AFFIXES, WORDS);
    const std::vector<std::string> known = distinct_words(20000);
    bench_words("20000 different words", check, peer, known);
    bench_words("20000 words of text", check, peer, words_of_a_page(known, 20000));
    ChkFreeCheckHandle(check);
    SpellQuit();
    ChrQuit();
}
