#include "OCRMGR/recognition_image.h"

bool has_usable_resolution(const CImage &image)
{
    constexpr int32_t LEAST = 75, MOST = 2400;
    const auto usable = [](int32_t resolution) { return resolution >= LEAST && resolution <= MOST; };
    return usable(image.XRes()) && usable(image.YRes());
}

void move_recognition_image(CImage &from, CImage &to)
{
    CImage *binary = from.GetBin();
    if (!binary || from.GetLockCounter() > 0 || binary->GetLockCounter() > 0)
        return;
    float factor = from.GetEnhancementFactor();
    uint16_t mode = binary->GetBinmode();
    from.DetachBin();
    to.AttachBin(binary, factor, mode);
}
