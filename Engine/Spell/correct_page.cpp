// Corrects the misread words of a recognised page.
//
// Each word is judged as its zone wishes. For a suspect one another reading is looked for that is known: from what its
// letters may be, then from the letters that recognition confuses; letters that were not read are filled in. Words for
// which there is none are marked.
#include <algorithm>
#include <map>

#include "Ground/recognition_settings.h"
#include "IMG/registry.h"
#include "Spell/context_verdict.h"
#include "Spell/corrections.h"
#include "Spell/library_dictionary.h"
#include "Spell/settings.h"
#include "Spell/suspect_level.h"
#include "Spell/zone_verdict.h"
#include "img.h"
#include "imgapi.h"
#include "spell.h"
#include "zovcore.h"

using namespace spell;

namespace {

// SpellAll claims the image, gets a context and lets a PagePass walk the letters once; then it
// publishes the counts and applies the suspect level. Within the pass, take_word sets first_,
// last_ and word_, and the later steps judge, correct or mark just that stretch. Corrections that
// join or split letters move last_ along, so that the walk goes on at the right letter. The last
// two functions serve hosts with a single word: one collects its known readings in the context,
// the other gives them out one by one.
constexpr size_t LONGEST = 64;
constexpr char16_t SOFT_HYPHEN = 0xAD;
constexpr uint8_t DOUBTFUL = 16; // a letter with less doubt was read surely

// What a zone wishes: the switches in its reserved byte, and more in its control word.
enum { ZONE_CHECK = 1, ZONE_CORRECT = 2, ZONE_ONLY_SUSPECTS = 4 };
enum : uint32_t { ZONE_NEVER_CORRECT = 0x80, ZONE_CORRECT_NAMES = 0x200 };

std::u16string without_soft_hyphens(std::u16string word)
{
    std::erase(word, SOFT_HYPHEN);
    return word;
}

// Made for one run over one page. It holds references to the context and the image, so both have
// to outlive it.
class PagePass {
public:
    PagePass(const Context &context, CImage &image) : context_(context), image_(image), table_(confusions()) {}

    // Ends early when the host wishes so.
    void run()
    {
        constexpr uint32_t STEP = 5;
        uint32_t reported = 0;
        // letters() has to come first, as it sets count_ for the range.
        const bool doubts = letters() && has_doubt(0, size_t(count_), 1);
        // With 0 each letter is open to change; with DOUBTFUL only those of doubt 16 or more are.
        // knows_language reads this value, so it is set before that call.
        leastDoubt_ = doubts ? DOUBTFUL : 0; // an engine that never doubts says nothing by it
        // Uses take_word too and leaves first_ anywhere on the page; the loop below sets it back
        // to 0.
        knowsLanguage_ = knows_language();
        for (first_ = 0; take_word(); first_ = last_ + 1) {
            // Of 2000 letters, a word ending at index 99 gives 4 and reports nothing, one ending
            // at index 100 gives 5 and reports. take_word has just found a letter, so count_ is
            // not 0.
            const uint32_t percent = uint32_t(last_ * 100 / size_t(count_));
            if (percent >= reported + STEP) {
                reported = percent;
                // Asked before the word is treated: when the host stops here, this word stays as
                // it was and earlier corrections remain.
                if (!goes_on(percent))
                    return;
            }
            treat_word();
        }
        // Sent for an empty page as well. The answer does not matter, as no work is left to stop.
        goes_on(100);
    }

    // Read by SpellAll after the pass, also when the host ended it early.
    CorrectionCounts counts;

private:
    LETTER *letters()
    {
        // Refreshes count_ at each call, which inserted and deleted letters make necessary.
        // Callers fetch the pointer anew instead of keeping it across such a change.
        LETTER *letters = image_.GetText(&count_);
        return count_ > 0 ? letters : nullptr;
    }

