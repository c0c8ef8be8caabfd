// Rules of the spell agent about lines and the whole page: garbage, separators, page numbers, and mistakes that recur.
#include "Vote/Spell/words.h"

using namespace voting::spell;

// ---- garbage that another engine read as text ----

bool CVAgentSpell::IsGoodLine(const CVoteRes &result, const Run &line) const
{
    constexpr uint32_t SHORTEST = 7;
    uint32_t words = 0, good = 0, longGood = 0, ofLetters = 0, digits = 0;
    for (uint32_t at = line.first; at < line.end();) {
        const Run run{at, std::min(word_at(result, at).end(), line.end()) - at};
        at = run.end();
        ++words;
        if (run.count < 2 || !isGood(result, run))
            continue;
        const Codes text = text_of(result, run);
        ++good;
        longGood += run.count >= 4;
        ofLetters += all(text, [](uint16_t code) { return is_letter(code) || is_one_of(code, "-\"'"); });
        digits += counts(text).digits;
    }
    return line.count >= SHORTEST && longGood && good + 1 >= words && (ofLetters || digits == line.count);
}

// Garbage is read with doubt.
bool CVAgentSpell::IsBadLine(const Run &line) const
{
    const CVoteRes &result = *result_;
    uint32_t words = 0, goodLetterWords = 0, longGood = 0;
    for (uint32_t at = line.first; at < line.end();) {
        const Run run{at, std::min(word_at(result, at).end(), line.end()) - at};
        at = run.end();
        ++words;
        if (isSure(run))
            return false;
        if (run.count < 2 || !isGood(result, run))
            continue;
        const Codes text = text_of(result, run);
        goodLetterWords += counts(text).letters > text.size() / 2;
        longGood += run.count >= 4;
    }
    const Codes text = text_of(result, line);
    const wc chars = counts(text);
    const bool isText = text.size() - chars.letters - chars.digits < words && goodLetterWords > words / 2;
    return !isText && !longGood && chars.digits < text.size() / 2;
}

// `next` receives the end of the line.
bool CVAgentSpell::GarbageLine(uint32_t object, uint32_t &next)
{
    next = VOTE_NONE;
    uint32_t start, end, line;
    sync_->GetLine(result_, object, &start, &end, &line);
    const Run mine{object, end - object};
    const Side here = side();
    if (!ends_word(*result_, end - 1) || line + 1 >= sync_->GetLineNum(result_) || here.alone(mine) ||
        !here.differs(mine, DIFF_ALONE | DIFF_TEXT))
        return false;
    const uint32_t partner = here.partner(object);
    if (partner >= other_->GetObjNum())
        return false;
    uint32_t first = word_at(*other_, partner).first, otherStart, otherEnd, otherLine;
    sync_->GetLine(other_, first, &otherStart, &otherEnd, &otherLine);
    if (otherLine >= takenLines_.size() || !ends_word(*other_, otherEnd - 1) || takenLines_[otherLine].second)
        return false;
    while (first > otherStart && here.turned().differs(first - 1, DIFF_ALONE))
        --first;
    const Run source{first, otherEnd - first};
    if (!IsGoodLine(*other_, source) || !(mine.count == 1 || IsBadLine(mine)))
        return false;
    const std::vector<CVRect> &lines = sync_->GetLineRects(result_);
    const CVRect &box = sync_->GetLineRects(other_)[otherLine];
    const auto meets = [&](const CVRect &neighbour) { return CVRect().Intersect(box, neighbour); };
    if ((line && meets(lines[line - 1])) || meets(lines[line + 1]) || !replace(mine, source))
        return false;
    takenLines_[otherLine] = {source.first, source.count};
    next = end;
    return true;
}

// ---- garbage that nobody else read ----

namespace {

bool is_garbage(uint16_t code)
{
    return is_one_of(code, ".,;:-_'\"%/ij`") || code == BULLET || code == CHR_REJECTED || code == DEGREE ||
           code == LOW_QUOTE;
}

// Whether a text looks like specks and scratches.
bool looks_like_garbage(Codes text, bool isLastLine)
{
    const uint32_t length = uint32_t(text.size());
    const wc chars = counts(text);
    uint32_t garbage = 0, runs = 0;
    bool inside = false;
    for (uint16_t code : text) {
        const bool is = is_garbage(code);
        garbage += is;
        runs += is && !inside;
        inside = is;
    }
    if (!garbage || (isLastLine && length < 7) || chars.stops >= length / 2 || chars.hyphens >= length / 2)
        return false;
    return (chars.letters + chars.digits <= length / 2 && runs >= length / 3 && length >= 6) ||
           (garbage >= 2 * length / 3 && runs > 1) || garbage >= 3 * length / 4 ||
           (length >= 17 && garbage >= length / 2);
}

} // namespace

// What lies behind all that the other engine has read was not passed over by it: it may have been stopped there.
void CVAgentSpell::removeGarbage(const Run &piece, const Run &line, bool isLast)
{
    if (isSure(piece) || side().partner(piece.first) >= other_->GetObjNum())
        return;
    const Codes text = text_of(*result_, piece);
    const bool startsWord = !piece.first || ends_word(*result_, piece.first - 1);
    const bool endsWord = ends_word(*result_, piece.end() - 1);
    if (piece.count < 3 && !(piece == line)) {
        // A speck before a word.
        if (piece.count != 1 || (text[0] != STOP && text[0] != COMMA) || !startsWord || endsWord)
            return;
        const Word word(*result_, word_at(*result_, piece.first));
        if (word.chars.letters && word.chars.letters + 2 >= word.length())
            AddObjFromRes(piece.first, 1, VOTE_NONE, 0);
        return;
    }
    if (third_) {
        const Side there = side(true);
        if (!there.differs(piece, DIFF_ALONE | DIFF_ORDER)) {
            const uint32_t start = (*third_)[there.partner(piece.first)].start;
            const uint32_t length = std::min(uint32_t(text.size()), third_->GetLength() - start);
            if (same(text, Codes(third_->GetVoteString().GetString() + start, length)))
                return;
        }
    }
    if (is_only(text, HYPHEN) || is_only(text, STOP))
        return;
    if (!(endsWord && startsWord && all(text, is_separator)) && !looks_like_garbage(text, isLast))
        return;
    const bool movesEnd = ends_line(*result_, piece.end() - 1) && piece.first && !ends_line(*result_, piece.first - 1);
    AddObjFromRes(piece.first, piece.count, VOTE_NONE, 0, movesEnd ? VOTE_LINE_END : 0);
}

