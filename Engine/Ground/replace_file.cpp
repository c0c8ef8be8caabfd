// Replacing files of every kind.
#include "Ground/replace_file.h"

#include <utility>

#include "Ground/file_layer.h"
#include "Ground/file_manager.h"
#include "Platform/files.h"

FileReplacement::FileReplacement(std::string name) : target_(std::move(name)) {}

FileReplacement::~FileReplacement()
{
    if (handle_)
        ZovClose(handle_);
    if (target_[0] == '*' && !work_.empty())
        remove_memory_file(work_);
}

ZOVERR FileReplacement::fail(ZOVERR code) const { return ZovSetError(platform::file_error(code), 0, target_.c_str()); }

ZOVERR FileReplacement::open()
{
    const bool isManaged = FileManager::loaded();
    if (target_[0] == '*') {
        work_ = target_ + " (new)";
        remove_memory_file(work_);
    } else if (isManaged && target_.find('|') != std::string::npos) {
        work_ = element_.emplace("element", ".part").name();
        if (work_.empty())
            return fail(ZOV_FILE_OPEN);
    } else if (isManaged && target_[0] == '?') {
        work_ = target_; // a host's own stream is written as it is
    } else {
        if (!file_.emplace(target_).begin())
            return fail(ZOV_FILE_OPEN);
        work_ = file_->name();
    }
    return ZovOpen(work_.c_str(), ZOV_READ_WRITE_CREATE, &handle_);
}

ZOVERR FileReplacement::commit()
{
    if (!handle_)
        return ZOV_FILE_WRITE;
    const ZOVERR code = ZovClose(std::exchange(handle_, 0));
    return code == ZOV_OK ? take_place() : code;
}

ZOVERR FileReplacement::take_place()
{
    if (target_[0] == '*') {
        rename_memory_file(work_, target_);
    } else if (element_) {
        const ZOVERR code = FileManager::streams.moveInto(target_.c_str(), work_.c_str());
        return code == ZOV_OK ? code : ZovSetError(code, 0, target_.c_str());
    } else if (file_ && !file_->take_place()) {
        return fail(ZOV_FILE_WRITE);
    }
    return ZOV_OK;
}
