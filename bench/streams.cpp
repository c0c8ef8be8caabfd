// Streams of the file manager beside those of the C library: 64 MB in blocks of 1 KB.
#include <cstdio>
#include <string>
#include <vector>

#include "fm.h"
#include "rounds.h"

namespace {

// Writes and reads 65536 blocks of 1024 bytes through CFMStream and through stdio, taking turns
// under bench::compare. Each write comparison must come before its read comparison, because it
// leaves the data that is then read. Our side runs once on a file and once on "*stream", the case
// printed as memory; the peer uses a disk file both times. FMInit and FMQuit enclose all use of
// the streams.
constexpr uint32_t BLOCK = 1024, BLOCKS = 64 << 10;

void write_ours(const std::string &name, const std::vector<char> &block)
{
    CFMStream stream(name.c_str(), FM_CREATE | FM_EXCLUSIVE | FM_READ_WRITE);
    uint32_t done;
    for (uint32_t i = 0; i < BLOCKS; ++i)
        stream.Write(block.data(), BLOCK, done);
    stream.Close();
}

void read_ours(const std::string &name, std::vector<char> &block)
{
    CFMStream stream(name.c_str(), FM_READ | FM_DENY_WRITE);
    uint32_t done;
    // The end shows only as a read of no bytes, so the loop makes one more call after the last
    // block, as the peer's does.
    do
        stream.Read(block.data(), BLOCK, done);
    while (done);
}

void write_theirs(const std::string &name, const std::vector<char> &block)
{
    std::FILE *const file = std::fopen(name.c_str(), "wb");
    for (uint32_t i = 0; i < BLOCKS; ++i)
        std::fwrite(block.data(), 1, BLOCK, file);
    std::fclose(file);
}

void read_theirs(const std::string &name, std::vector<char> &block)
{
    std::FILE *const file = std::fopen(name.c_str(), "rb");
    while (std::fread(block.data(), 1, BLOCK, file) > 0) {}
    std::fclose(file);
}

} // namespace

int main()
{
    FMInit();
    char folder[300];
    CFMStorage::GetTempStorageName(folder, sizeof folder);
    const std::string name = folder + std::string("stream"), peer = folder + std::string("peer");
    // One block serves both directions: the writers send it again and again, and the readers
    // overwrite it with the same bytes.
    std::vector<char> block(BLOCK, 'x');
    const auto peers_write = [&] { write_theirs(peer, block); };
    const auto peers_read = [&] { read_theirs(peer, block); };
    bench::compare(
        "file, write", [&] { write_ours(name, block); }, peers_write);
    bench::compare(
        "file, read", [&] { read_ours(name, block); }, peers_read);
    bench::compare(
        "memory, write", [&] { write_ours("*stream", block); }, peers_write);
    bench::compare(
        "memory, read", [&] { read_ours("*stream", block); }, peers_read);
    // Comes after the last read, since the comparisons share the files made earlier.
    CFMStorage::Remove(folder, true);
    FMQuit();
}
