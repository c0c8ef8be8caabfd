// Tables found from recognised letters, on the pages of bench_table_score.
//
//   python3 bench/table_pages.py /tmp/pages-tables     once
//   bench_table_letters [--held] [--list] [--draw FOLDER] [FOLDER [PAGE...]]
//
// Pages are read with one zone over everything, and with the text blocks of libtesseract; the letters are kept beside
// the pages. Prints how many tables FindNonGriddedTables finds, how many false ones, and how often rows and columns
// are right; the last line is TableParse on a zone at the true place. A folder without tables (/tmp/pages-layout) shows
// how much prose is taken for one. --list tells of each page, --draw draws zones, cells and blocks of text. At the end
// the page with most letters is recognised once more, and the search timed beside that.

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <leptonica/allheaders.h>
#include <memory>
#include <sstream>
#include <string>
#include <tesseract/baseapi.h>
#include <utility>
#include <vector>

#include "Letters/tables/text_page.h"
#include "attached_picture.h"
#include "chk.h"
#include "decomp.h"
#include "img.h"
#include "ocr.h"
#include "zovapi.h"

namespace {

namespace fs = std::filesystem;

// Expected result for one page: the numbers of rows and columns and the rectangle of its table. A
// rectangle left at zero stands for a page without a table, which main asks about with
// Empty(page.table).
struct Page {
    std::string name;
    int rows = 0, columns = 0;
    RECT table{};
};

// An empty `drawings` turns drawing off. An empty `only` means that the pages are chosen by their
// numbers and not by name.
struct Options {
    fs::path folder = "/tmp/pages-tables", drawings;
    bool held = false, list = false;
    std::vector<std::string> only;
};

// Pages named on the command line are all taken, whatever --held says. Otherwise the number
// decides: 4, 9 and 14 leave 4 when divided by five and belong to the held set, the others to the
// usual one.
std::vector<Page> read_list(const Options &options)
{
    std::vector<Page> pages;
    std::ifstream list(options.folder / "list.txt");
    for (std::string text; std::getline(list, text);) {
        Page p;
        RECT &r = p.table;
        std::istringstream line(text);
        line >> p.name;
        // A line that breaks off early may already have filled some of the fields, so the whole
        // rectangle is cleared and not just what is missing.
        if (!(line >> p.rows >> p.columns >> r.left >> r.top >> r.right >> r.bottom))
            r = {}; // a page without a table
        const bool wanted =
            options.only.empty() || std::find(options.only.begin(), options.only.end(), p.name) != options.only.end();
        // std::stoi throws on a name that does not begin with a number. It is reached only when no
        // pages were named, so named pages may be called anything.
        if (wanted && (!options.only.empty() || (std::stoi(p.name) % 5 == 4) == options.held))
            pages.push_back(p);
    }
    return pages;
}

// Owns the black and white page in both byte orders: `pix` as leptonica and libtesseract want it,
// `swapped` for attach(). Both stay null when the file cannot be read, which main checks before it
// uses them.
struct Pixels {
    explicit Pixels(const fs::path &file)
    {
        PIX *grey = pixRead(file.c_str());
        if (!grey)
            return;
        // A clone only raises the reference count, so destroying `grey` afterwards leaves `pix`
        // valid in both cases. With the threshold of 130 a grey value of 129 turns black and 130
        // turns white.
        pix = pixGetDepth(grey) == 1 ? pixClone(grey) : pixConvertTo1(grey, 130);
        pixDestroy(&grey);
        pixSetResolution(pix, 300, 300);
        // Copied after the resolution is set, so that the copy carries it too. Leptonica keeps
        // pixels in 32-bit words; on a little-endian machine the swap puts the bytes in the order
        // in which they lie on the page.
        swapped = pixCopy(nullptr, pix);
        pixEndianByteSwap(swapped);
    }
    ~Pixels()
    {
        pixDestroy(&pix);
        pixDestroy(&swapped);
    }
    // A copy would hold the same two pointers, and the destructor would release them twice.
    Pixels(const Pixels &) = delete;

