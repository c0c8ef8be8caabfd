// Zones of a page in a script with thousands of signs, read whole: paragraphs, lines, signs.
#pragma once

#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "Platform/locks.h"
#include "pix.h"
#include "places.h"

namespace tesseract {
class TessBaseAPI;
}
namespace reading {
struct LoadedModel;
}

namespace asian {

using zones::Place;

// All texts are UTF-8.
struct Sign {
    std::string text;
    Place place; // on the page
    int confidence;
};

struct TextLine {
    std::string text;
    Place place;
    std::vector<Sign> signs;
};

struct Paragraph {
    std::string text; // with its line ends
    std::vector<TextLine> lines;
};

struct Zone {
    Place place;
    bool isVertical = false; // lines run from top to bottom
    std::vector<Paragraph> paragraphs;
};

// What is found on a page; a picture has no text.
struct Block {
    Place place;
    bool isText;
};

class PageReader {
public:
    PageReader();
    ~PageReader();

    // Reads the places side by side, as many as there are processors. `watch` hears now and then, on the calling thread, which
    // share is done, and answers false to stop. Throws ZOVERR.
    std::vector<Zone> read(Pix *page, const std::string &model, const std::vector<Place> &places,
                           const std::function<bool(double)> &watch);
    std::vector<Block> find_blocks(Pix *page, const std::string &model, const Place &area);

private:
    using Engine = std::unique_ptr<tesseract::TessBaseAPI>;
    Engine take();
    void give_back(Engine engine);
    std::shared_ptr<const reading::LoadedModel> model_of(const std::string &name);
    Zone read_zone(Pix *page, const std::string &model, const Place &place, const std::atomic<bool> &stopped);

    platform::Mutex mutex_;
    std::vector<Engine> idle_; // they find lines
    std::map<std::string, std::shared_ptr<const reading::LoadedModel>> models_;
};

} // namespace asian
