#include "Platform/private_folder.h"

#include <fcntl.h>
#include <filesystem>
#include <mutex>
#include <sys/stat.h>

#include "Platform/files.h"
#include "Platform/folders.h"
#include "Platform/locks.h"

namespace platform {
namespace {

const std::string NAME = "qvkit-copies-";

struct Held {
    Mutex mutex;
    std::weak_ptr<PrivateFolder> folder;
    std::string clearedPlace; // looked through for what others left: that takes long where thousands of files lie
};

void remove_with_content(const std::string &folder)
{
    std::error_code ignored;
    std::filesystem::remove_all(folder, ignored);
}

// Locked unless somebody has it. Only a folder of this user's own counts, and no link to one.
Descriptor locked_folder(const std::string &path)
{
    Descriptor folder(open(path.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC));
    struct stat info;
    const bool isOurs = folder >= 0 && fstat(folder, &info) == 0 && info.st_uid == geteuid() && try_lock_file(folder);
    return isOurs ? std::move(folder) : Descriptor();
}

void remove_what_others_left(const std::string &place)
{
    for (const std::string &name : find_files(place + NAME + "*"))
        if (const Descriptor folder = locked_folder(place + name); folder >= 0)
            remove_with_content(place + name);
}

} // namespace

std::shared_ptr<PrivateFolder> PrivateFolder::hold()
{
    static PerProcess<Held> &held = *new PerProcess<Held>; // a forked child makes one of its own
    const std::lock_guard lock(held->mutex);
    std::shared_ptr<PrivateFolder> folder = held->folder.lock();
    if (folder)
        return folder;
    const std::string place = temporary_folder();
    if (place != held->clearedPlace)
        remove_what_others_left(held->clearedPlace = place);
    folder.reset(new PrivateFolder);
    if (!folder->make(place))
        return nullptr;
    held->folder = folder;
    return folder;
}

bool PrivateFolder::make(const std::string &place)
{
    constexpr int MOST_TRIES = 10;
    for (int tries = 0; tries < MOST_TRIES; ++tries) {
        const std::string path = make_new_folder(place + NAME);
        if (path.empty())
            return false;
        lock_ = locked_folder(path);
        if (lock_ >= 0 && file_id(path) == file_id(lock_)) { // nobody took it for a forgotten one before it was locked
            path_ = path + '/';
            return true;
        }
        remove_with_content(path);
    }
    return false;
}

PrivateFolder::~PrivateFolder()
{
    if (!path_.empty() && maker_.is_here())
        remove_with_content(path_);
}

} // namespace platform
