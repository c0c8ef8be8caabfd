#include "child_process.h"

#include <algorithm>
#include <cerrno>
#include <ctime>
#include <fcntl.h>
#include <poll.h>
#include <sys/mman.h>
#include <sys/socket.h>
#include <sys/wait.h>

#include "process.h"

namespace child_process {
namespace {

using Clock = std::chrono::steady_clock;

constexpr int STEP = 50; // milliseconds between two questions whether to go on
constexpr size_t MOST_MESSAGES = 4096;

// Asks the callback, however often it is asked itself, once in a step.
class Pace {
public:
    explicit Pace(const GoesOn &goes_on) : goes_on_(goes_on) {}
    bool goes_on()
    {
        if (!goes_on_ || Clock::now() < next_)
            return true;
        const bool answer = goes_on_();
        next_ = Clock::now() + std::chrono::milliseconds(STEP);
        return answer;
    }

private:
    const GoesOn &goes_on_;
    Clock::time_point next_ = Clock::now();
};

class Group {
public:
    explicit Group(pid_t process) : process_(process) {}
    ~Group() { end(nullptr); }
    Group(const Group &) = delete;
    Group &operator=(const Group &) = delete;

    bool ended() const { return has_ended(process_); }
    bool end(int *status)
    {
        const pid_t process = std::exchange(process_, -1);
        return process > 0 && end_group(process, status);
    }

private:
    pid_t process_;
};

// What comes out of a program, up to a number of bytes.
class Outlet {
public:
    Outlet(std::string &text, size_t most) : text_(text), most_(most) {}

    bool open()
    {
        int ends[2];
        if (pipe2(ends, O_CLOEXEC) != 0)
            return false;
        reader_ = Descriptor(ends[0]);
        writer = Descriptor(ends[1]);
        return fcntl(reader_, F_SETFL, O_NONBLOCK) == 0;
    }

    int reader() const { return reader_; }
    bool overflown() const { return overflown_; }

    // True when there was something; closes at the end.
    bool read_some()
    {
        char buffer[65536];
        const ssize_t count = reader_ < 0 ? 0 : read(reader_, buffer, sizeof(buffer));
        if (count > 0) {
            const size_t room = most_ - text_.size();
            text_.append(buffer, std::min(size_t(count), room));
            overflown_ |= size_t(count) > room;
            return true;
        }
        if (count == 0 || (errno != EAGAIN && errno != EINTR))
            reader_.reset();
        return false;
    }

