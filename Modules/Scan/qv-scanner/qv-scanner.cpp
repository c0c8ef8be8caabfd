// qv-scanner HOST: drives a scanner for the module beside it, whose process has the number HOST.
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <new>
#include <pthread.h>
#include <unistd.h>

#include "host.h"
#include "sane_status.h"
#include "scanner.h"
#include "sheet.h"

// Drivers read in a thread that they cancel at the end of a page, and ask for it to be cancelled wherever it stands:
// also inside the C library, with a lock that then stays closed for ever. They find this function before the library's.
// It leaves their threads as all threads begin, to be cancelled only where they wait.
extern "C" __attribute__((visibility("default"))) int pthread_setcanceltype(int, int *before)
{
    if (before)
        *before = PTHREAD_CANCEL_DEFERRED;
    return 0;
}

namespace {

std::unique_ptr<Scanner> scanner;

Scanner &device()
{
    if (!scanner)
        throw Failure(VSC_NO_DEVICE);
    return *scanner;
}

void open(const std::string &name)
{
    static const SANE_Status started = sane_init(nullptr, nullptr);
    check(started);
    scanner = nullptr; // before another one is opened: it may be the same
    scanner = std::make_unique<Scanner>(name);
    host::answer(0, scanner->name());
}

void close()
{
    if (scanner)
        scanner->cancel();
    scanner = nullptr;
    sane_exit();
}

void serve(const Question &question, const std::string &text)
{
    switch (question.what) {
    case Ask::OPEN: return open(text);
    case Ask::NEXT: return host::answer(0, Scanner::next_after(device().name()));
    case Ask::OPTION: {
        const size_t equals = text.find('=');
        device().set_option(text.substr(0, equals), text.substr(equals + 1));
        return host::answer(0);
    }
    case Ask::SET: device().set(question.id, uint16_t(question.value)); return host::answer(0);
    case Ask::GET: return host::answer(device().get(question.id));
    case Ask::CAPABILITY: return host::answer(device().capability(question.id));
    case Ask::MAKER: return host::answer(0, device().about(false));
    case Ask::MODEL: return host::answer(0, device().about(true));
    case Ask::FEEDER: device().ask_feeder(); return host::answer(0);
    case Ask::SCAN: scan_sheet(device()); return host::answer(0);
    case Ask::EMPTIED:
    case Ask::STOP: return; // the page has ended meanwhile
    case Ask::CLOSE: close(); return host::answer(0);
    }
}

} // namespace

int main(int count, char **arguments)
{
    if (count != 2)
        return std::fputs("This program works for the scanner module, which starts it.\n", stderr), 1;
    std::signal(SIGPIPE, SIG_IGN); // a driver's thread may write when nobody reads any more
    host::end_with_it(std::atoi(arguments[1]));
    Question question{};
    for (std::string text; host::ask(question, text);) {
        try {
            serve(question, text);
        } catch (const Failure &failure) {
            host::answer(failure);
        } catch (const std::bad_alloc &) {
            host::answer(Failure(VSC_NO_MEMORY));
        }
    }
    if (question.what != Ask::CLOSE)
        close();
    _exit(0); // drivers may have left threads behind
}
