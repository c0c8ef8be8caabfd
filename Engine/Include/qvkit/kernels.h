/* Kernels on plain bitmaps: runs, components, outlines, line converters, scaling, histograms, rectangles.
 *
 * Pixels. 1 bit: the highest bit of a byte is the leftmost pixel, a set bit is black. 4 bits: the high nibble
 * is the left pixel. 8 bits: grey from 0 black to 255 white, or a palette index. 24 bits: three bytes. A colour
 * (b0, b1, b2) has the grey value (w1 * b0 + w2 * b1 + w3 * b2) >> 8. A palette has 256 entries of three bytes.
 *
 * Rectangles exclude their right and bottom edges. A kernel that writes a part of a 1-bit or 4-bit line keeps
 * the pixels around it. No kernel reads behind the byte that holds the last pixel it was asked for; nothing
 * here checks its arguments unless it says so.
 */
#ifndef KERNELS_H
#define KERNELS_H

#include "zovtypes.h"

/* ---- rectangles ---- */

/* The common part; 0 and a zero rectangle when there is none. */
ZOVAPI int32_t RIntersectRect(RECT *out, const RECT *a, const RECT *b);
/* The box around both; an empty one does not count. Always 1. */
ZOVAPI int32_t RUnionRect(RECT *out, const RECT *a, const RECT *b);
ZOVAPI int32_t RIsRectEmpty(const RECT *r);
/* 1 when a holds all of b; common edges are allowed. */
ZOVAPI int32_t RContainsRect(const RECT *a, const RECT *b);
/* 1 when both have a pixel in common. */
ZOVAPI int32_t ROverlapRect(const RECT *a, const RECT *b);
ZOVAPI int64_t RectArea(const RECT *r);

/* ---- runs of a 1-bit line ---- */

/* Pixels start to end - 1. A list of runs is closed by the pair (-1, -1). */
typedef struct tagRUN { int32_t start, end; } RUN;

/* Index of the leftmost set bit of a byte, 8 for 0. */
extern QV_EXPORT const uint8_t LeadingZeroTable[256];

/* Black runs between pixel x0 and x1. Answers their number, or -1 when the list, its end included, does not fit
 * into `capacity` pairs; (width + 1) / 2 + 2 pairs always suffice. */
ZOVAPI int32_t GetLineRuns(const uint8_t *line, RUN *runs, int32_t capacity, int32_t x0, int32_t x1);
ZOVAPI int32_t GetRuns(const uint8_t *line, RUN *runs, int32_t capacity, int32_t x0, int32_t x1);
/* The same for white runs. */
ZOVAPI int32_t GetWhiteLineRuns(const uint8_t *line, RUN *runs, int32_t capacity, int32_t x0, int32_t x1);
ZOVAPI int32_t GetRuns0(const uint8_t *line, RUN *runs, int32_t capacity, int32_t x0, int32_t x1);

/* First black (white) pixel at or after x; width when there is none. */
ZOVAPI int32_t FindNextBlack(const uint8_t *line, int32_t width, int32_t x);
ZOVAPI int32_t FindNextWhite(const uint8_t *line, int32_t width, int32_t x);
/* The next two black pixels at or after x: a span of a bitmap of marks, where every span has its first pixel
 * and the first pixel after it set. Go on at end + 1 until the start is the width. */
ZOVAPI RUN FindNextRun(const uint8_t *line, int32_t width, int32_t x);

ZOVAPI int32_t Right1(const uint8_t *line, int32_t x, int32_t width); /* FindNextBlack */
ZOVAPI int32_t Right0(const uint8_t *line, int32_t x, int32_t width); /* FindNextWhite */
/* FindNextRun packed as start + end * 65536, for lines of up to 65535 pixels. */
ZOVAPI uint32_t Right2(const uint8_t *line, int32_t x, int32_t width);

/* Start of the black run that ends with pixel x - 1; x when that pixel is white. */
ZOVAPI int32_t RunStartLeft(int32_t x, int32_t y, int32_t bytesPerLine, const uint8_t *bits);

#ifdef __cplusplus
/* Black runs; neighbours with a gap of at most maxGap become one, and only runs longer than minLength stay.
 * counts[2 * j] is the number of gaps closed inside run j. */
QV_EXPORT int32_t GetRuns(const uint8_t *line, RUN *runs, int32_t capacity, int32_t x0, int32_t x1,
                          int32_t maxGap, int32_t minLength, int32_t *counts);
