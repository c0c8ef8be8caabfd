/*
 * Replaces a file by a finished new one. begin() finds the real target behind links and makes a
 * work file beside it, take_place() renames that over the target, and the destructor removes a
 * work file that never took its place. Where a rename fails or would change the owner or break
 * hard links, the content is copied into the old file under a lock. Targets that are not regular
 * files are written directly. Failures leave their reason in errno.
 */
#include "Platform/successor.h"

#include <cerrno>
#include <fcntl.h>
#include <limits.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>
#include <vector>

#include "Platform/files.h"

namespace platform {
namespace {

constexpr int MOST_LINKS = 40; // as the system follows

class Opened {
public:
    Opened(const std::string &path, int flags) : file_(open(path.c_str(), flags | O_CLOEXEC | O_NONBLOCK)) {}
    ~Opened()
    {
        const int reason = errno;
        if (file_ >= 0) {
            flock(file_, LOCK_UN); // also where a program that is being started has a copy
            close(file_);
        }
        errno = reason;
    }
    Opened(const Opened &) = delete;
    Opened &operator=(const Opened &) = delete;
    operator int() const { return file_; }

private:
    const int file_;
};

bool refuse(int reason)
{
    errno = reason;
    return false;
}

// Behind links, also where the last one leads to nothing yet.
std::string file_behind(std::string path)
{
    char next[PATH_MAX + 1];
    for (int links = 0; links < MOST_LINKS; ++links) {
        const ssize_t length = readlink(path.c_str(), next, PATH_MAX);
        if (length < 0)
            break;
        next[length] = 0;
        // A relative link counts from the folder it lies in: /a/b leading to c gives /a/c.
        path = next[0] == '/' ? next : path.substr(0, path.rfind('/') + 1) + next;
    }
    return path;
}

bool is_protected(const std::string &path, const struct stat &info)
{
    return !(info.st_mode & S_IWUSR) || access(path.c_str(), W_OK) != 0;
}

// False when this user cannot give a file to that owner.
bool take_rights(int file, const struct stat &of)
{
    struct stat now;
    // The owner goes first, since changing it can clear the set-user and set-group bits that
    // fchmod then sets.
    return fstat(file, &now) == 0 &&
           ((now.st_uid == of.st_uid && now.st_gid == of.st_gid) || fchown(file, of.st_uid, of.st_gid) == 0) &&
           fchmod(file, of.st_mode & 07777) == 0;
}

// For a file that has to stay itself. There is room for all before the first byte of the old content goes.
bool write_over(int target, int source, int64_t before)
{
    struct stat info;
    if (fstat(source, &info) != 0)
        return false;
    // Only growth needs room; if there is none, the file is cut back to its old length.
    if (info.st_size > before && !reserve_room(target, before, info.st_size)) {
        const int reason = errno;
        resize_file(target, before);
        return refuse(reason);
    }
    std::vector<char> block(256 << 10);
    for (int64_t at = 0; at < info.st_size;) {
        size_t count, written;
        if (!read_file(source, block.data(), block.size(), at, count) ||
            !write_file(target, block.data(), count, at, written))
            return false;
        // The source became shorter than fstat said; without this the loop would never end.
        if (!count)
            return refuse(EIO);
        at += int64_t(count);
    }
    return resize_file(target, info.st_size) && sync_file(target);
}

} // namespace

std::string make_file_beside(const std::string &path, bool isPrivate)
{
    constexpr size_t OWN_PART = 14; // ".01234567.part"
    const size_t start = path.rfind('/') + 1;
    // Of a longer name 241 bytes stay, as 255 are allowed in all.
    size_t end = std::min(path.size(), start + NAME_MAX - OWN_PART);
    while (end < path.size() && end > start && (path[end] & 0xC0) == 0x80) // the middle of a character
        --end;
    std::string name = make_new_file(path.substr(0, end) + ".", ".part", isPrivate);
    const int reason = errno;
    if (name.empty() && (reason == EACCES || reason == EPERM || reason == EROFS)) {
        // The folder takes no new file, but the old one can be written: put_in_place can still
        // copy the content over.
        if (access(path.c_str(), W_OK) == 0)
            return make_new_file(temporary_folder() + "file.", ".part", true);
        errno = reason; // not that there is no such file yet
    }
    return name;
}

bool put_in_place(const std::string &file, const std::string &path)
{
    const std::string target = file_behind(path);
    struct stat old;
    if (stat(target.c_str(), &old) != 0)
        return errno == ENOENT && rename(file.c_str(), target.c_str()) == 0;
    if (!S_ISREG(old.st_mode))
        return refuse(S_ISDIR(old.st_mode) ? EISDIR : EINVAL);
    if (is_protected(target, old))
        return refuse(EACCES);
    const Opened holder(target, O_WRONLY), source(file, O_RDONLY);
    if (holder < 0 || source < 0 || !lock_file_soon(holder)) // until the new file is there
        return false;
    // Otherwise a crash after the rename could leave neither the old content nor the new.
    if (old.st_size && !sync_file(source))
        return false;
    // A file with several hard links must stay itself, or its other names would keep the old
    // content. A failed rename, as across file systems, also ends in the copy.
    if (old.st_nlink == 1 && take_rights(source, old) && rename(file.c_str(), target.c_str()) == 0)
        return true;
    return write_over(holder, source, old.st_size) && unlink(file.c_str()) == 0;
}

Successor::~Successor()
{
    const int reason = errno;
    // When both paths are equal, the file is the target itself and must stay.
    if (!work_.empty() && work_ != path_ && maker_.is_here())
        unlink(work_.c_str());
    errno = reason;
}

bool Successor::begin()
{
    struct stat old, target;
    const std::string behind = file_behind(path_);
    const bool exists = stat(path_.c_str(), &old) == 0;
    // A device or pipe is written in place, and so is a file that the link's text does not lead
    // to, as can happen under /proc/self/fd.
    if (exists && (!S_ISREG(old.st_mode) || stat(behind.c_str(), &target) != 0 || target.st_ino != old.st_ino)) {
        work_ = path_;
        return true;
    }
    path_ = behind;
    if (exists && is_protected(path_, old))
        return refuse(EACCES);
    work_ = make_file_beside(path_, exists);
    return !work_.empty();
}

bool Successor::take_place()
{
    if (!maker_.is_here())
        return refuse(EWOULDBLOCK);
    if (work_ != path_ && !put_in_place(work_, path_))
        return false;
    work_.clear();
    return true;
}

} // namespace platform
