#include "Platform/companion.h"

#include <cerrno>
#include <csignal>
#include <fcntl.h>
#include <poll.h>
#include <spawn.h>
#include <sys/mman.h>
#include <sys/socket.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include "Platform/library.h"

namespace platform {
namespace {

constexpr int FIRST_FREE = 10; // above the descriptors that the program gets

void close_file(int &file)
{
    if (file >= 0)
        close(file);
    file = -1;
}

int moved_up(int file)
{
    const int moved = file < 0 ? -1 : fcntl(file, F_DUPFD_CLOEXEC, FIRST_FREE);
    close_file(file);
    return moved;
}

} // namespace

std::unique_ptr<Companion> Companion::start(const std::string &program, size_t bytes)
{
    std::unique_ptr<Companion> companion(new Companion);
    return companion->share(bytes) && companion->run(program) ? std::move(companion) : nullptr;
}

Companion::~Companion()
{
    if (process_ >= 0 && maker_.is_here()) {
        end();
        siginfo_t how;
        while (waitid(P_PIDFD, id_t(process_), &how, WEXITED) < 0 && errno == EINTR)
            continue;
    }
    if (memory_)
        munmap(memory_, bytes_);
    for (int *const file : {&file_, &lines_[0], &lines_[1], &theirs_[0], &theirs_[1], &process_})
        close_file(*file);
}

void Companion::end()
{
    if (maker_.is_here())
        syscall(SYS_pidfd_send_signal, process_, SIGKILL, nullptr, 0);
}

bool Companion::share(size_t bytes)
{
    file_ = moved_up(memfd_create("qvkit", MFD_CLOEXEC));
    if (file_ < 0 || ftruncate(file_, off_t(bytes)) != 0)
        return false;
    void *const memory = mmap(nullptr, bytes, PROT_READ | PROT_WRITE, MAP_SHARED, file_, 0);
    if (memory == MAP_FAILED)
        return false;
    memory_ = memory;
    bytes_ = bytes;
    for (int line = 0; line < 2; ++line) {
        int ends[2];
        if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0)
            return false;
        lines_[line] = ends[0];
        theirs_[line] = moved_up(ends[1]);
        if (theirs_[line] < 0)
            return false;
    }
    return true;
}

bool Companion::run(const std::string &program)
{
    const std::string beside = home_folder() + program;
    const std::string &path = access(beside.c_str(), X_OK) == 0 ? beside : program;
    std::string name = program, memory = "3";
    char *const arguments[] = {name.data(), memory.data(), nullptr};

    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_adddup2(&files, theirs_[COMMANDS], 0);
    posix_spawn_file_actions_addopen(&files, 1, "/dev/null", O_WRONLY, 0);
    posix_spawn_file_actions_addopen(&files, 2, "/dev/null", O_WRONLY, 0);
    posix_spawn_file_actions_adddup2(&files, file_, 3);
    posix_spawn_file_actions_adddup2(&files, theirs_[EVENTS], 4);
    posix_spawn_file_actions_addclosefrom_np(&files, 5);

    posix_spawnattr_t start;
    posix_spawnattr_init(&start);
    sigset_t signals;
    sigemptyset(&signals);
    posix_spawnattr_setsigmask(&start, &signals);
    sigfillset(&signals);
    posix_spawnattr_setsigdefault(&start, &signals);
    posix_spawnattr_setpgroup(&start, 0); // Ctrl-C in the terminal is for the host
    posix_spawnattr_setflags(&start, POSIX_SPAWN_SETSIGMASK | POSIX_SPAWN_SETSIGDEF | POSIX_SPAWN_SETPGROUP);

    pid_t process = -1;
    const int failure = posix_spawnp(&process, path.c_str(), &files, &start, arguments, environ);
    posix_spawn_file_actions_destroy(&files);
    posix_spawnattr_destroy(&start);
    for (int *const file : {&file_, &theirs_[0], &theirs_[1]})
        close_file(*file);
    if (failure)
        return false;
    process_ = int(syscall(SYS_pidfd_open, process, 0));
    return process_ >= 0;
}

bool Companion::tell(Line line)
{
    const char byte = 1;
    return send(lines_[line], &byte, 1, MSG_NOSIGNAL) == 1;
}

Companion::Answer Companion::wait(Line line, int milliseconds)
{
    pollfd file = {lines_[line], POLLIN, 0};
    int ready;
    while ((ready = poll(&file, 1, milliseconds)) < 0 && errno == EINTR)
        continue;
    if (ready == 0)
        return TIME_OVER;
    char byte;
    return ready > 0 && recv(lines_[line], &byte, 1, 0) == 1 ? CAME : ENDED;
}

} // namespace platform
