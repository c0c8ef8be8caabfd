// Workers that are forked while their host has files open, in the middle of a page and between two.
#include <csignal>
#include <functional>
#include <memory>
#include <sys/wait.h>
#include <unistd.h>

#include "media.h"

namespace {

constexpr uint32_t HALF = 30000;

struct Host {
    explicit Host(const Media &media) : folder(media) {}

    _FM_ERROR begin(int medium, int page)
    {
        const std::string name = folder.stream(medium, "page " + std::to_string(page));
        stream = std::make_unique<CFMStream>();
        uint32_t done;
        const _FM_ERROR code = medium == FM_COMPOUND
                                   ? job->CreateStream(("page " + std::to_string(page)).c_str(), FM_READ_WRITE, *stream)
                                   : stream->Open(name.c_str(), FM_CREATE | FM_READ_WRITE);
        return code ? code : stream->Write(text(page).data(), HALF, done);
    }
    _FM_ERROR end(int page)
    {
        uint32_t done;
        const _FM_ERROR code = stream->Write(text(page).data() + HALF, HALF, done);
        return code ? code : stream->Close();
    }
    static std::string text(int page) { return std::string(2 * HALF, char('a' + page % 26)); }

    const Media &folder;
    std::unique_ptr<CFMStorage> job = std::make_unique<CFMStorage>();
    std::unique_ptr<CFMStream> stream;
};

bool is_refused(Host &host)
{
    uint32_t done, kind;
    host.stream->GetStreamType(kind);
    const bool mayRead = kind & FM_PLAIN; // and does not move the host's position
    char byte = 'X';
    CFMStream own;
    return host.stream->Write(&byte, 1, done) == FM_SHARE_VIOLATION &&
           host.stream->Read(&byte, 1, 0, done) == (mayRead ? FM_OK : FM_SHARE_VIOLATION) &&
           host.stream->SetStreamSize(0) == FM_SHARE_VIOLATION &&
           host.job->CreateStream("own", FM_READ_WRITE, own) == FM_SHARE_VIOLATION &&
           host.job->Commit() == FM_SHARE_VIOLATION &&
           own.Open(host.folder.stream(FM_COMPOUND, "own").c_str(), FM_READ) ==
               FM_SHARE_VIOLATION; // the host has the file, as another program would
}

} // namespace

TEST_CASE("workers change nothing that their host had open, and keep nobody out when it has closed")
{
    const Media media;
    Host host(media);
    const std::string file = media / "x.stg|";
    REQUIRE(host.job->Open(file.c_str(), FM_READ_WRITE) == FM_OK);

    int page = 0;
    const auto own_file = [&](int of) { return media / ("own " + std::to_string(of) + ".stg"); };
    const std::function<int()> works[] = {
        [&] { // leaves its functions
            host.stream.reset();
            host.job.reset();
            return 0;
        },
        [&] { return is_refused(host) ? 0 : 1; },
        [&] {
            const bool closed = host.stream->Close() == FM_OK && host.job->Close() == FM_OK && FMQuit() == FM_OK;
            return closed ? 0 : 1;
        },
        [&] { // stores a page of its own
            media.write(own_file(page), "");
            CFMStorage own((own_file(page) + "|").c_str(), FM_CREATE | FM_READ_WRITE);
            CFMStream stream;
            uint32_t done;
            const bool stored = own.CreateStream("page", FM_READ_WRITE, stream) == FM_OK &&
                                stream.Write("own", 3, done) == FM_OK && stream.Close() == FM_OK &&
                                own.Close() == FM_OK;
            return stored ? 0 : 1;
        },
    };
    constexpr int PAGES = 16;
    for (; page < PAGES; ++page) {
        const int medium = page % 8 < 4 ? FM_COMPOUND : FM_PLAIN;
        REQUIRE(host.begin(medium, page) == FM_OK);
        const pid_t worker = fork();
        if (worker == 0)
            _exit(works[page % 4]());
        if (page < PAGES / 2) { // else both work at once
            int status = -1;
            waitpid(worker, &status, 0);
            CHECK(status == 0);
        }
        CHECK(host.end(page) == FM_OK);
    }
    for (int status; wait(&status) > 0;)
        CHECK(status == 0);

    const pid_t idle = fork();
    if (idle == 0)
        for (;;)
            pause();
    CHECK(host.job->Close() == FM_OK);
    for (page = 0; page < PAGES; ++page) {
        CHECK(media.read(media.stream(page % 8 < 4 ? FM_COMPOUND : FM_PLAIN, "page " + std::to_string(page))) ==
              Host::text(page));
        if (page % 4 == 3)
            CHECK(media.read(own_file(page) + "|page") == "own");
    }
    kill(idle, SIGKILL);
    waitpid(idle, nullptr, 0);
}
