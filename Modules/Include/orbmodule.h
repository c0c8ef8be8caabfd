/* What the reader and writer of ORB files offers: QVOrb.so beside the library, with these plain entries.
 *
 * An ORB file holds pages of one resolution each. Handles are numbers, ORB_NONE for none; the other entries answer not 0
 * for success. Pages count from 1. Pixels: 1 bit, 1 is black; 8 bits grey; 24 bits blue, green, red.
 *
 * The file, all numbers with the low byte first:
 *   "KoP", version (1), u32 position of the first page
 *   each page: u32 position of the next one (0 in the last), u32 type, code, width, height, dots per inch and length,
 *   then the pixels: by zlib (code 0, and all 1-bit pages), else a JPEG file of the quality that the code says
 * A new page is written behind all others, and only then is the position put into the page before it.
 */
#ifndef ORBMODULE_H
#define ORBMODULE_H

#include "zovtypes.h"

#define ORB_NONE 0xFFFFFFFFu
#define ORB_READ 0x80000000u
#define ORB_WRITE 0x40000000u

enum ORB_PAGE_TYPE { ORB_BITS = 1, ORB_GREY = 2, ORB_COLOR_OLD = 3, ORB_COLOR = 4 };

typedef struct ORBOPEN {
    uint32_t size, spare[3];
} ORBOPEN;
typedef struct ORBFILE {
    uint32_t size, spare1[2], pages, spare2[6];
} ORBFILE;
typedef struct ORBPAGE {
    uint32_t size, spare1[3], width, height, resolution, type, spare2[5];
} ORBPAGE;

typedef uint32_t ORB_FILE_OPEN_FN(const char *path, uint32_t access, ORBOPEN *record); /* ORBAPI_FileOpen */
typedef uint32_t ORB_FILE_CREATE_FN(const char *path);                                 /* ORBAPI_FileCreate */
typedef int32_t ORB_FILE_CLOSE_FN(uint32_t file);                                      /* ORBAPI_FileClose */
typedef int32_t ORB_FILE_INFO_FN(uint32_t file, ORBFILE *record);                      /* ORBAPI_FileGetInfo */
typedef uint32_t ORB_PAGE_OPEN_FN(uint32_t file, uint32_t page, uint32_t zero);        /* ORBAPI_PageOpen */
/* ORBAPI_PageAddToFile: a new last page, which counts once it is closed */
typedef uint32_t ORB_PAGE_ADD_FN(uint32_t file, uint32_t page, uint8_t code, uint32_t width, uint32_t height,
                                 uint32_t resolution, uint32_t type);
typedef int32_t ORB_PAGE_CLOSE_FN(uint32_t page);                 /* ORBAPI_PageClose */
typedef int32_t ORB_PAGE_INFO_FN(uint32_t page, ORBPAGE *record); /* ORBAPI_PageGetInfo */
/* ORBAPI_PageReadImage: lineLength in bytes; ORBAPI_PageWriteToImage: in bits */
typedef int32_t ORB_PAGE_PIXELS_FN(uint32_t page, uint32_t zero, const RECT *area, void *pixels, uint32_t *lineLength);

#endif
