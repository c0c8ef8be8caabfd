// A program of ours that runs beside this process, with memory that both see and two lines to talk over.
//
//   auto viewer = Companion::start("qv-viewer", sizeof(Block));       // null when there is none
//   viewer->tell(Companion::COMMANDS);
//   if (viewer->wait(Companion::COMMANDS, 1000) != Companion::CAME) ...
//
// A line carries single bytes. The program finds the first as its standard input, the memory as descriptor 3 and the
// second line as 4; its only argument is "3". It has no other descriptor of the host, and goes on when the host ends;
// the end of this object ends it, but not that of a forked child's copy.
#pragma once

#include <cstddef>
#include <memory>
#include <string>

#include "Platform/forks.h"

namespace platform {

class Companion {
public:
    enum Line { COMMANDS, EVENTS };
    enum Answer { CAME, TIME_OVER, ENDED };
    static constexpr int FOREVER = -1;

    // The program lies beside the library or in the search path.
    static std::unique_ptr<Companion> start(const std::string &program, size_t bytes);
    ~Companion();
    Companion(const Companion &) = delete;
    Companion &operator=(const Companion &) = delete;

    void *memory() const { return memory_; }
    bool tell(Line line); // false when the program has ended
    Answer wait(Line line, int milliseconds);
    void end(); // waits in other threads then answer ENDED

private:
    Companion() = default;
    bool share(size_t bytes);
    bool run(const std::string &program);

    const Maker maker_{};
    void *memory_ = nullptr;
    size_t bytes_ = 0;
    int file_ = -1;
    int lines_[2] = {-1, -1}, theirs_[2] = {-1, -1};
    int process_ = -1; // its descriptor: the number might belong to another program by now
};

} // namespace platform
