/* Preparing a page: black and white, inversion, filters, skew, orientation, ruling lines and boxes.
 *
 * Grey runs from 0 (black) to 255 (white); in 1-bit images a set bit is black and bit 7 of a byte is its
 * leftmost pixel. Rectangles exclude their right and bottom edges; a null rectangle means the whole image
 * where nothing else is said. Arrays that are handed out belong to the caller, who frees them with the
 * program allocator.
 *
 * A function answers a status, or 1 for success and 0 for failure with the status in the thread's image
 * error word.
 */
#ifndef IMGPROC_H
#define IMGPROC_H

#include "zovtypes.h"

/* Conversion modes that only whole images take, beside those of IMG_CONVERSION. */
enum {
    IMG_CONV_AUTO_UPPER = 256, /* local thresholds, moved up where the light part splits again */
    IMG_CONV_AUTO_LOWER = 257, /* the same downwards */
    IMG_CONV_AUTO_HINT = 512   /* local thresholds, the global one where the page shows no contrast */
};

/* Flags of the line converter. */
enum {
    CONV_FLIP_VERTICAL = 1,       /* the lines arrive bottom-up */
    CONV_FLIP_HORIZONTAL = 2,
    CONV_PLANE_LINES = 4,         /* 24 bits: three successive lines, one for each colour */
    CONV_PLANES = 8,              /* 24 bits: the whole image colour after colour */
    CONV_BGR = 16,                /* 24 bits: blue, green, red */
    CONV_INTERLACED = 32,         /* rows 0, 8, ...; 4, 12, ...; 2, 6, ...; 1, 3, ... */
    CONV_REFINE_LOWER = 0x40000000
};
#define CONV_REFINE_UPPER 0x80000000u

/* ---- the line converter: lines in, a new image out ---- */

/* Begins a conversion. A height below 1 is unknown in advance. mode, enhancement: IMG_CONVERSION, IMG_RESENH.
 * Threshold comes before brightness here. */
ZOVAPI ZOVERR StartConv(SIZE size, uint16_t depth, SIZE resolution, int32_t flags, int32_t mode,
                        uint16_t threshold, uint16_t brightness, int32_t enhancement, void **converter);
ZOVAPI ZOVERR LineConv(void *converter, const uint8_t *line);

/* 0 (the default) smooths the local thresholds over neighbouring cells, anything else takes each cell alone.
 * For the whole process; not while a conversion runs. */
ZOVAPI void ImgSetAutoThresholdMode(int32_t mode);

/* ---- inversion ---- */

/* Inverts the text zones that hold white on black. */
ZOVAPI ZOVERR ImageAutoInvertZones(HIMG image);
ZOVAPI void ImgInitBitCount(void);

/* ---- filters of 1-bit images ---- */

ZOVAPI ZOVERR ImgErosion4(HIMG image);
ZOVAPI ZOVERR ImgErosion8(HIMG image);
ZOVAPI ZOVERR ImgDilatation4(HIMG image);
ZOVAPI ZOVERR ImgDilatation8(HIMG image);

/* Every pixel by its 3 by 3 neighbourhood. The table has 512 entries, indexed by the nine pixels from upper left
 * (bit 8) to lower right (bit 0); 255 makes a pixel black, 0 white. */
ZOVAPI ZOVERR ImgCustomFilt9(HIMG image, const uint8_t *table);

/* Removes specks and dither noise. */
ZOVAPI ZOVERR Despeckle(HIMG image);

/* ---- page geometry ---- */

/* Maps points of the page as it was into the prepared image (direction 0) or back. */
ZOVAPI ZOVERR ImgTransformPoints(POINT *points, int32_t count, HIMG image, int32_t direction);
/* The point of an image of this size after a rotation by degrees, counterclockwise. */
ZOVAPI int32_t PointRotateA(const SIZE *size, POINT *point, double degrees);
/* Double precision, round to nearest, no traps; answers the previous state. */
ZOVAPI uint32_t ImgSetFpuControl(void);
/* Unloads the engine that reads test lines for the orientation. */
ZOVAPI void ImgTestEngineFree(void);

/* ---- page contents ---- */

/* 1 in *empty for a blank page; it also reads 1 after a failure. */
ZOVAPI ZOVERR ImgIsEmpty(HIMG image, int32_t *empty);

/* Pixels along a chain of steps (signed byte pairs dx, dy), packed into bits, the start pixel first. */
ZOVAPI void ReadCurve(const uint8_t *bits, int32_t stride, int32_t x, int32_t y, const int8_t *steps, int32_t count,
                      uint8_t *out);
typedef struct LINE1 LINE1;
/* Always hands out no lines. */
ZOVAPI void R2(LINE1 **lines, int32_t *count);

