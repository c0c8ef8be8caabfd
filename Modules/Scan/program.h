// The program beside this module that drives the scanner: starts it, asks it one question at a time, ends it.
//
// Questions and pages throw a Failure: the program's own, or that it has ended, by a driver's fault or from outside.
#pragma once

#include <chrono>
#include <functional>
#include <string>

#include "child_process.h"
#include "failure.h"
#include "messages.h"
#include "ring.h"

struct Request {
    Ask what;
    uint32_t id = 0, value = 0;
    std::string text{};
};

struct Reply {
    uint32_t value;
    std::string text;
};

class ScannerProgram {
public:
    using milliseconds = std::chrono::milliseconds;

    ScannerProgram();

    // Most devices answer at once; but lamps warm up, and a list of devices searches the network.
    Reply ask(const Request &request, milliseconds most = std::chrono::minutes(2));

    // A page. `wait` is called again and again while nothing comes, and may throw.
    using Wait = std::function<void()>;
    Shape start_page(const Wait &wait);
    void read_page(uint8_t *lines, size_t size, const Wait &wait);
    void end_page(const Wait &wait);
    // A device may need seconds to bring its lamp back or to throw the paper out: this does not wait for that.
    void stop_page();

    // Whether it can be asked; waits for the end of a page that was stopped, for some seconds.
    bool is_ready();

private:
    void send(const Request &request);
    Reply receive(const Wait &wait);
    Reply next_part(const Wait &wait);
    bool has_stopped(milliseconds most);

    Ring ring_;
    child_process::ChildProcess process_;
    bool isPageComing_ = false;
    size_t slot_ = 0;              // of the ring, that is read now
    size_t done_ = 0, filled_ = 0; // bytes of it
};
