#include <doctest/doctest.h>
#include <filesystem>
#include <string>

#include "FileMan/fmpath.h"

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
    CHECK(ElementKey("link/../X.stg|A|s") == base + "/Real/X.stg|a|s");
    CHECK(ElementKey("|Real/X.stg|A|") == base + "/Real/X.stg|a|");
    CHECK(ElementKey("*Pages") == ElementKey("*pages"));
    CHECK(CFMPath("link/../b").GetFullPath() == base + "/Real/b"); // as the system goes, not as the text looks
    CHECK(CFMPath("Real/").GetFullPath() == base + "/Real/");
    fs::current_path("/");
    fs::remove_all(folder);
}
