#include "settings_store.h"

#include <chrono>
#include <csignal>
#include <doctest/doctest.h>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <stdlib.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

namespace {

struct Folder {
    std::filesystem::path path = std::filesystem::temp_directory_path() / ("store" + std::to_string(getpid()));

    Folder()
    {
        std::filesystem::create_directories(path / "qvkit");
        setenv("XDG_CONFIG_DIRS", path.c_str(), 1);
        setenv("XDG_CONFIG_HOME", path.c_str(), 1);
    }
    ~Folder()
    {
        SetDefaultLocation(nullptr, LOCATION_NONE, nullptr);
        unsetenv("XDG_CONFIG_DIRS");
        unsetenv("XDG_CONFIG_HOME");
        std::filesystem::remove_all(path);
    }
    std::string write(const char *name, const char *text) const
    {
        std::ofstream(path / name) << text;
        return path / name;
    }
    std::string read(const char *name) const
    {
        std::stringstream text;
        text << std::ifstream(path / name).rdbuf();
        return text.str();
    }
};

std::string shown(const char *text) { return text ? text : "(null)"; }

const char *const NONE = nullptr;

} // namespace

TEST_CASE("without a location there is nothing")
{
    const Folder folder;
    ELocation kind = LOCATION_USER;
    CHECK(GetDefaultLocation(kind, nullptr) == nullptr);
    CHECK(kind == LOCATION_NONE);
    CHECK(GetDefaultValue("Main", "Key", 7, nullptr) == 7);
    CHECK_FALSE(SetDefaultValue("Main", "Key", 7, nullptr));
    CHECK_FALSE(SetDefaultLocation("no_such.ini", LOCATION_INI_FILE, nullptr));
    CHECK_FALSE(SetDefaultLocation("Example", LOCATION_USER, nullptr));
    LockDefaultLocationId(nullptr);
    UnlockDefaultLocationId(nullptr);
}

TEST_CASE("values of an INI file")
{
    const Folder folder;
    const std::string file = folder.write("a.ini", "[;a]\nx=1\n[Main]\n; first\n"
                                                   "Hex = 0x10\nBad=12abc\nCount=12 ; dozen\nEmpty=\n"
                                                   "Text=\"two words\"\nNote=\"one\" ; word\n"
                                                   "Flag1=Yes\nFlag2=off\nFlag3=TRUE;\nFlag4=2\nFlag5=NONE\n");
    void *const id = CreateDefaultLocationId();
    REQUIRE(SetDefaultLocation(file.c_str(), LOCATION_INI_FILE, id));
    ELocation kind = LOCATION_NONE;
    CHECK(GetDefaultLocation(kind, id) == std::filesystem::canonical(file).string());
    CHECK(kind == LOCATION_INI_FILE);

    CHECK(shown(GetDefaultSection(0, id)) == "Main");
    CHECK(GetDefaultSection(1, id) == nullptr);
    CHECK(GetDefaultSection("main", id) == nullptr);
    CHECK(shown(GetDefaultKey("Main", 1, id)) == "Bad");
    CHECK(shown(GetDefaultKey("Main", "Bad", id)) == "Bad");
    CHECK(GetDefaultKey("Main", "bad", id) == nullptr);

    const struct {
        const char *key;
        int number; // -1: none
    } numbers[] = {{"hex", 16}, {"Bad", -1}, {"Count", 12}, {"Empty", 0}, {"Text", -1}, {"Missing", -1}};
    for (const auto &[key, number] : numbers) {
        CAPTURE(key);
        CHECK(GetDefaultValue("Main", key, -1, id) == number);
        CHECK(GetDefaultValue("Main", key, 99u, id) == unsigned(number == -1 ? 99 : number));
    }
    CHECK(GetDefaultValue("Main", 2, -1, id) == 12);

    const bool flags[] = {true, false, true, true};
    for (int i = 0; i < 4; ++i)
        CHECK(GetDefaultValue("Main", ("Flag" + std::to_string(i + 1)).c_str(), !flags[i], id) == flags[i]);
    CHECK(GetDefaultValue("Main", "Flag5", true, id));
    CHECK_FALSE(GetDefaultValue("Main", "Flag5", false, id));

    CHECK(shown(GetDefaultValue("Main", "text", NONE, id)) == "two words");
    CHECK(shown(GetDefaultValue("Main", "Note", NONE, id)) == "one");
    CHECK(shown(GetDefaultValue("Main", 4, NONE, id)) == "two words");
    CHECK(shown(GetDefaultValue("Main", "Empty", NONE, id)) == "");
    CHECK(shown(GetDefaultValue("Main", 3, "other", id)) == "other"); // by position an empty text is none
    CHECK(GetDefaultValue("Main", 3, -1, id) == 0);
    CHECK(GetDefaultValue("Main", "Missing", NONE, id) == nullptr);
    CHECK(shown(GetDefaultValue("Main", "Missing", "other", id)) == "other");
    FreeDefaultLocationId(id);
}

