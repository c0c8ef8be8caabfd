// Memory that the module and its program both see, for the lines of a page.
#pragma once

#include <cstddef>
#include <cstdint>

class Ring {
public:
    static constexpr size_t SLOT = 1 << 18, SLOTS = 8; // bytes; how many

    Ring();
    explicit Ring(int file); // that the other process made
    ~Ring();
    Ring(const Ring &) = delete;
    Ring &operator=(const Ring &) = delete;

    int file() const { return file_; }
    void close_file(); // when both have the memory
    uint8_t *slot(size_t number) const { return memory_ + number % SLOTS * SLOT; }

private:
    int file_;
    uint8_t *memory_ = nullptr;
};
