// Replacing files: write beside the target, then rename over it.
#include "Ground/replace_file.h"

#include <utility>

#include "Ground/file_layer.h"
#include "Ground/file_manager.h"
#include "Platform/files.h"

FileReplacement::FileReplacement(std::string name) : target_(std::move(name)) {}

FileReplacement::~FileReplacement()
{
    if (!handle_)
        return;
    ZovClose(handle_);
    remove_work();
}

void FileReplacement::remove_work()
{
    if (work_ != target_)
        ZovRemove(work_.c_str());
}

ZOVERR FileReplacement::open()
{
    exists_ = platform::can_access(target_, platform::EXISTS);
    isInStorage_ = FileManager::loaded() && target_.find('|') != std::string::npos;
    if (target_[0] == '*') {
        work_ = target_ + " (new)";
        remove_memory_file(work_);
    } else if (isInStorage_) {
        work_ = platform::make_new_file(platform::temporary_folder() + "element", ".part", true);
        if (work_.empty())
            return ZovSetError(platform::file_error(ZOV_FILE_OPEN), 0, target_.c_str());
    } else if ((exists_ && !platform::is_plain_file(target_)) || (FileManager::loaded() && target_[0] == '?')) {
        work_ = target_; // devices and a host's own streams are written as they are
    } else {
        target_ = platform::link_target(target_);
        if (exists_ && !platform::can_access(target_, platform::WRITABLE))
            return ZovSetError(ZOV_FILE_ACCESS, 0, target_.c_str());
        work_ = platform::make_new_file(target_ + ".", ".part", exists_);
        if (work_.empty())
            return ZovSetError(platform::file_error(ZOV_FILE_OPEN), 0, target_.c_str());
    }
    return ZovOpen(work_.c_str(), ZOV_READ_WRITE_CREATE, &handle_);
}

ZOVERR FileReplacement::commit()
{
    if (!handle_)
        return ZOV_FILE_WRITE;
    ZOVERR code = ZovClose(std::exchange(handle_, 0));
    if (code == ZOV_OK && target_[0] == '*')
        rename_memory_file(work_, target_);
    else if (code == ZOV_OK && work_ != target_)
        code = put_in_place();
    if (code != ZOV_OK)
        remove_work();
    return code;
}

// Through another handle, which serves as well.
static bool sync(const std::string &name)
{
    const int file = platform::open_file(name, platform::Open::READ, false);
    const bool good = file >= 0 && platform::sync_file(file);
    if (file >= 0)
        platform::close_file(file);
    return good;
}

ZOVERR FileReplacement::put_in_place()
{
    if (isInStorage_) {
        const ZOVERR code = FileManager::streams.moveInto(target_.c_str(), work_.c_str());
        return code == ZOV_OK ? code : ZovSetError(code, 0, target_.c_str());
    }
    bool good = !exists_ || sync(work_);
    if (good) {
        platform::copy_permissions(target_, work_);
        good = platform::rename_file(work_, target_) == 0;
    }
    return good ? ZOV_OK : ZovSetError(platform::file_error(ZOV_FILE_WRITE), 0, target_.c_str());
}
