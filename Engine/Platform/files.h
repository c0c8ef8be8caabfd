// Files and folders of the operating system.
//
// Functions that answer a number give -1 for a failure; file_error() then names it.
#pragma once

#include <compare>
#include <cstdint>
#include <string>
#include <string_view>
#include <sys/types.h>
#include <vector>

#include "zovtypes.h"

namespace platform {

// The status code for the failure that just happened: missing file, no memory, no access, full disk, or `other`.
ZOVERR file_error(ZOVERR other);

enum class Open { READ, WRITE, READ_WRITE, APPEND }; // APPEND reads anywhere, and writes at the end
// Opens as named; `create` makes a missing file. Existing files are not emptied.
int open_file(const std::string &path, Open access, bool create);
int close_file(int file); // what was written may fail to arrive only now

// Reads or writes in as many steps as it takes; `position` -1 goes on where the file stands, for pipes and devices.
// False for a failure; `done` counts the bytes until then. A read that ends early has met the end of the file.
bool read_file(int file, void *buffer, size_t count, int64_t position, size_t &done);
bool write_file(int file, const void *data, size_t count, int64_t position, size_t &done);
// The same for every name and link of one file.
struct FileId {
    uint64_t device = 0, number = 0;
    auto operator<=>(const FileId &) const = default;
};
FileId file_id(int file);
FileId file_id(const std::string &path); // zeros when there is none
// -1 for a pipe or another file without positions.
int64_t file_size(int file);
// The new place; -1 when it cannot be. Origins are those of lseek(): 0 start, 1 here, 2 end.
int64_t seek_in_file(int file, int64_t offset, int origin);
bool resize_file(int file, int64_t size);
// Takes disk space for bytes behind the end of the file, so that a full disk is met now and not when they are written.
// The file gets no longer.
bool reserve_room(int file, int64_t start, int64_t end);
// True when all that was written is on the disk.
bool sync_file(int file);
// Against other programs that ask too; held until it is given back, or the file is closed.
bool try_lock_file(int file);
bool try_share_file(int file); // beside others that share it
// The same, but waits up to a second for somebody who is just at the end of his work.
bool lock_file_soon(int file);
bool share_file_soon(int file);
void unlock_file(int file);

// Adds to a file that exists already; false when it does not or cannot be written.
bool append_to_existing(const std::string &path, std::string_view text);

enum { EXISTS = 0, WRITABLE = 2, READABLE = 4, READ_WRITE = 6 };
bool can_access(const std::string &path, int mode);
bool is_plain_file(const std::string &path);

int remove_file(const std::string &path);
// Not a file that another program has locked (EWOULDBLOCK).
bool remove_unlocked(const std::string &path);

// Makes a new empty file named `start`, some characters, `end`. Only its user can open a private one. Empty on
// failure.
std::string make_new_file(const std::string &start, const std::string &end, bool isPrivate);
// False when there is one of this name already, or it cannot be made.
bool make_file(const std::string &path, bool isPrivate);

// The names in a folder that match "*" and "?", without regard to case, sorted. "*.*" matches every name.
std::vector<std::string> find_files(const std::string &pattern);
bool has_wildcard(std::string_view name);

// A name as other systems write it: when no such file exists, "\" may stand for "/", and in the library's folder
// upper and lower case are the same.
std::string existing_name(const std::string &name);

// From TEMP, TMP or TMPDIR, else "/tmp/"; ends in "/".
std::string temporary_folder();

// To whoever watches the program: standard error.
void debug_output(std::string_view text);

} // namespace platform
