// Opens invented compound files, reads what they hold and changes it.
#include <string>
#include <sys/mman.h>
#include <unistd.h>

#include "FileMan/Compound/cfb.h"

namespace {

int budget; // elements and megabytes that one input may cost

void walk(cfb::Storage storage, int depth)
{
    for (const cfb::Entry &entry : storage.list()) {
        if (--budget < 0 || depth > 50)
            return;
        if (entry.isStorage) {
            walk(storage.storage(entry.name), depth + 1);
            continue;
        }
        std::string text(std::min<size_t>(size_t(entry.size), 1 << 20), 0);
        try {
            storage.stream(entry.name).read(entry.size / 2, text.data(), text.size());
        } catch (const cfb::Error &) {
        }
    }
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    static const int memory = memfd_create("compound", 0);
    static const std::string name = "/proc/self/fd/" + std::to_string(memory);
    if (ftruncate(memory, 0) || pwrite(memory, data, size, 0) < 0)
        return 0;
    budget = 200;
    try {
        const auto file = cfb::File::open(name);
        walk(file->root(), 0);
        if (!file->writable())
            return 0;
        const std::string text(5000, 'x');
        for (const cfb::Entry &entry : file->root().list())
            if (!entry.isStorage && --budget > 0)
                file->root().stream(entry.name).write(entry.size % 5000, text.data(), text.size());
        if (!file->root().find(u"new"))
            file->root().create_storage(u"new").create_stream(u"new").write(0, text.data(), 100);
        file->commit();
    } catch (const cfb::Error &) {
    }
    return 0;
}