#endif

/* ---- outlines ----
 *
 * A walk goes along pixel edges, from corner to corner; corner (x, y) is the top left one of pixel (x, y).
 * Directions: 0 up, 1 right, 2 down, 3 left. A black walk keeps black on its right and joins pixels that touch
 * at a corner; beyond its bounds all is white. A white walk keeps white on its right, joins pixels only over an
 * edge, and has no bounds: black must enclose the region. Walks start at the left edge of pixel (x, y), the
 * first of a run. */

enum { KONTUR_UP = 0, KONTUR_RIGHT = 1, KONTUR_DOWN = 2, KONTUR_LEFT = 3, KONTUR_END = 0xFF };

/* After each step: the corner reached, and the black pixel beside the edge as byte and mask. An answer other
 * than 0 ends the walk and becomes its result. */
typedef int32_t (*KonturStepCallback)(int32_t x, int32_t y, uint8_t *pixel, uint8_t mask, int32_t direction,
                                      int32_t bytesPerLine, void *user);

ZOVAPI int32_t KonturWalk(int32_t x, int32_t y, int32_t left, int32_t top, int32_t right, int32_t bottom,
                          int32_t bytesPerLine, uint8_t *bits, KonturStepCallback step, void *user);
ZOVAPI int32_t KonturWalk0(int32_t x, int32_t y, int32_t bytesPerLine, uint8_t *bits, KonturStepCallback step,
                           void *user);
ZOVAPI int32_t Kontur1x(uint8_t *bits, int32_t bytesPerLine, int32_t x, int32_t y, const RECT *bounds,
                        KonturStepCallback step, void *user);
ZOVAPI int32_t Kontur0x(uint8_t *bits, int32_t bytesPerLine, int32_t x, int32_t y, KonturStepCallback step,
                        void *user);

/* Box of a white region; 1. */
ZOVAPI int32_t Kontur0r(const uint8_t *bits, int32_t bytesPerLine, int32_t x, int32_t y, RECT *box);
/* Box of the black component that holds the point, also when the point's run borders a hole. Answers the x at
 * which the walk around it started. */
ZOVAPI int32_t Kontur1l(const uint8_t *bits, int32_t bytesPerLine, int32_t x, int32_t y, const RECT *bounds,
                        RECT *box);

/* Mark in a second bitmap of the same layout, on every line, the first pixel of each span of the region and the
 * first pixel after it (FindNextRun reads such lines); the h forms do it for columns. 0. */
ZOVAPI int32_t Kontur1k(const uint8_t *bits, int32_t bytesPerLine, int32_t x, int32_t y, const RECT *bounds,
                        uint8_t *marks);
ZOVAPI int32_t Kontur0k(const uint8_t *bits, int32_t bytesPerLine, int32_t x, int32_t y, uint8_t *marks);
ZOVAPI int32_t Kontur1h(const uint8_t *bits, int32_t bytesPerLine, int32_t x, int32_t y, const RECT *bounds,
                        uint8_t *marks);
ZOVAPI int32_t Kontur0h(const uint8_t *bits, int32_t bytesPerLine, int32_t x, int32_t y, uint8_t *marks);

/* Number of pixels inside the outline and their centroid; none is stored when the area is 0. */
ZOVAPI int32_t Kontur1ts(const uint8_t *bits, int32_t bytesPerLine, int32_t x, int32_t y, const RECT *bounds,
                         int32_t *centroidX, int32_t *centroidY);
ZOVAPI int32_t Kontur0ts(const uint8_t *bits, int32_t bytesPerLine, int32_t x, int32_t y, int32_t *centroidX,
                         int32_t *centroidY);

/* Area inside the outline (negative along a hole) and its box. 0 when the walk takes more than `budget` steps,
 * reaches stopLine or above, or comes back to line y left of x. */
ZOVAPI int32_t ConturArea(int32_t x, int32_t y, RECT *box, int32_t left, int32_t top, int32_t right,
                          int32_t bottom, int32_t bytesPerLine, const uint8_t *bits, int32_t stopLine,
                          int32_t budget);

/* One closed outline. Its chain of directions starts at corner (x, bottom) and ends there. */
typedef struct Contour {
    int32_t x;
    int32_t left, top, right, bottom;
    int32_t area;                          /* pixels inside, those of holes included */
    const uint8_t *firstCode, *lastCode;   /* lastCode is the last direction itself */
    struct Contour *firstChild, *nextSibling;
} Contour;

