// The text of a table row by row: SortLettersByCells.
//
// Engines read a table column by column or block by block. The runs between two line ends are sorted by their
// baselines and put side by side as long as they continue each other on one line.
//
// Typed parameters: test_sort_words cuts at words as well, test_sort_base trusts the engine's baselines;
// save_lcs_nonsort and save_lcs_sort name files that keep the letters as they were and as they are then.
#include <algorithm>
#include <cstdlib>
#include <vector>

#include "Ground/guard.h"
#include "Ground/later_rooms.h"
#include "IMG/registry.h"
#include "Letters/zones/text_runs.h"
#include "decomp.h"
#include "img.h"
#include "qvkit/params.h"

namespace letters {

namespace {

constexpr int PATH_SIZE = 260;

INT_THRESHOLD sortWords("test_sort_words", 0, nullptr, "bool");
INT_THRESHOLD sortBase("test_sort_base", 0, nullptr, "bool");
INT_THRESHOLD sortAll("test_sort_all", 0, nullptr, "bool"); // old parameter files name it; nothing reads it
ARRAY_THRESHOLD saveBefore("_save_lcs_nonsort", "", PATH_SIZE);
ARRAY_THRESHOLD saveAfter("_save_lcs_sort", "", PATH_SIZE);

// A dump that cannot be written is no reason to fail.
void dump(const LETTER *letters, int count, const char *path)
{
    if (path[0])
        if (auto *write = later_room<ZOVERR(const LETTER *, int32_t, const char *)>("OcrWriteLcs2"))
            write(letters, count, path);
}

// The companions, if any, move with their letters.
void sort_table(LETTER *letters, int32_t *companions, int count, int yres)
{
    const uint8_t ends = LETTER_END_LINE | (sortWords ? LETTER_END_WORD : 0);
    std::vector<TextRun> runs = cut_runs(letters, count, ends, yres, sortBase ? Baseline::OF_ENGINE : Baseline::OF_BOX);
    const std::vector<RunLine> lines = build_lines(runs);

    std::vector<LETTER> sorted;
    std::vector<int32_t> sortedCompanions;
    sorted.reserve(size_t(count));
    for (const RunLine &line : lines) {
        for (const int i : line) {
            const TextRun &run = runs[size_t(i)];
            const size_t start = sorted.size();
            sorted.insert(sorted.end(), letters + run.first, letters + run.first + run.count);
            if (companions)
                sortedCompanions.insert(sortedCompanions.end(), companions + run.first,
                                        companions + run.first + run.count);
            if (i != line.front() && sorted[start].spaces == 0)
                sorted[start].spaces = 1;
            sorted.back().ends &= uint8_t(~(LETTER_END_LINE | LETTER_END_PARAGRAPH));
        }
        sorted.back().ends |= LETTER_END_LINE;
    }
    for (LETTER &letter : sorted)
        letter.cell = 0;
    sorted.back().ends |= LETTER_END_CELL;
    std::copy(sorted.begin(), sorted.end(), letters);
    std::copy(sortedCompanions.begin(), sortedCompanions.end(), companions);
}

void sort_tables(const CImage &image, LETTER *letters, int32_t *companions, int count)
{
    int start = 0;
    for (int zone = 0; zone < image.ZoneCount(); ++zone) {
        if (image.Zone(zone).type != ZONE_TABLE || !image.Zone(zone).Table())
            continue;
        while (start < count && letters[start].zone < zone)
            ++start;
        int end = start;
        while (end < count && letters[end].zone == zone)
            ++end;
        if (end > start)
            sort_table(letters + start, companions ? companions + start : nullptr, end - start, image.YRes());
        start = end;
    }
}

} // namespace

} // namespace letters

int32_t SortLettersByCells(HIMG handle, int32_t *companions)
{
    using namespace letters;
    const ZOVERR code = guarded([=] {
        const ImageTurn turn(handle, PageUse::CHANGES);
        const CImage *image = turn.image();
        int32_t count = 0;
        LETTER *text = image ? image->GetText(&count) : nullptr;
        if (!image)
            return turn.refusal();
        if (!text || count <= 0)
            return ZOV_OK;
        dump(text, count, saveBefore);
        sort_tables(*image, text, companions, count);
        dump(text, count, saveAfter);
        return ZOV_OK;
    });
    return code == ZOV_OK;
}
