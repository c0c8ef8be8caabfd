// Copies of pages for jobs.

#include "IMG/job_copy.h"

#include <utility>

#include "IMG/answers.h"

struct JobCopy {
    static std::unique_ptr<CImage> make(CImage &image)
    {
        std::unique_ptr<CImage> copy(image.ImageConstructor(0));
        if (!copy) {
            SetImgErrorCode(ZOV_NO_MEMORY);
            return nullptr;
        }
        copy->m_format = image.m_format;
        if (!copy->GetImageArea(&image, nullptr, nullptr, IMG_STRETCH_DELETE) ||
            !copy->SetPathName(image.m_path.get(), image.m_page))
            return nullptr;
        copy->m_zones = image.m_zones;
        copy->m_xres = image.m_xres;
        copy->m_yres = image.m_yres;
        copy->m_slope = image.m_slope;
        copy->m_rotation = image.m_rotation;
        copy->m_flags = image.m_flags;
        copy->m_padding = image.m_padding;
        copy->m_transparentColor = image.m_transparentColor;
        copy->m_pageColor = image.m_pageColor;
        copy->m_ownBin = image.m_ownBin || image.m_gray; // the copy's own source is not there to ask
        if (image.m_bin) {
            std::unique_ptr<CImage> bin = make(*image.m_bin);
            if (!bin)
                return nullptr;
            bin->m_ownBin = false;
            copy->keepBin(bin.release(), image.m_factor, image.m_bin->m_binKey);
        }
        return copy;
    }

    static void moveTwin(CImage &from, CImage &to)
    {
        if (!from.m_bin || (to.m_bin && to.m_bin->GetLockCounter() > 0))
            return;
        delete to.m_bin;
        const uint32_t key = from.m_bin->m_binKey;
        to.keepBin(from.DetachBin(), from.m_factor, key);
    }

    static void moveZones(CImage &from, CImage &to) { to.m_zones = std::exchange(from.m_zones, {}); }

    static ZOVERR takeBack(CImage &image, CImage &copy)
    {
        if (image.m_locks > 0 || (image.m_bin && image.m_bin->m_locks > 0))
            return RetImgErrorCode(ZOV_IMG_LOCKED);
        int32_t count = 0;
        LETTER *letters = image.Detach(&count);
        copy.Attach(letters, count);
        if (copy.m_rotation == image.m_rotation)
            copy.AttachPdfInfo(&image);
        if (!image.Attach(copy))
            return failure();
        moveTwin(copy, image);
        return ZOV_OK;
    }
};

std::shared_ptr<CImage> copy_for_job(CImage &image)
{
    std::shared_ptr<CImage> copy;
    flat([&]() -> ZOVERR {
        copy = JobCopy::make(image);
        return ZOV_OK;
    });
    return copy;
}

ZOVERR take_back(CImage &image, const std::shared_ptr<CImage> &copy)
{
    return flat([&]() -> ZOVERR { return JobCopy::takeBack(image, *copy); });
}

void take_back_twin(CImage &image, CImage &copy)
{
    flat([&]() -> ZOVERR {
        JobCopy::moveTwin(copy, image);
        return ZOV_OK;
    });
}

void take_back_zones(CImage &image, CImage &copy)
{
    JobCopy::moveZones(copy, image);
}
