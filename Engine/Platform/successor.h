// A file gets a new content as a whole: it is written beside the old one, then put in its place. The one way in which
// the library replaces files.
//
//   platform::Successor next(path);
//   if (next.begin() && write(next.name()) && next.take_place()) ...     // errno has the reason of a failure
//
// Whoever opens the path finds the old content or the new one, never a part, also after a power failure. For the rest
// it stays the file that it was: links lead to it, and its owner, its rights and its further names stay. What is
// protected against writing is not replaced, not even by root (EACCES), nor what another program has locked
// (EWOULDBLOCK).
#pragma once

#include <string>

#include "Platform/forks.h"

namespace platform {

class Successor {
public:
    explicit Successor(std::string path) : path_(std::move(path)) {}
    ~Successor(); // what did not take the place goes
    Successor(const Successor &) = delete;
    Successor &operator=(const Successor &) = delete;

    bool begin();
    // The new, empty file. For a device or a pipe it is the path itself, which is written as it is.
    const std::string &name() const { return work_; }
    bool take_place();

private:
    std::string path_, work_;
    const Maker maker_{}; // a forked child's copy takes no place and removes nothing
};

// The same for a file that is whole already. A path that is new is not reached from another disk (EXDEV).
bool put_in_place(const std::string &file, const std::string &path);

// An empty file near the path, under a name of its own that is never too long; where the folder takes none, but the
// path exists, among the temporary files. Empty on failure.
std::string make_file_beside(const std::string &path, bool isPrivate);

} // namespace platform
