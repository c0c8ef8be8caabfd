// An image line by line: one reader and one writer for the process.
#include <mutex>
#include <utility>

#include "API/answers.h"
#include "API/open_things.h"
#include "Ground/page_turns.h"
#include "Platform/locks.h"
#include "imgapi.h"
#include "zovapi.h"

namespace {

// The lock guards the lines, and the end of a reader from the library's stop, which frees its page. What may wait for a page
// is done without it: the start of a stream, and the end of a writer.
struct LineStreams {
    platform::Mutex mutex;
    void *reader = nullptr;
    void *writer = nullptr;

    // Answers the one before.
    void *put(void *&place, void *stream)
    {
        const std::lock_guard lock(mutex);
        return std::exchange(place, stream);
    }

    ZOVERR stop_reader(void *next = nullptr)
    {
        const std::lock_guard lock(mutex);
        void *last = std::exchange(reader, next);
        return last ? ImgStopRead(last) : ZOV_NULL_POINTER;
    }

    void drop_unfinished_image(void *next = nullptr)
    {
        HIMG unfinished = nullptr;
        if (void *last = put(writer, next); last && ImgStopWrite(last, &unfinished) == ZOV_OK && unfinished)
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
    streams().stop_reader();
    streams().drop_unfinished_image();
}

ZOVERR ZovStartReadImg(HIMG image, const RECT *rect, int32_t rotation, uint16_t *value)
{
    ZovTrace(TRACE_LINE, "ZovStartReadImg(HIMG = %p,LPRECT = %p,IMG_ROTATE = %d,WORD * = %p)\n", image, rect, rotation,
             value);
    streams().stop_reader();
    const PageTurn turn(image, PageUse::READS); // the library's stop finds the reader in its place
    void *reader = nullptr;
    const ZOVERR code = ImgStartRead(image, rect, rotation, &reader, value);
    streams().stop_reader(reader); // another thread may have started one
    return TraceReturn(code);
}

ZOVERR ZovReadImg(uint8_t *line)
{
    std::lock_guard lock(streams().mutex);
    return streams().reader && line ? ImgLineRead(streams().reader, line) : ZOV_NULL_POINTER;
}

ZOVERR ZovStopReadImg(void)
{
    ZovTrace(TRACE_LINE, "ZovStopReadImg(void)\n");
    return TraceReturn(streams().stop_reader());
}

ZOVERR ZovStartWriteImg(const IMG_INFO *info)
{
    ZovTrace(TRACE_LINE, "ZovStartWriteImg(LPIMG_INFO = %p)\n", info);
    streams().drop_unfinished_image();
    void *writer = nullptr;
    const ZOVERR code = ImgStartWrite(info, &writer);
    streams().drop_unfinished_image(writer);
    return TraceReturn(code);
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
    void *writer = streams().put(streams().writer, nullptr);
    return answer_with(writer ? ImgStopWrite(writer, image) : ZOV_NULL_POINTER, "\t*phImg=%p\n", image);
}
