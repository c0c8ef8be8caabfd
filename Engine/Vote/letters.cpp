// Letter records to a result and back.
//
// readLetters joins letters that share a box into one object. write2Letters gives one record for each character; in words
// that an agent changed, all letters get the same mark of the spelling.

#include "Vote/names.h"
#include "Vote/voting.h"
#include "chr.h"
#include "img.h"
#include "qvkit/vote.h"

namespace {

const char *engine_of(const LETTER &letter)
{
    return vote_engine_name(letter.origin >> LETTER_ORIGIN_ENGINE_SHIFT & LETTER_ORIGIN_ENGINE_MASK);
}

const char *language_of(const LETTER &letter)
{
    // The field holds the language plus one: 3 stands for language 2, and 0 becomes -1, the value
    // setNames passes when there are no letters.
    return vote_language_name(int32_t(letter.origin >> LETTER_ORIGIN_LANG_SHIFT & LETTER_ORIGIN_LANG_MASK) - 1);
}

} // namespace

// The first letter speaks for the whole result, even if later letters name another engine or
// language.
void CVoteRes::setNames(const LETTER *first)
{
    imageName_.clear();
    engine_ = first ? engine_of(*first) : vote_engine_name(VOTE_NONE);
    language_ = first ? language_of(*first) : vote_language_name(-1);
    codePage_ = CODE_PAGE;
}

uint32_t CVoteRes::readLetters(const LETTER *letters, uint32_t count)
{
    setNames(count ? letters : nullptr);
    objects_.reserve(objects_.size() + count);
    for (uint32_t i = 0; i < count; ++i) {
        bool last = i + 1 == count;
        // A word ends where the next letter has spaces before it. `last` is tested first, so the
        // record behind the array is not read.
        bool endsWord = !last && !(letters[i].ends & LETTER_END_LINE) && letters[i + 1].spaces;
        Append(letters[i], last ? VOTE_WORD_END | VOTE_LINE_END : endsWord ? VOTE_WORD_END : 0);
    }
    // Counts records, not objects, which can be fewer.
    return count;
}

namespace {

// The records written since the last word end.
class WrittenWord {
public:
    explicit WrittenWord(LETTER *first) : first_(first) {}

    // Called once for each object, after its letters are written; `end` lies just behind them.
    // Marks are given out only at a word end, when it is known whether some object of the word was
    // changed.
    void add(const CVoteObj &object, LETTER *end)
    {
        changed_ = changed_ || object.changes;
        suspect_ = suspect_ || object.Has(VOTE_SUSPECT);
        if (!object.Has(VOTE_WORD_END))
            return;
        if (changed_)
            for (LETTER *letter = first_; letter != end; ++letter)
                CVoteObj::GetSureFlags(*letter, suspect_ ? VOTE_SUSPECT : 0);
        *this = WrittenWord(end);
    }

private:
    LETTER *first_;
    bool changed_ = false, suspect_ = false;
};

} // namespace

uint32_t CVoteRes::write2Letters(LETTER *out, uint32_t max) const
{
    uint32_t written = 0;
    WrittenWord word(out);
    bool startsWord = false;
    for (uint32_t i = 0; i < GetObjNum() && written < max; ++i) {
        const CVoteObj &object = objects_[i];
        // The next object's start closes this one, so the list needs an entry behind the last
        // object.
        uint32_t length = objects_[i + 1].start - object.start;
        for (uint32_t k = 0; k < length && written < max; ++k) {
            LETTER &letter = out[written++];
            letter = {};
            object.GetLetter(letter);
            letter.code = string_[object.start + k];
            letter.alt1 = object.first.At(k);
            letter.alt2 = object.second.At(k);
            letter.spaces = k == 0 && startsWord;
            // A word or line end belongs to the object's last character: if `rn` is one object,
            // only the `n` gets it.
            if (k + 1 == length)
                CVoteObj::GetBorderFlags(letter, object.flags);
        }
        startsWord = object.Has(VOTE_WORD_END);
        word.add(object, out + written);
    }
    expSpaces(out, written, image_);
    return written;
}

// Characters are replaced, not removed, so the starts of the objects stay valid.
void DeleteNotEnabledChars(CVoteRes *result)
{
    CImage *image = result->GetImage() ? CImage::CheckHandle(result->GetImage()) : nullptr;
    if (!image)
        return;
    for (uint32_t i = 0; i < result->GetObjNum(); ++i) {
        CVoteObj &object = (*result)[i];
        uint32_t mask = object.zone < image->ZoneCount() ? image->Zone(object.zone).charsetMask : 0;
        if (!mask) // nothing is known about the zone
            continue;
        for (uint32_t k = object.start; k < (*result)[i + 1].start; ++k) {
            uint16_t &code = result->GetVoteString()[k];
            uint32_t sets = 0;
            // A character stays if it shares at least one set with the zone: sets 2 and mask 6
            // give 2, sets 1 and mask 6 give 0. One that cannot be looked up is rejected as well.
            if (code == CHR_REJECTED || (ChrIsChrenabledInSet(code, &sets) == ZOV_OK && sets & mask))
                continue;
            code = CHR_REJECTED;
            // One rejected character is enough to mark the whole object.
            object.marks |= VOTE_MARK_NOT_ENABLED;
        }
    }
}

CVoteRes voting::reading(const Letters &letters, HIMG image, HCHK check)
{
    CVoteRes result;
    result.readLetters(letters.data(), uint32_t(letters.size()));
    result.SetImage(image);
    result.SetCheck(check);
    // Has to follow SetImage, as it takes the zones from the result's image and does nothing
    // without one.
    DeleteNotEnabledChars(&result);
    return result;
}
