// A process group of our own: starting it, asking whether it still runs, ending it.
#pragma once

#include <unistd.h>
#include <utility>

#include "child_process.h"

namespace child_process {

class Descriptor {
public:
    Descriptor() = default;
    explicit Descriptor(int file) : file_(file) {}
    Descriptor(Descriptor &&other) noexcept : file_(std::exchange(other.file_, -1)) {}
    Descriptor &operator=(Descriptor &&other) noexcept
    {
        std::swap(file_, other.file_);
        return *this;
    }
    ~Descriptor() { reset(); }

    void reset()
    {
        if (file_ >= 0)
            close(std::exchange(file_, -1));
    }
    int release() { return std::exchange(file_, -1); }
    operator int() const { return file_; }

private:
    int file_ = -1;
};

struct Streams {
    int input, output, messages;
};

// The process, which leads its group; -1 leaves the reason in errno. Bound to the thread, it ends when that does.
pid_t start_group(const Program &program, const Streams &streams, bool bound_to_thread);

bool has_ended(pid_t process);

// Ends the whole group and waits for it. False when nobody knows how the process itself ended.
bool end_group(pid_t process, int *status);

} // namespace child_process
