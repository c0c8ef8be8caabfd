/* The page in memory: an image with its zones, their tables and the recognised letters.
 *
 * CImage   a bitmap of 1, 4, 8 or 24 bits with everything that hangs on a page
 * CZone    a rectangle of the page and how it is to be recognised
 * CTable   the cells of a table zone
 *
 * A handle (HIMG) stands for a CImage; CheckHandle finds it. Images that a host gets are registered: their bits may
 * be read only between LockBitmap and UnlockBitmap (BitmapLock does both), and while they lie idle they may be
 * compressed. Other images can be addressed at any time.
 *
 * 1-bit pixels: bit 7 of a byte is the leftmost, a set bit is black. Grey runs from 0 black to 255 white. Rectangles
 * exclude their right and bottom edges.
 *
 * Members that answer 1 for success answer 0 or null for a failure, with the status in the thread's image error word
 * (GetImgErrorCode in imgapi.h).
 */
#ifndef IMG_H
#define IMG_H

#include "zovtypes.h"

#ifdef __cplusplus

#include <cstddef>
#include <memory>
#include <vector>

/* Text layer of a PDF page; made and freed by the image-file functions. */
struct PDFINFO;

class CImage;
class LineReader;
class LineWriter;

/* ---- tables ---- */

/* Cells that tile a zone; all coordinates are relative to the zone. Border widths go up to 128, and a border without
 * width has no style. Sides: 1 left, 2 top, 3 right, 4 bottom. ZOV_IMG_NOTHING_FOUND is a quiet answer: nothing to do,
 * or the end of a walk. */
class QV_EXPORT CTable {
public:
    /* Reference of the new half of a cell from that of the old one. */
    typedef int32_t (*SplitCallback)(void *data, int32_t reference);

    /* One cell that covers everything, or none with a capacity below 1. */
    CTable(const SIZE &size, const SIZE &resolution, int32_t capacity);
    CTable(const SIZE &size, const SIZE &resolution, std::vector<CELL_INFO> cells)
        : size_(size), resolution_(resolution), cells_(std::move(cells))
    {
    }
    CTable(const CTable &) = default;
    CTable &operator=(const CTable &) = default;

    void GetTableSize(SIZE &size) const;
    void GetCellNumber(int32_t *count) const;
    const std::vector<CELL_INFO> &Cells() const { return cells_; }

    ZOVERR GetCellInfo(int32_t cell, CELL_INFO *info) const;
    ZOVERR SetCellColor(int32_t cell, ZOV_COLOR color);
    ZOVERR GetCellColor(int32_t cell, ZOV_COLOR *color) const;
    ZOVERR SetCellReference(int32_t cell, int32_t reference);
    ZOVERR InsertCell(const CELL_INFO *info);
    ZOVERR Sort();  /* by top, then left */
    ZOVERR VSort(); /* by left, then top */

    /* The zone's rectangle changed: its origin moved by shift. */
    int32_t Resize(POINT shift, SIZE size);
    int32_t Rescale(SIZE size);
    ZOVERR Rotate(int32_t rotation); /* IMG_ROTATE, as the page turns */

    ZOVERR SelectCell(int32_t cell);
    ZOVERR SelectCells(const RECT *rect);
    ZOVERR EndSelection();
    ZOVERR GetSelectedRect(RECT *rect);
    ZOVERR MergeCells();

    ZOVERR SplitCells(int32_t vertical, int32_t position, uint8_t width, uint8_t style, SplitCallback callback,
                      void *data);
    ZOVERR SetBorderWidth(int32_t cell, int32_t side, uint8_t width, uint8_t style);
    ZOVERR GetPointInfo(POINT point, int32_t toleranceX, int32_t toleranceY, int32_t *cell, int32_t *side);
    ZOVERR GetTabPosition(POINT point, int32_t *x);
    /* How far a border line reaches (start, end) and may move (minimum, maximum). */
    ZOVERR DragBorder(int32_t cell, int32_t side, int32_t &position, int32_t &start, int32_t &end, int32_t &minimum,
                      int32_t &maximum);
    ZOVERR MoveBorder(int32_t cell, int32_t side, int32_t position);
    void NormalizeCellBorder();

