// Starting goes by vfork rather than posix_spawn: limits have to hold before the program's first instruction. Until it
// becomes the program, the new process lives in the host's memory, so it makes system calls and nothing else.

#include "process.h"

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <fcntl.h>
#include <pthread.h>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/wait.h>

namespace child_process {
namespace {

constexpr int NO_SUCH_COMMAND = 127; // as shells answer
constexpr int MOST_WAITS = 100;      // milliseconds

struct Plan {
    const char *path, *folder;
    std::vector<char *> arguments, variables; // end with a null pointer
    std::vector<int> files;                   // to become 0, 1, 2, ...
    size_t memory;
    bool bound_to_thread;
    volatile int error = 0;
};

std::vector<char *> pointers(const std::vector<std::string> &texts)
{
    std::vector<char *> list;
    for (const std::string &text : texts)
        list.push_back(const_cast<char *>(text.c_str()));
    list.push_back(nullptr);
    return list;
}

// The host's variables and the program's, of which the latter win.
std::vector<std::string> environment(const std::vector<std::string> &own)
{
    std::vector<std::string> all = own;
    for (char **variable = environ; variable && *variable; ++variable) {
        const std::string_view text = *variable;
        const std::string_view name = text.substr(0, text.find('=') + 1);
        bool replaced = false;
        for (const std::string &mine : own)
            replaced |= mine.compare(0, name.size(), name) == 0;
        if (!replaced)
            all.emplace_back(text);
    }
    return all;
}

void take_default_signals()
{
    struct sigaction standard {};
    standard.sa_handler = SIG_DFL;
    for (int signal = 1; signal < NSIG; ++signal)
        sigaction(signal, &standard, nullptr);
    sigset_t none;
    sigemptyset(&none);
    sigprocmask(SIG_SETMASK, &none, nullptr);
}

bool place_files(std::vector<int> &files)
{
    const int count = int(files.size());
    for (int &file : files) { // out of the way first: one may have the number that another is to get
        file = fcntl(file, F_DUPFD, count);
        if (file < 0)
            return false;
    }
    for (int i = 0; i < count; ++i) {
        if (dup2(files[size_t(i)], i) < 0)
            return false;
    }
    closefrom(count);
    return true;
}

// The host's own limit stays where it is lower: only its administrator may raise it.
bool take_limits(const Plan &plan)
{
    const rlimit no_core{0, 0};
    setrlimit(RLIMIT_CORE, &no_core);
    rlimit memory{};
    if (!plan.memory)
        return true;
    if (getrlimit(RLIMIT_AS, &memory) != 0)
        return false;
    memory.rlim_max = std::min<rlim_t>(memory.rlim_max, plan.memory);
    memory.rlim_cur = std::min(memory.rlim_cur, memory.rlim_max);
    return setrlimit(RLIMIT_AS, &memory) == 0;
}

[[noreturn]] void become(Plan &plan)
{
    if (setpgid(0, 0) == 0 && (!plan.bound_to_thread || prctl(PR_SET_PDEATHSIG, SIGKILL) == 0) &&
        place_files(plan.files) && (!*plan.folder || chdir(plan.folder) == 0)) {
        take_default_signals();
        if (take_limits(plan)) // last: a sanitizer's own calls may need memory until then
            execve(plan.path, plan.arguments.data(), plan.variables.data());
    }
    plan.error = errno;
    _exit(NO_SUCH_COMMAND);
}

pid_t launch(Plan &plan)
{
    sigset_t all, before; // a handler of the host's must not run in the new process
    sigfillset(&all);
    pthread_sigmask(SIG_SETMASK, &all, &before);
    const pid_t process = vfork();
    if (process == 0)
        become(plan);
    const int error = errno;
    pthread_sigmask(SIG_SETMASK, &before, nullptr);
    errno = error;
    return process;
}

} // namespace

pid_t start_group(const Program &program, const Streams &streams, bool bound_to_thread)
{
    if (program.path.empty() || program.path[0] != '/') {
        errno = EINVAL;
        return -1;
    }
    if (access(program.path.c_str(), X_OK) !=
        0) // the thread sanitizer's vfork brings no error back from the other side
        return -1;
    std::vector<std::string> arguments = program.arguments;
    arguments.insert(arguments.begin(), program.path);
    const std::vector<std::string> variables = environment(program.variables);
    Plan plan{program.path.c_str(),
              program.folder.c_str(),
              pointers(arguments),
              pointers(variables),
              {streams.input, streams.output, streams.messages},
              program.memory,
              bound_to_thread};
    std::vector<Descriptor>
        copies; // lasting ones are closed in the new process where vfork is a fork, as under sanitizers
    for (const int file : program.files)
        plan.files.push_back(copies.emplace_back(fcntl(file, F_DUPFD_CLOEXEC, 0)));

    const pid_t process = launch(plan);
    if (process > 0 && plan.error) {
        end_group(process, nullptr);
        errno = plan.error;
        return -1;
    }
    return process;
}

bool has_ended(pid_t process)
{
    siginfo_t info{};
    return waitid(P_PID, id_t(process), &info, WEXITED | WNOHANG | WNOWAIT) != 0 || info.si_pid == process;
}

bool end_group(pid_t process, int *status)
{
    kill(-process, SIGKILL); // before the process is waited for: until then nobody else gets its number
    pid_t ended;
    do
        ended = waitpid(process, status, 0);
    while (ended < 0 && errno == EINTR);
    // The others die in their own time, and then wait for the system's first process to take notice. That may be the
    // host, in a container; or one that never does, so there is a limit.
    for (int i = 0; i < MOST_WAITS && kill(-process, 0) == 0; ++i) {
        if (waitpid(-process, nullptr, WNOHANG) <= 0)
            usleep(1000);
    }
    return ended == process;
}

} // namespace child_process
