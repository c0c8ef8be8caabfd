/*
 * Checks how the letters typed into a page and the letters read from its picture are merged into
 * one text, and how two plain strings are aligned mark by mark. A table row gives a layer and a
 * reading to merge, which starts the voting, runs merge_text_layer on a fresh page and returns the
 * text and attributes to compare. The first two tests merge without a dictionary, the third passes
 * one as the check. The last test calls align_texts directly and needs neither a start nor a page.
 */
#include <random>

#include "Vote/TextLayer/text_alignment.h"
#include "Vote/voting.h"
#include "imf.h"
#include "qvkit/params.h"
#include "reading.h"
#include "zovcore.h"

namespace {

// Without spaces and line ends the lines hold 15, 14 and 15 letters. The tests count on that:
// letters 6 to 9 are "came", and the last 15 are the third line.
const std::u16string TEXT = u"Spring came early\nthat year and the\nfarmers were glad";

struct Start {
    Start() { REQUIRE(_VoteInit() == ZOV_OK); }
    ~Start() { _VoteQuit(); }
};

struct Merged {
    std::u16string text;
    uint32_t attributes = 0;
    Letters letters;
    RECT zone;
};

Merged merge(const Letters &layer, const Letters &recognised, HCHK check = nullptr)
{
    // Each merge has a start of its own, so no other may be alive here: a second _VoteInit is
    // refused. Declared first, it is destroyed last, when the page is already gone.
    Start start;
    Page page;
    PDFINFO info = {};
    Merged merged;
    REQUIRE(voting::merge_text_layer(page.handle(), check, &info, layer, recognised, merged.letters) == ZOV_OK);
    merged.text = text_of(merged.letters);
    merged.attributes = info.attributes;
    merged.zone = page.image().Zone(0).rect;
    return merged;
}

Letters joined(Letters letters, const Letters &more)
{
    letters.insert(letters.end(), more.begin(), more.end());
    return letters;
}

} // namespace

TEST_CASE("A text layer alone comes out in reading order, each glyph once")
{
    const Reading page(TEXT);
    const struct {
        const char *what;
        Letters layer;
    } cases[] = {
        {"as it is", page.letters},
        {"the last line first", joined(Letters(page.letters.end() - 15, page.letters.end()),
                                       Letters(page.letters.begin(), page.letters.end() - 15))},
        {"a word from right to left",
         [&] {
             Letters layer = page.letters;
             // After the reversal the e stands at 6 and the c at 9. Exchanging their space counts
             // keeps the gaps between words at the same places in the sequence.
             std::reverse(layer.begin() + 6, layer.begin() + 10); // "came"
             std::swap(layer[6].spaces, layer[9].spaces);
             return layer;
         }()},
        {"a shadow", joined(page.moved(2, 1).letters, page.letters)},
        {"text beside all zones", joined(page.letters, Reading(u"outside", 400, 2100).letters)},
    };
    // Every row expects plain TEXT, so the moved copy and the word beside all zones must both
    // vanish.
    for (const auto &test : cases) {
        CAPTURE(std::string(test.what));
        CHECK(merge(test.layer, {}).text == TEXT);
    }
}

