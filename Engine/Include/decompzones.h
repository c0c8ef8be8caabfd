/* What a page decomposition saw: text lines, words, ruling lines and the words of table cells.
 *
 * CDecompZones finds the zones of a page as DecompLocate does and keeps what it found for questions about single
 * places. Answers are the caller's until they go to the Free function of their kind, also when the object is gone.
 * Nothing found, a wrong block or no memory: the answer is empty. One thread at a time uses an object.
 */
#ifndef DECOMPZONES_H
#define DECOMPZONES_H

#include "zovtypes.h"

typedef struct tagRECT DC_RECT; /* pixels of the page */

/* Ruling lines of a place. */
typedef struct ZRLInfo {
    tagZOVLINE *horizontal;
    int32_t horizontalCount;
    tagZOVLINE *vertical;
    int32_t verticalCount;
} ZRLInfo;

typedef struct ZoneTextLine {
    int32_t segmentCount, firstSegment;
    DC_RECT rect;
    int32_t reserved1, reserved2;
} ZoneTextLine;

/* A word, or a run of words. */
typedef struct ZoneSegment {
    DC_RECT rect;
    int32_t reserved;
} ZoneSegment;

typedef struct ZTLInfo {
    ZoneTextLine *lines;
    ZoneSegment *segments;
    int32_t lineCount;
} ZTLInfo;

/* Flags of a table cell: words that reach out of it, and borders that are drawn. */
enum {
    CELL_WORD_LEFT = 1, CELL_WORD_ABOVE = 2, CELL_WORD_RIGHT = 4, CELL_WORD_BELOW = 8,
    CELL_LINE_LEFT = 16, CELL_LINE_TOP = 32, CELL_LINE_RIGHT = 64, CELL_LINE_BOTTOM = 128
};

typedef struct TableCellWords {
    int32_t segmentCount, firstSegment;
    DC_RECT rect;
    int32_t flags;
} TableCellWords;

typedef struct TableWordSeg_t {
    int32_t cellCount;
    ZoneSegment *segments;
    TableCellWords *cells;
} TableWordSeg_t;

#ifdef __cplusplus
#include <memory>

class QV_EXPORT CDecompZones {
public:
    CDecompZones();
    virtual ~CDecompZones();
    CDecompZones(const CDecompZones &) = delete;
    CDecompZones &operator=(const CDecompZones &) = delete;

    /* Replaces the image's zones as DecompLocate does, and answers its status. Blocks have the numbers of the zones. */
    int32_t DecompLocateKeepBuffers(HIMG image, int32_t singleColumn, const DC_RECT *area);
    int32_t FreeDecompBuffers(); /* always 0 */

    int32_t GetMultiColumnInfo() const; /* 1 for text in columns */
    int32_t IsGriddedTable(int32_t block) const;

    void GetZoneRuleLines(DC_RECT rect, ZRLInfo *answer) const;
    void FreeZoneRuleLines(ZRLInfo *answer) const;
    void GetZoneTextLines(DC_RECT rect, ZTLInfo *answer) const;
    void FreeZoneTextLines(ZTLInfo *answer) const;
    /* A word that lies in two cells is listed for both. */
    void GetTableWordSegs(int32_t block, TableWordSeg_t *answer) const;
    void FreeTableWordSegs(TableWordSeg_t *answer) const;

private:
    struct Page;
    std::unique_ptr<Page> page_;
};
#endif
#endif
