#include "IMF/tiff_writer.h"

#include <algorithm>

#include "Ground/guard.h"
#include "IMF/block_input.h"
#include "IMF/descriptions.h"
#include "IMF/formats.h"
#include "IMF/jpeg_sink.h"
#include "qvkit/kernels.h"

namespace {

constexpr uint32_t FIRST_DIRECTORY = 8;

uint16_t compression_of(int32_t format)
{
    switch (format) {
    case FF_TIFNO: return TiffPlain;
    case FF_TIFPB: return TiffPackBits;
    case FF_TIFHU: return TiffRuns;
    case FF_TIFG31:
    case FF_TIFG32: return TiffGroup3;
    case FF_TIFG4: return TiffGroup4;
    case FF_TIFLZW: return TiffLzw;
    case FF_TIFJPG: return TiffJpeg;
    default: throw ZOV_IMF_UNSUPPORTED;
    }
}

// A directory and the values that lie behind it, up to the data of the page. All sizes are known before the data is:
// the block is laid out once to learn its length and again when the numbers are complete.
class DirectoryBlock {
public:
    DirectoryBlock(uint32_t position, bool highFirst, uint16_t entries)
        : highFirst_(highFirst), position_(position), bytes_(2 + 12 * size_t(entries) + 4)
    {
        put16(0, entries);
    }

    void entry(TiffTag tag, TiffType type, uint32_t count, uint32_t value)
    {
        put16(next_, tag);
        put16(next_ + 2, type);
        put32(next_ + 4, count);
        if (type == TiffShort && count == 1)
            put16(next_ + 8, value);
        else
            put32(next_ + 8, value);
        next_ += 12;
    }
    // A number that old readers expect in 16 bits.
    void size_entry(TiffTag tag, uint32_t value) { entry(tag, value > UINT16_MAX ? TiffLong : TiffShort, 1, value); }
    void text_entry(TiffTag tag, const std::string &text)
    {
        const size_t length = text.size() + 1;
        entry(tag, TiffAscii, uint32_t(length), length > 4 ? end() : 0);
        if (length > 4)
            bytes_.insert(bytes_.end(), text.c_str(), text.c_str() + length);
        else
            std::copy_n(text.c_str(), length, bytes_.begin() + ptrdiff_t(next_) - 4);
    }

    // Where the next value behind the directory will lie.
    uint32_t end() const { return position_ + uint32_t(bytes_.size()); }
    void value16(uint32_t value)
    {
        bytes_.resize(bytes_.size() + 2);
        put16(bytes_.size() - 2, value);
    }
    void value32(uint32_t value)
    {
        bytes_.resize(bytes_.size() + 4);
        put32(bytes_.size() - 4, value);
    }

    const std::vector<uint8_t> &bytes() const { return bytes_; }

private:
    void put16(size_t at, uint32_t value) { (highFirst_ ? put_high16 : put_low16)(&bytes_[at], value); }
    void put32(size_t at, uint32_t value) { (highFirst_ ? put_high32 : put_low32)(&bytes_[at], value); }

    const bool highFirst_;
    const uint32_t position_;
    std::vector<uint8_t> bytes_;
    size_t next_ = 2; // entry
};

} // namespace

TiffWriter::TiffWriter(ByteFile file) : ImageWriter(std::move(file)) {}
TiffWriter::~TiffWriter() = default;

void TiffWriter::start(const PageToWrite &page)
{
    if (page.bitsPerPixel > 1 && page.format != FF_TIFNO && page.format != FF_TIFPB && page.format != FF_TIFLZW &&
        page.format != FF_TIFJPG)
        throw ZOV_IMF_UNSUPPORTED;
    const bool color = page.bitsPerPixel == 24;
    const bool jpeg = page.format == FF_TIFJPG;
    TiffOrigin origin = {BlackIsZero, 1, page.format == FF_TIFG32 ? 5u : 4u, new_page_description()};
    if (jpeg && (color || page.palette))
        origin.photometric = TiffYcc;
    else if (color || page.palette)
        origin.photometric = color ? TiffRgb : TiffPalette;
    else if (page.bitsPerPixel == 1)
        origin.photometric = page.photometric;
    place(page, origin);
    lines_ = 0;
    start_coder(page);
}

// Finds the place of the new page.
void TiffWriter::place(const PageToWrite &page, TiffOrigin origin)
{
    page_ = page;
    origin_ = std::move(origin);
    if (page.format == FF_TIFJPG && page.palette) { // written in colour
        page_.bitsPerPixel = 24;
        page_.palette.reset();
    } else if (page.format == FF_TIFJPG && page.bitsPerPixel == 4) {
        page_.bitsPerPixel = 8; // as the coder widens it
    }
    const uint32_t end = file_.size();
    chain_.reset();
    if (end) {
        if (!page.append)
            throw ZOV_IMF_NOT_EMPTY;
        chain_ = std::make_unique<TiffChain>(file_);
        if (chain_->broken)
            throw ZOV_IMF_READ;
    }
    directory_ = end ? end : FIRST_DIRECTORY;
    number_ = chain_ ? int32_t(chain_->directories.size()) : 0;
    output_.start(directory_ + uint32_t(directory(0).size()));
}

