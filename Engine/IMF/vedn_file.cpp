#include "IMF/vedn_file.h"

#include "IMF/formats.h"
#include "IMF/tiff_page.h"

namespace {

struct TypeDepth {
    int32_t type;
    uint16_t bits;
};
constexpr TypeDepth TYPES[] = {
    {MRC_COLOR, 24}, {MRC_PALETTE8, 8}, {MRC_GREY8, 8}, {MRC_GREY4, 4}, {MRC_BLACK_WHITE, 1}};

void check(int32_t answer)
{
    if (answer < 0)
        throw ZOV_IMF_FORMAT;
}

} // namespace

MrcDocument::MrcDocument(ByteFile &file)
{
    static constexpr MRCSTREAMCALLS CALLS = {
        [](MRCSTREAM *stream, void *buffer, uint32_t size) -> uint32_t {
            Stream &self = *static_cast<Stream *>(stream);
            try {
                self.file->seek(self.position);
                const auto got = uint32_t(self.file->read_some(buffer, size));
                self.position += got;
                return got;
            } catch (...) { // nothing may be thrown through the module
                return 0;
            }
        },
        [](MRCSTREAM *, const void *, uint32_t) -> uint32_t { return 0; },
        [](MRCSTREAM *stream, uint32_t position) { return static_cast<Stream *>(stream)->position = position; },
        [](MRCSTREAM *stream) { return static_cast<Stream *>(stream)->file->limit(); },
    };
    stream_.calls = &CALLS;
    stream_.file = &file;
    file.limit(); // known from here on, so that asking for it cannot fail

    MRC_CREATE_FN *create = nullptr;
    if (module_.bind("QVMrc.so", {{"CreateMrcReader", &create}}) != FormatModule::BOUND)
        throw ZOV_IMF_UNSUPPORTED;
    if (!create(&reader_))
        throw ZOV_IMF_READ;
    MRCDOCUMENT document = {};
    uint32_t unused = 0;
    if (!reader_->calls->Start(reader_) || reader_->calls->Open(reader_, &stream_, &document, &unused)) {
        reader_->calls->Release(reader_);
        throw ZOV_IMF_READ;
    }
    reader_->calls->AfterOpen(reader_, &unused);
    pages_ = document.pages;
}

MrcDocument::~MrcDocument()
{
    reader_->calls->Close(reader_);
    reader_->calls->Release(reader_);
}

void MrcDocument::read_header(const TiffChain &chain, int32_t number, Page &page)
{
    if (number >= pages_ || size_t(number) >= chain.directories.size())
        throw ZOV_IMF_READ; // it counts, but the file ends before it does
    const TiffDirectory directory(*stream_.file, chain.highFirst, chain.directories[size_t(number)]);
    if (directory.value(TagCompression, TiffPlain) == TiffLzw && !imf::lzwAllowed)
        throw ZOV_IMF_UNSUPPORTED;

    const MRCREADERCALLS &calls = *reader_->calls;
    page_ = number;
    started_ = false;
    calls.Reset(reader_);
    if (calls.SelectPage(reader_, number) < 0 ||
        calls.GetSize(reader_, &page.height, &page.width, &page.xres, &page.yres) < 0)
        throw ZOV_IMF_READ;
    height_ = page.height;
    for (const TypeDepth &candidate : TYPES) {
        if (calls.CanDeliver(reader_, candidate.type) < 1)
            continue;
        calls.SelectType(reader_, candidate.type);
        page.bitsPerPixel = candidate.bits;
        page.format = FF_VEDN;
        return;
    }
    throw ZOV_IMF_UNSUPPORTED;
}

void MrcDocument::start_lines()
{
    const MRCREADERCALLS &calls = *reader_->calls;
    calls.Reset(reader_);
    check(calls.SelectPage(reader_, page_));
    bool taken = calls.CountItems(reader_, 0) == 1 && calls.TakeItem(reader_, 0, 0) > 0;
    taken = taken || (calls.CountItems(reader_, 1) > 0 && calls.TakeItem(reader_, 1, -1) > 0);
    taken = taken || (calls.CountItems(reader_, 2) == 1 && calls.TakeItem(reader_, 2, 0) > 0);
    for (int32_t i = 0, count = calls.CountItems(reader_, 4); i < count && !taken; ++i)
        taken = calls.TakeItem(reader_, 4, i) > 0;

    int32_t height = 0, width = 0, xres = 0, yres = 0;
    check(calls.GetSize(reader_, &height, &width, &xres, &yres));
    for (const TypeDepth &candidate : TYPES) {
        if (calls.CanDeliver(reader_, candidate.type) < 1)
            continue;
        const RECT whole = {0, 0, width, height};
        calls.SelectType(reader_, candidate.type);
        check(calls.BeginArea(reader_, height, width, xres, yres, &whole));
        check(calls.SetOption(reader_, 7));
        check(calls.SetStride(reader_, int32_t((int64_t(width) * candidate.bits + 31) / 32 * 4)));
        line_ = 0;
        started_ = true;
        return;
    }
    throw ZOV_IMF_FORMAT;
}

void MrcDocument::read_line(uint8_t *out)
{
    if (!started_)
        start_lines();
    const int32_t answer = reader_->calls->ReadLine(reader_, out, 0, 1);
    if (++line_ == height_)
        reader_->calls->EndArea(reader_);
    check(answer);
}

int32_t VednReader::count_pages()
{
    chain_ = std::make_unique<TiffChain>(file_);
    return int32_t(chain_->directories.size()) + chain_->cut;
}

void VednReader::read_header(int32_t number, Page &page)
{
    if (!document_)
        document_ = std::make_unique<MrcDocument>(file_);
    document_->read_header(*chain_, number, page);
}

bool VednReader::read_line(uint8_t *out)
{
    document_->read_line(out);
    return true;
}