/* 0 goes on. The contour and its children are valid only during the call. */
typedef int32_t (*ContourCallback)(Contour *contour, void *user);

/* All outlines in a rectangle (null: everything). colour 0 takes white regions as the objects. Mode 1 hands over
 * only outlines that lie in no other, with their holes as children, the outlines in a hole as the hole's
 * children and so on; any other mode each outline as it closes. Answers the number closed, 0 on failure. */
ZOVAPI int32_t ImageSegmentContour(const tagIMAGE *image, int32_t colour, const RECT *rect, int32_t mode,
                                   ContourCallback callback, void *user);

/* ---- connected components ---- */

/* The component's box, and the first pixel of the run from which it was found: the leftmost run of its top line.
 * Components come in the order of these points, line by line. The answer 0 stops the search. */
typedef int32_t (*SegmentCallback)(const RECT *box, int32_t x, int32_t y, void *user);
/* The same with the length of the outer outline in pixel edges. */
typedef int32_t (*SegmentCountCallback)(const RECT *box, int32_t x, int32_t y, int32_t steps, void *user);

/* Black components joined also over corners, white ones only over edges; the rectangle's border is white for
 * the first and black for the second. `runs` has room for two lists of `pairs` each, and a list takes
 * (width + 1) / 2 + 2. 1 at the end, 0 when the callback stopped. */
ZOVAPI int32_t SegmentRuns(const uint8_t *bits, int32_t bytesPerLine, RUN *runs, int32_t pairs, const RECT *rect,
                           SegmentCallback callback, void *user);
ZOVAPI int32_t SegmentRunsCount(const uint8_t *bits, int32_t bytesPerLine, RUN *runs, int32_t pairs,
                                const RECT *rect, SegmentCountCallback callback, void *user);
ZOVAPI int32_t SegmentWhiteRuns(const uint8_t *bits, int32_t bytesPerLine, RUN *runs, int32_t pairs,
                                const RECT *rect, SegmentCallback callback, void *user);
ZOVAPI int32_t SegmentWhiteRunsCount(const uint8_t *bits, int32_t bytesPerLine, RUN *runs, int32_t pairs,
                                     const RECT *rect, SegmentCountCallback callback, void *user);
/* Looks only at every lineStep-th line; one list is enough. Outlines longer than maxSteps are left out. */
ZOVAPI int32_t SegmentRunsStep(const uint8_t *bits, int32_t bytesPerLine, RUN *runs, int32_t pairs,
                               const RECT *rect, SegmentCallback callback, int32_t lineStep, int32_t maxSteps,
                               void *user);

/* ---- components and outlines of an image ----
 *
 * The image stays locked during the call. Failures are in the thread's image error word: 775 wrong depth,
 * 770 rectangle outside, 774 no bitmap, 64 no memory. A null rectangle is the whole image. */
#ifdef __cplusplus

class CImage;

extern "C" {
/* 1 when all components were visited; 0 when the callback stopped or on failure. */
QV_EXPORT int32_t ImageSegmentation(CImage *image, const RECT *rect, SegmentCallback callback, void *user);
QV_EXPORT int32_t ImageSegmentation0(CImage *image, const RECT *rect, SegmentCallback callback, void *user);
/* maxSteps 0 takes four times the sum of both resolutions. */
QV_EXPORT int32_t ImageSegmentationStep(CImage *image, const RECT *rect, SegmentCallback callback,
                                        int32_t lineStep, int32_t maxSteps, void *user);

/* Box of the black (white) region whose outline passes the point's left edge; 1, or 0 on failure. */
QV_EXPORT int32_t ImageSegment1(CImage *image, const POINT *point, RECT *box, const RECT *bounds);
QV_EXPORT int32_t ImageSegment0(CImage *image, const POINT *point, RECT *box);
QV_EXPORT int32_t ImageSegment1l(CImage *image, const POINT *point, RECT *box, const RECT *bounds); /* Kontur1l */

/* The directions of the walk, closed by KONTUR_END. Answers their number; -1 when the buffer is too small. */
QV_EXPORT int32_t ImageContur(CImage *image, const POINT *point, uint8_t *codes, int32_t capacity,
                              const RECT *bounds);
QV_EXPORT int32_t ImageContur0(CImage *image, const POINT *point, uint8_t *codes, int32_t capacity);
/* The same around the pixels of one value in an 8-bit image, without the closing code. The number is negative
 * when it reached the capacity. */
QV_EXPORT int32_t ImageConturC(CImage *image, uint8_t value, const POINT *point, uint8_t *codes,
                               int32_t capacity, const RECT *bounds);
}