/* One hump of a line profile; positions are lines of the rectangle. */
typedef struct PEEK {
    int32_t leftValley, coreStart, peak, coreEnd, rightValley;
    int32_t flags; /* PEEK_... */
} PEEK;
ZOV_STATIC_ASSERT(sizeof(PEEK) == 24, "profile peak");
enum { PEEK_SOLID = 1, PEEK_GAP = 2, PEEK_TALL = 4, PEEK_HOLLOW = 8 };

/* What stands beside the score of a line profile. */
enum { PROFILE_PLAIN = 0, PROFILE_EMPTY = 1, PROFILE_TALL_LINES = 2, PROFILE_SINGLE_LINE = 3 };

/* The threshold of one cell of a camera page. */
typedef struct CELLTHR {
    uint8_t threshold;
    uint8_t flags; /* 1: low contrast */
    uint8_t brightMean, darkMean;
    uint8_t split; /* the level between the light and the dark class */
    uint32_t cutSum, cutCount;
} CELLTHR;
ZOV_STATIC_ASSERT(sizeof(CELLTHR) == 16, "cell threshold");

#ifdef __cplusplus

class CImage;

/* ---- conversion to black and white ---- */

/* Converts a 4-, 8- or 24-bit image into out; the source stays as it is. mode: IMG_CONV_AUTO, _SET, _GLOBAL or one of
 * the three above. Brightness comes before threshold here. */
QV_EXPORT ZOVERR ImgConvert2BW(CImage *image, int32_t mode, uint16_t brightness, uint16_t threshold,
                               int32_t enhancement, CImage *out);

/* With a palette of 768 bytes (4 and 8 bits) or null, and progress reports if wanted. */
QV_EXPORT ZOVERR StartConv(SIZE size, uint16_t depth, SIZE resolution, int32_t flags, int32_t mode,
                           uint16_t threshold, uint16_t brightness, int32_t enhancement, const uint8_t *palette,
                           int32_t progress, void **converter);
/* Ends the converter in every case and hands the finished image to out, if there is one. */
ZOVAPI ZOVERR StopConv(void *converter, CImage *out);

/* One threshold for the area from its histogram; with an output image, binarises the area with it. */
ZOVAPI int32_t ImageCutGlobal(CImage *out, CImage *image, uint16_t *threshold, const RECT *rect);
ZOVAPI int32_t ImageCutThreshold(CImage *out, CImage *image, uint16_t threshold, const RECT *rect);
ZOVAPI int32_t ImageCutAuto(CImage *out, CImage *image, uint16_t brightness);
/* Lowers every grey value above its local threshold to that threshold, in place; 8-bit grey only. */
ZOVAPI int32_t ImageCutT(CImage *image);

/* For photographed pages: cell thresholds, optionally handed out, and the repair of touching characters. */
ZOVAPI ZOVERR ImgConvert2BWX(CImage *image, uint16_t brightness, int32_t enhancement, CImage *out, CELLTHR **cells);
ZOVAPI ZOVERR ImgCutLine(CImage *image, CImage *out);
ZOVAPI ZOVERR Img3DCut(CImage *image, int32_t enhancement, CImage *out);

/* ---- inversion, histograms, profiles ---- */

ZOVAPI int32_t ImageInvert(CImage *image, const RECT *rect);
/* Inverts the area when it holds white on black. */
ZOVAPI int32_t ImageAutoInvert(CImage *image, const RECT *rect);
/* True when a 1-bit area shows more character-sized shapes once inverted. */
ZOVAPI int32_t IsAreaInverted(CImage *image, const RECT *rect);

/* 256 bins, 16 for 4-bit images, 2 (white, black) for 1-bit ones. The rectangle is required. */
ZOVAPI int32_t ImageHistogram(CImage *image, const RECT *rect, uint32_t *histogram);
/* Black pixels of every line, and of every column, of a 1-bit area. */
ZOVAPI ZOVERR ImageLineHist(CImage *image, const RECT *rect, uint16_t *counts);
ZOVAPI ZOVERR ImageRowHist(CImage *image, const RECT *rect, uint16_t *counts);

/* How much a 1-bit area looks like lines of text: -5 (picture) to 5 (regular lines). Fills the profile, one count for
 * each line, and the peaks; side is one of PROFILE_... */
ZOVAPI int32_t HistAnal(CImage *image, const RECT *rect, uint32_t *profile, PEEK *peaks, int32_t capacity,
                        int32_t &count, int32_t &side);

/* ---- filters guided by a block map: an 8-bit image, one byte for 8 by 8 pixels ---- */

/* Cleans a 1-bit image in place. map receives the final block map, which the caller deletes, or null when there was
 * nothing to clean. */
