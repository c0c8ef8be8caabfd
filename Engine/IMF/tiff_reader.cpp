#include "IMF/tiff_reader.h"

#include <algorithm>

#include "IMF/descriptions.h"
#include "IMF/jpeg_source.h"
#include "imgproc.h"

namespace {

// Cyan, magenta, yellow and black become red, green and blue.
void rgb_of_cmyk(const uint8_t *in, uint8_t *out, int32_t pixels)
{
    for (; pixels > 0; --pixels, in += 4)
        for (int i = 0; i < 3; ++i)
            *out++ = uint8_t(255 - std::min(in[i] + in[3], 255));
}

// Pixels of 2 bits become bytes: colour numbers stay, greys are spread out.
void widen_pairs(const uint8_t *in, uint8_t *out, int32_t pixels, bool greys)
{
    const int step = greys ? 85 : 1;
    for (int32_t x = 0; x < pixels; ++x)
        out[x] = uint8_t((in[x / 4] >> (6 - x % 4 * 2) & 3) * step);
}

bool darker_first(const Palette &palette)
{
    return palette[0] + palette[1] + palette[2] < palette[3] + palette[4] + palette[5];
}

} // namespace

TiffReader::TiffReader(ByteFile file) : ImageReader(std::move(file), FT_TIFF), m_input(m_file) {}
TiffReader::~TiffReader() = default;

int32_t TiffReader::count_pages()
{
    m_chain = std::make_unique<TiffChain>(m_file);
    return int32_t(m_chain->directories.size()) + m_chain->cut; // a lost page counts, so that its loss is noticed
}

void TiffReader::read_header(int32_t number, Page &page)
{
    m_tiff = std::make_unique<TiffPage>(m_file, *m_chain, number);
    const TiffPage &tiff = *m_tiff;
    set_read_description(tiff.description);
    page.width = tiff.width;
    page.height = tiff.height;
    page.bitsPerPixel = tiff.bitsPerPixel == 32 ? 24 : tiff.bitsPerPixel == 2 ? 8 : tiff.bitsPerPixel;
    page.xres = tiff.xres;
    page.yres = tiff.yres;
    page.format = tiff.format();
    page.layout = tiff.planes ? CONV_PLANES : 0;
    page.palette = tiff.palette;
    if (tiff.bitsPerPixel == 1) {
        page.inverted = tiff.palette ? darker_first(*tiff.palette) : tiff.photometric == BlackIsZero;
        page.palette.reset();
    } else {
        page.inverted = tiff.photometric == WhiteIsZero;
    }
    m_jpeg.reset();
    if (page.format == FF_TIFJPG) {
        m_jpeg = std::make_unique<JpegSource>();
        m_jpeg->open_tiff(m_file, tiff);
        if (m_jpeg->header().bitsPerPixel != tiff.bitsPerPixel)
            throw ZOV_IMF_UNSUPPORTED;
        page.width = m_jpeg->header().width;
        page.height = m_jpeg->header().height;
    }
    page.fit(m_file.limit());
    m_lineBytes = tiff.planes ? size_t(tiff.width) : (size_t(tiff.width) * tiff.bitsPerPixel + 7) / 8;
    start_decoder();
}

void TiffReader::start_decoder()
{
    const TiffPage &tiff = *m_tiff;
    m_fax.reset();
    m_packBits.reset();
    m_lzw.reset();
    m_row = 0;
    m_strip = 0;
    m_line.resize(tiff.bitsPerPixel == 32 || tiff.bitsPerPixel == 2 ? m_lineBytes : 0);
    switch (tiff.format()) {
    case FF_TIFHU:
    case FF_TIFG31:
    case FF_TIFG4:
        m_fax = std::make_unique<CG3G4>();
        if (const ZOVERR code = m_fax->DecodeInit(BlockInput::pull, &m_input, tiff.width, tiff.compression,
                                                  int32_t(tiff.t4Options), 1, 0))
            throw tagZOVERR(code);
        break;
    case FF_TIFPB: m_packBits = std::make_unique<PackBitsDecoder>(BlockInput::pull, &m_input, false); break;
    case FF_TIFLZW: m_lzw = std::make_unique<LzwDecoder>(BlockInput::pull, &m_input, LzwForm::Tiff, 8); break;
    default: break;
    }
}

void TiffReader::start_strip()
{
    const TiffPage &tiff = *m_tiff;
    TiffPage::Strip strip = {0, 0};
    if (m_strip < tiff.strips.size())
        strip = tiff.strips[m_strip++];
    if (tiff.strips.size() == 1) // its length is often wrong, and not needed
        strip.size = m_file.limit() - strip.offset;
    m_input.start(strip.offset, strip.size, tiff.fillOrder == 2);
    if (m_fax)
        m_fax->Reset();
    if (m_packBits)
        m_packBits->restart();
    if (m_lzw)
        m_lzw->restart();
}

bool TiffReader::read_line(uint8_t *out)
{
    const TiffPage &tiff = *m_tiff;
    if (m_jpeg)
        return m_jpeg->line(out);
    if (m_row == tiff.height) // of a plane
        m_row = 0;
    if (m_row++ % tiff.rowsPerStrip == 0)
        start_strip();
    uint8_t *const line = m_line.empty() ? out : m_line.data();
    if (!decode(line))
        return false;
    if (m_lzw && tiff.predictor == 2)
        undo_differences(line);
    if (tiff.bitsPerPixel == 32)
        rgb_of_cmyk(line, out, tiff.width);
    else if (tiff.bitsPerPixel == 2)
        widen_pairs(line, out, tiff.width, !tiff.palette);
    return true;
}

bool TiffReader::decode(uint8_t *out)
{
    if (m_fax)
        return m_fax->DecodeBuffer(out) == ZOV_OK;
    if (m_packBits)
        return m_packBits->line(out, m_lineBytes);
    if (m_lzw)
        return m_lzw->read(out, m_lineBytes) == m_lineBytes;
    if (m_input.read(out, m_lineBytes) != m_lineBytes)
        throw ZOV_IMF_READ;
    return true;
}

// Each byte was stored as its distance from the same colour of the pixel before.
void TiffReader::undo_differences(uint8_t *line) const
{
    const size_t sample = m_tiff->planes ? 1 : m_tiff->bitsPerPixel / 8;
    for (size_t i = sample; i < m_lineBytes; ++i)
        line[i] = uint8_t(line[i] + line[i - sample]);
}
