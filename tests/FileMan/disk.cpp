#include "disk.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <fcntl.h>
#include <map>
#include <mutex>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/uio.h>
#include <unistd.h>

namespace disk {

std::vector<Event> *recording = nullptr;

namespace {

std::atomic<bool> isWatched{false};
std::mutex mutex;
int left;
bool wasFull;
std::map<ino_t, off_t> reserved; // up to where the files had room last

// Whether a file may have its bytes up to `end`.
bool has_room(int file, off_t end)
{
    constexpr off_t BLOCK = 512; // in which the system counts
    struct stat info;
    if (fstat(file, &info) != 0 || !S_ISREG(info.st_mode))
        return true;
    const std::lock_guard lock(mutex);
    off_t &known = reserved[info.st_ino]; // maybe of a file that is gone
    if (end <= std::max(info.st_size, std::min(known, info.st_blocks * BLOCK)))
        return true;
    if (isWatched && left-- <= 0) {
        wasFull = true;
        errno = ENOSPC;
        return false;
    }
    known = end;
    return true;
}

off_t end_of_write(int file, size_t count)
{
    const bool appends = fcntl(file, F_GETFL) & O_APPEND;
    struct stat info {};
    fstat(file, &info);
    return (appends ? info.st_size : lseek(file, 0, SEEK_CUR)) + off_t(count);
}

} // namespace

void fill_after(int writes)
{
    const std::lock_guard lock(mutex);
    left = writes;
    wasFull = false;
    isWatched = true;
}

bool empty()
{
    isWatched = false;
    return wasFull;
}

} // namespace disk

extern "C" ssize_t pwrite(int file, const void *data, size_t count, off_t place)
{
    if (disk::isWatched && !disk::has_room(file, place + off_t(count)))
        return -1;
    if (disk::recording)
        disk::recording->push_back({disk::Event::WRITE, place, std::string(static_cast<const char *>(data), count)});
    return syscall(SYS_pwrite64, file, data, count, place);
}

extern "C" ssize_t write(int file, const void *data, size_t count)
{
    if (disk::isWatched && !disk::has_room(file, disk::end_of_write(file, count)))
        return -1;
    return syscall(SYS_write, file, data, count);
}

extern "C" ssize_t writev(int file, const iovec *parts, int number)
{
    size_t count = 0;
    for (int i = 0; i < number; ++i)
        count += parts[i].iov_len;
    if (disk::isWatched && !disk::has_room(file, disk::end_of_write(file, count)))
        return -1;
    return syscall(SYS_writev, file, parts, number);
}

extern "C" int fallocate(int file, int mode, off_t start, off_t size)
{
    return disk::has_room(file, start + size) ? int(syscall(SYS_fallocate, file, mode, start, size)) : -1;
}

extern "C" int ftruncate(int file, off_t size) noexcept
{
    if (disk::recording)
        disk::recording->push_back({disk::Event::SIZE, size, {}});
    return int(syscall(SYS_ftruncate, file, size));
}

extern "C" int fdatasync(int file)
{
    if (disk::recording)
        disk::recording->push_back({disk::Event::WAIT, 0, {}});
    return int(syscall(SYS_fdatasync, file));
}