QV_EXPORT int32_t ImageConturC(const tagIMAGE *image, uint8_t value, const POINT *point, uint8_t *codes,
                               int32_t capacity, const RECT *bounds);
QV_EXPORT int32_t ImageSegmentation(CImage *image, const RECT *rect, SegmentCountCallback callback, void *user);
QV_EXPORT int32_t ImageSegmentation0(CImage *image, const RECT *rect, SegmentCountCallback callback, void *user);
QV_EXPORT int32_t ImageSegmentContour(CImage *image, const RECT *rect, int32_t mode, ContourCallback callback,
                                      void *user);

/* One region of equal 8-bit pixels that share edges, or (value -1) one area that a region encloses. The handle is the
 * one that was answered for the node around it; the answer is this node's own, and null ends the search. */
typedef void *(*ColorCallback)(const RECT *box, int32_t x, int32_t y, int32_t value, void *parent, void *user);
/* All regions of a rectangle as a tree, each before what lies in it: region, its holes, the regions in a hole. (x, y) is
 * the leftmost pixel of the top line. 1 when every node was handed over. */
QV_EXPORT int32_t ImageSegmentColor(const tagIMAGE *image, const RECT *rect, void *root, ColorCallback callback,
                                    void *user);
QV_EXPORT int32_t ImageSegmentColor(CImage *image, const RECT *rect, void *root, ColorCallback callback, void *user);

/* Many small items of one size, carved out of large blocks. Items hold plain data: nothing is constructed or
 * destroyed. An item that was given back is the next to be handed out. */
class QV_EXPORT ObjectPool {
public:
    ObjectPool(uint32_t itemSize, uint32_t itemsPerBlock);
    ~ObjectPool();
    ObjectPool(const ObjectPool &) = delete;
    ObjectPool &operator=(const ObjectPool &) = delete;

    void *allocate(); /* null when memory runs out */
    void release(void *item);
    void releaseAll();

private:
    struct Link { Link *next; };
    uint32_t itemSize_, itemsPerBlock_;
    Link *free_ = nullptr;
    Link *blocks_ = nullptr;
};
extern "C" QV_EXPORT void PoolFreeAll(ObjectPool *pool);

#endif

/* ---- neighbourhoods ---- */

/* Neighbour codes. Table order, from bit 7 down to 0: NW N NE W E SW S SE. Clockwise order, from bit 0 up to 7:
 * N NE E SE S SW W NW. */
extern QV_EXPORT const uint8_t ClockwiseCodeTable[256]; /* table order to clockwise order */
/* 255 for a black pixel that may go, 0 for one that stays; indexed in table order. */
extern QV_EXPORT const uint8_t ThinTable[256];  /* its removal splits nothing and shortens no stroke */
extern QV_EXPORT const uint8_t PruneTable[256]; /* it is the tip of a stroke */

/* Clockwise code, plus 256 times the number of black neighbours (NBit9) or 256 for a black centre (BBit9). The
 * eight neighbours must lie inside the bitmap. */
ZOVAPI int32_t NBit9(const uint8_t *bits, int32_t bytesPerLine, int32_t x, int32_t y);
ZOVAPI int32_t BBit9(const uint8_t *bits, int32_t bytesPerLine, int32_t x, int32_t y);

/* ---- thinning ----
 *
 * `white` 0 peels the component around (x, y), which must be the first pixel of a run; otherwise the border of the hole
 * whose first white pixel of a line is (x, y). The new point is where the next pass begins. The neighbours of all
 * pixels of the rectangle must lie inside the bitmap, except for Thinning. */

/* One pass: shortens every stroke by its tip (prune), or peels what is thicker than a pixel. 1 when a pixel went. */
ZOVAPI int32_t Vekony(int32_t x, int32_t y, int32_t white, const RECT *rect, int32_t bytesPerLine, uint8_t *bits,
                      int32_t prune, int32_t *outX, int32_t *outY);
/* All passes that it takes. `marks` is a bitmap of the same layout; `holes` has room for pairs (x, y), of which the
 * first 100 are peeled. 0; 1 too many holes; 2 the point is white or outside. */
