// Windows on a screen of their own: what they show, what the user does in them, and what becomes of them without a
// viewer.
#include <chrono>
#include <csignal>
#include <doctest/doctest.h>
#include <filesystem>
#include <spawn.h>
#include <stdlib.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

#include "Display/wide_format.h"
#include "qvkit/baselib.h"
#include "qvkit/manwin.h"

namespace {

using Clock = std::chrono::steady_clock;

class Screen {
public:
    Screen()
    {
        int ends[2];
        REQUIRE(pipe(ends) == 0);
        const std::string line = std::to_string(ends[1]);
        const char *const arguments[] = {"Xvfb", "-displayfd", line.c_str(), "-screen", "0", "800x600x24", nullptr};
        posix_spawn_file_actions_t files;
        posix_spawn_file_actions_init(&files);
        for (const int output : {1, 2})
            posix_spawn_file_actions_addopen(&files, output, "/dev/null", 1, 0);
        REQUIRE(posix_spawnp(&process_, "Xvfb", &files, nullptr, const_cast<char **>(arguments), environ) == 0);
        posix_spawn_file_actions_destroy(&files);
        close(ends[1]);
        std::string number = ":";
        for (char digit; read(ends[0], &digit, 1) == 1 && digit != '\n';)
            number += digit;
        close(ends[0]);
        REQUIRE(number.size() > 1);
        setenv("DISPLAY", number.c_str(), 1);
    }
    ~Screen() { end(); }
    void end()
    {
        if (process_ > 0 && kill(process_, SIGTERM) == 0)
            waitpid(process_, nullptr, 0);
        process_ = 0;
    }

    // Red, green and blue of a place on the screen, as soon as it is `wanted`.
    static int color_at(int x, int y, int wanted)
    {
        const std::string name =
            std::filesystem::temp_directory_path() / ("screen" + std::to_string(getpid()) + ".png");
        int color = -1;
        for (int attempt = 0; attempt < 50 && color != wanted; ++attempt) {
            system(("import -window root PNG24:" + name).c_str());
            PIXELS screen;
            screen.read_file(name.c_str());
            const unsigned char *const pixel = screen.image_data(x, y);
            color = pixel[0] << 16 | pixel[1] << 8 | pixel[2];
        }
        std::filesystem::remove(name);
        return color;
    }

    static void user(const char *does) { REQUIRE(system((std::string("xdotool ") + does).c_str()) == 0); }

private:
    pid_t process_ = 0;
};

double seconds_since(Clock::time_point start) { return std::chrono::duration<double>(Clock::now() - start).count(); }

// Runs the checks in a process of their own, for the viewer is looked for once only.
template <class Checks>
bool holds_in_child(Checks checks)
{
    int status = -1;
    const pid_t child = fork();
    if (child == 0)
        _exit(checks() ? 0 : 1);
    waitpid(child, &status, 0);
    return status == 0;
}

__attribute__((no_sanitize("undefined"))) bool null_does_nothing(MANWIN *window)
{
    window->rectangle(0, 0, 1, 1);
    window->textf("%d", 1);
    window->set_key_handler(nullptr);
    window->update();
    window->destroy();
    return window->move(1, 1) == 0 && !window->clone_window("Clone");
}

std::string wide(const char16_t *format, ...)
{
    va_list values;
    va_start(values, format);
    const std::u16string text = format_wide(format, values);
    va_end(values);
    return std::string(text.begin(), text.end()); // plain letters only
}

} // namespace

TEST_CASE("without a screen there are no windows, and nobody waits")
{
    CHECK(holds_in_child([] {
        constexpr int PATIENCE = 10; // seconds: a busy machine is slow, too, but a person is slower
        unsetenv("DISPLAY");
        const auto start = Clock::now();
        const auto create = [] { return MANWIN::create_window("Page", 0, 0, 100, 100, 0, 0, 1, 1, 0); };
        MANWIN *const volatile window = create();
        global_log.set_mode(LOG_QUIET);
        PROGRESS pages("Pages", 10);
        pages++;
        return !window && !create() && null_does_nothing(window) && (pages = 20) == 20 &&
               seconds_since(start) < PATIENCE;
    }));
}