    PIX *pix = nullptr, *swapped = nullptr;
};

// Appends a zone, with its place in the list as sequence number: the third zone added gets 2.
void add_zone(CImage &image, const RECT &rect, char type)
{
    tagZONE zone{};
    zone.rect = rect;
    zone.type = type;
    zone.seq = image.ZoneCount();
    image.InsertZone(image.ZoneCount(), &zone);
}

// ---- reading ----

enum Reading { WHOLE, BLOCKS };

// Runs the layout analysis alone, without recognising anything, and returns the boxes of the
// blocks that hold text. The result is empty when the analysis yields nothing.
std::vector<RECT> text_blocks(PIX *pix)
{
    std::vector<RECT> blocks;
    const int w = pixGetWidth(pix), h = pixGetHeight(pix), margin = 3;
    tesseract::TessBaseAPI api;
    api.InitForAnalysePage();
    // With the search for tables switched off, the contents of a table come out as ordinary text
    // blocks, so FindNonGriddedTables gets no help from the peer.
    api.SetVariable("textord_tabfind_find_tables", "0");
    api.SetPageSegMode(tesseract::PSM_AUTO);
    api.SetImage(pix);
    // The caller owns the iterator. It points into the results of `api` and must go first, which
    // the order of the two declarations ensures.
    const std::unique_ptr<tesseract::PageIterator> it(api.AnalyseLayout());
    if (!it)
        return blocks;
    do {
        // The range of block types runs from flowing text to captions and so takes in headings,
        // equations and vertical text, but no pictures or ruling lines. Each box grows by 3 pixels
        // and is cut at the page border: a left edge at 2 becomes 0, not -1.
        int left, top, right, bottom;
        if (it->BlockType() >= tesseract::PT_FLOWING_TEXT && it->BlockType() <= tesseract::PT_CAPTION_TEXT &&
            it->BoundingBox(tesseract::RIL_BLOCK, &left, &top, &right, &bottom))
            blocks.push_back({std::max(0, left - margin), std::max(0, top - margin), std::min(w, right + margin),
                              std::min(h, bottom + margin)});
    } while (it->Next(tesseract::RIL_BLOCK));
    return blocks;
}

// The zones and letters of a page, as recognition leaves them for the search. Recognised once.
void read_page(const fs::path &stem, const Pixels &page, Reading reading, CImage &image)
{
    // Each way of reading has its own pair of files, so that one does not overwrite the other.
    const std::string file = stem.string() + (reading == WHOLE ? ".one" : ".blocks");
    // Only the existence of the .lcs file is tested. After a change to the recognition or to the
    // pictures it has to be deleted, or the old letters are counted again.
    if (!fs::exists(file + ".lcs")) {
        const std::vector<RECT> zones =
            reading == BLOCKS ? text_blocks(page.pix) : std::vector<RECT>{{0, 0, image.Width(), image.Height()}};
        // The zones are kept beside the letters because a letter refers to its zone by number.
        // Both files must come from the same run.
        std::ofstream list(file + ".zones");
        // Recognition works on an image of its own. The caller's image is then filled from the
        // files, on the first run just as on later ones, so both start the search from the same
        // state.
        CImage read;
        attach(read, page.swapped);
        for (const RECT &r : zones) {
            list << r.left << ' ' << r.top << ' ' << r.right << ' ' << r.bottom << '\n';
            add_zone(read, r, '1');
        }
        ZovRecognize(read.Handle(), ".");
        int32_t count = 0;
        const LETTER *letters = read.GetText(&count);
        OcrWriteLcs2(letters, count, (file + ".lcs").c_str());
    }
    // The stream that wrote this file was closed with the block above, so everything is on disk by
    // now. Reading the zones in the order of the file gives them their old numbers back.
    std::ifstream list(file + ".zones");
    for (RECT r; list >> r.left >> r.top >> r.right >> r.bottom;)
        add_zone(image, r, '1');
    OcrReadLcs(image.Handle(), (file + ".lcs").c_str());
    // GetText gives access to the letters inside the image, so the marks are set where the search
    // will read them.
    int32_t count = 0;
    LETTER *letters = image.GetText(&count);
    ChkMarkWordEnds(letters, uint32_t(count));
}

// ---- counting ----

struct Lines {
    // Collects the ruling lines of the attached bitmap in two arrays, which this object owns and
    // gives back with ZovMemFree.
    explicit Lines(CImage &image)
    {
        DecompSearchLines(image.Handle(), nullptr, &horizontal, &horizontalCount, &vertical, &verticalCount);
    }
    ~Lines()
    {
        ZovMemFree(horizontal);
        ZovMemFree(vertical);
    }
    // Two copies would free the same arrays.
    Lines(const Lines &) = delete;

