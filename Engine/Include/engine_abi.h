/* What an engine module includes.
 *
 * A module is a library named QV<Name>.so beside the main one, with plain C entries. It links against the
 * main library and calls its functions directly. The manager calls, in this order: the start entry, the
 * settings, then for each page the progress callback's setter and the recognition entry, at last the quit
 * entry.
 *
 * The recognition entry reads the black-and-white image that ImgGetOCRImg gives for the page, and its
 * zones: all whose type is not 'G', 'g' or 'H' belong to the engine. It delivers every letter through the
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

/* Answer of CoreCheckStart when there is nothing to check. */
enum { ENGINE_NOTHING_TO_CHECK = 18 };

/* Speed of the core engine, the first argument of CoreSetMethode. */
enum { ENGINE_FAST = 1, ENGINE_BALANCED = 2, ENGINE_ACCURATE = 3 };

#endif
