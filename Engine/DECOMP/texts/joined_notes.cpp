// Years, places and page numbers at the right margin are read with the line that they belong to.
//
// A page that has them sets one on the level of each entry, all ending at the same edge: curricula vitae, programmes,
// lists of contents. Left by themselves they would be read behind whole paragraphs. One or two such lines may be
// anything, such as the date of a letter.
#include "DECOMP/columns/columns.h"
#include "DECOMP/texts/texts.h"

namespace decomp {

namespace {

constexpr int FEWEST_NOTES = 3; // lines on a page
constexpr int RAGGED = 10;      // a tenth of an inch

class RightNotes {
public:
    explicit RightNotes(Context &context) : c_(context)
    {
        for (int i = 0; i < c_.blockCount; ++i)
            if (is_text(i))
                right_ = std::max(right_, int(c_.blocks[i].rect.right));
    }

    void join()
    {
        int lines = 0;
        std::vector<int> notes;
        for (int i = 0; i < c_.blockCount; ++i)
            if (is_note(i)) {
                notes.push_back(i);
                lines += c_.blocks[i].lineCount;
            }
        if (notes.empty() || lines + lines_in_place(c_.blocks[notes[0]].rect.right) < FEWEST_NOTES)
            return;
        for (const int note : notes)
            join_with_entries(note);
        DropEmptyBlocks(c_);
    }

private:
    bool is_text(int i) const { return IsPlainText(c_.blocks[i]) && c_.blocks[i].lineCount; }

    // Whose notes are in one block with them already.
    int lines_in_place(int edge) const
    {
        const std::vector<RECT> lines = LinesWithNotes(c_, edge);
        const int slack = c_.words.height() / 2;
        return int(std::count_if(lines.begin(), lines.end(), [&](const RECT &line) {
            for (int i = 0; i < c_.blockCount; ++i)
                if (is_text(i) && Contains(Widened(c_.blocks[i].rect, slack), line))
                    return true;
            return false;
        }));
    }

    const RECT &line(const Block &b, int l) const { return c_.lines[b.firstLine + l].rect; }

    bool has_line_beside(const RECT &note) const
    {
        constexpr int COMMON = 50; // hundredths of the lower line's height
        for (int i = 0; i < c_.blockCount; ++i)
            if (const Block &b = c_.blocks[i]; is_text(i) && b.rect.right < note.left)
                for (int l = 0; l < b.lineCount; ++l)
                    if (StandLevel(line(b, l), note, COMMON))
                        return true;
        return false;
    }

    bool is_note(int i) const
    {
        constexpr int FROM_EDGE = 4; // a quarter of an inch, to the right edge of the page's text
        const Block &b = c_.blocks[i];
        if (!is_text(i) || b.rect.right < right_ - c_.xres / FROM_EDGE)
            return false;
        for (int l = 0; l < b.lineCount; ++l)
            if (const RECT &r = line(b, l); b.rect.right - r.right > c_.xres / RAGGED ||
                                            100 * Width(r) > WIDEST_NOTE * c_.xres || !has_line_beside(r))
                return false;
        return true;
    }

    // Texts beside each other whose lines stand at other heights are no rows of entries.
    bool in_step(int one, int other) const
    {
        constexpr int MOST = 80; // of a hundred lines
        const auto linesOf = [&](int i) {
            std::vector<RECT> lines;
            for (int l = 0; l < c_.blocks[i].lineCount; ++l)
                lines.push_back(line(c_.blocks[i], l));
            return lines;
        };
        return !OverlapDown(c_.blocks[one].rect, c_.blocks[other].rect) ||
               LevelLines(linesOf(one), linesOf(other)) >= MOST;
    }

    void join_with_entries(int note)
    {
        RECT all = c_.blocks[note].rect;
        std::vector<int> joined = {note};
        for (int i = 0; i < c_.blockCount; ++i)
            if (is_text(i) && i != note && OverlapDown(c_.blocks[i].rect, c_.blocks[note].rect)) {
                for (size_t k = 1; k < joined.size(); ++k)
                    if (!in_step(joined[k], i))
                        return;
                joined.push_back(i);
                all = Hull(all, c_.blocks[i].rect);
            }
        if (!AlleyAcross(c_, all) && HoldsOnly(c_, all, joined)) // no narrow columns
            JoinTexts(c_, joined);
    }

    Context &c_;
    int right_ = 0; // edge of the page's text
};

} // namespace

void JoinRightNotes(Context &c)
{
    if (!c.singleColumn)
        RightNotes(c).join();
}

} // namespace decomp