    // False after the page's last letter.
    bool take_word()
    {
        const LETTER *page = letters();
        if (!page || first_ >= size_t(count_))
            return false;
        word_.clear();
        // last_ is the word's last letter, not the one after it. A word longer than LONGEST is
        // cut, and the rest is taken as the next word.
        for (last_ = first_;; ++last_) {
            const LETTER &letter = page[last_];
            // "exam-" at a line's end and "ple" on the next become one word with a soft hyphen
            // inside, which is dropped for the dictionary as "example". In word_ it stays, to keep
            // one character for each letter.
            const bool divides = letter.code == CHR_HYPHEN && letter.ends & LETTER_END_LINE;
            word_ += divides ? SOFT_HYPHEN : I2U(letter.code);
            if (letter.ends & LETTER_END_WORD || word_.size() == LONGEST || last_ + 1 == size_t(count_))
                return true;
        }
    }

    bool has_doubt(size_t first, size_t end, uint8_t least)
    {
        // The range runs up to end without it, so callers pass last_ + 1 for a whole word.
        const LETTER *const page = letters();
        return std::any_of(page + first, page + end,
                           [&](const LETTER &letter) { return (letter.doubt & LETTER_DOUBT_MASK) >= least; });
    }

    // Whether the dictionary knows most of what was read surely. Words of another language it only spoils.
    bool knows_language()
    {
        // Samples at most ENOUGH words, all lower case so that names do not count. Under FEW
        // samples the language passes as known.
        constexpr uint32_t SHORTEST = 4, ENOUGH = 100, FEW = 10;
        uint32_t words = 0, known = 0;
        for (first_ = 0; context_.words && words < ENOUGH && take_word(); first_ = last_ + 1) {
            // Needs a variable of its own, because core is only a view into it.
            const std::u16string word = without_soft_hyphens(word_);
            const std::u16string_view core = stripped(word, true, {});
            if (core.size() < SHORTEST || !std::all_of(core.begin(), core.end(), ChrUIsLower) ||
                has_doubt(first_, last_ + 1, leastDoubt_))
                continue;
            ++words;
            known += context_.is_in_language(core);
        }
        // Of 40 words 20 known are enough, 19 are not. False only turns off corrections in
        // may_correct; words are still checked and marked.
        return words < FEW || 2 * known >= words;
    }

    static bool goes_on(uint32_t percent)
    {
        const LPCALLBACKFN callback = progress_callback();
        PROGRESSMONITOR record = {};
        record.process = PROCESS;
        record.percent = percent;
        // Any answer but ZOV_OK stops the pass; without a callback it goes on.
        return !callback || callback(&record) == ZOV_OK;
    }

    void treat_word()
    {
        const LETTER &first = letters()[first_];
        zone_ = first.zone;
        // The first letter's zone speaks for the whole word. With a zone number outside the page
        // the word is not suspect, and its mark is cleared.
        const CZone *zone = zone_ < image_.ZoneCount() ? &image_.Zone(zone_) : nullptr;
        const bool isSuspect = zone && is_suspect(*zone, first);
        // Reached for good words as well, to clear an old mark. A corrected word skips this, since
        // write has cleared it already.
        if (!isSuspect || !may_correct(*zone) || !correct(*zone))
            mark(isSuspect);
    }

    bool is_suspect(const CZone &zone, const LETTER &first) const
    {
        if (!(zone.reserved & ZONE_CHECK))
            return false;
        // Stands before the test of ZONE_ONLY_SUSPECTS, so an unread letter makes a word suspect
        // there too.
        if (word_.find(UNREAD) != word_.npos)
            return true;
        // may_correct takes the first character of this same stripped text, so an empty one has to
        // be turned away here.
        if (stripped(word_, true, {}).empty()) // nothing but signs
            return false;
        // LETTER_DOUBT_WORD is read as it stood before the pass reached this word; mark overwrites
        // it later.
        return (!(zone.reserved & ZONE_ONLY_SUSPECTS) || first.doubt & LETTER_DOUBT_WORD) &&
               verdict(without_soft_hyphens(word_)) < CHK_NOT_CHECKED && !is_own(zone);
    }

