// Files through the system's own calls.
#include "Platform/files.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <fcntl.h>
#include <limits.h>
#include <random>
#include <stdlib.h>
#include <sys/file.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>

namespace platform {
namespace {

// Repeats `step` until `count` bytes are through or it reports an end (0); false when it fails.
template <class Step>
bool in_steps(size_t count, int64_t position, size_t &done, Step step)
{
    // `done` is the caller's variable, and the steps read it to find their next bytes, so it must
    // be right before each call. For 10 bytes at position 100, a first step of 4 leads to a second
    // at 104 for the other 6.
    for (done = 0; done < count;) {
        ssize_t part = step(position < 0 ? -1 : position + static_cast<int64_t>(done));
        if (part < 0 && errno != EINTR)
            return false;
        if (part == 0)
            break;
        // An interrupted call arrives here with -1; it adds nothing and is tried again.
        done += part > 0 ? static_cast<size_t>(part) : 0;
    }
    return true;
}

// Repeats an attempt that others stand against for a moment; the pauses grow.
template <class Attempt>
bool soon(Attempt attempt)
{
    constexpr useconds_t LONGEST_PAUSE = 10000, LONGEST_WAIT = 1000000; // microseconds
    // The pause doubles before it is slept: 100, 200, 400 and so on to 6400, then 10000 each time.
    // After the last pause there is one more attempt, and its errno is what the caller finds.
    for (useconds_t pause = 50, waited = 0; !attempt(); waited += pause) {
        if (errno != EWOULDBLOCK || waited >= LONGEST_WAIT)
            return false;
        pause = std::min(2 * pause, LONGEST_PAUSE);
        usleep(pause);
    }
    return true;
}

} // namespace

ZOVERR file_error(ZOVERR other)
{
    // Must be asked before another call can change errno.
    switch (errno) {
    case ENOENT:
    case ENOTDIR: return ZOV_FILE_NOT_FOUND;
    case ENOMEM: return ZOV_FILE_NO_MEMORY;
    case EACCES:
    case EPERM:
    case EROFS: return ZOV_FILE_ACCESS;
    case ENOSPC:
    case EDQUOT: return ZOV_FILE_DISK_FULL;
    default: return other;
    }
}

int open_file(const std::string &path, Open access, bool create)
{
    // With O_APPEND Linux puts even a pwrite() at the end, whatever position write_file() is
    // given.
    int flags = access == Open::READ     ? O_RDONLY
                : access == Open::WRITE  ? O_WRONLY
                : access == Open::APPEND ? O_RDWR | O_APPEND
                                         : O_RDWR;
    int file = open(path.c_str(), flags | (create ? O_CREAT : 0) | O_CLOEXEC, 0666);
    struct stat info;
    if (file >= 0 && fstat(file, &info) == 0 && S_ISDIR(info.st_mode)) { // opens, but cannot be read
        close(file);
        // Set after close(), which may change errno; file_error() turns it into ZOV_FILE_ACCESS.
        errno = EACCES;
        return -1;
    }
    return file;
}

// Linux has given the number back even when close() reports EINTR. A second attempt could close a
// file that another thread has just opened under it.
int close_file(int file) { return close(file) != 0 && errno != EINTR ? -1 : 0; }

bool read_file(int file, void *buffer, size_t count, int64_t position, size_t &done)
{
    return in_steps(count, position, done, [&](int64_t at) {
        char *target = static_cast<char *>(buffer) + done;
        return at < 0 ? read(file, target, count - done) : pread(file, target, count - done, at);
    });
}

bool write_file(int file, const void *data, size_t count, int64_t position, size_t &done)
{
    return in_steps(count, position, done, [&](int64_t at) {
        const char *source = static_cast<const char *>(data) + done;
        return at < 0 ? write(file, source, count - done) : pwrite(file, source, count - done, at);
    });
}

int64_t file_size(int file)
{
    struct stat info;
    // fstat() succeeds for a pipe too, so it takes the lseek() to tell that there are no
    // positions.
    if (fstat(file, &info) != 0 || lseek(file, 0, SEEK_CUR) < 0)
        return -1;
    return info.st_size;
}

int64_t seek_in_file(int file, int64_t offset, int origin) { return lseek(file, offset, origin); }
bool resize_file(int file, int64_t size) { return ftruncate(file, size) == 0; }

bool reserve_room(int file, int64_t start, int64_t end)
{
    struct rlimit limit;
    // Writing past this limit raises SIGXFSZ, which ends a process by default, so the limit is
    // compared before the zeros below can meet it.
    if (getrlimit(RLIMIT_FSIZE, &limit) == 0 && uint64_t(end) > limit.rlim_cur) { // not asked where no size changes
        errno = EFBIG;
        return false;
    }
    int result;
    do
        result = fallocate(file, FALLOC_FL_KEEP_SIZE, start, end - start);
    while (result != 0 && errno == EINTR);
    // Only a file system or kernel without this call leads on to the zeros; a full disk is a final
    // answer.
    if (result == 0 || (errno != EOPNOTSUPP && errno != ENOSYS))
        return result == 0;
    const int64_t size = file_size(file); // file systems that cannot promise it take bytes only
    static constexpr char ZEROS[65536] = {};
    for (size_t done = 0; start < end; start += int64_t(done))
        if (!write_file(file, ZEROS, size_t(std::min<int64_t>(sizeof ZEROS, end - start)), start, done)) {
            // resize_file() may set errno itself, and the caller needs the reason of the write.
            const int reason = errno;
            resize_file(file, size);
            errno = reason;
            return false;
        }
    return true;
}

bool sync_file(int file) { return fdatasync(file) == 0 || errno == EINVAL; } // some file systems know no such thing
// flock() locks belong to the opened file, not to the process: a forked child's copy shares the
// lock, while a second open() of the same file stands against it.
bool try_lock_file(int file) { return flock(file, LOCK_EX | LOCK_NB) == 0; }
bool try_share_file(int file) { return flock(file, LOCK_SH | LOCK_NB) == 0; }

bool lock_file_soon(int file)
{
    return soon([=] { return try_lock_file(file); });
}
bool share_file_soon(int file)
{
    return soon([=] { return try_share_file(file); });
}

FileId file_id(int file)
{
    // The braces count: when fstat() fails its result is not looked at, and the id is zeros.
    struct stat info {};
    fstat(file, &info);
    return {uint64_t(info.st_dev), uint64_t(info.st_ino)};
}

FileId file_id(const std::string &path)
{
    struct stat info {};
    if (stat(path.c_str(), &info) != 0)
        return {};
    return {uint64_t(info.st_dev), uint64_t(info.st_ino)};
}

void unlock_file(int file) { flock(file, LOCK_UN); }

bool append_to_existing(const std::string &path, std::string_view text)
{
    if (!can_access(path, WRITABLE)) // asked first, so that a missing file costs no attempt to open it
        return false;
    // Without O_CREAT, a file that has vanished since the question above is not made again.
    int file = open(path.c_str(), O_WRONLY | O_APPEND | O_CLOEXEC);
    if (file < 0)
        return false;
    size_t done;
    bool written = write_file(file, text.data(), text.size(), -1, done);
    close(file);
    return written;
}

bool can_access(const std::string &path, int mode)
{
    // The bits add up: READ_WRITE is 6, so both W_OK and R_OK must hold. EXISTS is 0 and leaves
    // F_OK.
    int wanted = (mode & WRITABLE ? W_OK : 0) | (mode & READABLE ? R_OK : 0);
    return access(path.c_str(), wanted ? wanted : F_OK) == 0;
}

bool is_plain_file(const std::string &path)
{
    struct stat info;
    return stat(path.c_str(), &info) == 0 && S_ISREG(info.st_mode);
}

int remove_file(const std::string &path) { return unlink(path.c_str()); }

bool remove_unlocked(const std::string &path)
{
    // O_NONBLOCK keeps a pipe without a writer from holding up the call, and O_NOFOLLOW keeps the
    // lock off the file behind a link.
    const int file = open(path.c_str(), O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC); // held until it is gone
    // Only a lock still held after the wait prevents the removal. A file that cannot be opened,
    // such as a link or one without read permission, is unlinked all the same, as that takes
    // rights on the folder and not on the file.
    const bool done = (file < 0 || lock_file_soon(file) || errno != EWOULDBLOCK) && unlink(path.c_str()) == 0;
    const int reason = errno;
    if (file >= 0) {
        unlock_file(file); // a program that is being started may have a copy
        close(file);
    }
    errno = reason;
    return done;
}

bool make_file(const std::string &path, bool isPrivate)
{
    // O_EXCL makes the test for the name and the making one step, so of two programs that try the
    // same name only one succeeds. The umask still takes bits from 0666.
    const int file = open(path.c_str(), O_CREAT | O_EXCL | O_RDWR | O_CLOEXEC, isPrivate ? 0600 : 0666);
    return file >= 0 && close(file) == 0;
}

std::string make_new_file(const std::string &start, const std::string &end, bool isPrivate)
{
    std::random_device random;
    for (int tries = 0; tries < 100; ++tries) {
        // Eight hexadecimal digits and the closing null.
        char middle[9];
        snprintf(middle, sizeof middle, "%08x", random());
        std::string path = start + middle + end;
        if (make_file(path, isPrivate))
            return path;
        // Only a name that is taken is worth another number; a missing folder or a full disk would
        // fail each time.
        if (errno != EEXIST)
            break;
    }
    return {};
}

std::string temporary_folder()
{
    for (const char *variable : {"TEMP", "TMP", "TMPDIR"})
        if (const char *folder = getenv(variable); folder && *folder) {
            std::string name = folder;
            return name.back() == '/' ? name : name + '/';
        }
    return "/tmp/";
}

void debug_output(std::string_view text)
{
    size_t done;
    // Position -1, because standard error may be a pipe, where pwrite() fails.
    write_file(STDERR_FILENO, text.data(), text.size(), -1, done);
}

} // namespace platform
