#include <doctest/doctest.h>
#include <filesystem>
#include <string>

#include "FileMan/fmpath.h"
#include "FileMan/names.h"
#include "fm.h"

namespace {

std::string joined(const CFMPath &path)
{
    std::string parts;
    for (int i = 0; i < CFMPath::COMPONENTS; ++i)
        parts += path[CFMPath::Component(i)] + (i + 1 < CFMPath::COMPONENTS ? " " : "");
    return parts;
}

} // namespace

TEST_CASE("a path tells what it names, and is written without detours")
{
    const struct {
        const char *text;
        uint32_t kind;
        const char *components, *normalized, *parent;
    } cases[] = {
        {"/home/u/a.txt", 0x11, " /home/u/ a .txt   ", "/home/u/a.txt", "/home/u/"},
        {"/home/u/.cfg", 0x11, " /home/u/ .cfg    ", "/home/u/.cfg", "/home/u/"},
        {"/home/u/", 0x21, " /home/u/     ", "/home/u/", "/home/"},
        {"/home/u/x.stg|a|s", 0x12, " /home/u/ x .stg |a| s ", "/home/u/x.stg|a|s", "/home/u/x.stg|a|"},
        {"/a/../b", 0x11, " /a/../ b    ", "/b", "/"},
        {"/..", 0x21, " /..     ", "/", ""},
        {"/x.stg|..|s", 0x12, " / x .stg |..| s ", "/x.stg|s", "/x.stg|"},
        {"", 0x21, "      ", "", ""},
        {"c:\\dir", 0x11, "c: \\ dir    ", "c:\\dir", "c:\\"},
        {"c:\\dir\\", 0x21, "c: \\dir\\     ", "c:\\dir\\", "c:\\"},
        {"c:\\", 0x21, "c: \\     ", "c:\\", ""},
        {"c:\\f.stg|", 0x22, "c: \\ f .stg |  ", "c:\\f.stg|", "c:\\"},
        {"c:\\a.stg|x|y.tar.gz", 0x12, "c: \\ a .stg |x| y.tar .gz", "c:\\a.stg|x|y.tar.gz", "c:\\a.stg|x|"},
        {"c:\\x\\.\\y\\..\\a.stg|s1|.|s2", 0x12, "c: \\x\\.\\y\\..\\ a .stg |s1|.| s2 ", "c:\\x\\a.stg|s1|s2",
         "c:\\x\\a.stg|s1|"},
        {"c:\\..\\x.txt", 0x11, "c: \\..\\ x .txt   ", "x.txt", ""},
        {"\\\\srv\\share\\f.txt", 0x11, "\\\\srv \\share\\ f .txt   ", "\\\\srv\\share\\f.txt", "\\\\srv\\share\\"},
        {"\\dir\\f.txt", 0x11, " \\dir\\ f .txt   ", "\\dir\\f.txt", "\\dir\\"},
        {"..\\..\\x.txt", 0x11, " ..\\..\\ x .txt   ", "..\\..\\x.txt", "..\\..\\"},
        {"|c:\\a.stg|s", 0x12, "c: \\ a .stg | s ", "|c:\\a.stg|s", "|c:\\a.stg|"},
        {"|a.stg|s", 0x12, "  a .stg | s ", "a.stg|s", "a.stg|"},
        {"*a|b|c.dat", 0x14, "    a|b| c .dat", "*a|b|c.dat", ""},
        {"*scratch|", 0x24, "    scratch|  ", "*scratch|", ""},
        {"?12", 0, "      ", "", ""},
    };
    for (const auto &c : cases) {
        CAPTURE(c.text);
        const CFMPath path(c.text);
        CHECK(path.Kind() == c.kind);
        CHECK(joined(path) == c.components);
        CHECK(path.GetNormalizedPath() == c.normalized);
        CHECK(path.GetParentPath() == c.parent);
    }
    CHECK(CFMPath("?140737488355328").ElementNumber() == 140737488355328);
}

TEST_CASE("an element has one key, however it is spelled")
{
    namespace fs = std::filesystem;
    const fs::path folder = fs::temp_directory_path() / "qv-paths";
    fs::remove_all(folder);
    fs::create_directories(folder / "Real/deep");
    fs::create_directory_symlink(folder / "Real/deep", folder / "link");
    const std::string base = fs::canonical(folder).string();
    fs::current_path(folder);

    CHECK(ElementKey("Real/./a.txt") == base + "/Real/a.txt");
    CHECK(ElementKey("link/a.txt") == base + "/Real/deep/a.txt");
    CHECK(ElementKey("Real\\deep\\a.txt") == base + "/Real/deep/a.txt");
    CHECK(ElementKey("real/a.txt") == base + "/real/a.txt"); // another folder
    CHECK(ElementKey("link/../X.stg|A|s") == base + "/Real/X.stg|A|S");
    CHECK(ElementKey("|Real/X.stg|A|") == base + "/Real/X.stg|A|");
    CHECK(ElementKey("*Pages") == ElementKey("*pages"));
    CHECK(CFMPath("link/../b").GetFullPath() == base + "/Real/b"); // as the system goes, not as the text looks
    CHECK(CFMPath("Real/").GetFullPath() == base + "/Real/");
    fs::current_path("/");
    fs::remove_all(folder);
}