TEST_CASE("wide formats")
{
    CHECK(wide(u"%s|%hs|%-4d|%05.1f|%c|%%|%llx", u"wide", "narrow", 7, 2.25, u'c', 1ll << 40) ==
          "wide|narrow|7   |002.2|c|%|10000000000");
    const char16_t endless[] = {u'a', u'b'};
    CHECK(wide(u"%5s|%-5s|%.1s|%*.*s|%-4.2hs|%.*s|%d", u"abc", u"abc", u"abc", 3, 2, endless, "abc", -1, u"abc", 7) ==
          "  abc|abc  |a| ab|ab  |abc|7");
}

TEST_CASE("windows show what is drawn and tell what the user does")
{
    Screen screen;
    MANWIN *const window = MANWIN::create_window("Page", 100, 50, 400, 400, 0, 0, 1000, 1000, 0);
    REQUIRE(window);

    // A page of several blocks, black in its lower half.
    PIXELS page;
    page.allocate(1000, 1000, 8, 300, 300, true);
    std::fill_n(page.image_data(0, 0), 500000, uint8_t(255));
    std::fill_n(page.image_data(0, 500), 500000, uint8_t(0));
    CHECK(window->image(0, 0, &page, 1) == 0);
    window->brush_color(0, 200, 0);
    window->rectangle(400, 400, 100, 100); // corners in any order
    const int red = window->brush_color(MW_RED);
    CHECK(red == 3);
    window->rectangle(100, 100, 400, 400);
    window->update();
    CHECK(Screen::color_at(200, 150, 0xE00000) == 0xE00000);
    CHECK(Screen::color_at(400, 400, 0) == 0);
    CHECK(Screen::color_at(400, 150, 0xFFFFFF) == 0xFFFFFF);
    const auto drawn = Clock::now();
    window->rectangle(0, 0, 1, 1);
    window->animate(100);
    window->rectangle(0, 0, 1, 1); // waits for the animation, which began at once
    CHECK(seconds_since(drawn) >= 0.1);
    window->clear_from(red + 5); // there is none
    window->clear_from(red);
    window->textf(0, 0, "%2000d", 1);
    window->update();
    CHECK(Screen::color_at(200, 150, 0x00C800) == 0x00C800);

    MW_EVENT event{};
    std::thread hand([] {
        std::this_thread::sleep_for(std::chrono::milliseconds(200));
        Screen::user("mousemove 300 250 click 1");
    });
    CHECK(window->await_event(MW_CLICK, &event) == MW_CLICK);
    hand.join();
    CHECK(event.window == window);
    CHECK(event.x == doctest::Approx(500));
    CHECK(event.y == doctest::Approx(500));
    CHECK(event.code == 1);

    static std::atomic<int> ended;
    window->set_destroy_handler([](MW_EVENT *) { ++ended; });
    window->zoom_rectangle(0, 0, 500, 500);
    CHECK(Screen::color_at(450, 100, 0xFFFFFF) == 0xFFFFFF);
    window->destroy();
    for (int i = 0; i < 100 && !ended; ++i)
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    CHECK(ended == 1);
    CHECK(Screen::color_at(200, 150, 0) == 0);

    // The viewer ends with its screen: calls do nothing, and who waits learns it.
    MANWIN *const text = MANWIN::create_text_window("Text", 0, 0, 300, 200);
    REQUIRE(text);
    text->textf("%s\n", "line");
    text->update();
    std::thread cut([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(200));
        screen.end();
    });
    CHECK_THROWS_AS(text->await_event(MW_KEY, nullptr), char *);
    cut.join();
    const auto start = Clock::now();
    for (int i = 0; i < 1000; ++i)
        text->textf("%d\n", i);
    text->update();
    CHECK(text->await_event(MW_DESTROYED, nullptr) == MW_DESTROYED); // and is gone
    CHECK(MANWIN::create_text_window("Text", 0, 0, 300, 200) == nullptr);
    CHECK(seconds_since(start) < 1);
}
