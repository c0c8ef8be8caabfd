// Text that only another engine read: lines, pieces of lines, and drop capitals.
//
// What reads as real text comes in at the place where it stands on the page. A large initial comes in before the word that
// it begins.
#include "Vote/Spell/words.h"

using namespace voting::spell;

// Takes the stretches of the other result that have no partner in ours, cuts them at line ends and
// brings in those that pass as text. MissingLine hands each run to Missings, which judges it, asks
// placeOfMissing where it belongs and gives MissingDropCap the first try before inserting it.
// MissingDropCapGlk goes straight to MissingDropCap with short stretches of the third result.
// Earlier work counts here: takenLines_, replaced_ and the proposals behind FindAgentObj3 can keep
// text out, so the order in which the rules run changes the outcome.
void CVAgentSpell::MissingLine()
{
    const CGetVSync &parts = *sync_;
    const Side back = side().turned();
    for (uint32_t part = 0; parts.GetDiffOr(DIFF_ALONE, part); ++part) {
        uint32_t count;
        const uint32_t start = parts.GetDiff(part, *other_, count), end = start + count;
        for (uint32_t i = start; i < end;) {
            if (!back.differs(i, DIFF_ALONE)) {
                ++i;
                continue;
            }
            uint32_t lineStart, lineEnd, line;
            sync_->GetLine(other_, i, &lineStart, &lineEnd, &line);
            const uint32_t first = i;
            // Stops at the line end too, so that a run never spans two lines; its place is later
            // found from its first object alone.
            while (i < std::min(end, lineEnd) && back.differs(i, DIFF_ALONE))
                ++i;
            // A pair with count 0 covers nothing. The pair {100, 40} covers a run from 110 up to
            // 125, as 100 <= 110 and 140 >= 125; a run that merely overlaps it goes on.
            const bool taken = std::any_of(takenLines_.begin(), takenLines_.end(), [&](const auto &known) {
                return known.second && known.first <= first && known.first + known.second >= i;
            });
            if (taken)
                continue;
            // By now i is one past the run, so i - 1 is its last object. A run that fills its line
            // is not partial, whatever its word ends say.
            const bool wholeWords = ends_word(*other_, i - 1) && (!first || ends_word(*other_, first - 1));
            Missings({first, i - first}, !wholeWords && !(first == lineStart && i == lineEnd));
        }
    }
}

namespace {

constexpr uint16_t LARGE = 80, LARGE_INITIAL = 51;

// A large letter before smaller ones, at the start of a line.
bool is_initial(const CVoteRes &result, Run run)
{
    // The bound keeps the object behind the run readable. Before a letter of height 29 an initial
    // of height 60 passes; before one of height 30 it fails, as it must be more than twice as
    // high.
    return run.count < 3 && run.end() + 1 < result.GetObjNum() && result[run.end() - 1].height >= LARGE_INITIAL &&
           result[run.end() - 1].height > 2 * result[run.end()].height && starts_line(result, run.first);
}

// Large letters, but not mostly strokes that could be rules.
bool has_large_letters(const CVoteRes &result, Run run)
{
    uint32_t large = 0, strokes = 0;
    for (uint32_t i = run.first; i < run.end(); ++i)
        if (result[i].height > LARGE) {
            ++large;
            strokes += is_one_of(text_of(result, {i, 1})[0], "I1");
        }
    // The halving rounds down: a single large "I" fails because 1 <= 0 is false, while three large
    // letters may include one stroke.
    return (large || is_initial(result, run)) && strokes <= large / 2;
}

bool is_number_row(Codes text, uint32_t words)
{
    uint32_t digits = 0, signs = 0, ones = 0, zeros = 0;
    for (uint16_t code : text) {
        digits += is_digit(code);
        signs += code == PLUS_MINUS || is_one_of(code, "+/*<>-.,");
        ones += code == sign('1');
        zeros += code == sign('0');
    }
    // The words "1", "1", "1", "2" fail, as three ones are not below 4 / 2; the same four codes
    // pass as one word.
    return digits >= 2 && signs + digits == text.size() && digits >= 2 * signs &&
           ((ones < text.size() / 2 && zeros < text.size() / 2) || words == 1);
}

} // namespace

