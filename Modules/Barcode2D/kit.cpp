// The kit for two-dimensional bar codes: PDF417, Data Matrix, QR and Aztec, over Modules/Codes. engine_abi.h tells what its
// entries take.
//
// Codes are looked for in the image as it is; unless speed counts most, then in one of half the size, where the bars of
// slanting PDF417 codes have fewer steps, and among the square blobs (squares.h).
#include <algorithm>
#include <cstring>
#include <map>
#include <mutex>
#include <new>
#include <string>
#include <vector>

#include "Platform/locks.h"
#include "chr.h"
#include "codes.h"
#include "engine_abi.h"
#include "pix.h"
#include "rects.h"
#include "squares.h"
#include "utf8.h"

// Gives each entry in the list C linkage and exports it. The definitions below take this over from
// the declaration, but only while their parameters agree with the list; otherwise they would be
// other, C++ functions.
#define DECLARE(result, name, arguments) extern "C" QV_EXPORT result name arguments;
FCS_ENTRIES(DECLARE)

namespace {

// The host gets these as plain numbers from 0 on, so their order must stay.
enum Answer : int32_t { DONE, NO_IMAGE, NO_FILE, BAD_ARGUMENT, TOO_SMALL, OUT_OF_MEMORY };

struct Code {
    std::string data; // Windows-1252
    RECT place;
};

// read and damaged hold the result of the last FcsReadBarCodes, from which FcsGetBarCodeData
// serves by number. Loading again empties them.
struct WorkImage {
    BlackWhite page;
    std::vector<RECT> blobs; // large ones
    std::vector<Code> read, damaged;
};

// What holds until FcsSetBarCodeMetrics is called: turned codes are sought too, the search is
// thorough, and no specks are removed.
struct Metrics {
    int orientation = 5, quality = 1, specks = 0;
};

// The mutex guards both the images and the metrics.
struct Kit {
    platform::Mutex mutex;
    std::map<std::string, WorkImage> images;
    Metrics metrics;
};

Kit &kit()
{
    alignas(Kit) static char room[sizeof(Kit)]; // never destroyed: a thread may still read when the process ends
    static Kit &all = *new (room) Kit;
    return all;
}

// Runs the work on a named image. The mutex is held until the work is done, so it may read the
// metrics without locking, and calls for other images wait. Any standard exception from the work
// is answered as lack of memory.
template <class Work>
int32_t with_image(const char *name, Work &&work)
{
    if (!name)
        return BAD_ARGUMENT;
    std::lock_guard lock(kit().mutex);
    const auto image = kit().images.find(name);
    if (image == kit().images.end())
        return NO_IMAGE;
    try {
        return work(image->second);
    } catch (const std::exception &) {
        return OUT_OF_MEMORY;
    }
}

// The image must have one bit per pixel, where a set bit is black.
BlackWhite pixels_of(Pix *pix)
{
    BlackWhite page;
    pixGetDimensions(pix, &page.width, &page.height, nullptr);
    page.pixels.resize(size_t(page.width) * size_t(page.height));
    for (int y = 0; y < page.height; ++y) {
        // Lines are padded to whole 32-bit words, so a line is found by words per line, not by the
        // width.
        const l_uint32 *line = pixGetData(pix) + size_t(y) * size_t(pixGetWpl(pix));
        uint8_t *to = &page.pixels[size_t(y) * size_t(page.width)];
        for (int x = 0; x < page.width; ++x)
            to[x] = GET_DATA_BIT(line, x) ? 0 : 255;
    }
    return page;
}

// Dots that lie close to each other belong together.
std::vector<RECT> blobs_of(Pix *pix)
{
    constexpr int USUAL = 300;
    // At 300 dots per inch the gap is 18 | 1 = 19, odd so that the brick has a middle, and a blob
    // must measure at least 37 pixels both ways.
    const int resolution = pixGetXRes(pix) > 0 ? pixGetXRes(pix) : USUAL, gap = resolution / 16 | 1,
              least = resolution / 8;
    std::vector<RECT> rects;
    const PixPtr closed(pixCloseSafeBrick(nullptr, pix, gap, gap));
    Boxa *boxes = closed ? pixConnCompBB(closed.get(), 8) : nullptr;
    for (int i = 0; boxes && i < boxes->n; ++i)
        if (const Box &box = *boxes->box[i]; box.w >= least && box.h >= least)
            rects.push_back({box.x, box.y, box.x + box.w, box.y + box.h});
    boxaDestroy(&boxes);
    return rects;
}

// Text of any script; what is no text stays as it is. A letter that the set lacks becomes a byte that it has not either,
// for which the host gets a rejected letter.
std::string data_of(const FoundCode &found)
{
    if (found.text.empty())
        return found.bytes;
    constexpr uint8_t UNKNOWN = 0x81;
    std::string data;
    for (std::string_view text = found.text; !text.empty();) {
        // This also takes the character off the text, which is what ends the loop.
        const char32_t unicode = take_character(text);
        uint16_t code = 0;
        uint8_t byte = UNKNOWN;
        // The range is tested before the cast, which would otherwise cut U+1F600 down to the
        // different character U+F600. The byte is set again after a failure, whatever the
        // conversion left in it.
        if (unicode < 0x80)
            byte = uint8_t(unicode);
        else if (unicode > 0xFFFF || ChrConvFromUnicode(char16_t(unicode), &code) != ZOV_OK ||
                 ChrConvToPredefBit8(code, CODESET_ANSI, &byte) != ZOV_OK)
            byte = UNKNOWN;
        data += char(byte);
    }
    return data;
}

BlackWhite half_size(const BlackWhite &page)
{
    BlackWhite half{{}, page.width / 2, page.height / 2};
    half.pixels.resize(size_t(half.width) * size_t(half.height));
    for (int y = 0; y < half.height; ++y)
        for (int x = 0; x < half.width; ++x) {
            // Two of four are enough, so a black line one pixel wide survives. An odd last row or
            // column is left out.
            const int black = page.is_black(2 * x, 2 * y) + page.is_black(2 * x + 1, 2 * y) +
                              page.is_black(2 * x, 2 * y + 1) + page.is_black(2 * x + 1, 2 * y + 1);
            half.pixels[size_t(y) * size_t(half.width) + size_t(x)] = black >= 2 ? 0 : 255;
        }
    return half;
}

// The codes of one image, each seen perhaps more than once.
class Search {
public:
    Search(const Metrics &metrics, int most)
    {
        // The query stays the same for all searches of an image; find() changes only the formats.
        query_.thorough = !is_fast(metrics);
        query_.turned = metrics.orientation == 5;
        query_.most = most;
    }
    static bool is_fast(const Metrics &metrics) { return metrics.quality >= 8; }