ZOVAPI int32_t Vekonyitas(uint8_t *bits, uint8_t *marks, int32_t bytesPerLine, const RECT *rect, int32_t *holes,
                          int32_t capacity, int32_t *count, int32_t x, int32_t y, int32_t *outX, int32_t *outY,
                          int32_t pruneFirst);

/* The first end of a stroke on the way around; without one the pixel below the first step to the right. 0. */
ZOVAPI int32_t VKeres(int32_t x, int32_t y, const RECT *rect, int32_t bytesPerLine, uint8_t *bits, int32_t *outX,
                      int32_t *outY);
/* All ends as pairs (x, y); answers how many. */
ZOVAPI int32_t VKeres2(int32_t x, int32_t y, const RECT *rect, int32_t bytesPerLine, uint8_t *bits, int32_t *points,
                       int32_t capacity);

/* Marks the spans of the component that holds the pixel; 2 when it is white or outside. */
ZOVAPI int32_t konturtkeszit(const uint8_t *bits, uint8_t *marks, int32_t bytesPerLine, const RECT *rect, int32_t x,
                             int32_t y);
/* The holes of the marked component, one white pixel of each. A hole of one pixel is filled unless it shall stay. 1
 * when there were more than the capacity. */
ZOVAPI int32_t lyukelem(uint8_t *bits, uint8_t *marks, int32_t bytesPerLine, const RECT *rect, int32_t *holes,
                        int32_t capacity, int32_t keepSingle, int32_t *count);
/* Fills the hole that holds the white pixel. */
ZOVAPI int32_t lyukattom(uint8_t *bits, uint8_t *marks, int32_t bytesPerLine, const RECT *rect, int32_t x, int32_t y);

typedef struct ProfileRecord {
    uint32_t count; /* of the spans, at most 5 */
    struct { uint32_t start, end; } spans[5];
} ProfileRecord;
/* For every line of marks the white left and right of the component, and its spans, from the rectangle's left. An empty
 * line has the rectangle's right as left profile and its left as right one. */
ZOVAPI int32_t arcot_keszit(const uint8_t *marks, int32_t bytesPerLine, const RECT *rect, int32_t *left,
                            int32_t *right, ProfileRecord *records, int32_t *maxLeft, int32_t *maxRight);

/* -1 for black, 0 for white: the pixel as it was. */
ZOVAPI int32_t Bittest(const uint8_t *bits, int32_t bytesPerLine, int32_t x, int32_t y);
ZOVAPI int32_t Bitset(uint8_t *bits, int32_t bytesPerLine, int32_t x, int32_t y);
ZOVAPI int32_t Bitreset(uint8_t *bits, int32_t bytesPerLine, int32_t x, int32_t y);
ZOVAPI int32_t Bitcomp(uint8_t *bits, int32_t bytesPerLine, int32_t x, int32_t y);
ZOVAPI int32_t pBittest(const uint8_t *line, int32_t x);
ZOVAPI int32_t pBitcomp(uint8_t *line, int32_t x);
/* A block of bytes out of a bitmap. */
ZOVAPI void ToAMap(uint8_t *dst, int32_t dstBytesPerLine, const uint8_t *src, int32_t srcBytesPerLine, int32_t offset,
                   int32_t y, int32_t bytes, int32_t lines);
#ifdef __cplusplus
/* One pass with a table of one's own: 255 for a pixel that may go, 0 for one that stays. The image must be locked. */
extern "C" QV_EXPORT int32_t Thinning(CImage *image, int32_t x, int32_t y, int32_t white, const RECT *rect,
                                      const uint8_t *table, int32_t *outX, int32_t *outY);
#endif

/* ---- lines from one depth to another; n pixels ---- */

/* 1-bit pixels from bit firstBit of the first byte on: the rest of that byte, middleBytes whole bytes, tailPixels
 * of the next. With middleBytes below 0 only the pixels firstBit to tailPixels - 1 of the first byte. */
ZOVAPI void Bits1To8Line(const uint8_t *src, uint8_t *dst, int32_t firstBit, int32_t middleBytes,
                         int32_t tailPixels);
ZOVAPI void Bits1To24Line(const uint8_t *src, uint8_t *dst, int32_t firstBit, int32_t middleBytes,
                          int32_t tailPixels);
ZOVAPI void Bits1To4Line(const uint8_t *src, uint8_t *dst, int32_t firstBit, int32_t middleBytes,
                         int32_t tailPixels);
