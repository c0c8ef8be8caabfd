// Programs that behave and programs that do not: how each run is answered, and that nothing of it stays behind.
#include <cerrno>
#include <csignal>
#include <doctest/doctest.h>
#include <fcntl.h>
#include <filesystem>
#include <poll.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include "child_process.h"

using namespace child_process;
using namespace std::chrono_literals;

namespace {

// The listing holds a descriptor of its own and counts it too. That happens in every call alike,
// so two counts can still be compared.
size_t open_files()
{
    const std::filesystem::directory_iterator files("/proc/self/fd");
    return size_t(std::distance(begin(files), end(files)));
}

// A pipe whose other end every process of the program inherits: it closes with the last of them.
class Nothing {
public:
    Nothing() { REQUIRE(pipe2(ends_, O_CLOEXEC) == 0); }
    ~Nothing() { close(ends_[0]); }
    int lifeline() const { return ends_[1]; }

    // The own writing end has to go first, or the pipe would never close. Nobody writes to it, so
    // poll returning 1 within a second means that the last process holding it is gone. ECHILD then
    // shows that no child is left, not even an ended one waiting to be collected.
    void is_left()
    {
        close(ends_[1]);
        pollfd end{ends_[0], POLLIN, 0};
        CHECK(poll(&end, 1, 1000) == 1);
        CHECK(open_files() == files_ + 1);
        CHECK(waitpid(-1, nullptr, WNOHANG) == -1);
        CHECK(errno == ECHILD);
    }

private:
    int ends_[2];
    // Member initialisers run before the constructor's body, so this counts the files before the
    // pipe exists. Afterwards the reading end is the one file more.
    size_t files_ = open_files();
};

Program shell(const std::string &script, const Nothing &nothing)
{
    Program program;
    program.path = "/bin/sh";
    program.arguments = {"-c", script};
    program.files = {nothing.lifeline()};
    return program;
}

} // namespace

TEST_CASE("every way in which a program can end has its answer and leaves nothing behind")
{
    constexpr int HOSTS_FILE = 200;
    const std::string large(3 << 20, 'x');
    // The 3 MiB input forces reading and writing to go on side by side; done one after the other,
    // host and program would block each other. The background sleep keeps the output open, so the
    // run must end with the shell and not wait for the output to close.
    const struct {
        std::string what, script;
        Outcome::End end;
        int code;
        std::string output, messages;
    } cases[] = {
        {"reads and writes more than a pipe holds", "cat", Outcome::EXITED, 0, large, ""},
        {"reads nothing", "exit 0", Outcome::EXITED, 0, "", ""},
        {"fails", "echo no disk >&2; exit 3", Outcome::EXITED, 3, "", "no disk\n"},
        {"dies", "echo half; kill -SEGV $$", Outcome::KILLED, SIGSEGV, "half\n", ""},
        {"hangs", "echo begun; sleep 1000; echo done", Outcome::TIMED_OUT, 0, "begun\n", ""},
        {"hangs and cannot be asked to end", "trap '' TERM INT HUP; exec >&- 2>&-; while :; do sleep 1; done",
         Outcome::TIMED_OUT, 0, "", ""},
        {"leaves a child that keeps its output open", "sleep 1000 & echo done", Outcome::EXITED, 0, "done\n", ""},
        {"writes without end", "exec yes", Outcome::TOO_LONG, 0, "", ""},
        {"complains without end", "yes no | head -c 1000000 >&2; echo done", Outcome::EXITED, 0, "done\n", ""},
        {"takes too much memory", "exec dd if=/dev/zero of=/dev/null bs=400M count=1 2>&-", Outcome::EXITED, 1, "", ""},
        {"looks for the host's files", "[ ! -e /proc/self/fd/200 ]", Outcome::EXITED, 0, "", ""},
        {"has a folder and variables", "pwd; echo $QV_ONE$QV_TWO", Outcome::EXITED, 0, "/usr\n1two\n", ""},
    };
    setenv("QV_ONE", "one", 1);
    setenv("QV_TWO", "two", 1);
    // dup2 makes a descriptor that an exec would pass on, so the script finds 200 missing only if
    // the run closes it for the program.
    REQUIRE(dup2(STDERR_FILENO, HOSTS_FILE) == HOSTS_FILE);
    for (const bool ignored : {false, true}) {
        // While SIGCHLD is ignored, the system discards the exit status of children. A normal end
        // or a death then becomes UNKNOWN with code 0, but a timeout or too much output is the
        // host's own finding and keeps its answer.
        std::signal(SIGCHLD, ignored ? SIG_IGN : SIG_DFL);
        for (const auto &c : cases) {
            CAPTURE(c.what);
            CAPTURE(ignored);
            Nothing nothing;
            Program program = shell(c.script, nothing);
            program.folder = "/usr";
            // Replaces the host's value of QV_ONE, while QV_TWO is inherited, hence "1two".
            program.variables = {"QV_ONE=1"};
            program.memory = 200 << 20;
            const auto time = c.end == Outcome::TIMED_OUT ? 500ms : 20s; // a busy machine is no fault
            // The output limit is exactly the size of the input: what cat returns just fits, and
            // only a program that writes more is TOO_LONG.
            const Outcome outcome = run_program(program, large, {time, large.size()});
            const bool ended = c.end == Outcome::EXITED || c.end == Outcome::KILLED;
            CHECK(outcome.end == (ignored && ended ? Outcome::UNKNOWN : c.end));
            CHECK(outcome.code == (ignored ? 0 : c.code));
            // An endless output is cut at the limit. The extra brackets below keep doctest from
            // printing megabytes of text if the comparison fails.
            if (c.end == Outcome::TOO_LONG)
                CHECK(outcome.output.size() == large.size());
            else
                CHECK((outcome.output == c.output));
            if (!c.messages.empty())
                CHECK(outcome.messages == c.messages);
            nothing.is_left();
        }
    }
    // The setting belongs to the whole process and would cost later tests their exit codes.
    std::signal(SIGCHLD, SIG_DFL);
    close(HOSTS_FILE);
}

