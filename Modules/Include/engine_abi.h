/* What an engine module includes.
 *
 * A module is a library named QV<Name>.so beside the main one, with plain C entries. It links against the
 * main library and calls its functions directly. The manager calls, in this order: the start entry, the
 * settings, then for each page the progress callback's setter and the recognition entry, at last the quit
 * entry.
 *
 * The recognition entry reads the black-and-white image that ImgGetOCRImg gives for the page, and its
 * zones: all whose type is not 'g' or 'G' are for the engine. It delivers every letter through the
 * callback, zone by zone, line by line, in reading order, with coordinates of that image, and reports
 * progress, both on the thread that made the call. An answer other than 0 from a callback ends the work
 * and is the entry's answer.
 */
#ifndef ENGINE_ABI_H
#define ENGINE_ABI_H

#include "zovtypes.h"

/* One letter: internal codes, tight box, baseline, spaces, doubt, weight, size, line ends. */
typedef ZOVERR (*ENGINE_LETTER_FN)(const LETTER *letter);

/* Progress of the recognition: process 4, then 5, each 0 to 100 per cent. A text lies in a writable buffer
 * with room for one more character. */
typedef ZOVERR (*ENGINE_PROGRESS_FN)(PROGRESSMONITOR *record);

/* Counts of one call: letters, suspect letters, rejected letters. */
typedef uint32_t ENGINE_COUNTS[3];

typedef ZOVERR (*ENGINE_RESOLVER)(const char *module, const char *entry, void **address);

/* Entries that most engines share. */
typedef ZOVERR (*ENGINE_SET_CALLBACK)(ENGINE_PROGRESS_FN);
typedef ZOVERR (*ENGINE_RECOGNIZE)(HIMG image, uint32_t *counts, ENGINE_LETTER_FN);
typedef ZOVERR (*ENGINE_QUIT)(void);

/* ---- the omnifont engine, ZOV_CORE_LIBRARY ----
 *
 * ENTRY(result, name, arguments) for each entry, all of which must be there. A module defines the functions; the
 * manager looks them up in this order. Arguments of type uintptr_t have no fixed meaning.
 *
 * CoreSetMethode: speed, a switch that the host sets, language of the words (-2 automatic, -1 none).
 * CoreCheckStart, CoreCheckChar for every letter of a page, CoreCheckStop: the engine may correct them and then
 * delivers all letters anew. */

enum { ENGINE_FAST = 1, ENGINE_BALANCED = 2, ENGINE_ACCURATE = 3 };
enum { ENGINE_NOTHING_TO_CHECK = 18 }; /* answer of CoreCheckStart */

