// Copies of pages for jobs.
#include "API/page_copy.h"

#include "imgapi.h"

std::shared_ptr<CImage> copy_page(CImage &page)
{
    std::shared_ptr<CImage> copy(page.ImageConstructor(0));
    if (!copy) {
        SetImgErrorCode(ZOV_NO_MEMORY);
        return nullptr;
    }
    if (!copy->GetImageArea(&page, nullptr, nullptr, IMG_STRETCH_DELETE))
        return nullptr;
    copy->CopyZones(&page, 1);
    copy->SetPathName(page.GetPathName(), page.GetPage()); // forgets the history, which therefore comes last
    copy->SetPaddingValue(page.GetPaddingValue());
    copy->SetTransparentColor(page.GetTransparentColor());
    copy->SetPageColor(page.GetPageColor());
    copy->SetRotation(page.GetRotation());
    copy->SetSlope(page.GetSlope());
    copy->SetInversion(page.GetInversion());
    if (page.GetFaxCorrection())
        copy->SetFaxCorrection();
    copy->SetBookSide(page.GetBookSide());
    copy->SetModifiedFlag(page.IsModified());
    return copy;
}

ZOVERR take_back(CImage &page, CImage &copy)
{
    if (page.GetLockCounter() > 0)
        return RetImgErrorCode(ZOV_IMG_LOCKED);
    float factor = copy.GetEnhancementFactor();
    CImage *recognitionImage = copy.GetBin();
    uint16_t mode = recognitionImage ? recognitionImage->GetBinmode() : 0;
    copy.DetachBin();

    int32_t letterCount = 0;
    LETTER *letters = page.Detach(&letterCount);
    copy.Attach(letters, letterCount);
    copy.AttachPdfInfo(&page);
    if (!page.Attach(copy)) {
        delete recognitionImage;
        return GetImgErrorCode();
    }
    if (recognitionImage)
        page.AttachBin(recognitionImage, factor, mode);
    return ZOV_OK;
}
