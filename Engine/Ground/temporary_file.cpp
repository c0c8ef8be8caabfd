// Temporary files.
#include "Ground/temporary_file.h"

#include "Platform/files.h"

TemporaryFile::TemporaryFile(const char *prefix, const char *extension)
    : name_(platform::make_new_file(platform::temporary_folder() + prefix, extension, true))
{
}

TemporaryFile::~TemporaryFile()
{
    if (!name_.empty())
        platform::remove_file(name_);
}
