// A PNG file whose pixels are inflated already, without their filters: the PNG library does both in small pieces, which takes
// three times as long.
//
//   if (auto inflated = InflatedPng::of(file)) ... inflated->read(...)   // the same file, its pixels stored as they are
//
// Only for files that are whole, with all checksums right: the library knows best what to do with others.
#pragma once

#include <array>
#include <memory>
#include <span>
#include <vector>

#include "IMF/byte_file.h"

class InflatedPng {
public:
    // Null when the library has to read the file by itself.
    static std::unique_ptr<InflatedPng> of(ByteFile &file);

    // False at the end. The checksum of the pixels is missing.
    bool read(uint8_t *out, size_t size);

private:
    struct Free {
        void operator()(uint8_t *block) const;
    };
    using Block = std::unique_ptr<uint8_t[], Free>;
    using Bytes = std::span<const uint8_t>;

    static Block allocate(size_t size);
    bool inflate(std::span<uint8_t> file);
    void store(size_t size);

    std::vector<uint8_t> head_; // all before the pixels
    Block pixels_;
    std::vector<std::array<uint8_t, 5>> marks_; // in front of each piece
    std::vector<Bytes> pieces_;
    size_t piece_ = 0, place_ = 0;
};
