// The vote's own word lists: read from text files, with the forms that flags ask for.
#include <cstdlib>
#include <memory>

#include "Ground/guard.h"
#include "Platform/ascii.h"
#include "chr.h"
#include "qvkit/voteexperts.h"

namespace {

enum FORM : unsigned { CAPITALS = 1, SMALL = 2, GENITIVE = 4, PLURAL = 8, SHORTENED = 16 };

std::string changed(std::string word, char (*change)(char))
{
    for (char &c : word)
        c = change(c);
    return word;
}

char upper(char c) { return ascii::upper(c); }
char lower(char c) { return ascii::lower(c); }

std::vector<std::string> forms_of(const std::string &word, unsigned flags)
{
    std::vector<std::string> forms = {word};
    if (flags & SHORTENED)
        forms.push_back(word.substr(0, word.size() - 1));
    for (size_t i = 0, stems = forms.size(); i < stems; ++i) {
        const std::string stem = forms[i];
        if (flags & GENITIVE)
            forms.push_back(stem + "'s");
        if (flags & PLURAL)
            forms.push_back(stem + "s");
    }
    for (size_t i = 0, plain = forms.size(); i < plain; ++i) {
        const std::string form = forms[i];
        if (flags & CAPITALS)
            forms.push_back(changed(form, upper));
        if (flags & SMALL)
            forms.push_back(changed(form, lower));
    }
    return forms;
}

} // namespace

// The first line that has a word counts.
void CVDictArray::ConvAndIns(const std::string &word, uint32_t line, const EXPORTSET &set)
{
    std::vector<uint16_t> codes(word.size());
    for (size_t i = 0; i < word.size(); ++i)
        check_code(ChrConvTmpSetFromBit8(uint8_t(word[i]), &set, &codes[i]));
    if (!codes.empty())
        words_.emplace(std::move(codes), line);
}

bool CVDictArray::BuildOurDict(const std::string &file)
{
    constexpr size_t LONGEST_LINE = 128, LONGEST_WORD = 124;
    const std::unique_ptr<std::FILE, int (*)(std::FILE *)> opened(std::fopen(file.c_str(), "rb"), std::fclose);
    if (!opened)
        return false;
    EXPORTSET *created = nullptr;
    check_code(ChrCreateTmpSet("Windows ANSI", &created));
    const std::unique_ptr<EXPORTSET, ZOVERR (*)(EXPORTSET *)> set(created, ChrFreeTmpSet);
    char buffer[LONGEST_LINE];
    uint32_t number = 0;
    while (std::fgets(buffer, sizeof buffer, opened.get())) {
        std::string line = buffer;
        line.erase(line.find_last_not_of("\r\n") + 1);
        if (line.empty() || line.compare(0, 2, "//") == 0)
            continue;
        unsigned flags = 0;
        if (const size_t space = line.rfind(' '); space != line.npos) {
            flags = unsigned(std::strtoul(line.c_str(), nullptr, 10));
            line.erase(0, space + 1);
        }
        if (!line.empty() && line.size() <= LONGEST_WORD)
            for (const std::string &form : forms_of(line, flags))
                ConvAndIns(form, number, *set);
        ++number;
    }
    return true;
}

uint32_t CVDictArray::Find(const uint16_t *codes, uint32_t length) const
{
    const auto at = words_.find(std::vector<uint16_t>(codes, codes + length));
    return at == words_.end() ? VOTE_NONE : at->second;
}
