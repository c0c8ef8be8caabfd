#include "readers/read_piece.h"

#include <algorithm>
#include <map>
#include <mutex>

#include "Platform/locks.h"
#include "decoder.h"
#include "readers/forks.h"
#include "readers/languages.h"
#include "readers/listed_words.h"
#include "utf8.h"

namespace reading {

std::shared_ptr<const LoadedModel> load_model(const std::string &name)
{
    struct Known {
        platform::Mutex mutex;
        std::map<std::string, std::weak_ptr<const LoadedModel>> models;
    };
    static Known &known = *new Known; // threads may still load when the process ends
    const Loading loading;
    std::lock_guard lock(known.mutex);
    std::weak_ptr<const LoadedModel> &place = known.models[name];
    if (std::shared_ptr<const LoadedModel> loaded = place.lock())
        return loaded;
    const auto loaded = std::make_shared<const LoadedModel>(path_of_model(name));
    if (!loaded->model)
        return nullptr;
    place = loaded;
    return loaded;
}

namespace {

// Signs that consist of these characters, and the space.
std::vector<bool> signs_of(const Model &model, const std::string &allowed)
{
    std::vector<bool> signs;
    std::u32string characters = U" ";
    for (std::string_view rest = allowed; !rest.empty();)
        characters += take_character(rest);
    if (!allowed.empty())
        for (const Sign &sign : model.signs)
            signs.push_back(sign.text.find_first_not_of(characters) == sign.text.npos);
    return signs;
}

// What else a sign may be, if not by far less likely.
std::array<char32_t, 2> others_of(const Model &model, const Likelihoods &likelihoods, const ReadSign &sign)
{
    constexpr float LEAST = 0.01f;
    std::array<std::pair<float, char32_t>, 2> best{};
    for (int code = 0; code < likelihoods.codes; ++code) {
        const int other =
            code < model.codes->count() && code != model.noCode ? model.codes->sign_of({&code, 1}) : Codes::NO_SIGN;
        if (other == Codes::NO_SIGN || other == sign.sign || other == Model::SPACE ||
            model.signs[size_t(other)].text.size() != 1)
            continue;
        float likelihood = LEAST;
        for (int step = sign.from; step < sign.to; ++step)
            likelihood = std::max(likelihood, likelihoods.values[size_t(step * likelihoods.codes + code)]);
        const std::pair<float, char32_t> found{likelihood, model.signs[size_t(other)].text[0]};
        if (likelihood > std::max(LEAST, best[0].first))
            best = {found, best[0]};
        else if (likelihood > std::max(LEAST, best[1].first))
            best[1] = found;
    }
    return {best[0].second, best[1].second};
}

} // namespace

CharacterLine read_piece(const SeenLine &seen, const Likelihoods &likelihoods, const Model &model,
                         const ReadingMode &mode)
{
    constexpr float PER_CERTAINTY = 5; // from a logarithm to per cent
    constexpr float SURE = 99.3f;      // what such letters might also be has spoilt as many words as it mended
    const float step = seen.scale * float(model.network->columns_per_step());
    CharacterLine line;
    const std::vector<bool> allowed = signs_of(model, mode.allowed);
    std::vector<ReadSign> signs = decode(model, likelihoods, allowed);
    prefer_listed_words(model, likelihoods, allowed, signs);
    find_joined_words(model, signs);
    for (const ReadSign &sign : signs) {
        const std::u32string &text = model.signs[size_t(sign.sign)].text;
        const float left = seen.left + step * float(sign.from), width = step * float(sign.to - sign.from);
        const float confidence = std::clamp(100 + PER_CERTAINTY * sign.certainty, 0.0f, 100.0f);
        for (size_t i = 0; i < text.size(); ++i) { // a ligature counts as its letters
            const auto edge = [&](size_t part) { return int(left + width * float(part) / float(text.size())); };
            line.push_back({text[i],
                            {edge(i), seen.top, edge(i + 1), seen.bottom},
                            confidence,
                            line.empty() || (i == 0 && sign.afterSpace),
                            {},
                            sign.known,
                            int(seen.left + step * float(sign.seen)),
                            i == 0 && sign.mayStartWord});
        }
        if (mode.others && text.size() == 1 && confidence <= SURE)
            line.back().others = others_of(model, likelihoods, sign);
    }
    return line;
}

} // namespace reading
