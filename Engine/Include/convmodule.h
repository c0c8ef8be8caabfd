/* What a converter module offers. It lies beside the library under the file name that the format table gives
 * (J3J11T.DLN) and exports both entries.
 */
#ifndef CONVMODULE_H
#define CONVMODULE_H

#include "output.h"

/* What JTJGetInfo is asked for. */
enum {
    CONV_COUNT = 1,     /* answers the number of converters */
    CONV_NAME = 3,      /* these write a text of at most 511 characters */
    CONV_CODE = 4,
    CONV_EXTENSION = 9
};

typedef int32_t (*CONV_GETINFO)(uint32_t what, uint32_t index, char *text);

/* Percent done; 1 asks to stop. */
typedef int32_t (*CONV_PROGRESS)(int32_t percent);

/* Writes the document of a result file. The status goes to the host as it is. `code` is the converter's code. */
typedef int32_t (*CONV_DIRECT)(const char *resultFile, const char *document, const char *code, CONV_PROGRESS progress,
                               TXTCONVERT *request, OUTDOCUMENT *outDocument, OUTPARAGRAPH *outParagraph,
                               OUTCHARACTER *outCharacter, OUTMARK *outMark);

#endif
