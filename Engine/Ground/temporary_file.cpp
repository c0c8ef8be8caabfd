// Temporary files.
#include "Ground/temporary_file.h"

#include <filesystem>

#include "Platform/files.h"
#include "Platform/folders.h"

TemporaryFile::TemporaryFile(const char *prefix, const char *extension)
    : name_(platform::make_new_file(platform::temporary_folder() + prefix, extension, true))
{
}

TemporaryFile::~TemporaryFile()
{
    if (!name_.empty() && maker_.is_here())
        platform::remove_file(name_);
}

TemporaryFolder::TemporaryFolder(const char *prefix)
    : name_(platform::make_new_folder(platform::temporary_folder() + prefix))
{
}

TemporaryFolder::~TemporaryFolder()
{
    std::error_code ignored;
    if (!name_.empty() && maker_.is_here())
        std::filesystem::remove_all(name_, ignored);
}