#define CORE_ENTRIES(ENTRY)                                                                                            \
    ENTRY(ZOVERR, CoreGetVer, (int32_t * version))                                                                     \
    ENTRY(ZOVERR, CoreInit, (ENGINE_RESOLVER resolver, uint16_t word))                                                 \
    ENTRY(ZOVERR, CoreQuit, (void))                                                                                    \
    ENTRY(ZOVERR, CoreSetLanguage, (const uint32_t *languages))                                                        \
    ENTRY(ZOVERR, CoreSetFaxed, (uint32_t on))                                                                         \
    ENTRY(ZOVERR, CoreGetFaxed, (uint32_t * on))                                                                       \
    ENTRY(ZOVERR, CoreLoadTree, (const char *name))                                                                    \
    ENTRY(ZOVERR, CoreGetTree, (char *buffer, uint32_t size))                                                          \
    ENTRY(ZOVERR, CoreSaveTree, (const char *name))                                                                    \
    ENTRY(ZOVERR, CoreEmptyTree, (void))                                                                               \
    ENTRY(ZOVERR, CoreGetTreeInfo, (void))                                                                             \
    ENTRY(ZOVERR, CoreSetSureText, (uint32_t on))                                                                      \
    ENTRY(ZOVERR, CoreGetSureText, (uint32_t * on))                                                                    \
    ENTRY(ZOVERR, CoreSetMethode, (uint32_t speed, uint32_t la, int32_t language))                                     \
    ENTRY(ZOVERR, CoreGetMethode, (uint32_t * speed, uint32_t * la, int32_t * language))                               \
    ENTRY(ZOVERR, CoreSetTextSizes, (int32_t capitals, int32_t small))                                                 \
    ENTRY(ZOVERR, CoreGetTextSizes, (int32_t * capitals, int32_t * small))                                             \
    ENTRY(ZOVERR, CoreSetDot24, (uint32_t on))                                                                         \
    ENTRY(ZOVERR, CoreSetProportional, (int32_t value))                                                                \
    ENTRY(ZOVERR, CoreGetProportional, (int32_t * value))                                                              \
    ENTRY(ZOVERR, CoreSetTextTopWindow, (uint32_t on))                                                                 \
    ENTRY(ZOVERR, CoreGetTextTopWindow, (uint32_t * on))                                                               \
    ENTRY(ZOVERR, CoreGetWarning, (void))                                                                              \
    ENTRY(ZOVERR, CoreSetHCHK, (HCHK check))                                                                           \
    ENTRY(ZOVERR, CoreStartLearn, (uintptr_t a, uintptr_t b, uintptr_t c))                                             \
    ENTRY(ZOVERR, CoreLinkShape, (uintptr_t a, uintptr_t b, uintptr_t c))                                              \
    ENTRY(ZOVERR, CoreRubShape, (uintptr_t a, uintptr_t b, uintptr_t c))                                               \
    ENTRY(ZOVERR, CoreDoLearn, (uintptr_t a, uintptr_t b, uintptr_t c))                                                \
    ENTRY(ZOVERR, CoreCheckLearn, (uintptr_t a, uintptr_t b))                                                          \
    ENTRY(ZOVERR, CoreSetCallback, (ENGINE_PROGRESS_FN progress))                                                      \
    ENTRY(ZOVERR, CoreRecognize, (HIMG image, uint32_t * counts, ENGINE_LETTER_FN deliver))                            \
    ENTRY(ZOVERR, CoreTestRecognize, (HIMG image, uint16_t * letters, uint16_t * rejects, ENGINE_LETTER_FN deliver))   \
    ENTRY(uint32_t, CoreIsEnabled, (uint32_t feature))                                                                 \
    ENTRY(uintptr_t, CoreCanComposeInternal, (uintptr_t base, uintptr_t accent))                                       \
    ENTRY(uintptr_t, CoreComposeInternal, (uintptr_t base, uintptr_t accent))                                          \
    ENTRY(uintptr_t, CoreDecomposeInternal, (uintptr_t code, uintptr_t base, uintptr_t accent))                        \
    ENTRY(uintptr_t, CoreInternalLength, (uintptr_t text))                                                             \
    ENTRY(ZOVERR, CoreSetActualImage, (HIMG image))                                                                    \
    ENTRY(uintptr_t, CoreNextARTChar, (uintptr_t a))                                                                   \
    ENTRY(uintptr_t, CoreGetARTChar, (uintptr_t a, uintptr_t b))                                                       \
    ENTRY(uintptr_t, CoreGetARTCharBitmap, (uintptr_t a))                                                              \
    ENTRY(uintptr_t, CoreSetARTChar, (uintptr_t a, uintptr_t b, uintptr_t c))                                          \
    ENTRY(uintptr_t, CoreDelARTChar, (uintptr_t a))                                                                    \
    ENTRY(uintptr_t, CoreAllocMem, (uintptr_t size))                                                                   \
    ENTRY(uintptr_t, CoreReAllocMem, (uintptr_t block, uintptr_t size))                                                \
    ENTRY(uintptr_t, CoreFreeMem, (uintptr_t block))                                                                   \
    ENTRY(uintptr_t, CoreLockMem, (uintptr_t block))                                                                   \
    ENTRY(uintptr_t, CoreUnlockMem, (uintptr_t block))                                                                 \
    ENTRY(ZOVERR, CoreGetusedMem, (void))                                                                              \
    ENTRY(ZOVERR, CorePutLetters, (HIMG image, const LETTER *letters, int32_t count))                                  \
    ENTRY(ZOVERR, CoreCheckStart, (ENGINE_LETTER_FN deliver, uint32_t reserved))                                       \
    ENTRY(ZOVERR, CoreCheckChar, (const LETTER *letter))                                                               \
    ENTRY(ZOVERR, CoreCheckStop, (HIMG image, LETTER * scratch))

