#include "DECOMP/tuning.h"

#include <atomic>
#include <cstring>

#include "DECOMP/blocks/block_merges.h"
#include "DECOMP/pipeline.h"

namespace decomp {

namespace {
std::atomic<const char *> gLeftOut;
}

void LeaveOutStep(const char *name) { gLeftOut = name; }

bool StepRuns(const char *name)
{
    const char *leftOut = gLeftOut;
    return !leftOut || std::strcmp(leftOut, name) != 0;
}

std::vector<const char *> StepNames()
{
    std::vector<const char *> names = PipelineStepNames();
    const std::vector<const char *> splits = SplitStepNames();
    names.insert(names.end(), splits.begin(), splits.end());
    for (const char *name :
         {"FindPhotographs", "FindAlleys",         "FindRuleTables",       "MergeRuledBlocks",  "GrowToFrames",
          "CutAtAlleys",     "SetQuotationsApart", "PartTextFromPictures", "SplitBlocks",       "CutProseFromTables",
          "TablesFromWords", "RunTablePasses",     "TableNeighbourCuts",   "MergeSplitTitles",  "PartTableTitles",
          "TakeLargePrint",  "ColumnSplit",        "NoiseToPictures",      "ExtendPictures",    "TakePrintOnPictures",
          "OrderBlocks",     "DivideBlocks",       "JoinRightNotes",       "FinalBlockCleanup", "EndAtWholeLetters",
          "TakeLeftOutText"})
        names.push_back(name);
    return names;
}

} // namespace decomp