TEST_CASE("a program that cannot be started says why")
{
    // The code is the errno of the failed start. A path without a slash is refused with EINVAL and
    // not searched for in PATH.
    const struct {
        std::string path;
        int code;
    } cases[] = {{"/usr/bin/no-such-program", ENOENT}, {"/etc/passwd", EACCES}, {"sh", EINVAL}, {"", EINVAL}};
    for (const auto &c : cases) {
        CAPTURE(c.path);
        Nothing nothing;
        Program program;
        program.path = c.path;
        const Outcome outcome = run_program(program);
        CHECK(outcome.end == Outcome::NOT_STARTED);
        CHECK(outcome.code == c.code);
        CHECK(ChildProcess(program).start_error() == c.code);
        nothing.is_left();
    }
}

TEST_CASE("a program starts where the host itself may have less memory")
{
    // The program asks for 2^51 bytes, more than the host's hard limit of 2^50, and has to start
    // with the host's limit instead. The shell prints it in units of 1024 bytes, hence the
    // division.
    const rlimit most{rlim_t(1) << 50, rlim_t(1) << 50}; // more than there is
    REQUIRE(setrlimit(RLIMIT_AS, &most) == 0);
    Nothing nothing;
    Program program = shell("ulimit -v", nothing);
    program.memory = size_t(1) << 51;
    CHECK(run_program(program).output == std::to_string(most.rlim_max / 1024) + "\n");
}

TEST_CASE("the callback ends a program, by its answer or by an exception")
{
    for (const bool throws : {false, true}) {
        Nothing nothing;
        int asked = 0;
        // Agrees twice and refuses at the third call. The count is checked afterwards, so it must
        // not be asked again once it has refused or thrown.
        const auto goes_on = [&] {
            if (++asked == 3 && throws)
                throw asked;
            return asked < 3;
        };
        const auto start = std::chrono::steady_clock::now();
        const auto run = [&] { return run_program(shell("sleep 1000", nothing), "", {}, goes_on).end; };
        if (throws)
            CHECK_THROWS_AS(run(), int);
        else
            CHECK(run() == Outcome::STOPPED);
        CHECK(asked == 3);
        CHECK(std::chrono::steady_clock::now() - start < 20s);
        nothing.is_left();
    }
}

TEST_CASE("a companion answers requests until it dies, hangs or computes for too long")
{
    Nothing nothing;
    {
        // Descriptor 0 is open both ways: cat sends what it reads back through its own input.
        ChildProcess echo(shell("exec cat >&0", nothing));
        REQUIRE(echo.start_error() == 0);
        for (const std::string request : {"first", "second"}) {
            std::string answer(request.size(), 0);
            REQUIRE(echo.send(request.data(), request.size()));
            REQUIRE(echo.receive(answer.data(), answer.size()));
            CHECK(answer == request);
        }

        const std::string large(8 << 20, 'x'); // more than the socket holds
        char answer;
        ChildProcess dead(shell("exit 0", nothing)), hanging(shell("sleep 1000", nothing));
        CHECK(!dead.send(large.data(), large.size()));
        CHECK(!dead.receive(&answer, 1));
        int asked = 0;
        // Nobody reads at the other end, so sending stalls as soon as the socket is full, and only
        // the callback can end the wait.
        CHECK(!hanging.send(large.data(), large.size(), [&] { return ++asked < 3; }));
        CHECK(asked == 3);

        ChildProcess busy(shell("while :; do :; done", nothing));
        // Limits computing time instead of waiting time: the loop uses up its 100 ms, then the
        // callback refuses. After that the processor time reads 0.
        CHECK(!busy.receive(&answer, 1, [&] { return busy.processor_time() < 100ms; }));
        CHECK(busy.processor_time() == 0ms);

        if (const pid_t copy = fork(); copy == 0) { // a host's worker: the program is its parent's
            closefrom(3);                           // as daemons do; their own files get the same numbers
            // In the copy the companion must count as ended and take no requests.
            bool isApart = echo.ended() && !echo.send("y", 1);
            std::vector<int> files;
            for (int i = 0; i < 20; ++i)
                files.push_back(dup(0));
            // The 20 new files have taken over the numbers just closed. Ending the companion here
            // must not close them, which fcntl would show by failing.
            echo.end();
            for (const int file : files)
                isApart &= file >= 0 && fcntl(file, F_GETFD) >= 0;
            // Leaves without destructors or the test runner's own ending, which are the parent's
            // business.
            _exit(isApart ? 0 : 1);
        } else {
            int status = -1;
            waitpid(copy, &status, 0);
            CHECK(status == 0);
        }
        // The copy's end() must not have reached the real program, which still answers its parent.
        REQUIRE(echo.send("x", 1));
        CHECK(echo.receive(&answer, 1));
    }
    nothing.is_left();
}
