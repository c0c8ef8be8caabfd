/* Services under all others: the last error, the trace, memory, the clock, loading of modules, progress
 * reports and locks.
 *
 * Functions answer a ZOVERR, 0 for success, unless they say otherwise. None lets an exception out.
 */
#ifndef ZOVCORE_H
#define ZOVCORE_H

#include <stddef.h>

#include "zovtypes.h"

/* ---- last error: one record for the process ---- */

/* Keeps the failure and answers its code. A null text keeps the old text, an empty one clears it. */
ZOVAPI ZOVERR ZovSetError(ZOVERR code, int32_t detail, const char *text);
/* Answers the last code; the text is cut to `size` and always ended. `buffer` may be null. */
ZOVAPI ZOVERR ZovGetLastError(int32_t *detail, char *buffer, size_t size);

/* Asked with 0 after a failed open or write of a file: 1 tries again, anything else gives up. */
typedef int32_t (*ZOV_ERROR_CALLBACK)(int32_t);
ZOVAPI ZOVERR ZovSetErrorCallback(ZOV_ERROR_CALLBACK callback);
ZOVAPI ZOVERR ZovGetErrorCallback(ZOV_ERROR_CALLBACK *callback);

/* The message for a code, in English. */
ZOVAPI ZOVERR ZovGetErrorText(ZOVERR code, char *buffer, size_t size);

/* ---- trace ----
 * Written only into files that already lie in the library's folder, "ZOVAPI.!" and "ZOVAPI2.!", and then to stderr too.
 * Without them a call costs one test. Formats are those of printf, and "%Fp" for pointers; the caller ends the line. */

enum ZOV_TRACE {
    TRACE_ENTER = 0,  /* later lines are indented */
    TRACE_LEAVE = 1,
    TRACE_LINE = 2,
    TRACE_PLAIN = 3,  /* no indentation */
    TRACE_DETAIL = 4  /* added to the kinds above: second file only */
};
ZOVAPI void ZovTrace(int32_t kind, const char *format, ...) __attribute__((format(printf, 2, 3)));
/* Writes "return %d" and answers the code. */
ZOVAPI ZOVERR TraceReturn(ZOVERR code);
/* The name in front of every line, at most 6 characters. */
ZOVAPI void ZovTraceSetModuleTag(const char *name);
/* A name of its own for the second file; the one in effect at the first line counts. */
ZOVAPI void ZovTraceSetModuleFile(const char *name);
ZOVAPI ZOVERR ZovTraceGetHomeFolder(char *buffer, size_t size);
/* Arguments as text, "(null)" for null; the texts live until the thread's next call of the same function. */
ZOVAPI const char *TraceStr(const char *text);
ZOVAPI const char *TraceIntPtr(const int32_t *value);
ZOVAPI const char *TraceRect(const RECT *rect);
ZOVAPI const char *TraceSize(const SIZE *size);

/* ---- memory and clock ----
 * The program allocator: for blocks that change hands across the interface. */

enum { ZOV_MEM_PLAIN = 0, ZOV_MEM_ZERO = 2 }; /* 0x40 asks for zeros as well */
ZOVAPI void *ZovMemAlloc(uint32_t flags, size_t size);
/* Null when it cannot be resized; the old block then stays. ZOV_MEM_ZERO clears what is new. */
ZOVAPI void *ZovMemRealloc(void *block, size_t size, uint32_t flags);
/* Not 0 when the block was freed. */
ZOVAPI int32_t ZovMemFree(void *block);

typedef struct ZOV_MEM_STAT {
    uint64_t used, reserved; /* bytes */
} ZOV_MEM_STAT;
/* 0: no damage known. The system's allocator ends the process itself when it meets a damaged block. */
ZOVAPI int32_t RmMemCheckHeap(void);
/* Not 0 when the address can be that of a block. */
ZOVAPI int32_t RmMemCheckPtr(const void *block);
ZOVAPI ZOVERR RmMemGetStat(ZOV_MEM_STAT *stat);

