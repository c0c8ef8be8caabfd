/* What a plug-in includes: an engine or an image filter of another maker.
 *
 * A plug-in is a library with plain C entries, made known in the registry of the machine by a key of its own below
 *
 *   Software\Hollbeck\Stellan\12\REMPlugIns    for recognition
 *   Software\Hollbeck\Stellan\12\PEMPlugIns    for images
 *
 * with the values "ProcessInterface" (the library: its full path, or its name when it lies beside the main library),
 * "ID" (a number from 1000 on) and "Name" (shown to people). At most 16 of a kind are taken. Each is loaded for one
 * call, and started once at the start of the library to see whether it works.
 */
#ifndef PLUGIN_ABI_H
#define PLUGIN_ABI_H

#include "engine_abi.h"

/* Recognition: zones whose recognition module is the plug-in's ID. ENTRY(result, name, arguments) in the order of the
 * calls, but for modQuit, which ends the trial start.
 *
 * The page comes line by line, as it is stored. modWriteImg: an answer other than 0 ends the work. modAddZone: number
 * counts the plug-in's zones from 0, and is the LETTER::zone of their letters. modProcess delivers letters with Unicode
 * codes, in pixels of the page that it was given. */
#define OCR_PLUGIN_ENTRIES(ENTRY)                                                                                      \
    ENTRY(ZOVERR, modRegister, (uintptr_t a))                                                                          \
    ENTRY(ZOVERR, modInit, (uint32_t reserved))                                                                        \
    ENTRY(int32_t, modGetVer, (void))                                                                                  \
    ENTRY(ZOVERR, modQuit, (void))                                                                                     \
    ENTRY(ZOVERR, modStartWriteImg, (IMG_INFO image))                                                                  \
    ENTRY(ZOVERR, modWriteImg, (const uint8_t *line))                                                                  \
    ENTRY(ZOVERR, modStopWriteImg, (void))                                                                             \
    ENTRY(ZOVERR, modAddZone, (ZONE zone, uint32_t number))                                                            \
    ENTRY(ZOVERR, modProcess, (uint32_t * counts, ENGINE_LETTER_FN deliver, ENGINE_PROGRESS_FN progress))

/* Images: a page comes line by line, and another one goes back. modIGetVer is asked for at the trial start only. */
#define IMG_PLUGIN_ENTRIES(ENTRY)                                                                                      \
    ENTRY(ZOVERR, modIInit, (uint32_t reserved))                                                                       \
    ENTRY(ZOVERR, modIQuit, (void))                                                                                    \
    ENTRY(ZOVERR, modIStartWriteImg, (IMG_INFO image))                                                                 \
    ENTRY(ZOVERR, modIWriteImg, (const uint8_t *line))                                                                 \
    ENTRY(ZOVERR, modIStopWriteImg, (void))                                                                            \
    ENTRY(ZOVERR, modIProcessImg, (ENGINE_PROGRESS_FN progress))                                                       \
    ENTRY(ZOVERR, modIGetImgInfo, (IMG_INFO * image))                                                                  \
    ENTRY(ZOVERR, modIStartReadImg, (uint16_t * bytesPerLine))                                                         \
    ENTRY(ZOVERR, modIReadImg, (uint8_t * line))                                                                       \
    ENTRY(ZOVERR, modIStopReadImg, (void))                                                                             \
    ENTRY(ZOVERR, modIFreeImg, (void))

#endif
