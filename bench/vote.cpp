// The vote on a dense page, and the alignment of two texts beside edlib, which finds the fewest edits.
#include "qvkit/vote.h"

#include <algorithm>
#include <cstdio>
#include <edlib.h>
#include <random>
#include <string>

#include "Vote/TextLayer/text_alignment.h"
#include "Vote/voting.h"
#include "chr.h"
#include "rounds.h"

namespace {

// Times the vote and the alignment of texts on made-up input of two lengths. For the vote, random
// text is laid out as letters on a page, and copies of it get errors at known places. For the
// alignment, a text is compared with a misread copy at three rates of error, and edlib does the
// same, so that both the time and the number of characters matched can be set side by side. All
// random numbers have fixed seeds, so runs can be compared.
constexpr uint32_t PAGE = 8000, BOOK = 70000; // characters

// Words have 2 to 9 letters and a blank after them. The length is checked only between words, so
// the text can be up to 9 characters longer than asked.
std::string random_text(uint32_t length)
{
    std::mt19937 random(1);
    std::string text;
    while (text.size() < length) {
        for (uint32_t letters = 2 + random() % 8; letters-- > 0;)
            text += char('a' + random() % 26);
        text += ' ';
    }
    return text;
}

// One character in `rate` is replaced, lost or doubled.
std::string misread(const std::string &text, uint32_t rate)
{
    std::mt19937 random(2);
    std::string result;
    for (char c : text) {
        // 3 keeps the character and is by far the most frequent. Otherwise 0 loses it, 1 puts an x
        // in its place and 2 writes it twice.
        const uint32_t kind = random() % rate ? 3 : random() % 3;
        if (kind)
            result += kind == 1 ? 'x' : c;
        if (kind == 2)
            result += c;
    }
    return result;
}

void bench_alignment(uint32_t length, uint32_t rate)
{
    const std::string a = random_text(length), b = misread(a, rate);
    // The text is plain ASCII, so each character becomes one 16-bit unit and both sides align the
    // same sequences.
    const std::u16string wideA(a.begin(), a.end()), wideB(b.begin(), b.end());
    const std::string name = std::to_string(length) + " characters aligned, 1 in " + std::to_string(rate) + " wrong";
    size_t same = 0, sameOfPeer = 0;
    bench::compare(
        name.c_str(),
        [&] {
            const voting::TextMarks marks =
                voting::align_texts(reinterpret_cast<const uint16_t *>(wideA.data()), uint32_t(a.size()),
                                    reinterpret_cast<const uint16_t *>(wideB.data()), uint32_t(b.size()));
            // A dot marks a character that has its match in the other text.
            same = size_t(std::count(marks.a.begin(), marks.a.end(), '.'));
        },
        [&] {
            // Aligns the texts from end to end with no limit on the edits. The path has to be
            // asked for, as the matches are counted from it.
            EdlibAlignResult result = edlibAlign(a.data(), int(a.size()), b.data(), int(b.size()),
                                                 edlibNewAlignConfig(-1, EDLIB_MODE_NW, EDLIB_TASK_PATH, nullptr, 0));
            sameOfPeer =
                size_t(std::count(result.alignment, result.alignment + result.alignmentLength, EDLIB_EDOP_MATCH));
            edlibFreeAlignResult(result);
        },
        5);
    std::printf("  the same characters found: %.2f %%, peer %.2f %%\n", 100.0 * double(same) / length,
                100.0 * double(sameOfPeer) / length);
}

// Places 100 characters on a line, 24 pixels apart: number 250 lands at left 1200, top 80. A blank
// makes no letter but sets `spaces` on the next one.
voting::Letters laid_out(const std::string &text)
{
    constexpr int LINE = 100, WIDTH = 20, PITCH = 40;
    voting::Letters letters;
    uint8_t spaces = 0;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] == ' ') {
            spaces = 1;
            continue;
        }
        LETTER letter = {};
        letter.left = uint16_t(i % LINE * (WIDTH + 4)), letter.top = uint16_t(i / LINE * PITCH);
        letter.width = WIDTH, letter.height = 30, letter.size = 10;
        letter.code = U2I(char16_t(text[i]));
        letter.spaces = spaces;
        // The end of a line is known only when the next letter lies lower, so the mark goes to the
        // letter before it.
        if (!letters.empty() && letters.back().top != letter.top)
            letters.back().ends = LETTER_END_LINE;
        letters.push_back(letter);
        spaces = 0;
    }
    return letters;
}

void bench_vote(uint32_t length)
{
    const voting::Letters first = laid_out(random_text(length));
    voting::Letters second = first, third = first, voted;
    // Every fortieth letter is made an x, counted from the front in the second text and from the
    // back in the third.
    for (size_t i = 0; i < second.size(); i += 40)
        second[i].code = third[second.size() - 1 - i].code = U2I(u'x');
    // The empty third text makes this a vote between two.
    const double two = bench::milliseconds([&] { voting::vote(nullptr, nullptr, first, second, {}, voted); });
    const double three = bench::milliseconds([&] { voting::vote(nullptr, nullptr, first, second, third, voted); });
    std::printf("vote on %u letters: two engines %.2f ms, three %.2f ms\n", length, two, three);
}

} // namespace

int main()
{
    _VoteInit();
    for (uint32_t length : {PAGE, BOOK}) {
        bench_vote(length);
        for (uint32_t rate : {200, 50, 10})
            bench_alignment(length, rate);
    }
    _VoteQuit();
}
