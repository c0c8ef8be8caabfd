// The side of libzxing.
#include "codes.h"

#include <ZXing/ReadBarcode.h>
#include <algorithm>

namespace {

using ZXing::BarcodeFormat;

const struct {
    CodeFormat own;
    BarcodeFormat theirs;
} FORMATS[] = {{CODE_EAN, BarcodeFormat::EAN13},   {CODE_EAN, BarcodeFormat::EAN8},
               {CODE_UPC_A, BarcodeFormat::UPCA},  {CODE_UPC_E, BarcodeFormat::UPCE},
               {CODE_ITF, BarcodeFormat::ITF},     {CODE_39, BarcodeFormat::Code39},
               {CODE_128, BarcodeFormat::Code128}, {CODE_CODABAR, BarcodeFormat::Codabar},
               {CODE_93, BarcodeFormat::Code93},   {CODE_PDF417, BarcodeFormat::PDF417},
               {CODE_QR, BarcodeFormat::QRCode},   {CODE_DATA_MATRIX, BarcodeFormat::DataMatrix},
               {CODE_AZTEC, BarcodeFormat::Aztec}};

CodeFormat format_of(const ZXing::Result &result)
{
    return std::find_if(std::begin(FORMATS), std::end(FORMATS) - 1,
                        [&](const auto &format) { return format.theirs == result.format(); })
        ->own;
}

// A single scan line is enough where the caller compares several, and where the lines are all the same. (More than one size
// of an image in one call, or codes of both kinds, end in an assertion of the library.)
ZXing::DecodeHints hints_for(const CodeQuery &query)
{
    ZXing::BarcodeFormats formats;
    for (const auto &format : FORMATS)
        if (query.formats & format.own)
            formats = formats | format.theirs;
    ZXing::DecodeHints hints;
    hints.setFormats(formats).setBinarizer(ZXing::Binarizer::BoolCast).setTryDownscale(false).setMinLineCount(1);
    hints.setTryHarder(query.thorough).setTryRotate(query.turned);
    hints.setMaxNumberOfSymbols(uint8_t(std::clamp(query.most, 0, 255))).setReturnCodabarStartEnd(true);
    hints.setEanAddOnSymbol(query.supplements ? ZXing::EanAddOnSymbol::Read : ZXing::EanAddOnSymbol::Ignore);
    return hints;
}

int last_sign(const ZXing::Result &result)
{
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wdeprecated-declarations"
    const ZXing::ByteArray &signs = result.rawBytes();
#pragma GCC diagnostic pop
    return signs.empty() ? 0 : signs.back();
}

RECT box_of(const ZXing::Position &place)
{
    RECT box{place[0].x, place[0].y, place[0].x, place[0].y};
    for (const ZXing::PointI &corner : place)
        box = {std::min(box.left, corner.x), std::min(box.top, corner.y), std::max(box.right, corner.x),
               std::max(box.bottom, corner.y)};
    return box;
}

} // namespace

extern "C" QV_EXPORT void FindCodes(const uint8_t *pixels, int width, int height, const CodeQuery &query,
                                    std::vector<FoundCode> &found)
{
    const ZXing::DecodeHints hints = hints_for(query);
    if (hints.formats().empty() || width < 1 || height < 1)
        return;
    for (const ZXing::Result &result : ZXing::ReadBarcodes({pixels, width, height, ZXing::ImageFormat::Lum}, hints)) {
        const bool isText = result.contentType() != ZXing::ContentType::Binary &&
                            result.contentType() != ZXing::ContentType::UnknownECI;
        found.push_back({format_of(result),
                         {result.bytes().begin(), result.bytes().end()},
                         isText ? result.text() : "",
                         result.symbologyIdentifier() == "]C1",
                         last_sign(result),
                         box_of(result.position())});
    }
}