    // A divided word may stand in the user dictionary with its hyphen, as hosts copy it from a page.
    bool is_own(const CZone &zone) const
    {
        std::u16string printed = word_;
        std::replace(printed.begin(), printed.end(), SOFT_HYPHEN, u'-');
        uint32_t verdict = CHK_NOT_FOUND;
        // Only a divided word differs from its printed form; others were already asked about in
        // verdict.
        return printed != word_ && !(zone.chk_control & ZONE_NO_SECTIONS) &&
               context_.user->check_in(section_of(zone), split(printed).text, verdict) && verdict >= CHK_FOUND;
    }

    uint32_t verdict(std::u16string_view word) const
    {
        uint32_t verdict = CHK_NOT_FOUND;
        // A failed check counts as not found, whatever it left in verdict, so no reading is
        // accepted because of it.
        return check_on_page(context_, image_, zone_, word, verdict) ? uint32_t(CHK_NOT_FOUND) : verdict;
    }

    // Names are not in the dictionaries, and begin with a capital; so do sentences, and in German all nouns.
    bool may_correct(const CZone &zone)
    {
        // The page's first word has no letter before it and so does not count as the start of a
        // sentence.
        const char16_t before = first_ ? I2U(letters()[first_ - 1].code) : u'\0';
        const bool beginsSentence = before == u'.' || before == u'!' || before == u'?';
        // "Teh" after "end." may be corrected, but after a comma only in German or with
        // ZONE_CORRECT_NAMES. ZONE_NEVER_CORRECT outweighs ZONE_CORRECT.
        return knowsLanguage_ && zone.reserved & ZONE_CORRECT && !(zone.chk_control & ZONE_NEVER_CORRECT) &&
               (!ChrUIsUpper(stripped(word_, true, {})[0]) || beginsSentence || context_.language == LANG_GERMAN ||
                zone.chk_control & ZONE_CORRECT_NAMES);
    }

    bool correct(const CZone &zone)
    {
        // Words with unread letters are only completed; the two searches below are not tried on
        // them. The raised count is never 0 here, so it serves as true.
        if (word_.find(UNREAD) != word_.npos)
            return complete() && ++counts.wildcards;
        const Accept isKnown = [&](const std::u16string &word) { return verdict(word) >= CHK_FOUND; };
        const std::span<const LETTER> read(letters() + first_, word_.size());
        // The search changes its word in place, while write needs word_ as it was read to see
        // which letters differ.
        std::u16string other = word_;
        if (correct_by_alternatives(read, leastDoubt_, &zone, other, isKnown)) {
            write(other);
            return ++counts.alternatives;
        }
        // Tried second, as a confusion may also change the number of letters, which an alternative
        // cannot.
        Correction correction;
        if (!correct_by_confusion(read, leastDoubt_, zone, word_, reader_of(zone), *table_, isKnown, correction))
            return false;
        write(correction);
        return ++counts.confusions;
    }

    // Zones that leave the choice to the library name no recognition module, but their letters do.
    int32_t reader_of(const CZone &zone)
    {
        // The first letter's engine stands for that of the whole word.
        const uint32_t engine = letters()[first_].origin >> LETTER_ORIGIN_ENGINE_SHIFT & LETTER_ORIGIN_ENGINE_MASK;
        return zone.rm == RM_AUTO ? int32_t(engine) : zone.rm;
    }

    // Fills in unread letters. Of short words too little is known then.
    bool complete()
    {
        const std::u16string_view core = stripped(word_, true, {});
        const size_t unread = size_t(std::count(core.begin(), core.end(), UNREAD));
        // Of 6 characters 2 may be unread, as 2 is less than 3. Of 5 they may not, since 5 / 2 is
        // 2.
        if (!context_.words || unread >= core.size() / 2)
            return false;
        // Failed searches are remembered too, as an empty answer, so a word that comes again costs
        // no second search.
        const auto [place, isNew] = completed_.try_emplace(std::u16string(core)); // the search takes long
        if (isNew)
            place->second = context_.words->complete(core);
        // write goes letter for letter, so only an answer of the same length can be used.
        if (place->second.size() != core.size())
            return false;
        // core is a view into word_, so the distance between their starts is its place. The signs
        // around it stay.
        write(std::u16string(word_).replace(size_t(core.data() - word_.data()), core.size(), place->second));
        return true;
    }

