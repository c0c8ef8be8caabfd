// Words joined with what belongs to them. Every rule asks that no third word gets in the way.
#include "DECOMP/words/letter_text.h"
#include "DECOMP/words/words.h"

namespace decomp {

namespace {

constexpr int FEW_LETTERS = 8; // more than these inside another word are a word of their own

// Works on the caller's tables in place, and its passes depend on their order. Words must be
// sorted by bottom edge, as each_before relies on it. A joined word is only marked inactive, so
// indexes stay valid during a pass; take_stray_letters is the one that removes such words. Those
// joined after it remain in the table, and whoever reads it must look at `active`. The second
// take_contained catches what the words have grown around meanwhile.
class Joining {
public:
    explicit Joining(LetterText &letters) : text_(letters) {}

    void run()
    {
        take_contained();
        take_right_neighbours();
        take_stray_letters();
        take_accents();
        take_single_letters();
        take_contained();
    }

private:
    int count() const { return int(text_.words.size()); }
    Word &word(int i) { return text_.words[size_t(i)]; }

    // f(j) for the earlier active words whose bottom lies below a line, nearest first, until it answers false.
    template <class F>
    void each_before(int i, int above, F f)
    {
        // Inactive words keep their rectangle and their place, so they may end the search as well
        // as any other.
        for (int j = i - 1; j >= 0 && word(j).rect.bottom > above; --j)
            if (word(j).active && !f(j))
                return;
    }

    // j stands before i, so i reaches lower.
    void join(int i, int j)
    {
        // Both lists must be sorted by left edge for the merge. The bottom of `into` does not
        // change, because `from` reaches no lower, and so the table stays sorted.
        Word &into = word(i), &from = word(j);
        std::vector<int> letters;
        std::merge(into.letters.begin(), into.letters.end(), from.letters.begin(), from.letters.end(),
                   std::back_inserter(letters), [&](int a, int b) {
                       return text_.letters[size_t(a)].rect.left < text_.letters[size_t(b)].rect.left;
                   });
        into.letters = std::move(letters);
        into.rect = Bounds(into.rect, from.rect);
        from.active = false;
    }

    void take_contained()
    {
        for (int i = 0; i < count(); ++i) {
            if (!word(i).active)
                continue;
            // Collected first and joined afterwards, because it is all or none: an eighth word
            // inside, or more than FEW_LETTERS letters in them together, leaves every one as it
            // is.
            std::vector<int> inside;
            int letters = 0;
            each_before(i, word(i).rect.top, [&](int j) {
                if (Contains(word(i).rect, word(j).rect)) {
                    inside.push_back(j);
                    letters += word(j).count();
                }
                return inside.size() <= 7;
            });
            if (inside.size() <= 7 && letters <= FEW_LETTERS)
                for (int j : inside)
                    join(i, j);
        }
    }

    // Small ones at the end of a word, such as hyphens and full stops.
    void take_right_neighbours()
    {
        for (int i = 0; i < count(); ++i) {
            if (!word(i).active)
                continue;
            // A copy, so the window does not move on as the word grows. A word 40 high that ends
            // at 200 takes what lies within 200..240. The count of 2 stands for the word and its
            // neighbour, so a third one in their common rectangle forbids the join.
            const RECT r = word(i).rect;
            const int h = Height(r);
            const RECT end = {r.right, r.top - h / 4, r.right + h, r.bottom + h / 4};
            each_before(i, r.top, [&](int j) {
                if (Contains(end, word(j).rect) && text_.words_over(Bounds(word(i).rect, word(j).rect)) <= 2)
                    join(i, j);
                return true;
            });
        }
    }

    void take_stray_letters()
    {
        for (int i = 0; i < int(text_.letters.size()); ++i) {
            Letter &letter = text_.letters[size_t(i)];
            const RECT &r = letter.rect;
            if (letter.state == IN_WORD || Width(r) > text_.xres / 4 || Height(r) > text_.yres / 4 ||
                text_.words_over(r) != 1)
                continue;
            // The search finds a word, since exactly one active word overlaps the letter.
            const auto home = std::find_if(text_.words.begin(), text_.words.end(),
                                           [&](const Word &w) { return w.active && Overlap(w.rect, r); });
            if (const RECT grown = Bounds(home->rect, r); text_.words_over(grown) == 1) {
                text_.insert(*home, i);
                home->rect = grown;
                letter.state = IN_WORD;
            }
        }
        // A letter may have moved the bottom of its word down, so the order that each_before needs
        // is restored here.
        std::erase_if(text_.words, [](const Word &w) { return !w.active; });
        std::stable_sort(text_.words.begin(), text_.words.end(),
                         [](const Word &a, const Word &b) { return a.rect.bottom < b.rect.bottom; });
    }

    // How far above a word its accents and dots may begin.
    int accent_height(int h) const
    {
        // The share shrinks as words get higher. At a yres of 300, a height of 40 allows 20, 210
        // allows 60 and 300 allows 50.
        return h < text_.yres / 6 ? h / 2 : h < text_.yres / 2 ? h / 3 : h >= text_.yres ? h / 6 : h * 2 / 7;
    }

    void take_accents()
    {
        for (int i = 0; i < count(); ++i) {
            if (!word(i).active)
                continue;
            const RECT r = word(i).rect;
            const int reach = accent_height(Height(r));
            // One pixel more than the reach, because each_before leaves out bottoms that lie on
            // the line itself.
            each_before(i, r.top - reach - 1, [&](int j) {
                if (is_accent(i, j, reach))
                    join(i, j);
                return true;
            });
        }
    }

    bool is_accent(int i, int j, int reach)
    {
        const RECT &r = word(i).rect, &a = word(j).rect;
        const int letters = word(i).count(), marks = word(j).count();
        if (a.top < r.top - reach || a.top > r.top || a.left < r.left || a.right > r.right || Height(a) > reach ||
            Width(a) > Height(r) || marks > 3 || marks > 2 * letters)
            return false;
        // What lies between may be accents too, but not text.
        const RECT between = {r.left, a.top, r.right, r.top};
        // Counts the letters of all marks in the band above the word, not just this one's. Two for
        // each letter are allowed, so a word of two letters may have four; a piece of more than
        // three letters there is taken for text.
        int all = marks;
        bool free = true;
        each_before(i, between.top, [&](int k) {
            if (k != j && Overlap(word(k).rect, between)) {
                free = word(k).count() <= 3;
                all += word(k).count();
            }
            return free;
        });
        return free && all <= 2 * letters;
    }

    void take_single_letters()
    {
        // The letter is counted among the words over it, so 2 means exactly one other.
        for (int i = 0; i < count(); ++i) {
            if (!word(i).active || word(i).count() != 1 || text_.words_over(word(i).rect) != 2)
                continue;
            // The other word may reach lower and stand later in the table, so all are searched,
            // and max and min give join the order it needs.
            for (int j = 0; j < count(); ++j)
                if (j != i && word(j).active && Overlap(word(j).rect, word(i).rect)) {
                    if (text_.words_over(Bounds(word(i).rect, word(j).rect)) <= 2)
                        join(std::max(i, j), std::min(i, j));
                    break;
                }
        }
    }

    LetterText &text_;
};

} // namespace

void JoinWords(LetterText &text) { Joining(text).run(); }

} // namespace decomp
