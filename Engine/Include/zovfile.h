/* Files behind small handles.
 *
 * A name that begins with "*" is a file in memory: "*anything" lives until it is removed or the library stops;
 * "*address,length" (decimal) reads the caller's own memory. Never open such a name that came out of a file.
 * Opening does not empty an existing file. Positions and sizes end at 2 GB.
 *
 * With the module optional/QVFileMan.so put beside the library, a name may also be any path of fmtypes.h, such as
 * "job.stg|page 1" for a stream in a compound file. */
#ifndef ZOVFILE_H
#define ZOVFILE_H

#include <stddef.h>

#include "zovtypes.h"

enum ZOV_FILE_MODE {
    ZOV_READ = 2,
    ZOV_WRITE_CREATE = 5,
    ZOV_READ_WRITE = 6,
    ZOV_READ_WRITE_CREATE = 7
};
enum ZOV_FILE_ORIGIN { ZOV_FROM_START = 0, ZOV_FROM_HERE = 1, ZOV_FROM_END = 2 };
enum { ZOV_FILE_NAME_SIZE = 256 }; /* room for a name without its folder */

ZOVAPI ZOVERR ZovOpen(const char *name, int32_t mode, uint32_t *handle);
/* A view of an open file from `offset` on; 198 without the file-manager module. */
ZOVAPI ZOVERR ZovOpenAtOffset(uint32_t handle, int32_t offset, uint32_t *view);
/* The end of the file is not an error: `done` is then smaller than `count`. */
ZOVAPI ZOVERR ZovRead(uint32_t handle, void *buffer, uint32_t count, uint32_t *done);
ZOVAPI ZOVERR ZovWrite(uint32_t handle, const void *data, uint32_t count, uint32_t *done);
ZOVAPI ZOVERR ZovWriteString(uint32_t handle, const char *text);
ZOVAPI ZOVERR ZovSeek(uint32_t handle, int32_t offset, int32_t origin);
ZOVAPI ZOVERR ZovTell(uint32_t handle, uint32_t *position);
ZOVAPI ZOVERR ZovGetFileSize(uint32_t handle, uint32_t *size);
/* 1 at the end of the file. */
ZOVAPI int32_t ZovEOF(uint32_t handle);
ZOVAPI ZOVERR ZovClose(uint32_t handle);

/* Removes a file, or all that match "*" and "?" in its name. A missing file is no error. */
ZOVAPI ZOVERR ZovRemove(const char *name);
/* `mode` as for access(): 0 exists, 4 can be read, 2 written; it receives 0 for yes, -1 for no. */
ZOVAPI ZOVERR ZovAccess(const char *name, int32_t *mode);

/* Files that match a pattern, without regard to case, sorted; names come without their folder. 18 ends. */
ZOVAPI ZOVERR ZovFindFirst(const char *pattern, int32_t *search, char name[ZOV_FILE_NAME_SIZE]);
ZOVAPI ZOVERR ZovFindNext(int32_t search, char name[ZOV_FILE_NAME_SIZE]);
ZOVAPI ZOVERR ZovFindClose(int32_t search);

/* The bytes of a file in memory; 5 for any other. They move when the file grows. */
ZOVAPI ZOVERR ZovGetMemFilePtr(uint32_t handle, void **data, uint32_t *size);

/* The file-manager module's own; 203 and a plain copy of the name without it. */
ZOVAPI ZOVERR ZovSetPagesToSaveArray(int32_t *pages);
ZOVAPI ZOVERR ZovUpdateImageFilename(uint32_t handle, const char *source, char *name, size_t size);

/* ---- folders; both end in "/" ---- */

/* Where the library lies, with its modules and data files. */
ZOVAPI ZOVERR ZovGetHomePath(char *buffer, size_t size);
ZOVAPI ZOVERR ZovGetTmpPath(char *buffer, size_t size);
/* The first free name of folder + prefix + number + extension; a null folder is the one for temporary files.
 * The file is not made: use Engine/Ground/temporary_file.h inside the library. */
ZOVAPI ZOVERR ZovGetTmpFileName(const char *folder, const char *prefix, const char *extension, char *name,
                                size_t size);

#ifdef __cplusplus
QV_EXPORT ZOVERR ZovGetMemFilePtr(const char *name, void **data, uint32_t *size);
#endif
#endif
