#include "source.h"

#include <algorithm>
#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>
#include <vector>

#include "zovfile.h"

namespace {

bool is_files_own_name(const char *path) { return path[0] != '*' && path[0] != '|'; }

bool write_all(int file, const char *data, size_t size)
{
    while (size > 0) {
        const ssize_t done = write(file, data, size);
        if (done <= 0)
            return false;
        data += done;
        size -= size_t(done);
    }
    return true;
}

int copy_of(uint32_t handle)
{
    const int file = memfd_create("pdf", MFD_CLOEXEC);
    std::vector<char> block(1 << 16);
    uint32_t done = 0;
    int32_t position = 0; // set anew for every block: a file in memory has only one for all who have opened it
    do {
        if (file < 0 || ZovSeek(handle, position, ZOV_FROM_START) != ZOV_OK ||
            ZovRead(handle, block.data(), uint32_t(block.size()), &done) != ZOV_OK ||
            !write_all(file, block.data(), done)) {
            if (file >= 0)
                close(file);
            return -1;
        }
        position += int32_t(done);
    } while (done > 0);
    return file;
}

} // namespace

int open_source(const char *path, ZOVERR &code)
{
    code = ZOV_IMF_NO_FILE;
    const int file = is_files_own_name(path) ? open(path, O_RDONLY | O_CLOEXEC | O_NONBLOCK) : -1;
    if (file >= 0)
        return file;
    uint32_t handle = 0, size = 0;
    if (ZovOpen(path, ZOV_READ, &handle) != ZOV_OK)
        return -1;
    // Memory that was given without its length has no end to copy up to.
    const int copy = ZovGetFileSize(handle, &size) == ZOV_OK && size > 0 ? copy_of(handle) : -1;
    ZovClose(handle);
    code = ZOV_IMF_READ;
    return copy;
}

FileState state_of(const char *path)
{
    struct stat info;
    if (!is_files_own_name(path) || stat(path, &info) != 0)
        return {0, 0, 0, 0, path};
    return {info.st_dev, info.st_ino, info.st_size, info.st_mtim.tv_sec * 1000000000 + info.st_mtim.tv_nsec, ""};
}
