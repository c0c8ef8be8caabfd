// How good the zones of real pages are, beside the layout analysis of libtesseract on the same bitmaps.
//
//   python3 bench/layout_pages.py                      once: makes the pages in /tmp/pages-layout
//   ninja bench_layout_score && bin/bench_layout_score
//
// prints, for pages with one column and with several, the share of
//   words    that lie in exactly one text zone,
//   lines    whose words all lie in one and the same zone,
//   zones    that hold no words of two columns,
//   order    neighbouring lines of the truth that are neighbours when the zones are read in their order. Cells of a
//            table do not count among each other, nor do the lines of a table of contents: the truth reads all titles
//            before their page numbers, a reader does not,
//   lost     ink of words that lies in no zone at all, in per cent: what shows as text shall end in some zone.
//
// --worst N      lists the N worst pages with their four figures
// --lost         lists the pages that lose ink, with the words that lie outside: place, and per cent of their ink
// --folder PATH  pages of your own, made the same way; NAME.tif in place of NAME.pbm tells another resolution than 300
// --held         scores the pages that are held back (every fifth); without it they are left out
// --only TEXT    pages whose line in list.txt holds the text
// --threads N    pages at once (4)
// --steps        leaves out one step after the other: pages whose zones change, one of them, and what it does to the
//                sums of the four figures (below 0: the step does good)
// --copies FOLDER        lays out every page once more in copies as another scan would give them (moved by less than a pixel,
//                turned by a tenth of a degree, soft, noisy, thin, bold) and counts how much of the text is then read in
//                another order, or not at all. Copies that differ by more than a point are written to FOLDER
// --draw FOLDER FILE...   draws the zones with their numbers over images of any kind, as FOLDER/NAME.png
//
// The truth is what pdftotext says about the document. The peer's answers are kept in the page folder.

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <leptonica/allheaders.h>
#include <map>
#include <mutex>
#include <sstream>
#include <string>
#include <tesseract/baseapi.h>
#include <thread>
#include <vector>

#include "DECOMP/flow.h"
#include "DECOMP/page/run_step.h"
#include "attached_picture.h"
#include "decomp.h"
#include "img.h"

namespace {

namespace fs = std::filesystem;

fs::path gFolder = "/tmp/pages-layout";

struct Point {
    double x, y;
    bool operator==(const Point &) const = default;
};

struct Zone {
    char type = '1'; // '1' text, 't' table, 'g' picture
    std::vector<Point> outline;
    std::vector<RECT> cells = {}; // of our tables