TEST_CASE("what is set reads back, in a file and in the registry")
{
    const Folder folder;
    const std::string file = folder.write("b.ini", "# mine\n");
    folder.write("qvkit/registry.ini", "[Software\\Example\\Reader]\n[Software\\Other]\n");
    const struct {
        const char *name;
        ELocation kind;
    } places[] = {{file.c_str(), LOCATION_INI_FILE}, {"Example\\Reader", LOCATION_USER}};
    for (const auto &[name, kind] : places) {
        CAPTURE(kind);
        REQUIRE(SetDefaultLocation(name, kind, nullptr));
        for (const char *text : {"", "plain", " blanks ", "\"a\" and b", "\"a\" and \"b\"", "\"", "a=b ; c"}) {
            CHECK(SetDefaultValue("Main", "Text", text, nullptr));
            CHECK(shown(GetDefaultValue("Main", "Text", NONE, nullptr)) == text);
        }
        CHECK(SetDefaultValue("Main", "Wide", u"\u0151\u4E2D\U0001F600", nullptr));
        CHECK(GetDefaultValue("Main", "Wide", u"", nullptr) == std::u16string(u"\u0151\u4E2D\U0001F600"));
        CHECK(SetDefaultValue("Main", "Number", -3, nullptr));
        CHECK(GetDefaultValue("Main", "Number", 0, nullptr) == -3);
        CHECK(SetDefaultValue("Main", "Number", 4000000000u, nullptr));
        CHECK(GetDefaultValue("Main", "Number", 0u, nullptr) == 4000000000u);
        CHECK(SetDefaultValue("Main", "Flag", true, nullptr));
        CHECK(GetDefaultValue("Main", "Flag", false, nullptr));
        CHECK(shown(GetDefaultValue("Main", "Flag", NONE, nullptr)) == "1");
        CHECK(DeleteDefaultKey("Main", "Flag", nullptr));
        CHECK(GetDefaultKey("Main", "Flag", nullptr) == nullptr);
        CHECK_FALSE(SetDefaultValue("Main", "Text", "two\nlines", nullptr));

        CHECK(SetDefaultValue("Deep\\Part", "Text", "x", nullptr));
        CHECK(DeleteDefaultSection("Deep\\Part", nullptr));
        CHECK(GetDefaultSection(1, nullptr) == nullptr); // no empty "Deep" is left
        CHECK(DeleteDefaultSection("Main", nullptr));
        CHECK(DeleteDefaultLocation(nullptr));
        CHECK_FALSE(SetDefaultLocation(name, kind, nullptr));
    }
    CHECK(folder.read("qvkit/registry.ini").find("Example") == std::string::npos);
    CHECK(folder.read("qvkit/registry.ini").find("Software\\Other") != std::string::npos);
}

TEST_CASE("crudini and the store read each other's files")
{
    const Folder folder;
    const std::string file = folder.write("c.ini", "[Main]\nOwn = 1\n");
    REQUIRE(SetDefaultLocation(file.c_str(), LOCATION_INI_FILE, nullptr));
    CHECK(SetDefaultValue("Second", "Path", "/srv/scans = new", nullptr));
    CHECK(system(("crudini --get " + file + " Second Path > " + file + ".out").c_str()) == 0);
    CHECK(folder.read("c.ini.out") == "/srv/scans = new\n");
    CHECK(system(("crudini --set " + file + " Main Theirs 'two words'").c_str()) == 0);
    CHECK(shown(GetDefaultValue("Main", "Theirs", NONE, nullptr)) == "two words");
    CHECK(GetDefaultValue("Main", "Own", 0, nullptr) == 1);
}

TEST_CASE("numbers raised under the lock by two processes lose nothing, and a killed holder frees it")
{
    constexpr int TIMES = 50;
    const Folder folder;
    const std::string file = folder.write("d.ini", "[Main]\nCount=0\n");
    REQUIRE(SetDefaultLocation(file.c_str(), LOCATION_INI_FILE, nullptr));
    const auto raise = [] {
        for (int i = 0; i < TIMES; ++i) {
            LockDefaultLocationId(nullptr);
            SetDefaultValue("Main", "Count", GetDefaultValue("Main", "Count", 0, nullptr) + 1, nullptr);
            UnlockDefaultLocationId(nullptr);
        }
    };
    int status = -1;
    const pid_t child = fork();
    if (child == 0) {
        raise();
        LockDefaultLocationId(nullptr);
        raise();
        raise();
        raise();
        kill(getpid(), SIGKILL);
    }
    raise();
    CHECK(waitpid(child, &status, 0) == child);
    CHECK(GetDefaultValue("Main", "Count", 0, nullptr) == 5 * TIMES);
}

TEST_CASE("a lock is given back as often as it was taken, and with the location")
{
    const Folder folder;
    const std::string file = folder.write("e.ini", "");
    void *const id = CreateDefaultLocationId();
    REQUIRE(SetDefaultLocation(file.c_str(), LOCATION_INI_FILE, nullptr));
    REQUIRE(SetDefaultLocation(file.c_str(), LOCATION_INI_FILE, id));
    const auto others_can_write = [] {
        bool done = false;
        std::thread([&] { done = SetDefaultValue("Main", "Key", 1, nullptr); }).join();
        return done;
    };
    LockDefaultLocationId(nullptr);
    LockDefaultLocationId(nullptr);
    UnlockDefaultLocationId(id); // has no hold of its own
    for (int i = 0; i < 3; ++i)
        UnlockDefaultLocationId(nullptr);
    CHECK(others_can_write());
    LockDefaultLocationId(id);
    FreeDefaultLocationId(id);
    CHECK(others_can_write());
    LockDefaultLocationId(nullptr);
    CHECK(SetDefaultLocation(file.c_str(), LOCATION_INI_FILE, nullptr));
    CHECK(others_can_write());

    // Another thread sets the location while it is locked, and a third one waits for it.
    LockDefaultLocationId(nullptr);
    std::thread setter([&] { SetDefaultLocation(file.c_str(), LOCATION_INI_FILE, nullptr); });
    std::thread locker([] {
        LockDefaultLocationId(nullptr);
        UnlockDefaultLocationId(nullptr);
    });
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    UnlockDefaultLocationId(nullptr);
    setter.join();
    locker.join();
    CHECK(others_can_write());
}
