// Tables of real pages: how many are found, and with the right rows and columns, beside the layout analysis of
// libtesseract on the same bitmaps.
//
//   python3 bench/table_pages.py /tmp/pages-tables     once; "grid" or "head" behind it draws ruling lines
//   bench_table_score [--held] [--quick] [FOLDER]      quick: the layout alone, with a line for each page
//
// Each page holds one table between paragraphs. A zone of type 't' finds it when the overlap of both is more than
// seven tenths of what they cover together; any other table is false. Every fifth page is held back for --held.

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <fstream>
#include <leptonica/allheaders.h>
#include <sstream>
#include <string>
#include <tesseract/baseapi.h>
#include <thread>
#include <vector>

#include "attached_picture.h"
#include "decomp.h"
#include "img.h"
#include "rects.h"

namespace {

// Measures how well tables are found on pages whose tables are known. main reads the list, lets
// four threads each take the next free page, and adds the results up after all have ended. For
// each page, score() makes the bitmap in two byte orders and passes it to the layout analysis and,
// unless --quick is given, to a table search on a zone at the true place and to libtesseract. Each
// page has its own Score, so the threads share nothing but the page counter. Rows and columns are
// compared for the first two only; for libtesseract just the place counts.
struct Page {
    std::string name;
    int rows, columns;
    RECT table;
};

// A line without all seven fields is left out, so pages without a table do not take part. The
// number in the name is looked at only after the whole line was read.
std::vector<Page> read_list(const std::string &folder, bool held)
{
    std::vector<Page> pages;
    std::ifstream list(folder + "/list.txt");
    for (std::string text; std::getline(list, text);) {
        Page p;
        RECT &r = p.table;
        if (std::istringstream(text) >> p.name >> p.rows >> p.columns >> r.left >> r.top >> r.right >> r.bottom &&
            (std::stoi(p.name) % 5 == 4) == held)
            pages.push_back(p);
    }
    return pages;
}

// Areas of 1000 and 800 that share 800 cover 1000 together, and 800 is above 700: the same place.
// When the rectangles do not overlap the shared area is 0, and the strict comparison fails.
bool same_place(const RECT &a, const RECT &b)
{
    const double both = double(Overlap(a, b) ? Area(Intersect(a, b)) : 0);
    return both > 0.7 * (double(Area(a)) + double(Area(b)) - both);
}

struct Count {
    int found = 0, wrong = 0, rows = 0, columns = 0, both = 0;

