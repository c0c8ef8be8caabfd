#include "IMF/tiff_page.h"

#include <algorithm>

#include "IMF/formats.h"

namespace {

int32_t dots_per_inch(double value, uint32_t unit)
{
    constexpr double MOST = 65535;
    const double dots = unit == 2 ? value : unit == 3 ? value * 2.54 : 0;
    const int32_t rounded = dots >= 0 && dots < MOST ? int32_t(dots + 0.5) : 0;
    return rounded ? rounded : 300;
}

Palette color_map(const std::vector<uint32_t> &map)
{
    Palette palette = {};
    const size_t colors = map.size() / 3;
    for (size_t i = 0; i < std::min<size_t>(colors, 256); ++i)
        for (size_t channel = 0; channel < 3; ++channel)
            palette[3 * i + channel] = uint8_t(map[channel * colors + i] >> 8);
    return palette;
}

} // namespace

TiffPage::TiffPage(ByteFile &file, const TiffChain &chain, int32_t number)
{
    if (number < 0 || size_t(number) >= chain.directories.size())
        throw chain.cut ? ZOV_IMF_READ : ZOV_IMF_FORMAT;
    const TiffDirectory directory(file, chain.highFirst, chain.directories[size_t(number)]);
    for (const TiffTag needed : {TagWidth, TagHeight, TagStripOffsets})
        if (!directory.find(needed))
            throw ZOV_IMF_TAG;
    read_shape(directory);
    read_strips(file, directory);
    read_extras(directory);
}

void TiffPage::read_shape(const TiffDirectory &directory)
{
    const auto refuseIf = [](bool unsupported) {
        if (unsupported)
            throw ZOV_IMF_UNSUPPORTED;
    };
    const uint32_t kind = directory.value(TagSubfileType, 0);
    refuseIf((kind & 4) || kind >= 8); // a mask

    width = int32_t(std::min<uint32_t>(directory.value(TagWidth, 0), INT32_MAX));
    height = int32_t(std::min<uint32_t>(directory.value(TagHeight, 0), INT32_MAX));
    compression = uint16_t(directory.value(TagCompression, TiffPlain));
    const bool fax = compression == TiffRuns || compression == TiffGroup3 || compression == TiffGroup4;
    photometric = uint16_t(directory.value(TagPhotometric, fax ? WhiteIsZero : BlackIsZero));

    const TiffEntry *depth = directory.find(TagBitsPerSample);
    const std::vector<uint32_t> bits = depth ? directory.values(*depth, 4) : std::vector<uint32_t>{1};
    refuseIf(bits.empty() || bits.size() == 2 || (depth && depth->count > 4));
    for (const uint32_t sample : bits)
        refuseIf(bits.size() > 1 ? sample != 8 : sample != 1 && sample != 2 && sample != 4 && sample != 8);
    bitsPerPixel = uint16_t(bits.size() * bits[0]);

    const uint32_t samples = directory.value(TagSamplesPerPixel, uint32_t(bits.size()));
    refuseIf(samples != bits.size());
    switch (photometric) {
    case WhiteIsZero:
    case BlackIsZero:
    case TiffPalette: refuseIf(samples != 1); break;
    case TiffRgb: refuseIf(samples != 3); break;
    case TiffCmyk: refuseIf(samples != 4); break;
    case TiffYcc: refuseIf(samples != 3 || (compression != TiffJpeg && compression != TiffOldJpeg)); break;
    default: refuseIf(true);
    }
    refuseIf(fax && bitsPerPixel != 1);
    planes = samples > 1 && directory.value(TagPlanar, 1) != 1;
    refuseIf(planes && (samples != 3 || compression == TiffJpeg || compression == TiffOldJpeg));
    predictor = uint16_t(directory.value(TagPredictor, 1));
    refuseIf(predictor > 2 || (predictor == 2 && compression == TiffLzw && bitsPerPixel < 8));
    format(); // refuses unknown codings
}

