// Jobs on copies of pages.

#include "IMG/job_copy.h"

#include <utility>

#include "IMG/answers.h"
#include "IMG/page_memory.h"
#include "IMG/registry.h"
#include "IMG/shared_bitmap.h"
#include "IMG/text_layer.h"

struct JobCopy {
    static std::unique_ptr<CImage> make(CImage &image, PageUse use)
    {
        std::unique_ptr<CImage> copy(image.ImageConstructor(0));
        if (!copy) {
            SetImgErrorCode(ZOV_NO_MEMORY);
            return nullptr;
        }
        copy->format_ = image.format_;
        const bool shares = use == PageUse::READS && image.lendBitmap(*copy);
        if ((!shares && !copy->GetImageArea(&image, nullptr, nullptr, IMG_STRETCH_DELETE)) ||
            !copy->SetPathName(image.path_.get(), image.page_))
            return nullptr;
        copy->zones_ = image.zones_;
        copy->xres_ = image.xres_;
        copy->yres_ = image.yres_;
        copy->slope_ = image.slope_;
        copy->rotation_ = image.rotation_;
        copy->flags_ = image.flags_;
        copy->memory_->cleared = image.memory_->cleared;
        copy->padding_ = image.padding_;
        copy->transparentColor_ = image.transparentColor_;
        copy->pageColor_ = image.pageColor_;
        copy->ownBin_ = image.ownBin_ || image.gray_; // the copy's own source is not there to ask
        if (image.bin_) {
            std::unique_ptr<CImage> bin = make(*image.bin_, PageUse::CHANGES);
            if (!bin)
                return nullptr;
            bin->ownBin_ = false;
            bin->sourceSum_ = image.bin_->sourceSum_;
            copy->keepBin(bin.release(), image.factor_, image.bin_->binKey_);
        }
        return copy;
    }

    static std::unique_ptr<CImage> same_pixels(CImage &image)
    {
        std::unique_ptr<CImage> same(image.ImageConstructor(0));
        if (!same || !image.lendBitmap(*same))
            return nullptr;
        same->format_ = image.format_;
        same->xres_ = image.xres_;
        same->yres_ = image.yres_;
        return same;
    }

    static void move_twin(CImage &from, CImage &to)
    {
        if (!from.bin_ || (to.bin_ && to.bin_->GetLockCounter() > 0))
            return;
        delete to.bin_;
        const uint32_t key = from.bin_->binKey_;
        to.keepBin(from.DetachBin(), from.factor_, key);
    }

    static void move_zones(CImage &from, CImage &to) { to.zones_ = std::exchange(from.zones_, {}); }

    static bool own_pixels(CImage &image) { return image.unshareBitmap(); }

    static std::unique_ptr<CImage> take_pixels_out(CImage &image)
    {
        std::unique_ptr<CImage> before = same_pixels(image);
        auto *const own = before ? static_cast<uint8_t *>(ZovMemAlloc(ZOV_MEM_PLAIN, image.shared_->bytes)) : nullptr;
        if (!own)
            return nullptr;
        ImageGuard guard;
        image.bits_ = own;
        image.allocated_ = image.shared_->bytes;
        image.ownsBitmap_ = true;
        image.shared_.reset();
        return before;
    }

    static std::atomic<uint64_t> *kept_sum(const CImage &image)
    {
        return image.borrowsBitmap() ? &image.shared_->sum : nullptr;
    }

    static ZOVERR take_back(CImage &image, CImage &copy)
    {
        if (image.locks_ > 0 || (image.bin_ && image.bin_->locks_ > 0))
            return RetImgErrorCode(ZOV_IMG_LOCKED);
        if (copy.borrowsBitmap() && copy.bits_ == image.bits_) { // nothing has changed
            move_twin(copy, image);
            return ZOV_OK;
        }
        const int32_t turn = (copy.rotation_ - image.rotation_) & 3;
        if (turn)
            image.SetPdfInfo(nullptr);
        const LetterPlaces places(image);
        turn_letters(image, IMG_ROTATE_NO + turn);
        int32_t count = 0;
        LETTER *letters = image.Detach(&count);
        copy.Attach(letters, count);
        copy.AttachPdfInfo(&image);
        places.lead(copy);
        if (turn)
            settle_letters(copy);
        if (!image.Attach(copy))
            return failure();
        move_twin(copy, image);
        return ZOV_OK;
    }
};

bool own_pixels(CImage &image) { return JobCopy::own_pixels(image); }
std::unique_ptr<CImage> take_pixels_out(CImage &image) { return JobCopy::take_pixels_out(image); }
std::atomic<uint64_t> *kept_sum(const CImage &image) { return JobCopy::kept_sum(image); }

ZOVERR run_on_copy(JobWorker &worker, int32_t timeOut, CImage &image, PageUse use,
                   std::function<ZOVERR(CImage &page)> work,
                   const std::function<ZOVERR(std::shared_ptr<CImage> copy)> &takeBack)
{
    std::shared_ptr<CImage> copy = copy_for_job(image, use);
    if (!copy)
        return ZOV_NO_MEMORY;
    const ZOVERR code = worker.run([copy, work = std::move(work)] { return work(*copy); }, timeOut);
    if (code == ZOV_TIMEOUT)
        return code;
    const ZOVERR back = takeBack(std::move(copy)); // also after a stop or a failure
    return code != ZOV_OK ? code : back;
}

std::shared_ptr<CImage> copy_for_job(CImage &image, PageUse use)
{
    std::shared_ptr<CImage> copy;
    flat([&]() -> ZOVERR {
        copy = JobCopy::make(image, use);
        return ZOV_OK;
    });
    return copy;
}

std::unique_ptr<CImage> same_pixels(CImage &image) { return JobCopy::same_pixels(image); }

ZOVERR take_back(CImage &image, const std::shared_ptr<CImage> &copy)
{
    return flat([&]() -> ZOVERR { return JobCopy::take_back(image, *copy); });
}

void take_back_twin(CImage &image, CImage &copy)
{
    flat([&]() -> ZOVERR {
        JobCopy::move_twin(copy, image);
        return ZOV_OK;
    });
}

void take_back_zones(CImage &image, CImage &copy) { JobCopy::move_zones(copy, image); }
