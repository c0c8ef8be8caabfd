/*
 * Speaks for the child process over the socket on its standard input: ask takes questions, answer
 * sends replies. During a page, full rises with each slot sent and falls with each EMPTIED that
 * listen reads, so free_slot waits while the host still has all of them. A stop or a lost host
 * comes out of listen as a Failure, which unwinds the scan.
 */
#include "host.h"

#include <cerrno>
#include <chrono>
#include <poll.h>
#include <sys/socket.h>
#include <sys/syscall.h>
#include <thread>
#include <unistd.h>

#include "ring.h"

namespace host {
namespace {

constexpr int SOCKET = STDIN_FILENO, MEMORY = 3;

size_t slot, full; // which is filled next; how many the host has not emptied

const Ring &ring()
{
    static const Ring ring(MEMORY);
    return ring;
}

enum Came { ALL, NOTHING, THE_END };

Came receive(void *buffer, size_t size, int flags = MSG_WAITALL)
{
    ssize_t count;
    do
        count = recv(SOCKET, buffer, size, flags);
    while (count < 0 && errno == EINTR);
    // Anything else short of the full size is the end, be it a closed socket or an error.
    return count == ssize_t(size) ? ALL : count < 0 && errno == EAGAIN ? NOTHING : THE_END;
}

// A host that is gone is noticed at the next question.
void send(Answer answer, const std::string &text)
{
    answer.size = uint32_t(text.size());
    const std::string message = std::string(reinterpret_cast<const char *>(&answer), sizeof answer) + text;
    for (size_t done = 0; done < message.size();) {
        const ssize_t count = ::send(SOCKET, message.data() + done, message.size() - done, MSG_NOSIGNAL);
        if (count < 0 && errno != EINTR)
            return;
        done += size_t(std::max<ssize_t>(count, 0));
    }
}

// What the host says during a page. False when that is nothing.
bool listen(int flags)
{
    Question question;
    const Came came = receive(&question, sizeof question, flags);
    if (came == NOTHING)
        return false;
    if (came == THE_END || question.what == Ask::STOP)
        throw Failure(VSC_STOPPED);
    // STOP has been dealt with, so what is left during a page is EMPTIED.
    --full;
    return true;
}

} // namespace

bool ask(Question &question, std::string &text)
{
    if (receive(&question, sizeof question) != ALL)
        return false;
    text.resize(question.size);
    return text.empty() || receive(text.data(), text.size()) == ALL;
}

void answer(uint32_t value, const std::string &text) { send({VSC_OK, 0, value, 0}, text); }

void answer(const Failure &failure)
{
    send({uint32_t(failure.code), failure.detail, 0, 0}, failure.words + '\n' + failure.about);
}

void begin_page(const Shape &shape)
{
    // The host starts its count anew for each page as well; both must name the same slot by the
    // same number.
    slot = full = 0;
    answer(0, std::string(reinterpret_cast<const char *>(&shape), sizeof shape));
}

uint8_t *free_slot()
{
    while (full == Ring::SLOTS)
        listen(MSG_WAITALL);
    return ring().slot(slot);
}

void send_slot(size_t size)
{
    ++slot;
    ++full;
    answer(uint32_t(size));
}

void check_stop()
{
    while (listen(MSG_DONTWAIT)) {}
}

void end_with_it(int process)
{
    std::thread([process] {
        // A negative descriptor, should pidfd_open fail, is passed over by poll, and the socket
        // alone is watched.
        pollfd ends[] = {{SOCKET, POLLRDHUP, 0}, {int(syscall(SYS_pidfd_open, process, 0)), POLLIN, 0}};
        // getppid catches a host that ended before the watch began: its child has another parent
        // by then. Only an interrupted poll goes round again.
        while (getppid() == process && poll(ends, 2, -1) < 0 && errno == EINTR) {}
        shutdown(SOCKET, SHUT_RDWR); // whoever waits for the host goes on, and closes the device
        std::this_thread::sleep_for(std::chrono::seconds(10));
        _exit(1);
    }).detach();
}

} // namespace host
