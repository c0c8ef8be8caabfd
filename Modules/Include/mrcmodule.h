/* What the reader of layered pages offers: QVMrc.so beside the library, with one entry, CreateMrcReader.
 *
 * It reads every TIFF page that the library's own reader refuses: other codings, 16 bits, transparency, tiles. All access
 * to the file goes through a stream that the caller supplies. In this order:
 *
 *   Start, Open, AfterOpen, Reset, SelectPage, GetSize, CanDeliver for each type, SelectType      (the page's header)
 *   Reset, SelectPage, CountItems, TakeItem, GetSize, CanDeliver, SelectType, BeginArea, SetOption, SetStride,
 *   ReadLine for each line, EndArea                                                               (its pixels)
 *   Close, Release
 *
 * Negative answers are errors. Readers share nothing: several threads may have one each.
 */
#ifndef MRCMODULE_H
#define MRCMODULE_H

#include "zovtypes.h"

typedef struct MRCSTREAM MRCSTREAM;
typedef struct MRCSTREAMCALLS {
    uint32_t (*Read)(MRCSTREAM *stream, void *buffer, uint32_t size);      /* answers the bytes read */
    uint32_t (*Write)(MRCSTREAM *stream, const void *data, uint32_t size); /* writes nothing */
    uint32_t (*Seek)(MRCSTREAM *stream, uint32_t position);
    uint32_t (*GetSize)(MRCSTREAM *stream);
} MRCSTREAMCALLS;
struct MRCSTREAM {
    const MRCSTREAMCALLS *calls;
};

typedef enum tagMRC_TYPE {
    MRC_BLACK_WHITE = 1, /* 1 bit, 1 is black */
    MRC_GREY4 = 2,
    MRC_GREY8 = 3,
    MRC_PALETTE4 = 4,
    MRC_PALETTE8 = 5,
    MRC_COLOR = 6 /* red, green, blue */
} tagMRC_TYPE;

typedef struct MRCDOCUMENT {
    uint16_t pages;
    uint16_t reserved[3];
} MRCDOCUMENT;

typedef struct MRCREADER MRCREADER;
typedef struct MRCREADERCALLS {
    int32_t (*Start)(MRCREADER *reader);                                                            /* not 0: success */
    int32_t (*Open)(MRCREADER *reader, MRCSTREAM *stream, MRCDOCUMENT *document, uint32_t *unused); /* 0: success */
    int32_t (*SelectPage)(MRCREADER *reader, int32_t page);                                         /* from 0 */
    int32_t (*AfterOpen)(MRCREADER *reader, uint32_t *unused);
    int32_t (*GetSize)(MRCREADER *reader, int32_t *height, int32_t *width, int32_t *xres, int32_t *yres);
    int32_t (*CountItems)(MRCREADER *reader, int32_t kind); /* one of kind 0: the page as it is seen */
    int32_t (*CanDeliver)(MRCREADER *reader, int32_t type); /* at least 1: yes */
    void *reserved7, *reserved8, *reserved9;
    int32_t (*TakeItem)(MRCREADER *reader, int32_t kind, int32_t index); /* positive: taken */
    int32_t (*SelectType)(MRCREADER *reader, int32_t type);
    int32_t (*BeginArea)(MRCREADER *reader, int32_t height, int32_t width, int32_t xres, int32_t yres,
                         const RECT *area); /* the whole page only */
    int32_t (*SetOption)(MRCREADER *reader, int32_t option);
    int32_t (*SetStride)(MRCREADER *reader, int32_t bytes);
    int32_t (*ReadLine)(MRCREADER *reader, uint8_t *line, int32_t first, int32_t lines); /* 0 and 1: the next one */
    int32_t (*EndArea)(MRCREADER *reader);
    void *reserved17;
    int32_t (*Close)(MRCREADER *reader);
    int32_t (*Release)(MRCREADER *reader); /* the reader is gone after it */
    int32_t (*Reset)(MRCREADER *reader);
} MRCREADERCALLS;
struct MRCREADER {
    const MRCREADERCALLS *calls;
};

typedef int32_t MRC_CREATE_FN(MRCREADER **reader); /* CreateMrcReader; not 0: success */

#endif