// A piece of one line. Its text comes in unless it is `partial`, cut out of words. False: this is no real text.
bool CVAgentSpell::Missings(const Run &missing, bool partial)
{
    constexpr uint32_t SHORTEST_RULE = 12;
    uint32_t words = 0, good = 0, longGood = 0;
    for (uint32_t at = missing.first; at < missing.end();) {
        // A run may start or stop inside a word, so only the part of the word within the run is
        // judged.
        const Run word{at, std::min(word_at(*other_, at).end(), missing.end()) - at};
        at = word.end();
        ++words;
        if (word.count < 2 || !isGood(*other_, word))
            continue;
        ++good;
        longGood += word.count >= 4;
    }
    const Codes text = text_of(*other_, missing);
    const uint32_t length = uint32_t(text.size());
    const wc chars = counts(text);
    uint32_t lineStart, lineEnd, line;
    sync_->GetLine(other_, missing.first, &lineStart, &lineEnd, &line);
    const bool isLine = missing.first == lineStart && missing.end() == lineEnd;
    // The divisions round down: of 4 words 2 good ones are enough, as 4 * 2 / 3 is 2. A single
    // word need not be good, it only needs three or more codes that are all letters.
    const bool isText = (words >= 2 && good >= words * 2 / 3 && chars.letters + chars.digits >= 2 * length / 3) ||
                        (longGood >= 4 && chars.letters > length / 2) ||
                        (words == 1 && length >= 3 && chars.letters == length) || has_large_letters(*other_, missing) ||
                        (isLine && length >= SHORTEST_RULE && is_only(text, HYPHEN)) || is_number_row(text, words);
    if (!isText)
        return false;
    const uint32_t at = placeOfMissing(missing.first);
    // Comes before the test of `partial`, because an initial can be cut off from a word whose
    // other letters have partners. A plain piece of a word is left out but still reported as text.
    if (MissingDropCap(at, missing, false) || partial)
        return true;
    // The flag goes along only where the objects before the gap disagree about a line end; at the
    // very start of either result there is nothing to compare.
    const bool turns = at && missing.first && ends_line(*result_, at - 1) != ends_line(*other_, missing.first - 1);
    AddObjFromResIns(at, missing.first, missing.count, turns ? VOTE_LINE_END : 0);
    return true;
}

// The object of the result before which an object of the other one belongs.
uint32_t CVAgentSpell::placeOfMissing(uint32_t object) const
{
    constexpr uint16_t SPECK = 12;
    const CVoteRes &mine = *result_;
    const CVoteObj &missing = (*other_)[object];
    const auto away = [&](uint32_t i) { return std::abs(int64_t(mine[i].top) - missing.top); };
    uint32_t at = std::min(*back_->GetFirstItem(object), mine.GetObjNum() - 1);
    // The link may lead to one line while the object before it is closer in height on the page. If
    // that object is very low, the one before it stands for the line instead.
    if (at && away(at - 1) < away(at)) {
        --at;
        if (at && mine[at].height < SPECK)
            --at;
    }
    uint32_t start, end, line;
    sync_->GetLine(&mine, at, &start, &end, &line);
    const int64_t top = mine[at].top, height = mine[at].height;
    if (bottom(missing) < top)
        return start;
    // Up to 10 units of overlap at the foot still count as below: with top 100 and height 30, a
    // top of 120 or more goes behind the line. For low objects the allowance shrinks to height -
    // 1.
    if (missing.top >= top + height - std::min<int64_t>(height - 1, 10) || bottom(missing) <= top)
        return end;
    for (at = start; at < end && mine[at].left <= right(missing);)
        ++at;
    return at;
}

// ---- drop capitals ----

namespace {

// Words beside a large initial that could go on with it.
std::vector<Word> words_beside(const CVoteRes &mine, uint32_t at, const CVoteObj &capital, const CVoteObj &last)
{
    constexpr size_t MOST = 6;
    constexpr int64_t NEAR = 40, FAR = 200;
    Run word = word_at(mine, at);
    // Goes back to a word that lies above the capital, or to the start of the result; the loop
    // below drops such a word again by the same test.
    while (word.first && bottom(mine[word.first]) >= capital.top)
        word = word_at(mine, word.first - 1);
    std::vector<Word> found;
    for (at = word.first; at < mine.GetObjNum() && found.size() < MOST; at = word.end()) {
        word = word_at(mine, at);
        const CVoteObj &first = mine[word.first];
        if (first.top > bottom(capital))
            break;
        const int64_t distance = first.left - right(last);
        // A word at distance 120 counts only if it starts a line; below 40 its position in the
        // line does not matter.
        if (bottom(first) >= capital.top && first.left >= right(capital) && distance < FAR &&
            (distance < NEAR || (word.first && ends_line(mine, word.first - 1))))
            found.emplace_back(mine, word);
    }
    return found;
}

} // namespace

