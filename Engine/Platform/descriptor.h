// Descriptors that close by themselves, for rooms and modules.
#pragma once

#include <unistd.h>
#include <utility>

#include "Platform/forks.h"

namespace platform {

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

// One that outlasts a call. A forked child closes it before the host goes on there: hosts that become daemons close all
// that is open, and get the number again for a file of their own.
class LastingDescriptor {
public:
    LastingDescriptor()
    {
        renew_in_children(&file_, [](void *file) { static_cast<Descriptor *>(file)->reset(); });
    }
    ~LastingDescriptor() { forget_in_children(&file_); }
    LastingDescriptor &operator=(Descriptor &&other) noexcept
    {
        file_ = std::move(other);
        return *this;
    }

    void reset() { file_.reset(); }
    operator int() const { return file_; }

private:
    Descriptor file_;
};

} // namespace platform
