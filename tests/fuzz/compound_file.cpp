// Opens invented compound files, reads what they hold, changes it, and reads them again.
#include <cstdlib>
#include <string>
#include <sys/mman.h>
#include <unistd.h>

#include "FileMan/Compound/cfb.h"

namespace {

int budget; // elements and megabytes that one input may cost

void walk(cfb::Storage storage)
{
    for (const cfb::Entry &entry : storage.list()) {
        // Storages are counted before they are entered, so even one that contains itself comes to
        // an end. The budget then stays below zero, and the outer loops stop at their next entry.
        if (--budget < 0)
            return;
        if (entry.isStorage) {
            walk(storage.storage(entry.name));
            continue;
        }
        // At most one megabyte is asked for, whatever size the entry claims. Reading starts at its
        // middle, so an entry of 100 bytes is asked for bytes 50 to 149, past its end.
        std::string text(std::min<size_t>(size_t(entry.size), 1 << 20), 0);
        try {
            storage.stream(entry.name).read(entry.size / 2, text.data(), text.size());
        } catch (const cfb::Error &) {
        }
    }
}

void change(cfb::Storage root)
{
    const std::string text(5000, 'x');
    for (const cfb::Entry &entry : root.list()) {
        if (--budget < 0)
            return;
        // A stream of 3000 bytes is written from 3000 up to 8000, one of 12000 from 2000 up to
        // 7000, within its old length.
        if (entry.isStorage)
            entry.name.size() % 2 ? root.destroy(entry.name) : root.copy_element(entry.name, root, u"copy");
        else
            root.stream(entry.name).write(entry.size % 5000, text.data(), text.size());
    }
    if (!root.find(u"new"))
        root.create_storage(u"new").create_stream(u"new").write(0, text.data(), 100);
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    static const int memory = memfd_create("compound", 0);
    static const std::string name = "/proc/self/fd/" + std::to_string(memory);
    if (ftruncate(memory, 0) || pwrite(memory, data, size, 0) < 0)
        return 0;
    budget = 200;
    bool isCommitted = false;
    try {
        cfb::File::look(name);
        const auto file = cfb::File::open(name);
        walk(file->root());
        if (!file->writable())
            return 0;
        change(file->root());
        file->commit();
        // An error before this point only means that the input was refused; one that leaves the
        // second walk aborts.
        isCommitted = true;
    } catch (const cfb::Error &) {
    }
    if (!isCommitted)
        return 0;
    try { // what was committed is whole
        budget = 200;
        walk(cfb::File::open(name)->root());
    } catch (const cfb::Error &) {
        std::abort();
    }
    return 0;
}
