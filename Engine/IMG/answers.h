// How the flat image functions answer: a status, with the failure in the thread's image error word.
#pragma once

#include "Ground/guard.h"
#include "IMG/registry.h"
#include "img.h"
#include "imgapi.h"

// 65 when a pointer that a function cannot do without is null.
template <class... Pointers>
ZOVERR need(Pointers... pointers)
{
    return (pointers && ...) ? ZOV_OK : RetImgErrorCode(ZOV_NULL_POINTER);
}

// The status of a call that answered 0 or null.
inline ZOVERR failure()
{
    ZOVERR code = GetImgErrorCode();
    return code ? code : ZOV_FAULT;
}

// For the calls of an image, which answer 1 for success.
inline ZOVERR answer(int32_t success) { return success ? ZOV_OK : failure(); }

// Runs the body of an exported function; an exception becomes its status.
template <class Work>
ZOVERR flat(Work &&work) noexcept
{
    const platform::NotCancelled here;
    try {
        return work();
    } catch (...) {
        return RetImgErrorCode(guarded([]() -> ZOVERR { throw; }));
    }
}

// The same in a turn with the image behind a handle.
template <class Work>
ZOVERR with_image(HIMG handle, PageUse use, Work &&work) noexcept
{
    return flat([&]() -> ZOVERR {
        const ImageTurn given(handle, use);
        return given.refusal() ? given.refusal() : work(*given.image());
    });
}

// The black-and-white twin goes, because the pixels are about to change; 779 while somebody reads it.
inline ZOVERR drop_bin(CImage &image)
{
    if (image.GetBin() && image.GetBin()->GetLockCounter() > 0)
        return RetImgErrorCode(ZOV_IMG_LOCKED);
    if (image.GetBin())
        image.AttachBin(nullptr, 0, 0);
    return ZOV_OK;
}

// The black-and-white twin stays, because it was changed in the same way as the pixels.
void keep_twin(CImage &image);

// An empty image for a host, from the factory.
inline ZOVERR new_image(int32_t registered, std::unique_ptr<CImage> &image)
{
    CImage *made = nullptr;
    const ZOVERR code = ImageGetCreateImgCallback()(registered, 0, &made);
    image.reset(made);
    if (code || !made)
        return RetImgErrorCode(code ? code : ZOV_NO_MEMORY);
    return ZOV_OK;
}
