// An image line by line: one reader and one writer for the process.
#include <mutex>

#include "API/answers.h"
#include "API/open_things.h"
#include "Platform/locks.h"
#include "imgapi.h"
#include "zovapi.h"

namespace {

struct LineStreams {
    platform::Mutex mutex;
    void *reader = nullptr;
    void *writer = nullptr;

    ZOVERR stop_reader()
    {
        void *handle = reader;
        reader = nullptr;
        return handle ? ImgStopRead(handle) : ZOV_NULL_POINTER;
    }

    ZOVERR stop_writer(HIMG *image)
    {
        void *handle = writer;
        writer = nullptr;
        return handle ? ImgStopWrite(handle, image) : ZOV_NULL_POINTER;
    }

    void drop_unfinished_image()
    {
        HIMG unfinished = nullptr;
        if (stop_writer(&unfinished) == ZOV_OK && unfinished)
            ZovFreeImg(unfinished);
    }
};

LineStreams &streams()
{
    static LineStreams &state = *new LineStreams;
    return state;
}

} // namespace

void close_line_streams()
{
    std::lock_guard lock(streams().mutex);
    streams().stop_reader();
    streams().drop_unfinished_image();
}

ZOVERR ZovStartReadImg(HIMG image, const RECT *rect, int32_t rotation, uint16_t *value)
{
    ZovTrace(TRACE_LINE, "ZovStartReadImg(HIMG = %p,LPRECT = %p,IMG_ROTATE = %d,WORD * = %p)\n", image, rect, rotation,
             value);
    std::lock_guard lock(streams().mutex);
    streams().stop_reader();
    return TraceReturn(ImgStartRead(image, rect, rotation, &streams().reader, value));
}

ZOVERR ZovReadImg(uint8_t *line)
{
    std::lock_guard lock(streams().mutex);
    return streams().reader && line ? ImgLineRead(streams().reader, line) : ZOV_NULL_POINTER;
}

ZOVERR ZovStopReadImg(void)
{
    ZovTrace(TRACE_LINE, "ZovStopReadImg(void)\n");
    std::lock_guard lock(streams().mutex);
    return TraceReturn(streams().stop_reader());
}

ZOVERR ZovStartWriteImg(const IMG_INFO *info)
{
    ZovTrace(TRACE_LINE, "ZovStartWriteImg(LPIMG_INFO = %p)\n", info);
    std::lock_guard lock(streams().mutex);
    streams().drop_unfinished_image();
    return TraceReturn(ImgStartWrite(info, &streams().writer));
}

ZOVERR ZovWriteImg(uint8_t *line)
{
    ZovTrace(TRACE_LINE, ".");
    std::lock_guard lock(streams().mutex);
    return streams().writer && line ? ImgLineWrite(streams().writer, line) : ZOV_NULL_POINTER;
}

ZOVERR ZovStopWriteImg(HIMG *image)
{
    ZovTrace(TRACE_LINE, "ZovStopWriteImg(HIMG * = %p)\n", image);
    if (!image)
        return TraceReturn(ZOV_NULL_POINTER);
    std::lock_guard lock(streams().mutex);
    return answer_with(streams().stop_writer(image), "\t*phImg=%p\n", image);
}
