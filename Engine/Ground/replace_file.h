// Replaces a whole file, so that the old one stays until the new one is complete.
//
//   FileReplacement file(name);
//   if (ZOVERR code = file.open()) return code;
//   ... ZovWrite(file.handle(), ...), also ZovSeek and ZovRead ...
//   return file.commit();
//
// Works beside the target under a name of its own and renames it at commit(); without commit() nothing changed.
// The new file has the old one's permissions. Files in memory ("*name") are replaced too, and with the file-manager
// module elements of storages ("job.stg|page").
#pragma once

#include <string>

#include "zovfile.h"

class FileReplacement {
public:
    explicit FileReplacement(std::string name);
    ~FileReplacement();
    FileReplacement(const FileReplacement &) = delete;
    FileReplacement &operator=(const FileReplacement &) = delete;

    ZOVERR open();
    uint32_t handle() const { return handle_; }
    // For writers that open the file by its name. The target's own for devices and a host's streams.
    const std::string &work_name() const { return work_; }
    // Closes the file and puts it in place. It is on the disk before the old one goes, so that a power failure leaves
    // one of them.
    ZOVERR commit();

private:
    ZOVERR put_in_place();
    void remove_work();

    std::string target_, work_;
    uint32_t handle_ = 0;
    bool exists_ = false; // the old one
    bool isInStorage_ = false;
};
