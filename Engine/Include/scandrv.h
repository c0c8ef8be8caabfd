/* The scanner driver: a module beside the library, QVScan.so, that hands in pages from paper.
 *
 * The library asks it by parameter, capability and information numbers; each call answers a VSCSTATUS. One scanner is
 * in use at a time; VSC_CURRENT means it wherever a handle is asked for. Lengths on paper are in 1/1200 inch.
 */
#ifndef SCANDRV_H
#define SCANDRV_H

#include "zovtypes.h"

#define VSC_CURRENT (-2)

/* What a call came to: VSC_OK or one of the other codes, and a number of the driver's own about it. */
typedef struct VSCSTATUS {
    uint32_t r, detail;
} VSCSTATUS;

/* Hosts get these codes too, as the answer of a scanning function; ZovGetErrorText has a text for each. */
enum VSC_CODE {
    VSC_OK = 257,
    VSC_NO_DEVICE = 258,     /* none is connected, or not the one that is asked for */
    VSC_IN_USE = 259,        /* by another program */
    VSC_REFUSED = 260,       /* the scanner has no such setting, or not this value */
    VSC_JAM = 261,
    VSC_LINES_REFUSED = 262, /* the line callback failed */
    VSC_NO_PAPER = 263,
    VSC_COVER_OPEN = 264,
    VSC_DEVICE_FAILED = 265, /* also: switched off, or its cable pulled */
    VSC_NO_MEMORY = 266,
    VSC_ACCESS_DENIED = 267,
    VSC_UNSUPPORTED = 268,
    VSC_INCOMPLETE = 269,    /* fewer lines came than were announced */
    VSC_FEEDER_UNKNOWN = 343,
    VSC_STOPPED = 357        /* by the host */
};

/* VscSetScanParam, VscGetScanParam and, for texts, VscSetScanParamString, VscGetScanParamString */
enum VSC_PARAM {
    VSC_RESET = 0x1704,         /* set to 0: throws out a sheet that was drawn in */
    VSC_FEEDER = 0x1706,        /* read only: a VSC_FEEDER_STATE */
    VSC_START = 0x1708,         /* 0: a scan begins at once; no other mode so far */
    VSC_SOURCE = 0x1709,        /* a VSC_SOURCES */
    VSC_RESOLUTION = 0x170A,    /* dots per inch */
    VSC_LEFT = 0x170B, VSC_TOP = 0x170C, VSC_RIGHT = 0x170D, VSC_BOTTOM = 0x170E,
    VSC_PAPER_WIDTH = 0x170F, VSC_PAPER_LENGTH = 0x1710,
    VSC_DUPLEX = 0x1712,        /* 1 the front of a sheet, 2 both sides */
    VSC_LINE_BYTES = 0x1714,    /* read only, after VscWriteScanParams */
    VSC_BRIGHTNESS_UNITS = 0x1716, VSC_BRIGHTNESS = 0x1717, /* per cent; 0xFFFF automatic */
    VSC_CONTRAST_UNITS = 0x1718, VSC_CONTRAST = 0x1719,
    VSC_PIXELS = 0x171A,        /* a VSC_PIXEL_TYPE */
    VSC_PIXELS_COMPANION = 0x171B, /* 6 with 1, 5 with 16 and 32, 21 with colour */
    VSC_DROP_OUT = 0x171C,      /* a VSC_COLORS */
    VSC_FILE_FORMAT = 0x171F,   /* a VSC_FILE_FORMATS: the driver writes files; 0 lines */
    VSC_FILE_NAME = 0x1720      /* text */
};

