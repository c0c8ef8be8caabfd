/* What a converter module offers. It lies beside the library under the file name that the format table gives
 * (J3J11T.DLN) and exports two entries: one that tells what it writes, and the conversion.
 *
 *                                       tells         converts
 *   from the result file   J3J*.DLN     JTJGetInfo    J3JT        CONV_DIRECT
 *   from the intermediate  W4W*.DLN     WFWGetInfo    WFWto       CONV_ICF; WFWCleanup, if there, before it is unloaded
 */
#ifndef CONVMODULE_H
#define CONVMODULE_H

#include "output.h"

/* What the first entry is asked for. */
enum {
    CONV_COUNT = 1, /* answers the number of converters */
    CONV_NAME = 3,  /* these write a text of at most 511 characters */
    CONV_CODE = 4,
    CONV_EXTENSION = 9,
    CONV_MISSING = 100 /* the full path of a program that writes it and is not there; empty when it can be written */
};

typedef int32_t (*CONV_GETINFO)(uint32_t what, uint32_t index, char *text);

/* Percent done; 1 asks to stop. */
typedef int32_t (*CONV_PROGRESS)(int32_t percent);

/* Writes the document of a result file. The status goes to the host as it is. `code` is the converter's code. */
typedef int32_t (*CONV_DIRECT)(const char *resultFile, const char *document, const char *code, CONV_PROGRESS progress,
                               TXTCONVERT *request, OUTDOCUMENT *outDocument, OUTPARAGRAPH *outParagraph,
                               OUTCHARACTER *outCharacter, OUTMARK *outMark);

/* The same of an intermediate file; `options` ends with null. Answers 0, or a number of the converter's own below 64,
 * which the host gets with 2688 added (12 is a warning, for web pages 5 too), or a status of the library's. Text is in the
 * current export code set. */
typedef int32_t (*CONV_ICF)(const char *intermediateFile, const char *document, const char *code, const char **options,
                            CONV_PROGRESS progress);

#endif
