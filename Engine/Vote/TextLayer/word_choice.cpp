// Typed text is right, whatever was read. But many layers were read themselves, when the page was scanned: then the words
// of today's reading stay, except where only the layer has words that a dictionary knows.
#include "Vote/TextLayer/word_choice.h"

#include <algorithm>

#include "Vote/text.h"
#include "voteexperts.h"

namespace voting {
namespace {

uint16_t first_code(const CVoteRes &result, uint32_t object) { return result.GetVoteString()[result[object].start]; }

// Typed letters lie where the page shows them. Those of a layer that was read are spread over their words.
bool was_typed(const CVoteSync &sync)
{
    constexpr uint32_t PERCENT = 90, FEWEST = 20;
    constexpr int32_t NEAR = 2; // pixels
    const CVoteRes &layer = *sync.GetResultA(), &read = *sync.GetResultB();
    const CVSyncArray &links = sync.GetArray(&layer);
    const auto near = [](uint32_t a, uint32_t b) { return std::abs(int32_t(a) - int32_t(b)) <= NEAR; };
    uint32_t count = 0, inPlace = 0;
    for (uint32_t i = 0; i < layer.GetObjNum(); ++i) {
        if (links.GetSyncNum(i) != 1 || first_code(layer, i) != first_code(read, *links.GetFirstItem(i)))
            continue;
        const CVRect box = layer[i], ink = read[*links.GetFirstItem(i)];
        ++count;
        inPlace += near(box.left, ink.left) && near(box.right, ink.right);
    }
    return count < FEWEST || inPlace * 100 >= count * PERCENT;
}

// The words of one side in a place.
class Text {
public:
    Text(const CVoteRes &result, const Words &words, const std::vector<uint32_t> &chosen)
        : result_(result), words_(words), chosen_(chosen)
    {
        for (uint32_t word : chosen) {
            const Codes text = text_of(result, words.first(word), words.size(word));
            codes_.insert(codes_.end(), text.begin(), text.end());
            codes_.push_back(0);
        }
    }

    bool empty() const { return chosen_.empty(); }
    bool operator==(const Text &other) const { return codes_ == other.codes_; }
    bool has_rejected() const { return std::find(codes_.begin(), codes_.end(), CHR_REJECTED) != codes_.end(); }
    bool is_known() const
    {
        return std::all_of(chosen_.begin(), chosen_.end(), [&](uint32_t word) {
            return CVSpellExpert(result_).CheckHyphenWord(result_, words_.first(word), words_.size(word));
        });
    }
    bool has_word() const // not only single characters
    {
        return std::any_of(chosen_.begin(), chosen_.end(), [&](uint32_t word) { return words_.size(word) > 1; });
    }

    // Printed characters that were read with some certainty. Other methods than the one for print read marks and codes.
    bool is_certain() const
    {
        uint32_t characters = 0;
        for (uint32_t i = words_.first(chosen_.front()); i < words_.end(chosen_.back()); ++i) {
            const uint32_t method = result_[i].origin >> LETTER_ORIGIN_FM_SHIFT & LETTER_ORIGIN_FM_MASK;
            if (method != FM_DEFAULT && method != FM_OMNIFONT)
                return true;
            characters += !result_[i].Has(VOTE_DOUBTFUL) && CVChrExpert::IsAlphaNumeric(first_code(result_, i));
        }
        return characters > 1;
    }

private:
    const CVoteRes &result_;
    const Words &words_;
    const std::vector<uint32_t> &chosen_;
    std::vector<uint16_t> codes_; // 0 behind each word
};

Source choose(const Text &layer, const Text &read, bool typed)
{
    if (layer.empty()) // a picture's text, or ruling lines that look like letters
        return !typed || read.is_certain() ? Source::READ : Source::NONE;
    if (read.empty())
        return typed || (layer.has_word() && layer.is_known()) ? Source::LAYER : Source::NONE;
    if (layer.has_rejected() || layer == read)
        return Source::READ;
    return typed || (layer.is_known() && !read.is_known()) ? Source::LAYER : Source::READ;
}

} // namespace

std::vector<Source> choose_sources(const CVoteSync &sync, const Words &layer, const Words &read,
                                   const std::vector<Place> &places)
{
    const bool typed = was_typed(sync);
    std::vector<Source> sources;
    for (const Place &place : places)
        sources.push_back(
            choose(Text(*sync.GetResultA(), layer, place.layer), Text(*sync.GetResultB(), read, place.read), typed));
    return sources;
}

} // namespace voting
