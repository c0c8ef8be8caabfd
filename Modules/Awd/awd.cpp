// Raw Group 3 files, which fax programs keep: line ends, each followed by its line, and six line ends behind every page.
//
// Neither size nor resolution nor coding stands in the file. Lines may be coded each by itself or by the one before, with
// a bit behind the line end that tells, and the first bit may be the highest or the lowest of a byte: what decodes is right. The width is the fax width to which the first lines decode, and a page
// of few lines was sent in the coarse resolution.

#include <algorithm>
#include <exception>
#include <memory>
#include <vector>

#include "awdmodule.h"
#include "qvkit/codecs.h"
#include "zovfile.h"

namespace {

constexpr int ZEROS_OF_LINE_END = 11;
constexpr int32_t WIDTHS[] = {1728, 2048, 2432};
constexpr int32_t ACROSS = 204, FINE = 196, COARSE = 98, FEWEST_FINE_LINES = 1450;
constexpr uint32_t LARGEST_FILE = 1u << 26;
constexpr int32_t LOOKED_AT = 64; // lines, to find out how they are coded

uint8_t turned(uint8_t byte)
{
    unsigned other = 0;
    for (int bit = 0; bit < 8; ++bit)
        other |= (byte >> bit & 1u) << (7 - bit);
    return uint8_t(other);
}

struct FaxPage {
    size_t start = 0, end = 0; // bits
    int32_t lines = 0;
};

} // namespace

struct tagFAXDOCUMENT {
    std::vector<uint8_t> bytes;
    std::vector<FaxPage> pages;
    int32_t width = 0;
    bool twoDimensional = false;
    bool isEnded = false; // the last page has its end mark
    bool isCut = false;   // the last page is not all that there was

    std::vector<uint8_t> data; // of the page that is being read
    size_t next = 0;
    int32_t linesLeft = 0;
    bool isLastPage = false;
    std::unique_ptr<CG3G4> decoder;

    static int32_t pull(void *document, uint8_t *buffer, int32_t size) noexcept
    {
        auto &self = *static_cast<tagFAXDOCUMENT *>(document);
        const size_t count = std::min(size_t(size), self.data.size() - self.next);
        std::copy_n(self.data.begin() + ptrdiff_t(self.next), count, buffer);
        self.next += count;
        return int32_t(count);
    }

    // A single line end too many is damage; more of them part two pages.
    void find_pages()
    {
        struct LineEnd {
            size_t start, end;
        };
        std::vector<LineEnd> ends;
        size_t zeros = 0;
        const size_t bits = bytes.size() * 8;
        pages.clear();
        for (size_t bit = 0; bit < bits; ++bit) {
            if (!(bytes[bit / 8] >> (~bit & 7) & 1)) {
                ++zeros;
                continue;
            }
            if (zeros >= ZEROS_OF_LINE_END) {
                const size_t start = bit - zeros;
                bit += twoDimensional;
                ends.push_back({start, std::min(bit + 1, bits)});
            }
            zeros = 0;
        }
        if (bits > (ends.empty() ? 0 : ends.back().end) + zeros) // the last page was cut off
            ends.push_back({bits, bits});
        int empty = 2;
        for (size_t i = 0; i + 1 < ends.size(); ++i) {
            if (ends[i + 1].start == ends[i].end) {
                ++empty;
                continue;
            }
            if (empty >= 2)
                pages.push_back({ends[i].start, 0, 0});
            pages.back().end = ends[i + 1].end;
            ++pages.back().lines;
            empty = 0;
        }
        isEnded = empty > 0;
    }

    void start(const FaxPage &page, int32_t pageWidth, int32_t tolerated)
    {
        data.assign(bytes.begin() + ptrdiff_t(page.start / 8), bytes.begin() + ptrdiff_t((page.end + 7) / 8));
        data[0] &= uint8_t(0xFF >> page.start % 8); // what is left of the page before
        next = 0;
        linesLeft = page.lines;
        decoder = std::make_unique<CG3G4>();
        decoder->DecodeInit2(pull, this, pageWidth, twoDimensional, 1, 0, 0, tolerated);
    }

    // How many lines at the beginning of the first page mean something in this width.
    int32_t readable_lines(int32_t pageWidth)
    {
        constexpr int32_t FEWEST = 8;
        if (pages.empty())
            return 0;
        std::vector<uint8_t> line(size_t(pageWidth) / 8 + 8);
        start(pages[0], pageWidth, 0);
        int32_t good = 0;
        while (good < std::min(LOOKED_AT, pages[0].lines) && decoder->DecodeBuffer(line.data()) == ZOV_OK)
            ++good;
        return good < FEWEST ? 0 : good;
    }

    // Of all ways to read the file the one that gives most lines: a few decode by chance. False when none gives any.
    bool find_coding()
    {
        struct {
            int32_t lines = 0, width = 0;
            bool lowFirst = false, twoDimensional = false;
        } best;
        const auto is_sure = [&] { return best.lines && best.lines == std::min(LOOKED_AT, pages[0].lines); };
        for (const int way : {0, 1, 2, 3}) {
            if (way == 2)
                turn_bytes();
            twoDimensional = way & 1;
            find_pages();
            for (const int32_t fax : WIDTHS)
                if (const int32_t lines = readable_lines(fax); lines > best.lines)
                    best = {lines, fax, way >= 2, twoDimensional};
            width = best.width;
            if (is_sure())
                return true;
        }
        if (!best.lowFirst)
            turn_bytes();
        twoDimensional = best.twoDimensional;
        find_pages();
        return best.lines != 0;
    }