    void mark(bool suspect)
    {
        // Touches the word's mark alone and leaves the doubt of the letter itself.
        for (LETTER *letter = letters() + first_; letter <= letters() + last_; ++letter)
            letter->doubt = uint8_t(suspect ? letter->doubt | LETTER_DOUBT_WORD : letter->doubt & ~LETTER_DOUBT_WORD);
    }

    static void change(LETTER &letter, char16_t text)
    {
        letter.code = U2I(text);
        letter.origin |= LETTER_ORIGIN_CHANGED;
    }

    // Letter for letter.
    void write(const std::u16string &text)
    {
        // The text is as long as word_ and is compared with it, not with the letters' codes: a
        // hyphen at a line's end is a soft one in both, and so stays printed as it is.
        mark(false);
        for (size_t i = 0; i < text.size(); ++i)
            if (text[i] != word_[i])
                change(letters()[first_ + i], text[i]);
    }

    void write(const Correction &correction)
    {
        // Has to come before the letters change in number: last_ still fits the old word, and a
        // letter that split_letter copies is then unmarked already.
        mark(false);
        const size_t place = first_ + correction.place;
        LETTER *letter = letters() + place;
        // For "rn" read instead of "m", the "r" becomes "m" and join_letters removes the "n". The
        // other way round, "m" becomes "r" and split_letter adds the "n".
        change(*letter, correction.given[0]);
        if (correction.taken == 2 && correction.given.size() == 2)
            change(letter[1], correction.given[1]);
        else if (correction.taken == 2)
            join_letters(int32_t(place));
        else if (correction.given.size() == 2)
            split_letter(int32_t(place), correction.given[1]);
    }

    // Whatever ended with the second letter ends with the one that stays.
    void join_letters(int32_t place)
    {
        LETTER &letter = letters()[place];
        const LETTER &next = (&letter)[1];
        // The joined box covers both letters. Its right edge is taken before left changes, and the
        // width follows from the new left.
        const int right = std::max(letter.left + letter.width, next.left + next.width);
        const int top = std::min(letter.top, next.top),
                  bottom = std::max(letter.top + letter.height, next.top + next.height);
        // The baseline counts from the top, so it grows as the top rises: top 100 and baseline 20
        // become 97 and 23, both at 120. It needs the old top, which is overwritten below.
        letter.baseline = int16_t(letter.baseline + letter.top - top);
        letter.left = std::min(letter.left, next.left);
        letter.top = uint16_t(top);
        letter.width = uint16_t(right - letter.left);
        letter.height = uint16_t(bottom - top);
        letter.ends |= next.ends;
        image_.DeleteLetter(place + 1);
        --last_;
    }

    void split_letter(int32_t place, char16_t second)
    {
        // The copy has the same box as the first letter and also what ended with it; the first
        // one's ends are cleared below, so that the word ends after the second.
        LETTER added = letters()[place];
        added.spaces = 0;
        change(added, second);
        if (!image_.InsertLetter(place + 1, &added))
            throw std::bad_alloc();
        letters()[place].ends = 0;
        ++last_;
    }

    static constexpr uint32_t PROCESS = 6;

    const Context &context_;
    CImage &image_;
    // Shared ownership keeps the table alive to the end of the pass.
    const std::shared_ptr<const Confusions> table_;
    std::map<std::u16string, std::u16string> completed_; // answers for this page
    uint8_t leastDoubt_ = 0;                             // of letters that may be others
    bool knowsLanguage_ = true;
    int32_t count_ = 0, zone_ = 0;
    size_t first_ = 0, last_ = 0; // letters of the word in work
    std::u16string word_;         // a character for each of them
};

// Works on the letters as the pass left them, and runs with spelling disabled as well.
void apply_settings(CImage &image)
{
    uint32_t level, enabled;
    SpellGetSusLevel(&level);
    SpellIsEnabled(&enabled);
    int32_t count = 0;
    if (LETTER *letters = image.GetText(&count))
        apply_suspect_level({letters, size_t(count)}, level, enabled);
}

} // namespace

