// Reads with the recognition library's older engine, which compares single letters with shapes.
#include <tesseract/baseapi.h>
#include <tesseract/ocrclass.h>
#include <tesseract/resultiterator.h>

#include "one_thread.h"
#include "open_engine.h"
#include "readers/enlarging.h"
#include "readers/reader.h"
#include "utf8.h"

namespace reading {
namespace {

std::u32string decode(std::string_view text)
{
    std::u32string codes;
    while (!text.empty())
        codes += take_character(text);
    return codes;
}

PixPtr reduce(Pix *picture, float scale)
{
    const PixPtr grey(pixConvertTo8(picture, 0));
    return made(pixScaleAreaMap(grey.get(), scale, scale));
}

class ShapeReader : public Reader {
public:
    ShapeReader() { work_alone(); }
    bool start(const std::string &languages) override;
    std::vector<CharacterLine> read(const Picture &picture, const ReadingMode &mode, const StopTest &stop) override;

private:
    std::unique_ptr<tesseract::TessBaseAPI> engine_;
    std::string languages_, allowed_;
    bool hasty_ = false;
};

// How long the library tries to put the pieces of broken letters together, how many characters it compares them with, and whether
// it cuts letters that touch. On poor pages a vote gains as much from the hasty reading.
void set_haste(tesseract::TessBaseAPI &engine, bool hasty)
{
    constexpr const char *LIMITS[][3] = {{"chop_enable", "1", "0"},
                                         {"segsearch_max_futile_classifications", "20", "10"},
                                         {"language_model_viterbi_list_max_num_prunable", "10", "3"},
                                         {"classify_class_pruner_threshold", "229", "234"}};
    for (const auto &[name, usual, less] : LIMITS)
        engine.SetVariable(name, hasty ? less : usual);
}

} // namespace

bool ShapeReader::start(const std::string &languages)
{
    if (engine_ && languages_ == languages)
        return true;
    auto engine = open_engine(languages, ModelKind::SHAPES);
    if (!engine)
        return false;
    engine_ = std::move(engine);
    languages_ = languages;
    allowed_.clear();
    hasty_ = false;
    return true;
}

std::vector<CharacterLine> ShapeReader::read(const Picture &picture, const ReadingMode &mode, const StopTest &stop)
{
    std::vector<CharacterLine> lines;
    if (!start(mode.languages))
        throw NoModel{};
    if (allowed_ != mode.allowed) {
        engine_->SetVariable("tessedit_char_whitelist", mode.allowed.c_str());
        allowed_ = mode.allowed;
    }
    if (hasty_ != mode.hasty) {
        set_haste(*engine_, mode.hasty);
        hasty_ = mode.hasty;
    }
    engine_->ClearAdaptiveClassifier(); // it learns while it reads: a text must not depend on what came before it
    tesseract::ETEXT_DESC monitor;
    monitor.cancel = [](void *test, int) { return (*static_cast<const StopTest *>(test))(); };
    monitor.cancel_this = const_cast<StopTest *>(&stop);

    engine_->SetPageSegMode(mode.singleLetter ? tesseract::PSM_SINGLE_CHAR : tesseract::PSM_SINGLE_BLOCK);
    const float scale = mode.scale;
    const PixPtr other = scale > 1 ? enlarge_twice(picture.pix()) : scale < 1 ? reduce(picture.pix(), scale) : nullptr;
    engine_->SetImage(other ? other.get() : picture.pix());
    engine_->SetSourceResolution(int(float(mode.resolution) * scale));
    if (engine_->Recognize(&monitor)) { // stopped: words that were not read yet must not be asked for their text
        engine_->Clear();
        return lines;
    }
    const std::unique_ptr<tesseract::ResultIterator> symbol(engine_->GetIterator());
    if (symbol && !symbol->Empty(tesseract::RIL_SYMBOL)) {
        bool startsWord = false;
        do {
            if (lines.empty() || symbol->IsAtBeginningOf(tesseract::RIL_TEXTLINE))
                lines.emplace_back();
            const std::unique_ptr<char[]> text(symbol->GetUTF8Text(tesseract::RIL_SYMBOL));
            Box box;
            if (!text || !symbol->BoundingBox(tesseract::RIL_SYMBOL, &box.left, &box.top, &box.right, &box.bottom))
                continue;
            for (int *side : {&box.left, &box.top, &box.right, &box.bottom})
                *side = int(float(*side) / scale);
            const std::u32string codes = decode(text.get());
            startsWord |= symbol->IsAtBeginningOf(tesseract::RIL_WORD);
            for (size_t i = 0; i < codes.size(); ++i) { // a ligature counts as its letters
                if (codes[i] == U' ')                   // in a zone that takes few characters, where others stand
                    continue;
                const int width = box.width(), count = int(codes.size());
                const Box part{picture.left() + box.left + width * int(i) / count, picture.top() + box.top,
                               picture.left() + box.left + width * int(i + 1) / count, picture.top() + box.bottom};
                lines.back().push_back({codes[i], part, symbol->Confidence(tesseract::RIL_SYMBOL), startsWord});
                startsWord = false;
            }
        } while (symbol->Next(tesseract::RIL_SYMBOL));
    }
    engine_->Clear();
    std::erase_if(lines, [](const CharacterLine &line) { return line.empty(); });
    return lines;
}

std::unique_ptr<Reader> shape_reader() { return std::make_unique<ShapeReader>(); }

} // namespace reading