    // Some programs write no end mark behind a page. Then a last line that is not whole tells that the file was cut short.
    void find_cut()
    {
        if (isEnded)
            return;
        std::vector<uint8_t> line(size_t(width) / 8 + 8);
        start(pages.back(), width, 0);
        while (linesLeft-- > 0)
            isCut = decoder->DecodeBuffer(line.data()) != ZOV_OK;
        isCut = isCut || pages.size() > 1; // the others have theirs
    }

    void turn_bytes()
    {
        for (uint8_t &byte : bytes)
            byte = turned(byte);
    }
};

namespace {

template <class Work>
int32_t guarded(Work work)
{
    try {
        return work();
    } catch (const std::bad_alloc &) {
        return ZOV_IMF_SIZE;
    } catch (const std::exception &) {
        return ZOV_IMF_READ;
    }
}

// Most files that are asked about are none; their first bytes say so.
int32_t read_file(const char *path, std::vector<uint8_t> &bytes)
{
    constexpr uint32_t HEAD = 1024;
    uint32_t file = 0, size = 0, done = 0;
    if (ZovOpen(path, ZOV_READ, &file) != ZOV_OK)
        return ZOV_IMF_NO_FILE;
    const std::unique_ptr<uint32_t, void (*)(uint32_t *)> closing(&file, [](uint32_t *handle) { ZovClose(*handle); });
    if (ZovGetFileSize(file, &size) != ZOV_OK || size < 16 || size > LARGEST_FILE)
        return ZOV_IMF_FORMAT;
    bytes.resize(std::min(size, HEAD));
    if (ZovRead(file, bytes.data(), uint32_t(bytes.size()), &done) != ZOV_OK || done != bytes.size())
        return ZOV_IMF_READ;
    const auto first = std::find_if(bytes.begin(), bytes.end(), [](uint8_t byte) { return byte != 0; });
    if (first == bytes.begin() || first == bytes.end())
        return ZOV_IMF_FORMAT;
    if (first == bytes.begin() + 1 && std::min(*first, turned(*first)) >= 32)
        return ZOV_IMF_FORMAT;
    bytes.resize(size);
    if (size > done) {
        const uint32_t rest = size - done;
        if (ZovRead(file, bytes.data() + done, rest, &done) != ZOV_OK || done != rest)
            return ZOV_IMF_READ;
    }
    return ZOV_OK;
}

} // namespace

#define ENTRY extern "C" __attribute__((visibility("default"))) int32_t

ENTRY AwdInit() { return ZOV_OK; }
ENTRY AwdQuit() { return ZOV_OK; }

ENTRY AwdOpen(const char *path, HFAXDOC *document)
{
    return guarded([&]() -> int32_t {
        auto opened = std::make_unique<tagFAXDOCUMENT>();
        if (const int32_t code = read_file(path, opened->bytes))
            return code;
        if (!opened->find_coding())
            return ZOV_IMF_FORMAT;
        opened->find_cut();
        *document = opened.release();
        return ZOV_OK;
    });
}

ENTRY AwdClose(HFAXDOC document)
{
    delete document;
    return ZOV_OK;
}

ENTRY AwdGetPageCount(HFAXDOC document, int32_t *pages)
{
    *pages = int32_t(document->pages.size());
    return ZOV_OK;
}

ENTRY AwdGetPageInfo(HFAXDOC document, int32_t page, IMF_HEADER *header, int32_t *format)
{
    if (page < 0 || size_t(page) >= document->pages.size())
        return ZOV_IMF_PAGE;
    const int32_t lines = document->pages[size_t(page)].lines;
    *header = {nullptr, document->width, lines, document->width / 8, ACROSS, lines < FEWEST_FINE_LINES ? COARSE : FINE,
               1};
    *format = FF_AWD;
    return ZOV_OK;
}

ENTRY AwdLoadHeader(HFAXDOC document, int32_t page, IMF_HEADER *header)
{
    int32_t format = 0;
    if (const int32_t code = AwdGetPageInfo(document, page, header, &format))
        return code;
    return guarded([&] {
        const FaxPage &chosen = document->pages[size_t(page)];
        document->start(chosen, document->width, chosen.lines);
        document->isLastPage = size_t(page) + 1 == document->pages.size();
        return ZOV_OK;
    });
}

ENTRY AwdLoadLine(HFAXDOC document, uint8_t *line)
{
    if (!document->decoder || document->linesLeft <= 0)
        return ZOV_IMF_LINE;
    --document->linesLeft;
    if (document->linesLeft == 0 && document->isCut && document->isLastPage)
        return ZOV_IMF_READ;
    // Damage can hide a line end, so that the data is over before the last line.
    return guarded([&]() -> int32_t { return document->decoder->DecodeBuffer(line) ? ZOV_IMF_LINE : ZOV_OK; });
}

ENTRY AwdLoadBody(HFAXDOC document, uint8_t *lines)
{
    for (; document->linesLeft > 0; lines += document->width / 8)
        if (const int32_t code = AwdLoadLine(document, lines))
            return code;
    return ZOV_OK;
}
