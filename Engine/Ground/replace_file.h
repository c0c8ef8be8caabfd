// Replaces a whole file, so that the old one stays until the new one is complete.
//
//   FileReplacement file(name);
//   if (ZOVERR code = file.open()) return code;
//   ... ZovWrite(file.handle(), ...), also ZovSeek and ZovRead ...
//   return file.commit();
//
// Without commit() nothing changed. Files are replaced by the rule of Platform/successor.h; files in memory ("*name") too,
// and with the file-manager module elements of storages ("job.stg|page").
#pragma once

#include <optional>
#include <string>

#include "Ground/temporary_file.h"
#include "Platform/successor.h"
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
    // Closes the file and puts it in place.
    ZOVERR commit();

private:
    ZOVERR take_place();
    ZOVERR fail(ZOVERR code) const;

    std::string target_, work_;
    uint32_t handle_ = 0;
    std::optional<platform::Successor> file_;
    std::optional<TemporaryFile> element_; // to be
};
