#include "IMF/tiff_reader.h"

#include <algorithm>

#include "Ground/guard.h"
#include "IMF/descriptions.h"
#include "IMF/inks.h"
#include "IMF/jpeg_source.h"
#include "IMF/vedn_file.h"
#include "imgproc.h"

namespace {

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

TiffReader::TiffReader(ByteFile file) : ImageReader(std::move(file), FT_TIFF), input_(file_) {}
TiffReader::~TiffReader() = default;

int32_t TiffReader::count_pages()
{
    chain_ = std::make_unique<TiffChain>(file_);
    return int32_t(chain_->directories.size()) + chain_->cut; // a lost page counts, so that its loss is noticed
}

void TiffReader::read_header(int32_t number, Page &page)
{
    other_.reset();
    try {
        read_own_header(number, page);
    } catch (tagZOVERR code) {
        // Tiles have no strips, so a tag seems to be missing.
        if (code != ZOV_IMF_UNSUPPORTED && code != ZOV_IMF_LINE && code != ZOV_IMF_TAG)
            throw;
        try {
            page = {};
            other_ = std::make_unique<MrcDocument>(file_);
            other_->read_header(*chain_, number, page);
        } catch (tagZOVERR) {
            other_.reset();
            throw code;
        }
    }
}

void TiffReader::read_own_header(int32_t number, Page &page)
{
    tiff_ = std::make_unique<TiffPage>(file_, *chain_, number);
    const TiffPage &tiff = *tiff_;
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
    jpeg_.reset();
    if (page.format == FF_TIFJPG) {
        jpeg_ = std::make_unique<JpegSource>();
        jpeg_->open_tiff(file_, tiff);
        if (jpeg_->header().bitsPerPixel != page.bitsPerPixel)
            throw ZOV_IMF_UNSUPPORTED;
        page.width = jpeg_->header().width;
        page.height = jpeg_->header().height;
    }
    page.fit(file_.limit());
    lineBytes_ = tiff.planes ? size_t(tiff.width) : (size_t(tiff.width) * tiff.bitsPerPixel + 7) / 8;
    start_decoder();
}

void TiffReader::start_decoder()
{
    const TiffPage &tiff = *tiff_;
    fax_.reset();
    packBits_.reset();
    lzw_.reset();
    row_ = 0;
    strip_ = 0;
    line_.resize(tiff.bitsPerPixel == 32 || tiff.bitsPerPixel == 2 ? lineBytes_ : 0);
    switch (tiff.format()) {
    case FF_TIFHU:
    case FF_TIFG31:
    case FF_TIFG4: {
        FaxDecoder::Coding coding = tiff_coding(tiff.compression, int32_t(tiff.t4Options));
        coding.exact = true;
        fax_ = std::make_unique<FaxDecoder>(BlockInput::pull, &input_, tiff.width, coding);
        break;
    }
    case FF_TIFPB: packBits_ = std::make_unique<PackBitsDecoder>(BlockInput::pull, &input_, false); break;
    case FF_TIFLZW: lzw_ = std::make_unique<LzwDecoder>(BlockInput::pull, &input_, LzwForm::Tiff, 8); break;
    default: break;
    }
}

void TiffReader::start_strip()
{
    const TiffPage &tiff = *tiff_;
    TiffPage::Strip strip = {0, 0};
    stripIsCut_ = tiff.lacksStrips;
    if (strip_ < tiff.strips.size()) {
        strip = tiff.strips[strip_++];
        stripIsCut_ = int64_t(strip.offset) + int64_t(strip.size) > int64_t(file_.limit());
        if (tiff.strips.size() == 1) // its length is often wrong, and not needed
            strip.size = file_.limit() - strip.offset;
    }
    input_.start(strip.offset, strip.size, tiff.fillOrder == 2);
    badLines_ = goodSinceBad_ = 0;
    if (fax_)
        fax_->restart();
    if (packBits_)
        packBits_->restart();
    if (lzw_)
        lzw_->restart();
}

bool TiffReader::read_line(uint8_t *out)
{
    if (other_) {
        other_->read_line(out);
        return true;
    }
    const TiffPage &tiff = *tiff_;
    if (jpeg_)
        return jpeg_->line(out);
    if (row_ == tiff.height) // of a plane
        row_ = 0;
    if (row_++ % tiff.rowsPerStrip == 0)
        start_strip();
    uint8_t *const line = line_.empty() ? out : line_.data();
    if (!decode(line)) {
        if (stripIsCut_)
            throw ZOV_IMF_READ;
        return false;
    }
    if (lzw_ && tiff.predictor == 2)
        undo_differences(line);
    if (tiff.bitsPerPixel == 32)
        rgb_of_inks(line, out, size_t(tiff.width));
    else if (tiff.bitsPerPixel == 2)
        widen_pairs(line, out, tiff.width, !tiff.palette);
    return true;
}

bool TiffReader::decode(uint8_t *out)
{
    if (fax_) {
        const ZOVERR code = fax_->line(out, row_ == tiff_->height);
        dataEnded_ = code == ZOV_IMG_NOTHING_FOUND;
        if (tiff_->format() == FF_TIFG4 && !dataEnded_)
            judge_followers(code == ZOV_OK);
        return code == ZOV_OK;
    }
    if (packBits_)
        return packBits_->line(out, lineBytes_);
    if (lzw_)
        return lzw_->read(out, lineBytes_) == lineBytes_;
    if (input_.read(out, lineBytes_) != lineBytes_)
        throw ZOV_IMF_READ;
    return true;
}

// Group 4 tells each line by the one above. A single bad line may be its writer's fault; with the second it is certain that
// the data is damaged, and that no line behind the first is what it was.
void TiffReader::judge_followers(bool good)
{
    if (!good && ++badLines_ == 2)
        lose(goodSinceBad_);
    else if (good && badLines_ == 1)
        ++goodSinceBad_;
    else if (good && badLines_ > 1)
        lose(1);
}

// Each byte was stored as its distance from the same colour of the pixel before.
void TiffReader::undo_differences(uint8_t *line) const
{
    const size_t sample = tiff_->planes ? 1 : tiff_->bitsPerPixel / 8;
    for (size_t i = sample; i < lineBytes_; ++i)
        line[i] = uint8_t(line[i] + line[i - sample]);
}
