// Replacing files: write beside the target, then rename over it.
#include "Ground/replace_file.h"

#include "Ground/file_layer.h"
#include "Ground/file_manager.h"
#include "Platform/files.h"

FileReplacement::FileReplacement(std::string name) : target_(std::move(name)) {}

FileReplacement::~FileReplacement()
{
    if (!handle_)
        return;
    ZovClose(handle_);
    if (work_ != target_)
        ZovRemove(work_.c_str());
}

ZOVERR FileReplacement::open()
{
    bool exists = platform::can_access(target_, platform::EXISTS);
    if (target_[0] == '*') {
        work_ = target_ + " (new)";
        remove_memory_file(work_);
    } else if (FileManager::loaded() || (exists && !platform::is_plain_file(target_))) {
        // A device is written as it is, and only the file manager knows how to put a file in its storages.
        work_ = target_;
        if (FileManager::loaded())
            ZovRemove(work_.c_str());
    } else {
        target_ = platform::link_target(target_);
        if (exists && !platform::can_access(target_, platform::WRITABLE))
            return ZovSetError(ZOV_FILE_ACCESS, 0, target_.c_str());
        work_ = platform::make_new_file(target_ + ".", ".part", exists);
        if (work_.empty())
            return ZovSetError(platform::file_error(ZOV_FILE_OPEN), 0, target_.c_str());
    }
    return ZovOpen(work_.c_str(), ZOV_READ_WRITE_CREATE, &handle_);
}

ZOVERR FileReplacement::commit()
{
    if (!handle_)
        return ZOV_FILE_WRITE;
    if (work_ == target_) {
        ZovClose(handle_);
    } else if (target_[0] == '*') {
        rename_memory_file(work_, target_);
    } else {
        platform::copy_permissions(target_, work_);
        if (platform::rename_file(work_, target_) != 0) // the destructor removes our file
            return ZovSetError(platform::file_error(ZOV_FILE_WRITE), 0, target_.c_str());
        ZovClose(handle_);
    }
    handle_ = 0;
    return ZOV_OK;
}
