// Folders, links and the places where files lie.
//
// Functions that answer a bool leave the reason for a failure in errno.
#pragma once

#include <string>

namespace platform {

enum class Entry { NONE, FILE, FOLDER };
// What stands behind links.
Entry entry_at(const std::string &path);
bool is_link(const std::string &path);
// One file, whatever names it has.
bool is_same_file(const std::string &one, const std::string &other);

// From the root on, without "." and ".."; links stay, except those that a ".." leads out of. "/" at the end stays.
std::string full_path(const std::string &path);
// The same behind all links; what does not exist is taken as it is written.
std::string real_path(const std::string &path);

bool make_folder(const std::string &path);
// A new folder that only its user can enter, named `start` and some characters; empty on failure.
std::string make_new_folder(const std::string &start);
bool remove_empty_folder(const std::string &path);

// Never takes the place of an existing file or folder (EEXIST).
bool rename_to_new(const std::string &from, const std::string &to);
// Content, permissions and time. The copy has its name only when it is whole and on the disk; `replace` goes by the rule
// of successor.h.
bool copy_file(const std::string &from, const std::string &to, bool replace);
// The link itself, not what stands behind it. Takes the place of a file or link.
bool copy_link(const std::string &from, const std::string &to);
// Whether the owner may write, also for a user who may write anything.
bool is_write_protected(const std::string &path);

} // namespace platform
