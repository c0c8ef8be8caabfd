/* How the library and the viewer program (qv-viewer) talk: one block of memory and two lines.
 *
 * The viewer is started as "qv-viewer 3" with these descriptors:
 *   0   commands, a socket: the library sends a byte for a batch of records, the viewer one when it has taken it in.
 *       The viewer's first byte says that it is ready.
 *   3   the block
 *   4   events, a socket: the viewer sends a byte when an event stands in the block, the library one when it is taken.
 * A line that ends tells that the other side is gone. The viewer then stays as long as it has windows.
 *
 * Records stand one behind the other, each a multiple of 4 bytes: the window's number, the operation, its fields as
 * listed. (n) is the length of the whole record. Numbers are little-endian, positions are floats in the window's own
 * coordinates. Texts are ended by a zero.
 */
#ifndef VIEWER_ABI_H
#define VIEWER_ABI_H

#include <stddef.h>

#include "zovtypes.h"

#define VIEWER_PROGRAM "qv-viewer"
enum { VIEWER_COMMANDS = 0, VIEWER_MEMORY = 3, VIEWER_EVENTS = 4 }; /* descriptors */
enum { VIEWER_AREA = 65536, VIEWER_TEXT = 4096 };

enum VIEWER_OPERATION {
    VIEW_CREATE = 0,      /* (n), client number, x, y, width, height on the screen, x0, y0, x1, y1, flags, name */
    VIEW_CREATE_TEXT = 1, /* (n), client number, x, y, width, height, title */
    VIEW_DESTROY = 2,
    VIEW_CLONE = 3,  /* (n), client number of the new window, nine zeros, name */
    VIEW_ENABLE = 4, /* off: nothing is drawn until it is on again */
    VIEW_CLEAR = 5,
    VIEW_CLEAR_FROM = 6,   /* item */
    VIEW_UPDATE = 7,       /* shows what was drawn */
    VIEW_FLASH = 8,        /* on: the window asks for attention */
    VIEW_ZOOM = 9,         /* x0, y0, x1, y1 */
    VIEW_SCROLL = 10,      /* x, y, mode: 0 into the upper left corner, 1 into the middle */
    VIEW_ANIMATE = 11,     /* shows all for so many milliseconds, then takes the last item away */
    VIEW_SYNCHRONIZE = 12, /* window whose part of the picture this one shows too */
    VIEW_PEN = 13,         /* 4 bytes: a colour of MW_COLOR and zeros, or 0, red, green, blue */
    VIEW_BRUSH = 14,       /* the same */
    VIEW_TEXT_COLOR = 15,  /* the same */
    VIEW_TEXT_SIZE = 16,   /* pixels of the screen */
    VIEW_TEXT_FONT = 17,   /* (n), name */
    VIEW_MOVE = 18,        /* x, y */
    VIEW_DRAW = 19,        /* x, y */
    VIEW_RECTANGLE = 20,   /* x0, y0, x1, y1 */
    VIEW_ELLIPSE = 21,     /* x0, y0, x1, y1 */
    VIEW_POLYGON = 22,     /* (n), count, pairs of x and y */
    VIEW_WRITE = 23,       /* (n), x, y, text; text windows go on where they are */
    VIEW_WRITE_WIDE = 24,  /* the same in 16-bit characters */
    VIEW_IMAGE = 25,       /* VIEWER_IMAGE */
    VIEW_IMAGE_LINE = 26   /* (n), line number, its bytes */
};

enum { VIEW_Y_UP = 1, VIEW_GRAPHICS = 16 }; /* flags of windows */

/* Behind the window's number and the operation. 0 is black, for all depths. */
typedef struct VIEWER_IMAGE {
    uint32_t size; /* of the record with all its lines */
    float x, y;    /* of the upper left corner */
    float scale;   /* of a pixel */
    int16_t width, height;
    int32_t bytesPerLine, bitsPerPixel;
    int16_t xres, yres;
    uint32_t unused[5];
} VIEWER_IMAGE;
ZOV_STATIC_ASSERT(sizeof(VIEWER_IMAGE) == 52, "a record of 60 bytes");

typedef struct VIEWER_EVENT {
    uint32_t window; /* client number */
    uint32_t type;   /* MW_EVENT_TYPE; 0 while no event waits */
    float x, y, x2, y2;
    int32_t code;
} VIEWER_EVENT;

typedef struct VIEWER_BLOCK {
    int32_t capacity;      /* of the area */
    int32_t used;          /* -1 while a batch is with the viewer */
    int32_t count;         /* records */
    uint32_t acknowledged; /* not 0: the viewer has taken the batch */
    uint32_t unused[10];
    uint32_t created; /* the number that the viewer gave to the last new window */
    uint32_t viewer;  /* not 0 while it is there */
    VIEWER_EVENT event;
    uint8_t area[VIEWER_AREA];
    char text[VIEWER_TEXT]; /* of a double click */
} VIEWER_BLOCK;
ZOV_STATIC_ASSERT(offsetof(VIEWER_BLOCK, created) == 56 && offsetof(VIEWER_BLOCK, event) == 64 &&
                      offsetof(VIEWER_BLOCK, area) == 92 && offsetof(VIEWER_BLOCK, text) == 65628,
                  "the block's layout");

#endif
