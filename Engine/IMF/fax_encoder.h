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
    int32_t written() const { return m_output.written(); }

private:
    void put_line_end();
    void put_run(int32_t run, bool black);
    void put_runs();
    void put_changes();

    BitOutput m_output;
    const int32_t m_width, m_format;
    FaxChanges m_line, m_above;
    bool m_alone = true; // the next line is coded without the one above
};