    tagZOVLINE *horizontal = nullptr, *vertical = nullptr;
    int32_t horizontalCount = 0, verticalCount = 0;
};

// Compares the shared area with the area covered by both together. Two rectangles of 10000 that
// share 9000 cover 11000, and 9000 is above 7700: the same place. If they share 8000 they cover
// 12000, and 8000 is below 8400: not the same. Nothing matches the empty rectangle of a page
// without a table.
bool same_place(const RECT &a, const RECT &b)
{
    const double both = Overlap(a, b) ? double(Area(Intersect(a, b))) : 0;
    return both > 0.7 * (double(Area(a)) + double(Area(b)) - both);
}

// Sums for one way of finding tables, over all pages. `wrong` counts false tables, `wrongPages`
// the pages that have at least one.
struct Count {
    const char *what;
    int found = 0, wrong = 0, wrongPages = 0, rows = 0, columns = 0, both = 0;
    double seconds = 0;

    // Adds the tables of one page to the sums and returns them as text for --list, such as " +5x3"
    // for a table at the right place and " false 4x2" for another. Zones of type 't' without a
    // table behind them are passed over.
    std::string add(const Page &page, const CImage &image)
    {
        std::string told;
        bool anyWrong = false;
        for (int i = 0; i < image.ZoneCount(); ++i) {
            CZone &zone = image.Zone(i);
            if (zone.type != 't' || !zone.Table())
                continue;
            const bool hit = same_place(page.table, zone.rect);
            // The conditional yields the counter itself, not its value, so exactly one of the two
            // goes up.
            ++(hit ? found : wrong);
            anyWrong |= !hit;
            int32_t rowCount = 0, columnCount = 0;
            zone.Table()->GetNumRows(rowCount);
            zone.Table()->GetNumColumns(columnCount);
            told += (hit ? " +" : " false ") + std::to_string(rowCount) + 'x' + std::to_string(columnCount);
            // A false table has no rows to compare with, so these three can grow only with
            // `found`.
            if (hit) {
                rows += rowCount == page.rows;
                columns += columnCount == page.columns;
                both += rowCount == page.rows && columnCount == page.columns;
            }
        }
        wrongPages += anyWrong;
        return told;
    }
    // The widths have to agree with the heading that main prints. The time is divided by the
    // number of pages passed in, not by the number of searches.
    void print(int pages) const
    {
        std::printf("%-34s %5d %5d %5d %7d %5d %9.2f\n", what, found, wrong, rows, columns, both,
                    seconds * 1000 / pages);
    }
};

// Uses the steady clock, which does not jump when the system time is set.
template <class Work>
double seconds(Work &&work)
{
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// ---- drawing ----

void draw(const fs::path &file, PIX *pix, CImage &image, const Lines &lines)
{
    // Coloured frames need 32 bits per pixel; the page itself has one.
    PIX *canvas = pixConvertTo32(pix);
    // A BOX takes width and height where a RECT has right and bottom, hence the subtraction.
    const auto frame = [&](const RECT &r, int width, uint8_t red, uint8_t green, uint8_t blue) {
        BOX *box = boxCreate(r.left, r.top, r.right - r.left, r.bottom - r.top);
        pixRenderBoxArb(canvas, box, width, red, green, blue);
        boxDestroy(&box);
    };
    int32_t count = 0;
    const LETTER *letters = image.GetText(&count);
    // Filled by position, so the values have to follow the order of the fields in TextPage. The
    // ruling lines must be those that the search was given, or the blocks drawn differ from those
    // it worked with.
    letters::TextPage page{image.Size(),
                           image.Resolution(),
                           letters,
                           count,
                           letters::Rules(lines.horizontal, lines.horizontalCount, lines.vertical, lines.verticalCount),
                           false,
                           {},
                           {},
                           {}};
    // The analysis gets an empty image of its own, so that the zones and tables drawn below are
    // still those the search left in `image`.
    CImage bare;
    analyse_page(page, bare);
    // Blocks that are candidates are framed in green, the others in red.
    for (const int i : page.order)
        frame(page.block(i).rect, 3, page.block(i).candidate ? 0 : 200, page.block(i).candidate ? 160 : 0, 0);
    for (int i = 0; i < image.ZoneCount(); ++i) {
        const CZone &zone = image.Zone(i);
        if (zone.type != 't' || !zone.Table())
            continue;
        frame(zone.rect, 7, 0, 0, 255);
        // Cells are placed relative to their zone: a cell at 40 in a zone that begins at 300 is
        // drawn at 340.
        for (const CELL_INFO &cell : zone.Table()->Cells())
            frame({cell.rect.left + zone.rect.left, cell.rect.top + zone.rect.top, cell.rect.right + zone.rect.left,
                   cell.rect.bottom + zone.rect.top},
                  2, 0, 0, 255);
    }
    PIX *small = pixScale(canvas, .5f, .5f);
    pixWrite(file.c_str(), small, IFF_PNG);
    pixDestroy(&small);
    pixDestroy(&canvas);
}

// How long the search takes beside the recognition of the same page.
void compare_times(const fs::path &picture, PIX *swapped)
{
    CImage image;
    attach(image, swapped);
    add_zone(image, image.Bounds(), '1');
    ZovRecognize(image.Handle(), "."); // loads the engine
    // This second run is the one that counts, without the loading of the engine.
    const double recognition = seconds([&] { ZovRecognize(image.Handle(), "."); });
    int32_t count = 0;
    LETTER *letters = image.GetText(&count);
    ChkMarkWordEnds(letters, uint32_t(count));
    // The lines are searched before the clock starts, so the time is that of the table search
    // alone.
    const Lines lines(image);
    const double search = seconds([&] {
        FindNonGriddedTables(image.Handle(), 0, lines.horizontal, lines.horizontalCount, lines.vertical,
                             lines.verticalCount);
    });
    // The last number is recognition divided by search: 800 ms beside 20 ms prints "a 40th".
    std::printf("%s, %d letters: recognition %.0f ms, search %.2f ms, a %.0fth\n", picture.filename().c_str(), count,
                recognition * 1000, search * 1000, recognition / search);
}

Options parse(int argc, char **argv)
{
    Options options;
    // The first word that is no option is the folder, each further one a page. "--draw out pages 7
    // 12" draws into `out` and reads pages 7 and 12 of the folder `pages`.
    bool hasFolder = false;
    for (int i = 1; i < argc; ++i) {
        const std::string word = argv[i];
        if (word == "--held")
            options.held = true;
        else if (word == "--list")
            options.list = true;
        else if (word == "--draw" && i + 1 < argc)
            options.drawings = argv[++i];
        else if (!std::exchange(hasFolder, true))
            options.folder = word;
        else
            options.only.push_back(word);
    }
    return options;
}

} // namespace

int main(int argc, char **argv)
{
    const Options options = parse(argc, argv);
    const std::vector<Page> pages = read_list(options);
    if (pages.empty()) {
        std::fprintf(stderr, "no pages in %s: run bench/table_pages.py\n", options.folder.c_str());
        return 1;
    }
    ZovInit(0);
    OcrSetAtmSort(0);
    Count whole{"letters, one zone"}, blocks{"letters, zones of the peer"}, parsed{"cells at the true place"};
    int read = 0;
    int32_t most = 0;
    fs::path fullest;
    for (const Page &page : pages) {
        const fs::path stem = options.folder / page.name;
        // The bitmap is preferred where there is one; otherwise the .png is read and made black
        // and white.
        const fs::path picture = stem.string() + (fs::exists(stem.string() + ".pbm") ? ".pbm" : ".png");
        const Pixels pixels(picture);
        // Unless pages are named, only those without a table whose number divides by four are
        // read: 8 is, 6 is not. Pages with a table are all kept.
        if (!pixels.pix || (options.only.empty() && Empty(page.table) && std::stoi(page.name) % 4))
            continue;
        ++read;
        std::string told = page.name + ' ' + std::to_string(page.rows) + 'x' + std::to_string(page.columns) + ':';
        CImage bare;
        attach(bare, pixels.swapped);
        // Searched once for each page and shared by the three searches below, outside their times.
        Lines lines(bare);
        for (Count *count : {&whole, &blocks}) {
            CImage image;
            attach(image, pixels.swapped);
            read_page(stem, pixels, count == &whole ? WHOLE : BLOCKS, image);
            int32_t letters = 0;
            image.GetText(&letters);
            if (letters > most) {
                most = letters;
                fullest = picture;
            }
            // Only the search is timed; read_page, which may have to recognise the page first, is
            // done by now.
            count->seconds += seconds([&] {
                FindNonGriddedTables(image.Handle(), 0, lines.horizontal, lines.horizontalCount, lines.vertical,
                                     lines.verticalCount);
            });
            told += count->add(page, image) + " |";
            if (!options.drawings.empty())
                draw(options.drawings / (page.name + (count == &whole ? "-one.png" : "-blocks.png")), pixels.pix, image,
                     lines);
        }
        if (!Empty(page.table)) {
            CImage image;
            attach(image, pixels.swapped);
            read_page(stem, pixels, WHOLE, image);
            // Drops the zone over the whole page, so that the table's zone becomes number 0. The
            // letters stay and are given new zone numbers below.
            image.FreeZoneBuffer();
            add_zone(image, Intersect(Widened(page.table, 12), image.Bounds()), 't');
            int32_t count = 0;
            LETTER *letters = image.GetText(&count);
            // A letter belongs to the table when its centre lies in the zone: with left 100 and
            // width 21 the centre is at 110. The others get 0xFFFF, which no zone of this image
            // has, and so stay out of the table.
            for (int i = 0; i < count; ++i) {
                const int x = letters[i].left + letters[i].width / 2, y = letters[i].top + letters[i].height / 2;
                letters[i].zone = Contains(image.Zone(0).rect, {x, y, x, y}) ? 0 : 0xFFFF;
            }
            // TableParse gets the addresses of the arrays and counts and may change them. `lines`
            // is therefore not const, and its destructor frees whatever the pointers hold at the
            // end.
            parsed.seconds += seconds([&] {
                TableParse(image.Handle(), &lines.horizontal, &lines.horizontalCount, &lines.vertical,
                           &lines.verticalCount);
            });
            told += parsed.add(page, image);
            if (!options.drawings.empty())
                draw(options.drawings / (page.name + "-cells.png"), pixels.pix, image, lines);
        }
        if (options.list)
            std::printf("%s\n", told.c_str());
    }
    std::printf("%-34s found false  rows columns  both   ms/page\n", (std::to_string(read) + " pages").c_str());
    for (const Count *count : {&whole, &blocks, &parsed})
        count->print(read);
    std::printf("pages with a false table: %d and %d\n", whole.wrongPages, blocks.wrongPages);
    // The temporary Pixels lives until the call has returned, so the bitmap stays valid
    // throughout.
    compare_times(fullest, Pixels(fullest).swapped);
    ZovQuit();
    return 0;
}
