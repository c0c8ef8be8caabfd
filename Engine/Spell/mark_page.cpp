// Checks the words of a recognised page and marks the letters of those that no dictionary confirms.
//
// A word runs to the next letter that ends one; the marks for this are set first. A word divided at a line end is
// one word. One that is not found is checked again without the punctuation around it, and then, when it has hyphens,
// part by part. User dictionaries may also hold a divided word with its hyphen, as hosts copy it from a page.
#include <algorithm>

#include "Ground/guard.h"
#include "Ground/recognition_settings.h"
#include "IMG/registry.h"
#include "Spell/zone_verdict.h"
#include "chr.h"
#include "img.h"

namespace spell {
namespace {

constexpr size_t LONGEST_TEXT = 250, MOST_HYPHENS = 249, MOST_DIVIDED = 3;

struct Part {
    size_t first, last; // letters; a hyphen belongs to both parts beside it
    std::u16string text;
};

struct Word {
    size_t first, last;
    std::u16string text;
    std::u16string printed; // with the hyphens that divide it
    std::vector<Part> parts;
    bool suspect = false; // some letter says so already
};

bool ends_line(const LETTER &letter) { return letter.ends & LETTER_END_LINE; }

// Collects the word that starts at first, together with its parts. For "well-known" in letters 0
// to 9 the parts are "well" over 0 to 4 and "known" over 4 to 9.
Word word_at(const LETTER *letters, size_t count, size_t first)
{
    // One empty part exists from the start, so parts.back() is valid at the first letter.
    Word word = {first, first, {}, {}, {{first, first, {}}}};
    for (size_t i = first; i < count; ++i) {
        const LETTER &letter = letters[i];
        // Moves on even when the text is full, so a very long word is still marked to its end and
        // the next word starts behind it.
        word.last = word.parts.back().last = i;
        word.suspect = word.suspect || letter.doubt & LETTER_DOUBT_WORD;
        bool isHyphen = letter.code == CHR_HYPHEN;
        // Soft hyphens and hyphens at a line end only divide the word, so they go into printed but
        // not into text. A word divided after "exam" has the text "example" and is printed
        // "exam-ple".
        bool isText = letter.code != CHR_SOFT_HYPHEN && !(isHyphen && ends_line(letter));
        if (isText && word.text.size() < LONGEST_TEXT && (!isHyphen || word.parts.size() <= MOST_HYPHENS)) {
            word.text += I2U(letter.code);
            // The part before already ends at this letter, so the hyphen falls into both ranges.
            // Neither part has it in its text.
            if (isHyphen)
                word.parts.push_back({i, i, {}});
            else
                word.parts.back().text += word.text.back();
        }
        if (word.printed.size() < LONGEST_TEXT)
            word.printed += letter.code == CHR_SOFT_HYPHEN ? u'-' : I2U(letter.code);
        if (letter.ends & LETTER_END_WORD)
            break;
    }
    return word;
}

// Takes an inclusive range, clears the word doubt on it and leaves the other doubt bits alone.
void accept(LETTER *letters, size_t first, size_t last, int32_t language)
{
    for (size_t i = first; i <= last; ++i) {
        letters[i].doubt &= uint8_t(~LETTER_DOUBT_WORD);
        letters[i].language = int16_t(language);
    }
}

// An answer can say "found" without naming a dictionary, as for text that is only punctuation;
// there is no language to take from it then.
int32_t language_of(const Answer &answer)
{
    return answer.dictionary ? answer.dictionary->description().language : int32_t(NO_LANGUAGE);
}

// The letters of the parts that are found. They get the language of the last one found before the last hyphen.
void accept_parts(LETTER *letters, const Word &word, const AttachedList &dictionaries)
{
    // The answers are gathered first, because the language for the accepted letters is known only
    // after all parts were asked.
    std::vector<bool> found;
    int32_t language = NO_LANGUAGE;
    for (const Part &part : word.parts) {
        std::u16string_view text = stripped(part.text, true, {});
        // A part with nothing left after stripping, such as the one behind a trailing hyphen,
        // counts as found. It has no dictionary, so it does not affect the language.
        Answer answer = text.empty() ? Answer{CHK_FOUND, nullptr} : Answer{CHK_NOT_FOUND, nullptr};
        if (!text.empty() && is_checkable(text))
            answer = check_word(dictionaries, text);
        found.push_back(answer.verdict >= CHK_FOUND);
        if (found.back() && answer.dictionary && &part != &word.parts.back())
            language = language_of(answer);
    }
    // The letters of parts that were not found keep the mark that check() set. A hyphen between a
    // found and an unfound part is cleared, since it belongs to both.
    for (size_t i = 0; i < found.size(); ++i)
        if (found[i])
            accept(letters, word.parts[i].first, word.parts[i].last, language);
}

class PageCheck {
public:
    PageCheck(CImage &image, const AttachedList &dictionaries) : image_(image), dictionaries_(dictionaries) {}

