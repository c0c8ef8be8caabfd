#include "Base/registry.h"

#include <doctest/doctest.h>
#include <filesystem>
#include <fstream>
#include <stdlib.h>
#include <thread>

using namespace registry;

namespace {

// Both hives in a folder of their own.
struct Hives {
    std::filesystem::path folder = std::filesystem::temp_directory_path() / ("registry." + std::to_string(getpid()));

    Hives()
    {
        setenv("XDG_CONFIG_DIRS", (folder.string() + "/machine:/elsewhere").c_str(), 1);
        setenv("XDG_CONFIG_HOME", (folder.string() + "/user").c_str(), 1);
    }
    ~Hives()
    {
        unsetenv("XDG_CONFIG_DIRS");
        unsetenv("XDG_CONFIG_HOME");
        std::filesystem::remove_all(folder);
    }
    void write(const char *hive, const char *text) const
    {
        std::filesystem::create_directories(folder / hive / "qvkit");
        std::ofstream(folder / hive / "qvkit/registry.ini") << text;
    }
};

std::string joined(const std::vector<std::string> &names)
{
    std::string text;
    for (const std::string &name : names)
        text += name + ",";
    return text;
}

} // namespace

TEST_CASE("a registry that an installer wrote")
{
    const Hives hives;
    hives.write("machine", "; plug-ins\n"
                           "[Software\\Example\\PlugIns\\Zeta]\n"
                           "File = /opt/zeta/plugin.so\n"
                           "ID = 1000\n"
                           "[Software\\Example\\PlugIns\\alpha]\n"
                           "ID = u32:0x3E9\n"
                           "Odd = u32:12 apples\n"
                           "Text = \"u32:7\"\n"
                           "[Software\\Example 2]\n");
    CHECK(joined(subkeys(MACHINE, "\\software\\example\\PLUGINS\\")) == "Zeta,alpha,");
    CHECK(joined(subkeys(MACHINE, "")) == "Software,");
    CHECK(has_key(MACHINE, "Software\\Example"));
    CHECK(has_key(MACHINE, "Software\\Example 2"));
    CHECK_FALSE(has_key(MACHINE, "Software\\Exam"));
    CHECK_FALSE(has_key(USER, "Software"));

    const char zeta[] = "Software\\Example\\PlugIns\\Zeta", alpha[] = "Software\\Example\\PlugIns\\Alpha";
    CHECK(text(MACHINE, zeta, "file") == "/opt/zeta/plugin.so");
    CHECK(value(MACHINE, zeta, "ID") == Data("1000"));
    CHECK(number(MACHINE, zeta, "ID") == 1000);
    CHECK(value(MACHINE, alpha, "ID") == Data(1001u));
    CHECK(text(MACHINE, alpha, "ID") == "1001");
    CHECK(value(MACHINE, alpha, "Odd") == Data("u32:12 apples"));
    CHECK(value(MACHINE, alpha, "Text") == Data("u32:7"));
    CHECK(values(MACHINE, alpha).size() == 3);
    CHECK_FALSE(number(MACHINE, zeta, "File"));
    CHECK_FALSE(value(MACHINE, zeta, "Name"));
}

TEST_CASE("what is set reads back the same")
{
    const Hives hives;
    const Data cases[] = {"", "plain", " blanks ", "\"quoted\"", "\"", "u32:5", "U32:", "a = b ; c", 0u, 4294967295u};
    for (const Data &data : cases) {
        CHECK(set(USER, "Software\\Test", "Value", data));
        CHECK(value(USER, "Software\\Test", "Value") == data);
    }
    CHECK_FALSE(set(USER, "Software\\Test", "Value", "two\nlines"));
    CHECK_FALSE(set(USER, "\\", "Value", "1"));
    CHECK(value(USER, "Software\\Test", "Value") == Data(4294967295u));
}

TEST_CASE("a key goes only when nothing is below it, and leaves the one above")
{
    const Hives hives;
    CHECK(set(USER, "Software\\App\\Section", "Value", 1u));
    CHECK_FALSE(remove_key(USER, "Software\\App"));
    CHECK(remove_value(USER, "Software\\App\\Section", "value"));
    CHECK_FALSE(remove_value(USER, "Software\\App\\Section", "value"));
    CHECK(remove_key(USER, "software\\app\\section"));
    CHECK_FALSE(has_key(USER, "Software\\App\\Section"));
    CHECK(has_key(USER, "Software\\App"));
    CHECK(remove_key(USER, "Software\\App"));
    CHECK_FALSE(remove_key(USER, "Software\\App"));
}

TEST_CASE("a hive that cannot be read is not replaced")
{
    const Hives hives;
    std::filesystem::create_directories(hives.folder / "user/qvkit/registry.ini");
    CHECK_FALSE(set(USER, "Software", "Value", 1u));
    CHECK(std::filesystem::is_directory(hives.folder / "user/qvkit/registry.ini"));
}

TEST_CASE("changes at the same time are all kept")
{
    const Hives hives;
    const auto write = [](char name) {
        for (int i = 0; i < 50; ++i)
            set(USER, "Software", name + std::to_string(i), 1u);
    };
    std::thread one(write, 'a'), two(write, 'b');
    one.join();
    two.join();
    CHECK(values(USER, "Software").size() == 100);
}
