/* Numbers of 1 to 32 bits, one behind the other in a file or in memory: the lowest bit of a byte comes first.
 *
 *   BIT_SERIAL out;
 *   out.create("table.bin");
 *   out.write_bits(5, 3);
 *   out.write_bits(1, 1);
 *   out.close();                       // one byte, 13
 *
 * Functions answer 0, or -1 for a failure.
 */
#ifndef BITSERIAL_H
#define BITSERIAL_H

#include "zovtypes.h"

#ifdef __cplusplus

#include <memory>
#include <vector>

class FileReplacement;

class QV_EXPORT BIT_SERIAL {
public:
    BIT_SERIAL();
    /* A copy reads on by itself from the same place. It has no file to write to. */
    BIT_SERIAL(const BIT_SERIAL &other);
    BIT_SERIAL &operator=(const BIT_SERIAL &other);
    ~BIT_SERIAL(); /* closes */

    /* An old file of this name stays until close(). */
    int create(const char *path);
    int write_bits(uint32_t value, int bits);
    int write_bytes(const void *data, int bits); /* counted in bits, rounded up to whole bytes */
    /* Fills the last byte with zeros and ends the file; forgets the input. */
    int close();

    int open(const char *path); /* the whole file into memory */
    int open_array(const unsigned char *data, int bytes);
    bool eof() const { return position_ >= input_.size() && inputBits_ == 0; }
    uint32_t read_bits(int bits); /* zeros behind the end */
    int read_bytes(void *data, int bits);
    int skip_bytes(int bits);

    /* Writes array_name.cpp, a source file with the bytes of the other file as an array; they are the input then. */
    int convert_to_cpp(const char *input_path, const char *array_name);

private:
    bool put(uint8_t byte);
    bool flush();
    bool end_file();
    void restart();
    bool take_byte(uint8_t &byte);

    std::unique_ptr<FileReplacement> file_;
    std::vector<uint8_t> written_; /* not in the file yet */
    bool damaged_ = false;         /* a write failed, so the old file stays */
    uint64_t output_ = 0; /* bits that wait for a whole byte */
    int outputBits_ = 0;
    std::vector<uint8_t> input_;
    size_t position_ = 0;
    uint64_t pending_ = 0; /* bits taken from the input and not handed out yet */
    int inputBits_ = 0;
};

#endif
#endif
