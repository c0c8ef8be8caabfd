// Reads pictures of single lines with the networks of the model files.
#include <algorithm>

#include "readers/enlarging.h"
#include "readers/read_piece.h"
#include "readers/several_languages.h"

namespace reading {
namespace {

// Of one language.
class NetworkReader : public Reader {
public:
    bool start(const std::string &language) override;
    bool knows(char32_t character) const override
    {
        return std::ranges::any_of(model_->model->signs,
                                   [&](const Sign &sign) { return sign.text == std::u32string_view(&character, 1); });
    }
    std::vector<CharacterLine> read(const Picture &picture, const ReadingMode &mode, const StopTest &stop) override
    {
        const Picture *const one[] = {&picture};
        return read_all(one, mode, stop).front();
    }
    std::vector<std::vector<CharacterLine>> read_all(std::span<const Picture *const> pictures, const ReadingMode &mode,
                                                     const StopTest &stop) override;

private:
    std::string language_;
    std::shared_ptr<const LoadedModel> model_;
};

bool NetworkReader::start(const std::string &language)
{
    if (language_ == language)
        return true;
    std::shared_ptr<const LoadedModel> model = load_model(language);
    if (!model)
        return false;
    language_ = language;
    model_ = std::move(model);
    return true;
}

std::vector<std::vector<CharacterLine>> NetworkReader::read_all(std::span<const Picture *const> pictures,
                                                                const ReadingMode &mode, const StopTest &stop)
{
    if (!start(mode.languages))
        throw NoModel{};
    const Model &model = *model_->model;
    std::vector<std::vector<SeenLine>> seen; // of each picture, in pieces
    std::vector<Grid> pixels;
    std::vector<std::vector<CharacterLine>> all(pictures.size());
    for (const Picture *picture : pictures) {
        if (stop())
            return all;
        const PixPtr soft = mode.blur > 0 ? blur(picture->pix(), mode.blur) : nullptr;
        Pix *const pix = soft ? soft.get() : picture->pix();
        const PixPtr larger = mode.scale > 1 ? enlarge_twice(pix) : nullptr;
        seen.push_back(see_line(larger ? larger.get() : pix, picture->left(), picture->top(), larger ? 2 : 1,
                                picture->line(), model.network->height()));
        for (SeenLine &piece : seen.back())
            pixels.push_back(std::move(piece.pixels));
    }
    const std::vector<Likelihoods> likelihoods = model.network->run(std::move(pixels));
    auto next = likelihoods.begin();
    for (size_t i = 0; i < pictures.size(); ++i) {
        CharacterLine line;
        for (const SeenLine &piece : seen[i]) {
            const CharacterLine read = read_piece(piece, *next++, model, mode);
            line.insert(line.end(), read.begin(), read.end());
        }
        if (!line.empty())
            all[i].push_back(std::move(line));
    }
    return all;
}

} // namespace

std::unique_ptr<Reader> network_reader()
{
    return reader_of_several_languages([] { return std::make_unique<NetworkReader>(); });
}

} // namespace reading
