// The steps are listed once, with the condition under which each runs. A second pass follows when the first leaves so
// many small pictures that they must be text.
#include "DECOMP/pipeline.h"

#include <cstring>

#include "DECOMP/steps.h"
#include "DECOMP/tuning.h"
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

bool too_many_small_pictures(Context &c)
{
    int count = 0;
    for (int i = 0; i < c.firstWorking; ++i)
        if (const Block &b = c.blocks[i]; IsPicture(b) && b.active)
            count += Width(b.rect) < c.unit || Height(b.rect) < c.unit ? 2 : 1;
    if (count < TOO_MANY_PICTURES)
        return false;
    for (int i = 0; i < c.firstWorking; ++i)
        if (IsPicture(c.blocks[i]))
            c.blocks[i].type = TEXT;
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

#define STEP(name, when)                                                                                               \
    {                                                                                                                  \
#name, name, when                                                                                              \
    }
constexpr Step STEPS[] = {
    STEP(GatherLeadingBlocks, always),
    STEP(MergePictures, always),
    STEP(ExtendRules, always),
    STEP(DropShortRules, always),
    STEP(FillSmallBoxes, always),
    STEP(DropMarginBlocks, always),
    STEP(FindMarkerColumns, always),
    STEP(AbsorbSlivers, always),
    STEP(ResolveContainment, always),
    STEP(LinkWordsOnLines, always),
    STEP(CorrectSmearedEdges, first_pass),
    STEP(EndAtAlleys, first_pass),
    STEP(DropIsolatedRules, always),
    STEP(BandSimplePage, simple_page),
    STEP(ChainAlignedText, always),
    STEP(AttachLastLines, always),
    STEP(FindCaptions, always),
    STEP(TablesFromRuleStacks, non_gridded),
    STEP(ResolveOverlapsAndGrid, always),
    STEP(TablesFromBoxes, non_gridded),
    STEP(TablesFromRows, non_gridded),
    STEP(JoinGridLineBreaks, always),
    STEP(GroupAlignedColumns, always),
    STEP(MarkGridColumnText, always),
    STEP(MergeVerticalRuns, always),
    STEP(JoinHeadlinePieces, always),
    STEP(JoinSplitLines, always),
    STEP(BridgeLinePairs, always),
    STEP(TablesFromLabelColumns, always),
    STEP(MergeParagraphLines, always),
    STEP(SettleSpanningBlocks, always),
    STEP(MergeVerticalRuns, always),
    STEP(AbsorbThinStrips, always),
    STEP(CheckMarginSlivers, always),
    STEP(MergeSmallBlocks, always),
    STEP(DropSpecksOnPictures, always),
    STEP(BandSideBySide, always),
    STEP(MergeDownInBands, banded),
    STEP(MarkGridColumnText, always),
    STEP(AttachUnderRules, always),
    STEP(MergeStacked, always),
    STEP(DropTextFilledPictures, always),
    STEP(CutOutOfPictures, always),
    STEP(BuildColumnBands, always),
    STEP(MergeNarrowBands, always),
    STEP(DropMarginBands, always),
    STEP(FindTextArea, always),
    STEP(MergeBands, non_gridded),
    STEP(MergeRegularLines, always),
    STEP(CheckRulesAndSlivers, always),
    STEP(CheckThinBlocks, always),
    STEP(MergeClusters, always),
    STEP(SettleKeptBlocks, always),
    STEP(FindCaptionsAgain, always),
    STEP(ComputeReadingOrder, always),
    STEP(MergeLineRuns, always),
    STEP(MergeRuleUnderLine, always),
};
#undef STEP

bool run_pass(Context &c, bool second)
{
    for (Block &b : c.blocks)
        b.passFlags = 0;
    for (const Step &step : STEPS) {
        stop_point();
        if (step.when(c, second) && StepRuns(step.name))
            step.run(c);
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

} // namespace decomp