    ZOVERR StartNextBorder();
    ZOVERR GetNextBorder(POINT *from, POINT *to, uint8_t *width);

    /* Splitters: lines at which cells begin. */
    ZOVERR StartNextHSplitter();
    ZOVERR GetNextHSplitter(int32_t &y);
    ZOVERR GetNextHSplitter(int32_t &y, int32_t &start, int32_t &end, int32_t &firstCell, uint8_t &style);
    ZOVERR StartPrevHSplitter();
    ZOVERR GetPrevHSplitter(int32_t &y, int32_t &start, int32_t &end, int32_t &firstCell, uint8_t &style);
    ZOVERR GetNumRows(int32_t &rows);
    ZOVERR GetHSplitters(int32_t *ys);
    ZOVERR StartNextVSplitter();
    ZOVERR GetNextVSplitter(int32_t &x, int32_t &start, int32_t &end);
    ZOVERR GetNumColumns(int32_t &columns);
    ZOVERR GetVSplitters(int32_t *xs);
    ZOVERR DeleteVSplitter(int32_t x, int32_t y0, int32_t y1);
    ZOVERR DeleteHSplitter(int32_t y, int32_t *done);

private:
    bool isCell(int32_t cell) const;
    bool setBorder(int32_t cell, int32_t side, uint8_t width, uint8_t style);

    SIZE size_, resolution_;
    std::vector<CELL_INFO> cells_;
    int32_t cursor_ = 0, side_ = 0; /* of the one walk at a time */
};

/* Null when memory runs out. Deleting null does nothing. */
extern "C" QV_EXPORT CTable *ImgNewTable(const SIZE *size, const SIZE *resolution, int32_t capacity);
extern "C" QV_EXPORT void ImgDeleteTable(CTable *table);

/* ---- zones ---- */

/* The host's record and what the library keeps beside it. A zone owns its table: copies get a copy of it, moves take
 * it along. */
class QV_EXPORT CZone : public tagZONE {
public:
    CZone();
    explicit CZone(const tagZONE &zone);
    CZone(const CZone &zone);
    CZone(CZone &&zone) noexcept = default;
    virtual ~CZone() = default;

    CZone &operator=(const tagZONE &zone); /* everything else back to its default */
    CZone &operator=(const CZone &zone);
    CZone &operator=(CZone &&zone) noexcept = default;

    void Attach(CZone &zone); /* takes all, the table included */
    CTable *Table() const;
    void SetTable(std::unique_ptr<CTable> table) { table_ = std::move(table); }

    uint8_t params[16];      /* for the engine */
    uintptr_t cbdata;        /* for the check callback */
    uint32_t charsetMask;
    ZOV_COLOR color;
    int32_t language1, language2; /* -1 none */
    int32_t order;           /* reading order, -1 none */
    uint8_t zflags;
    uint8_t lineWidth, lineStyle;
    bool inverted = false;   /* by ImgInvertZones, until it restores the zone */

private:
    std::unique_ptr<CTable> table_;
};

/* ---- images ---- */

enum {
    IMG_FORMAT_BOTTOMUP = 1, /* line 0 lies last in memory */
    IMG_FORMAT_BGR = 2,

    IMG_FLAG_INVERTED = 1, IMG_FLAG_FAX = 2, IMG_FLAG_MODIFIED = 4,
    IMG_FLAG_SECOND_PAGE = 8, IMG_FLAG_FIRST_PAGE = 16, /* of a book spread */

    BINMODE_OWN = 0x4000,  /* a 1-bit image that is its own black-and-white image */
    BINMODE_KEEP = 0x8000  /* the attached one is used as it is, whatever the settings */
};

/* Added to IMG_ROTATE: No and Down mirror left and right, Right and Left top and bottom as well. */
constexpr int32_t IMG_ROTATE_MIRROR = 128;

inline bool is_picture(char zoneType) { return zoneType == ZONE_PICTURE || zoneType == ZONE_LARGE_PICTURE; }
inline bool is_picture(const tagZONE &zone) { return is_picture(zone.type); }
/* Engines pass over pictures, and over zones that are kept from them. */
inline bool is_passed_over(const tagZONE &zone) { return is_picture(zone) || zone.type == ZONE_IGNORED; }