void TiffWriter::start_coder(const PageToWrite &page)
{
    fax_.reset();
    lzw_.reset();
    jpeg_.reset();
    switch (page.format) {
    case FF_TIFHU:
    case FF_TIFG31:
    case FF_TIFG32:
    case FF_TIFG4:
        fax_ = std::make_unique<CG3G4>();
        check_code(fax_->EncodeInit(BlockOutput::push, &output_, page.width, page.format));
        break;
    case FF_TIFPB: packed_.resize(page_.line_bytes() + page_.line_bytes() / 64 + 2); break;
    case FF_TIFLZW: lzw_ = std::make_unique<LzwEncoder>(BlockOutput::push, &output_, LzwForm::Tiff, 8); break;
    case FF_TIFJPG:
        jpeg_ = std::make_unique<JpegSink>(output_);
        jpeg_->start(page);
        break;
    default: break;
    }
}

void TiffWriter::line(const uint8_t *pixels)
{
    const size_t bytes = page_.line_bytes();
    bool written = true;
    if (fax_)
        written = fax_->EncodeBuffer(pixels) == ZOV_OK;
    else if (lzw_)
        written = lzw_->write(pixels, bytes);
    else if (jpeg_)
        jpeg_->line(pixels);
    else if (page_.format == FF_TIFPB)
        output_.write(packed_.data(), size_t(PackBitsLine(pixels, packed_.data(), int32_t(bytes))));
    else
        output_.write(pixels, bytes);
    if (!written)
        throw ZOV_IMF_WRITE;
    ++lines_;
}

void TiffWriter::finish()
{
    if ((fax_ && fax_->EncodeEnd(nullptr)) || (lzw_ && !lzw_->finish()))
        throw ZOV_IMF_WRITE;
    if (jpeg_)
        jpeg_->finish();
    if (lines_)
        page_.height = lines_; // hosts may not know it before the last line
    link_page();
}

void TiffWriter::copy(const PageToWrite &page, const TiffOrigin &origin, ByteFile &source, TiffPage::Strip strip)
{
    place(page, origin);
    lines_ = page.height;
    BlockInput input(source);
    // The limit is that of the source before this copy, which may go to the same file.
    input.start(strip.offset, std::min(strip.size, source.limit() - strip.offset));
    std::vector<uint8_t> block(65536);
    while (const size_t size = input.read(block.data(), block.size()))
        output_.write(block.data(), size);
    if (output_.written() + 1 < strip.size)
        throw ZOV_IMF_WRITE;
    link_page();
}

std::vector<uint8_t> TiffWriter::directory(uint32_t dataSize) const
{
    const PageToWrite &page = page_;
    const bool color = page.bitsPerPixel == 24;
    const bool isTurned = origin_.orientation != 1;
    const std::string &text = origin_.description;
    const auto entries = uint16_t(14 + isTurned + !text.empty() + !!page.palette);
    DirectoryBlock block(directory_, chain_ && chain_->highFirst, entries);

    const uint32_t depths = block.end(), resolutions = depths + (color ? 6 : 0);
    if (color)
        for (int i = 0; i < 3; ++i)
            block.value16(8);
    for (const int32_t dots : {page.xres, page.yres}) {
        block.value32(uint32_t(dots));
        block.value32(1);
    }
    // The text and the colours come next, then the data.
    const uint32_t textSize = text.size() > 3 ? uint32_t(text.size()) + 1 : 0;
    const uint32_t colors = page.palette ? 1u << page.bitsPerPixel : 0;
    const uint32_t data = block.end() + textSize + 3 * 2 * colors;

    block.entry(TagSubfileType, TiffLong, 1, 0);
    block.size_entry(TagWidth, uint32_t(page.width));
    block.size_entry(TagHeight, uint32_t(page.height));
    block.entry(TagBitsPerSample, TiffShort, color ? 3 : 1, color ? depths : page.bitsPerPixel);
    block.entry(TagCompression, TiffShort, 1, compression_of(page.format));
    block.entry(TagPhotometric, TiffShort, 1, origin_.photometric);
    block.entry(TagFillOrder, TiffShort, 1, origin_.fillOrder);
    block.entry(TagStripOffsets, TiffLong, 1, data);
    if (isTurned)
        block.entry(TagOrientation, TiffShort, 1, origin_.orientation);
    block.entry(TagSamplesPerPixel, TiffShort, 1, color ? 3 : 1);
    block.size_entry(TagRowsPerStrip, uint32_t(lines_));
    block.entry(TagStripByteCounts, TiffLong, 1, dataSize);
    block.entry(TagXResolution, TiffRational, 1, resolutions);
    block.entry(TagYResolution, TiffRational, 1, resolutions + 8);
    block.entry(TagT4Options, TiffLong, 1, origin_.t4Options);
    if (!text.empty())
        block.text_entry(TagDescription, text);
    if (colors) {
        block.entry(TagColorMap, TiffShort, 3 * colors, block.end());
        for (size_t channel = 0; channel < 3; ++channel)
            for (size_t i = 0; i < colors; ++i)
                block.value16(uint32_t((*page.palette)[3 * i + channel]) << 8);
    }
    return block.bytes();
}

// The page is complete: its directory, then the link to it, which makes it part of the file.
void TiffWriter::link_page()
{
    output_.flush();
    const std::vector<uint8_t> block = directory(output_.written());
    file_.seek(directory_);
    file_.write(block.data(), block.size());
    if (chain_) {
        chain_->write_link(file_, chain_->links.back(), directory_);
    } else {
        uint8_t head[8] = {'I', 'I', 42, 0};
        put_low32(head + 4, directory_);
        file_.seek(0);
        file_.write(head, sizeof head);
    }
}
