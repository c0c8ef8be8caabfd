#include "work_folder.h"

#include <cstdlib>
#include <cstring>
#include <dirent.h>
#include <fcntl.h>
#include <filesystem>
#include <memory>
#include <sys/file.h>
#include <sys/stat.h>
#include <system_error>
#include <unistd.h>

#include "zovfile.h"

namespace {

namespace fs = std::filesystem;

const std::string NAME = "recognize-";

void remove_with_content(const std::string &folder)
{
    std::error_code ignored;
    if (!folder.empty())
        fs::remove_all(folder, ignored);
}

// A descriptor, or -1 for a folder that is in use, another user's, or gone since it was found.
int lock(const std::string &folder)
{
    const int file = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
    struct stat locked, named;
    if (file >= 0 && flock(file, LOCK_EX | LOCK_NB) == 0 && fstat(file, &locked) == 0 && locked.st_uid == geteuid() &&
        lstat(folder.c_str(), &named) == 0 && named.st_ino == locked.st_ino)
        return file;
    if (file >= 0)
        close(file);
    return -1;
}

// Thousands of files may lie there, so their names are all that is looked at.
void remove_what_others_left(const std::string &place)
{
    const std::unique_ptr<DIR, int (*)(DIR *)> files(opendir(place.c_str()), closedir);
    while (const dirent *const entry = files ? readdir(files.get()) : nullptr) {
        if (NAME.compare(0, NAME.size(), entry->d_name, strnlen(entry->d_name, NAME.size())) != 0)
            continue;
        const std::string folder = place + entry->d_name;
        if (const int file = lock(folder); file >= 0) {
            remove_with_content(folder);
            close(file);
        }
    }
}

} // namespace

WorkFolder::WorkFolder()
{
    char place[4096] = "";
    ZovGetTmpPath(place, sizeof place);
    remove_what_others_left(place);
    constexpr int MOST_TRIES =
        10; // another run may take a folder away that is not locked yet; some disks know no locks
    for (int tries = 0; tries < MOST_TRIES && lock_ < 0; ++tries) {
        remove_with_content(path_);
        path_ = place + NAME + "XXXXXX";
        if (!mkdtemp(path_.data())) {
            path_.clear();
            return;
        }
        lock_ = lock(path_);
    }
    setenv("TEMP", path_.c_str(), true); // for the library
}

WorkFolder::~WorkFolder()
{
    remove_with_content(path_);
    if (lock_ >= 0)
        close(lock_);
}