    void check(LETTER *letters, const Word &word) const
    {
        const LETTER &first = letters[word.first];
        // A word without doubt whose first letter already has a language is accepted without a
        // lookup, and that language is spread over all its letters.
        if (!word.suspect && first.language != NO_LANGUAGE)
            return accept(letters, word.first, word.last, first.language);
        Answer answer;
        // After an error the letters stay as they were, neither marked nor accepted.
        if (ask(first.zone, word.text, answer))
            return;
        // The two texts differ when a dividing hyphen was left out of text, and only then can the
        // printed form give a new answer.
        if (answer.verdict <= CHK_NOT_FOUND && word.printed != word.text)
            ask_user(first.zone, word.printed, answer);
        // CHK_NOT_CHECKED here clears the mark too, but the letters get NO_LANGUAGE because no
        // dictionary confirmed them.
        if (answer.verdict > CHK_NOT_FOUND)
            return accept(letters, word.first, word.last,
                          answer.verdict == CHK_NOT_CHECKED ? int32_t(NO_LANGUAGE) : language_of(answer));
        // The whole word is marked before its parts are tried, so accept_parts() only has to clear
        // the parts that are found.
        for (size_t i = word.first; i <= word.last; ++i)
            letters[i].doubt |= LETTER_DOUBT_WORD;
        // Applies to words with one to three hyphens, that is, two to four parts.
        if (word.parts.size() > 1 && word.parts.size() <= MOST_DIVIDED + 1)
            accept_parts(letters, word, dictionaries_);
    }

private:
    ZOVERR ask(int32_t zone, const std::u16string &text, Answer &answer) const
    {
        ZOVERR result = ask_whole(zone, text, answer);
        std::u16string bare(stripped(text, true, {}));
        // The bare text is asked only when the full text was not found and stripping changed
        // something, which saves a second identical lookup.
        if (result || answer.verdict > CHK_NOT_FOUND || bare == text)
            return result;
        if (!bare.empty())
            return ask_whole(zone, bare, answer);
        // Nothing but punctuation is left, so there is no word that could be wrong.
        answer = {CHK_FOUND, nullptr};
        return ZOV_OK;
    }

    // Only user dictionaries, the host's too; the answer stays when they do not know the text. A host's CHK_FOUND only
    // agrees with what a dictionary found.
    void ask_user(int32_t zone, const std::u16string &text, Answer &answer) const
    {
        // A separate answer, so that a failed or fruitless lookup cannot overwrite the one that
        // the caller has.
        Answer own;
        const std::u16string bare(stripped(text, true, {}));
        if (is_checkable(bare) && !check_zone_word(image_, zone, dictionaries_, USER_LANGUAGE, bare, own) &&
            (own.verdict > CHK_FOUND || (own.verdict == CHK_FOUND && own.dictionary)))
            answer = own;
    }

    ZOVERR ask_whole(int32_t zone, const std::u16string &text, Answer &answer) const
    {
        // Text that is not checkable keeps this verdict, which sends ask() on to the text without
        // its punctuation.
        answer = {CHK_NOT_FOUND, nullptr};
        return is_checkable(text) ? check_zone_word(image_, zone, dictionaries_, ANY_LANGUAGE, text, answer) : ZOV_OK;
    }

    CImage &image_;
    const AttachedList &dictionaries_;
};

void clear_marks(LETTER *letters, int32_t count)
{
    // Rejected letters keep their doubt, as it does not come from the spelling check alone.
    for (LETTER *letter = letters; letter < letters + count; ++letter)
        if (letter->code != CHR_REJECTED)
            letter->doubt &= uint8_t(~LETTER_DOUBT_WORD);
}

bool is_language(int32_t language) { return language >= 0 && language < ZOV_LANGUAGES; }

int32_t zone_language(const CImage &image, const LETTER &letter)
{
    return letter.zone < image.ZoneCount() ? image.Zone(letter.zone).language1 : int32_t(NO_LANGUAGE);
}

} // namespace
} // namespace spell