class QV_EXPORT CImage {
public:
    static int32_t GetVersion();
    static void Init();
    static void Quit(); /* deletes the images that are still registered */

    /* The image behind a handle; null and 777 when there is none. Never reads what the handle points to. */
    static CImage *CheckHandle(HIMG handle);
    HIMG Handle() const { return reinterpret_cast<HIMG>(const_cast<CImage *>(this)); }

    /* Bytes of a line and of a whole bitmap, 0 for impossible values. Lines are aligned as the thread has it. */
    static int64_t CalcLineSize(SIZE size, uint16_t bitsPerPixel);
    static int64_t CalcBitmapSize(SIZE size, uint16_t bitsPerPixel);

    /* Compresses idle images, the ten latest excepted. */
    static void CompressAll();

    CImage();
    explicit CImage(int32_t registered);

    virtual ~CImage();
    static void operator delete(void *image);
    /* The class at a level of derivation, 0 the object's own; null past the root. */
    virtual const char *GetClassNameA(int32_t level) const;
    /* A new, empty image of the same class. */
    virtual CImage *ImageConstructor(int32_t registered) const;
    virtual bool IsBitmap() const;
    /* Takes bitmap, palette, zones, letters and history of the other image. */
    virtual int32_t Attach(CImage &source);
    /* Wraps the caller's bitmap, which stays the caller's. */
    virtual int32_t Attach(const tagIMAGE &bitmap);
    /* Hands the bitmap over; the image still refers to it. */
    virtual int32_t Detach(tagIMAGE &bitmap);
    /* A new page with all bits 0: white for 1 bit, black for the others. */
    virtual int32_t Create(SIZE size, SIZE resolution, uint16_t bitsPerPixel);
    virtual int32_t Free();
    virtual int32_t Compress();
    virtual int32_t Decompress();
    virtual int32_t AttachBitmap(CImage &source); /* only the bitmap */
    virtual const char *GetAllocClassName() const;

    /* -- shape -- */
    int32_t Width() const { return width_; }
    int32_t Height() const { return height_; }
    int32_t BytesPerLine() const { return bytesPerLine_; }
    int32_t XRes() const { return xres_; }
    int32_t YRes() const { return yres_; }
    uint16_t BitsPerPixel() const { return bitsPerPixel_; }
    SIZE Size() const { return {width_, height_}; }
    SIZE Resolution() const { return {xres_, yres_}; }
    RECT Bounds() const { return {0, 0, width_, height_}; }
    /* 1 when the rectangle is not empty and lies inside. */
    int32_t RectValidate(const RECT *rect) const;

    /* -- pixels -- */
    uint8_t *LockBitmap();
    int32_t UnlockBitmap(); /* the locks that remain */
    int32_t GetLockCounter() const;
    uint8_t *GetBitmapAddress() const;
    uint8_t *GetLineAddress(int32_t y) const;
    int32_t IsCompressed() const;
    int32_t GetComprMode() const;
    int32_t GetAutoCompress() const;

    uint8_t GetFormat() const;
    uint8_t SetFormat(uint8_t format); /* the previous one, as all setters with a result */
    /* The pixel value of background and uncovered areas. */
    uint32_t GetPaddingValue() const;
    uint32_t SetPaddingValue(uint32_t value);

    /* 256 entries of red, green, blue; only 8-bit images have one. */
    int32_t IsPalette() const;
    uint8_t *GetPaletteAddress() const;
    int32_t GetPalette(uint8_t *palette) const;
    /* Null removes it, GreyRamp() sets 256 greys. */
    int32_t SetPalette(const uint8_t *palette);
    static const uint8_t *GreyRamp() { return reinterpret_cast<const uint8_t *>(~uintptr_t(0)); }
    ZOV_COLOR GetTransparentColor() const;
    ZOV_COLOR SetTransparentColor(ZOV_COLOR color);
    ZOV_COLOR GetPageColor() const;
    ZOV_COLOR SetPageColor(ZOV_COLOR color);

