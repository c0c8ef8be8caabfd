// 1-bit areas as lines of one byte a pixel, and the black runs of their columns.

#include <algorithm>
#include <vector>

#include "IMG/answers.h"
#include "IMG/areas/area.h"
#include "IMG/lines/line_reader.h"
#include "qvkit/kernels.h"

namespace {

struct ByteStream {
    std::unique_ptr<LineReader> reader; // null when writing
    std::vector<uint8_t> line;

    std::unique_ptr<BitmapLock> lock;
    CImage *image = nullptr;
    RECT rect{};
    int32_t next = 0;
};

ZOVERR check_depth(const CImage *image) { return image->BitsPerPixel() == 1 ? ZOV_OK : RetImgErrorCode(ZOV_IMG_DEPTH); }

} // namespace

ZOVERR StartReadB(CImage *image, const RECT *rect, int32_t rotation, void **handle)
{
    return flat([&]() -> ZOVERR {
        *handle = nullptr;
        if (ZOVERR code = check_depth(image))
            return code;
        auto stream = std::make_unique<ByteStream>();
        stream->reader = LineReader::open(*image, rect, rotation);
        if (!stream->reader)
            return failure();
        stream->line.resize(stream->reader->bytes_per_line());
        *handle = stream.release();
        return ZOV_OK;
    });
}

ZOVERR ReadB(void *handle, uint8_t *out)
{
    return flat([&]() -> ZOVERR {
        auto *stream = static_cast<ByteStream *>(handle);
        if (!stream || !stream->reader)
            return RetImgErrorCode(ZOV_IMG_HANDLE);
        if (!stream->reader->read(stream->line.data()))
            return failure();
        const int32_t pixels = stream->reader->pixels();
        Bits1To8Line(stream->line.data(), out, 0, pixels / 8 - 1, pixels % 8);
        return ZOV_OK;
    });
}

ZOVERR StartWriteB(CImage *image, const RECT *rect, void **handle)
{
    return flat([&]() -> ZOVERR {
        *handle = nullptr;
        if (ZOVERR code = check_depth(image))
            return code;
        auto stream = std::make_unique<ByteStream>();
        stream->image = image;
        stream->rect = rect ? *rect : image->Bounds();
        if (!image->RectValidate(&stream->rect))
            return failure();
        stream->next = stream->rect.top;
        stream->lock = std::make_unique<BitmapLock>(image);
        if (!*stream->lock)
            return failure();
        *handle = stream.release();
        return ZOV_OK;
    });
}

ZOVERR WriteB(void *handle, const uint8_t *line)
{
    return flat([&]() -> ZOVERR {
        auto *stream = static_cast<ByteStream *>(handle);
        if (!stream || !stream->image)
            return RetImgErrorCode(ZOV_IMG_HANDLE);
        if (stream->next >= stream->rect.bottom)
            return RetImgErrorCode(ZOV_IMG_NOTHING_FOUND);
        ThresholdArea(stream->image->GetLineAddress(stream->next++), 0, line, 0, 1, 0, 0, width_of(stream->rect), 1, 8,
                      stream->rect.left, 0, 0, 0, 0, nullptr);
        return ZOV_OK;
    });
}

ZOVERR StopB(void *handle)
{
    delete static_cast<ByteStream *>(handle);
    return ZOV_OK;
}

// ---- runs of columns ----

namespace {

struct ColumnRuns {
    CImage image;
    std::unique_ptr<LineReader> reader;
    std::vector<uint8_t> column;
    int32_t top = 0;
};

thread_local std::unique_ptr<ColumnRuns> columnRuns;

} // namespace

ZOVERR VRunsInit(uint8_t *bits, uint32_t bytesPerLine, uint32_t lines)
{
    return flat([&]() -> ZOVERR {
        VRunsQuit();
        auto runs = std::make_unique<ColumnRuns>();
        if (bytesPerLine > INT32_MAX / 8 || lines > INT32_MAX)
            return RetImgErrorCode(ZOV_PARAMETER);
        const tagIMAGE bitmap = {bits, int32_t(8 * bytesPerLine), int32_t(lines), int32_t(bytesPerLine), 300, 300, 1};
        if (!runs->image.Attach(bitmap))
            return failure();
        runs->column.resize((lines + 7) / 8);
        columnRuns = std::move(runs);
        return ZOV_OK;
    });
}

ZOVERR VRunsOpenRect(const RECT *rect)
{
    return flat([&]() -> ZOVERR {
        if (!columnRuns)
            return RetImgErrorCode(ZOV_IMG_HANDLE);
        columnRuns->reader.reset();
        columnRuns->reader = LineReader::open(columnRuns->image, rect, IMG_ROTATE_LEFT | IMG_ROTATE_MIRROR);
        columnRuns->top = rect ? rect->top : 0;
        return columnRuns->reader ? ZOV_OK : failure();
    });
}

int32_t VRuns(int32_t *runs, int32_t maximum)
{
    int32_t count = 0;
    flat([&]() -> ZOVERR {
        ColumnRuns *state = columnRuns.get();
        if (!state || !state->reader)
            return RetImgErrorCode(ZOV_IMG_HANDLE);
        if (!state->reader->read(state->column.data()))
            return failure();
        count = GetLineRuns(state->column.data(), reinterpret_cast<RUN *>(runs), maximum, 0, state->reader->pixels());
        for (int32_t i = 0; i < 2 * count; ++i)
            runs[i] += state->top;
        return ZOV_OK;
    });
    return count;
}

void VRunsCloseRect(void)
{
    if (columnRuns)
        columnRuns->reader.reset();
}

void VRunsQuit(void)
{
    if (columnRuns) {
        columnRuns->reader.reset();
        columnRuns.reset();
    }
}
