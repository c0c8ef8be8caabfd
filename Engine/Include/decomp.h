/* Page decomposition: text, table and picture zones of a page, in reading order.
 *
 * DecompLocate works on the black-and-white form of an image and leaves its answer as the image's zones.
 * DecompSegment finds the words inside one rectangle. Every call keeps its working state to itself, so several
 * pages can be decomposed at once; the progress callback and the switches are shared by all calls and are read
 * when a call starts.
 *
 * Arrays handed out belong to the caller, who frees them with the program's allocator. An area of null is the
 * whole image. A progress callback that answers anything but 0 stops the call with ZOV_STOPPED.
 */
#ifndef DECOMP_H
#define DECOMP_H

#include "zovtypes.h"

/* ---- module ---- */

ZOVAPI ZOVERR DecompInit(void);
ZOVAPI ZOVERR DecompQuit(void);
ZOVAPI ZOVERR DecompGetVer(int32_t *version);
ZOVAPI ZOVERR DecompSetCallback(LPCALLBACKFN callback);
/* Tables without ruling lines: on (the start value) or off. */
ZOVAPI ZOVERR DecompEnableNonGriddedTableDetection(int32_t on);

/* ---- zones of a page ---- */

ZOVAPI ZOVERR DecompLocate(HIMG image, int32_t singleColumn, const RECT *area);
/* Blocks only: no ruling lines, no tables. Text zones are coarser. */
ZOVAPI ZOVERR DecompLocateFast(HIMG image, int32_t singleColumn, const RECT *area);

/* ---- tables ---- */

/* Looks for a table in one zone; with force, doubtful ones are tables too. */
ZOVAPI ZOVERR DecompLocateTable(HIMG image, int32_t zone, int32_t force);
ZOVAPI ZOVERR DecompLocateTableFromWords(HIMG image, int32_t zone, int32_t force,
                                         const tagZOVLINE *horizontal, int32_t horizontalCount,
                                         const tagZOVLINE *vertical, int32_t verticalCount,
                                         const RECT *words, int32_t wordCount);
/* Replaces the image's zones by the tables that the given ruling lines form. */
ZOVAPI ZOVERR DecompFindGriddedTables(HIMG image, const RECT *area,
                                      const tagZOVLINE *horizontal, int32_t horizontalCount,
                                      const tagZOVLINE *vertical, int32_t verticalCount);
ZOVAPI ZOVERR DecompSearchLines(HIMG image, const RECT *area, tagZOVLINE **horizontal, int32_t *horizontalCount,
                                tagZOVLINE **vertical, int32_t *verticalCount);

/* ---- words ---- */

/* A word, or a run of words, on one text line. */
typedef struct DECOMPSEGM {
    RECT rect;
    int32_t valid;      /* 0; the caller's own mark */
    int32_t bodyHeight; /* height without the first letter, 0 when it stands alone */
} DECOMPSEGM;
ZOV_STATIC_ASSERT(sizeof(DECOMPSEGM) == 24, "word segment");

/* pictureLikeness may be null; above 5 the area is rather a picture. */
ZOVAPI ZOVERR DecompSegment(HIMG image, DECOMPSEGM **segments, uint16_t *count, int32_t *fixedPitch,
                            const RECT *area, int32_t *pictureLikeness);

/* ---- after recognition ---- */

/* Letters zone by zone, those outside their zone in the one that holds them. */
ZOVAPI void SortLettersByZones(HIMG image);
/* Then the letters of every table row by row, each row one line; with them the companions, one for each letter, or null.
 * 1 for success. Letters lose their cell numbers: call OcrAtmSort before a result file is written. */
ZOVAPI int32_t SortLettersByCells(HIMG image, int32_t *companions);
/* Zones that hold only noise go with their letters; those that look like pictures become pictures, or go as well when
 * the third byte of the flags is 1. The zones are numbered anew. */
ZOVAPI ZOVERR ConsolidatePage(HIMG image, uint32_t flags);
/* Tables that letters show where no complete grid is drawn. Whole page (zone -1): adds a zone for each; otherwise the
 * zone gets the cells that its letters show. Letters line by line, with internal codes (chr.h), ruling lines in any order.
 * The page's own letters stay as they are. */
ZOVAPI ZOVERR DecompFindNonGriddedTables(HIMG image, int32_t zone, const LETTER *letters, int32_t letterCount,
                                         const tagZOVLINE *horizontal, int32_t horizontalCount,
                                         const tagZOVLINE *vertical, int32_t verticalCount);
ZOVAPI ZOVERR DecompCreateWordRects(const LETTER *letters, int32_t letterCount, SIZE resolution, RECT **words,
                                    int32_t *wordCount);

/* The next four work on the zones and letters of the page. True for success. */

/* The same, and cuts the text zones around each new table. Call SortLettersByCells afterwards. */
ZOVAPI int32_t FindNonGriddedTables(HIMG image, int32_t unused, const tagZOVLINE *horizontal,
                                    int32_t horizontalCount, const tagZOVLINE *vertical, int32_t verticalCount);
/* Finds the cells of table zones that have none; a zone without any becomes text, unless it is kept. Vertical lines are
 * cut where they run through letters. */
ZOVAPI int32_t TableParse(HIMG image, tagZOVLINE **horizontal, int32_t *horizontalCount, tagZOVLINE **vertical,
                          int32_t *verticalCount);
/* Replaces all zones by the tables that ruling lines form, and hands the lines out. */
ZOVAPI int32_t FindGriddedTables(HIMG image, const RECT *area, tagZOVLINE **horizontal, int32_t *horizontalCount,
                                 tagZOVLINE **vertical, int32_t *verticalCount);
/* A table zone behind all others, with a place in the reading order. With keep, TableParse leaves it a table. */
ZOVAPI ZOVERR AddTable(HIMG image, const RECT *rect, int32_t filter, int32_t keep, int32_t order);

/* Puts zones that came from elsewhere, and their letters, into reading order. Always 0. */
ZOVAPI int32_t DecompRendRayZones(HIMG image);

/* ---- a look inside, for tuning ---- */

/* While on, a full decomposition keeps copies of its words, lines, boxes and ruling lines for GetSegm. */
ZOVAPI void SetBeloves(int32_t on);
/* Hands the copies out once. The ruling lines come twice: as found, and as centre lines. */
ZOVAPI void GetSegm(int32_t *segmentCount, RECT **segments, int32_t *lineCount, RECT **lines, int32_t *boxCount,
                    RECT **boxes, int32_t *foundCount, tagZOVLINE **found, int32_t *centreCount,
                    tagZOVLINE **centres);

#endif