    /* -- areas; this image is the destination -- */
    int32_t CopyRect(const RECT *rect, CImage *source, const RECT *sourceRect, int32_t stretchMode);
    /* Becomes a copy of the area (null: all) in another size (null: the same). */
    int32_t GetImageArea(CImage *source, const RECT *rect, const SIZE *size, int32_t stretchMode);
    int32_t ConvertImageArea(CImage *source, uint16_t bitsPerPixel, const RECT *rect);
    int32_t RotateImageArea(CImage *source, const RECT *rect, int32_t rotation);
    int32_t ClearRect(const RECT *rect); /* all bits 0 */
    int32_t SetRect(const RECT *rect);   /* all bits 1 */
    int32_t InvertRect(const RECT *rect);
    uint8_t GetPixel(int32_t x, int32_t y);
    uint8_t SetPixel(int32_t x, int32_t y, uint8_t value);
    int32_t FlipVertical();
    int32_t FlipHorizontal();

    /* -- lines --
     * Reading gives the lines of an area as they lie after a turn; writing builds a bitmap line by line. */
    LineReader *StartRead(const RECT *rect, int32_t *bytesPerLine, int32_t rotation, int32_t exchangeColors);
    int32_t LineRead(LineReader *reader, uint8_t *out); /* bytes, 0 after the last line */
    void StopRead(LineReader *reader);
    /* flags: colour layout, CONV_PLANE_LINES, CONV_PLANES or CONV_BGR of imgproc.h; grey: colour lines become 8-bit
     * grey by the weights. The height is only a hint. */
    LineWriter *StartWrite(SIZE size, SIZE resolution, uint16_t bitsPerPixel, int32_t compress, int32_t flags,
                           int32_t grey, uint32_t weight1, uint32_t weight2, uint32_t weight3);
    int32_t LineWrite(LineWriter *writer, const uint8_t *line);
    int32_t StopWrite(LineWriter *writer);

    /* -- where it comes from and what was done to it -- */
    int32_t SetPathName(const char *name, int32_t page); /* forgets the history: a file is loaded as it lies */
    const char *GetPathName() const;
    int32_t GetPathName(const char **name, int32_t *page) const;
    int32_t GetPage() const;
    void SetRotation(uint8_t quarterTurns); /* adds */
    uint8_t GetRotation() const;
    void SetSlope(int32_t slope); /* adds */
    int32_t GetSlope() const;
    void SetInversion(int32_t on);
    int32_t GetInversion() const;
    void SetFaxCorrection();
    int32_t GetFaxCorrection() const;
    void SetModifiedFlag(int32_t on);
    int32_t IsModified() const;
    void SetBookSide(uint8_t side);
    uint8_t GetBookSide() const;
    PDFINFO *GetPdfInfo() const;
    void SetPdfInfo(PDFINFO *info); /* takes it and frees the old one */
    void AttachPdfInfo(CImage *source);

    /* -- the black-and-white image for recognition --
     * A factor of 0 is worked out from the widths. Answers 0 even when it worked. */
    int32_t AttachBin(CImage *bin, float factor, uint16_t mode);
    CImage *DetachBin(); /* now the caller's */
    CImage *GetBin() const;
    CImage *GetGray() const; /* the image that this one was made from */
    uint16_t GetBinmode() const;
    float GetEnhancementFactor() const;
    int32_t Or2Bn(int32_t v) const;
    int32_t Bn2Or(int32_t v) const;

    /* -- letters; blocks of the program allocator -- */
    int32_t Attach(LETTER *letters, int32_t count); /* takes them */
    LETTER *Detach(int32_t *count);
    LETTER *GetText(int32_t *count) const;
    LETTER *InsertLetter(int32_t index, const LETTER *letter);
    LETTER *DeleteLetter(int32_t index);
    LETTER *DeleteLetters(int32_t index, int32_t count);

    /* -- zones --
     * The setters do not check the index. */
    int32_t ZoneCount() const;
    CZone &Zone(int32_t i) const;
    int32_t InsertZone(int32_t i, const tagZONE *zone);
    int32_t DeleteZone(int32_t i);
    int32_t ReorderZones(int32_t from, int32_t to);
    int32_t FreeZoneBuffer();
    /* Replaces the zones by those of another image, scaled. */
    int32_t CopyZones(CImage *source, float factor);
    int32_t ResizeZone(int32_t i, const RECT *rect);  /* cells keep their place on the page */
    int32_t RescaleZone(int32_t i, const RECT *rect); /* cells grow with the zone */
    void RotateZones(int32_t rotation);
    int32_t DeskewZones(const POINT *slope, int32_t limit);

