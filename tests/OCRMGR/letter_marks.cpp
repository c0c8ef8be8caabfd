// Large initials, and words and signs above or below their line.
#include "ocr.h"
#include "page.h"

namespace {

constexpr int32_t X_HEIGHT = 20, LINE = 40, POINTS = 10; // pixels, pixels, points at 300 dpi

// Letters 10 pixels apart. A word begins at every blank.
struct Text {
    std::vector<LETTER> letters;

    void line(const std::string &text, int32_t left, int32_t top)
    {
        for (size_t i = 0; i < text.size(); ++i)
            if (text[i] != ' ')
                add(text[i], left + 10 * int32_t(i), top, X_HEIGHT, i > 0 && text[i - 1] == ' ');
        letters.back().ends = LETTER_END_LINE;
    }
    LETTER &add(char sign, int32_t left, int32_t top, int32_t height, bool space = false)
    {
        LETTER letter{};
        letter.left = uint16_t(left);
        letter.top = uint16_t(top);
        letter.width = uint16_t(height / 3);
        letter.height = uint16_t(height);
        letter.baseline = int16_t(height);
        letter.spaces = space;
        letter.code = uint16_t(0x2000 + uint8_t(sign));
        letter.size = POINTS;
        letters.push_back(letter);
        return letters.back();
    }
    // The signs that a function marks, in their order.
    std::string marked(ZOVERR (*flag)(HIMG), uint8_t LETTER::*field, uint8_t bits) const
    {
        Page page(Sheet(800, 600, 300));
        REQUIRE(attach(page) == ZOV_OK);
        REQUIRE(flag(page) == ZOV_OK);
        std::string signs;
        int32_t count = 0;
        const LETTER *now = CImage::CheckHandle(page)->GetText(&count);
        for (int32_t i = 0; i < count; ++i)
            if (now[i].*field & bits)
                signs += char(now[i].code);
        return signs;
    }

private:
    ZOVERR attach(HIMG image) const
    {
        auto *block = static_cast<LETTER *>(ZovMemAlloc(ZOV_MEM_PLAIN, letters.size() * sizeof(LETTER)));
        std::copy(letters.begin(), letters.end(), block);
        return CImage::CheckHandle(image)->Attach(block, int32_t(letters.size())) ? ZOV_OK : ZOV_NO_MEMORY;
    }
};

} // namespace

TEST_CASE("large initials are drop caps, or tall letters of their own line")
{
    const struct {
        const char *what, *initial;
        int32_t top, height; // of the initial; the first line stands at 100
        int32_t besides;     // where the lines that follow begin
        const char *dropCap, *tall;
    } cases[] = {
        {"beside three lines", "O", 100, 100, 60, "O", ""},
        {"after a quotation mark", "\"O", 100, 100, 60, "\"O", ""},
        {"the text stands elsewhere", "O", 100, 100, 200, "", ""},
        {"no letter at all", "+", 100, 100, 60, "", ""},
        {"in its own line", "O", 60, 60, 0, "", "O"},
        {"not large enough", "O", 70, 50, 0, "", ""},
    };
    for (const auto &c : cases) {
        CAPTURE(c.what);
        Text text;
        int32_t left = 10;
        for (const char *sign = c.initial; *sign; ++sign, left += 25)
            text.add(*sign, left, c.top, c.height);
        text.line("nce upon a time there", 80, 100);
        text.line("was a page that nobody", 10 + c.besides, 100 + LINE);
        text.line("had ever read at all", 10 + c.besides, 100 + 2 * LINE);
        text.line("until it was scanned", 10, 100 + 3 * LINE);
        CHECK(text.marked(FlagDropCapLetters, &LETTER::marks, LETTER_MARK_DROP_CAP) == c.dropCap);
        CHECK(text.marked(FlagDropCapLetters, &LETTER::marks, LETTER_MARK_TALL) == c.tall);
    }
}

TEST_CASE("what stands above or below its line is marked")
{
    const struct {
        const char *what;
        int32_t shift; // of the word in the middle, downwards
        uint8_t size;
        const char *raised, *lowered;
    } cases[] = {
        {"on the line", 0, POINTS, "", ""},     {"a little off", 4, POINTS, "", ""},
        {"an exponent", -12, POINTS, "12", ""}, {"an index", 12, POINTS, "", "12"},
        {"of unknown size", -12, 255, "", ""},
    };
    for (const auto &c : cases) {
        CAPTURE(c.what);
        Text text;
        text.line("area 12 metres", 10, 100);
        for (LETTER &letter : text.letters)
            if (letter.code < 0x2040) { // the digits
                letter.top = uint16_t(letter.top + c.shift);
                letter.size = c.size;
            }
        CHECK(text.marked(FlagIndexLetters, &LETTER::style, LETTER_STYLE_RAISED) == c.raised);
        CHECK(text.marked(FlagIndexLetters, &LETTER::style, LETTER_STYLE_LOWERED) == c.lowered);
    }
    Text formula; // a single letter within a word
    formula.line("xn", 10, 100);
    formula.letters.front().ends = 0;
    formula.add('2', 40, 84, 12).ends = LETTER_END_LINE;
    formula.letters[1].ends = 0;
    CHECK(formula.marked(FlagIndexLetters, &LETTER::style, LETTER_STYLE_RAISED) == "2");
}