TEST_CASE("Typed text corrects what was read, unless it is wrong itself")
{
    const Reading page(TEXT);
    const Letters read =
        page.misread(u"came", u"carne").misread(u"year", u"yeor").misread(u"and the", u"andthe").letters;
    Letters secret = page.letters; // a font that hides its encoding
    // The codes are folded onto at most seven letters. Different characters then share a code, and
    // the spelling cannot be won back from the layer alone.
    for (LETTER &letter : secret)
        letter.code = U2I(char16_t(u'a' + letter.code % 7));
    // The m is read as r and n with a gap between them, so one typed letter faces two letters in
    // two words.
    const Letters torn = page.misread(u"farmers", u"farr ners").letters;
    const auto lastLine = page.letters.end() - 15;
    const Letters lastFirst = joined(Letters(lastLine, page.letters.end()), Letters(page.letters.begin(), lastLine));
    Letters partlyBeside = page.moved(0, 14).letters;
    std::copy_n(page.letters.begin(), 15, partlyBeside.begin()); // the first line is in its place
    // Both spellings have the same number of letters, so the indexes still hold: letter 11 is the
    // a of "early", and its box now begins at the c of "came" and is six letter widths wide.
    Letters spread = page.misread(u"came early", u"came eariy").letters;
    spread[11].left = spread[6].left, spread[11].width = uint16_t(6 * Reading::WIDTH); // "a"
    Letters bullets = Reading(u"\x2022 a \x2022 b \x2022 c\n\x2022 d \x2022 e \x2022 f", 400).letters;
    const Letters dots = Reading(u"e a e b e c\ne d e e e f", 400).letters;
    // The comparison counts as 1 for a bullet and as 0 for the rest, which keep their origin.
    for (LETTER &letter : bullets)
        letter.origin += letter.code == U2I(u'\x2022'); // a font of their own
    const Letters scan = Reading(u"Received\nJ. Smith 5 a\nB. Miller 7 c").letters;
    // PDFINFO_MERGED is expected just in the rows with hidden codes, where the reading replaces
    // the typed characters. A typed letter that nobody read becomes U+FFFD there instead of
    // showing its false code.
    const struct {
        const char *what;
        Letters layer, read;
        std::u16string text;
        uint32_t attributes;
    } cases[] = {
        {"both the same", page.letters, page.letters, TEXT, 0},
        {"misread", page.letters, read, TEXT, 0},
        {"boxes beside the ink", page.moved(0, 14).letters, read, TEXT, 0},
        {"text that was not read", page.letters, page.misread(u"farmers ", u"").letters, TEXT, 0},
        {"text that is not typed", page.misread(u"farmers ", u"").letters, page.letters, TEXT, 0},
        {"other order, some boxes beside the ink", partlyBeside, lastFirst, text_of(lastFirst), 0},
        {"secret", secret, page.letters, TEXT, PDFINFO_MERGED},
        {"secret, a letter not read", secret, page.misread(u"that ", u"tha ").letters,
         u"Spring came early\ntha\xFFFD year and the\nfarmers were glad", PDFINFO_MERGED},
        {"secret, other order", secret, lastFirst, text_of(lastFirst), PDFINFO_MERGED},
        {"secret, a letter read as two in two words", secret, torn, text_of(torn), PDFINFO_MERGED},
        {"nothing typed", {}, read, text_of(read), 0},
        {"a letter with its neighbours' ink", page.letters, spread, TEXT, 0},
        {"a ruling line read as a letter", page.letters, joined(page.letters, Reading(u"|", 600).letters), TEXT, 0},
        {"only a stamp above a scan is typed", Reading(u"Received").letters, scan, text_of(scan), 0},
        {"bullets read as letters", joined(page.letters, bullets), joined(page.letters, dots),
         TEXT + u"\n\x2022 a \x2022 b \x2022 c\n\x2022 d \x2022 e \x2022 f", 0},
    };
    for (const auto &test : cases) {
        CAPTURE(std::string(test.what));
        const Merged merged = merge(test.layer, test.read);
        CHECK(merged.text == test.text);
        CHECK(merged.attributes == test.attributes);
    }
    // At 0 the hidden codes come through unchanged, although a full reading is at hand. The value
    // is static and later merges share it, so it is set to 3 again.
    CVoteSync::PD_Checker_CP = 0;
    CHECK(merge(secret, page.letters).text == text_of(secret));
    CVoteSync::PD_Checker_CP = 3;
}

