// The images that exist: handles, the list of registered images, the factory that makes all images.

#include "IMG/registry.h"

#include <array>
#include <atomic>
#include <mutex>
#include <new>
#include <utility>

#include "IMG/page_memory.h"
#include "Platform/locks.h"
#include "imgapi.h"

namespace {

ZOVERR create_plain(int32_t registered, int32_t, CImage **out)
{
    *out = new (std::nothrow) CImage(registered);
    return *out ? ZOV_OK : ZOV_NO_MEMORY;
}

std::atomic<CreateImgCallback> createImage = create_plain;

} // namespace

void ImageList::add(CImage &image)
{
    image.previous_ = nullptr;
    image.next_ = sHead;
    if (sHead)
        sHead->previous_ = &image;
    sHead = &image;
    ++sCount;
}

void ImageList::remove(CImage &image)
{
    (image.previous_ ? image.previous_->next_ : sHead) = image.next_;
    if (image.next_)
        image.next_->previous_ = image.previous_;
    image.previous_ = image.next_ = nullptr;
    --sCount;
}

void ImageList::touch(CImage &image)
{
    if (sHead == &image)
        return;
    remove(image);
    add(image);
}

CImage *ImageList::sHead = nullptr;
int ImageList::sCount = 0;

// ---- life of an image ----

CImage::CImage() : CImage(0) {}

CImage::CImage(int32_t registered) : memory_(new PageMemory), registered_(registered != 0)
{
    page_comes(this);
    if (registered_) {
        ImageGuard guard;
        ImageList::add(*this);
    }
}

CImage::CImage(const CImage &image) : CImage(0)
{
    shared_ = image.shared_;
    bits_ = image.bits_;
    width_ = image.width_;
    height_ = image.height_;
    bytesPerLine_ = image.bytesPerLine_;
    xres_ = image.xres_;
    yres_ = image.yres_;
    bitsPerPixel_ = image.bitsPerPixel_;
    compressed_ = image.compressed_;
    allocated_ = image.allocated_;
    padding_ = image.padding_;
    transparentColor_ = image.transparentColor_;
    pageColor_ = image.pageColor_;
    ownsBitmap_ = false;
}

CImage::CImage(const tagIMAGE &bitmap) : CImage(0) { CImage::Attach(bitmap); }

CImage &CImage::operator=(CImage &image)
{
    Attach(image);
    return *this;
}

CImage &CImage::operator=(const tagIMAGE &bitmap)
{
    Attach(bitmap);
    return *this;
}

CImage::~CImage()
{
    page_goes(this);
    if (registered_) { // first, or another thread might compress what is being freed
        ImageGuard guard;
        ImageList::remove(*this);
        registered_ = false;
    }
    locks_ = 0;
    if (bin_)
        bin_->locks_ = 0;
    CImage::Free();
    if (gray_ && gray_->bin_ == this)
        gray_->bin_ = nullptr;
}

// A handle is an address. So that one which a host still has in another thread does not soon stand for a new image, the
// memory of an image is given back after that of the next thousand.
void CImage::operator delete(void *image)
{
    constexpr size_t KEPT = 1024;
    struct Last {
        platform::Mutex mutex;
        std::array<void *, KEPT> blocks{};
        size_t next = 0;
    };
    static Last &last = *new Last;
    {
        const std::lock_guard lock(last.mutex);
        std::swap(image, last.blocks[last.next]);
        last.next = (last.next + 1) % KEPT;
    }
    ::operator delete(image);
}

const char *CImage::GetClassNameA(int32_t level) const { return level == 0 ? "CImage" : nullptr; }

CImage *CImage::ImageConstructor(int32_t registered) const { return new (std::nothrow) CImage(registered); }

CImage *CImage::CheckHandle(HIMG handle)
{
    if (page_exists(handle))
        return reinterpret_cast<CImage *>(handle);
    SetImgErrorCode(ZOV_IMG_HANDLE);
    return nullptr;
}

ImageTurn::ImageTurn(HIMG handle, PageUse use) : PageTurn(handle, use), image_(reinterpret_cast<CImage *>(handle))
{
    if (refusal())
        SetImgErrorCode(refusal());
}

// ---- the module ----

void CImage::Init() { createImage = create_plain; }

void CImage::Quit()
{
    ZovTrace(TRACE_LINE, "CImage::Quit(): ");
    while (CImage *image = ImageList::first()) {
        ZovTrace(TRACE_LINE, "HIMG deleted!!\n");
        delete image;
    }
    ZovTrace(TRACE_LINE, ImageList::count() == 0 ? "OK\n" : "m_nImage != 0!!\n");
}

int32_t CImage::SetAutoCompress(int32_t registered)
{
    if (registered && !ownsBitmap_)
        return SetImgErrorCode(ZOV_IMG_LOCKED);
    ImageGuard guard;
    if (bool(registered) == registered_)
        return 1;
    registered_ = registered != 0;
    if (registered_)
        ImageList::add(*this);
    else
        ImageList::remove(*this);
    return 1;
}

void CImage::CompressAll()
{
    ImageGuard guard;
    int idle = 0;
    for (CImage *image = ImageList::first(); image; image = ImageList::next(*image))
        if (image->locks_ == 0 && image->streams_ == 0 && image->IsBitmap() && ++idle > ImageList::KEPT_IDLE)
            image->Compress();
}

void ImageSetCreateImgCallback(CreateImgCallback callback) { createImage = callback ? callback : create_plain; }

CreateImgCallback ImageGetCreateImgCallback(void) { return createImage; }

CImage *ImageNew(void)
{
    CImage *image = nullptr;
    ZOVERR code = createImage.load()(0, 0, &image);
    if (code == ZOV_OK && image)
        return image;
    SetImgErrorCode(code ? code : ZOV_NO_MEMORY);
    return nullptr;
}