using namespace spell;

void ChkMarkWordEnds(LETTER *letters, uint32_t count)
{
    for (uint32_t i = 0; i < count; ++i) {
        const LETTER &letter = letters[i];
        // A hyphen with spaces before it stands alone and does not divide a word, so a line that
        // ends in "word -" ends the word, while one that ends in "exam-" does not.
        bool divided = letter.code == CHR_SOFT_HYPHEN || (letter.code == CHR_HYPHEN && !letter.spaces);
        // The test for the last letter comes first, so letters[i + 1] is never read past the end.
        // Within a line, a word ends where the next letter has spaces before it.
        bool ends = i + 1 == count || (ends_line(letter) ? !divided : letters[i + 1].spaces != 0);
        letters[i].ends = uint8_t((letter.ends & ~LETTER_END_WORD) | (ends ? LETTER_END_WORD : 0));
    }
}

ZOVERR ChkText(HIMG image, HCHK check)
{
    if (!image)
        return ZOV_OK;
    return guarded([&]() -> ZOVERR {
        const ImageTurn turn(image, PageUse::CHANGES);
        CImage *page = turn.image();
        if (!page)
            return turn.refusal();
        int32_t count = 0;
        LETTER *letters = page->GetText(&count);
        // With spelling switched off, marks from an earlier check are removed instead of being
        // left on the page.
        if (!letters || !recognitionSettings.spell) {
            clear_marks(letters, letters ? count : 0);
            return ZOV_OK;
        }
        ChkMarkWordEnds(letters, uint32_t(count));
        // Needs the word ends set just before. A line-end hyphen that does not end a word becomes
        // a soft hyphen, which ChkMarkWordEnds also treats as dividing, so checking the page again
        // finds the same word ends.
        for (LETTER *letter = letters; letter < letters + count; ++letter)
            if (letter->code == CHR_HYPHEN && ends_line(*letter) && !(letter->ends & LETTER_END_WORD))
                letter->code = CHR_SOFT_HYPHEN;
        Dictionaries dictionaries;
        if (attached_to(check, dictionaries))
            return ZOV_OK;
        PageCheck words(*page, *dictionaries);
        for (size_t first = 0; first < size_t(count);) {
            stop_point();
            Word word = word_at(letters, size_t(count), first);
            words.check(letters, word);
            // The words follow each other without gaps, and last is at least first, so the loop
            // always advances.
            first = word.last + 1;
        }
        return ZOV_OK;
    });
}

ZOVERR ChkConsolidateLang(HIMG image)
{
    return guarded([&]() -> ZOVERR {
        const ImageTurn turn(image, PageUse::CHANGES);
        CImage *page = turn.image();
        if (!page)
            return turn.refusal();
        LANG_ENA enabled;
        ChrGetLanguages(enabled);
        std::vector<int32_t> languages;
        for (int32_t n = 0; n < ZOV_LANGUAGES; ++n)
            if (enabled[n])
                languages.push_back(n);
        // Tells whether a doubt means anything: if an enabled language has no dictionary, a word
        // may be unconfirmed just because nothing could confirm it. With no language enabled this
        // is true.
        bool complete = std::all_of(languages.begin(), languages.end(), language_has_dictionary);
        int32_t count = 0;
        LETTER *letters = page->GetText(&count);
        for (LETTER *letter = letters; letters && letter < letters + count; ++letter) {
            // With one language enabled each letter gets it, whatever it had before; with none,
            // each gets NO_LANGUAGE.
            if (languages.size() < 2) {
                letter->language = int16_t(languages.empty() ? int32_t(NO_LANGUAGE) : languages[0]);
                if (!complete)
                    letter->doubt &= uint8_t(~LETTER_DOUBT_WORD);
            } else if (!is_language(letter->language)) {
                // With several languages only letters without a valid one are changed. They take
                // the first language of their zone, and lose the doubt only if the zone has none
                // either and the dictionaries are incomplete.
                int32_t language = zone_language(*page, *letter);
                if (is_language(language))
                    letter->language = int16_t(language);
                else if (!complete)
                    letter->doubt &= uint8_t(~LETTER_DOUBT_WORD);
            }
        }
        return ZOV_OK;
    });
}
