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
        if (m_end - m_given < size)
            decode_ahead(size);
        const size_t count = std::min(size, m_end - m_given);
        std::memcpy(out, m_window.get() + m_given, count);
        m_given += count;
        return count;
    }
    // The data begins anew, in another strip.
    void restart();

private:
    struct Entry {
        uint32_t position, length;
    };

    void decode_ahead(size_t size);
    template <LzwForm form> void decode(size_t wanted);
    void clear();
    void keep_rest(size_t place);
    void grow(size_t room);

    static constexpr uint32_t Codes = 4096;

    BitInput m_input;
    const LzwForm m_form;
    const uint32_t m_clearCode;
    std::unique_ptr<Entry[]> m_table;
    uint32_t m_next = 0;     // the code that the next string gets
    int m_width = 0;
    Entry m_previous = {};   // no length: the table is fresh
    std::unique_ptr<uint8_t[]> m_window;    // all bytes, then the output since the last clear code
    size_t m_room = 0;                      // of the window
    size_t m_given = 0, m_end = 0;          // what the caller has, what was decoded
    size_t m_tableEnd = 0;                  // of a full table: its strings lie before
    bool m_ended = false;
};

class LzwEncoder {
public:
    LzwEncoder(CODEC_WRITE write, void *context, LzwForm form, int codeSize);

    // False when the data cannot be written.
    bool write(const uint8_t *data, size_t size);
    bool finish();
    int32_t written() const { return m_output.written(); }

private:
    void put(uint32_t code);
    void clear();
    static int32_t write_low_first(void *encoder, const uint8_t *data, int32_t size);

    CODEC_WRITE m_write;
    void *m_context;
    const LzwForm m_form;
    const uint32_t m_clearCode;
    BitOutput m_output;
    std::vector<uint32_t> m_strings; // hashed: prefix, byte, code
    std::vector<uint8_t> m_block;
    int32_t m_prefix = -1;           // the string begun; -1 none
    uint32_t m_next = 0;
    int m_width = 0;
};
