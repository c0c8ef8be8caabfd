// A header whose letters are set far apart, over all columns of the page: "V I T A L   S I G N S". Each column would begin with
// its share of them.
#include "DECOMP/texts/texts.h"

namespace decomp {

namespace {

constexpr int FEWEST_LETTERS = 5;

// As high as it is wide, or nearly so.
bool is_letter(const RECT &word)
{
    constexpr int WIDEST = 130; // hundredths of its height
    return 100 * Width(word) < WIDEST * Height(word);
}

bool holds_letters(const Context &c, const Block &b)
{
    const std::vector<RECT> words = WordsOf(c, b);
    return IsPlainText(b) && b.lineCount == 1 && std::all_of(words.begin(), words.end(), is_letter);
}

// Between words there is room for a letter or two.
bool are_spread(std::vector<RECT> letters)
{
    constexpr int WIDEST_GAP = 4; // times the narrowest
    std::sort(letters.begin(), letters.end(), [](const RECT &a, const RECT &b) { return a.left < b.left; });
    int least = INT32_MAX, most = 0;
    for (size_t i = 1; i < letters.size(); ++i) {
        const int gap = letters[i].left - letters[i - 1].right;
        least = std::min(least, gap);
        most = std::max(most, gap);
    }
    return letters.size() >= FEWEST_LETTERS && least > Height(letters[0]) && most < WIDEST_GAP * least;
}

} // namespace

void JoinSpreadHeader(Context &c)
{
    const Block *highest = nullptr;
    for (int i = 0; i < c.blockCount; ++i)
        if (const Block &b = c.blocks[i]; IsPlainText(b) && (!highest || b.rect.top < highest->rect.top))
            highest = &b;
    if (!highest || !holds_letters(c, *highest))
        return;
    std::vector<int> parts;
    std::vector<RECT> letters;
    RECT all{};
    for (int i = 0; i < c.blockCount; ++i)
        if (const Block &b = c.blocks[i]; StandLevel(b.rect, highest->rect) && holds_letters(c, b)) {
            const std::vector<RECT> words = WordsOf(c, b);
            letters.insert(letters.end(), words.begin(), words.end());
            parts.push_back(i);
            all = Hull(all, b.rect);
        }
    if (parts.size() < 2 || !are_spread(std::move(letters)) || !HoldsOnly(c, all, parts))
        return;
    JoinTexts(c, parts);
    DropEmptyBlocks(c);
}

} // namespace decomp