/* An engine that cannot read every language has CoreGetLanguages, too: it clears the flags of the others. */
typedef ZOVERR CORE_GET_LANGUAGES_FN(uint32_t *languages);

/* One that can read several pages at once has CoreReadAhead, too: it begins with a page that CoreRecognize will soon be asked
 * for, with another image that shows the same, and returns. The given image stays until CoreForget. */
typedef ZOVERR CORE_PAGE_FN(HIMG image);

/* ---- the partners that vote with the omnifont engine, and the engine for 9-pin printers ----
 *
 * An engine passes over zones of the types 'g', 'G' and 'i'. It adds its counts and its time to the statistics.
 *
 * mTovanRec: needles says that the print may be that of a 9-pin printer; 204 from an engine that reads none. The zones
 * to read have the given character filter. GlimrokRec: the same of needles. DotGetRecQuality: how well the last print
 * suited the engine, 1 good. */

#define TOVAN_ENTRIES(ENTRY)                                                                                           \
    ENTRY(ZOVERR, mTovanInit, (void))                                                                                  \
    ENTRY(ZOVERR, mTovanRec,                                                                                           \
          (HIMG image, STATISTIC * statistics, ENGINE_PROGRESS_FN progress, ENGINE_LETTER_FN deliver, uint8_t needles, \
           int32_t filter))                                                                                            \
    ENTRY(ZOVERR, mTovanQuit, (void))

/* A page engine that can read faster, and poor print less well, has mTovanHaste, too: 1 for what the calling thread reads
 * next, 0 at the start. */
typedef void TOVAN_HASTE_FN(int32_t on);

#define GLIMROK_ENTRIES(ENTRY)                                                                                         \
    ENTRY(ZOVERR, GlimrokInit, (void))                                                                                 \
    ENTRY(ZOVERR, GlimrokQuit, (void))                                                                                 \
    ENTRY(ZOVERR, GlimrokRec,                                                                                          \
          (HIMG image, HCHK check, STATISTIC * statistics, ENGINE_PROGRESS_FN progress, ENGINE_LETTER_FN deliver,      \
           uint8_t needles))

#define DOT_ENTRIES(ENTRY)                                                                                             \
    ENTRY(ZOVERR, DotInit, (void))                                                                                     \
    ENTRY(ZOVERR, DotQuit, (void))                                                                                     \
    ENTRY(ZOVERR, DotSetCallback, (ENGINE_PROGRESS_FN progress))                                                       \
    ENTRY(ZOVERR, DotSetHCHK, (HCHK check))                                                                            \
    ENTRY(ZOVERR, DotRecognize, (HIMG image, uint32_t * counts, ENGINE_LETTER_FN deliver))                             \
    ENTRY(int32_t, DotGetVer, (void))                                                                                  \
    ENTRY(ZOVERR, DotGetRecQuality, (uint8_t * quality))

/* ---- engines for single zones: bar codes, marks, hand print, Braille, fonts made to be read by machines ----
 *
 * Nothing hides other zones from them: an engine reads the zones that carry its own recognition module and a filling
 * method that it serves. It reads the image of ImgGetOCRImg and gives coordinates of that image. The answer is 0 when
 * it ended by itself, whatever the zones held; a bar code engine that found no code at all may answer 1794.
 *
 * BarSetEnabled: 19 flags in the order of OcrBarGetTypeName. BarGetLastType: of the last code read.
 * OmrSetCorrection: a box that is filled altogether was a mark and is taken back.
 * OmrSetFrame: 0 find out, 1 no frame, 2 a frame; OmrSetSensit: 0 to 3, less and less sensitive. A mark gives '1', an
 * empty box '0'.
 * ICRSetParam: height, width and space of the boxes in pixels, 0 unknown. ICRSetMethod: 0 normal, 1 safe.
 * ICRSetDatabase: 0 digits as they are written in Europe, 1 in America. */