/* VscGetScanCapability: masks of what is possible, and largest values */
enum VSC_CAPABILITY {
    VSC_CAP_SOURCES = 0x1402,
    VSC_CAP_LARGEST_RESOLUTION = 0x1403, /* one bit of the next */
    VSC_CAP_RESOLUTIONS = 0x1404,        /* bit n: the n-th of VSC_RESOLUTIONS */
    VSC_CAP_WIDTH = 0x1408, VSC_CAP_LENGTH = 0x1409, /* of the glass or feeder; the next two pairs when these are 0 */
    VSC_CAP_WIDTH2 = 0x140A, VSC_CAP_LENGTH2 = 0x140B,
    VSC_CAP_WIDTH3 = 0x140C, VSC_CAP_LENGTH3 = 0x140D,
    VSC_CAP_DUPLEX = 0x1411,
    VSC_CAP_BRIGHTNESS_UNITS = 0x1412,
    VSC_CAP_CONTRAST_UNITS = 0x1414,
    VSC_CAP_PIXELS = 0x1416,
    VSC_CAP_DROP_OUT = 0x1418,
    VSC_CAP_FILES = 0x141C,
    VSC_CAP_TRANSFER = 0x141D,   /* 0x800 of 0xC00: as many lines at a time as the caller wants */
    VSC_CAP_ADJUSTMENTS = 0x141E /* 1 brightness, 2 contrast, 8 automatic brightness */
};

/* VscGetScannerInfo, VscGetScannerInfoString */
enum VSC_INFO {
    VSC_INFO_KIND = 0x1003, VSC_INFO_MANUFACTURER = 0x1004, VSC_INFO_MODEL = 0x1005,
    VSC_INFO_INTERFACE = 0x1118 /* 0x10, when the kind's low half is 0: the driver asks the user for every setting */
};

/* Dots per inch of the resolution mask's bits, from bit 0 on */
#define VSC_RESOLUTIONS {75, 100, 150, 200, 240, 300, 400, 500, 600, 800, 1000, 1200, 1600, 2000, 2400, 4800}

enum VSC_SOURCES { VSC_GLASS = 1, VSC_PAPER_FEEDER = 2, VSC_FEEDER_ELSE_GLASS = 4 };
enum VSC_FEEDER_STATE { VSC_FEEDER_EMPTY = 0, VSC_FEEDER_MORE = 1, VSC_FEEDER_NOT_KNOWN = 6, VSC_FEEDER_READY = 9 };
enum VSC_COLORS { VSC_NO_COLOR = 1, VSC_RED = 2, VSC_GREEN = 4, VSC_BLUE = 8 }; /* light of this colour shows no ink */
enum VSC_PIXEL_TYPE {
    VSC_BLACK_WHITE = 1, VSC_GREY_4_BIT = 16, VSC_GREY = 32, VSC_COLOR = 512,
    VSC_COLOR_PIXELS = 0x800,  /* with VSC_COLOR: red, green, blue for each pixel; so without a variant too */
    VSC_COLOR_ROWS = 0x1000,   /* a row of red, one of green, one of blue */
    VSC_COLOR_PLANES = 0x2000  /* the whole page in red, then in green, then in blue */
};
enum VSC_FILE_FORMATS {
    VSC_TIFF = 0x1, VSC_TIFF_PACKBITS = 0x2, VSC_TIFF_HUFFMAN = 0x4, VSC_TIFF_G3 = 0x8, VSC_TIFF_G3_2D = 0x10,
    VSC_TIFF_G4 = 0x20, VSC_PCX = 0x100, VSC_BMP = 0x200, VSC_JPEG = 0x1000
};
typedef enum VSCPP {
    VSC_A3 = 3, VSC_A4 = 4, VSC_A5 = 5, VSC_A6 = 6, VSC_LETTER = 10, VSC_LEGAL = 11, VSC_LEDGER = 12
} VSCPP;

/* A scan, as the driver describes it to its caller's line callback. */
typedef struct ScanImageDescriptor {
    uint8_t *buffer;        /* the callback sets it at the start; the lines of each call lie there */
    uint32_t bufferSize;    /* what the callback shall allocate */
    uint32_t resolution, pixelsPerLine, bytesPerLine, lines, bitsPerSample, samplesPerPixel;
    uint32_t pixelType;     /* VSC_PIXEL_TYPE; bit 0: 1 is black */
    uint32_t inversion;     /* bit 0: turn the bits when bit 0 of pixelType is set; bit 1: when it is not */
    uint32_t transfer;      /* 0x4000: the page goes into the file VSC_FILE_NAME */
} ScanImageDescriptor;

