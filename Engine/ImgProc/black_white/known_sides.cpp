#include "ImgProc/black_white/known_sides.h"

#include "IMG/pixel_sum.h"
#include "ImgProc/black_white/last_pages.h"
#include "chr.h"

namespace {

struct Key {
    uint64_t pixels = 0;
    LANG_ENA languages{}; // some lines are read

    bool operator==(const Key &) const = default;
};

} // namespace

std::shared_ptr<const PaleSides> known_sides(CImage &page, const std::function<PaleSides()> &look)
{
    static auto &last = *new LastPages<Key, const PaleSides>; // threads may still work when the process ends
    Key key{.pixels = pixel_sum(page)};
    ChrGetLanguages(key.languages);
    return last.get(key, [&] { return std::make_shared<const PaleSides>(look()); });
}
