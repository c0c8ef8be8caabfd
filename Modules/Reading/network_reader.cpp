// Reads pictures of single lines with the networks of the model files.
#include "enlarging.h"
#include "read_piece.h"
#include "several_languages.h"

namespace reading {
namespace {

// Of one language.
class NetworkReader : public Reader {
public:
    bool start(const std::string &language) override;
    std::vector<CharacterLine> read(const Picture &picture, const ReadingMode &mode, const StopTest &stop) override;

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

// Of a frame, or of a next column.
bool is_stroke(const CharacterLine &piece) { return piece.size() == 1 && piece.front().code == U'|'; }

std::vector<CharacterLine> NetworkReader::read(const Picture &picture, const ReadingMode &mode, const StopTest &stop)
{
    if (!start(mode.languages))
        throw NoModel{};
    const Model &model = *model_->model;
    const PixPtr larger = mode.scale > 1 ? enlarge_twice(picture.pix()) : nullptr;
    const std::vector<SeenLine> pieces = see_line(larger ? larger.get() : picture.pix(), picture.left(), picture.top(),
                                                  larger ? 2 : 1, picture.line(), model.network->height());
    CharacterLine line;
    for (const SeenLine &piece : pieces) {
        if (stop())
            return {};
        const CharacterLine read = read_piece(piece, model, mode);
        if (pieces.size() == 1 || !is_stroke(read))
            line.insert(line.end(), read.begin(), read.end());
    }
    if (line.empty())
        return {};
    return {std::move(line)};
}

} // namespace

std::unique_ptr<Reader> network_reader()
{
    return reader_of_several_languages([] { return std::make_unique<NetworkReader>(); });
}

} // namespace reading
