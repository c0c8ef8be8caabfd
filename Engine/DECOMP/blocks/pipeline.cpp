// From raw blocks to the blocks of the page.
//
// The steps are listed once, with the condition under which each runs. A second pass follows when the first leaves so
// many small pictures that they must be text.
#include "DECOMP/blocks/pipeline.h"

#include "DECOMP/blocks/blocks.h"
#include "DECOMP/ink/ink.h"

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

bool first_pass(const Context &c) { return !c.secondPass; }
bool non_gridded(const Context &c) { return c.nonGridded; }
bool simple_page(const Context &c)
{
    return c.singleColumn || c.secondPass || c.pageHeight < c.unit || c.pageWidth < 2 * c.unit;
}
bool banded(const Context &c) { return c.pipelineMode == BANDED || c.pipelineMode == SIMPLE; }

constexpr Step STEPS[] = {
    // rules, boxes and pictures
    STEP(GatherLeadingBlocks), // to the leading region
    STEP(MergePictures),       // with what they cover
    STEP(ExtendRules),         // by short pieces on the same line
    STEP(DropShortRules),      // shorter than an inch
    STEP(FillSmallBoxes),      // with one text

    // margins
    STEP(DropMarginBlocks),  // what the edges of the sheet left
    STEP(FindMarkerColumns), // bullets or numbers beside text
    STEP(AbsorbSlivers),     // specks beside text, strips at the edges

    // words become lines
    STEP(ResolveContainment), // blocks that nearly lie in others
    STEP(LinkWordsOnLines),
    STEP(CorrectSmearedEdges, first_pass), // back by what the smearing added
    STEP(EndAtAlleys, first_pass),
    STEP(DropIsolatedRules), // with nothing on one side

    // lines become texts
    STEP(BandSimplePage, simple_page), // all that stands side by side is one
    STEP(ChainAlignedText),            // lines close below each other, with the same edges
    STEP(AttachLastLines),             // shorter ones below a paragraph
    STEP(FindCaptions),
    STEP(TablesFromRuleStacks, non_gridded),
    STEP(ResolveOverlapsAndGrid), // overlapping blocks, then the regular columns of the page
    STEP(TablesFromBoxes, non_gridded),
    STEP(TablesFromRows, non_gridded),
    STEP(JoinGridLineBreaks),  // text that fell in two within a column
    STEP(GroupAlignedColumns), // small blocks between aligned ones are rows
    STEP(MarkGridColumnText),
    STEP(MergeVerticalRuns),
    STEP(JoinHeadlinePieces),
    STEP(JoinSplitLines),  // pieces centred above or below a long line
    STEP(BridgeLinePairs), // pairs of lines by the block that spans both
    STEP(TablesFromLabelColumns),
    STEP(MergeParagraphLines),

    // what is left over
    STEP(SettleSpanningBlocks), // captions and headlines across columns stand apart
    STEP(MergeVerticalRuns),
    STEP(AbsorbThinStrips),
    STEP(CheckMarginSlivers),
    STEP(MergeSmallBlocks), // with their nearest neighbour
    STEP(DropSpecksOnPictures),
    STEP(BandSideBySide), // on pages without columns
    STEP(MergeDownInBands, banded),
    STEP(MarkGridColumnText),
    STEP(AttachUnderRules), // short rules that underline text
    STEP(MergeStacked),
    STEP(DropTextFilledPictures), // frames around text
    STEP(CutOutOfPictures),

    // bands, what stands in one column
    STEP(BuildColumnBands),
    STEP(MergeNarrowBands),
    STEP(DropMarginBands), // the edge of the next page
    STEP(FindTextArea),
    STEP(MergeBands, non_gridded), // that make a table or one text
    STEP(MergeRegularLines),

    // last checks, and the order
    STEP(CheckRulesAndSlivers), // noise has no letters
    STEP(CheckThinBlocks),
    STEP(MergeClusters),     // many small blocks close to each other
    STEP(SettleKeptBlocks),  // spanning ones are text again
    STEP(FindCaptionsAgain), // for large pictures without one
    STEP(SortByBands),
    STEP(MergeLineRuns),
    STEP(MergeRuleUnderLine),
};

bool run_pass(Context &c, bool second)
{
    for (Block &b : c.blocks)
        b.passFlags = 0;
    c.upperStart = Context::RECORD_COUNT;
    c.gridCount = 0;
    c.pipelineMode = PLAIN;
    c.secondPass = second;
    RunSteps(c, STEPS);
    if (!c.overflow && c.blockCount - c.firstWorking < TOO_MANY_BLOCKS)
        return false;
    MergeAllIntoOne(c);
    return true;
}

} // namespace

std::span<const Step> PipelineSteps() { return STEPS; }

bool SegmentReducedImage(Context &c)
{
    const int smears = SmearIntoPieces(c);
    c.smearX = c.reduceX * smears;
    c.smearY = c.reduceY * smears;
    c.overflow = false;
    merge_noise_neighbours(c);
    bool allInOne = run_pass(c, false);
    if (!c.overflow) {
        if (too_many_small_pictures(c))
            allInOne = run_pass(c, true);
        CompactPipelineBlocks(c);
    }
    ReportDecompProgress(c);
    return allInOne;
}

} // namespace decomp