    bool holds(Point p) const
    {
        bool inside = false;
        for (size_t i = 0, j = outline.size() - 1; i < outline.size(); j = i++) {
            const Point a = outline[i], b = outline[j];
            if ((a.y > p.y) != (b.y > p.y) && p.x < (b.x - a.x) * (p.y - a.y) / (b.y - a.y) + a.x)
                inside = !inside;
        }
        return inside;
    }
    bool operator==(const Zone &o) const { return type == o.type && outline == o.outline; }
};
using Zones = std::vector<Zone>;

Zone box(char type, double left, double top, double right, double bottom)
{
    return {type, {{left, top}, {right, top}, {right, bottom}, {left, bottom}}, {}};
}

// ---- truth ----

struct Box {
    double left, top, right, bottom;
};
struct Word {
    Box box;
    std::string text;
};
struct Line {
    Box box;
    std::vector<Word> words;
    int block;
    bool number = false;
};
struct Truth {
    std::vector<Line> lines;
    std::vector<int> column; // for each block: the blocks of one column share a number, -1 for what is no prose
    std::vector<bool> cell;  // for each line: no prose, with others like it on the same row, or a title with its page
};

bool parse_box(const std::string &text, const char *tag, double resolution, Box &b)
{
    const size_t at = text.find(tag);
    if (at == std::string::npos ||
        std::sscanf(text.c_str() + at + std::strlen(tag), " xMin=\"%lf\" yMin=\"%lf\" xMax=\"%lf\" yMax=\"%lf\"",
                    &b.left, &b.top, &b.right, &b.bottom) != 4)
        return false;
    for (double *v : {&b.left, &b.top, &b.right, &b.bottom})
        *v *= resolution / 72;
    return true;
}

Truth read_truth(const fs::path &file, double resolution)
{
    Truth truth;
    std::vector<Box> blocks;
    std::ifstream in(file);
    Box b;
    for (std::string text; std::getline(in, text);) {
        if (parse_box(text, "<block", resolution, b)) {
            blocks.push_back(b);
        } else if (parse_box(text, "<line", resolution, b)) {
            truth.lines.push_back({b, {}, int(blocks.size()) - 1});
        } else if (parse_box(text, "<word", resolution, b)) {
            // Leaders, accents and rotated text are no words of a line.
            const size_t start = text.find('>') + 1, end = text.find('<', start);
            bool letters = false;
            for (size_t i = start; i < end; ++i)
                letters |= std::isalnum(static_cast<unsigned char>(text[i])) || text[i] < 0;
            if (letters && b.bottom - b.top > resolution / 19 &&
                b.bottom - b.top < 3 * (b.right - b.left) + resolution / 5)
                truth.lines.back().words.push_back({b, text.substr(start, end - start)});
            truth.lines.back().number = text.find_first_not_of("0123456789ivx", start) == end;
        }
    }
    std::erase_if(truth.lines, [](const Line &l) { return l.words.empty(); });

    std::vector<int> lineCount(blocks.size()), wordCount(blocks.size());
    for (const Line &l : truth.lines) {
        ++lineCount[size_t(l.block)];
        wordCount[size_t(l.block)] += int(l.words.size());
    }
    for (size_t i = 0; i < blocks.size(); ++i)
        truth.column.push_back(lineCount[i] >= 4 && wordCount[i] >= 3 * lineCount[i] ? int(i) : -1);
    // Prose blocks one above the other are one column.
    for (size_t i = 0; i < blocks.size(); ++i)
        for (size_t j = 0; j < i; ++j)
            if (truth.column[i] >= 0 && truth.column[j] >= 0 && blocks[i].left < blocks[j].right &&
                blocks[j].left < blocks[i].right)
                truth.column[i] = truth.column[j];

    const auto prose = [&](const Line &l) { return truth.column[size_t(l.block)] >= 0; };
    const auto entry = [&](const Line &title, const Line &page) { // of a table of contents
        return page.words.size() == 1 && page.number && !prose(page) && title.box.right < page.box.left;
    };
    for (const Line &l : truth.lines)
        truth.cell.push_back(std::any_of(truth.lines.begin(), truth.lines.end(), [&](const Line &other) {
            const double middle = (other.box.top + other.box.bottom) / 2;
            return &other != &l && l.box.top < middle && middle < l.box.bottom &&
                   ((!prose(l) && !prose(other)) || entry(l, other) || entry(other, l));
        }));
    return truth;
}

// ---- scores ----

struct Share {
    double good = 0, all = 0;
    void add(bool isGood) { all += 1, good += isGood; }
    void operator+=(const Share &o) { good += o.good, all += o.all; }
    double percent() const { return all ? 100 * good / all : 100; }
};

struct Score {
    Share words, lines, zones, order;
    Share ink; // of the truth's words that some zone holds
    void operator+=(const Score &o)
    {
        words += o.words, lines += o.lines, zones += o.zones, order += o.order, ink += o.ink;
    }
    double sum() const { return words.percent() + lines.percent() + zones.percent() + order.percent(); }
};

// The only text zone that holds the word, -1 for none, -2 for several.
int zone_of(const Word &word, const Zones &zones)
{
    const Box &b = word.box;
    const double w = b.right - b.left, y = (b.top + b.bottom) / 2, h = (b.bottom - b.top) * 0.15;
    int found = -1;
    for (size_t i = 0; i < zones.size(); ++i) {
        if (zones[i].type == 'g')
            continue;
        int inside = 0;
        for (const Point p : {Point{b.left + w / 6, y}, Point{b.left + w / 2, y}, Point{b.right - w / 6, y},
                              Point{b.left + w / 2, y - h}, Point{b.left + w / 2, y + h}})
            inside += zones[i].holds(p);
        if (inside >= 3)
            found = found == -1 ? int(i) : -2;
    }
    return found;
}

// Word boxes of the truth reach over what underlines or frames a word.
PIX *without_rules(PIX *page)
{
    const int length = pixGetXRes(page) / 4, thickness = pixGetXRes(page) / 30;
    PIX *letters = pixCopy(nullptr, page);
    for (const bool across : {true, false}) {
        PIX *rules = pixOpenBrick(nullptr, page, across ? length : 1, across ? 1 : length);
        PIX *areas = pixOpenBrick(nullptr, rules, across ? 1 : thickness, across ? thickness : 1);
        pixSubtract(rules, rules, areas);
        pixSubtract(letters, letters, rules);
        pixDestroy(&rules);
        pixDestroy(&areas);
    }
    return letters;
}

// Pixels of the word's letters, every third in both directions, and those that lie in a zone. Where most are black, the
// letters are white.
Share ink_in_zones(const Word &word, const Zones &zones, PIX *page) // without its rules
{
    constexpr int STEP = 3;
    Share colour[2];
    const Box &b = word.box;
    for (int y = std::max(0, int(b.top)); y < std::min(int(b.bottom), pixGetHeight(page)); y += STEP)
        for (int x = std::max(0, int(b.left)); x < std::min(int(b.right), pixGetWidth(page)); x += STEP)
            colour[GET_DATA_BIT(pixGetData(page) + ptrdiff_t(y) * pixGetWpl(page), x)].add(
                std::any_of(zones.begin(), zones.end(), [&](const Zone &z) {
                    return z.holds({double(x), double(y)});
                }));
    return colour[colour[0].all < colour[1].all ? 0 : 1];
}

Score score(const Truth &truth, const Zones &zones, PIX *letters)
{
    Score s;
    struct Placed {
        int zone;
        double top, middle, left;
        size_t line;
    };
    std::vector<Placed> placed;
    std::vector<std::map<int, int>> columnsOf(zones.size()); // lines of each column in a zone
    for (size_t i = 0; i < truth.lines.size(); ++i) {
        const Line &line = truth.lines[i];
        std::map<int, int> votes;
        for (const Word &word : line.words) {
            const int z = zone_of(word, zones);
            s.words.add(z >= 0);
            s.ink += ink_in_zones(word, zones, letters);
            ++votes[z];
        }
        s.lines.add(votes.size() == 1 && votes.begin()->first >= 0);
        int home = -1;
        for (const auto &[zone, count] : votes)
            if (zone >= 0 && (home < 0 || count > votes[home]))
                home = zone;
        if (home >= 0 && truth.column[size_t(line.block)] >= 0)
            ++columnsOf[size_t(home)][truth.column[size_t(line.block)]];
        placed.push_back({home, line.box.top, (line.box.top + line.box.bottom) / 2, line.box.left, i});
    }
    for (size_t i = 0; i < zones.size(); ++i)
        if (zones[i].type == '1') {
            int columns = 0;
            for (const auto &[column, lines] : columnsOf[i])
                columns += lines >= 2;
            s.zones.add(columns < 2);
        }

    // Read zone by zone, in each from top to bottom and along the lines.
    std::stable_sort(placed.begin(), placed.end(), [](const Placed &a, const Placed &b) {
        return a.zone != b.zone ? a.zone < b.zone : a.middle < b.middle;
    });
    for (size_t i = 0; i < placed.size();) {
        size_t end = i + 1;
        const double bottom = 2 * placed[i].middle - placed[i].top;
        while (end < placed.size() && placed[end].zone == placed[i].zone &&
               placed[end].middle < (bottom + placed[i].middle) / 2)
            ++end;
        std::stable_sort(placed.begin() + ptrdiff_t(i), placed.begin() + ptrdiff_t(end),
                         [](const Placed &a, const Placed &b) { return a.left < b.left; });
        i = end;
    }
    std::vector<int> position(truth.lines.size(), -1);
    for (size_t i = 0; i < placed.size(); ++i)
        if (placed[i].zone >= 0)
            position[placed[i].line] = int(i);
    for (size_t i = 1; i < position.size(); ++i)
        if (!truth.cell[i] || !truth.cell[i - 1])
            s.order.add(position[i] >= 0 && position[i - 1] >= 0 && position[i] == position[i - 1] + 1);
    return s;
}

// ---- zones ----

Zones our_zones(PIX *pix)
{
    // The library wants whole bytes in order; the image keeps words.
    PIX *copy = pixCopy(nullptr, pix);
    pixEndianByteSwap(copy);
    const auto resolution = [](int known) { return known ? known : 300; };
    Zones zones;
    {
        CImage image;
        attach(image, copy, resolution(pixGetXRes(copy)), resolution(pixGetYRes(copy)));
        if (const ZOVERR code = DecompLocate(image.Handle(), 0, nullptr))
            std::fprintf(stderr, "DecompLocate answers %u\n", unsigned(code));
        for (int i = 0; i < image.ZoneCount(); ++i) {
            const CZone &z = image.Zone(i);
            const char type = z.type == 't' || z.type == 'T' ? 't' : z.type == 'g' || z.type == 'G' ? 'g' : '1';
            zones.push_back(box(type, z.rect.left, z.rect.top, z.rect.right, z.rect.bottom));
            if (const CTable *table = z.Table())
                for (const CELL_INFO &cell : table->Cells())
                    zones.back().cells.push_back({z.rect.left + cell.rect.left, z.rect.top + cell.rect.top,
                                                  z.rect.left + cell.rect.right, z.rect.top + cell.rect.bottom});
        }
    }
    pixDestroy(&copy);
    return zones;
}

Zones peer_zones(PIX *pix)
{
    tesseract::TessBaseAPI api;
    api.InitForAnalysePage();
    api.SetPageSegMode(tesseract::PSM_AUTO);
    api.SetImage(pix);
    Zones zones;
    std::unique_ptr<tesseract::PageIterator> it(api.AnalyseLayout());
    if (it)
        do {
            const auto kind = it->BlockType();
            Zone zone;
            zone.type = tesseract::PTIsTextType(kind) ? (kind == tesseract::PT_TABLE ? 't' : '1') : 'g';
            if (kind == tesseract::PT_TABLE)
                zone.type = 't';
            if (PTA *outline = it->BlockPolygon()) {
                for (int i = 0; i < ptaGetCount(outline); ++i) {
                    float x, y;
                    ptaGetPt(outline, i, &x, &y);
                    zone.outline.push_back({x, y});
                }
                ptaDestroy(&outline);
            } else {
                int left, top, right, bottom;
                if (!it->BoundingBox(tesseract::RIL_BLOCK, &left, &top, &right, &bottom))
                    continue;
                zone = box(zone.type, left, top, right, bottom);
            }
            zones.push_back(zone);
        } while (it->Next(tesseract::RIL_BLOCK));
    return zones;
}

Zones kept_peer_zones(PIX *pix, const fs::path &file)
{
    Zones zones;
    if (std::ifstream in(file); in) {
        for (std::string text; std::getline(in, text);) {
            std::istringstream fields(text);
            Zone zone;
            fields >> zone.type;
            for (Point p; fields >> p.x >> p.y;)
                zone.outline.push_back(p);
            zones.push_back(zone);
        }
        return zones;
    }
    zones = peer_zones(pix);
    std::ofstream out(file);
    for (const Zone &zone : zones) {
        out << zone.type;
        for (const Point p : zone.outline)
            out << ' ' << p.x << ' ' << p.y;
        out << '\n';
    }
    return zones;
}

// ---- the table ----

struct Page {
    std::string name, title;
    int columns;
    Zones zones;
    Score ours, peer;
};

void print_row(const char *who, const Score &s)
{
    std::printf("  %-9s %7.2f %7.2f %7.2f %7.2f %7.3f\n", who, s.words.percent(), s.lines.percent(), s.zones.percent(),
                s.order.percent(), 100 - s.ink.percent());
}

std::vector<Page> chosen_pages(bool held, const std::string &only)
{
    std::vector<Page> pages;
    std::ifstream list(gFolder / "list.txt");
    for (std::string text; std::getline(list, text);) {
        Page page;
        std::istringstream(text) >> page.name >> page.columns;
        page.title = text;
        if ((std::stoi(page.name) % 5 == 4) == held && text.find(only) != std::string::npos)
            pages.push_back(page);
    }
    return pages;
}

PIX *read_page(const std::string &name)
{
    const fs::path tif = gFolder / (name + ".tif");
    PIX *pix = pixRead((fs::exists(tif) ? tif : gFolder / (name + ".pbm")).c_str());
    if (!fs::exists(tif))
        pixSetResolution(pix, 300, 300);
    return pix;
}

// Fills in our score of every page, and the peer's when asked. Answers the milliseconds of one page.
double score_all(std::vector<Page> &pages, int threads, bool peer)
{
    std::atomic<size_t> next{0};
    std::atomic<int64_t> microseconds{0};
    std::vector<std::thread> workers;
    for (int t = 0; t < threads; ++t)
        workers.emplace_back([&] {
            for (size_t i; (i = next++) < pages.size();) {
                Page &page = pages[i];
                PIX *pix = read_page(page.name);
                const Truth truth = read_truth(gFolder / (page.name + ".html"), pixGetXRes(pix));
                PIX *letters = without_rules(pix);
                if (peer)
                    page.peer = score(truth, kept_peer_zones(pix, gFolder / (page.name + ".peer")), letters);
                const auto start = std::chrono::steady_clock::now();
                page.zones = our_zones(pix);
                microseconds += (std::chrono::steady_clock::now() - start) / std::chrono::microseconds(1);
                page.ours = score(truth, page.zones, letters);
                pixDestroy(&letters);
                pixDestroy(&pix);
            }
        });
    for (std::thread &worker : workers)
        worker.join();
    return double(microseconds) / 1000 / double(pages.size());
}

void print_table(const std::vector<Page> &pages)
{
    std::printf("                words   lines   zones   order    lost\n");
    for (const bool several : {true, false}) {
        Score ours, peer;
        int count = 0;
        for (const Page &page : pages)
            if ((page.columns > 1) == several) {
                ours += page.ours;
                peer += page.peer;
                ++count;
            }
        std::printf("%d pages with %s\n", count, several ? "several columns" : "one column");
        print_row("ours", ours);
        print_row("tesseract", peer);
    }
}

void print_worst(std::vector<Page> pages, int worst)
{
    std::stable_sort(pages.begin(), pages.end(), [](const Page &a, const Page &b) {
        return a.ours.sum() - a.peer.sum() < b.ours.sum() - b.peer.sum();
    });
    const auto figures = [](const Score &s) {
        char text[80];
        std::snprintf(text, sizeof text, "%5.1f %5.1f %5.1f %5.1f", s.words.percent(), s.lines.percent(),
                      s.zones.percent(), s.order.percent());
        return std::string(text);
    };
    for (int i = 0; i < worst && i < int(pages.size()); ++i)
        std::printf("%s | %s | %s\n", figures(pages[size_t(i)].ours).c_str(), figures(pages[size_t(i)].peer).c_str(),
                    pages[size_t(i)].title.c_str());
}

// Pages by the ink that they lose, each with its share of it all, its own share, and the words.
void print_lost(std::vector<Page> pages)
{
    constexpr double REST = 10; // per cent: marks that touch the next line, and rules
    const auto outside = [](const Share &ink) { return ink.all - ink.good; };
    std::stable_sort(pages.begin(), pages.end(),
                     [&](const Page &a, const Page &b) { return outside(a.ours.ink) > outside(b.ours.ink); });
    double all = 0;
    for (const Page &page : pages)
        all += outside(page.ours.ink);
    for (const Page &page : pages) {
        if (1000 * outside(page.ours.ink) < all)
            break;
        std::printf("%4.1f%% | %.3f | %s |", 100 * outside(page.ours.ink) / all, 100 - page.ours.ink.percent(),
                    page.title.c_str());
        PIX *pix = read_page(page.name), *letters = without_rules(pix);
        int more = -12;
        for (const Line &line : read_truth(gFolder / (page.name + ".html"), pixGetXRes(pix)).lines)
            for (const Word &word : line.words)
                if (const Share ink = ink_in_zones(word, page.zones, letters);
                    ink.percent() < 100 - REST && ++more <= 0)
                    std::printf(" %s@%.0f,%.0f:%.0f", word.text.c_str(), word.box.left, word.box.top,
                                100 - ink.percent());
        if (more > 0)
            std::printf(" and %d more", more);
        std::printf("\n");
        pixDestroy(&letters);
        pixDestroy(&pix);
    }
}

Score total(const std::vector<Page> &pages, bool several)
{
    Score sum;
    for (const Page &page : pages)
        if ((page.columns > 1) == several)
            sum += page.ours;
    return sum;
}

void print_steps(const std::vector<Page> &pages, int threads)
{
    std::printf("%-26s changed  several  single\n", "without");
    for (const char *name : decomp::StepNames()) {
        std::vector<Page> without = pages;
        decomp::LeaveOutStep(name);
        score_all(without, threads, false);
        int changed = 0;
        std::string example;
        for (size_t i = 0; i < pages.size(); ++i)
            if (pages[i].zones != without[i].zones) {
                ++changed;
                example = example.empty() ? pages[i].title : example;
            }
        std::printf("%-26s %7d %+8.2f %+7.2f  %s\n", name, changed,
                    total(without, true).sum() - total(pages, true).sum(),
                    total(without, false).sum() - total(pages, false).sum(), example.c_str());
        std::fflush(stdout);
    }
    decomp::LeaveOutStep(nullptr);
}

// ---- copies ----

// A page as grey levels, 0 to 255 black.
struct Grey {
    int width, height;
    std::vector<float> ink;
    float at(int x, int y) const
    {
        return x >= 0 && y >= 0 && x < width && y < height ? ink[size_t(y) * size_t(width) + size_t(x)] : 0;
    }
    float between(float x, float y) const
    {
        const float left = std::floor(x), top = std::floor(y), dx = x - left, dy = y - top;
        const int i = int(left), j = int(top);
        return (at(i, j) * (1 - dx) + at(i + 1, j) * dx) * (1 - dy) +
               (at(i, j + 1) * (1 - dx) + at(i + 1, j + 1) * dx) * dy;
    }
};

Grey grey_of(PIX *page)
{
    Grey g{pixGetWidth(page), pixGetHeight(page), {}};
    g.ink.reserve(size_t(g.width) * size_t(g.height));
    for (int y = 0; y < g.height; ++y)
        for (int x = 0; x < g.width; ++x)
            g.ink.push_back(GET_DATA_BIT(pixGetData(page) + ptrdiff_t(y) * pixGetWpl(page), x) ? 255 : 0);
    return g;
}

// As a lens that is not quite sharp sees it.
Grey softened(const Grey &g)
{
    constexpr float SIDE = 0.21f;
    Grey rows = g, soft = g;
    for (int y = 0; y < g.height; ++y)
        for (int x = 0; x < g.width; ++x)
            rows.ink[size_t(y) * size_t(g.width) + size_t(x)] =
                SIDE * (g.at(x - 1, y) + g.at(x + 1, y)) + (1 - 2 * SIDE) * g.at(x, y);
    for (int y = 0; y < g.height; ++y)
        for (int x = 0; x < g.width; ++x)
            soft.ink[size_t(y) * size_t(g.width) + size_t(x)] =
                SIDE * (rows.at(x, y - 1) + rows.at(x, y + 1)) + (1 - 2 * SIDE) * rows.at(x, y);
    return soft;
}

const std::vector<std::string> COPIES = {"moved", "turned", "soft", "noisy", "thin", "bold"};

PIX *copy_of(PIX *page, const Grey &sharp, const Grey &soft, size_t kind)
{
    const float slope = kind == 1 ? 0.00175f : 0, shift = kind == 0 ? 0.4f : 0;
    const float limit = kind == 4 ? 144 : kind == 5 ? 112 : 127.5f;
    const Grey &from = kind < 2 ? sharp : soft;
    uint32_t random = 1;
    PIX *copy = pixCreateTemplate(page);
    for (int y = 0; y < from.height; ++y)
        for (int x = 0; x < from.width; ++x) {
            float ink = kind < 2 ? from.between(float(x) + shift + slope * float(y - from.height / 2),
                                                float(y) + shift - slope * float(x - from.width / 2))
                                 : from.at(x, y);
            if (kind == 3) {
                random = random * 1664525 + 1013904223;
                ink += float(int(random >> 24) - 128) / 4;
            }
            if (ink > limit)
                SET_DATA_BIT(pixGetData(copy) + ptrdiff_t(y) * pixGetWpl(copy), x);
        }
    return copy;
}

// The words' numbers as the zones are read: table by cells, each part along its lines.
std::vector<int> reading(const std::vector<const Word *> &words, const Zones &zones)
{
    struct Placed {
        size_t zone, cell;
        double top, middle, left;
        int word;
    };
    std::vector<Placed> placed;
    for (size_t w = 0; w < words.size(); ++w) {
        const Box &b = words[w]->box;
        const Point p = {(b.left + b.right) / 2, (b.top + b.bottom) / 2};
        const auto zone =
            std::find_if(zones.begin(), zones.end(), [&](const Zone &z) { return z.type != 'g' && z.holds(p); });
        if (zone == zones.end())
            continue;
        size_t cell = 0;
        while (cell < zone->cells.size() && !(zone->cells[cell].left <= p.x && p.x < zone->cells[cell].right &&
                                              zone->cells[cell].top <= p.y && p.y < zone->cells[cell].bottom))
            ++cell;
        placed.push_back({size_t(zone - zones.begin()), cell, b.top, p.y, b.left, int(w)});
    }
    std::stable_sort(placed.begin(), placed.end(), [](const Placed &a, const Placed &b) {
        return a.zone != b.zone ? a.zone < b.zone : a.cell != b.cell ? a.cell < b.cell : a.middle < b.middle;
    });
    for (size_t i = 0; i < placed.size();) {
        size_t end = i + 1;
        const double limit = placed[i].middle + (placed[i].middle - placed[i].top) / 2;
        while (end < placed.size() && placed[end].zone == placed[i].zone && placed[end].cell == placed[i].cell &&
               placed[end].middle < limit)
            ++end;
        std::stable_sort(placed.begin() + ptrdiff_t(i), placed.begin() + ptrdiff_t(end),
                         [](const Placed &a, const Placed &b) { return a.left < b.left; });
        i = end;
    }
    std::vector<int> order;
    for (const Placed &p : placed)
        order.push_back(p.word);
    return order;
}

// Share of the characters that both have in the same order.
double same_text(const std::vector<const Word *> &words, const std::vector<int> &a, const std::vector<int> &b)
{
    std::vector<int> place(words.size(), -1);
    for (size_t i = 0; i < a.size(); ++i)
        place[size_t(a[i])] = int(i);
    std::vector<double> best(a.size()); // of what ends at each word of a
    double most = 0, all = 0;
    for (const Word *word : words)
        all += double(word->text.size());
    for (const int word : b) {
        const int at = place[size_t(word)];
        if (at < 0)
            continue;
        double before = 0;
        for (int i = 0; i < at; ++i)
            before = std::max(before, best[size_t(i)]);
        best[size_t(at)] = before + double(words[size_t(word)]->text.size());
        most = std::max(most, best[size_t(at)]);
    }
    return all ? most / all : 1;
}

void print_copies(const std::vector<Page> &pages, int threads, const fs::path &folder)
{
    constexpr double POINT = 0.01;
    struct Result {
        double flat = 0;
        std::vector<double> truth, same;
    };
    fs::create_directories(folder);
    std::vector<Result> results(pages.size());
    std::atomic<size_t> next{0};
    std::vector<std::thread> workers;
    for (int t = 0; t < threads; ++t)
        workers.emplace_back([&] {
            for (size_t i; (i = next++) < pages.size();) {
                PIX *pix = read_page(pages[i].name);
                const Truth truth = read_truth(gFolder / (pages[i].name + ".html"), pixGetXRes(pix));
                std::vector<const Word *> words;
                std::vector<int> printed;
                for (const Line &line : truth.lines)
                    for (const Word &word : line.words) {
                        printed.push_back(int(words.size()));
                        words.push_back(&word);
                    }
                const std::vector<int> flat = reading(words, pages[i].zones);
                results[i].flat = same_text(words, printed, flat);
                const Grey sharp = grey_of(pix), soft = softened(sharp);
                for (size_t kind = 0; kind < COPIES.size(); ++kind) {
                    PIX *copy = copy_of(pix, sharp, soft, kind);
                    const std::vector<int> order = reading(words, our_zones(copy));
                    results[i].truth.push_back(same_text(words, printed, order));
                    results[i].same.push_back(1 -
                                              std::max(same_text(words, flat, flat), same_text(words, order, order)) +
                                              same_text(words, flat, order));
                    if (results[i].same.back() < 1 - POINT)
                        pixWrite((folder / (pages[i].name + "." + COPIES[kind] + ".tif")).c_str(), copy, IFF_TIFF_G4);
                    pixDestroy(&copy);
                }
                pixDestroy(&pix);
            }
        });
    for (std::thread &worker : workers)
        worker.join();

    std::printf("page  flat ");
    for (const std::string &kind : COPIES)
        std::printf("  %-11s", kind.c_str());
    std::printf("(against the truth, as the flat page)\n");
    size_t unlike = 0, worse = 0, better = 0;
    std::vector<size_t> unlikeOf(COPIES.size());
    double flat = 0, copies = 0;
    for (size_t i = 0; i < pages.size(); ++i) {
        const Result &r = results[i];
        flat += r.flat;
        bool print = false;
        for (size_t kind = 0; kind < COPIES.size(); ++kind) {
            const bool differs = r.same[kind] < 1 - POINT;
            copies += r.truth[kind] / double(COPIES.size());
            unlikeOf[kind] += differs, unlike += differs, print |= differs;
            worse += r.truth[kind]<r.flat - POINT, better += r.truth[kind]> r.flat + POINT;
        }
        if (!print)
            continue;
        std::printf("%s  %.3f", pages[i].name.c_str(), r.flat);
        for (size_t kind = 0; kind < COPIES.size(); ++kind)
            std::printf("  %.3f %.3f", r.truth[kind], r.same[kind]);
        std::printf("  %s\n", pages[i].title.c_str());
    }
    std::printf("%zu copies: %.4f of the characters in order, flat %.4f; %zu are read unlike the flat page (",
                pages.size() * COPIES.size(), copies / double(pages.size()), flat / double(pages.size()), unlike);
    for (size_t kind = 0; kind < COPIES.size(); ++kind)
        std::printf("%s%s %zu", kind ? ", " : "", COPIES[kind].c_str(), unlikeOf[kind]);
    std::printf("), %zu worse, %zu better\n", worse, better);
}

// ---- pictures ----

int draw(const fs::path &folder, const std::vector<std::string> &files, bool peer)
{
    fs::create_directories(folder);
    L_BMF *font = bmfCreate(nullptr, 20);
    for (const std::string &file : files) {
        PIX *page = pixRead(file.c_str());
        if (!page) {
            std::fprintf(stderr, "%s: no image\n", file.c_str());
            return 1;
        }
        PIX *pix = pixConvertTo1(page, 130);
        if (!pixGetXRes(pix))
            pixSetResolution(pix, 300, 300);
        const Zones zones = peer ? peer_zones(pix) : our_zones(pix);
        PIX *grey = pixScaleToGray2(pix);
        PIX *canvas = pixConvertTo32(grey);
        int number = 0;
        for (const Zone &zone : zones) {
            const l_uint32 colour = zone.type == 'g' ? 0x00a00000u : zone.type == 't' ? 0x0000ff00u : 0xff000000u;
            PTA *outline = ptaCreate(0);
            for (const Point p : zone.outline)
                ptaAddPt(outline, float(p.x / 2), float(p.y / 2));
            pixRenderPolylineArb(canvas, outline, 3, int(colour >> 24), int(colour >> 16 & 255), int(colour >> 8 & 255),
                                 1);
            pixSetTextline(canvas, font, std::to_string(++number).c_str(), 0x0000ff00u | colour >> 1,
                           int(zone.outline[0].x / 2) + 6, int(zone.outline[0].y / 2) + 34, nullptr, nullptr);
            ptaDestroy(&outline);
        }
        pixWrite((folder / (fs::path(file).stem().string() + ".png")).c_str(), canvas, IFF_PNG);
        for (PIX *p : {page, pix, grey, canvas})
            pixDestroy(&p);
    }
    bmfDestroy(&font);
    return 0;
}

} // namespace

