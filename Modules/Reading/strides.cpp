// The library asks for every neighbour of every pixel where it lies, and each question takes it ten calls through the
// dynamic linker: 13 per cent of the time to read a page. The linker finds the function here first, which answers at
// once. Should a later version ask in another way, all that is lost is the time.
#include <cstddef>
#include <vector>

#include "engine_abi.h"

namespace tesseract {

enum FlexDimensions { FD_BATCH, FD_HEIGHT, FD_WIDTH, FD_DIMSIZE };

// Both as the library lays them out; its versions 5.3 and 5.5 do it alike.
class StrideMap {
public:
    class QV_EXPORT Index {
    public:
        bool AddOffset(int offset, FlexDimensions dimension);

    private:
        const StrideMap *map_;
        int position_; // in the array
        int at_[FD_DIMSIZE];
    };

private:
    int sizes_[FD_DIMSIZE], steps_[FD_DIMSIZE];
    std::vector<int> heights_, widths_; // of each image
};

// Whether there is a pixel.
bool StrideMap::Index::AddOffset(int offset, FlexDimensions dimension)
{
    at_[dimension] += offset;
    position_ += offset * map_->steps_[dimension];
    const auto [image, y, x] = at_;
    return image >= 0 && image < map_->sizes_[FD_BATCH] && y >= 0 && y < map_->heights_[std::size_t(image)] && x >= 0 &&
           x < map_->widths_[std::size_t(image)];
}

} // namespace tesseract
