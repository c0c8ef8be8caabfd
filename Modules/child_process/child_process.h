// Programs that work for a module: converters, engines and readers that are run, not linked.
//
//   run_program     runs one to its end: input, output and messages as text, a time-out, a limit for the output
//   ChildProcess    keeps one running and talks with it over a socket, request by request
//
// A program is started by its full path, without a shell and without the host's descriptors, in a process group of its
// own. Whatever way a call ends, also by an exception from the callback, the whole group has ended with it: no zombie
// and no descriptor stays behind, and no signal reaches the host. Several threads may run programs side by side.
//
// While a call waits it asks `goes_on` every 50 ms, in the calling thread; false ends the program. Times in wall clock
// or processor time are checked there too.
#pragma once

#include <chrono>
#include <cstddef>
#include <functional>
#include <string>
#include <string_view>
#include <sys/types.h>
#include <vector>

#include "Platform/descriptor.h"

namespace child_process {

using platform::Descriptor, platform::LastingDescriptor;

struct Program {
    std::string path;                   // full
    std::vector<std::string> arguments; // without the program's own name
    std::vector<std::string> variables; // "NAME=value", beside or in place of the host's
    std::string folder;                 // to work in; the host's when empty
    std::vector<int> files;             // descriptors of the caller's that the program finds as 3, 4, ...
    size_t memory = 0;                  // most bytes of address space; 0 is no limit
};

using GoesOn = std::function<bool()>;

struct Outcome {
    enum End {
        EXITED,      // code: the exit code, 0 for success by custom
        UNKNOWN,     // it ended, but the host ignores SIGCHLD or waits for every child itself: look at what it made
        KILLED,      // code: the signal that ended it
        NOT_STARTED, // code: errno; ENOENT for a missing program
        TIMED_OUT,
        STOPPED, // by `goes_on`
        TOO_LONG // it wrote more than asked; `output` holds as much as that
    };
    End end = NOT_STARTED;
    int code = 0;
    std::string output;
    std::string messages; // the first 4096 bytes of its standard error
};

struct Limits {
    std::chrono::milliseconds time{60000};
    size_t output = 64 << 20; // bytes
};

// The program reads `input` as its standard input, as a file. Ends with the calling thread, should that be killed.
Outcome run_program(const Program &program, std::string_view input = {}, const Limits &limits = {},
                    const GoesOn &goes_on = {});

// In a forked child the parent's program counts as ended, and goes on for the parent: start another one.
//
// A program of our own that answers requests. Its standard input is a stream socket, to be read and written; its output
// and messages go nowhere. It should end by itself when the socket closes, for a host that was killed.
class ChildProcess {
public:
    explicit ChildProcess(const Program &program);
    ~ChildProcess() { end(); }
    ChildProcess(const ChildProcess &) = delete;
    ChildProcess &operator=(const ChildProcess &) = delete;

    // 0 after a start; else errno.
    int start_error() const { return start_error_; }

    // All bytes or a failure, after which the program has ended: it died, closed the socket or was stopped.
    bool send(const void *data, size_t size, const GoesOn &goes_on = {});
    bool receive(void *buffer, size_t size, const GoesOn &goes_on = {});

    // Waits until there is something to receive, or until the socket has closed: receiving tells which.
    bool has_sent(std::chrono::milliseconds most) const;

    // It died, or was ended by a failure.
    bool ended() const;

    // That the program has used so far, all threads together; 0 when it has ended.
    std::chrono::milliseconds processor_time() const;

    void end();

private:
    bool is_ours() const;
    bool transfer(char *bytes, size_t size, bool sends, const GoesOn &goes_on);

    pid_t process_ = -1, owner_ = -1;
    LastingDescriptor socket_;
    int start_error_ = 0;
};

} // namespace child_process