ZOVERR SpellAll(HIMG handle)
{
    // Cleared before anything can fail, so that a refused page does not show the counts of an
    // earlier one.
    set_correction_counts({});
    return guarded([&]() -> ZOVERR {
        const ImageTurn turn(handle, PageUse::CHANGES);
        CImage *image = turn.image();
        if (!image)
            return turn.refusal();
        uint32_t enabled;
        SpellIsEnabled(&enabled);
        ZOVERR result = ZOV_OK;
        if (enabled) {
            std::unique_ptr<Context> context;
            // Without a context the call ends here, before the letters or their suspect level are
            // touched.
            if ((result = context_in_use(context))) {
                ZovSetError(ZOV_SPELL_NOT_FOUND, -1, nullptr);
                return result;
            }
            PagePass pass(*context, *image);
            // A guarded call of its own, whose result is kept and not returned at once, so that
            // the counts and settings below still follow a failed pass.
            result = guarded([&] {
                pass.run();
                return ZOV_OK;
            });
            set_correction_counts(pass.counts);
        }
        apply_settings(*image);
        return result;
    });
}

// Words are counted by no one.
ZOVERR SpellGetWordNum(uint32_t *words)
{
    *words = 0;
    return ZOV_OK;
}

ZOVERR SpellGetCorrWordNum(uint32_t *total, uint32_t *alternatives, uint32_t *confusions, uint32_t *wildcards)
{
    // One copy serves all four numbers, so the total fits its parts. Null pointers are passed
    // over.
    const CorrectionCounts counts = correction_counts();
    auto give = [](uint32_t *out, uint32_t value) {
        if (out)
            *out = value;
    };
    give(total, counts.alternatives + counts.confusions + counts.wildcards);
    give(alternatives, counts.alternatives);
    give(confusions, counts.confusions);
    give(wildcards, counts.wildcards);
    return ZOV_OK;
}

// ---- the readings of a single word, for hosts ----

ZOVERR SpellGetFirstCorrWord(int16_t handle, LETTER *letters, uint32_t count, char *text, uint32_t *found)
{
    *found = 0;
    *text = 0;
    ZOVERR result = with_context(handle, [&](Context &context) {
        std::u16string word;
        for (uint32_t i = 0; i < std::min(count, 255u); ++i)
            word += I2U(letters[i].code);
        context.corrections.clear();
        context.nextCorrection = 0;
        // The function given here refuses each reading, so the search does not stop at the first
        // known one but collects them in its own order. Doubt 0 and no zone leave the choice of
        // letters widest.
        correct_by_alternatives({letters, word.size()}, 0, nullptr, word, [&](const std::u16string &other) {
            uint32_t verdict;
            if (!context.check_in_section(nullptr, split(other).text, verdict) && verdict >= CHK_FOUND)
                context.corrections.push_back(other);
            return false;
        });
        return ZOV_OK;
    });
    // The first reading is fetched as the next one, from a list just begun.
    return result ? result : SpellGetNextCorrWord(handle, letters, text, found);
}

ZOVERR SpellGetNextCorrWord(int16_t handle, LETTER *, char *text, uint32_t *found)
{
    *found = 0;
    *text = 0;
    return with_context(handle, [&](Context &context) {
        if (context.nextCorrection < context.corrections.size()) {
            const std::string word = context.set.shown(context.corrections[context.nextCorrection++]);
            *found = 1;
            // copy adds no zero of its own. The host's buffer has to hold the whole word and that
            // zero, as no size is passed.
            text[word.copy(text, word.size())] = 0;
        }
        return ZOV_OK;
    });
}
