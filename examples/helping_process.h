// A part of the work in a process of its own, which ends when this one does.
#pragma once

#include <cerrno>
#include <csignal>
#include <cstdio>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

class HelpingProcess {
public:
    template <class Work>
    explicit HelpingProcess(const Work &work)
    {
        const pid_t parent = getpid();
        process_ = fork();
        if (process_ != 0)
            return;
        prctl(PR_SET_PDEATHSIG, SIGKILL);
        go_first();
        if (getppid() == parent)
            work();
        _exit(0);
    }
    HelpingProcess(const HelpingProcess &) = delete;
    HelpingProcess &operator=(const HelpingProcess &) = delete;
    ~HelpingProcess()
    {
        stop();
        wait();
    }

    void stop() const // as a user would
    {
        if (process_ > 0)
            kill(process_, SIGTERM);
    }
    bool has_ended() { return ended(WNOHANG); }
    void wait() { ended(0); }

private:
    // When memory runs out the system ends one process, and this one can be spared.
    static void go_first()
    {
        if (std::FILE *const file = std::fopen("/proc/self/oom_score_adj", "w")) {
            std::fputs("1000", file);
            std::fclose(file);
        }
    }

    bool ended(int how)
    {
        pid_t answer = 0;
        while (process_ > 0 && (answer = waitpid(process_, nullptr, how)) < 0 && errno == EINTR) {}
        if (answer != 0)
            process_ = -1;
        return process_ < 0;
    }

    pid_t process_;
};
