#include "Base/ini_file.h"

#include <cstdio>
#include <cstdlib>
#include <doctest/doctest.h>
#include <string>

#include "Ground/temporary_file.h"
#include "Ground/whole_file.h"

namespace {

constexpr char FIXTURE[] = "; written by hand\n"
                           "\n"
                           "[Main]\n"
                           "Language = en\n"
                           "# Quality=1\n"
                           "quality=7 ; of 10\n"
                           "Title=\"  two blanks \"\n"
                           "language=fr\n"
                           "flag\n"
                           "; about scanning\n"
                           "\n"
                           "[ Scan ] ; later\n"
                           "Say=\"a\" and \"b\n"
                           "[main]\n"
                           "Late==x\n";

// What a program prints, without its line end.
std::string output_of(const std::string &command)
{
    std::string text;
    std::FILE *pipe = popen(command.c_str(), "r");
    for (int c; (c = std::fgetc(pipe)) != EOF;)
        text += char(c);
    pclose(pipe);
    return text.substr(0, text.find('\n'));
}

} // namespace

TEST_CASE("values are found without regard to case, the first one counts")
{
    const IniFile file(FIXTURE);
    const struct {
        const char *section, *key, *value; // null: none
    } cases[] = {
        {"main", "LANGUAGE", "en"},
        {"Main", "Quality", "7 ; of 10"},
        {"Main", "Title", "  two blanks "},
        {"Main", "flag", nullptr},
        {"MAIN", "late", "=x"},
        {"scan", "say", "\"a\" and \"b"},
        {"Main", "# Quality", nullptr},
        {"Main", "", nullptr},
        {"Nowhere", "Language", nullptr},
    };
    for (const auto &c : cases) {
        CAPTURE(c.key);
        CHECK(file.value(c.section, c.key) == (c.value ? std::optional<std::string>(c.value) : std::nullopt));
    }
    CHECK(file.sections() == std::vector<std::string>{"Main", "Scan"});
    std::string keys;
    for (const IniFile::Entry &entry : file.entries("Main"))
        keys += entry.key + ",";
    CHECK(keys == "Language,quality,Title,language,flag,Late,");
}

TEST_CASE("a change leaves all other lines as they were")
{
    const auto changed = [](const char *text, auto change) {
        IniFile file(text);
        CHECK(change(file));
        return file.text();
    };
    const auto set = [](const char *section, const char *key, const char *value) {
        return [=](IniFile &file) { return file.set(section, key, value); };
    };
    std::string expected = FIXTURE;
    CHECK(IniFile(FIXTURE).text() == expected);
    expected.replace(expected.find("en\n"), 2, "\" de\"");
    CHECK(changed(FIXTURE, set("MAIN", "language", " de")) == expected);
    expected = FIXTURE;
    expected.insert(expected.find("; about"), "New=1\n");
    CHECK(changed(FIXTURE, set("main", "New", "1")) == expected);

    CHECK(changed("", set("a", "b", "")) == "[a]\nb=\n");
    CHECK(changed("[a]\r\n; c\r\nb = 1\r\n", set("n", "k", "v")) == "[a]\r\n; c\r\nb = 1\r\n\r\n[n]\r\nk=v\r\n");
    CHECK(changed("\xEF\xBB\xBF[a]\nb", set("a", "b", "2")) == "\xEF\xBB\xBF[a]\nb=2\n");
    const auto removeKey = [](IniFile &file) { return file.remove("A", "b"); };
    CHECK(changed("[a]\nb=1\nc=2\nB=3\n[d]\n", removeKey) == "[a]\nc=2\n[d]\n");
    const auto removeSection = [](IniFile &file) { return file.remove_section("a"); };
    CHECK(changed("x\n[a]\nb=1\n[d]\n[A]\n", removeSection) == "x\n[d]\n");
}

TEST_CASE("nothing is written that would be read as something else")
{
    const struct {
        const char *section, *key, *value;
    } cases[] = {
        {"a", "k", "1\n[b]\nx=1"}, {"a", "k\nx", "1"}, {"a\n", "k", "1"}, {"a\r\nb", "k", "1"}, {"", "", "1"},
        {"a", "k=x", "1"},         {"a", "[k", "]"},   {"a", ";k", "1"},  {"a", "#", "1"},      {"a", " ", "1"}};
    for (const auto &c : cases) {
        CAPTURE(c.key);
        IniFile file(FIXTURE);
        CHECK_FALSE(file.set(c.section, c.key, c.value));
        CHECK(file.text() == FIXTURE);
    }
}

TEST_CASE("other programs read our files, and we theirs")
{
    const TemporaryFile temporary("UT", ".ini");
    const std::string &name = temporary.name();
    IniFile file;
    REQUIRE(file.load(name) == ZOV_OK);
    CHECK(file.set("Output", "Folder", "/srv/a b; c"));
    REQUIRE(file.save(name) == ZOV_OK);
    CHECK(output_of("crudini --get " + name + " Output Folder") == "/srv/a b; c");

    const std::string set = "crudini --set " + name;
    CHECK(std::system((set + " Output Copies 3 && " + set + " New key 'a = b'").c_str()) == 0);
    REQUIRE(file.load(name) == ZOV_OK);
    CHECK(file.value("output", "copies") == "3");
    CHECK(file.value("new", "key") == "a = b");

    CHECK(file.load(name + ".missing") == ZOV_FILE_NOT_FOUND);
    CHECK(file.save(name + "/below") != ZOV_OK);
}