ZOVAPI void RgbToGrayLine(const uint8_t *src, uint8_t *dst, int32_t n, uint32_t w1, uint32_t w2, uint32_t w3);
ZOVAPI void RgbToGray4Line(const uint8_t *src, uint8_t *dst, int32_t n, uint32_t w1, uint32_t w2, uint32_t w3);
/* 32-bit pixels: byte 0 is ignored, bytes 1 to 3 are the colour. */
ZOVAPI void Rgb32ToGrayLine(const uint8_t *src, uint8_t *dst, int32_t n, uint32_t w1, uint32_t w2, uint32_t w3);
ZOVAPI void Rgb32To24Line(const uint8_t *src, uint8_t *dst, int32_t n);
ZOVAPI void PalToRgbLine(const uint8_t *src, uint8_t *dst, int32_t n, const uint8_t *palette); /* null: grey */
ZOVAPI void Pal4ToRgbLine(const uint8_t *src, uint8_t *dst, int32_t n, const uint8_t *palette);
ZOVAPI void Gray4To24Line(const uint8_t *src, uint8_t *dst, int32_t first, int32_t n);
ZOVAPI void Gray4To8Line(const uint8_t *src, uint8_t *dst, int32_t first, int32_t n);
ZOVAPI void Split4To8Line(const uint8_t *src, uint8_t *dst, int32_t n); /* values 0 to 15 */
ZOVAPI void Gray8To4Line(int32_t offset, uint8_t *dst, const uint8_t *src, int32_t n);
ZOVAPI void SwapRgbLine(const uint8_t *src, uint8_t *dst, int32_t n);
ZOVAPI void LutLine8(const uint8_t *src, uint8_t *dst, int32_t n, const uint8_t *table);
ZOVAPI void Lut4Line(const uint8_t *src, uint8_t *dst, int32_t n, const uint8_t *table);
/* 256 grey values from the program allocator, which the caller frees; null when memory runs out. */
ZOVAPI uint8_t *PaletteToGrayLut(const uint8_t *palette, uint32_t w1, uint32_t w2, uint32_t w3);

/* ---- thresholds ---- */

/* Cuts an area of 4, 8 or 24 bits into the same area of a 1-bit bitmap; values below the threshold become black.
 * Of the threshold only the low 8 bits count for 4 and 8 bits. With a table, 8-bit pixels whose entry is 1
 * become black instead. */
ZOVAPI void ThresholdArea(uint8_t *dst, int32_t dstStride, const uint8_t *src, int32_t srcStride,
                          uint32_t threshold, int32_t srcX, int32_t srcY, int32_t width, int32_t height,
                          int32_t srcDepth, int32_t dstX, int32_t dstY, uint32_t w1, uint32_t w2, uint32_t w3,
                          const uint8_t *table);
/* The same by the grey values of a palette (null: none). */
ZOVAPI void ThresholdAreaPal(uint8_t *dst, int32_t dstStride, const uint8_t *src, int32_t srcStride,
                             uint32_t threshold, int32_t srcX, int32_t srcY, int32_t width, int32_t height,
                             int32_t srcDepth, int32_t dstX, int32_t dstY, uint32_t w1, uint32_t w2, uint32_t w3,
                             const uint8_t *palette);
/* One threshold for every eight pixels; the last byte is filled up with white. */
ZOVAPI void CutLineByThresholds(uint8_t *dst, const uint8_t *src, int32_t n, const uint8_t *thresholds);

/* ---- columns to rows, mirroring, combining ---- */

/* The eight pixel columns of the byte that holds pixel x, n lines high, as eight lines at dst: Left reads the
 * lines downwards and gives the rightmost column first, Right reads upwards and gives the leftmost first. */
ZOVAPI void BitColumnToRowsLeft(const uint8_t *src, int32_t srcStride, int32_t x, int32_t n, uint8_t *dst,
                                int32_t dstStride);
ZOVAPI void BitColumnToRowsRight(const uint8_t *src, int32_t srcStride, int32_t x, int32_t n, uint8_t *dst,
                                 int32_t dstStride);
