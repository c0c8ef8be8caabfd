/*
 * Talks with the child process that drives the scanner: a question goes out as a record with its
 * text, and receive polls until an answer is there, the process has ended or the caller's wait
 * throws. A page is one question with many answers, whose bytes lie in the shared ring and not in
 * the socket. isPageComing_ tells that answers of a page are still due; no other question may go
 * out until they are drained.
 */
#include "program.h"

#include <algorithm>
#include <cstring>
#include <system_error>
#include <unistd.h>

#include "zovfile.h"

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

namespace {

child_process::Program program(const Ring &ring)
{
    char home[4096] = "";
    ZovGetHomePath(home, sizeof home);
    return {home + std::string("qv-scanner"), {std::to_string(getpid())}, {}, {}, {ring.file()}, 0};
}

[[noreturn]] void has_ended() { throw Failure(VSC_DEVICE_FAILED, "its driver has ended unexpectedly"); }

} // namespace

// ring_ is declared before process_, so its file is there for the child to inherit; this side may
// close it only after the start.
ScannerProgram::ScannerProgram() : process_(program(ring_))
{
    ring_.close_file();
    if (const int error = process_.start_error())
        throw Failure(VSC_DEVICE_FAILED, program(ring_).path + ": " + std::system_category().message(error));
}

Reply ScannerProgram::ask(const Request &request, milliseconds most)
{
    send(request);
    return receive([&, last = Clock::now() + most] {
        if (Clock::now() < last)
            return;
        // Ended, so that a late answer cannot be taken for that of the next question.
        process_.end();
        throw Failure(VSC_DEVICE_FAILED, "its driver gave no answer");
    });
}

void ScannerProgram::send(const Request &request)
{
    const Question question{request.what, request.id, request.value, uint32_t(request.text.size())};
    const std::string message = std::string(reinterpret_cast<const char *>(&question), sizeof question) + request.text;
    if (!process_.send(message.data(), message.size()))
        has_ended();
}

Reply ScannerProgram::receive(const Wait &wait)
{
    while (!process_.has_sent(50ms)) {
        if (process_.ended()) // a child of the driver's may still hold the socket
            has_ended();
        wait();
    }
    Answer answer;
    if (!process_.receive(&answer, sizeof answer))
        has_ended();
    std::string text(answer.size, '\0');
    if (!process_.receive(text.data(), text.size()))
        has_ended();
    if (answer.code == VSC_OK)
        return {answer.value, text};

    isPageComing_ = false;
    // With the text Jam, a line end and ADF, end is 3, so words is Jam and about is ADF.
    const size_t end = text.find('\n');
    Failure failure(VSC_CODE(answer.code), text.substr(end + 1));
    failure.detail = answer.detail;
    failure.words = text.substr(0, end);
    throw failure;
}

// ---- pages ----

Shape ScannerProgram::start_page(const Wait &wait)
{
    send({Ask::SCAN});
    isPageComing_ = true;
    // The first part adds one to this, which wraps round to slot 0.
    slot_ = SIZE_MAX;
    done_ = filled_ = 0;
    const std::string text = next_part(wait).text;
    Shape shape{};
    std::memcpy(&shape, text.data(), std::min(sizeof shape, text.size()));
    return shape;
}

// The last one is empty.
Reply ScannerProgram::next_part(const Wait &wait)
{
    Reply part = receive(wait);
    // The first answer has the value 0 but brings the Shape as text, so both must be empty to end
    // the page.
    isPageComing_ = part.value > 0 || !part.text.empty();
    return part;
}

void ScannerProgram::read_page(uint8_t *lines, size_t size, const Wait &wait)
{
    // Asked for 100 bytes with 60 left in the slot, this copies 60, hands the slot back and waits
    // for the next one to bring the other 40.
    while (size > 0) {
        if (done_ == filled_) {
            filled_ = std::min<size_t>(next_part(wait).value, Ring::SLOT);
            done_ = 0;
            ++slot_;
        }
        if (!filled_)
            throw Failure(VSC_INCOMPLETE);
        const size_t count = std::min(size, filled_ - done_);
        std::memcpy(lines, ring_.slot(slot_) + done_, count);
        done_ += count;
        lines += count;
        size -= count;
        if (done_ == filled_)
            send({Ask::EMPTIED});
    }
}

void ScannerProgram::end_page(const Wait &wait) { next_part(wait); }

void ScannerProgram::stop_page() { has_stopped(100ms); } // most devices are quick

// False when the page does not come to its end in time.
bool ScannerProgram::has_stopped(milliseconds most)
{
    const Wait in_time = [last = Clock::now() + most]() {
        if (Clock::now() >= last)
            throw Failure(VSC_DEVICE_FAILED);
    };
    try {
        if (isPageComing_)
            send({Ask::STOP});
        while (isPageComing_)
            next_part(in_time);
    } catch (const Failure &) { // so a stopped page ends, too
    }
    // A failure from the program has cleared isPageComing_ by now; running out of time has not,
    // and the page stays due.
    return !isPageComing_;
}

bool ScannerProgram::is_ready() { return !process_.ended() && has_stopped(10s); }
