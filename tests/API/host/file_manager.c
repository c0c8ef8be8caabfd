/* A file manager over the C library's streams; says at the end how often it was asked. */
#include <stdio.h>
#include <unistd.h>

#include "zovfile.h"

enum { FIRST = 50, MOST = 10 };
static FILE *files[MOST];
static int calls;

#define ENTRY __attribute__((visibility("default")))
ENTRY ZOVERR ZovIsStorageFile(const char *name);
ENTRY int32_t ZovIsFileExist(const char *name);
ENTRY void FileManQuit(void);

static FILE *file_of(uint32_t handle) { return files[handle - FIRST]; }

ZOVERR ZovOpen(const char *name, int32_t mode, uint32_t *handle)
{
    ++calls;
    FILE *file = fopen(name, mode == ZOV_READ ? "rb" : "r+b");
    if (!file && mode & 1)
        file = fopen(name, "w+b");
    for (uint32_t i = 0; file && i < MOST; ++i)
        if (!files[i]) {
            files[i] = file;
            *handle = i + FIRST;
            return ZOV_OK;
        }
    return ZOV_FILE_NOT_FOUND;
}

ZOVERR ZovOpenAtOffset(uint32_t handle, int32_t offset, uint32_t *view)
{
    *view = handle + (uint32_t)offset;
    return ZOV_OK;
}

ZOVERR ZovRead(uint32_t handle, void *buffer, uint32_t count, uint32_t *done)
{
    ++calls;
    *done = (uint32_t)fread(buffer, 1, count, file_of(handle));
    return ZOV_OK;
}

ZOVERR ZovWrite(uint32_t handle, const void *data, uint32_t count, uint32_t *done)
{
    ++calls;
    uint32_t part = count > 3 ? 3 : count; /* the first attempts end early */
    *done = (uint32_t)fwrite(data, 1, part, file_of(handle));
    return *done == count ? ZOV_OK : ZOV_FILE_DISK_FULL;
}

ZOVERR ZovSeek(uint32_t handle, int32_t offset, int32_t origin)
{
    return fseek(file_of(handle), offset, origin) ? ZOV_FILE_SEEK : ZOV_OK;
}

ZOVERR ZovTell(uint32_t handle, uint32_t *position)
{
    *position = (uint32_t)ftell(file_of(handle));
    return ZOV_OK;
}

ZOVERR ZovClose(uint32_t handle)
{
    fclose(file_of(handle));
    files[handle - FIRST] = NULL;
    return ZOV_OK;
}

ZOVERR ZovRemove(const char *name) { return unlink(name) ? ZOV_FILE_NOT_FOUND : ZOV_OK; }
ZOVERR ZovGetFileSize(uint32_t handle, uint32_t *size) { return handle && size ? ZOV_OK : ZOV_FILE_SEEK; }
ZOVERR ZovSetPagesToSaveArray(int32_t *pages) { return pages ? ZOV_OK : ZOV_PARAMETER; }
ZOVERR ZovUpdateImageFilename(uint32_t handle, const char *source, char *name, size_t size)
{
    snprintf(name, size, "%s %u", source, handle);
    return ZOV_OK;
}
ZOVERR ZovIsStorageFile(const char *name) { return name ? ZOV_OK : ZOV_PARAMETER; }
int32_t ZovIsFileExist(const char *name) { return access(name, F_OK) == 0; }
void FileManQuit(void) { fprintf(stderr, "asked %d times\n", calls); }
