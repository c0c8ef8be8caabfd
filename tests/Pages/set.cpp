// Pages of many kinds, each with its text as printed: what the layout parts, joins or leaves out shows here.
// bench/test_pages.py sets and scans them. A page that comes out worse shows where with bench_layout_steps.
#include <atomic>
#include <doctest/doctest.h>
#include <set>
#include <thread>

#include "agreement.h"
#include "host.h"

namespace {

// The least share of characters in order is such that a lost row or heading shows.
const struct {
    const char *file;
    double least;
} PAGES[] = {
    {"bill-telephone.tif", 0.981},
    {"black-column.tif", 0.981},
    {"book-contents.tif", 0.98},
    {"brochure-bank.tif", 0.983},
    {"card-boxes.tif", 0.984},
    {"card-panels.tif", 0.983},
    {"certificate-course-waves.png", 0.916},
    {"city-weekly.tif", 0.984},
    {"cover-3.tif", 0.98},
    {"cv-dates-right.tif", 0.981},
    {"cv-labels.tif", 0.984},
    {"cv-right-column.tif", 0.983},
    {"cv-table.tif", 0.986},
    {"data-units.tif", 0.976},
    {"dictionary-two.tif", 0.995},
    {"form-boxes.tif", 0.941},
    {"form-filled.tif", 0.985},
    {"form-questions.tif", 0.977},
    {"interview.tif", 0.995},
    {"invoice-garage.tif", 0.986},
    {"invoice-grid.tif", 0.982},
    {"leaders.tif", 0.984},
    {"leaflet.tif", 0.988},
    {"letter-bank-fold.png", 0.987},
    {"letter-invitation.tif", 0.99},
    {"letter-landlord.tif", 0.989},
    {"letter-school-squares.png", 0.972},
    {"letter-typed-fax.tif", 0.985},
    {"menu-card.tif", 0.98},
    {"minutes.tif", 0.99},
    {"news-sections.tif", 0.995},
    {"news-side.tif", 0.995},
    {"newsletter-company.tif", 0.993},
    {"newsletter-parish.tif", 0.989},
    {"old-paper.tif", 0.993},
    {"on-photo-1-grey.png", 0.981},
    {"panel-dark-grey.png", 0.982},
    {"payroll-faint.png", 0.985},
    {"payroll.tif", 0.98},
    {"poster-grey.png", 0.953},
    {"price-hair.tif", 0.978},
    {"programme.tif", 0.992},
    {"ragged.tif", 0.994},
    {"recipe.tif", 0.978},
    {"report-summary.tif", 0.989},
    {"rows-pale-grey.png", 0.98},
    {"shaded-story-grey.png", 0.995},
    {"slide-3-grey.png", 0.98},
    {"slide-flow.tif", 0.98},
    {"slide-two-lists.tif", 0.98},
    {"statement.tif", 0.99},
    {"stock-list-needles.tif", 0.943},
    {"timetable-bus.tif", 0.967},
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
    Agreement agreement{};
};

Reading read(const std::string &file)
{
    const Folder folder;
    const std::string page = QV_TEST_DATA "/set/" + file, document = folder / "page.txt";
    Reading reading{recognize(page, document), contents(document)};
    reading.agreement = compare_texts(contents(std::filesystem::path(page).replace_extension(".txt")), reading.text);
    return reading;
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
        CHECK(readings[i].agreement.characters >= PAGES[i].least);
    }
}