    // Whether the place is that of the page's table.
    bool add(const Page &page, const RECT &place)
    {
        const bool hit = same_place(page.table, place);
        ++(hit ? found : wrong);
        return hit;
    }
    // To be called only for a table at the right place, as the numbers are compared with those of
    // the page's table.
    void add_cells(const Page &page, CTable &table)
    {
        int32_t rowCount = 0, columnCount = 0;
        table.GetNumRows(rowCount);
        table.GetNumColumns(columnCount);
        const bool r = rowCount == page.rows, c = columnCount == page.columns;
        rows += r;
        columns += c;
        both += r && c;
    }
    // Joins the counts of single pages once the threads are done.
    void operator+=(const Count &o)
    {
        found += o.found;
        wrong += o.wrong;
        rows += o.rows;
        columns += o.columns;
        both += o.both;
    }
    void print(const char *who) const
    {
        std::printf("%-34s %5d %5d %5d %7d %5d\n", who, found, wrong, rows, columns, both);
    }
};

void count_layout(const Page &page, PIX *swapped, Count &count)
{
    CImage image;
    attach(image, swapped);
    DecompLocate(image.Handle(), 0, nullptr);
    // The order of the conditions matters: count.add() has to see every zone of type 't', so that
    // false ones are counted too, while the cells are compared only after a hit, and only if the
    // zone has a table.
    for (int i = 0; i < image.ZoneCount(); ++i)
        if (CZone &zone = image.Zone(i); zone.type == 't' && count.add(page, zone.rect) && zone.Table())
            count.add_cells(page, *zone.Table());
}

// Leaves the finding out and tests the division into cells alone. `found` here means that the zone
// is still of type 't' afterwards and has a table; `wrong` stays 0.
void count_forced(const Page &page, PIX *swapped, Count &count)
{
    CImage image;
    attach(image, swapped);
    tagZONE zone{};
    // The zone is a little larger than the table but is cut at the page border.
    zone.rect = Intersect(Widened(page.table, 12), image.Bounds());
    zone.type = 't';
    image.InsertZone(0, &zone);
    DecompLocateTable(image.Handle(), 0, 1);
    if (image.Zone(0).type == 't' && image.Zone(0).Table()) {
        ++count.found;
        count.add_cells(page, *image.Zone(0).Table());
    }
}

// Uses the layout analysis alone, with its search for tables left on. Its rows and columns are not
// examined, so those counts stay 0.
void count_peer(const Page &page, PIX *pix, Count &count)
{
    tesseract::TessBaseAPI api;
    api.InitForAnalysePage();
    api.SetPageSegMode(tesseract::PSM_AUTO);
    api.SetImage(pix);
    const std::unique_ptr<tesseract::PageIterator> it(api.AnalyseLayout());
    if (!it)
        return;
    do {
        int left, top, right, bottom;
        if (it->BlockType() == tesseract::PT_TABLE &&
            it->BoundingBox(tesseract::RIL_BLOCK, &left, &top, &right, &bottom))
            count.add(page, {left, top, right, bottom});
    } while (it->Next(tesseract::RIL_BLOCK));
}

struct Score {
    Count layout, forced, peer;
};

// A picture that cannot be read gives zeros, yet the page remains in the total that main prints.
Score score(const Page &page, const std::string &folder, bool quick)
{
    Score s;
    PIX *grey = pixRead((folder + "/" + page.name + ".png").c_str());
    if (!grey)
        return s;
    // Two bitmaps are needed because libtesseract reads leptonica's own byte order, while attach()
    // is given the swapped one.
    PIX *pix = pixConvertTo1(grey, 130), *swapped = pixCopy(nullptr, pix);
    pixSetResolution(pix, 300, 300);
    pixEndianByteSwap(swapped);
    count_layout(page, swapped, s.layout);
    if (!quick) {
        count_forced(page, swapped, s.forced);
        count_peer(page, pix, s.peer);
    }
    // The loop clears copies of the pointers; the three originals must not be used after it.
    for (PIX *p : {grey, pix, swapped})
        pixDestroy(&p);
    return s;
}

} // namespace

int main(int argc, char **argv)
{
    std::string folder = "/tmp/pages-tables";
    bool held = false, quick = false;
    for (int i = 1; i < argc; ++i)
        if (const std::string argument = argv[i]; argument == "--held")
            held = true;
        else if (argument == "--quick")
            quick = true;
        else
            folder = argument;
    const std::vector<Page> pages = read_list(folder, held);
    if (pages.empty()) {
        std::fprintf(stderr, "no pages in %s: run bench/table_pages.py\n", folder.c_str());
        return 1;
    }
    // Sized before the threads start: the vector never moves, and each thread writes only to
    // elements whose index it has drawn, so no lock is needed.
    std::vector<Score> scores(pages.size());
    std::atomic<size_t> next{0};
    std::vector<std::thread> workers;
    for (int t = 0; t < 4; ++t)
        workers.emplace_back([&] {
            // next++ is atomic and returns the old value, so no page is drawn twice. With 10 pages
            // the indices 0 to 9 are handed out, and a thread that draws 10 or more stops.
            for (size_t i; (i = next++) < pages.size();)
                scores[i] = score(pages[i], folder, quick);
        });
    // The sums below may be formed only when all threads have ended.
    for (std::thread &worker : workers)
        worker.join();
    Score all;
    for (size_t i = 0; i < pages.size(); ++i) {
        all.layout += scores[i].layout;
        all.forced += scores[i].forced;
        all.peer += scores[i].peer;
        if (quick)
            scores[i].layout.print(pages[i].name.c_str());
    }
    std::printf("%-34s found false  rows columns  both\n", (std::to_string(pages.size()) + " pages").c_str());
    all.layout.print("layout");
    if (!quick) {
        all.forced.print("table search at the true place");
        all.peer.print("libtesseract, layout");
    }
    return 0;
}
