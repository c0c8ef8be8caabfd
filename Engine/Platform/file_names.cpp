// Finding files by name: patterns, and names as other systems write them.
#include <algorithm>
#include <cctype>
#include <dirent.h>

#include "Platform/ascii.h"
#include "Platform/files.h"
#include "Platform/library.h"

namespace platform {
namespace {

// Keeps one point to fall back to: the last star, and how much of the name it has taken. With
// "a*c" and "abcc" the star first takes nothing, then "b", then "bc", and the last "c" fits.
bool matches(std::string_view pattern, std::string_view name)
{
    size_t at = 0, in = 0, star = std::string_view::npos, resume = 0;
    while (in < name.size()) {
        if (at < pattern.size() && pattern[at] == '*') {
            star = at++;
            resume = in;
        } else if (at < pattern.size() && (pattern[at] == '?' || ascii::lower(pattern[at]) == ascii::lower(name[in]))) {
            ++at, ++in;
        } else if (star != std::string_view::npos) {
            at = star + 1; // let the last star take one more character
            in = ++resume;
        } else {
            return false;
        }
    }
    // Stars that are left over may stand for nothing; any other rest means that the name was too
    // short.
    return pattern.find_first_not_of('*', at) == std::string_view::npos;
}

template <class Wanted>
std::vector<std::string> names_in(const std::string &folder, Wanted wanted)
{
    std::vector<std::string> names;
    // A folder that cannot be opened gives an empty list, the same as one without a match.
    if (DIR *entries = opendir(folder.empty() ? "." : folder.c_str())) {
        while (const dirent *entry = readdir(entries)) {
            std::string name = entry->d_name;
            if (name != "." && name != ".." && wanted(name))
                names.push_back(name);
        }
        closedir(entries);
    }
    // readdir() promises no order; existing_name() takes the first of several matches, so sorting
    // makes its choice repeatable.
    std::sort(names.begin(), names.end());
    return names;
}

std::string with_slashes(std::string name)
{
    std::replace(name.begin(), name.end(), '\\', '/');
    return name;
}

} // namespace

bool has_wildcard(std::string_view name) { return name.find_first_of("*?") != std::string_view::npos; }

std::vector<std::string> find_files(const std::string &pattern)
{
    std::string path = pattern;
    // A name with "/" in it keeps its "\", which is an ordinary character here.
    if (path.find('/') == std::string::npos)
        path = with_slashes(path);
    // Without a slash npos + 1 wraps to 0: the folder is empty, and names_in() reads ".".
    size_t split = path.rfind('/') + 1;
    std::string wanted = path.substr(split);
    if (wanted == "*.*")
        wanted = "*";
    return names_in(path.substr(0, split), [&](const std::string &name) { return matches(wanted, name); });
}

std::string existing_name(const std::string &name)
{
    if (can_access(name, EXISTS))
        return name;
    std::string path = with_slashes(name);
    const std::string &home = home_folder();
    if (can_access(path, EXISTS) || path.compare(0, home.size(), home) != 0)
        return path;
    std::string wanted = path.substr(home.size());
    // Compares direct entries only, so a rest that still has a slash in it matches nothing.
    auto found = names_in(home, [&](const std::string &other) { return ascii::same(other, wanted); });
    return found.empty() ? path : home + found.front();
}

} // namespace platform
