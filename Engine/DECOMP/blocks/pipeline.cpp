// From raw blocks to the blocks of the page.
//
// The steps are listed once, with the condition under which each runs. A second pass follows when the first leaves so
// many small pictures that they must be text.
#include <cstring>

#include "DECOMP/blocks/blocks.h"
#include "DECOMP/ink/ink.h"
#include "Ground/stop_point.h"

namespace decomp {

namespace {

constexpr int TOO_MANY_BLOCKS = 100;  // working blocks that make the page one block
constexpr int TOO_MANY_PICTURES = 15; // small ones count twice

// Raw pieces of one line: close together, low, side by side.
void merge_noise_neighbours(Context &c)
{
    const auto joins = [&](int k) {
        return k >= 0 && Height(c.blocks[k].rect) < c.unit && (c.blocks[k].type == TEXT || c.blocks[k].type == NOISE);
    };
    for (bool merged = true; merged;) {
        merged = false;
        for (int i = 0; i < c.blockCount; ++i) {
            if (c.blocks[i].type != NOISE || !c.blocks[i].active)
                continue;
            const int l = LeftOfBlock(c, i);
            if (joins(l) && c.blocks[l].rect.right > c.blocks[i].rect.left - c.unit / 6) {
                MergeInto(c, i, l);
                merged = true;
            }
            const int r = RightOfBlock(c, i);
            if (joins(r) && c.blocks[r].rect.left < c.blocks[i].rect.right + c.unit / 6) {
                MergeInto(c, i, r);
                merged = true;
            }
        }
    }
    for (int i = 0; i < c.blockCount; ++i)
        if (c.blocks[i].type == NOISE)
            c.blocks[i].type = TEXT;
}

// But for those of a catalogue.
bool may_be_text(const Context &c, const Block &b)
{
    return IsLivePicture(b) && !IsPhotograph(c, b.rect) && !LookOf(c, b.rect).surely_picture();
}

bool too_many_small_pictures(Context &c)
{
    std::vector<Block *> pictures;
    int count = 0;
    for (int i = 0; i < c.firstWorking; ++i)
        if (Block &b = c.blocks[i]; may_be_text(c, b)) {
            pictures.push_back(&b);
            count += Width(b.rect) < c.unit || Height(b.rect) < c.unit ? 2 : 1;
        }
    if (count < TOO_MANY_PICTURES)
        return false;
    for (Block *picture : pictures)
        picture->type = TEXT;
    return true;
}

bool always(const Context &, bool) { return true; }
bool first_pass(const Context &, bool second) { return !second; }
bool non_gridded(const Context &c, bool) { return c.nonGridded; }
bool simple_page(const Context &c, bool second)
{
    return c.singleColumn || second || c.pageHeight < c.unit || c.pageWidth < 2 * c.unit;
}
bool banded(const Context &c, bool) { return c.pipelineMode == BANDED || c.pipelineMode == SIMPLE; }

struct Step {
    const char *name;
    void (*run)(Context &);
    bool (*when)(const Context &, bool secondPass);
};

constexpr Step STEPS[] = {
    // rules, boxes and pictures
    STEP(GatherLeadingBlocks, always), // to the leading region
    STEP(MergePictures, always),       // with what they cover
    STEP(ExtendRules, always),         // by short pieces on the same line
    STEP(DropShortRules, always),      // shorter than an inch
    STEP(FillSmallBoxes, always),      // with one text

    // margins
    STEP(DropMarginBlocks, always),  // what the edges of the sheet left
    STEP(FindMarkerColumns, always), // bullets or numbers beside text
    STEP(AbsorbSlivers, always),     // specks beside text, strips at the edges

    // words become lines
    STEP(ResolveContainment, always), // blocks that nearly lie in others
    STEP(LinkWordsOnLines, always),
    STEP(CorrectSmearedEdges, first_pass), // back by what the smearing added
    STEP(EndAtAlleys, first_pass),
    STEP(DropIsolatedRules, always), // with nothing on one side

    // lines become texts
    STEP(BandSimplePage, simple_page), // all that stands side by side is one
    STEP(ChainAlignedText, always),    // lines close below each other, with the same edges
    STEP(AttachLastLines, always),     // shorter ones below a paragraph
    STEP(FindCaptions, always),
    STEP(TablesFromRuleStacks, non_gridded),
    STEP(ResolveOverlapsAndGrid, always), // overlapping blocks, then the regular columns of the page
    STEP(TablesFromBoxes, non_gridded),
    STEP(TablesFromRows, non_gridded),
    STEP(JoinGridLineBreaks, always),  // text that fell in two within a column
    STEP(GroupAlignedColumns, always), // small blocks between aligned ones are rows
    STEP(MarkGridColumnText, always),
    STEP(MergeVerticalRuns, always),
    STEP(JoinHeadlinePieces, always),
    STEP(JoinSplitLines, always),  // pieces centred above or below a long line
    STEP(BridgeLinePairs, always), // pairs of lines by the block that spans both
    STEP(TablesFromLabelColumns, always),
    STEP(MergeParagraphLines, always),

    // what is left over
    STEP(SettleSpanningBlocks, always), // captions and headlines across columns stand apart
    STEP(MergeVerticalRuns, always),
    STEP(AbsorbThinStrips, always),
    STEP(CheckMarginSlivers, always),
    STEP(MergeSmallBlocks, always), // with their nearest neighbour
    STEP(DropSpecksOnPictures, always),
    STEP(BandSideBySide, always), // on pages without columns
    STEP(MergeDownInBands, banded),
    STEP(MarkGridColumnText, always),
    STEP(AttachUnderRules, always), // short rules that underline text
    STEP(MergeStacked, always),
    STEP(DropTextFilledPictures, always), // frames around text
    STEP(CutOutOfPictures, always),

    // bands, what stands in one column
    STEP(BuildColumnBands, always),
    STEP(MergeNarrowBands, always),
    STEP(DropMarginBands, always), // the edge of the next page
    STEP(FindTextArea, always),
    STEP(MergeBands, non_gridded), // that make a table or one text
    STEP(MergeRegularLines, always),

    // last checks, and the order
    STEP(CheckRulesAndSlivers, always), // noise has no letters
    STEP(CheckThinBlocks, always),
    STEP(MergeClusters, always),     // many small blocks close to each other
    STEP(SettleKeptBlocks, always),  // spanning ones are text again
    STEP(FindCaptionsAgain, always), // for large pictures without one
    STEP(SortByBands, always),
    STEP(MergeLineRuns, always),
    STEP(MergeRuleUnderLine, always),
};

bool run_pass(Context &c, bool second)
{
    for (Block &b : c.blocks)
        b.passFlags = 0;
    for (const Step &step : STEPS) {
        stop_point();
        if (step.when(c, second))
            RunStep(step.name, c, step.run);
    }
    if (!c.overflow && c.blockCount - c.firstWorking < TOO_MANY_BLOCKS)
        return false;
    MergeAllIntoOne(c);
    return true;
}

} // namespace

std::vector<const char *> PipelineStepNames()
{
    std::vector<const char *> names;
    for (const Step &step : STEPS)
        if (std::none_of(names.begin(), names.end(), [&](const char *name) { return !std::strcmp(name, step.name); }))
            names.push_back(step.name);
    return names;
}

bool RunBlockPipeline(Context &c, int smears)
{
    c.smearX = c.reduceX * smears;
    c.smearY = c.reduceY * smears;
    c.upperStart = Context::RECORD_COUNT;
    c.gridCount = 0;
    c.pipelineMode = PLAIN;
    c.overflow = false;

    merge_noise_neighbours(c);
    bool allInOne = run_pass(c, false);
    if (c.overflow)
        return allInOne;
    if (too_many_small_pictures(c)) {
        c.upperStart = Context::RECORD_COUNT;
        c.gridCount = 0;
        c.pipelineMode = PLAIN;
        allInOne = run_pass(c, true);
    }
    CompactPipelineBlocks(c);
    return allInOne;
}

bool SegmentReducedImage(Context &c)
{
    const bool allInOne = RunBlockPipeline(c, SmearIntoPieces(c));
    ReportDecompProgress(c);
    return allInOne;
}

} // namespace decomp