void TiffPage::read_strips(ByteFile &file, const TiffDirectory &directory)
{
    const TiffEntry &offsets = *directory.find(TagStripOffsets);
    const TiffEntry *sizes = directory.find(TagStripByteCounts);
    const uint32_t rows = directory.value(TagRowsPerStrip, 0);
    rowsPerStrip = rows > 0 && rows < uint32_t(height) ? int32_t(rows) : height;
    if (offsets.type != TiffShort && offsets.type != TiffLong)
        throw ZOV_IMF_FORMAT;

    const size_t most = size_t(height) * 3;
    const std::vector<uint32_t> starts = directory.values(offsets, most);
    lacksStrips = starts.size() < std::min<size_t>(offsets.count, most);
    const std::vector<uint32_t> lengths = sizes ? directory.values(*sizes, most) : std::vector<uint32_t>();
    const uint32_t end = file.limit();
    for (size_t i = 0; i < starts.size(); ++i) {
        const uint32_t rest = starts[i] < end ? end - starts[i] : 0;
        const uint32_t length = i < lengths.size() ? lengths[i] : 0;
        strips.push_back({starts[i], length ? length : rest});
    }
    sized = !lengths.empty() && lengths[0];
    if (strips.empty() || strips[0].offset >= end)
        throw ZOV_IMF_READ;

    if (compression == TiffOldJpeg) {
        // Only where the old tags repeat the new ones is the data a whole JPEG file.
        const auto repeats = [&](TiffTag tag, const TiffEntry *entry) {
            const TiffEntry *old = directory.find(tag);
            return old && entry && old->type == entry->type && old->count == entry->count &&
                   directory.value(tag, 0) == directory.value(TiffTag(entry->tag), 1);
        };
        if (directory.value(TagJpegProcess, 0) != 1 || !repeats(TagJpegData, &offsets) ||
            !repeats(TagJpegLength, sizes))
            throw ZOV_IMF_UNSUPPORTED;
    }
    for (const int tag : {515, 519, 520, 521}) // restart interval and tables of the old form
        if (directory.find(TiffTag(tag)))
            throw ZOV_IMF_UNSUPPORTED;
    if (format() == FF_TIFJPG && (strips.size() != 1 || rowsPerStrip != height))
        throw ZOV_IMF_UNSUPPORTED;
}

void TiffPage::read_extras(const TiffDirectory &directory)
{
    const uint32_t unit = directory.value(TagResolutionUnit, 2);
    xres = dots_per_inch(directory.rational(TagXResolution), unit);
    yres = dots_per_inch(directory.rational(TagYResolution), unit);
    fillOrder = uint16_t(directory.value(TagFillOrder, 1));
    orientation = uint16_t(directory.value(TagOrientation, 1));
    t4Options = directory.value(TagT4Options, 0);

    if (const TiffEntry *map = directory.find(TagColorMap); map && photometric == TiffPalette && bitsPerPixel <= 8) {
        const std::vector<uint32_t> colors = directory.values(*map, 768);
        if (colors.size() < std::min<size_t>(map->count, 768))
            throw ZOV_IMF_READ;
        palette = color_map(colors);
    }
    if (const TiffEntry *text = directory.find(TagDescription)) {
        constexpr size_t LONGEST_TEXT = 1 << 20;
        const std::vector<uint8_t> bytes = directory.bytes(*text, LONGEST_TEXT);
        description.assign(bytes.begin(), std::find(bytes.begin(), bytes.end(), 0));
    }
    if (const TiffEntry *tables = directory.find(TagJpegTables))
        jpegTables = directory.bytes(*tables, SIZE_MAX);
}

int32_t TiffPage::format() const
{
    switch (compression) {
    case TiffPlain: return FF_TIFNO;
    case TiffPackBits: return FF_TIFPB;
    case TiffRuns: return FF_TIFHU;
    case TiffGroup3: return FF_TIFG31;
    case TiffGroup4: return FF_TIFG4;
    case TiffLzw: return FF_TIFLZW;
    case TiffOldJpeg:
    case TiffJpeg: return FF_TIFJPG;
    default: throw ZOV_IMF_UNSUPPORTED;
    }
}
