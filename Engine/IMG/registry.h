// Which images exist, and which of them take part in the compression of idle ones.
//
// Every image is known from its construction to its destruction; a handle is checked against these addresses. The
// registered ones also stand in a list, the latest used first. Both have their own lock or use ImageGuard, so any
// thread may ask.
#pragma once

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

// While one lives, its image cannot be freed by its handle: a long call works on it. False when another thread freed the
// image just before.
class ImageUse {
public:
    explicit ImageUse(const CImage &image);
    explicit operator bool() const { return held_; }
    ~ImageUse();
    ImageUse(const ImageUse &) = delete;
    ImageUse &operator=(const ImageUse &) = delete;

private:
    const CImage &image_;
    bool held_;
};

// Takes the image's handle out of use, so that it can be deleted; false while a long call works on it.
bool retire_handle(const CImage &image);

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
