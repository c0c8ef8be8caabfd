// LZW data of TIFF and GIF files.
//
// Codes stand for strings of bytes: those below 2^codeSize for single ones, then the clear code and the end code, then
// the strings that the data itself has defined. Each string is the one before it and one more byte, so it lies in the
// output already: the reader keeps its place there and copies it.
//
// TIFF packs codes highest bit first and widens them one code early; GIF does neither.
#pragma once

#include <algorithm>
#include <vector>

#include "IMF/bit_input.h"
#include "IMF/bit_output.h"

enum class LzwForm { Tiff, Gif };

class LzwDecoder {
public:
    LzwDecoder(CODEC_READ read, void *context, LzwForm form, int codeSize); // 1 to 8

    // Answers how many bytes came; fewer than `size` when the data ends or is damaged.
    size_t read(uint8_t *out, size_t size)
    {
        if (end_ - given_ < size)
            decode_ahead(size);
        const size_t count = std::min(size, end_ - given_);
        std::memcpy(out, window_.get() + given_, count);
        given_ += count;
        return count;
    }
    // The data begins anew, in another strip.
    void restart();

private:
    struct Entry {
        uint32_t position, length;
    };

    void decode_ahead(size_t size);
    template <LzwForm form>
    void decode(size_t wanted);
    void clear();
    void keep_rest(size_t place);
    void grow(size_t room);

    static constexpr uint32_t CODES = 4096;

    BitInput input_;
    const LzwForm form_;
    const uint32_t clearCode_;
    std::unique_ptr<Entry[]> table_;
    uint32_t next_ = 0; // the code that the next string gets
    int width_ = 0;
    Entry previous_ = {};               // no length: the table is fresh
    std::unique_ptr<uint8_t[]> window_; // all bytes, then the output since the last clear code
    size_t room_ = 0;                   // of the window
    size_t given_ = 0, end_ = 0;        // what the caller has, what was decoded
    size_t tableEnd_ = 0;               // of a full table: its strings lie before
    bool ended_ = false;
};

class LzwEncoder {
public:
    LzwEncoder(CODEC_WRITE write, void *context, LzwForm form, int codeSize);

    // False when the data cannot be written.
    bool write(const uint8_t *data, size_t size);
    bool finish();
    int32_t written() const { return output_.written(); }

private:
    void put(uint32_t code);
    void clear();
    static int32_t write_low_first(void *encoder, const uint8_t *data, int32_t size);

    CODEC_WRITE write_;
    void *context_;
    const LzwForm form_;
    const uint32_t clearCode_;
    BitOutput output_;
    std::vector<uint32_t> strings_; // hashed: prefix, byte, code
    std::vector<uint8_t> block_;
    int32_t prefix_ = -1; // the string begun; -1 none
    uint32_t next_ = 0;
    int width_ = 0;
};