    // scale: how much smaller than the page the image is.
    void look(const BlackWhite &image, uint32_t formats, int scale)
    {
        for (const FoundCode &found : find(image, formats)) {
            const RECT &at = found.place;
            // Places are brought back to page pixels, 50 in the half image being 100 here, since
            // is_known compares them with those of the other searches.
            add({data_of(found), {scale * at.left, scale * at.top, scale * at.right, scale * at.bottom}});
        }
    }
    void look(const Square &square)
    {
        // Reading is spared where a code is known already. A square in which nothing can be read
        // is noted as damaged, with its place but without data.
        if (is_known(square.place))
            return;
        const std::vector<FoundCode> found = find(square.image, square.format);
        if (found.empty())
            damaged.push_back({"", square.place});
        else
            add({data_of(found.front()), square.place});
    }

    std::vector<Code> read, damaged;

private:
    std::vector<FoundCode> find(const BlackWhite &image, uint32_t formats)
    {
        query_.formats = formats;
        if (image.pixels.empty())
            return {};
        return find_codes(image.pixels.data(), image.width, image.height, query_);
    }
    // Touching the area of a code that was read is enough; the data are not compared.
    bool is_known(const RECT &place) const
    {
        return std::any_of(read.begin(), read.end(), [&](const Code &code) { return Overlap(code.place, place); });
    }
    void add(Code code)
    {
        // The first reading of a place wins, so the order of searches in search_image decides
        // which one is kept. Beyond the wanted number, codes are dropped.
        if (!is_known(code.place) && read.size() < size_t(query_.most))
            read.push_back(std::move(code));
    }

    CodeQuery query_;
};

Search search_image(const WorkImage &image, const Metrics &metrics, int most)
{
    constexpr uint32_t OTHERS = CODE_PDF417 | CODE_DATA_MATRIX | CODE_QR;
    Search search(metrics, most);
    // The page goes first, as its places are the most exact and its readings win over later ones.
    // A fast search ends here and so reports no damaged codes.
    search.look(image.page, OTHERS | CODE_AZTEC, 1);
    if (Search::is_fast(metrics))
        return search;
    search.look(half_size(image.page), OTHERS, 2);
    for (const Square &square : find_squares(image.page, image.blobs))
        search.look(square);
    return search;
}

} // namespace

int32_t FcsApiOpen(int32_t, int32_t) { return DONE; }

// The images go, but the metrics stay as they were set.
int32_t FcsApiClose()
{
    std::lock_guard lock(kit().mutex);
    kit().images.clear();
    return DONE;
}

// Must come before FcsLoadImage, which finds only names that exist. A name in use starts anew,
// without its pixels and codes. The numbers are not used.
int32_t FcsCreateWorkImage(const char *name, int32_t, int32_t, int32_t)
{
    if (!name)
        return BAD_ARGUMENT;
    std::lock_guard lock(kit().mutex);
    kit().images[name] = {};
    return DONE;
}

