/* What the reader of fax documents offers: QVAwd.so beside the library, with these plain entries.
 *
 * It is asked about every file that nothing else recognises. Pages count from 0 and have 1 bit a pixel, 1 is black.
 * Entries answer a status, 0 for success; AwdOpen answers 524 for a file that is no fax document.
 */
#ifndef AWDMODULE_H
#define AWDMODULE_H

#include "imf.h"

typedef struct tagFAXDOCUMENT *HFAXDOC;

typedef int32_t AWD_START_FN(void); /* AwdInit, AwdQuit */
typedef int32_t AWD_OPEN_FN(const char *path, HFAXDOC *document);
typedef int32_t AWD_CLOSE_FN(HFAXDOC document);
typedef int32_t AWD_COUNT_FN(HFAXDOC document, int32_t *pages);                                   /* AwdGetPageCount */
typedef int32_t AWD_INFO_FN(HFAXDOC document, int32_t page, IMF_HEADER *header, int32_t *format); /* AwdGetPageInfo */
typedef int32_t AWD_HEADER_FN(HFAXDOC document, int32_t page, IMF_HEADER *header); /* AwdLoadHeader: lines follow */
typedef int32_t AWD_LINE_FN(HFAXDOC document,
                            uint8_t *line); /* AwdLoadLine: the next one; AwdLoadBody: all that are left */

#endif
