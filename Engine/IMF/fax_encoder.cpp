#include "IMF/fax_encoder.h"

#include <utility>

#include "IMF/fax_codes.h"
#include "kernels.h"

using namespace fax;

FaxEncoder::FaxEncoder(CODEC_WRITE write, void *context, int32_t width, int32_t format)
    : m_output(write, context), m_width(width), m_format(format), m_line(width), m_above(width)
{
}

void FaxEncoder::restart()
{
    m_alone = true;
    m_above.count = 0;
    m_above.close(m_width);
}

bool FaxEncoder::line(const uint8_t *pixels)
{
    // The costliest line, with single pixels, takes 6 bits a pixel.
    if (!m_output.make_room(size_t(m_width) + 64))
        return false;
    static_assert(sizeof(RUN) == 2 * sizeof(int32_t));
    m_line.count = 2 * GetLineRuns(pixels, reinterpret_cast<RUN *>(m_line.at), m_width / 2 + 3, 0, m_width);
    m_line.close(m_width);
    const bool alone = m_format == FF_TIFG32 ? std::exchange(m_alone, false) : m_format != FF_TIFG4;
    if (m_format == FF_TIFHU)
        m_output.fill_byte();
    else if (m_format != FF_TIFG4)
        put_line_end();
    if (m_format == FF_TIFG32)
        m_output.put(alone, 1);
    if (alone)
        put_runs();
    else
        put_changes();
    std::swap(m_line, m_above);
    return true;
}

// Eleven zeros or more and a one that closes a byte.
void FaxEncoder::put_line_end() { m_output.put(1, 12 + ((4 - m_output.open_bits()) & 7)); }

void FaxEncoder::put_run(int32_t run, bool black)
{
    const auto &words = (black ? BlackWords : WhiteWords).word;
    constexpr int32_t Longest = 64 * MakeUps;
    for (; run >= Longest + 64; run -= Longest)
        m_output.put(words[63 + MakeUps].code, words[63 + MakeUps].length);
    if (run >= 64) {
        const CodeWord word = words[size_t(63 + run / 64)];
        m_output.put(word.code, word.length);
        run &= 63;
    }
    m_output.put(words[size_t(run)].code, words[size_t(run)].length);
}

void FaxEncoder::put_runs()
{
    int32_t x = 0;
    for (int32_t i = 0; x < m_width; ++i) {
        put_run(m_line.at[i] - x, i & 1);
        x = m_line.at[i];
    }
}

void FaxEncoder::put_changes()
{
    const int32_t *here = m_line.at, *above = m_above.at;
    for (int32_t x = -1; x < m_width;) {
        const int32_t offset = *here - *above;
        if (offset == 0) {
            m_output.put(1, 1);
            x = *here++;
            ++above;
            continue;
        }
        if (above[1] < *here) {
            m_output.put(PassWord.code, PassWord.length);
            x = above[1];
            above += 2;
        } else if (offset >= -3 && offset <= 3) {
            m_output.put(VerticalWords[offset + 3].code, VerticalWords[offset + 3].length);
            x = *here++;
            above = above[-1] > x ? above - 1 : above + 1;
        } else {
            m_output.put(HorizontalWord.code, HorizontalWord.length);
            const bool black = (here - m_line.at) & 1;
            put_run(here[0] - std::max(x, 0), black);
            put_run(here[1] - here[0], !black);
            x = here[1];
            here += 2;
        }
        while (*above <= x && x < m_width)
            above += 2;
    }
}

bool FaxEncoder::finish()
{
    if (!m_output.make_room(64))
        return false;
    if (m_format == FF_TIFG4) {
        m_output.fill_byte();
        m_output.put(0x001001, 24);
    } else {
        for (int i = 0; i < 6; ++i)
            put_line_end();
    }
    return m_output.finish();
}
