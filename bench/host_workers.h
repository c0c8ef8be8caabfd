// A host that forks workers while it has files open, at any moment: in the middle of a page, between two, and from another of
// its threads. Whatever a worker does and however it ends, each page that the host stored with answer 0 is there afterwards,
// and no file stays locked that the host has closed.
#pragma once

#include <atomic>
#include <csignal>
#include <memory>
#include <random>
#include <sys/wait.h>
#include <thread>

#include "fm.h"
#include "host_work.h"

namespace host {

// Thrown by fork_worker in a worker that was forked between two of the host's calls. It leaves run
// too, so whoever calls run has to catch it and end with status 0: uncaught, it would abort the
// worker, and look_at would count a fault.
struct WorkerEnds {}; // thrown through all that the host was doing, as when its functions return

class WorkersAndFiles {
public:
    // Answers the number of faults.
    int run(int rounds)
    {
        reset_settings();
        FMInit();
        page_ = load(PRINT);
        ZovRecognize(page_, nullptr);
        ZovSetTextFormat("Adobe PDF with image on text");
        ZovConvert2Doc(nullptr, (folder + "page.pdf").c_str());
        CFMStorage().Open((folder + "job.stg|").c_str(), FM_CREATE | FM_READ_WRITE);
        for (int round = 0; round < rounds; ++round)
            run_round(round);
        for (int status; wait(&status) > 0;)
            look_at(status);
        dprintf(STDOUT_FILENO, "workers    %d rounds: %d faults\n", rounds, faults_);
        ZovFreeImg(page_);
        FMQuit();
        ZovQuit();
        return faults_;
    }

private:
    // The text follows from the round alone, so a page can be checked 19 rounds later without
    // keeping it. Lengths run from 20000 to 74000: round 27 gives 74000 times 'b', from 27 % 7 = 6
    // and 27 % 26 = 1.
    static std::string text_of(int round)
    {
        return std::string(20000 + size_t(round % 7) * 9000, char('a' + round % 26));
    }

    void run_round(int round)
    {
        const std::string text = text_of(round), name = "page " + std::to_string(round % 20),
                          archive = folder + "archive.tif", plain = folder + "plain";
        const uint32_t size = uint32_t(text.size()), half = size / 2;
        std::atomic<bool> isOver{false};
        std::thread other;
        // Both numbers are drawn here, before the thread starts, so random_ is used by one thread
        // only.
        if (round % 2) // at any moment of what follows
            other = std::thread([&, wait = random_() % 20000, seed = random_()] {
                std::this_thread::sleep_for(std::chrono::microseconds(wait));
                fork_worker(seed, true);
            });
        const auto maybe_fork = [&] {
            if (round % 2 == 0 && random_() % 4 == 0)
                fork_worker(random_(), false);
        };
        {
            CFMStorage job;
            CFMStream page, beside;
            uint32_t done = 0, handle = 0;
            check(job.Open((folder + "job.stg|").c_str(), FM_READ_WRITE), "open the job", round);
            check(job.CreateStream(name.c_str(), FM_READ_WRITE, page), "create a page", round);
            check(beside.Open(plain.c_str(), FM_CREATE | FM_READ_WRITE), "open a plain file", round);
            check(ZovOpen((plain + " 2").c_str(), ZOV_READ_WRITE_CREATE, &handle), "open a handle", round);
            maybe_fork();
            check(page.Write(text.data(), half, done), "write", round);
            check(beside.Write(text.data(), half, done), "write plainly", round);
            check(ZovWrite(handle, text.data(), half, &done), "write to a handle", round);
            maybe_fork();
            check(ZovSaveImg(archive.c_str(), FF_TIFG4, page_, round % 20 != 0), "add to the archive", round);
            check(ZovWrite(handle, text.data() + half, size - half, &done), "write to a handle", round);
            check(beside.Write(text.data() + half, size - half, done), "write plainly", round);
            check(page.Write(text.data() + half, size - half, done), "write", round);
            maybe_fork();
            check(page.Close(), "close the page", round);
            maybe_fork();
            check(ZovClose(handle), "close the handle", round);
            check(beside.Close(), "close the plain file", round);
            check(job.Close(), "close the job", round);
        }
        // Twenty names are reused in turn, so the job holds the last twenty rounds: round 25
        // checks rounds 6 to 25, and page 5 must hold the text of round 25, not that of round 5.
        for (int page = std::max(0, round - 19); page <= round; ++page)
            compare(folder + "job.stg|page " + std::to_string(page % 20), text_of(page), round);
        compare(plain, text, round);
        int32_t pages = 0;
        ZovGetImgFilePageCount(archive.c_str(), &pages);
        // Rounds 0, 20 and 40 pass 0 as the last argument of ZovSaveImg and begin the count again;
        // the others add one page. Round 25 thus expects 6.
        check(pages != round % 20 + 1, "find all pages of the archive", round);
        if (other.joinable())
            other.join();
        std::remove((plain + " 2").c_str());
        std::remove(plain.c_str());
        for (int status; waitpid(-1, &status, WNOHANG) > 0;)
            look_at(status);
    }

