// Editing TIFF files of many pages: all of it is appending a page and changing the links between directories.
//
// Copied pages keep their compressed data. Links are written in an order in which the file is readable at any moment.

#include "Ground/guard.h"
#include "IMF/formats.h"
#include "IMF/pages.h"
#include "IMF/tiff_writer.h"

namespace {

// Records a failure with the page and the file that it concerns.
ZOVERR recorded(ZOVERR code, int32_t page, const char *path) { return code ? ZovSetError(code, page, path) : code; }

TiffChain whole_chain(ByteFile &file)
{
    TiffChain chain(file);
    if (chain.broken)
        throw ZOV_IMF_READ;
    return chain;
}

// Refuses pages whose data means nothing without tags that the new directory has no place for.
void check_copy(const TiffPage &page, int32_t format)
{
    if (page.strips.size() != 1)
        throw ZOV_IMF_FORMAT;
    if (!page.sized || page.format() == FF_TIFLZW || (format != FF_KEEP && format != page.format()) ||
        page.photometric == TiffCmyk || !page.jpegTables.empty())
        throw ZOV_IMF_UNSUPPORTED;
}

void append_copy(ByteFile target, int32_t format, ByteFile source, int32_t number)
{
    if (detect_type(source) != FT_TIFF)
        throw ZOV_IMF_UNSUPPORTED;
    const TiffPage tiff(source, TiffChain(source), number);
    check_copy(tiff, format);
    PageToWrite page;
    page.width = tiff.width;
    page.height = tiff.height;
    page.bitsPerPixel = tiff.bitsPerPixel;
    page.xres = tiff.xres;
    page.yres = tiff.yres;
    page.format = tiff.format();
    page.append = true;
    page.palette = tiff.palette;
    const TiffOrigin origin = {tiff.photometric, tiff.fillOrder, tiff.t4Options, tiff.description, tiff.orientation};
    TiffWriter(std::move(target)).copy(page, origin, source, tiff.strips[0]);
}

void append_copy(const std::string &path, int32_t format, const std::string &source, int32_t number)
{
    PageTarget target(path, true);
    const bool isOneFile = path[0] == '*' && source == path; // in memory, where a file is open only once
    append_copy(target.file(), format, isOneFile ? target.file() : ByteFile(source, ZOV_READ), number);
    target.commit();
}

void move_last_page(const std::string &path, int32_t position)
{
    ByteFile file(path, ZOV_READ_WRITE);
    const TiffChain chain = whole_chain(file);
    const size_t pages = chain.directories.size(), place = size_t(position);
    if (position < 0 || place + 1 >= pages)
        return;
    const uint32_t last = chain.directories[pages - 1];
    chain.write_link(file, chain.links[pages - 1], 0);
    chain.write_link(file, chain.links[pages], chain.directories[place]);
    chain.write_link(file, chain.links[place], last);
}

void delete_page(const std::string &path, int32_t number)
{
    ByteFile file(path, ZOV_READ_WRITE);
    const TiffChain chain = whole_chain(file);
    if (number < 0 || size_t(number) >= chain.directories.size())
        throw ZOV_IMF_FORMAT;
    const size_t page = size_t(number);
    chain.write_link(file, chain.links[page], chain.read_link(file, chain.links[page + 1]));
}

// A page that is to be replaced must be there before anything is written.
void check_page(const std::string &path, int32_t number)
{
    ByteFile file(path, ZOV_READ);
    if (number < 0 || size_t(number) >= whole_chain(file).directories.size())
        throw ZOV_IMF_FORMAT;
}

// Copies the pages that can be reached into a new file, which then takes the place of the old one.
void pack(const std::string &path)
{
    const int32_t pages = open_reader(path, FT_DETECT)->page_count();
    if (!pages) {
        if (ZovRemove(path.c_str()))
            throw ZOV_IMF_WRITE;
        return;
    }
    PageTarget target(path, false);
    for (int32_t page = 0; page < pages; ++page)
        append_copy(target.file(), FF_KEEP, ByteFile(path, ZOV_READ), page);
    {
        ByteFile old(path, ZOV_READ);
        whole_chain(old); // pages behind a broken link would be lost
    }
    target.commit();
}

// `source` is the file that a failure concerns. Nobody else writes the edited one between the steps.
template <class Work>
ZOVERR edit(const char *path, int32_t page, const char *source, const Work &work)
{
    return recorded(guarded([&]() -> ZOVERR {
                        if (!source)
                            throw ZOV_NULL_POINTER;
                        const FileTurn turn(path ? path : "");
                        if (!turn)
                            throw ZOV_IMF_NO_FILE;
                        work();
                        return ZOV_OK;
                    }),
                    page, source);
}

void save_as_last(HIMG image, int32_t format, const char *path) { check_code(ImfSave(path, format, image, 1)); }

} // namespace

ZOVERR ImfAppendPage(const char *path, int32_t format, const char *source, int32_t sourcePage)
{
    return edit(path, sourcePage, source, [&] { append_copy(path ? path : "", format, source, sourcePage); });
}

ZOVERR ImfInsertPage(HIMG image, int32_t format, const char *path, int32_t position)
{
    return edit(path, position, path, [&] {
        save_as_last(image, format, path);
        move_last_page(path, position);
    });
}

ZOVERR ImfInsertPageCopy(const char *path, int32_t position, const char *source, int32_t sourcePage)
{
    return edit(path, sourcePage, source, [&] {
        append_copy(path ? path : "", FF_KEEP, source, sourcePage);
        move_last_page(path, position);
    });
}

// The new page takes the place of the old one, which then stands behind it and goes.
ZOVERR ImfUpdatePage(HIMG image, int32_t format, const char *path, int32_t page)
{
    return edit(path, page, path, [&] {
        check_page(path, page);
        save_as_last(image, format, path);
        move_last_page(path, page);
        delete_page(path, page + 1);
    });
}

ZOVERR ImfUpdatePageCopy(const char *path, int32_t page, const char *source, int32_t sourcePage)
{
    return edit(path, sourcePage, source, [&] {
        check_page(path ? path : "", page);
        append_copy(path, FF_KEEP, source, sourcePage);
        move_last_page(path, page);
        delete_page(path, page + 1);
    });
}

ZOVERR ImfDeletePage(const char *path, int32_t page)
{
    return edit(path, page, path, [&] { delete_page(path, page); });
}

ZOVERR ImfPackFile(const char *path)
{
    return edit(path, 0, path, [&] { pack(path); });
}
