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
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>
#include <thread>
#include <vector>

#include "DECOMP/flow.h"
#include "DECOMP/page/run_step.h"
#include "layout_score/copies.h"
#include "layout_score/scores.h"

namespace {

namespace fs = std::filesystem;

fs::path gFolder = "/tmp/pages-layout";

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
