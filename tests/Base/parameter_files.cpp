#include <doctest/doctest.h>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <stdlib.h>
#include <unistd.h>

#include "Platform/library.h"
#include "qvkit/baselib.h"
#include "qvkit/params.h"

namespace {

struct File {
    std::string name = std::filesystem::temp_directory_path() / ("parameters" + std::to_string(getpid()));

    explicit File(const std::string &text = "") { std::ofstream(name) << text; }
    ~File() { std::filesystem::remove(name); }
    std::string read() const
    {
        std::stringstream text;
        text << std::ifstream(name).rdbuf();
        return text.str();
    }
    // All lines that begin so.
    std::string lines(const std::string &start) const
    {
        std::stringstream text(read());
        std::string found;
        for (std::string line; std::getline(text, line);)
            if (line.starts_with(start))
                found += line + "\n";
        return found;
    }
};

std::string refused(intptr_t answer)
{
    return answer == 0 || answer == -1 ? std::to_string(answer) : reinterpret_cast<const char *>(answer);
}

template <class Call>
std::string thrown(Call call)
{
    try {
        call();
    } catch (char *text) {
        return text;
    }
    return "";
}

} // namespace

TEST_CASE("lines of parameter files")
{
    const struct {
        const char *text, *answer;
        int value;
        bool watched;
    } cases[] = {
        {"pf_number = 5 ; comment", "0", 5, false},
        {"  pf_number\t6\t# # note", "0", 6, false},
        {"pf_number =", "0", 3, false},
        {"pf_number", "0", 8, false},
        {"pf_number* = 5\r\n", "0", 5, true},
        {"pf_number* = 5\npf_number = 6", "0", 6, false},
        {"; pf_number = 5\n# pf_number = 5", "0", 8, false},
        {"pf_number = 5\npf_number = five\npf_number = 6", "pf_number = five", 5, false},
        {"pf_number = 5\npf_nobody = 6", "pf_nobody = 6", 5, false},
        {"pf_number = \"5", "pf_number = \"5", 8, false},
    };
    for (const auto &[text, answer, value, watched] : cases) {
        CAPTURE(text);
        INT_THRESHOLD number("pf_number", 3);
        number = 8;
        const File file(text);
        CHECK(refused(read_thresholds(file.name.c_str(), true)) == answer);
        CHECK(int(number) == value);
        CHECK(number.watch() == watched);
    }
    const File unknown("pf_nobody = 6\n");
    CHECK(read_thresholds(unknown.name.c_str(), false) == 0);
    CHECK(read_thresholds("/nowhere/file", false) == -1);
}

TEST_CASE("what is written reads back")
{
    const THRESHOLD_TYPE colour("pf_colour", "enum: RED, GREEN");
    INT_THRESHOLD first("pf_first", 0, "a comment", "pf_colour"), second("pf_second", 0, nullptr, "pf_colour");
    FLOAT_THRESHOLD share("_pf_share", 0.5f);
    ARRAY_THRESHOLD text("pf_text", nullptr, 2000);
    ARRAY_LIST_THRESHOLD list("pf_list", nullptr, 8), empty("pf_empty", nullptr, 8);
    first = 1;
    first.watch() = true;
    share = 0.25f;
    const std::string odd = "# \"quoted\"; \\ " + std::string(1500, 'x');
    text.set_value("");
    for (size_t i = 0; i < odd.size(); ++i)
        text.set_char(int(i), odd[i]);
    list.add_raw("one");
    list.add_raw("t;wo");

    const File file;
    CHECK(write_thresholds(file.name.c_str(), false, 0) == 0);
    CHECK(file.lines("pf_first") == "pf_first*\tGREEN\t# pf_colour # a comment\n");
    CHECK(file.lines("# def pf_colour") == "# def pf_colour\tenum: RED, GREEN\n");
    CHECK(file.lines("pf_list") == "pf_list\t\"one\"\t\npf_list\t\"t;wo\"\t\n");

    empty.add_raw("old");
    first = 0;
    share = 1;
    text.set_value("");
    list.clear();
    CHECK(refused(read_thresholds(file.name.c_str(), true)) == "0");
    CHECK(int(first) == 1);
    CHECK(float(share) == 0.25f);
    CHECK(static_cast<const char *>(text) == odd);
    CHECK(list.operator&()->size() == 2);
    CHECK(empty.match_default());

    CHECK(write_thresholds(file.name.c_str(), true, -1) == 0);
    CHECK(file.lines("pf_second") == "");
    CHECK(file.lines("pf_share") == "");
    first.set_value("");
    CHECK(write_thresholds(file.name.c_str(), true, -1) == 0);
    CHECK(file.lines("pf_first") == "pf_first*\n");
    CHECK(write_settings(file.name.c_str(), true) == 0);
    CHECK(file.lines("pf_") == "pf_share\t0.250000\t\n");
    CHECK(write_settings("/nowhere/file", true) == -1);
}

TEST_CASE("configuration arguments")
{
    INT_THRESHOLD number("pf_number", 3);
    const std::string folder = platform::program_folder() + "configs", name = "pf" + std::to_string(getpid());
    const bool isNew = std::filesystem::create_directory(folder);
    std::ofstream(folder + "/" + name) << "pf_number = 7\n";
    const char *const arguments[] = {"pf_number=6", name.c_str()};
    CHECK(read_configs(1, arguments) == 0);
    CHECK(int(number) == 6);
    CHECK(read_configs(2, arguments) == 0);
    CHECK(int(number) == 7);
    std::filesystem::remove(folder + "/" + name);
    if (isNew)
        std::filesystem::remove(folder);

    const File damaged("pf_number = seven\n");
    const struct {
        std::string argument, message;
    } failures[] = {
        {"pf_number = 6", "[pf_number = 6] failed"},
        {"pf_missing", "Failed to read config file pf_missing"},
        {damaged.name, "Failed to parse config file " + damaged.name + " at [pf_number = seven]"},
    };
    for (const auto &failure : failures) {
        const char *const argument = failure.argument.c_str();
        CHECK(thrown([&] { read_configs(1, &argument); }) == failure.message);
    }
}

TEST_CASE("parameters from the registry")
{
    INT_THRESHOLD number("pf_number", 3);
    const std::filesystem::path folder = std::filesystem::temp_directory_path() / ("pfr" + std::to_string(getpid()));
    setenv("XDG_CONFIG_DIRS", (folder / "machine").c_str(), 1);
    setenv("XDG_CONFIG_HOME", (folder / "user").c_str(), 1);
    const auto write = [&](const char *hive, const char *text) {
        std::filesystem::create_directories(folder / hive / "qvkit");
        std::ofstream(folder / hive / "qvkit/registry.ini") << "[Software\\Example]\n" << text;
    };
    write("user", "pf_number = 5\n");
    CHECK(read_configs_from_registry("Software\\Example") == 0);
    CHECK(int(number) == 3); // the computer does not have the key
    write("machine", "pf_number = 4\n");
    CHECK(read_configs_from_registry("Software\\Example") == 0);
    CHECK(int(number) == 5);
    write("user", "pf_number = u32:5\n");
    CHECK(thrown([] { read_configs_from_registry("Software\\Example"); }) ==
          "Failed to set value from registry [pf_number]: invalid data type");
    write("user", "pf_number = x y\n");
    CHECK(thrown([] { read_configs_from_registry("Software\\Example"); }) ==
          "Failed to set value from registry [pf_number=x y]");
    unsetenv("XDG_CONFIG_DIRS");
    unsetenv("XDG_CONFIG_HOME");
    std::filesystem::remove_all(folder);
}