QV_EXPORT ZOVERR Despeckle(CImage *image, CImage **map);
ZOVAPI ZOVERR Speckle44(CImage *map, CImage *image);
ZOVAPI ZOVERR Median3GrayBW(CImage *map);
ZOVAPI ZOVERR Median5GrayBW(CImage *map);
ZOVAPI ZOVERR Dilatation8GrayBW(CImage *map);
ZOVAPI ZOVERR Speckle6(CImage *map, CImage *image, int32_t &nothing);
ZOVAPI ZOVERR FilterGray8(CImage *map, int32_t &nothing);
ZOVAPI ZOVERR CustomFilt9(CImage *map, CImage *image, CImage *mask, const uint8_t *table, int32_t mode);
ZOVAPI ZOVERR Erosion3(CImage *map, CImage *image, CImage *mask);
ZOVAPI ZOVERR BlockFilt(CImage *map, CImage *image, CImage *mask);
ZOVAPI ZOVERR Erosion8(CImage *map, CImage *image, CImage *mask);
ZOVAPI ZOVERR EroDil8(CImage *map, CImage *image, CImage *mask);

/* ---- skew, orientation, rotation ----
 * A slope is a point: x lines down over y pixels to the right; s per mille is (s, 1000). */

ZOVAPI int32_t ImageDeskew(CImage *image, const POINT *slope, int32_t limit);
/* Two slopes, left and right of a column. */
ZOVAPI int32_t ImageDeskew2(CImage *image, int32_t column, const POINT *left, const POINT *right, int32_t limit);
ZOVAPI int32_t ImageRotateA(CImage *image, double degrees);
ZOVAPI int32_t DeskewPoint(POINT *point, const CImage *image, const POINT *slope, int32_t limit);
ZOVAPI int32_t DeskewRect(RECT *rect, const CImage *image, const POINT *slope, int32_t limit);
/* rotation: what is known already (IMG_ROTATE). */
ZOVAPI int32_t ImageSkewDetect(CImage *image, int32_t rotation, POINT *slope);
/* slope in per mille, 1000 to have it measured; the turn that puts the page upright goes to *rotation (IMG_ROTATE). */
ZOVAPI int32_t ImageOrientDetect(CImage *image, int32_t slope, int32_t *rotation);

/* ---- ruling lines and boxes ---- */

/* Straight lines of one direction. A maximum length of -1 is none; the slope is in per mille. */
ZOVAPI ZOVERR ImgSearchLine(CImage *image, const RECT *area, int32_t vertical, tagZOVLINE **lines, int32_t *count,
                            int32_t minLength, int32_t maxLength, int32_t maxThickness, int32_t maxSlope);
/* joining: how far apart, in pixels, pieces of a long line may lie. */
ZOVAPI ZOVERR ImgSearchLine2(CImage *image, const RECT *area, int32_t vertical, tagZOVLINE **lines, int32_t *count,
                             int32_t minLength, int32_t maxLength, int32_t maxThickness, int32_t maxSlope,
                             int32_t joining);
ZOVAPI void SearchLined(CImage *image);
/* The upper edge of what a rectangle holds, and the outline of a black component, as straight pieces. */
ZOVAPI void iranykodokt(CImage *image, const RECT *rect, tagZOVLINE **lines, int32_t *count);
ZOVAPI void vonalt(CImage *image, int32_t x, int32_t y, tagZOVLINE **lines, int32_t *count);

/* Boxes that ruling lines form. Shorter lines than the minimum lengths take no part. */
ZOVAPI ZOVERR ImgSearchRect(CImage *image, const tagZOVLINE *horizontal, int32_t horizontalCount,
                            const tagZOVLINE *vertical, int32_t verticalCount, tagZOVBOX **boxes, int32_t *count,
                            int32_t minHorizontal, int32_t minVertical);
/* The pixels on a straight segment of a 1-bit image, one byte each, 255 black. */
ZOVAPI int32_t ImgReadLine(CImage *image, int32_t x1, int32_t y1, int32_t x2, int32_t y2, uint8_t **pixels,
                           int32_t *count);

/* ---- what a page holds ---- */

/* Judges the whole page into *method (tagFILLINGMETHOD), or, with null, every zone that has none yet. */
ZOVAPI ZOVERR OcrTypeDetection(CImage *image, int32_t *method);
ZOVAPI ZOVERR DotTypeDetection(CImage *image, int32_t *method, int32_t *decided);
/* Moves the zones of a template onto the page's own print. */
ZOVAPI ZOVERR ImgAutoZonePosition(CImage *image);
/* Text blocks of a 1-bit area as zones; nonzero on success, which may hand out none. */
ZOVAPI int32_t TextSegmentation(CImage *image, const RECT *area, tagZONE **zones, uint16_t *count);

#endif
#endif