    Descriptor writer;

private:
    std::string &text_;
    size_t most_;
    Descriptor reader_;
    bool overflown_ = false;
};

// In memory: the program may read it at any pace or not at all, and nobody waits for it.
Descriptor file_with(std::string_view text)
{
    Descriptor file(memfd_create("input", MFD_CLOEXEC));
    while (file >= 0 && !text.empty()) {
        const ssize_t count = write(file, text.data(), text.size());
        if (count > 0)
            text.remove_prefix(size_t(count));
        else if (errno != EINTR)
            return Descriptor();
    }
    if (file >= 0)
        lseek(file, 0, SEEK_SET);
    return file;
}

// Collects output until the program ends or has to.
Outcome::End follow(const Group &group, Outlet &output, Outlet &messages, const Limits &limits, const GoesOn &goes_on)
{
    const Clock::time_point last = Clock::now() + limits.time;
    Pace pace(goes_on);
    int wait = 1;
    while (!group.ended()) {
        pollfd files[] = {{output.reader(), POLLIN, 0}, {messages.reader(), POLLIN, 0}};
        const bool silent = output.reader() < 0 && messages.reader() < 0; // mostly it ends at once then
        wait = silent ? std::min(2 * wait, STEP) : 1;
        poll(files, 2, silent ? wait : STEP);
        output.read_some();
        messages.read_some();
        if (output.overflown())
            return Outcome::TOO_LONG;
        if (!pace.goes_on())
            return Outcome::STOPPED;
        if (Clock::now() >= last)
            return Outcome::TIMED_OUT;
    }
    return Outcome::EXITED;
}

void tell_ending(Outcome &outcome, bool known, int status)
{
    if (!known) {
        outcome.end = Outcome::UNKNOWN;
    } else if (WIFSIGNALED(status)) {
        outcome.end = Outcome::KILLED;
        outcome.code = WTERMSIG(status);
    } else {
        outcome.code = WEXITSTATUS(status);
    }
}

} // namespace

Outcome run_program(const Program &program, std::string_view input, const Limits &limits, const GoesOn &goes_on)
{
    Outcome outcome;
    Outlet output(outcome.output, limits.output), messages(outcome.messages, MOST_MESSAGES);
    Descriptor source = file_with(input);
    pid_t process = -1;
    if (source >= 0 && output.open() && messages.open())
        process = start_group(program, {source, output.writer, messages.writer}, true);
    if (process < 0) {
        outcome.code = errno;
        return outcome;
    }
    Group group(process);
    source.reset();
    output.writer.reset();
    messages.writer.reset();

    outcome.end = follow(group, output, messages, limits, goes_on);
    int status = 0;
    const bool known = group.end(&status);
    if (outcome.end == Outcome::EXITED) {
        while (!output.overflown() && output.read_some()) {}
        while (messages.read_some()) {}
        if (output.overflown())
            outcome.end = Outcome::TOO_LONG;
        else
            tell_ending(outcome, known, status);
    }
    return outcome;
}

ChildProcess::ChildProcess(const Program &program) : owner_(getpid())
{
    int ends[2];
    const Descriptor nowhere(open("/dev/null", O_RDWR | O_CLOEXEC));
    if (nowhere < 0 || socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0) {
        start_error_ = errno;
        return;
    }
    Descriptor ours(ends[0]);
    const Descriptor theirs(ends[1]);
    process_ = start_group(program, {theirs, nowhere, nowhere}, false);
    if (process_ < 0)
        start_error_ = errno;
    else
        socket_ = std::move(ours);
}

bool ChildProcess::is_ours() const { return owner_ == getpid(); }

void ChildProcess::end()
{
    socket_.reset();
    const pid_t process = std::exchange(process_, -1);
    if (process > 0 && is_ours())
        end_group(process, nullptr);
}

bool ChildProcess::transfer(char *bytes, size_t size, bool sends, const GoesOn &goes_on)
{
    struct Guard { // half a message is the end of every conversation
        ChildProcess *child;
        ~Guard()
        {
            if (child)
                child->end();
        }
    } guard{this};
    if (!is_ours())
        return false;
    Pace pace(goes_on);
    while (size > 0) {
        const ssize_t count = sends ? ::send(socket_, bytes, size, MSG_DONTWAIT | MSG_NOSIGNAL)
                                    : recv(socket_, bytes, size, MSG_DONTWAIT);
        if (count > 0) {
            bytes += count;
            size -= size_t(count);
        } else if (count < 0 && (errno == EAGAIN || errno == EINTR)) {
            pollfd file{socket_, short(sends ? POLLOUT : POLLIN), 0};
            poll(&file, 1, STEP);
        } else {
            return false;
        }
        if (!pace.goes_on())
            return false;
    }
    guard.child = nullptr;
    return true;
}

bool ChildProcess::send(const void *data, size_t size, const GoesOn &goes_on)
{
    return transfer(static_cast<char *>(const_cast<void *>(data)), size, true, goes_on);
}

bool ChildProcess::receive(void *buffer, size_t size, const GoesOn &goes_on)
{
    return transfer(static_cast<char *>(buffer), size, false, goes_on);
}

bool ChildProcess::has_sent(std::chrono::milliseconds most) const
{
    pollfd file{socket_, POLLIN, 0};
    return socket_ < 0 || poll(&file, 1, int(most.count())) > 0;
}

bool ChildProcess::ended() const { return process_ < 0 || !is_ours() || has_ended(process_); }

std::chrono::milliseconds ChildProcess::processor_time() const
{
    clockid_t clock;
    timespec time{};
    if (process_ < 0 || clock_getcpuclockid(process_, &clock) != 0 || clock_gettime(clock, &time) != 0)
        return {};
    return std::chrono::milliseconds(int64_t(time.tv_sec) * 1000 + time.tv_nsec / 1000000);
}

} // namespace child_process
