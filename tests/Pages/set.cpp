// Pages of many kinds, each with its text as printed: what the layout parts, joins or leaves out shows here.
// bench/test_pages.py sets and scans them. A page that comes out worse shows where with bench_layout_steps.
#include <atomic>
#include <doctest/doctest.h>
#include <set>
#include <thread>

#include "agreement.h"
#include "host.h"

namespace {

// The least share of characters in order is such that a lost row or heading shows; the lines are rows of tables, headings
// and paragraphs that have to come out whole.
const struct {
    const char *file;
    double characters;
    int lines;
} PAGES[] = {
    {"account-address.tif", 0.89, 10},
    {"balance-sheet.tif", 0.985, 15},
    {"balance-sheet-waves.png", 0.98, 13},
    {"bank-book.tif", 0.985, 18},
    {"bank-entries.tif", 0.99, 10},
    {"bank-entries-signed.tif", 0.99, 10},
    {"bill-telephone.tif", 0.981, 25},
    {"black-column.tif", 0.981, 26},
    {"around-picture.tif", 0.996, 19},
    {"book-contents.tif", 0.98, 16},
    {"book-index.tif", 0.985, 25},
    {"book-review.tif", 0.972, 23},
    {"brochure-bank.tif", 0.983, 22},
    {"brochure-hotel-1-grey.png", 0.954, 12},
    {"card-boxes.tif", 0.984, 15},
    {"card-panels.tif", 0.983, 19},
    {"catalogue.tif", 0.985, 27},
    {"catalogue-rows.tif", 0.99, 1},
    {"catalogue-touching.tif", 0.99, 1},
    {"certificate-course-waves.png", 0.916, 4},
    {"changes-in-equity.tif", 0.95, 7},
    {"chart.tif", 0.947, 6},
    {"city-weekly.tif", 0.984, 40},
    {"concert.tif", 0.985, 14},
    {"coupons.tif", 0.985, 14},
    {"cover-3.tif", 0.98, 4},
    {"cover-7.tif", 0.985, 4},
    {"current-account-askew.png", 0.985, 20},
    {"cv-dates-beside.tif", 0.99, 25},
    {"cv-dates-left.tif", 0.99, 11},
    {"cv-dates-right-1.tif", 0.98, 19},
    {"cv-dates-right.tif", 0.981, 23},
    {"cv-labels.tif", 0.984, 7},
    {"cv-right-column.tif", 0.983, 27},
    {"cv-table.tif", 0.986, 18},
    {"data-units.tif", 0.976, 13},
    {"deck.tif", 0.993, 21},
    {"dictionary-two.tif", 0.995, 30},
    {"directory.tif", 0.985, 23},
    {"dozen.tif", 0.98, 3},
    {"facts.tif", 0.98, 8},
    {"form-boxes.tif", 0.941, 15},
    {"form-filled.tif", 0.985, 5},
    {"form-questions.tif", 0.977, 5},
    {"fund-tables.tif", 0.99, 15},
    {"index-groups.tif", 0.985, 28},
    {"interview.tif", 0.995, 31},
    {"invoice-garage.tif", 0.986, 26},
    {"invoice-grid.tif", 0.982, 23},
    {"journal-tables-grey.png", 0.995, 28},
    {"kitchen-card.tif", 0.993, 30},
    {"leaders.tif", 0.984, 15},
    {"library-cards.tif", 0.982, 13},
    {"leaflet.tif", 0.988, 10},
    {"ledger-grey.png", 0.992, 37},
    {"letter-bank-fold.png", 0.987, 18},
    {"letter-invitation.tif", 0.99, 15},
    {"letter-invitation-stamped.png", 0.995, 17},
    {"letter-landlord.tif", 0.989, 18},
    {"letter-school-squares.png", 0.972, 18},
    {"letter-school-through.png", 0.98, 18},
    {"letter-typed-fax.tif", 0.985, 10},
    {"menu-card.tif", 0.98, 22},
    {"menu-notes.tif", 0.99, 20},
    {"minutes.tif", 0.99, 16},
    {"news-sections.tif", 0.995, 44},
    {"news-side.tif", 0.995, 44},
    {"news-three.tif", 0.992, 17},
    {"news-ruled.tif", 0.99, 11},
    {"newsletter-company.tif", 0.993, 19},
    {"newsletter-company-11.tif", 0.99, 22},
    {"newsletter-parish.tif", 0.989, 16},
    {"news-and-rows.tif", 0.99, 14},
    {"news-and-table.tif", 0.99, 14},
    {"notice-board.tif", 0.99, 16},
    {"old-paper.tif", 0.993, 63},
    {"order-centred.tif", 0.99, 2},
    {"order-notes.tif", 0.99, 14},
    {"on-photo-1-grey.png", 0.981, 9},
    {"panel-dark-grey.png", 0.982, 15},
    {"payments-abroad.tif", 0.99, 2},
    {"payments-wrapped.tif", 0.99, 1},
    {"payroll-dark-squares.png", 0.97, 13},
    {"payroll-faint.png", 0.975, 13},
    {"payroll.tif", 0.971, 13},
    {"poster-grey.png", 0.953, 13},
    {"price-hair.tif", 0.978, 24},
    {"program-output.tif", 0.98, 11},
    {"programme.tif", 0.992, 57},
    {"redacted-grey.png", 0.985, 14},
    {"pull-quote.tif", 0.976, 21},
    {"quotations.tif", 0.97, 21},
    {"ragged.tif", 0.994, 17},
    {"recipe.tif", 0.978, 18},
    {"recipe-cards.tif", 0.985, 25},
    {"reference-card.tif", 0.985, 25},
    {"report-summary.tif", 0.989, 19},
    {"rows-pale-grey.png", 0.98, 11},
    {"shaded-story-grey.png", 0.995, 32},
    {"slide-3-grey.png", 0.98, 5},
    {"slide-flow.tif", 0.98, 10},
    {"slide-title-askew.png", 0.985, 7},
    {"slide-two-lists.tif", 0.98, 12},
    {"statement.tif", 0.99, 21},
    {"stock-list-needles-on-side.tif", 0.943, 12},
    {"stock-list-needles.tif", 0.943, 12},
    {"stock-units.tif", 0.985, 13},
    {"takings-fax.tif", 0.98, 28},
    {"timetable-bus.tif", 0.967, 13},
    {"timetable-lessons.tif", 0.97, 2},
    {"timetable-tight.tif", 0.985, 10},
    {"typed-dashes.tif", 0.98, 1},
    {"wages-spaced.tif", 0.98, 27},
    {"wages.tif", 0.975, 18},
};

#ifdef __SANITIZE_ADDRESS__ // each takes ten times as long
const std::set<std::string> FEW = {"payroll.tif", "slide-flow.tif", "card-panels.tif", "poster-grey.png"};
bool is_read(const std::string &file) { return FEW.count(file); }
#else
bool is_read(const std::string &) { return true; }
#endif

constexpr int AT_ONCE = 4; // each page has threads of its own

struct Reading {
    Outcome outcome{-1, ""};
    std::string text;
    double characters = 0;
    int lines = 0;
};

Reading read(const std::string &file)
{
    const Folder folder;
    const std::string page = QV_TEST_DATA "/set/" + file, document = folder / "page.txt";
    const std::string truth = contents(std::filesystem::path(page).replace_extension(".txt"));
    const Outcome outcome = recognize(page, document);
    const std::string text = contents(document);
    return {outcome, text, compare_texts(truth, text).characters, whole_lines(truth, text)};
}

} // namespace

TEST_CASE("pages of many kinds come out whole and in order")
{
    Reading readings[std::size(PAGES)];
    std::atomic<size_t> next = 0;
    std::vector<std::thread> threads;
    for (int i = 0; i < AT_ONCE; ++i)
        threads.emplace_back([&] {
            for (size_t page; (page = next++) < std::size(PAGES);)
                if (is_read(PAGES[page].file))
                    readings[page] = read(PAGES[page].file);
        });
    for (std::thread &thread : threads)
        thread.join();
    for (size_t i = 0; i < std::size(PAGES); ++i) {
        if (!is_read(PAGES[i].file))
            continue;
        CAPTURE(std::string(PAGES[i].file));
        CAPTURE(readings[i].outcome.messages);
        CAPTURE(readings[i].text);
        CHECK(readings[i].outcome.status == 0);
        CHECK(readings[i].characters >= PAGES[i].characters);
        CHECK(readings[i].lines >= PAGES[i].lines);
    }
}
