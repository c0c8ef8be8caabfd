/* The table of a zone, for hosts and engines.
 *
 * Every function takes an image and the index of a zone. It answers 777 when the handle is no image and 211 when there
 * is no such zone, no table or no such cell; 780 is the quiet answer of a walk that is over or an action that finds
 * nothing to do. Coordinates are those of the image. Sides of a cell: 1 left, 2 top, 3 right, 4 bottom. Border widths
 * go up to 128; a border without width has no style.
 */
#ifndef TABLE_H
#define TABLE_H

#include "zovtypes.h"

/* A new table with one cell that covers the zone; it replaces the zone's table. */
ZOVAPI ZOVERR TableCreateTableInfo(HIMG image, int32_t zone);
ZOVAPI ZOVERR TableDeleteTableInfo(HIMG image, int32_t zone);

/* ---- cells ---- */

ZOVAPI ZOVERR TableGetCellNumber(HIMG image, int32_t zone, int32_t *count);
ZOVAPI ZOVERR TableGetCellInfo(HIMG image, int32_t zone, int32_t cell, CELL_INFO *info);
ZOVAPI ZOVERR TableSetCellColor(HIMG image, int32_t zone, int32_t cell, ZOV_COLOR color);
ZOVAPI ZOVERR TableGetCellColor(HIMG image, int32_t zone, int32_t cell, ZOV_COLOR *color);
/* Makes an empty table when the zone has none. Sort the cells after the last one. */
ZOVAPI ZOVERR TableInsertCell(HIMG image, int32_t zone, const CELL_INFO *info);
ZOVAPI ZOVERR TableSortCells(HIMG image, int32_t zone);

/* ---- selection ---- */

ZOVAPI ZOVERR TableSelectCell(HIMG image, int32_t zone, int32_t cell);
/* Exactly the cells that meet the rectangle. */
ZOVAPI ZOVERR TableSelectCells(HIMG image, int32_t zone, const RECT *rect);
ZOVAPI ZOVERR TableEndSelection(HIMG image, int32_t zone);
/* 780 unless the selected cells fill a rectangle. */
ZOVAPI ZOVERR TableGetSelectedRect(HIMG image, int32_t zone, RECT *rect);
ZOVAPI ZOVERR TableMergeCells(HIMG image, int32_t zone);

/* ---- splitting and borders ---- */

/* Cuts the selected cells that the line meets, or all when none of them does. Near to an edge of a cell the line only
 * sets the border there. */
ZOVAPI ZOVERR TableSplitCells(HIMG image, int32_t zone, int32_t vertical, int32_t position, uint8_t width,
                              uint8_t style);
/* The cell at a point, and the side that lies within the tolerance, or 0. */
ZOVAPI ZOVERR TableGetPointInfo(HIMG image, int32_t zone, int32_t x, int32_t y, int32_t toleranceX,
                                int32_t toleranceY, int32_t *cell, int32_t *side);
/* Where the border line lies, how far it reaches, and between which positions MoveBorder may take it. Cells keep their
 * numbers while a border is moved. Sort them once it has its place: letters know them by that order. */
ZOVAPI ZOVERR TableDragBorder(HIMG image, int32_t zone, int32_t cell, int32_t side, int32_t *position,
                              int32_t *start, int32_t *end, int32_t *minimum, int32_t *maximum);
ZOVAPI ZOVERR TableMoveBorder(HIMG image, int32_t zone, int32_t cell, int32_t side, int32_t position);
/* The right edge of the cell at a point. */
ZOVAPI ZOVERR TableGetTabPosition(HIMG image, int32_t zone, int32_t x, int32_t y, int32_t *right);

/* ---- walks; one at a time on each table ---- */

/* All borders between cells. */
ZOVAPI ZOVERR TableStartNextBorder(HIMG image, int32_t zone);
ZOVAPI ZOVERR TableGetNextBorder(HIMG image, int32_t zone, POINT *from, POINT *to, uint8_t *width);
/* The lines at which cells begin, the zone's own edge left out. */
ZOVAPI ZOVERR TableStartNextHSplitter(HIMG image, int32_t zone);
ZOVAPI ZOVERR TableGetNextHSplitter(HIMG image, int32_t zone, int32_t *y);
ZOVAPI ZOVERR TableStartNextVSplitter(HIMG image, int32_t zone);
ZOVAPI ZOVERR TableGetNextVSplitter(HIMG image, int32_t zone, int32_t *x, int32_t *start, int32_t *end);

#endif
