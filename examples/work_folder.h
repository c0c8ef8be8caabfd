// The folder where a run keeps its files, those of the library among them, until the document is written.
//
// It goes with the run. One that is killed leaves it behind, and the next run takes it away: a folder is locked as long as
// its process lives.
#pragma once

#include <string>

class WorkFolder {
public:
    WorkFolder(); // among the temporary files; the path is empty when that fails, and errno tells why
    ~WorkFolder();
    WorkFolder(const WorkFolder &) = delete;
    WorkFolder &operator=(const WorkFolder &) = delete;

    const std::string &path() const { return path_; }

private:
    std::string path_;
    int lock_ = -1;
};