/* Milliseconds; only differences mean something. */
ZOVAPI uint32_t ZovGetTimeMSec(void);

/* Marks around guarded calls: at their beginning, and where a fault was caught (with the place's number). */
ZOVAPI void really_try(void);
ZOVAPI void Zov2SetGPFFlag(int32_t place);

/* ---- loadable modules ---- */

typedef void *HDYNMODULE;

/* Names for ZovGetAddr and the functions with Internal in their names, which put "QV" in front. These seven
 * rooms of the library can be asked for like modules. */
#define ZOV_ROOM_IMF "IMF.so"
#define ZOV_ROOM_API "API.so"
#define ZOV_ROOM_IMG "IMG.so"
#define ZOV_ROOM_CHR "CHR.so"
#define ZOV_ROOM_DECOMP "DECOMP.so"
#define ZOV_ROOM_TXT "TXT.so"
#define ZOV_ROOM_SPELL "SPELL.so"
/* Modules beside the library. */
#define ZOV_MODULE_FILEMAN "FileMan.so"
#define ZOV_MODULE_FORMS "Forms.so"
#define ZOV_MODULE_SCAN "Scan.so"
/* The omnifont engine is asked for by its whole file name. */
#define ZOV_CORE_LIBRARY "QVCore.so"

/* 199 when the file cannot be loaded, with its name as text. */
ZOVAPI ZOVERR ZovLoadModule(const char *file, HDYNMODULE *module);
/* From the library's folder: "QV" and the name, else the name alone. */
ZOVAPI ZOVERR ZovLoadInternalModule(const char *name, HDYNMODULE *module);
/* Answers 200 and null when the module itself, not a library beneath it, lacks the entry. */
ZOVAPI ZOVERR ZovGetModuleprocaddr(HDYNMODULE module, const char *entry, void **address);
/* The entry exported as "ord_" and the number. */
ZOVAPI ZOVERR ZovGetModuleprocaddrOrd(HDYNMODULE module, uint16_t ordinal, void **address);
/* A module that an abandoned call may still be inside stays in memory. */
ZOVAPI ZOVERR ZovFreeModule(HDYNMODULE module);
/* Answers the length of the whole file name, 0 for an unknown module. */
ZOVAPI int32_t ZovGetModuleFileName(HDYNMODULE module, char *buffer, size_t size);
/* These look only among the modules already loaded and answer 198 for others. */
ZOVAPI ZOVERR ZovGetModuleHandle(const char *file, HDYNMODULE *module);
ZOVAPI ZOVERR ZovGetInternalModuleHandle(const char *name, HDYNMODULE *module);
/* The resolver that engines get: an entry of a room or of a loaded module. */
ZOVAPI ZOVERR ZovGetAddr(const char *module, const char *entry, void **address);

/* ---- progress ---- */

/* What all modules report to: the calling thread's host callbacks, called in the host's thread. An answer
 * other than 0 asks the work to stop. */
ZOVAPI ZOVERR apicallback(PROGRESSMONITOR *record);

/* ---- locks ----
 * Four recursive locks, always alive. 0: bitmaps and the list of images; 1: the one-image file engine; 2 and 3
 * are the host's. */
ZOVAPI ZOVERR ZovEnterCriticalSection(int32_t number);
ZOVAPI ZOVERR ZovLeaveCriticalSection(int32_t number);

/* ---- the calling thread's settings; Engine/Ground/thread_settings.h shows what is inside ---- */

struct ThreadSettingsBlock;
struct IMG_TLS;
ZOVAPI struct ThreadSettingsBlock *ZovGetThreadSettings(void);
ZOVAPI struct IMG_TLS *ZovGetImgTLS(void);

#ifdef __cplusplus

/* Looks an entry up by the type of the pointer that receives it. */
template <class Function>
ZOVERR ZovBindEntry(HDYNMODULE module, const char *entry, Function *&pointer)
{
    void *address = nullptr;
    ZOVERR code = ZovGetModuleprocaddr(module, entry, &address);
    pointer = reinterpret_cast<Function *>(address);
    return code;
}

#endif
#endif
