// The exported codec: one object that reads or writes.

#include <new>

#include "IMF/fax_decoder.h"
#include "IMF/fax_encoder.h"

CG3G4::CG3G4() = default;
CG3G4::~CG3G4() = default;

namespace {

constexpr int32_t WIDEST_LINE = 1 << 24;

template <class Coder, class... Arguments>
ZOVERR make(std::unique_ptr<Coder> &coder, Arguments &&...arguments) noexcept
{
    try {
        coder = std::make_unique<Coder>(arguments...);
        return ZOV_OK;
    } catch (const std::bad_alloc &) {
        return ZOV_NO_MEMORY;
    }
}

} // namespace

ZOVERR CG3G4::DecodeInit(CODEC_READ read, void *context, int32_t width, int32_t compression, int32_t options,
                         int32_t fillOrder, int32_t)
{
    FaxDecoder::Coding coding = tiff_coding(compression, options);
    coding.lowFirst = !(fillOrder & 1);
    if (!read || width <= 0 || width > WIDEST_LINE)
        return ZOV_PARAMETER;
    return make(decoder_, read, context, width, coding);
}

ZOVERR CG3G4::DecodeInit2(CODEC_READ read, void *context, int32_t width, int32_t k, int32_t eolPerLine,
                          int32_t fillBits, int32_t eofb, int32_t tolerated)
{
    FaxDecoder::Coding coding;
    coding.twoDimensional = k != 0;
    coding.lineKinds = k > 0;
    coding.lineEnds = eolPerLine;
    coding.pageEnd = eofb;
    coding.wholeBytes = fillBits && !eolPerLine;
    coding.tolerated = tolerated;
    if (!read || width <= 0 || width > WIDEST_LINE)
        return ZOV_PARAMETER;
    return make(decoder_, read, context, width, coding);
}

ZOVERR CG3G4::DecodeBuffer(uint8_t *line) { return decoder_ ? decoder_->line(line) : ZOV_PARAMETER; }

void CG3G4::Reset()
{
    if (decoder_)
        decoder_->restart();
    if (encoder_)
        encoder_->restart();
}

ZOVERR CG3G4::EncodeInit(CODEC_WRITE write, void *context, int32_t width, int32_t format)
{
    if (!write || width <= 0 || width > WIDEST_LINE || format < FF_TIFHU || format > FF_TIFG4)
        return ZOV_PARAMETER;
    return make(encoder_, write, context, width, format);
}

ZOVERR CG3G4::EncodeBuffer(const uint8_t *line)
{
    if (!encoder_)
        return ZOV_PARAMETER;
    return encoder_->line(line) ? ZOV_OK : ZOV_IMF_WRITE;
}

ZOVERR CG3G4::EncodeEnd(int32_t *bytes)
{
    if (!encoder_)
        return ZOV_PARAMETER;
    const bool complete = encoder_->finish();
    if (bytes)
        *bytes = encoder_->written();
    return complete ? ZOV_OK : ZOV_IMF_WRITE;
}
