// Which document formats are found in a folder of converters.
#include <algorithm>
#include <doctest/doctest.h>
#include <filesystem>
#include <fstream>
#include <string>

#include "ATMTXT/format_table.h"
#include "folder.h"

namespace fs = std::filesystem;

namespace {

// A format that is in the table but not available counts as not offered.
bool offers(const std::vector<Format> &formats, const std::string &name)
{
    return std::any_of(formats.begin(), formats.end(),
                       [&](const Format &format) { return format.name == name && format.available; });
}

} // namespace

TEST_CASE("what converters offer is kept once all of them have answered")
{
    const Folder folder;
    const fs::path list = folder.path / "CONVLIST.TXT", broken = folder.path / "J3J01TS.DLN";
    // The source path is relative, so the test has to run in the directory that holds this module.
    fs::copy_file("J3J11T.DLN", folder.path / "J3J11T.DLN");
    // The temporary stream closes at the end of the statement, so the text is on disk before the
    // search starts.
    std::ofstream(broken) << "half of a module";
    // Joining with "" leaves a separator at the end of the folder's path.
    CHECK(offers(find_formats(folder / ""), "Text - Standard"));
    CHECK(!fs::exists(list));

    fs::remove(broken);
    CHECK(offers(find_formats(folder / ""), "Text - Standard"));
    // Stops here if there is no list, since the last check relies on it once the module is gone.
    REQUIRE(fs::exists(list));
    fs::remove(folder.path / "J3J11T.DLN"); // the list alone counts from now on
    CHECK(offers(find_formats(folder / ""), "Text - Standard"));
}

TEST_CASE("a list names formats known and unknown")
{
    const Folder folder;
    std::ofstream(folder.path / "CONVLIST.TXT") << "w4w01t.dln\r\n2\r\nASCII (Standard), PC\t0\t\r\nNews\t7\tnws\r\n";
    // The list is the folder's only file and names two formats, so the third one counted below is
    // available without any converter here.
    const std::vector<Format> formats = find_formats(folder / "");
    CHECK(std::count_if(formats.begin(), formats.end(), [](const Format &format) { return format.available; }) == 3);
    CHECK(formats.back().name == "News");
    CHECK(formats.back().extension == "nws");
    CHECK(!offers(formats, "Text - Standard"));
}

TEST_CASE("a format tells which program it lacks before a page is read")
{
    const Folder folder;
    fs::copy_file(QV_DIRECT_RECORDER, folder.path / "J3J77T.DLN");
    const std::vector<Format> formats = find_formats(folder / "");
    // Makes sure the last entry is the one the copied module offers before it is passed on.
    REQUIRE(formats.back().extension == "set");
    CHECK(missing_program(folder / "", formats.back()) == "/usr/bin/typesetter");
    CHECK(missing_program("", {"HTML 4.0", "J3J11T.DLN", "3", "html", 1, 0, Direct}) == "");
}