    void SetZone(int32_t i, const tagZONE *zone);
    void SetZone(int32_t i, const CZone *zone);
    void SetZoneRect(int32_t i, const RECT *rect);
    void SetZoneSeq(int32_t i, int32_t seq);
    void SetZoneFM(int32_t i, int32_t method);
    void SetZoneRM(int32_t i, int32_t module);
    void SetZoneFilter(int32_t i, int32_t filter);
    void SetZoneType(int32_t i, char type);
    void SetZoneReserved(int32_t i, char reserved);
    void SetZoneUserdata(int32_t i, uint32_t userdata);
    void SetZoneChkControl(int32_t i, uint32_t control);
    void SetZoneChkFn(int32_t i, ZONE_CHECK_FN check);
    void SetZoneChkSect(int32_t i, const char *section); /* 17 characters at most, then without a terminator */
    void SetZoneCBdata(int32_t i, uintptr_t data);
    void SetZoneCharSetMask(int32_t i, uint32_t mask);
    void SetZoneParams(int32_t i, const void *params, int32_t bytes);
    void SetZoneLang(int32_t i, int32_t language1, int32_t language2);
    void SetZoneColor(int32_t i, ZOV_COLOR color);
    void SetZoneColor(int32_t i, uint8_t b0, uint8_t b1, uint8_t b2, uint8_t b3);
    void SetZoneOrder(int32_t i, int32_t order);
    void SetZoneZflags(int32_t i, uint8_t flags);
    void SetZoneLineWidth(int32_t i, uint8_t width);
    void SetZoneLineStyle(int32_t i, uint8_t style);

    CTable *GetTableInfo(int32_t i) const;
    int32_t Attach(int32_t zone, CTable *table); /* the zone takes it; null removes */
    /* The table section of a zone file, at the position of an open file. */
    ZOVERR SaveTableInfo(uint32_t file, int32_t select, uint32_t userdata) const;
    ZOVERR LoadTableInfo(uint32_t file, int32_t first);

protected:
    /* A view of the same bitmap, without anything else. */
    CImage(const CImage &image);
    explicit CImage(const tagIMAGE &bitmap);
    CImage &operator=(CImage &image);
    CImage &operator=(const tagIMAGE &bitmap);

    /* A derived class may keep its pixels in memory of its own: the image uses what these answer, and the class frees it
     * in FreeBitmap. Such an image is never compressed. */
    virtual uint8_t *AllocBitmap(size_t bytes);
    virtual uint8_t *ReAllocBitmap(size_t bytes);
    virtual void FreeBitmap();

    int32_t SetAutoCompress(int32_t registered);
    int32_t AllocZoneBuffer(int32_t count);
    int32_t ReAllocZoneBuffer(int32_t count);
    int32_t Scale2Gray(const RECT *rect, CImage *source, const RECT *sourceRect, uint16_t maxGray);

private:
    friend class LineReader;
    friend class LineWriter;
    friend struct ImageList;
    friend struct BinCache;
    friend struct JobCopy;
    friend struct PageMemory;
    friend class InSizeOfPrint;

    bool keepBlock(uint8_t *bits);
    void releaseBitmap();
    bool borrowsBitmap() const { return shared_ && !ownsBitmap_; }
    bool lendBitmap(CImage &reader);
    bool unshareBitmap();
    void moveBitmap(CImage &source);
    void invertPalette();
    void keepBin(CImage *bin, float factor, uint32_t key);

    uint8_t *bits_ = nullptr;
    int32_t width_ = 0, height_ = 0;
    int32_t bytesPerLine_ = 0;
    int32_t xres_ = 300, yres_ = 300;
    uint16_t bitsPerPixel_ = 1;
    std::vector<CZone> zones_;
    std::unique_ptr<uint8_t[]> palette_;
    uint32_t padding_ = 0;

