// One writer of a file at a time within the process: pages that several threads add to one file all come to stand there.
//
//   const FileTurn turn(path);          // waits for the others
//   if (!turn) return ...;              // 1 s is over in which a writer was with the host
//
// A writer that calls the host says so with an AtHost: what the host does there may wait for another thread, which waits for
// the file. Within a writer's own work further turns with the file come at once; from its callback they are refused.
#pragma once

#include <string>

class FileTurn {
public:
    explicit FileTurn(const std::string &path);
    ~FileTurn();
    FileTurn(const FileTurn &) = delete;
    FileTurn &operator=(const FileTurn &) = delete;
    explicit operator bool() const { return taken_; }

    class AtHost {
    public:
        AtHost();
        ~AtHost();
        AtHost(const AtHost &) = delete;
        AtHost &operator=(const AtHost &) = delete;
    };

private:
    std::string file_;
    bool taken_;
};
