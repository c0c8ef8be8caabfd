// Typed text is right, whatever was read; where it is a mere stamp on a scan, the rest is read as without it. But many
// layers were read themselves, when the page was scanned: then the words of today's reading stay, except where only the
// layer has words that a dictionary knows.
#include "Vote/TextLayer/word_choice.h"

#include <algorithm>

#include "Vote/word_looks.h"
#include "qvkit/voteexperts.h"

namespace voting {
namespace {

uint16_t first_code(const CVoteRes &result, uint32_t object) { return result.GetVoteString()[result[object].start]; }

// Other methods than the one for print read marks and codes.
bool is_print(const CVoteObj &object)
{
    const uint32_t method = object.origin >> LETTER_ORIGIN_FM_SHIFT & LETTER_ORIGIN_FM_MASK;
    return method == FM_DEFAULT || method == FM_OMNIFONT;
}

// A printed character that was read with some certainty.
bool is_certain(const CVoteRes &result, uint32_t object)
{
    return is_print(result[object]) && !result[object].Has(VOTE_DOUBTFUL) &&
           CVChrExpert::IsAlphaNumeric(first_code(result, object));
}

// The words of one side in a place.
class Text {
public:
    Text(const CVoteRes &result, const Words &words, const std::vector<uint32_t> &chosen)
        : result_(result), words_(words), chosen_(chosen)
    {
        for (uint32_t word : chosen) {
            const Codes text = codes(word);
            codes_.insert(codes_.end(), text.begin(), text.end());
            codes_.push_back(0);
        }
    }

    bool empty() const { return chosen_.empty(); }
    bool operator==(const Text &other) const { return codes_ == other.codes_; }
    bool has_rejected() const { return std::find(codes_.begin(), codes_.end(), CHR_REJECTED) != codes_.end(); }
    // Words of two letters and more are all that a dictionary can tell from what specks and dots are read as.
    bool has_only_known_words() const
    {
        return std::all_of(chosen_.begin(), chosen_.end(),
                           [&](uint32_t word) { return has_letters(word) && is_known(word); });
    }
    bool has_unknown_word() const
    {
        return std::any_of(chosen_.begin(), chosen_.end(), [&](uint32_t word) {
            return has_letters(word) && !is_code(codes(word)) && !is_known(word);
        });
    }
    bool is_sure() const
    {
        return std::all_of(result_.GetObjs() + words_.first(chosen_.front()),
                           result_.GetObjs() + words_.end(chosen_.back()),
                           [](const CVoteObj &object) { return object.ownDoubt < SURE; });
    }
    bool is_like(const Text &other) const { return are_alike(codes_, other.codes_); }
    bool has_other_accents(const Text &other) const
    {
        return std::equal(codes_.begin(), codes_.end(), other.codes_.begin(), other.codes_.end(),
                          [](uint16_t a, uint16_t b) { return uint8_t(a) == uint8_t(b); });
    }

    // More than a speck or a ruling line.
    bool is_certain() const
    {
        uint32_t characters = 0;
        for (uint32_t i = words_.first(chosen_.front()); i < words_.end(chosen_.back()); ++i) {
            if (!is_print(result_[i]))
                return true;
            characters += voting::is_certain(result_, i);
        }
        return characters > 1;
    }

private:
    Codes codes(uint32_t word) const { return text_of(result_, words_.first(word), words_.size(word)); }
    bool has_letters(uint32_t word) const
    {
        const Codes text = codes(word);
        return std::count_if(text.begin(), text.end(), CVChrExpert::IsAlpha) > 1;
    }
    bool is_known(uint32_t word) const
    {
        return CVSpellExpert(result_).CheckHyphenWord(result_, words_.first(word), words_.size(word));
    }