    void compare(const std::string &name, const std::string &text, int round)
    {
        CFMStream stream;
        // One byte longer than the text, so that a stream with surplus bytes fails the comparison
        // too.
        std::string found(text.size() + 1, 0);
        uint32_t done = 0;
        check(stream.Open(name.c_str(), FM_READ), "open again", round);
        check(stream.Read(found.data(), uint32_t(found.size()), done), "read", round);
        found.resize(done);
        check(found != text, "find what it stored", round);
    }

    void check(int code, const char *what, int round)
    {
        if (!code)
            return;
        ++faults_;
        dprintf(STDOUT_FILENO, "round %d: the host could not %s: %d\n", round, what,
                code); // workers have no copy of it
    }

    // A worker has its own copy of faults_, so the host learns of its failure through the status.
    // Status 0 and the SIGKILL that a worker sends itself are expected; _exit(1), the alarm's
    // signal or a crash counts as a fault.
    void look_at(int status)
    {
        const bool isKilled = WIFSIGNALED(status) && WTERMSIG(status) == SIGKILL;
        if (status == 0 || isKilled)
            return;
        ++faults_;
        dprintf(STDOUT_FILENO, "a worker ended with status %d\n", status);
    }

    void fork_worker(unsigned seed, bool isBeside)
    {
        if (fork() != 0)
            return;
        // A fork copies only the calling thread, so a lock that another one held would never be
        // released here. SIGALRM ends a worker that hangs on it, and the host's last wait comes to
        // an end.
        alarm(60);
        const std::string own = folder + "own " + std::to_string(getpid());
        bool isRight = true;
        // One seed settles three things: seed / 8 % 4 the work, seed % 30000 the microseconds of
        // delay, seed % 4 the ending. Seed 46 reads the page, since 46 / 8 = 5 and 5 % 4 = 1, and
        // then kills itself, since 46 % 4 = 2.
        switch (seed / 8 % 4) {
        case 0: break;
        case 1: { // reads
            HIMG page = nullptr;
            isRight = ZovLoadImgFilePage((folder + "page.pdf").c_str(), 0, &page) == ZOV_OK;
            ZovFreeImg(page);
            break;
        }
        case 2: { // stores pages of its own
            CFMStorage job;
            CFMStream page;
            uint32_t done = 0;
            isRight = job.Open((own + ".stg|").c_str(), FM_CREATE | FM_READ_WRITE) == FM_OK &&
                      job.CreateStream("page", FM_READ_WRITE, page) == FM_OK && page.Write("text", 4, done) == FM_OK &&
                      page.Close() == FM_OK && job.Close() == FM_OK;
            std::remove((own + ".stg").c_str());
            break;
        }
        case 3:
            isRight = ZovSaveImg((own + ".tif").c_str(), FF_TIFG4, load(PRINT), 0) == ZOV_OK;
            std::remove((own + ".tif").c_str());
        }
        std::this_thread::sleep_for(std::chrono::microseconds(seed % 30000));
        if (!isRight)
            _exit(1);
        // exit runs the exit handlers and the destructors of static objects, _exit neither. The
        // exception runs the destructors of the streams and the storage that the host had open; on
        // the other thread it would leave the thread's function and terminate, so exit takes its
        // place there.
        switch (seed % 4) {
        case 0: exit(0);
        case 1: _exit(0);
        case 2: raise(SIGKILL); break;
        default: isBeside ? exit(0) : throw WorkerEnds();
        }
    }

    std::mt19937 random_{7};
    HIMG page_ = nullptr;
    int faults_ = 0;
};

} // namespace host
