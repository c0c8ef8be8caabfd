// Checks the words of recognised letters and marks the letters of those that are not known.
//
// A word with hyphens that is not known as a whole is judged part by part. Words without a suspect letter are believed,
// unless the check mode asks for them too.
#include <string>

#include "Ground/stop_point.h"
#include "chk.h"
#include "chr.h"
#include "qvkit/vote.h"

namespace {

struct Word {
    uint32_t first, last; // letters
    std::u16string text{};
    bool suspect = false;
    std::vector<uint32_t> hyphens{};      // letters
    std::vector<std::u16string> parts{1}; // between them
};

bool ends_line(const LETTER &letter) { return letter.ends & LETTER_END_LINE; }

Word word_at(const LETTER *letters, uint32_t count, uint32_t first)
{
    Word word{first, first};
    for (uint32_t i = first; i < count; ++i) {
        const LETTER &letter = letters[i];
        const bool hyphen = letter.code == CHR_HYPHEN;
        word.last = i;
        word.suspect = word.suspect || letter.doubt & LETTER_DOUBT_WORD;
        if (!hyphen || !ends_line(letter)) { // a hyphen at the line's end only divides the word
            word.text += I2U(letter.code);
            if (hyphen) {
                word.hyphens.push_back(i);
                word.parts.emplace_back();
            } else
                word.parts.back() += word.text.back();
        }
        if (letter.ends & LETTER_END_WORD)
            break;
    }
    return word;
}

// As it stands, or without the punctuation around it.
bool is_known(HCHK check, int32_t language, const std::u16string &word)
{
    for (const uint32_t strip : {0, 1}) {
        uint32_t verdict = CHK_REJECTED;
        if (language < 0) // not known yet: any dictionary may answer
            ChkEngineWord(check, word.c_str(), &verdict, nullptr, strip, nullptr);
        else
            ChkEngineLangWord(check, language, word.c_str(), &verdict, nullptr, strip, nullptr);
        if (verdict == CHK_FOUND || verdict == CHK_FOUND_USER)
            return true;
    }
    return false;
}

void mark(LETTER *letters, uint32_t first, uint32_t last, bool known)
{
    for (uint32_t i = first; i <= last; ++i)
        CVoteObj::GetSureFlags(letters[i], known ? 0 : VOTE_SUSPECT);
}

void judge(LETTER *letters, const Word &word, HCHK check, bool goodWordsToo)
{
    const int32_t language = letters[word.first].language;
    const bool known = (!word.suspect && !goodWordsToo) || is_known(check, language, word.text);
    mark(letters, word.first, word.last, known);
    if (known || word.hyphens.empty())
        return;
    for (size_t k = 0; k < word.parts.size(); ++k) {
        const uint32_t from = k ? word.hyphens[k - 1] : word.first;
        const uint32_t to = k < word.hyphens.size() ? word.hyphens[k] : word.last;
        mark(letters, from, to, word.parts[k].empty() || is_known(check, language, word.parts[k]));
    }
}

} // namespace

ZOVERR CSuperior::SpellText(LETTER *letters, uint32_t count, uint8_t)
{
    if (!spell_ || !count)
        return ZOV_OK;
    ChkMarkWordEnds(letters, count);
    for (uint32_t first = 0; first < count;) {
        stop_point();
        const Word word = word_at(letters, count, first);
        judge(letters, word, check_, checkGoodWords_);
        first = word.last + 1;
    }
    return ZOV_OK;
}
