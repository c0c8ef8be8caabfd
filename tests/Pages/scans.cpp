// Pages that others scanned, with their text. They lie in a folder of their own, beside the checkout; without them the test
// says that it was skipped.
#include "check_page.h"

namespace {

const struct {
    const char *name, *ending;
    Agreement least;
} SCANS[] = {
    {"8071_093.3B", ".tif", {0.90, 0.97}}, {"pageseg1", ".tif", {0.95, 0.94}},    {"pageseg3", ".tif", {0.90, 0.97}},
    {"table.27", ".tif", {0.92, 0.78}},    {"lucasta.047", ".jpg", {0.98, 0.98}}, {"keystone", ".png", {0.94, 0.95}},
    {"phototest", ".tif", {0.99, 0.99}},
};

} // namespace

TEST_CASE("scanned pages come out as text" * doctest::skip(!std::filesystem::exists(QV_SHARED_PAGES)))
{
    for (const auto &scan : SCANS) {
        CAPTURE(std::string(scan.name));
        const std::string page = QV_SHARED_PAGES + std::string("/") + scan.name;
        check_page(page + scan.ending, contents(page + ".txt"), scan.least);
    }
}