#define BAR_ENTRIES(ENTRY)                                                                                             \
    ENTRY(ZOVERR, BarInit, (void))                                                                                     \
    ENTRY(ZOVERR, BarQuit, (void))                                                                                     \
    ENTRY(int32_t, BarGetVer, (void))                                                                                  \
    ENTRY(ZOVERR, BarRecognize, (HIMG image, uint32_t * counts, ENGINE_LETTER_FN deliver))                             \
    ENTRY(ZOVERR, BarSetCallback, (ENGINE_PROGRESS_FN progress))                                                       \
    ENTRY(ZOVERR, BarSetEnabled, (const uint32_t *types))                                                              \
    ENTRY(ZOVERR, BarGetEnabled, (uint32_t * types))                                                                   \
    ENTRY(ZOVERR, BarGetLastType, (uint32_t * type))

#define OMR_ENTRIES(ENTRY)                                                                                             \
    ENTRY(int32_t, GetOMRVersion, (void))                                                                              \
    ENTRY(ZOVERR, OmrInit, (void))                                                                                     \
    ENTRY(ZOVERR, OmrQuit, (void))                                                                                     \
    ENTRY(ZOVERR, OmrRecognize, (HIMG image, uint32_t * counts, ENGINE_LETTER_FN deliver))                             \
    ENTRY(ZOVERR, OmrSetCallback, (ENGINE_PROGRESS_FN progress))                                                       \
    ENTRY(ZOVERR, OmrSetCorrection, (uint32_t fill))                                                                   \
    ENTRY(ZOVERR, OmrSetFrame, (uint32_t frame))                                                                       \
    ENTRY(ZOVERR, OmrSetSensit, (uint32_t sensitivity))

#define ICR_ENTRIES(ENTRY)                                                                                             \
    ENTRY(ZOVERR, ICRGetVer, (int32_t * version))                                                                      \
    ENTRY(ZOVERR, ICRInit, (void))                                                                                     \
    ENTRY(ZOVERR, ICRQuit, (void))                                                                                     \
    ENTRY(ZOVERR, ICRRecognize, (HIMG image, uint32_t * counts, ENGINE_LETTER_FN deliver))                             \
    ENTRY(ZOVERR, ICRSetCallback, (ENGINE_PROGRESS_FN progress))                                                       \
    ENTRY(ZOVERR, ICRSetParam, (const int32_t *box))                                                                   \
    ENTRY(ZOVERR, ICRGetParam, (int32_t * box))                                                                        \
    ENTRY(ZOVERR, ICRSetMethod, (uint32_t method))                                                                     \
    ENTRY(ZOVERR, ICRGetMethod, (uint32_t * method))                                                                   \
    ENTRY(ZOVERR, ICRSetSpaceValid, (uint32_t on))                                                                     \
    ENTRY(ZOVERR, ICRGetSpaceValid, (uint32_t * on))                                                                   \
    ENTRY(ZOVERR, ICRDefaultSettings, (void))                                                                          \
    ENTRY(ZOVERR, ICRSetDatabase, (uint32_t database))                                                                 \
    ENTRY(ZOVERR, ICRGetDatabase, (uint32_t * database))                                                               \
    ENTRY(ZOVERR, ICRSetHCHK, (HCHK check))

#define ICR2_ENTRIES(ENTRY)                                                                                            \
    ENTRY(ZOVERR, ICRRecognize2, (HIMG image, uint32_t * counts, ENGINE_LETTER_FN deliver))                            \
    ENTRY(ZOVERR, ICRSetCallback2, (ENGINE_PROGRESS_FN progress))                                                      \
    ENTRY(ZOVERR, ICRInit2, (void))                                                                                    \
    ENTRY(ZOVERR, ICRGetVer2, (int32_t * version))                                                                     \
    ENTRY(ZOVERR, ICRQuit2, (void))                                                                                    \
    ENTRY(ZOVERR, ICRTTSet2, (uintptr_t a))                                                                            \
    ENTRY(ZOVERR, ICRSetParams2, (const ICR2PLUS *parameters, uint32_t accuracy, uint8_t confidence))                  \
    ENTRY(ZOVERR, ICRGetParams2, (ICR2PLUS * parameters, uint32_t * accuracy, uint8_t * confidence))                   \
    ENTRY(ZOVERR, SetLoadICR2KnwlgBsParam, (uint32_t value))                                                           \
    ENTRY(ZOVERR, SetICR2SR, (uint32_t value))                                                                         \
    ENTRY(ZOVERR, GetICR2SR, (uint32_t * value))                                                                       \
    ENTRY(ZOVERR, SetICR2HCHK, (HCHK check))

