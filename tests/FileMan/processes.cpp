// Several programs with several threads each at work on one compound file.
//
// Each thread has streams of its own, opens them with whatever rights, and notes what it was answered: after a 0 the
// bytes have to be there, and 14 is an answer only while another program has something open. QV_SECONDS makes it last.
#include <atomic>
#include <chrono>
#include <cstdlib>
#include <sys/mman.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

#include "media.h"

namespace {

using namespace std::chrono_literals;

constexpr int PROCESSES = 2, THREADS = 4;

// Between the processes.
struct Board {
    std::atomic<int64_t> begun[PROCESSES], ended[PROCESSES]; // operations that have the file open
    std::atomic<int64_t> done, busy, wrong, chance;
};

class Worker {
public:
    Worker(const std::string &file, Board &board, int process, int thread)
        : board_(board), process_(process), random_(unsigned(process * THREADS + thread + 1)),
          name_(file + "|" + std::to_string(process) + "-" + std::to_string(thread))
    {
    }

    void work()
    {
        constexpr uint32_t SHARES[] = {0, FM_DENY_NONE, FM_EXCLUSIVE};
        const uint32_t share = SHARES[random_() % 3];
        switch (random_() % 5) {
        case 0: return write(FM_CREATE | FM_READ_WRITE | share);
        case 1: return write(FM_READ_WRITE | FM_TRANSACTED);
        case 2: return ask();
        case 3: return copy();
        default: return read(FM_READ | (random_() % 2 ? share : uint32_t(FM_DENY_WRITE)));
        }
    }

private:
    // Runs an operation that has the file open, and looks at its answer.
    template <class Operation>
    bool done(Operation operation)
    {
        const int64_t endedBefore = board_.ended[1 - process_];
        ++board_.begun[process_];
        const int code = operation();
        ++board_.ended[process_];
        const bool wasAlone = board_.begun[1 - process_] == endedBefore;
        ++board_.done;
        if (code == FM_SHARE_VIOLATION) {
            ++board_.busy;
            board_.chance += wasAlone;
        } else if (code != FM_OK && !(code == FM_NOT_FOUND && text_.empty())) {
            ++board_.wrong;
        }
        return code == FM_OK;
    }

    void write(uint32_t mode)
    {
        if (text_.empty() && !(mode & FM_CREATE))
            return;
        const std::string next(random_() % 9000 + 1, char('a' + random_() % 26));
        const bool isDone = done([&] {
            CFMStream stream;
            uint32_t count;
            int code = stream.Open(name_.c_str(), mode);
            if (code || (code = stream.SetStreamSize(0)) ||
                (code = stream.Write(next.data(), uint32_t(next.size()), count)))
                return code;
            if (mode & FM_TRANSACTED && (code = stream.Commit()))
                return code;
            return int(stream.Close());
        });
        if (isDone)
            text_ = next;
    }

    void read(uint32_t mode)
    {
        std::string found(10000, 0);
        const bool isDone = done([&] {
            CFMStream stream;
            uint32_t count = 0;
            int code = stream.Open(name_.c_str(), mode);
            if (code || (code = stream.Read(found.data(), uint32_t(found.size()), count)))
                return code;
            found.resize(count);
            return int(stream.Close());
        });
        board_.wrong += isDone && found != text_;
    }

    void ask()
    {
        bool exists = false;
        if (done([&] { return CFMStream::IsExistingStream(name_.c_str(), exists); }))
            board_.wrong += exists == text_.empty();
    }

    void copy()
    {
        const std::string other = name_ + " copy";
        if (!text_.empty() && done([&] { return CFMStream::Copy(other.c_str(), name_.c_str(), 0, false); }))
            done([&] { return CFMStream::Remove(other.c_str()); });
    }

    Board &board_;
    const int process_;
    std::mt19937 random_;
    const std::string name_;
    std::string text_; // what the stream holds
};

} // namespace

TEST_CASE("whoever was answered 0 finds his bytes, whatever other threads and programs do with the file")
{
    constexpr int FEWEST = 100; // operations, however busy the machine is
    const Media media;
    const std::string file = media / "x.stg";
    const char *const wanted = std::getenv("QV_SECONDS");
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(wanted ? std::atoi(wanted) : 3);
    auto *const board =
        static_cast<Board *>(mmap(nullptr, sizeof(Board), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
    REQUIRE(board != MAP_FAILED);
    const auto run = [&](int process) {
        std::thread threads[THREADS];
        for (int i = 0; i < THREADS; ++i)
            threads[i] = std::thread([&, i] {
                for (Worker worker(file, *board, process, i);
                     std::chrono::steady_clock::now() < end || board->done < FEWEST;)
                    worker.work();
            });
        for (std::thread &thread : threads)
            thread.join();
    };
    const pid_t child = fork();
    if (child == 0) {
        run(1);
        _exit(0);
    }
    run(0);
    int status = -1;
    waitpid(child, &status, 0);
    CHECK(status == 0);
    MESSAGE(board->done.load(), " operations, ", board->busy.load(), " found the file in use");
    CHECK(board->wrong == 0);
    CHECK(board->chance == 0);
    munmap(board, sizeof(Board));
}