int main(int argc, char **argv)
{
    int threads = 4, worst = 0;
    bool held = false, steps = false, lost = false;
    std::string only, copies;
    const std::vector<std::string> args(argv + 1, argv + argc);
    for (size_t i = 0; i < args.size(); ++i) {
        const bool more = i + 1 < args.size();
        if ((args[i] == "--draw" || args[i] == "--draw-peer") && more)
            return draw(args[i + 1], {args.begin() + ptrdiff_t(i) + 2, args.end()}, args[i] == "--draw-peer");
        if (args[i] == "--held")
            held = true;
        else if (args[i] == "--lost")
            lost = true;
        else if (args[i] == "--folder" && more)
            gFolder = args[++i];
        else if (args[i] == "--steps")
            steps = true;
        else if (args[i] == "--worst" && more)
            worst = std::stoi(args[++i]);
        else if (args[i] == "--threads" && more)
            threads = std::stoi(args[++i]);
        else if (args[i] == "--copies" && more)
            copies = args[++i];
        else if (args[i] == "--only" && more)
            only = args[++i];
        else {
            std::fprintf(stderr, "see the head of bench/layout_score.cpp\n");
            return 2;
        }
    }
    std::vector<Page> pages = chosen_pages(held, only);
    if (pages.empty()) {
        std::fprintf(stderr, "no pages: run bench/layout_pages.py\n");
        return 1;
    }
    const double milliseconds = score_all(pages, threads, true);
    print_table(pages);
    std::printf("%.0f ms a page\n", milliseconds);
    print_worst(pages, worst);
    if (lost)
        print_lost(pages);
    if (!copies.empty())
        print_copies(pages, threads, copies);
    if (steps)
        print_steps(pages, threads);
    return 0;
}