// Pieces of lines that have no partner.
void CVAgentSpell::InsertLine()
{
    const CGetVSync &parts = *sync_;
    const Side here = side();
    for (uint32_t part = 0; parts.GetDiffOr(DIFF_ALONE, part); ++part) {
        uint32_t count;
        const uint32_t start = parts.GetDiff(part, *result_, count), end = start + count;
        for (uint32_t i = start; i < end;) {
            if (!here.differs(i, DIFF_ALONE)) {
                ++i;
                continue;
            }
            uint32_t lineStart, lineEnd, line;
            sync_->GetLine(result_, i, &lineStart, &lineEnd, &line);
            uint32_t first = i;
            while (i < std::min(end, lineEnd) && here.differs(i, DIFF_ALONE))
                ++i;
            uint32_t last = i;      // behind it
            if (last - first > 1) { // whole words only; a single speck may cling to one
                if (first && !ends_word(*result_, first - 1) && word_at(*result_, first).end() < last)
                    first = word_at(*result_, first).end();
                if (!ends_word(*result_, last - 1) && word_at(*result_, last - 1).first > first)
                    last = word_at(*result_, last - 1).first;
            }
            removeGarbage({first, last - first}, {lineStart, lineEnd - lineStart},
                          line + 1 >= sync_->GetLineNum(result_));
        }
    }
}

// ---- lines of signs, and page numbers ----

bool CVAgentSpell::HyphenLine(const Word &mine, const Word &other)
{
    const auto kinds = [](const wc &chars) { return !!chars.hyphens + !!chars.underscores + !!chars.stops; };
    const int own = kinds(mine.chars), read = kinds(other.chars);
    if (own > 1 && read == 1)
        replace(mine, other);
    return (own > 1 && read == 1) || (own == 1 && read > 1);
}

bool CVAgentSpell::RPageEndNumber(const Run &word, uint32_t source)
{
    constexpr uint32_t LONGEST = 6;
    const std::vector<CVRect> &lines = sync_->GetLineRects(result_);
    uint32_t lowest = 0;
    for (const CVRect &line : lines)
        lowest = std::max(lowest, line.top);
    if (word.count > LONGEST || lines.empty() || (*result_)[word.first].top < lowest ||
        !side().differs(word, DIFF_TEXT))
        return false;
    const Word read(*other_, word_at(*other_, source));
    const bool begins = read.text.front() == HYPHEN, ends = read.text.back() == HYPHEN;
    if (read.length() == 1 && begins) {
        if (word.count != 1 || text_of(*result_, word)[0] != LOW_LINE)
            return false;
        replace(word, read);
        return true;
    }
    bool even = read.chars.digits == read.length();
    for (uint32_t i = read.first + 1; even && i < read.end(); ++i) {
        const uint32_t before = (*other_)[i - 1].height, height = (*other_)[i].height;
        even = height >= before * 3 / 4 && height <= before * 5 / 4;
    }
    if (!even && !(begins && ends && read.chars.digits && read.chars.digits + 2 == read.length()))
        return false;
    const std::optional<Run> place = side().turned().partners(read);
    if (!place)
        return false;
    replace(*place, read);
    return true;
}

// ---- what recurs ----

// A difference that was left open four times and more is a habit of one engine. When this one reads all these places
// alike, they stay; otherwise the other one is right.
void CVAgentSpell::PageSpecific()
{
    constexpr size_t OFTEN = 4;
    const auto text_there = [&](const CVAgentObj &entry) {
        return text_of(*other_, {entry.sourceFirst, entry.sourceCount});
    };
    const auto text_here = [&](const CVAgentObj &entry) { return text_of(*result_, {entry.first, entry.count}); };
    const std::vector<CVAgentObj> entries = remembered_;
    std::map<std::vector<uint16_t>, std::vector<const CVAgentObj *>> places;
    const std::vector<const CVAgentObj *> *most = nullptr;
    for (const CVAgentObj &entry : entries) {
        const Codes text = text_there(entry);
        auto &same = places[{text.begin(), text.end()}];
        same.push_back(&entry);
        if (!most || same.size() > most->size())
            most = &same;
    }
    if (!most || most->size() < OFTEN)
        return;
    const Codes first = text_here(*most->front());
    if (std::all_of(most->begin(), most->end(), [&](auto entry) { return same(text_here(*entry), first); }))
        return;
    for (const CVAgentObj *entry : *most) {
        bool suspect = false;
        for (uint32_t i = entry->first; i < entry->first + entry->count; ++i)
            suspect = suspect || (*result_)[i].Has(VOTE_SUSPECT);
        if (suspect && !side().differs({entry->first, entry->count}, DIFF_WORD_END))
            AddObjFromRes(entry->first, entry->count, entry->sourceFirst, entry->sourceCount);
    }
}
