// Which images exist, and which of them take part in the compression of idle ones.
//
// Every image is known from its construction to its destruction (Ground/page_turns.h); a handle is checked against these
// addresses. The registered ones also stand in a list, the latest used first.
#pragma once

#include "Ground/page_turns.h"
#include "img.h"
#include "zovcore.h"

// Held around every change of a bitmap, a lock count or the list; recursive.
class ImageGuard {
public:
    ImageGuard() { ZovEnterCriticalSection(0); }
    ~ImageGuard() { ZovLeaveCriticalSection(0); }
    ImageGuard(const ImageGuard &) = delete;
    ImageGuard &operator=(const ImageGuard &) = delete;
};

// A turn with the image behind a handle, for the functions that hosts call. A refusal is in the image error word, too.
class ImageTurn : public PageTurn {
public:
    ImageTurn(HIMG handle, PageUse use);
    CImage *image() const { return refusal() ? nullptr : image_; }

    using PageTurn::refusal;
    // With the caller's own code for an image that is not there.
    ZOVERR refusal(ZOVERR none) const { return refusal() == ZOV_IMG_HANDLE ? none : refusal(); }

private:
    CImage *image_;
};

// The list of registered images. Call within an ImageGuard.
struct ImageList {
    static constexpr int KEPT_IDLE = 10; // images that stay uncompressed

    static void add(CImage &image); // at the head
    static void remove(CImage &image);
    static void touch(CImage &image); // back to the head
    static CImage *first() { return sHead; }
    static CImage *next(const CImage &image) { return image.next_; }
    static int count() { return sCount; }

private:
    static CImage *sHead;
    static int sCount;
};
