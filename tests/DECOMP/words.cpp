// Words and text lines of drawn letters, at 300 dpi.
#include "DECOMP/words/words.h"

#include <doctest/doctest.h>

#include "DECOMP/steps.h"
#include "drawn_page.h"
#include "zovcore.h"

using namespace decomp;

namespace {

struct Letters : DrawnPage {
    Letters() : DrawnPage(2000, 1000) {}

    // Letters of 20 by 30 pixels with their tops at y; answers the end of the last one.
    int word(int x, int y, int count, int gap = 5)
    {
        for (int i = 0; i < count; ++i, x += 20 + gap)
            frame({x, y, x + 20, y + 30}, 4);
        return x - gap;
    }
    WordsFound find(RECT area = {0, 0, 2000, 1000}, bool judge = false) { return FindWords(image, area, judge); }
};

std::vector<RECT> by_left(const WordsFound &found)
{
    std::vector<RECT> rects;
    for (const DECOMPSEGM &word : found.words)
        rects.push_back(word.rect);
    std::sort(rects.begin(), rects.end(), [](const RECT &a, const RECT &b) { return a.left < b.left; });
    return rects;
}

} // namespace

TEST_CASE("letters make words up to the next wide gap")
{
    Letters page;
    const int end = page.word(100, 100, 2);
    const int next = page.word(end + 20, 100, 2); // an ordinary space
    page.word(next + 30, 100, 2);                 // a wide one
    page.fill({108, 86, 122, 98});                // an accent on the first letter
    page.word(100, 160, 2);                       // next line
    const WordsFound found = page.find();
    REQUIRE(found.words.size() == 3);
    CHECK(SameRect(found.words[0].rect, {100, 86, next, 130}));
    CHECK(SameRect(found.words[1].rect, {next + 30, 100, next + 75, 130}));
    CHECK(SameRect(found.words[2].rect, {100, 160, 145, 190}));
    CHECK(found.words[0].bodyHeight == 30);
    CHECK_FALSE(found.fixedPitch);
}

TEST_CASE("a dotted leader is a word of its own")
{
    Letters page;
    const int end = page.word(100, 100, 5);
    int x = end + 15;
    for (int i = 0; i < 12; ++i, x += 20)
        page.fill({x, 124, x + 6, 130});
    page.word(x + 10, 100, 2);
    const std::vector<RECT> words = by_left(page.find());
    REQUIRE(words.size() == 3);
    CHECK(words[0].right == end);
    CHECK(words[1].top == 124);
    CHECK(words[2].left == x + 10);
}

TEST_CASE("letters that touch their underline are a word; a line that hangs askew is none")
{
    Letters page;
    const int end = page.word(100, 100, 8);
    page.fill({100, 128, end, 132});
    for (int x = 100; x < 700; ++x)
        page.fill({x, 300 + x / 25, x + 1, 303 + x / 25});
    const WordsFound found = page.find();
    REQUIRE(found.words.size() == 1);
    CHECK(SameRect(found.words[0].rect, {100, 100, end, 132}));
}

TEST_CASE("typewriter text shows its pitch and is cut where a letter is missing")
{
    Letters page;
    for (int line = 0; line < 8; ++line)
        for (int i = 0; i < 30; ++i)
            if (i % 10 != 5) // the gap is no wider than one between words
                page.frame({100 + 18 * i, 100 + 60 * line, 112 + 18 * i, 130 + 60 * line}, 3);
    const WordsFound found = page.find();
    CHECK(found.fixedPitch);
    CHECK(found.words.size() == 8 * 4);
}

TEST_CASE("areas without words, and areas rather like pictures")
{
    Letters page;
    CHECK(page.find({5000, 0, 6000, 100}).words.empty());
    CHECK(page.find({10, 10, 10, 500}).words.empty());
    for (int y = 100; y < 900; y += 5)
        for (int x = 100; x < 900; x += 5)
            page.fill({x, y, x + 2, y + 2});
    const WordsFound specks = page.find({0, 0, 1000, 1000}, true);
    CHECK(specks.words.empty());
    CHECK(specks.pictureLikeness == 0);
    page.clear({400, 400, 600, 500});
    page.word(420, 420, 6);
    CHECK(page.find({0, 0, 1000, 1000}, true).pictureLikeness > 1000);
    CHECK(page.find({0, 0, 250, 1000}, true).pictureLikeness == 0); // too narrow to tell
    page.clear({0, 0, 2000, 1000});
    page.text({100, 100, 1900, 900});
    CHECK(page.find({0, 0, 2000, 1000}, true).pictureLikeness <= 5);
}

TEST_CASE("a host gets words, or the image's answer")
{
    Letters page;
    page.word(100, 100, 4);
    DECOMPSEGM *words = nullptr;
    uint16_t count = 0;
    int32_t pitch = 0, picture = 0;
    REQUIRE(DecompSegment(page.image.Handle(), &words, &count, &pitch, nullptr, &picture) == ZOV_OK);
    REQUIRE(count == 1);
    CHECK(SameRect(words[0].rect, {100, 100, 195, 130}));
    CHECK(words[0].valid == 0);
    ZovMemFree(words);
    CHECK(DecompSegment(nullptr, &words, &count, &pitch, nullptr, nullptr) == ZOV_IMG_HANDLE);
    CHECK(words == nullptr);
    CHECK(count == 0);
}
