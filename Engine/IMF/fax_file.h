// Fax pages behind a header of numbers in decimal text.
#pragma once

#include "IMF/block_input.h"
#include "IMF/fax_decoder.h"
#include "IMF/image_reader.h"

// By the first bytes of a file.
bool is_fax_file(const uint8_t *head, size_t size);

class FaxFileReader : public ImageReader {
public:
    explicit FaxFileReader(ByteFile file);

protected:
    void read_header(int32_t number, Page &page) override;
    bool read_line(uint8_t *out) override;

private:
    BlockInput input_;
    std::unique_ptr<FaxDecoder> fax_;
};
