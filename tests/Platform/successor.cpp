#include "Platform/successor.h"

#include <cerrno>
#include <doctest/doctest.h>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <functional>
#include <iterator>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace fs = std::filesystem;

namespace {

struct Folder {
    fs::path path = fs::temp_directory_path() / ("qv-successor-" + std::to_string(getpid()));
    Folder() { fs::create_directories(path); }
    ~Folder() { fs::remove_all(path); }
    std::string operator/(const std::string &name) const { return path / name; }
};

std::string text_of(const std::string &name)
{
    std::ifstream file(name);
    return {std::istreambuf_iterator<char>(file), {}};
}

// 0 or the reason.
int replace(const std::string &path, const char *text)
{
    platform::Successor next(path);
    if (!next.begin())
        return errno;
    std::ofstream(next.name()) << text;
    return next.take_place() ? 0 : errno;
}

} // namespace

TEST_CASE("a file with a new content is the same file for everybody else")
{
    const Folder folder;
    const std::string file = folder / "file", other = folder / "other";
    const std::string longest = folder / (std::string(250, 'n') + "\u00e9.t"); // 255 bytes
    int lock = -1;
    const struct {
        const char *what;
        std::string path;
        std::function<void()> prepare;
        int answer;
    } cases[] = {
        {"as it is", file, [] {}, 0},
        {"through a link", other, [&] { fs::create_symlink("file", other); }, 0},
        {"with two names", other, [&] { fs::create_hard_link(file, other); }, 0},
        {"of another user", file, [&] { CHECK(chown(file.c_str(), 1234, 1235) == 0); }, 0},
        {"with the longest name", longest, [&] { fs::rename(file, longest), fs::create_symlink(longest, file); }, 0},
        {"protected", file, [&] { chmod(file.c_str(), 0444); }, EACCES},
        {"in use", file, [&] { flock(lock = open(file.c_str(), O_RDONLY), LOCK_EX); }, EWOULDBLOCK},
    };
    for (const auto &c : cases) {
        CAPTURE(c.what);
        if (std::string(c.what) == "of another user" && getuid() != 0)
            continue;
        fs::remove(file);
        fs::remove(other);
        std::ofstream(file) << "the old text";
        chmod(file.c_str(), 0640);
        c.prepare();
        struct stat before, after;
        REQUIRE(stat(file.c_str(), &before) == 0);
        CHECK(replace(c.path, "new") == c.answer);
        REQUIRE(stat(file.c_str(), &after) == 0);
        CHECK(text_of(file) == (c.answer ? "the old text" : "new"));
        CHECK(text_of(c.path) == text_of(file));
        CHECK(after.st_uid == before.st_uid);
        CHECK(after.st_gid == before.st_gid);
        CHECK(after.st_mode == before.st_mode);
        CHECK(after.st_nlink == before.st_nlink);
    }
    close(lock);

    const std::string missing = folder / "missing", link = folder / "leads to missing";
    fs::create_symlink("missing", link);
    CHECK(replace(link, "made") == 0);
    CHECK(text_of(missing) == "made");
    CHECK(fs::is_symlink(link));
    const auto left = std::distance(fs::directory_iterator(folder.path), fs::directory_iterator());
    CHECK(left == 4); // nothing of the work
}