    int32_t locks_ = 0, streams_ = 0;
    int32_t compressed_ = 0;
    bool incompressible_ = false; /* tried since the last lock */
    size_t allocated_ = 0; /* bytes of the block; 0 when it is not from here */
    bool ownsBitmap_ = true;
    std::shared_ptr<struct SharedBitmap> shared_; /* with jobs that read the page */
    std::unique_ptr<struct PageMemory> memory_; /* what is new goes there: hosts derive classes from this one */
    bool registered_ = false;
    CImage *previous_ = nullptr, *next_ = nullptr; /* in the list of registered images */

    uint32_t binKey_ = 0; /* of a black-and-white image: how it was made */
    uint64_t sourceSum_ = 0; /* and of which pixels; 0: of any */
    bool ownBin_ = false;
    CImage *bin_ = nullptr, *gray_ = nullptr;
    float factor_ = 1;

    LETTER *letters_ = nullptr;
    int32_t letterCapacity_ = 0, letterCount_ = 0;

    std::unique_ptr<char[]> path_;
    int32_t page_ = 0;
    int32_t slope_ = 0;
    uint8_t rotation_ = 0, flags_ = 0, format_ = 0;
    ZOV_COLOR transparentColor_ = 0, pageColor_ = 0;
    PDFINFO *pdfInfo_ = nullptr;
};

/* The bits of an image for as long as the object lives. */
class BitmapLock {
public:
    explicit BitmapLock(CImage *image) : image_(image), bits_(image->LockBitmap()) {}
    ~BitmapLock()
    {
        if (bits_)
            image_->UnlockBitmap();
    }
    BitmapLock(const BitmapLock &) = delete;
    BitmapLock &operator=(const BitmapLock &) = delete;

    explicit operator bool() const { return bits_ != nullptr; }
    uint8_t *bits() const { return bits_; }

private:
    CImage *image_;
    uint8_t *bits_;
};

/* ---- functions on images ---- */

/* All images of the library are made by one callback; a host may put its own derived class in. */
typedef ZOVERR (*CreateImgCallback)(int32_t registered, int32_t reserved, CImage **out);

extern "C" {
QV_EXPORT void ImageSetCreateImgCallback(CreateImgCallback callback);
QV_EXPORT CreateImgCallback ImageGetCreateImgCallback(void);
/* An empty image that is not registered; null on failure. */
QV_EXPORT CImage *ImageNew(void);

/* Turns an image in place, its zones with it. rotation: IMG_ROTATE. */
QV_EXPORT int32_t ImageRotate(CImage *image, int32_t rotation);

/* Clears a rectangle whose left and right are counted in bits. */
QV_EXPORT void ClearRect(uint8_t *bits, uint32_t bytesPerLine, const RECT *rect);
/* Bits from an offset to the start of a line; from one bit position to another, the other bits staying. */
QV_EXPORT void CopyBits(uint8_t *destination, const uint8_t *source, int32_t offset, int32_t bits);
QV_EXPORT void CopyBitSpan(uint8_t *destination, int32_t destinationBit, const uint8_t *source, int32_t sourceBit,
                           int32_t bits);

/* 1-bit areas as lines of one byte a pixel, 0 black and 255 white; written lines make every value but 0 white. */
QV_EXPORT ZOVERR StartReadB(CImage *image, const RECT *rect, int32_t rotation, void **handle);
QV_EXPORT ZOVERR ReadB(void *handle, uint8_t *out);
QV_EXPORT ZOVERR StartWriteB(CImage *image, const RECT *rect, void **handle);
QV_EXPORT ZOVERR WriteB(void *handle, const uint8_t *line);
QV_EXPORT ZOVERR StopB(void *handle);

/* Black runs of the columns of a 1-bit bitmap: one VRuns for each column of the rectangle, left to right. The state
 * belongs to the calling thread. */
QV_EXPORT ZOVERR VRunsInit(uint8_t *bits, uint32_t bytesPerLine, uint32_t lines);
QV_EXPORT ZOVERR VRunsOpenRect(const RECT *rect);
QV_EXPORT int32_t VRuns(int32_t *runs, int32_t maximum);
QV_EXPORT void VRunsCloseRect(void);
QV_EXPORT void VRunsQuit(void);
}

#endif
#endif