/* Mirrors a 1-bit line; `reversed` holds the reversed bits of every byte value. */
ZOVAPI void ReverseBitsLine(const uint8_t *reversed, const uint8_t *src, int32_t n, uint8_t *dst);
/* Copies n 1-bit pixels from bit `offset` of the first byte to the start of dst. */
ZOVAPI void ShiftCopyBits(uint8_t *dst, const uint8_t *src, int32_t n, int32_t offset);
/* n bytes, srcStep apart. dstStep 0 writes them in order, -1 from the end backwards, others are a step. */
ZOVAPI void Column8ToRow(const uint8_t *src, uint8_t *dst, int32_t n, int32_t srcStep, int32_t dstStep);
ZOVAPI void Column24ToRow(const uint8_t *src, uint8_t *dst, int32_t n, int32_t srcStep, int32_t reverse);
ZOVAPI void Column4ToRow(const uint8_t *src, int32_t srcStride, int32_t x, int32_t n, uint8_t *dst,
                         int32_t reverse);
ZOVAPI void AndLine(uint8_t *dst, const uint8_t *src, int32_t bytes);
ZOVAPI void OrLine(uint8_t *dst, const uint8_t *src, int32_t bytes);

/* The start pixel and the one after each of n steps (dx, dy) as packed bits. */
ZOVAPI void ReadBitsAlong(const uint8_t *bits, int32_t stride, int32_t x, int32_t y, const int8_t *steps, int32_t n,
                          uint8_t *out);

/* ---- byte-run code of a line ---- */

/* Answers the coded length, at most n + n / 127 + 1. */
ZOVAPI int32_t PackBitsLine(const uint8_t *src, uint8_t *dst, int32_t n);
/* n bytes of output; both answer how many bytes of the source they take. */
ZOVAPI int32_t UnpackBitsLine(uint8_t *dst, int32_t n, const uint8_t *src);
ZOVAPI int32_t SkipPackedLine(int32_t n, const uint8_t *src);

/* ---- larger 8-bit lines ---- */

/* The names without a remark estimate a new pixel from four neighbours and need at least three pixels. */
ZOVAPI void DoubleLine8(uint8_t *dst, const uint8_t *src, int32_t n); /* means of two; any n */
ZOVAPI void DoubleLine8Interp(uint8_t *dst, const uint8_t *src, int32_t n);
ZOVAPI void Scale3To2Line8Linear(uint8_t *dst, const uint8_t *src, int32_t n); /* means of two; any n */
ZOVAPI void Scale3To2Line8(uint8_t *dst, const uint8_t *src, int32_t n);
/* The line between L1 and L2. */
ZOVAPI void InterpLine8(const uint8_t *L0, const uint8_t *L1, uint8_t *dst, const uint8_t *L2, const uint8_t *L3,
                        int32_t n);
ZOVAPI void AverageLine8(const uint8_t *L0, uint8_t *dst, const uint8_t *L1, int32_t n);

/* ---- a line in another width ----
 *
 * The larger count is spread evenly over the smaller one. Depth 25 is 24 with the first and third byte of each
 * pixel exchanged. */

ZOVAPI void SampleLine(uint8_t *dst, int32_t dstX, int32_t dstWidth, const uint8_t *src, int32_t srcX,
                       int32_t srcWidth, int32_t depth); /* smaller: picks a pixel of each group */
ZOVAPI void ReplicateLine(uint8_t *dst, int32_t dstX, int32_t dstWidth, const uint8_t *src, int32_t srcX,
                          int32_t srcWidth, int32_t depth); /* larger: repeats pixels */
/* Smaller 1-bit line; mode 0: black when any pixel of the group is, else when all are. */
ZOVAPI void ShrinkBitsLine(uint8_t *dst, int32_t dstX, int32_t dstWidth, const uint8_t *src, int32_t srcX,
                           int32_t srcWidth, int32_t mode);

/* ---- shrinking to grey ----
 *
 * AccumulateLine adds source lines into sums for each destination column; an Emit function makes pixels of the
 * sums and clears them. Sums: 1 bit: int16_t, minus the number of black pixels; 4 and 8 bits: uint32_t; 24 bits
 * and 8 bits with a palette: three uint32_t, one a channel. */

extern QV_EXPORT const uint8_t BitCountTable[256]; /* set bits of a byte */

ZOVAPI void AccumulateLine(void *sums, int32_t dstWidth, const uint8_t *src, int32_t srcX, int32_t srcWidth,
                           const uint8_t *bitCounts, int32_t depth, const uint8_t *palette);
