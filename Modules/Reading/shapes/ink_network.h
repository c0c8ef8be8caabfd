// A small network that tells what stands in one place of a page by its shades alone.
//
// The networks of lines see a sign among its neighbours, and read there what their language has. This one sees no text: programs in
// bench teach it what it knows in hundreds of typefaces, printed well and badly.
#pragma once

#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "layers.h"
#include "shapes/line_measures.h"
#include "shapes/page_shades.h"

namespace reading {

class InkNetwork {
public:
    struct Unit {
        double scale;
        std::string_view weights; // a byte in two digits for each input, and one for 1
    };
    // A piece of the page, in so many parts.
    static constexpr int COLUMNS = 16, ROWS = 24;
    struct Window {
        float left, top, width, height;
    };
    // Around a letter, with a rim; a narrow one is not widened to fill it.
    static Window around(const Box &letter);
    // Where its line runs, with what stands beside it.
    static Window in_line(const Box &letter, const LineMeasures &line);

    explicit InkNetwork(std::span<const Unit> units);

    // How likely each of its answers is. The ink of the first window is black in all of them, however pale it is.
    std::vector<float> look_at(const PageShades &shades, std::span<const Window> windows) const;

private:
    std::unique_ptr<const Layer> strokes_, curves_, forms_, maxima_;
    Matrix answers_;
};

} // namespace reading
