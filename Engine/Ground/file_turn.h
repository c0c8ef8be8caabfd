// One writer of a file at a time: pages that several threads and processes of a user add to one file all come to stand there.
//
//   const FileTurn turn(path);          // waits for the others
//   if (!turn) return ...;              // one was with the host for 1 s, or another process had the file for 10 s
//
// A writer that calls the host says so with an AtHost: what the host does there may wait for another thread, which waits for
// the file. Within a writer's own work further turns with the file come at once; from its callback they are refused.
#pragma once

#include <optional>
#include <string>

#include "Platform/named_lock.h"

class FileTurn {
public:
    // Whoever puts a whole new file in place needs nothing from other processes: the last one wins.
    enum Use { ADDS, REPLACES };
    explicit FileTurn(const std::string &path, Use use = ADDS);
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
    bool keep_processes_out();
    void give_back();

    const std::string file_;
    bool taken_ = false;
    std::optional<platform::NamedLock> processes_;
};
