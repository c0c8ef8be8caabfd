// Takes an intermediate file apart: characters, and the records between them.
//
// A record is ESC GS, a tag of three characters, fields that end with US, and RS; all else is text. A picture's pixels
// are one field that may be hundreds of megabytes long: it is passed over, and read again from its place.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "zovtypes.h"

// Thrown for a file that is no intermediate file, or damaged.
struct IcfError {
    ZOVERR code;
};

class IcfStream {
public:
    explicit IcfStream(const char *file, uint64_t start = 0);
    ~IcfStream();
    IcfStream(const IcfStream &) = delete;
    IcfStream &operator=(const IcfStream &) = delete;

    enum Item { CHARACTER, RECORD, END };
    Item next();

    uint8_t character() const { return character_; }
    const std::string &tag() const { return tag_; }
    size_t count() const { return fields_.size(); }
    // Fields by their place; an absent one is 0 or empty.
    int number(size_t field) const;
    unsigned hex(size_t field) const;
    const std::string &text(size_t field) const;
    uint64_t pixels() const { return pixels_; } // where those of the last picture begin

    // The next byte of pixels, from two digits.
    uint8_t hex_byte();

    int percent() const;

private:
    void skip_to(uint64_t place);
    bool fill();
    char byte();
    void read_record();
    void skip_record();

    uint32_t handle_ = 0;
    std::vector<char> buffer_;
    size_t position_ = 0, end_ = 0;
    uint32_t size_ = 0;
    uint64_t read_ = 0, pixels_ = 0;
    uint8_t character_ = 0;
    std::string tag_;
    std::vector<std::string> fields_;
};