TEST_CASE("paths are joined, split and seen from one another")
{
    char text[100], parts[7][20];
    char *buffers[7];
    int sizes[7];
    for (int i = 0; i < 7; ++i) {
        buffers[i] = parts[i];
        sizes[i] = sizeof parts[i];
    }
    const char *pieces[] = {"c:", "\\d\\", "f", ".stg", "|a|", "s", ".x"};
    CHECK(CFMStream::MakePath(text, 100, pieces) == FM_OK);
    CHECK(std::string(text) == "c:\\d\\f.stg|a|s.x");
    CHECK(CFMStream::MakePath(text, 8, pieces) == FM_OK);
    CHECK(std::string(text) == "c:\\d\\f.");
    CHECK(CFMStream::MakePath(nullptr, 8, pieces) == FM_BUFFER_TOO_SMALL);
    sizes[1] = 3;
    CHECK(CFMStream::SplitPath("c:\\dir\\f.txt", buffers, sizes) == FM_OK);
    CHECK(std::string(parts[1]) == "\\d");
    CHECK(std::string(parts[3]) == ".txt");
    sizes[1] = 20;
    const char *const inThree[][4] = {{"c:\\d\\f.stg|a|s.x", "c:\\d\\f.stg|a|", "s", ".x"},
                                      {"/d/f.txt", "/d/", "f", ".txt"},
                                      {"*m|s", "m|", "s", ""}};
    for (const auto &c : inThree) {
        CHECK(CFMStream::SplitPathInto3(c[0], buffers, sizes) == FM_OK);
        for (int i = 0; i < 3; ++i)
            CHECK(std::string(parts[i]) == c[i + 1]);
    }

    const char *const relative[][3] = {
        {"c:\\d\\e\\", "c:\\d\\x.txt", "..\\x.txt"},
        {"c:\\d\\", "c:\\D\\x.txt", "x.txt"},
        {"c:\\d\\f.txt", "c:\\d\\g.txt", "g.txt"},
        {"c:\\dir1\\", "c:\\dir2\\x", "..\\dir2\\x"},
        {"c:\\a\\", "d:\\b.txt", "d:\\b.txt"},
        {"c:\\d\\f.stg|a|b|", "c:\\d\\x.txt", "..|..|..|x.txt"},
        {"/d/Dir/", "/d/dir/x", "../dir/x"}, // another folder
        {"/d/ab", "/d/a", "a"},
        {"/d/a", "/d/a", ""},
        {"/d/x.stg|A|", "/d/x.stg|a|s", "s"},
    };
    for (const auto &c : relative) {
        CAPTURE(c[1]);
        CHECK(CFMStream::GetRelativePath(c[0], c[1], text, 100) == FM_OK);
        CHECK(std::string(text) == c[2]);
    }
    const char *const full[][3] = {
        {"c:\\d\\f.txt", "..\\x\\y.txt", "c:\\x\\y.txt"},
        {"c:\\d\\", "a|b.txt", "c:\\d\\a\\b.txt"},
        {"c:\\d\\", "", "c:\\d\\"},
        {"c:\\d\\", "e:\\z.txt", "e:\\z.txt"},
        {"/d/f.txt", "x/y.txt", "/d/x/y.txt"},
        {"/d/f.txt", "/z.txt", "/z.txt"},
        {"/d/x.stg|a|s", "..\\t", "/d/x.stg|t"},
    };
    for (const auto &c : full) {
        CAPTURE(c[1]);
        CHECK(CFMStream::GetFullPathFromRelative(c[0], c[1], text, 100) == FM_OK);
        CHECK(std::string(text) == c[2]);
    }
}

TEST_CASE("names in compound files match patterns by their two parts, and survive two codes")
{
    const struct {
        const char *name, *pattern;
        bool matches;
    } cases[] = {
        {"readme", "*", true},
        {"readme.txt", "*", false},
        {"readme.txt", "*.*", true},
        {"readme", "*.*", true},
        {"readme.txt", "READ*.T?T", true},
        {"a.txt.bak", "*.txt", false},
        {"abc.dat", "ab?.d*", true},
        {"ab.dat", "ab?.d*", false},
        {"read", "read?", false},
        {"a.b", "a", false},
        {"a", "a.", false},
        {"readme", "*.", true},
        {"readme.txt", "*.", false},
        {"[1]", "[1]", true},
    };
    for (const auto &c : cases) {
        CAPTURE(c.name);
        CAPTURE(c.pattern);
        CHECK(MatchName(c.name, c.pattern) == c.matches);
    }
    CHECK(AnsiToWide("\u00e9\U0001F600") == u"\u00e9\U0001F600");
    for (const std::u16string name : {u"plain", u"\u4840\u3f3f\U0001F600", u"\u0005Summary"})
        CHECK(AnsiToWide(WideToAnsi(name)) == name);
    const std::u16string half = {0xD801, u'x'};
    CHECK(AnsiToWide(WideToAnsi(half)) == half);
}