ZOVAPI void EmitWhiteRatioLine(uint8_t *dst, int16_t *sums, const uint16_t *counts, int32_t n, int32_t scale);
/* tables[i] points behind the end of column i's values, which the sum reaches backwards. */
ZOVAPI void EmitLutLine(uint8_t *dst, int16_t *sums, const uint8_t *const *tables, int32_t n);
ZOVAPI void EmitMeanLine8(uint8_t *dst, uint32_t *sums, const uint16_t *counts, int32_t n, uint32_t factor);
ZOVAPI void EmitMeanRecipLine8(uint8_t *dst, uint32_t *sums, const uint16_t *inverse, int32_t n);
ZOVAPI void EmitMeanLine24(uint8_t *dst, uint32_t *sums, const uint16_t *counts, int32_t n, uint32_t factor,
                           int32_t reverse);
ZOVAPI void EmitMeanRecipLine24(uint8_t *dst, uint32_t *sums, const uint16_t *inverse, int32_t n, int32_t reverse);
ZOVAPI void ShiftRightLine8(uint8_t *line, int32_t n, int32_t shift);
/* dst += (src * k) >> 8 */
ZOVAPI void AddScaledLine8(uint8_t *dst, const uint8_t *src, int32_t n, uint32_t k);
/* Each destination byte becomes the least of itself and its four source pixels. */
ZOVAPI void ReduceLineMin4(uint8_t *dst, const uint8_t *src, int32_t n);

/* ---- histograms and counts ---- */

/* Adds the pixels to tables of 256 counts, one table for every bandWidth pixels. */
ZOVAPI void LineHistogram8(const uint8_t *src, int32_t n, int32_t bandWidth, uint16_t *histograms);
/* Grey values of an area of 4 (16 counts), 8 or 24 bits (256 counts); the Step form takes every lineStep-th line. */
ZOVAPI void HistogramArea(uint32_t *histogram, const uint8_t *bits, int32_t stride, int32_t x, int32_t y,
                          int32_t width, int32_t height, int32_t depth, uint32_t w1, uint32_t w2, uint32_t w3,
                          const uint8_t *palette);
ZOVAPI void HistogramAreaStep(uint32_t *histogram, const uint8_t *bits, int32_t stride, int32_t x, int32_t y,
                              int32_t width, int32_t height, int32_t lineStep, int32_t depth, uint32_t w1,
                              uint32_t w2, uint32_t w3, const uint8_t *palette);
/* Cuts each line at the threshold into dark and bright runs and counts only the extreme value of each. */
ZOVAPI void CutGlobalHistogram(uint32_t threshold, uint32_t *histogram, const uint8_t *bits, int32_t stride,
                               int32_t x, int32_t y, int32_t width, int32_t height, int32_t lineStep,
                               int32_t depth, uint32_t w1, uint32_t w2, uint32_t w3, const uint8_t *palette);
ZOVAPI int32_t CountBlackPixels(const uint8_t *bitCounts, const uint8_t *bits, int32_t stride, int32_t x, int32_t y,
                                int32_t width, int32_t height);

/* ---- filling parts of a 1-bit bitmap ---- */

ZOVAPI void SetRectBits(uint8_t *bits, int32_t stride, int32_t x, int32_t y, int32_t width, int32_t height);
ZOVAPI void InvertRectBits(uint8_t *bits, int32_t stride, int32_t x, int32_t y, int32_t width, int32_t height);

/* Pixels x0 to x1 - 1 of a line; SpanMasks works out the rest. */
typedef struct SpanRecord {
    int32_t x0, x1;
    int32_t firstByte;
    int32_t middleBytes;
    uint16_t keep; /* what stays of the first byte (high) and of the byte after the middle ones (low) */
} SpanRecord;

ZOVAPI void SpanMasks(SpanRecord *span);
ZOVAPI void ClearSpan(const SpanRecord *span, uint8_t *line);

/* ---- colours of a 24-bit image in a palette ---- */

/* Chooses at most `colors` (256) and writes them into the palette (768 bytes) and into three tables of 256 bytes.
 * Answers the map for MapColorsToPalette, a block of the program allocator that the caller frees; null when memory runs
 * out. Its first 65536 cells must be cleared before mapping. */
ZOVAPI uint16_t *QuantizeColors(const uint8_t *bits, int32_t bytesPerLine, int32_t width, int32_t height,
                                uint8_t *red, uint8_t *green, uint8_t *blue, int32_t colors, uint8_t *palette);
/* One line; the two lengths are not looked at. Answers 0. */
ZOVAPI int32_t MapColorsToPalette(const uint8_t *line, int32_t lineLength, int32_t width, uint8_t *indices,
                                  int32_t indexLength, uint16_t *map);

#endif