#define BRAILLE_ENTRIES(ENTRY)                                                                                         \
    ENTRY(ZOVERR, BrailRecognize, (HIMG image, uint32_t * counts, ENGINE_LETTER_FN deliver))                           \
    ENTRY(ZOVERR, BrailSetCallback, (ENGINE_PROGRESS_FN progress))                                                     \
    ENTRY(ZOVERR, BrailInit, (void))                                                                                   \
    ENTRY(ZOVERR, BrailQuit, (void))                                                                                   \
    ENTRY(int32_t, GetBRAILVersion, (void))                                                                            \
    ENTRY(ZOVERR, BrailSetParams, (uintptr_t a))

#define MATRIX_ENTRIES(ENTRY)                                                                                          \
    ENTRY(ZOVERR, MatrInit, (void))                                                                                    \
    ENTRY(ZOVERR, MatrQuit, (void))                                                                                    \
    ENTRY(ZOVERR, MatrRecognize, (HIMG image, uint32_t * counts, ENGINE_LETTER_FN deliver))                            \
    ENTRY(int32_t, MatrGetVer, (void))                                                                                 \
    ENTRY(ZOVERR, MatrSetCallback, (ENGINE_PROGRESS_FN progress))                                                      \
    ENTRY(ZOVERR, MatrSetParams, (uintptr_t a))                                                                        \
    ENTRY(ZOVERR, MatrSetHCHK, (HCHK check))

/* ---- the kit for two-dimensional bar codes ----
 *
 * It reads image files that it loads itself, and gives bytes, no letters. An image in work has a name. Each entry answers
 * 0 for success.
 *
 * FcsCreateWorkImage: width, height and depth may be 0, 0, -1: the image takes those of the file. FcsLoadImage: x and y of
 * the place in the work image, and 1 to replace what it has.
 * FcsSelectBarCodeTypes: FCS_TYPES_2D.
 * FcsSetBarCodeMetrics: width and height of a code in inches, 0 unknown; orientation 5 any, 0 to 4 only those that stand
 * upright or upside down; quality 1 (finds most) to 10 (is fastest); options, or null: "F=0" to "F=4" takes away specks of
 * so many pixels, "C" asks for check digits, which these codes always have.
 * FcsSetBarCodeSearchOrder: directions in their order; all are searched at once.
 * FcsReadBarCodes: codes with fewer characters are passed over. found: codes that were read; partial: seen, but damaged.
 * FcsGetBarCodeData: number from 1, of the codes that were read (partial 0) or of the damaged ones (1). data has the room
 * that the description's size says; 211 when it is too small. */

enum { FCS_TYPES_2D = 4096 };

typedef struct FCS_BARCODE {
    uint32_t size;                /* in: of the data buffer */
    uint32_t bytes;               /* of the code; set even when the buffer is too small */
    uint32_t type;                /* one bit: FCS_TYPES_2D */
    int32_t confidence;           /* 100: no doubt */
    int32_t length, height, x, y; /* pixels of the image */
} FCS_BARCODE;

#define FCS_ENTRIES(ENTRY)                                                                                             \
    ENTRY(int32_t, FcsApiOpen, (int32_t a, int32_t b))                                                                 \
    ENTRY(int32_t, FcsApiClose, (void))                                                                                \
    ENTRY(int32_t, FcsCreateWorkImage, (const char *name, int32_t width, int32_t height, int32_t depth))               \
    ENTRY(int32_t, FcsFreeImage, (const char *name))                                                                   \
    ENTRY(int32_t, FcsLoadImage, (const char *name, const char *file, int32_t x, int32_t y, int32_t replace))          \
    ENTRY(int32_t, FcsReadBarCodes,                                                                                    \
          (const char *name, int32_t most, int32_t fewestCharacters, int32_t fixedLength, int32_t fewestPartial,       \
           int32_t *found, int32_t *partial))                                                                          \
    ENTRY(int32_t, FcsGetBarCodeData,                                                                                  \
          (const char *name, int32_t number, int32_t partial, char *data, FCS_BARCODE *description))                   \
    ENTRY(int32_t, FcsSelectBarCodeTypes, (uint32_t types))                                                            \
    ENTRY(int32_t, FcsSetBarCodeMetrics,                                                                               \
          (double width, double height, int32_t orientation, int32_t quality, const char *options))                    \
    ENTRY(int32_t, FcsSetBarCodeSearchOrder, (int32_t first, int32_t second, int32_t third))

