// Ruling lines give the first tables, the reduced page gives blocks, their text lines cut and join them, the table
// passes look into each, and the reading order numbers what is left.
#include "DECOMP/flow.h"

#include <cstring>

#include "DECOMP/steady_blocks.h"
#include "DECOMP/steps.h"
#include "img.h"

namespace decomp {

namespace {

// Rules and box sides have done their work when the zones are made.
void compact_for_export(Context &c)
{
    DropBlocks(c, [](const Block &b) { return !b.active || b.type == BOX || b.type == RULE || b.type == DROPPED; });
}

// Boxes stay for the text lines; blocks get their numbers.
void compact_segment_blocks(Context &c)
{
    DropBlocks(c, [](const Block &b) {
        return !b.active || b.type == DROPPED || (b.type == BOX && b.subKind != BOX_TOP && b.subKind != BOX_BOTTOM);
    });
    for (int i = 0; i < c.blockCount; ++i)
        c.blocks[i].seq = i + 1;
}

int count_text_blocks(const Context &c)
{
    int count = 0;
    for (int i = 0; i < c.blockCount; ++i)
        if (const Block &b = c.blocks[i]; b.active)
            count += !IsPicture(b) && b.type != BOX && b.type != RULE;
    return count;
}

bool several_columns(const Context &c) { return !c.singleColumn; }
bool words_make_tables(const Context &c) { return c.nonGridded && !c.singleColumn; }
bool has_cards(const Context &c) { return !AreasOf(c, CARDS).empty(); }

// Once for all layouts of the page.
constexpr Step LOOK_AT_SHADES[] = {
    STEP(TakePhotographs), // bar codes as well; no rule lies in one
};

// Before the page is cut into blocks.
constexpr Step LOOK_AT_PAGE[] = {
    STEP(FindPhrases),                       // words that only a space parts
    STEP(FindColumns, several_columns),      // in steps of its own (columns/find_columns.cpp)
    STEP(TakeRuledTables),                   // unless one is text in columns
    STEP(FindFramedCards, several_columns),  // that are no table
    STEP(FindOpenTables, words_make_tables), // without upright lines
    STEP(KeepListsWhole, words_make_tables), // until ReleaseLists
};

// Then the page is smeared, and the pipeline (pipeline.cpp) makes blocks of what hangs together.
constexpr Step SETTLE_BLOCKS[] = {
    STEP(MergeRuledBlocks),                                           // text between the same rules
    STEP(ReleaseLists), STEP(FindCardsWithPictures, several_columns), // of a catalogue
};

// From here on each block knows its words and lines.
constexpr Step CUT_BY_WORDS[] = {
    STEP(SetQuotationsApart),                 // and headlines, from the columns around them
    STEP(CutAtAlleys),                        // what smearing has joined all the same
    STEP(PartTextFromPictures),               // that it runs around
    STEP(SplitBlocks),                        // at changes of the print, in steps of its own (cuts_by_lines.cpp)
    STEP(TablesFromWords, words_make_tables), // rows that lie in several blocks
};

// Then each block is tried as a table (table_passes.cpp).
constexpr Step AFTER_TABLES[] = {
    STEP(MergeSplitTitles), // that were cut to find tables
    STEP(DemoteTables, [](const Context &c) { return !c.nonGridded; }),
    STEP(TakeLargePrint), // letters as large as pictures
};

constexpr Step FINISH[] = {
    STEP(ColumnSplit), // texts side by side with white over their whole height
    STEP(ShadedTextToPictures),
    STEP(NoiseToPictures),
    STEP(ExtendPictures), // as wide as the column
    STEP(MergeGraphicBlocks),
    STEP(TakePrintOnPictures),
    STEP(MarkGriddedBlocks),
    STEP(FindCardsInWhite, several_columns),
    STEP(CutAtAlleys, has_cards), // that were read as one text
    STEP(PutInReadingOrder),
    STEP(DivideBlocks), // columns inside a block, read in its place
    STEP(TablesOfQuestions),
    STEP(JoinAroundBlack), // text on both sides of a blackened passage
    STEP(JoinRightNotes),  // dates at the right margin, beside what happened
    STEP(FinalBlockCleanup),
    STEP(EndAtWholeLetters), // edges that cut letters move
    STEP(TakeLeftOutText),   // text outside all blocks gets into one
    STEP(ReadOnInColumns),   // as the print itself tells, where columns run around inserts
};

ZOVERR run_table_passes(Context &c, bool oneZone, bool force)
{
    ZOVERR code = ZOV_OK;
    RunStep("RunTablePasses", c, [&](Context &) { code = RunTablePasses(c, oneZone, force); });
    return code;
}

// All of a cover hangs together, and there is a title. Its photograph may have left as the desk around a page.
void take_titles_of_cover(Context &c)
{
    if (!c.blockCount && !TurnedAreas(c).empty()) {
        Block &cover = c.blocks[c.blockCount++] = {};
        cover.rect = c.area;
        cover.type = PICTURE;
        cover.active = LIVE;
    }
    TakePrintOnPictures(c);
}

void order_as_found(Context &c)
{
    compact_for_export(c);
    MarkGriddedBlocks(c);
    for (int i = 0; i < c.blockCount; ++i)
        c.blocks[i].seq = i + 1;
}

} // namespace

std::vector<const char *> StepNames()
{
    std::vector<const char *> names = {"TableNeighbourCuts", "RunTablePasses"};
    for (const std::span<const Step> steps :
         std::initializer_list<std::span<const Step>>{LOOK_AT_SHADES, LOOK_AT_PAGE, ColumnSearches(), PipelineSteps(),
                                                      SETTLE_BLOCKS, CUT_BY_WORDS, SplitSteps(), AFTER_TABLES, FINISH})
        for (const Step &step : steps)
            if (std::none_of(names.begin(), names.end(),
                             [&](const char *name) { return !std::strcmp(name, step.name); }))
                names.push_back(step.name);
    return names;
}

ZOVERR FindBlocks(Context &c)
{
    RunSteps(c, LOOK_AT_PAGE);
    const bool allInOne = SegmentReducedImage(c);
    RunSteps(c, SETTLE_BLOCKS);
    if (allInOne) {
        order_as_found(c);
        return ZOV_OK;
    }
    compact_segment_blocks(c);
    LinesFromSegmentation(c, false);
    RunSteps(c, CUT_BY_WORDS);
    ReportDecompProgress(c);
    const ZOVERR code = run_table_passes(c, false, false);
    if (code == ZOV_OK)
        RunSteps(c, AFTER_TABLES);
    ReportDecompProgress(c);
    if (code == ZOV_OK && !count_text_blocks(c))
        take_titles_of_cover(c);
    if (code != ZOV_OK || !count_text_blocks(c)) {
        order_as_found(c);
        return code;
    }
    RunSteps(c, FINISH);
    ReportDecompProgress(c);
    return ZOV_OK;
}

ZOVERR LocatePage(Context &c, GreyPage &grey)
{
    const SecondBinarisation second(c, grey.second_cut());
    const PrintSize printSize(c);
    RunSteps(c, LOOK_AT_SHADES);
    const ZOVERR code = FindSteadyBlocks(c);
    SaveDebugCopies(c);
    compact_for_export(c);
    const ZOVERR exported = ExportBlocks(c);
    return code ? code : exported ? exported : AddStampZones(c);
}

ZOVERR LocatePageFast(Context &c)
{
    SegmentReducedImage(c);
    order_as_found(c);
    FinalBlockCleanup(c);
    SaveDebugCopies(c);
    compact_for_export(c);
    const ZOVERR code = ExportBlocks(c);
    return code ? code : AddStampZones(c);
}

ZOVERR LocateGriddedTables(Context &c)
{
    TakeRuledTables(c);
    DropBlocks(c, [](const Block &b) { return b.type != TABLE; });
    for (int i = 0; i < c.blockCount; ++i) {
        c.blocks[i].rect = Intersect(c.blocks[i].rect, c.area);
        c.blocks[i].table = nullptr;
        c.blocks[i].gridded = true;
    }
    return ExportBlocksInOrder(c);
}

namespace {

// The cells come in pixels of the page that was looked at, which may be larger than the zone's.
void attach_table(Context &c, int zone, Block &b)
{
    CTable *table = c.GiveTable(b.table);
    const RECT &r = c.target->Zone(zone).rect;
    if (c.scale != 1)
        table->Rescale({Width(r), Height(r)});
    c.target->Attach(zone, table);
    c.target->SetZoneType(zone, TABLE);
}

} // namespace

ZOVERR LocateZoneTable(Context &c, int zone, bool force, const GivenWords *words)
{
    CImage *target = c.target;
    AddZoneBlock(c, c.area);
    target->Attach(zone, static_cast<CTable *>(nullptr));
    if (const char type = target->Zone(zone).type; type == TABLE || type == PICTURE || type == BIG_PICTURE) {
        target->SetZoneType(zone, MERGED);
        if (type != TABLE && target->Zone(zone).fm == FM_NONE)
            target->SetZoneFM(zone, FM_DEFAULT);
    }

    const Look look = force || words ? Look() : LookOf(c, c.area);
    if (look.likely_picture()) {
        target->SetZoneType(zone, PICTURE);
        target->SetZoneFM(zone, FM_NONE);
        return ZOV_OK;
    }
    SuspectTable(c.blocks[0]);
    if (words)
        LinesFromWords(c, words->words, words->count);
    else
        LinesFromSegmentation(c, force);
    if (!c.blockCount)
        return ZOV_OK;
    Block &b = c.blocks[0];
    if (!words && (!look.surely_text() || b.type == BIG_PICTURE)) {
        if (IsPicture(b))
            target->SetZoneType(zone, b.type);
        return ZOV_OK;
    }
    LayFrameOnSides(c, b.rect);
    if (const ZOVERR code = run_table_passes(c, true, force))
        return code;
    if (b.type == TABLE && b.table) {
        attach_table(c, zone, b);
    } else if (b.type == PICTURE) {
        target->SetZoneType(zone, PICTURE);
    }
    return ZOV_OK;
}

} // namespace decomp
