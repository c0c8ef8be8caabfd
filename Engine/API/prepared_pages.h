// The pages of a whole job: those of the calling thread's source, loaded, prepared and with their zones. Those of an image file
// are made ready before their turn, while the letters of the page before are read.
//
//   PageSource pages(zones);
//   ReadyPage page = pages.next();
//   pages.work_ahead(2);        // the next ones, in threads of their own
//   ZovRecognize(page.image, ...);
//   pages.wait();               // nothing is under way any more; the host may do what it likes
//
// The host notices nothing of it: what it changes in between counts for the next page, and it hears of a page when the
// page's turn comes.
#pragma once

#include <deque>
#include <memory>
#include <string>

#include "zovapi.h"

class LoadedPage {
public:
    LoadedPage() = default;
    ~LoadedPage() { free(); }
    LoadedPage(LoadedPage &&other) noexcept : image_(other.release()) {}
    LoadedPage &operator=(LoadedPage &&other) noexcept
    {
        free();
        image_ = other.release();
        return *this;
    }

    ZOVERR load() { return ZovLoadImg(&image_); }
    void free()
    {
        if (HIMG image = release())
            ZovFreeImg(image);
    }
    explicit operator bool() const { return image_; }
    operator HIMG() const { return image_; }

private:
    HIMG release()
    {
        const HIMG image = image_;
        image_ = nullptr;
        return image;
    }
    HIMG image_ = nullptr;
};

struct ReadyPage {
    LoadedPage image;
    ZOVERR code = ZOV_OK;   // why it cannot be read; a page without zones can
    ZOVERR damage = ZOV_OK; // of its file: what was there is in the image
};

class PageSource {
public:
    // `zones` is a zone file, or null to find the zones.
    explicit PageSource(const char *zones);
    ~PageSource();

    ReadyPage next();
    void work_ahead(size_t pages);
    void wait();

private:
    struct EarlyPage;
    struct Stages;
    void give_up();

    const char *const zones_;
    std::unique_ptr<Stages> stages_;
    std::deque<std::unique_ptr<EarlyPage>> ahead_;
};
