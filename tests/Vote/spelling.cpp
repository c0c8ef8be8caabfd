#include "reading.h"

namespace {

// The text with an "!" behind every marked letter.
std::u16string marked(const Letters &letters)
{
    std::u16string text;
    for (const LETTER &letter : letters) {
        if (letter.spaces)
            text += u' ';
        text += I2U(letter.code);
        if (letter.doubt & LETTER_DOUBT_WORD)
            text += u'!';
    }
    return text;
}

} // namespace

TEST_CASE("Letters of unknown words are marked, of words with hyphens part by part")
{
    const Words words{"sun", "set", "sunset", "red", "to"};
    const struct {
        std::u16string text, marked;
        bool suspect, goodWordsToo;
    } cases[] = {
        {u"red sunset", u"red sunset", true, false},
        {u"rad sunset", u"r!a!d! sunset", true, false},
        {u"rad sunset", u"rad sunset", false, false}, // nobody doubts it
        {u"rad sunset", u"r!a!d! sunset", false, true},
        {u"sun-\nset", u"sun-set", true, false},
        {u"red-to-sat", u"red-to-!s!a!t!", true, false},
        {u"rad-to-set", u"r!a!d!-to-set", true, false},
        {u"\"red, (sun)\"", u"\"red, (sun)\"", true, false},
        {u"(rad) red\xFFFD", u"(!r!a!d!)! r!e!d!\xFFFD!", true, false},
    };
    REQUIRE(_VoteInit() == ZOV_OK);
    for (const auto &test : cases) {
        Letters letters = Reading(test.text).letters;
        for (LETTER &letter : letters)
            letter.doubt = test.suspect ? LETTER_DOUBT_WORD : 0;
        CHECK(_SpellText(nullptr, words, letters.data(), uint16_t(letters.size()), test.goodWordsToo, 0, 0) == ZOV_OK);
        CHECK(marked(letters) == test.marked);
    }
    _VoteQuit();
}
