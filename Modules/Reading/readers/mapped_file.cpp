#include "readers/mapped_file.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

namespace reading {

MappedFile::MappedFile(const std::string &path)
{
    const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    if (file < 0)
        return;
    struct stat status;
    if (fstat(file, &status) == 0 && status.st_size > 0) {
        void *const start = mmap(nullptr, size_t(status.st_size), PROT_READ, MAP_PRIVATE, file, 0);
        if (start != MAP_FAILED)
            bytes_ = {static_cast<const char *>(start), size_t(status.st_size)};
    }
    close(file);
}

MappedFile::~MappedFile()
{
    if (!bytes_.empty())
        munmap(const_cast<char *>(bytes_.data()), bytes_.size());
}

} // namespace reading
