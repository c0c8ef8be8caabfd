// The text of a page is read before the host asks for it, while another page is being recognised: that one leaves most threads
// idle before and after its lines.
//
// The host notices nothing of it. The engine gives out what it has read when it is asked for the very same page; should the
// host have changed anything, the page is read anew.
#pragma once

#include "img.h"

// One lives while a page is being recognised. It makes use of what was done for the page ahead, and ends it.
class PageInRecognition {
public:
    explicit PageInRecognition(CImage &page);
    ~PageInRecognition();
    PageInRecognition(const PageInRecognition &) = delete;
    PageInRecognition &operator=(const PageInRecognition &) = delete;

private:
    CImage &page_;
};

// For a page whose zones have just been found.
void read_ahead(CImage &page);
void stop_reading_ahead();
