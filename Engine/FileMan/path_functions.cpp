// Functions on the texts of paths: joining, splitting, one path as seen from another, names for temporary files.
#include <algorithm>

#include "FileMan/errors.h"
#include "FileMan/fmpath.h"
#include "Platform/ascii.h"
#include "Platform/files.h"
#include "fm.h"

namespace {

void copy_out(const std::string &text, char *buffer, int size, const char *operation)
{
    CFMError record;
    if (!buffer || size < 1)
        Fail(record, FM_BUFFER_TOO_SMALL, operation);
    CopyIntoBuffer(text, buffer, size_t(size), record);
}

void copy_parts_out(const std::string *parts, int count, char *const *buffers, const int *sizes)
{
    CFMError record;
    for (int i = 0; i < count; ++i)
        if (buffers[i] && sizes[i] > 0)
            CopyIntoBuffer(parts[i], buffers[i], size_t(sizes[i]), record);
}

std::string joined(const char *const *parts, int count)
{
    std::string text;
    for (int i = 0; i < count; ++i)
        text += parts[i];
    return text;
}

bool is_separator(char c) { return c == '/' || c == '\\' || c == '|'; }

bool has_drive(const CFMPath &path)
{
    const std::string &folder = path[CFMPath::FOLDER];
    return !path[CFMPath::DRIVE].empty() || (!folder.empty() && is_separator(folder[0]));
}

// Behind the last separator that both begin with. Case counts where it does on the medium: in the files of this system.
size_t common_start(const std::string &one, const std::string &other)
{
    const bool exactFiles = one[0] == '/';
    size_t common = 0;
    bool isFile = exactFiles;
    for (size_t i = 0; i < std::min(one.size(), other.size()); ++i) {
        isFile = isFile && one[i] != '|';
        if (isFile ? one[i] != other[i] : ascii::lower(one[i]) != ascii::lower(other[i]))
            break;
        if (is_separator(one[i]))
            common = i + 1;
    }
    return common;
}

std::string relative_path(const CFMPath &base, const std::string &target)
{
    const std::string from = base.GetNormalizedPath();
    if (from == target)
        return "";
    const size_t common = from.empty() || target.empty() ? 0 : common_start(from, target);
    if (!common)
        return target;
    const char separator = base.Medium() == FM_COMPOUND ? '|' : from.find('\\') == std::string::npos ? '/' : '\\';
    std::string relative;
    for (auto levels = std::count_if(from.begin() + long(common), from.end(), is_separator); levels > 0; --levels)
        relative += std::string("..") + separator;
    return relative + target.substr(common);
}

std::string full_path(const std::string &base, std::string relative)
{
    if (relative.empty())
        return base;
    if (has_drive(CFMPath(relative)))
        return relative;
    const CFMPath from(base);
    if (from.Medium() == FM_COMPOUND || from.Medium() == FM_PLAIN) {
        const char separator = from.Medium() == FM_COMPOUND ? '|' : base.find('\\') == std::string::npos ? '/' : '\\';
        std::replace_if(relative.begin(), relative.end(), is_separator, separator);
    }
    return CFMPath((from.IsStream() ? from.GetParentPath() : from.GetNormalizedPath()) + relative).GetNormalizedPath();
}

template <class Call>
void guarded(const char *operation, Call call)
{
    CFMError record;
    Guarded(record, operation, call);
}

} // namespace

void CFMStreamExcp::MakePath(char *buffer, int size, const char *const *parts)
{
    guarded("CFMStream::MakePath", [&] { copy_out(joined(parts, 7), buffer, size, "CFMStreamExcp::MakePath"); });
}

void CFMStreamExcp::SplitPath(const char *text, char *const *buffers, const int *sizes)
{
    guarded("CFMStream::SplitPath", [&] {
        const CFMPath path(text);
        copy_parts_out(&path[CFMPath::DRIVE], CFMPath::COMPONENTS, buffers, sizes);
    });
}

void CFMStreamExcp::MakePathFrom3(char *buffer, int size, const char *const *parts)
{
    guarded("CFMStream::MakePathFrom3",
            [&] { copy_out(joined(parts, 3), buffer, size, "CFMStreamExcp::MakePathFrom3"); });
}

void CFMStreamExcp::SplitPathInto3(const char *text, char *const *buffers, const int *sizes)
{
    guarded("CFMStream::SplitPathInto3", [&] {
        const CFMPath path(text);
        const std::string folder = path[CFMPath::DRIVE] + path[CFMPath::FOLDER];
        const std::string &base = path[CFMPath::FILE_BASE], &extension = path[CFMPath::FILE_EXTENSION];
        std::string parts[3];
        if (path.Medium() == FM_PLAIN) {
            parts[0] = folder;
            parts[1] = base;
            parts[2] = extension;
        } else if (path.Medium()) {
            parts[0] = folder + base + extension + path[CFMPath::STORAGES];
            parts[1] = path[CFMPath::STREAM_BASE];
            parts[2] = path[CFMPath::STREAM_EXTENSION];
        }
        copy_parts_out(parts, 3, buffers, sizes);
    });
}

void CFMStreamExcp::GetRelativePath(const char *base, const char *target, char *buffer, int size)
{
    guarded("CFMStream::GetRelativePath", [&] {
        const CFMPath from(CFMPath(base).GetFullPath());
        const CFMPath to(CFMPath(target).GetFullPath());
        copy_out(relative_path(from, to.GetNormalizedPath()), buffer, size, "CFMStreamExcp::GetRelativePath");
    });
}

void CFMStreamExcp::GetFullPathFromRelative(const char *base, const char *relative, char *buffer, int size)
{
    guarded("CFMStream::GetFullPathFromRelative",
            [&] { copy_out(full_path(base, relative), buffer, size, "CFMStreamExcp::GetFullPathFromRelative"); });
}

void CFMStreamExcp::GetFullPathFromRelative(const char *path, char *buffer, int size)
{
    guarded("CFMStream::GetFullPathFromRelative",
            [&] { copy_out(CFMPath(path).GetFullPath(), buffer, size, "CFMStreamExcp::GetFullPathFromRelative"); });
}

void CFMStreamExcp::GetTempStreamName(char *buffer, int size)
{
    guarded("CFMStream::GetTempStreamName", [&] {
        const std::string name = platform::make_new_file(platform::temporary_folder() + "Temp", ".tmp", true);
        if (name.empty())
            Fail(FM_FAILED, "CFMStorageExcp::GetTempStreamName");
        copy_out(name, buffer, size, "CFMStreamExcp::GetTempStreamName");
    });
}