/* ---- the engine for Japanese, Chinese and Korean pages ----
 *
 * It reads the page's zones of its own recognition module, pictures excepted, and adds the page to a document instead of
 * delivering letters; an empty name is no document. It adds its counts and its time to the statistics.
 *
 * AsianDecomp: replaces the zones; area may be null. AsianImgAnalyse: slope in per mille, and the turn that puts the page
 * upright (IMG_ROTATE). */

typedef struct ASIAN_SETTINGS {
    uint16_t reserved1;
    uint16_t language; /* as OcrAsnSetLanguages has them */
    uint32_t reserved2[8];
    uint32_t detailedXml; /* with the place of every letter */
    uint32_t reserved3;
    uint32_t fullCharacterSet;
    uint32_t format;              /* 0 text, 1 XML, 2 RTF */
    uint32_t verticalPunctuation; /* vertical lines get signs in their vertical form */
} ASIAN_SETTINGS;
ZOV_STATIC_ASSERT(sizeof(ASIAN_SETTINGS) == 56, "settings of the Asian engine");

#define ASIAN_ENTRIES(ENTRY)                                                                                           \
    ENTRY(ZOVERR, AsianInit, (void))                                                                                   \
    ENTRY(ZOVERR, AsianRec,                                                                                            \
          (HIMG image, STATISTIC * statistics, ENGINE_PROGRESS_FN progress, uintptr_t reserved, uint8_t byte1,         \
           uint8_t byte2, const char *document))                                                                       \
    ENTRY(ZOVERR, AsianQuit, (void))                                                                                   \
    ENTRY(ZOVERR, AsianDecomp, (HIMG image, const RECT *area))                                                         \
    ENTRY(ZOVERR, AsianSetDef, (void))                                                                                 \
    ENTRY(ZOVERR, AsianSetCallBack, (ENGINE_PROGRESS_FN progress))                                                     \
    ENTRY(ZOVERR, AsianSetSettings, (const ASIAN_SETTINGS *settings))                                                  \
    ENTRY(ZOVERR, AsianGetSettings, (ASIAN_SETTINGS * settings))                                                       \
    ENTRY(ZOVERR, AsianImgAnalyse, (HIMG image, int32_t * slope, int32_t * rotation))

/* ---- an engine that finds zones, and may read a whole page ----
 *
 * LocatePirraZones: area may be null; flags: PIRRA_COLUMNS or PIRRA_ONE_COLUMN. The zones go into the image.
 * LocateZonesReset: after a call that was given up. */

enum { PIRRA_ONE_COLUMN = 0x40402, PIRRA_COLUMNS = 0x40404 };

#define PIRRA_ENTRIES(ENTRY)                                                                                           \
    ENTRY(ZOVERR, LocatePirraZones,                                                                                    \
          (HIMG image, uintptr_t a, uintptr_t b, uintptr_t c, const RECT *area, uint32_t flags,                        \
           ENGINE_PROGRESS_FN progress))                                                                               \
    ENTRY(ZOVERR, LocateZonesReset, (void))                                                                            \
    ENTRY(ZOVERR, RecognizePage,                                                                                       \
          (HIMG image1, HIMG image2, HIMG image3, uint32_t word1, uint32_t word2, HCHK check, int32_t value,           \
           uint32_t flags, ENGINE_PROGRESS_FN progress))

/* The same engine once more, for the test lines that show which way up a page lies. It has CoreInit, CoreQuit,
 * CoreSetLanguage, CoreSetMethode, CoreSetDot24 and CoreTestRecognize, and a state of its own. */
#define ENGINE_LINE_TEST_LIBRARY "QVLineTest.so"

#endif