// True: the capital has been dealt with, even if it does not come in.
bool CVAgentSpell::MissingDropCap(uint32_t at, const Run &capital, bool fromThird)
{
    const CVoteRes &source = fromThird ? *third_ : *other_;
    if (!capital.count || capital.count > 2 || capital.end() >= source.GetObjNum())
        return false;
    const CVoteObj &first = source[capital.first], &last = source[capital.end() - 1], &next = source[capital.end()];
    const bool big = first.height > 2 * next.height && first.height < 10 * next.height;
    if ((!fromThird && !big) || (capital.first && !ends_word(source, capital.first - 1)))
        return false;
    const uint16_t code = text_of(source, {capital.first, 1})[0], lastCode = text_of(source, {capital.end() - 1, 1})[0];
    // True keeps the caller from inserting the run as ordinary text: it is neither letter nor
    // digit, or nothing follows it on its line.
    if ((!is_digit(code) && !is_letter(code)) || ends_line(source, capital.end() - 1))
        return true;
    if (at >= result_->GetObjNum())
        return false;
    // The marks are written into the source result itself and stay there even if false is returned
    // further down.
    for (uint32_t i = capital.first; i < capital.end(); ++i)
        const_cast<CVoteRes &>(source)[i].marks |= VOTE_MARK_DROP_CAP;
    const std::vector<Word> words = words_beside(*result_, at, first, last);
    const CImage *page = result_->GetImage() ? CImage::CheckHandle(result_->GetImage()) : nullptr;
    if (words.empty() || (page && first.zone < page->ZoneCount() && page->Zone(first.zone).type == ZONE_TABLE))
        return false;
    const auto put = [&](const Word &word) {
        AddObjFromRes(word.first, 0, capital.first, capital.count, 0, fromThird);
        return true;
    };
    // A digit that is in already falls through to the letter test and gives false; a letter that
    // is in already gives true.
    const bool known = FindAgentObj3(capital.first, fromThird);
    if (is_digit(code) && is_digit(lastCode) && !known)
        return put(words[0]);
    if (!is_letter(code) || !is_letter(lastCode))
        return false;
    if (known)
        return true;
    bool taken = false;
    // "O" beside "nce" is tried as "Once". The first word that passes all tests wins, so the order
    // from words_beside matters.
    for (const Word &word : words) {
        std::vector<uint16_t> whole{code};
        whole.insert(whole.end(), word.text.begin(), word.text.end());
        const uint32_t length = uint32_t(whole.size());
        const wc chars = counts(whole);
        if (length >= LONGEST_WORD ||
            !CVSpellExpert(*result_).CheckHyphenWord(*result_, word.first, whole.data(), length, 0))
            continue;
        if (fromThird) {
            taken = replaced_[word.first];
            if (taken)
                break;
            if (length < 3 || chars.letters + chars.stops + chars.commas != length)
                continue;
        }
        // A word that fits in spelling is still passed over if it stands as far from the capital
        // as the capital is wide, or farther.
        if (chars.stops + chars.commas < 2 && (*result_)[word.first].left - right(last) < first.width) {
            const_cast<CVoteRes &>(source)[capital.end() - 1].flags &= uint8_t(~VOTE_WORD_END); // the word goes on
            return put(word);
        }
    }
    // Without a fitting word the capital still comes in before the first word beside it and keeps
    // its word end. One from the third result does so only if it is big and no replaced word
    // stopped the search.
    return fromThird && (!big || taken) ? true : put(words[0]);
}

// Looks only at stretches of one or two objects, the most that MissingDropCap accepts. The place
// is the linked partner itself, without placeOfMissing, and the answer is dropped because no other
// treatment follows.
void CVAgentSpell::MissingDropCapGlk()
{
    if (!external_)
        return;
    const Side back = side(true).turned();
    CVoteSync &sync = const_cast<CVoteSync &>(*external_); // makes its view when first asked
    const CGetVSync &parts = sync;
    for (uint32_t part = 0; parts.GetDiffOr(DIFF_ALONE, part); ++part) {
        uint32_t count;
        const uint32_t start = parts.GetDiff(part, *third_, count);
        if (count && count < 3 && back.differs(start, DIFF_ALONE))
            MissingDropCap(back.partner(start), {start, count}, true);
    }
}
