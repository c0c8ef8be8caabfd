#include "IMF/pdf_file.h"

#include <algorithm>
#include <cstring>

#include "Ground/stop_point.h"
#include "Ground/thread_settings.h"
#include "zovcore.h"

namespace {

constexpr int32_t PIECE = 256; // lines that are fetched together

// Takes the size of a page, and the lines of a part of it when there is room for them.
struct Sink : PDFPAGESINK {
    uint8_t *to = nullptr;
    size_t lineBytes = 0;
    int32_t lines = 0;
};

Sink &own(PDFPAGESINK *sink) { return *static_cast<Sink *>(sink); }

int32_t start(PDFPAGESINK *sink, int32_t) { return own(sink).to != nullptr; }
int32_t take_line(PDFPAGESINK *base, const uint8_t *line)
{
    Sink &sink = own(base);
    std::memcpy(sink.to, line, sink.lineBytes);
    sink.to += sink.lineBytes;
    return --sink.lines > 0;
}
int32_t stop(PDFPAGESINK *) { return 1; }

constexpr PDFSINKCALLS CALLS = {start, take_line, stop};

int32_t ask_to_stop() { return stop_requested(); }

void draw(const std::string &path, int32_t page, int32_t samples, Sink &sink, int32_t top, int32_t lines)
{
    const PdfEntries &pdf = pdf_entries();
    sink.calls = &CALLS;
    CALLBACK_BLOCK callbacks{};
    callbacks.sink = &sink;
    callbacks.stop = ask_to_stop;
    pdf.drawInit(&callbacks);
    const std::string number = std::to_string(page + 1);
    const char *const resolution = ZovGetThreadSettings()->keepsScans ? "/r=0" : "/r=300";
    for (const std::string &argument :
         {path, std::string(resolution), std::string(samples == 1 ? "/gray" : "/rgb"), "/from=" + number,
          "/to=" + number, "/top=" + std::to_string(top), "/lines=" + std::to_string(lines)})
        pdf.drawArgument(argument.c_str());
    const int32_t code = pdf.drawDo();
    stop_point();
    if (code)
        throw tagZOVERR(code);
}

// Eight pixels to a byte; false when the line has other shades or colours.
template <size_t SAMPLES>
bool pack_black_and_white(const uint8_t *line, size_t width, uint8_t *bits)
{
    unsigned others = 0;
    for (size_t x = 0; x < width; x += 8) {
        unsigned byte = 0;
        for (size_t i = 0; i < 8; ++i) {
            const uint8_t *pixel = line + SAMPLES * std::min(x + i, width - 1);
            const unsigned black = ~unsigned(pixel[0]) & 1, shade = black - 1;
            for (size_t k = 0; k < SAMPLES; ++k)
                others |= pixel[k] ^ shade;
            byte = byte << 1 | (x + i < width ? black : 0);
        }
        *bits++ = uint8_t(byte);
    }
    return !(others & 0xFF);
}

} // namespace

PdfReader::PdfReader(ByteFile file, const std::string &path)
    : ImageReader(std::move(file), FT_PDF), source_(file_, path), path_(source_.name())
{
}

PdfReader::~PdfReader() = default;

int32_t PdfReader::count_pages()
{
    ZovTrace(TRACE_LINE, "---IMF--- PagesInPdf be\n");
    ZovTrace(TRACE_LINE, "---IMF--- PdfInit be\n");
    const PdfEntries &pdf = pdf_entries();
    ZovTrace(TRACE_LINE, "---IMF--- PdfInit ki\n");
    document_ = std::make_unique<PdfDocument>(path_);
    uint32_t count = 0;
    const int32_t code = pdf.getPageCount(path_.c_str(), &count);
    ZovTrace(TRACE_LINE, "---IMF--- PagesInPdf ki\n");
    if (code)
        throw tagZOVERR(code);
    return int32_t(std::min<uint32_t>(count, INT32_MAX));
}

void PdfReader::read_header(int32_t number, Page &page)
{
    ZovTrace(TRACE_LINE, "---IMF--- LoadImageHeader be\n");
    Sink sink{};
    samples_ = 3;
    draw(path_, number, samples_, sink, 0, 0);
    page.width = sink.width;
    page.height = sink.height;
    page.bitsPerPixel = uint16_t(sink.samples * sink.sampleBits);
    page.xres = sink.resolution / std::max(sink.divisor, 1);
    page.yres = sink.resolutionDown / std::max(sink.divisor, 1);
    page.format = FF_PDF;
    page.drawn = true;
    number_ = number;
    next_ = pieceStart_ = pieceEnd_ = 0;
    ZovTrace(TRACE_LINE, "---IMF--- LoadImageHeader ki\n");
}

void PdfReader::fetch_piece(int32_t first)
{
    const size_t lineBytes = size_t(page().width * samples_);
    const int32_t lines = std::min(PIECE, page().height - first);
    piece_.resize(lineBytes * PIECE);
    Sink sink{};
    sink.to = piece_.data();
    sink.lineBytes = lineBytes;
    sink.lines = lines;
    pieceStart_ = pieceEnd_ = first;
    draw(path_, number_, samples_, sink, first, lines);
    if (sink.lines > 0)
        throw ZOV_IMF_LINE;
    pieceEnd_ = first + lines;
}

bool PdfReader::lower_depth(Page &header)
{
    const size_t width = size_t(header.width), packed = (width + 7) / 8;
    const bool isGrey = ZovGetThreadSettings()->conversion == IMG_CONV_GRAY;
    samples_ = isGrey ? 1 : 3;
    header.bitsPerPixel = uint16_t(8 * samples_);
    const auto pack = isGrey ? pack_black_and_white<1> : pack_black_and_white<3>;
    std::vector<uint8_t> bits;
    for (int32_t y = 0; y < header.height; ++y) {
        if (y == pieceEnd_) {
            fetch_piece(y);
            bits.resize(packed * size_t(pieceEnd_));
        }
        if (!pack(&piece_[size_t(y - pieceStart_) * size_t(samples_) * width], width, &bits[size_t(y) * packed])) {
            if (pieceStart_ > 0)
                pieceStart_ = pieceEnd_ = 0; // from the top again
            return isGrey;                   // a third of the depth
        }
    }
    piece_ = std::move(bits);
    pieceStart_ = 0;
    header.bitsPerPixel = 1;
    return true;
}

bool PdfReader::read_line(uint8_t *out)
{
    if (next_ == pieceEnd_)
        fetch_piece(next_);
    const size_t lineBytes = size_t(page().lineBytes);
    std::memcpy(out, &piece_[size_t(next_++ - pieceStart_) * lineBytes], lineBytes);
    return true;
}