    const CVoteRes &result_;
    const Words &words_;
    const std::vector<uint32_t> &chosen_;
    std::vector<uint16_t> codes_; // 0 behind each word
};

// Of two readings that nobody can check, the one of today stays.
bool mends(const Text &layer, const Text &read, bool doubts)
{
    return read.has_unknown_word() && !(doubts && read.is_sure()) && layer.has_only_known_words() &&
           layer.is_like(read) && !layer.has_other_accents(read);
}

// Whether the layer has all print of the page, not just a stamp or half of it. Typed pages lacked up to 2% of the
// certain characters, the text of pictures; scans with typed lines 12% and more.
bool covers_page(const CVoteRes &read, const Words &words, const Places &places)
{
    constexpr uint32_t MOST_MISSING = 5; // per cent
    uint32_t count = 0, missing = 0;
    for (uint32_t i = 0; i < read.GetObjNum(); ++i)
        if (is_certain(read, i)) {
            ++count;
            missing += places.places[places.ofRead[words.of(i)]].layer.empty();
        }
    return missing * 100 <= MOST_MISSING * count;
}

Source choose(const Text &layer, const Text &read, bool typed, bool typedWhole, bool doubts)
{
    if (layer.empty()) // on a typed page a picture's text, or ruling lines that look like letters
        return !typedWhole || read.is_certain() ? Source::READ : Source::NONE;
    if (read.empty())
        return typed || layer.has_only_known_words() ? Source::LAYER : Source::NONE;
    if (layer.has_rejected() || layer == read)
        return Source::READ;
    return typed || mends(layer, read, doubts) ? Source::LAYER : Source::READ;
}

// Specks, icons and lines are read as a short word here and there, never as several side by side.
void drop_lone_words(const CVoteRes &layer, const Words &words, const Places &places, std::vector<Source> &sources)
{
    const auto is_new = [&](uint32_t word) {
        const uint32_t place = places.ofLayer[word];
        return places.places[place].read.empty() && sources[place] == Source::LAYER;
    };
    std::vector<uint32_t> lone;
    bool before = false; // the word before it on its line is new, too
    for (uint32_t word = 0; word < words.count(); ++word) {
        const bool endsLine = layer[words.end(word) - 1].Has(VOTE_LINE_END), isNew = is_new(word);
        if (isNew && !before && (endsLine || word + 1 == words.count() || !is_new(word + 1)))
            lone.push_back(word);
        before = isNew && !endsLine;
    }
    for (uint32_t word : lone)
        sources[places.ofLayer[word]] = Source::NONE;
}

} // namespace

bool was_typed(const CVoteSync &sync)
{
    constexpr uint32_t PERCENT = 90;
    constexpr int32_t NEAR = 2; // pixels
    const CVoteRes &layer = *sync.GetResultA(), &read = *sync.GetResultB();
    const CVSyncArray &links = sync.GetArray(&layer);
    const auto near = [](uint32_t a, uint32_t b) { return std::abs(int32_t(a) - int32_t(b)) <= NEAR; };
    uint32_t count = 0, inPlace = 0;
    for (uint32_t i = 0; i < layer.GetObjNum(); ++i) {
        const uint16_t code = first_code(layer, i);
        if (links.GetSyncNum(i) != 1 || (code != CHR_REJECTED && code != first_code(read, *links.GetFirstItem(i))))
            continue;
        const CVRect box = layer[i], ink = read[*links.GetFirstItem(i)];
        ++count;
        inPlace += near(box.left, ink.left) && near(box.right, ink.right);
    }
    return count && inPlace * 100 >= count * PERCENT;
}

std::vector<Source> choose_sources(const CVoteSync &sync, const Words &layer, const Words &read, const Places &places,
                                   bool typed)
{
    const CVoteRes &a = *sync.GetResultA(), &b = *sync.GetResultB();
    const bool doubts = has_doubts(b), typedWhole = typed && covers_page(b, read, places);
    std::vector<Source> sources;
    for (const Place &place : places.places)
        sources.push_back(choose(Text(a, layer, place.layer), Text(b, read, place.read), typed, typedWhole, doubts));
    if (!typed)
        drop_lone_words(a, layer, places, sources);
    return sources;
}

} // namespace voting
