// The module's entry, and the calls of its readers.

#include <exception>

#include "tiff_page.h"

namespace {

// Callers hold the base, and the functions here cast it back, so only objects from CreateMrcReader
// may be passed in. The file is null before open and after close.
struct Reader : MRCREADER {
    std::unique_ptr<TiffFile> file;
};

constexpr int32_t FAILED = -1;

// No exception leaves the module.
template <class Work>
int32_t guarded(MRCREADER *reader, Work work)
{
    // Without an open file the work is not run and the answer is FAILED, so the work itself may
    // rely on one.
    try {
        Reader &self = *static_cast<Reader *>(reader);
        return self.file ? work(*self.file) : FAILED;
    } catch (const std::exception &) {
        return FAILED;
    }
}

// Does without guarded(), which would refuse a reader that has no file yet. An earlier file is
// replaced only once the new one has been read, so a failure leaves it in place.
int32_t open(MRCREADER *reader, MRCSTREAM *stream, MRCDOCUMENT *document, uint32_t *)
{
    try {
        auto file = std::make_unique<TiffFile>(stream);
        document->pages = uint16_t(file->pages());
        static_cast<Reader *>(reader)->file = std::move(file);
        return 0;
    } catch (const std::exception &) {
        return FAILED;
    }
}

int32_t select_page(MRCREADER *reader, int32_t page)
{
    return guarded(reader, [&](TiffFile &file) { return file.select(page) ? 0 : FAILED; });
}

// Height comes before width here, as in begin_area.
int32_t get_size(MRCREADER *reader, int32_t *height, int32_t *width, int32_t *xres, int32_t *yres)
{
    return guarded(reader, [&](TiffFile &file) {
        *height = file.height();
        *width = file.width();
        *xres = file.resolution(TIFFTAG_XRESOLUTION);
        *yres = file.resolution(TIFFTAG_YRESOLUTION);
        return 0;
    });
}

// Type 0 gets 0, even if the file reports that type itself.
int32_t can_deliver(MRCREADER *reader, int32_t type)
{
    return guarded(reader, [&](TiffFile &file) { return type && file.type() == type ? 1 : 0; });
}

// Only the whole page at its own size is delivered, without cropping or scaling. For 600 by 800
// the area must be 0, 0, 600, 800, with right and bottom just past the last pixel.
int32_t begin_area(MRCREADER *reader, int32_t height, int32_t width, int32_t, int32_t, const RECT *area)
{
    return guarded(reader, [&](TiffFile &file) {
        const bool whole = area->left == 0 && area->top == 0 && area->right == width && area->bottom == height;
        return whole && width == file.width() && height == file.height() ? 0 : FAILED;
    });
}

int32_t read_line(MRCREADER *reader, uint8_t *line, int32_t, int32_t)
{
    return guarded(reader, [&](TiffFile &file) { return file.line(line) ? 0 : FAILED; });
}

// The reader itself stays and can open another file; release ends it.
int32_t close(MRCREADER *reader)
{
    static_cast<Reader *>(reader)->file.reset();
    return 0;
}

int32_t release(MRCREADER *reader)
{
    // Deleted as a Reader, so that a file still open is freed with it.
    delete static_cast<Reader *>(reader);
    return 0;
}

// The entries go by position, and several share a signature, so the compiler would not notice two
// that were exchanged. The empty ones keep the later ones in their places.
constexpr MRCREADERCALLS CALLS = {
    [](MRCREADER *) { return 1; },
    open,
    select_page,
    [](MRCREADER *, uint32_t *) { return 0; },
    get_size,
    [](MRCREADER *, int32_t kind) { return kind == 0 ? 1 : 0; },
    can_deliver,
    nullptr,
    nullptr,
    nullptr,
    [](MRCREADER *, int32_t kind, int32_t index) { return kind == 0 && index == 0 ? 1 : 0; },
    can_deliver, // the one type that there is needs no choice
    begin_area,
    [](MRCREADER *, int32_t) { return 0; },
    [](MRCREADER *, int32_t) { return 0; }, // lines come one at a time
    read_line,
    [](MRCREADER *) { return 0; },
    nullptr,
    close,
    release,
    [](MRCREADER *) { return 0; },
};

} // namespace

// Returns 1 for success, unlike open and its neighbours, which return 0. The caller then owns the
// reader and gives it back through the release call of the table; on failure the pointer is left
// untouched.
extern "C" __attribute__((visibility("default"))) int32_t CreateMrcReader(MRCREADER **reader)
{
    try {
        auto made = std::make_unique<Reader>();
        made->calls = &CALLS;
        *reader = made.release();
        return 1;
    } catch (const std::exception &) {
        return 0;
    }
}