TEST_CASE("A layer that was read itself mends only what no dictionary knows")
{
    const Words words{"Spring", "came", "early", "that", "year", "and", "the", "farmers", "were", "glad"};
    const Reading page(TEXT);
    const Reading layer = page.moved(Reading::WIDTH / 4, 0); // not where the ink is
    Reading wrong = layer;
    for (LETTER &letter : wrong.letters)
        letter.code = U2I(char16_t(u'a' + letter.code % 7));
    // If both sides are unknown words, as "cane" against "carne", the reading stays. Words that
    // were not read are filled in from the layer, yet a surplus "the" is dropped although it is
    // known. The lost t of "that" leaves "tha" here, without the U+FFFD of the test before.
    const struct {
        const char *what;
        Reading layer, read;
        std::u16string text;
    } cases[] = {
        {"misread in the layer", layer.misread(u"came", u"carne"), page, TEXT},
        {"misread now", layer, page.misread(u"came", u"carne"), TEXT},
        {"misread by both", layer.misread(u"came", u"cane"), page.misread(u"came", u"carne"),
         text_of(page.misread(u"came", u"carne").letters)},
        {"words not read", layer, page.misread(u" were glad", u""), TEXT},
        {"noise in the layer", Reading(TEXT + u" x").moved(Reading::WIDTH / 4, 0), page, TEXT},
        {"a wrong layer, a letter not read", wrong, page.misread(u"that ", u"tha "),
         text_of(page.misread(u"that ", u"tha ").letters)},
        {"a lone word in the layer", Reading(TEXT + u" the").moved(Reading::WIDTH / 4, 0), page, TEXT},
    };
    for (const auto &test : cases) {
        CAPTURE(std::string(test.what));
        CHECK(merge(test.layer.letters, test.read.letters, words).text == test.text);
    }

    // Where no dictionary can tell, what was read today stays.
    const Reading list(u"\x2022 apple $84.7 today\nthat year ............ 418\nthe farmers mid-1960 naïve");
    // Some of the false forms are words the dictionary knows: the dots became "the", 1960 became
    // "year" and "naïve" became "naive". Being known must not be enough to displace the reading.
    const Reading old = list.misread(u"\x2022", u"e")
                            .misread(u"$84.7", u"584.7")
                            .misread(u"............", u"the")
                            .misread(u"1960", u"year")
                            .misread(u"ï", u"i");
    const Words more{"Spring", "apple", "today", "that", "year", "the", "farmers", "mid", "naive"};
    CHECK(merge(old.moved(Reading::WIDTH / 4, 0).letters, list.letters, more).text == text_of(list.letters));
}

TEST_CASE("The marks of two texts name the same characters")
{
    // A dot marks a character found in both texts, s one that faces a different character, and i
    // one without a partner. Leaving out "brown " thus gives ten dots, six i and nine dots for the
    // longer text.
    const auto marks = [](const std::u16string &a, const std::u16string &b) {
        voting::TextMarks found = voting::align_texts(reinterpret_cast<const uint16_t *>(a.data()), uint32_t(a.size()),
                                                      reinterpret_cast<const uint16_t *>(b.data()), uint32_t(b.size()));
        return found.a + "|" + found.b;
    };
    CHECK(marks(u"abc", u"abc") == "...|...");
    CHECK(marks(u"abc", u"axc") == ".s.|.s.");
    CHECK(marks(u"", u"ab") == "|ii");
    CHECK(marks(u"the quick brown fox jumps", u"the quick fox jumps") ==
          "..........iiiiii.........|...................");
    std::mt19937 random(1);
    // Of 20 chances, 0 and 1 drop a character, 2 turns it into an x, which a never contains, and
    // the other 17 copy it. With four letters many alignments are possible; the fixed seed gives
    // the same 300 pairs in every run.
    for (int round = 0; round < 300; ++round) {
        std::u16string a, b;
        for (uint32_t length = random() % 400; length-- > 0;)
            a += char16_t(u'a' + random() % 4);
        for (char16_t c : a)
            if (uint32_t chance = random() % 20; chance > 1)
                b += chance == 2 ? u'x' : c;
        // Cuts at the known length of a and skips the bar. The size must be checked before the
        // loops below, which index the marks by positions in the texts.
        const std::string all = marks(a, b), first = all.substr(0, a.size()), second = all.substr(a.size() + 1);
        REQUIRE(second.size() == b.size());
        // Whichever alignment was chosen, the dotted characters must spell the same string on both
        // sides.
        std::u16string sameA, sameB;
        for (size_t i = 0; i < a.size(); ++i)
            if (first[i] == '.')
                sameA += a[i];
        for (size_t i = 0; i < b.size(); ++i)
            if (second[i] == '.')
                sameB += b[i];
        REQUIRE(sameA == sameB);
    }
}
