// What every entry point on images needs: statuses out of exceptions, and the pixels of a locked image.
//
// Inside ImgProc a failure is thrown as its status. The image functions beneath leave theirs in the thread's image
// error word; check() turns that into an exception as well.
#pragma once

#include <utility>

#include "Ground/guard.h"
#include "Ground/job_worker.h"
#include "IMG/pixel_rows.h"
#include "img.h"
#include "imgapi.h"

[[noreturn]] inline void fail_as_image()
{
    const ZOVERR code = GetImgErrorCode();
    throw code == ZOV_OK ? ZOV_FAULT : code;
}

template <class Result>
Result check(Result result)
{
    if (!result)
        fail_as_image();
    return result;
}

// The status of a call; a failure also goes into the image error word.
template <class Call>
ZOVERR status_of(Call &&call)
{
    const ZOVERR code = guarded([&] {
        call();
        return ZOV_OK;
    });
    return code == ZOV_OK ? code : RetImgErrorCode(code);
}

// The same as 1 or 0.
template <class Call>
int32_t success_of(Call &&call)
{
    return status_of(std::forward<Call>(call)) == ZOV_OK;
}

// Tells the host of one more step of the preparation, which it may stop.
inline void progress_step()
{
    if (PreprocCallback() != ZOV_OK)
        throw ZOV_STOPPED;
}

// Within a step that takes long on a large page.
inline void still_wanted()
{
    if (report_again() != ZOV_OK)
        throw ZOV_STOPPED;
}

inline BitmapView pixels_of(const CImage *image, uint8_t *bits)
{
    const std::ptrdiff_t stride = image->BytesPerLine();
    if (image->GetFormat() & IMG_FORMAT_BOTTOMUP)
        return {bits + stride * (image->Height() - 1), image->Width(), image->Height(), -stride};
    return {bits, image->Width(), image->Height(), stride};
}

// The pixels of an image, locked for as long as the object lives.
class LockedPixels : public BitmapView {
public:
    explicit LockedPixels(CImage *image) : lock_(image)
    {
        if (!lock_)
            fail_as_image();
        static_cast<BitmapView &>(*this) = pixels_of(image, lock_.bits());
    }

private:
    BitmapLock lock_;
};
