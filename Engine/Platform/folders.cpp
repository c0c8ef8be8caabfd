// Folders through the system's own calls.
#include "Platform/folders.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <fcntl.h>
#include <limits.h>
#include <stdlib.h>
#include <sys/stat.h>
#include <unistd.h>
#include <vector>

#include "Platform/files.h"
#include "Platform/successor.h"

namespace platform {
namespace {

// Empty when realpath() fails, as it does when a part of the path does not exist; real_path()
// relies on that to find the part that does.
std::string behind_links(const std::string &path)
{
    char resolved[PATH_MAX];
    return realpath(path.c_str(), resolved) ? resolved : "";
}

std::string current_folder()
{
    char folder[PATH_MAX];
    return getcwd(folder, sizeof folder) ? folder : "";
}

} // namespace

// stat() follows links, so one that leads nowhere is NONE although its name is taken.
Entry entry_at(const std::string &path)
{
    struct stat info;
    if (stat(path.c_str(), &info) != 0)
        return Entry::NONE;
    return S_ISDIR(info.st_mode) ? Entry::FOLDER : Entry::FILE;
}

bool is_link(const std::string &path)
{
    struct stat info;
    return lstat(path.c_str(), &info) == 0 && S_ISLNK(info.st_mode);
}

bool is_same_file(const std::string &one, const std::string &other)
{
    struct stat first, second;
    return stat(one.c_str(), &first) == 0 && stat(other.c_str(), &second) == 0 && first.st_dev == second.st_dev &&
           first.st_ino == second.st_ino;
}

// Builds the result piece by piece: "/usr/./lib/../bin/" becomes "/usr/bin/" if lib is no link.
// Until the end `full` has no slash behind it, and the root is the empty string.
std::string full_path(const std::string &path)
{
    std::string full = path.empty() || path[0] != '/' ? current_folder() : "";
    // Otherwise the first piece would give "//usr" and not "/usr".
    if (full == "/")
        full.clear();
    for (size_t start = 0; start < path.size();) {
        const size_t end = std::min(path.find('/', start), path.size());
        const std::string piece = path.substr(start, end - start);
        start = end + 1;
        if (piece == "..") {
            // The system takes ".." from where a link leads. If /a/l leads to /b/c, "/a/l/.." is
            // "/b" and not "/a".
            if (is_link(full))
                full = behind_links(full);
            // ".." in the root stays in the root.
            full.resize(full.empty() ? 0 : full.rfind('/'));
        } else if (!piece.empty() && piece != ".") {
            full += '/' + piece;
        }
    }
    // These endings can only name a folder, so the result gets a slash; an empty path gives the
    // current folder in this form.
    const std::string last = path.substr(path.rfind('/') + 1);
    return last.empty() || last == "." || last == ".." ? full + '/' : full;
}

// Cuts pieces from the end until realpath() knows what is left. If only /tmp exists of
// "/tmp/new/file", `missing` grows to "/file" and "/new/file", and is put behind the real name of
// /tmp.
std::string real_path(const std::string &path)
{
    std::string full = full_path(path), missing;
    // full_path() gives at least "/", so there is a last character.
    const bool isFolder = full.back() == '/';
    if (isFolder)
        full.pop_back();
    while (!full.empty()) {
        if (const std::string real = behind_links(full); !real.empty()) {
            full = real == "/" ? "" : real;
            break;
        }
        const size_t cut = full.rfind('/');
        missing.insert(0, full, cut);
        full.resize(cut);
    }
    full += missing;
    return isFolder ? full + '/' : full;
}

bool make_folder(const std::string &path) { return mkdir(path.c_str(), 0777) == 0; }

std::string make_new_folder(const std::string &start)
{
    std::string path = start + "XXXXXX";
    // mkdtemp() writes its characters over the six X in place, so `path` then holds the finished
    // name.
    return mkdtemp(path.data()) ? path : "";
}

bool remove_empty_folder(const std::string &path) { return rmdir(path.c_str()) == 0; }

bool rename_to_new(const std::string &from, const std::string &to)
{
    if (renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE) == 0)
        return true;
    if (errno != EINVAL && errno != ENOSYS) // file systems that cannot promise it
        return false;
    // Both questions are needed, as entry_at() does not see a link that leads nowhere.
    if (is_link(to) || entry_at(to) != Entry::NONE) {
        errno = EEXIST;
        return false;
    }
    return rename(from.c_str(), to.c_str()) == 0;
}

bool copy_file(const std::string &from, const std::string &to, bool replace)
{
    struct stat info;
    const int source = open(from.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK); // a pipe would wait for its writer
    if (source < 0)
        return false;
    const std::string work = make_file_beside(to, true);
    const int target = work.empty() ? -1 : open(work.c_str(), O_WRONLY | O_CLOEXEC);
    bool done = target >= 0 && fstat(source, &info) == 0;
    // Folders open for reading as well, and are turned away here together with pipes and devices.
    if (done && !S_ISREG(info.st_mode)) {
        errno = EINVAL;
        done = false;
    }
    std::vector<char> block(256 << 10);
    // `count` starts at 1 only to enter the loop. The read at the end of the file sets it to 0;
    // the write of nothing succeeds, and the loop ends.
    for (size_t count = 1, written; done && count;)
        done = read_file(source, block.data(), block.size(), -1, count) &&
               write_file(target, block.data(), count, -1, written);
    if (done) {
        const struct timespec times[] = {info.st_atim, info.st_mtim};
        if (!replace && fchown(target, info.st_uid, info.st_gid) != 0) {} // moved; only root can give files away
        // The order matters: a change of owner can clear the set-user-ID bits, so permissions
        // follow it; writing changes the time, so that is set after the content; and fsync() comes
        // before the file gets its name.
        done = fchmod(target, info.st_mode & 07777) == 0 && futimens(target, times) == 0 && fsync(target) == 0 &&
               (replace ? put_in_place(work, to) : rename_to_new(work, to));
    }
    // The clean-up may change errno, which must still tell why the copy failed.
    const int reason = errno;
    close(source);
    if (target >= 0)
        close(target);
    if (!done && !work.empty())
        unlink(work.c_str());
    errno = reason;
    return done;
}

bool copy_link(const std::string &from, const std::string &to)
{
    char target[PATH_MAX + 1];
    const ssize_t length = readlink(from.c_str(), target, PATH_MAX);
    if (length < 0)
        return false;
    // readlink() adds no null; the array has one byte more than it may fill.
    target[length] = 0;
    // is_write_protected() looks behind links, so a link at `to` is excepted: it is replaced
    // itself, whatever the permissions of its target.
    if (!is_link(to) && is_write_protected(to)) {
        errno = EACCES;
        return false;
    }
    const std::string work = make_file_beside(to, true); // a name that is free
    // symlink() does not replace anything, so the empty file has to go before the link can take
    // its name. The rename then puts the link in place of `to` in one step.
    const bool done = !work.empty() && unlink(work.c_str()) == 0 && symlink(target, work.c_str()) == 0;
    if (done && rename(work.c_str(), to.c_str()) == 0)
        return true;
    const int reason = errno;
    if (done)
        unlink(work.c_str());
    errno = reason;
    return false;
}

bool is_write_protected(const std::string &path)
{
    struct stat info;
    return stat(path.c_str(), &info) == 0 && !(info.st_mode & S_IWUSR);
}

} // namespace platform
