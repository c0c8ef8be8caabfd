// The greys of a page without what hides its print: halos, stamps, watermarks, and the dots of tints, in this order. The dots of
// needle printers are print, and become strokes.
#include <array>
#include <memory>
#include <vector>

#include "IMG/image_calls.h"
#include "IMG/pixel_sum.h"
#include "ImgProc/black_white/last_pages.h"
#include "ImgProc/dots/needle_words.h"
#include "ImgProc/overprint/grey_screens.h"
#include "ImgProc/overprint/halos.h"
#include "ImgProc/overprint/stamps.h"
#include "ImgProc/overprint/watermarks.h"
#include "ImgProc/page_for_reading.h"
#include "even_tints.h"

namespace {

std::unique_ptr<CImage> greys_of(CImage *image)
{
    std::unique_ptr<CImage> made(new CImage); // of no class of the host, who may go
    check(image->BitsPerPixel() == 8 ? made->GetImageArea(image, nullptr, nullptr, IMG_STRETCH_DELETE)
                                     : made->ConvertImageArea(image, 8, nullptr));
    return made;
}

struct Key {
    uint64_t pixels;
    std::array<int32_t, 2> resolution; // how large print, ink and dots are
    bool joinsDots;
    bool operator==(const Key &) const = default;
};

struct EvenPage {
    std::shared_ptr<CImage> greys{}; // null where the page stays as it is
    std::vector<StampOverPrint> stamps{};
};

EvenPage make_even_page(CImage *image, const Screens &screens, Stamps &stamps, Watermarks &marks,
                        const std::vector<RECT> &needleWords)
{
    const bool hasStamps = stamps.find(), hasMarks = marks.find();
    if (!hasStamps && !hasMarks && !screens.any() && needleWords.empty())
        return {};
    still_wanted();
    std::shared_ptr<CImage> greys = greys_of(image);
    std::vector<StampOverPrint> taken = hasStamps ? stamps.clear_from(*greys) : std::vector<StampOverPrint>();
    if (taken.empty() && !hasMarks && !screens.any() && needleWords.empty())
        return {};
    still_wanted();
    if (hasMarks)
        marks.clear_from(*greys);
    still_wanted();
    if (screens.any())
        screens.clear_from(*greys);
    if (!needleWords.empty())
        join_needle_words(*greys, needleWords);
    return {std::move(greys), std::move(taken)};
}

// Stamps are told by their colours, so they are those of the page itself.
EvenPage make_even_page_without_halos(CImage *image, Stamps &stamps, bool joinsDots)
{
    std::shared_ptr<CImage> greys = greys_of(image);
    clear_halos(*greys);
    Watermarks marks(greys.get());
    EvenPage even = make_even_page(greys.get(), Screens(greys.get()), stamps, marks,
                                   joinsDots ? find_needle_words(greys.get()) : std::vector<RECT>());
    if (!even.greys)
        even.greys = std::move(greys);
    return even;
}

// Layout, recognition and engines ask for the same page.
std::shared_ptr<EvenPage> even_page(CImage *image, bool joinsDots = true)
{
    if (image->BitsPerPixel() < 8 || image->IsPalette())
        return nullptr;
    const Screens screens(image);
    Stamps stamps(image);
    Watermarks marks(image);
    const bool hasHalos = has_halos(image);
    if (!hasHalos && !screens.any() && !stamps.may_be_any() && !marks.may_be_any() && !joinsDots)
        return nullptr;
    static auto &last = *new LastPages<Key, EvenPage>; // threads may still work when the process ends
    return last.get({pixel_sum(*image), {image->XRes(), image->YRes()}, joinsDots}, [&] {
        if (hasHalos)
            return std::make_shared<EvenPage>(make_even_page_without_halos(image, stamps, joinsDots));
        const std::vector<RECT> needleWords = joinsDots ? find_needle_words(image) : std::vector<RECT>();
        return std::make_shared<EvenPage>(make_even_page(image, screens, stamps, marks, needleWords));
    });
}

} // namespace

std::shared_ptr<CImage> without_overprint(CImage *page)
{
    std::shared_ptr<EvenPage> even;
    status_of([&] { even = even_page(page); }); // without memory the page stays as it is
    return even ? even->greys : nullptr;
}

StampsOverPrint stamps_over_print(CImage *page)
{
    std::shared_ptr<EvenPage> even;
    status_of([&] { even = even_page(page); });
    return even && !even->stamps.empty() ? StampsOverPrint(even, &even->stamps) : nullptr;
}

std::shared_ptr<CImage> with_open_dots(CImage *page)
{
    std::shared_ptr<EvenPage> even;
    status_of([&] { even = even_page(page, false); });
    return even ? even->greys : nullptr;
}

bool is_tinted_by_dots(CImage *page)
{
    bool found = false;
    status_of([&] { found = page->BitsPerPixel() >= 8 && !page->IsPalette() && Screens(page).any(); });
    return found;
}