// No name and an unknown name get the same answer.
int32_t FcsFreeImage(const char *name)
{
    std::lock_guard lock(kit().mutex);
    return name && kit().images.erase(name) ? DONE : NO_IMAGE;
}

int32_t FcsLoadImage(const char *name, const char *file, int32_t, int32_t, int32_t)
{
    return with_image(name, [&](WorkImage &image) -> int32_t {
        PixPtr pix(file ? pixRead(file) : nullptr);
        // Images with more depth are made black and white at the threshold 128.
        if (pix && pixGetDepth(pix.get()) != 1)
            pix.reset(pixConvertTo1(pix.get(), 128));
        if (!pix)
            return NO_FILE;
        // A speck goes if it is smaller than specks + 1 both ways: with 2, a dot of 2 by 2 goes
        // and a line of 3 by 1 stays. The metrics must therefore be set before loading. If the
        // filter fails, the image is used as it is.
        if (const int specks = kit().metrics.specks)
            if (PixPtr clean(pixSelectBySize(pix.get(), specks + 1, specks + 1, 8, L_SELECT_IF_EITHER, L_SELECT_IF_GTE,
                                             nullptr));
                clean)
                pix = std::move(clean);
        // Replaced as a whole, and only once the file was read; after NO_FILE the former content
        // is still there.
        image = {pixels_of(pix.get()), blobs_of(pix.get()), {}, {}};
        return DONE;
    });
}

int32_t FcsSelectBarCodeTypes(uint32_t types) { return types == FCS_TYPES_2D ? DONE : BAD_ARGUMENT; }

int32_t FcsSetBarCodeMetrics(double width, double height, int32_t orientation, int32_t quality, const char *options)
{
    // Written as !(x >= 0) to refuse NaN as well. Width and height are checked but not kept.
    if (!(width >= 0) || !(height >= 0) || orientation < 0 || orientation > 5 || quality < 1 || quality > 10)
        return BAD_ARGUMENT;
    // "F=3" sets specks to 3; anything but 0 to 4 after the sign means no filter. With "F=" at the
    // very end, filter[2] is the closing zero.
    const char *filter = options ? std::strstr(options, "F=") : nullptr;
    std::lock_guard lock(kit().mutex);
    kit().metrics = {orientation, quality, filter && filter[2] >= '0' && filter[2] <= '4' ? filter[2] - '0' : 0};
    return DONE;
}

int32_t FcsSetBarCodeSearchOrder(int32_t, int32_t, int32_t) { return DONE; }

// Both counts are written only if the search succeeds.
int32_t FcsReadBarCodes(const char *name, int32_t most, int32_t fewestCharacters, int32_t, int32_t fewestPartial,
                        int32_t *found, int32_t *partial)
{
    if (!found || !partial || most < 0)
        return BAD_ARGUMENT;
    return with_image(name, [&](WorkImage &image) {
        Search search = search_image(image, kit().metrics, most);
        const auto is_shorter = [](int32_t fewest) {
            return [fewest](const Code &code) { return int32_t(code.data.size()) < fewest; };
        };
        std::erase_if(search.read, is_shorter(fewestCharacters));
        // Damaged codes have no data, so they remain only if fewestPartial is 0 or less.
        std::erase_if(search.damaged, is_shorter(fewestPartial));
        image.read = std::move(search.read);
        image.damaged = std::move(search.damaged);
        *found = int32_t(image.read.size());
        *partial = int32_t(image.damaged.size());
        return DONE;
    });
}

int32_t FcsGetBarCodeData(const char *name, int32_t number, int32_t partial, char *data, FCS_BARCODE *description)
{
    if (!description)
        return BAD_ARGUMENT;
    return with_image(name, [&](const WorkImage &image) {
        const std::vector<Code> &codes = partial ? image.damaged : image.read;
        // Numbers start at 1, separately for read and damaged codes.
        if (number < 1 || size_t(number) > codes.size())
            return BAD_ARGUMENT;
        const Code &code = codes[size_t(number) - 1];
        const RECT &box = code.place;
        *description = {description->size,    uint32_t(code.data.size()), FCS_TYPES_2D, partial ? 0 : 100,
                        box.right - box.left, box.bottom - box.top,       box.left,     box.top};
        // The description is complete by now, also when the answer is TOO_SMALL. So a host can
        // call without a buffer to learn the length, then again with one.
        if (!data)
            return DONE;
        // size is what the host says its buffer holds, and it was kept above. No closing zero is
        // written.
        if (code.data.size() > description->size)
            return TOO_SMALL;
        std::memcpy(data, code.data.data(), code.data.size());
        return DONE;
    });
}
