/*
 * Maps a file of SLOTS * SLOT bytes as shared memory, so two processes that hold the file see the
 * same bytes; the mapping outlives close_file.
 */
#include "ring.h"

#include <sys/mman.h>
#include <unistd.h>
#include <utility>

#include "failure.h"

Ring::Ring() : Ring(memfd_create("scanner", MFD_CLOEXEC)) {}

Ring::Ring(int file) : file_(file)
{
    void *const memory = ftruncate(file, SLOTS * SLOT) == 0
                             ? mmap(nullptr, SLOTS * SLOT, PROT_READ | PROT_WRITE, MAP_SHARED, file, 0)
                             : MAP_FAILED;
    // The destructor does not run when the constructor throws, so the file is closed here.
    if (memory == MAP_FAILED) {
        close(file);
        throw Failure(VSC_NO_MEMORY);
    }
    memory_ = static_cast<uint8_t *>(memory);
}

Ring::~Ring()
{
    munmap(memory_, SLOTS * SLOT);
    close_file();
}

void Ring::close_file()
{
    if (file_ >= 0)
        close(std::exchange(file_, -1));
}
