#include "writers.h"
#include "zovcore.h"
#include "zovfile.h"

namespace {

struct Failure {
    ZOVERR code;
};

void write(uint32_t handle, std::string_view text)
{
    uint32_t written = 0;
    if (const ZOVERR code = ZovWrite(handle, text.data(), uint32_t(text.size()), &written); code != ZOV_OK)
        throw Failure{code};
    if (written != text.size())
        throw Failure{ZOV_FILE_WRITE};
}

class File {
public:
    explicit File(const char *name)
    {
        if (const ZOVERR code = ZovOpen(name, ZOV_READ_WRITE_CREATE, &handle_); code != ZOV_OK)
            throw Failure{code};
    }
    ~File()
    {
        if (handle_)
            ZovClose(handle_);
    }
    File(const File &) = delete;
    File &operator=(const File &) = delete;

    uint32_t handle() const { return handle_; }
    ZOVERR close()
    {
        const uint32_t handle = handle_;
        handle_ = 0;
        return ZovClose(handle);
    }

private:
    uint32_t handle_ = 0;
};

} // namespace

ZOVERR write_file(const char *name, const std::function<void(const Output &)> &writer, CONV_PROGRESS progress, int from)
{
    try {
        File file(name);
        writer([&](std::string_view part, int percent) {
            write(file.handle(), part);
            if (progress && progress(from + (100 - from) * percent / 100))
                throw Failure{ZOV_STOPPED};
        });
        return file.close();
    } catch (const Failure &failure) {
        return failure.code;
    }
}

ZOVERR write_file(const char *name, std::string_view text)
{
    return write_file(name, [text](const Output &output) { output(text, 100); });
}

void report_lost_letters(int count, const char *codeSet)
{
    if (count > 0)
        ZovSetError(ZOV_CHR_NO_EQUIVALENT, count, codeSet);
}
