// A part of the work in a second process, which ends when this one does.
//
//   SecondProcess<Outcome> second(folder + "/messages", [&] { return read_pages(...); });
//   ...                                            // this process's own part
//   std::optional<Outcome> outcome = second.wait(); // none: it did not start, or died
//   second.tell_messages();                        // what it wrote to stderr until then
#pragma once

#include <cerrno>
#include <csignal>
#include <cstdio>
#include <fcntl.h>
#include <optional>
#include <string>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <type_traits>
#include <unistd.h>

template <class Result>
class SecondProcess {
    static_assert(std::is_trivially_copyable_v<Result>);

public:
    template <class Work>
    SecondProcess(const std::string &messages, const Work &work) : messages_(messages)
    {
        int ends[2];
        if (pipe2(ends, O_CLOEXEC) != 0)
            return;
        const pid_t parent = getpid();
        process_ = fork();
        if (process_ == 0) {
            close(ends[0]);
            prctl(PR_SET_PDEATHSIG, SIGKILL);
            if (getppid() != parent || !std::freopen(messages_.c_str(), "w", stderr))
                _exit(1);
            const Result result = work();
            std::fflush(stderr);
            _exit(write(ends[1], &result, sizeof result) != ssize_t(sizeof result));
        }
        close(ends[1]);
        end_ = ends[0];
    }
    SecondProcess(const SecondProcess &) = delete;
    SecondProcess &operator=(const SecondProcess &) = delete;
    ~SecondProcess()
    {
        stop();
        wait();
    }

    void stop() const // as a user would; it answers with what it has
    {
        if (process_ > 0)
            kill(process_, SIGTERM);
    }

    std::optional<Result> wait()
    {
        std::optional<Result> result;
        if (end_ < 0)
            return result;
        Result read_{};
        ssize_t size;
        while ((size = read(end_, &read_, sizeof read_)) < 0 && errno == EINTR) {}
        if (size == ssize_t(sizeof read_))
            result = read_;
        close(end_);
        end_ = -1;
        while (process_ > 0 && waitpid(process_, nullptr, 0) < 0 && errno == EINTR) {}
        process_ = -1;
        return result;
    }

    void tell_messages() const
    {
        std::FILE *const from = std::fopen(messages_.c_str(), "r");
        for (int letter; from && (letter = std::getc(from)) != EOF;)
            std::fputc(letter, stderr);
        if (from)
            std::fclose(from);
    }

private:
    const std::string messages_;
    pid_t process_ = -1;
    int end_ = -1; // of the pipe that its result comes through
};
