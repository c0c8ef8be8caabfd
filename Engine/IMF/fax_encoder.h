// Writes 1-bit lines in the codings of fax machines; see fax_decoder.h.
#pragma once

#include "IMF/bit_output.h"
#include "IMF/fax_changes.h"

class FaxEncoder {
public:
    // format: FF_TIFHU, FF_TIFG31, FF_TIFG32 or FF_TIFG4.
    FaxEncoder(CODEC_WRITE write, void *context, int32_t width, int32_t format);

    // False when the data cannot be written.
    bool line(const uint8_t *pixels);
    bool finish();
    void restart();
    int32_t written() const { return output_.written(); }

private:
    void put_line_end();
    void put_run(int32_t run, bool black);
    void put_runs();
    void put_changes();

    BitOutput output_;
    const int32_t width_, format_;
    FaxChanges line_, above_;
    bool alone_ = true; // the next line is coded without the one above
};