/* Only called while VscScanImage runs, on its caller's thread:
 *   total 0xFFFFFFFF           nothing new; the host may stop
 *   done 0, lines 0            the start
 *   lines not 0                that many lines lie in the buffer, `done` with them
 *   done not 0, lines 0        the end
 * VSC_OK goes on; any other answer ends the scan and is its code. */
typedef uint32_t (*VSC_LINE_CALLBACK)(ScanImageDescriptor *image, uint32_t total, uint32_t done, uint32_t lines);

/* ENTRY(result, name, arguments). The settings file is a name, or "|options|name": options such as
 * "device=test:0;source=Flatbed" stand before what the file says. */
#define VSC_ENTRIES(ENTRY) \
    ENTRY(VSCSTATUS, VscInit, (uint32_t window, const char *settingsFile, const char *messageFile, \
                               const char *language, uint32_t, uint32_t, uint32_t, uint32_t)) \
    ENTRY(VSCSTATUS, VscLoadScannerSpecs, (const char *settingsFile, int32_t one, int32_t *scanner, VSCSTATUS *)) \
    ENTRY(int32_t, VscCreateScanSpec, (int32_t scanner, VSCSTATUS *)) \
    ENTRY(void, VscSetScanParam, (int32_t handle, uint32_t id, uint16_t value, VSCSTATUS *)) \
    ENTRY(uint32_t, VscGetScanParam, (int32_t handle, uint32_t id, VSCSTATUS *)) \
    ENTRY(void, VscSetScanParamString, (int32_t handle, uint32_t id, const char *text, VSCSTATUS *)) \
    ENTRY(void, VscGetStatusText, (int32_t handle, uint32_t r, uint32_t detail, char *buffer, uint32_t size, \
                                   VSCSTATUS *)) \
    ENTRY(void, VscGetScannerInfoString, (int32_t handle, uint32_t, uint32_t id, char *buffer, uint16_t size, \
                                          VSCSTATUS *)) \
    ENTRY(uint32_t, VscGetScannerInfo, (int32_t scanner, uint32_t, uint32_t id, VSCSTATUS *)) \
    ENTRY(uint32_t, VscGetScanCapability, (int32_t handle, uint32_t id, VSCSTATUS *)) \
    ENTRY(VSCSTATUS, VscDeleteScanSpec, (int32_t spec)) \
    ENTRY(VSCSTATUS, VscDeleteScannerSpec, (int32_t scanner)) \
    ENTRY(VSCSTATUS, VscQuit, (void)) \
    ENTRY(VSCSTATUS, VscScanImage, (int32_t handle, uint32_t, ScanImageDescriptor *image, uint32_t linesPerCall, \
                                    VSC_LINE_CALLBACK callback)) \
    ENTRY(void, VscGetStandardPaperSize, (VSCPP paper, uint32_t, uint16_t *width, uint16_t *length)) \
    /* With a scanner handle OR 0x8000 and a buffer of 255 bytes: takes the next scanner that is connected, and \
     * writes its name. */ \
    ENTRY(VSCSTATUS, VscCheckScannerInterface, (int32_t handle, char *buffer, uint32_t size)) \
    /* With a feeder this draws the next sheet in; the next scan takes it. */ \
    ENTRY(VSCSTATUS, VscCheckScannerReady, (int32_t handle))

/* Those that only a transfer needs */
#define VSC_TRANSFER_ENTRIES(ENTRY) \
    ENTRY(VSCSTATUS, VscReserveScanner, (int32_t handle, uint32_t)) \
    ENTRY(VSCSTATUS, VscReleaseScanner, (int32_t handle)) \
    ENTRY(VSCSTATUS, VscWriteScanParams, (int32_t handle)) \
    ENTRY(void, VscGetScanParamString, (int32_t handle, uint32_t id, char *buffer, uint32_t size, VSCSTATUS *))

#endif
