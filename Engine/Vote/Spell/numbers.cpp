// Rules of the spell agent about numbers: which are well formed, and which engine read a year, a price or a per cent sign.
#include "Vote/Spell/words.h"

using namespace voting::spell;

// ---- well-formed numbers ----

namespace {

// Compares how two engines read a stretch with digits and takes the other reading where it makes
// the better number. IsGoodDigit judges the form of one reading, with the codes before it as
// context, and BetterDigit weighs two readings by it. isBetterNumber follows the links to the
// other result and back before it compares; YearAndMixedNumbers calls it for our result,
// IsGoodSyncDigit with the sides swapped. RDollars and RNumbers mend single signs, the latter only
// in lines that isNumericLine accepts, whose verdicts are kept in numericLines_. Changes go out
// through replace.
constexpr uint32_t CONTEXT = 16; // characters before a number that tell what it is

bool contains(Codes text, const char *word)
{
    const size_t length = std::char_traits<char>::length(word);
    // Adding on the left instead of subtracting on the right keeps the unsigned sizes from
    // wrapping when the text is shorter than the word.
    for (size_t i = 0; i + length <= text.size(); ++i)
        if (same(text.subspan(i, length), word))
            return true;
    return false;
}

template <size_t N>
bool contains_one_of(Codes text, const char *const (&words)[N])
{
    return std::any_of(words, words + N, [&](const char *word) { return contains(text, word); });
}

// Looked for anywhere in the context, so "January" is found through "Jan".
constexpr const char *MONTHS[] = {"Jan", "Feb", "Mar", "Apr", "May", "Jun", "Jul", "Aug", "Sept", "Oct", "Nov", "Dec",
                                  "JAN", "FEB", "MAR", "APR", "MAY", "JUN", "JUL", "AUG", "SEPt", "OCT", "NOV", "DEC"};
constexpr const char *TELEPHONE[] = {"Tel",    "Fax", "Tlx", "Call", "Phone", "Admin",
                                     "Facsim", "TEL", "FAX", "TLX",  "CALL"};

// An index near or past the end gives false, so callers need not check the length first.
bool is_century(Codes text, size_t at)
{
    return at + 2 <= text.size() && (same(text.subspan(at, 2), "19") || same(text.subspan(at, 2), "20"));
}

bool is_mark(uint16_t code) { return code == STOP || code == COMMA; }

} // namespace

// With `useContext`, up to 16 codes in front of `codes` are read through the pointer itself. It
// must therefore point into a longer text with at least `before` codes ahead of it, not to a
// copied word.
bool CVAgentSpell::IsGoodDigit(const uint16_t *codes, uint32_t length, uint32_t before, bool useContext)
{
    const Codes text(codes, length);
    const wc chars = counts(text);
    // Nothing but stops counts as well formed, and so does an empty text, since both numbers are
    // then 0.
    if (chars.stops == length)
        return true;
    if (!chars.digits ||
        chars.letters + chars.digits + chars.stops + chars.commas + chars.brackets + chars.hyphens + chars.dollars <
            length)
        return false;
    std::vector<uint32_t> marks;
    bool afterStop = false;
    for (uint32_t i = 0; i < length; ++i) {
        if (!is_mark(text[i]))
            continue;
        marks.push_back(i);
        // Only a comma that is the very last code may follow a stop: "1.234," gets past this loop.
        if (text[i] == STOP)
            afterStop = true;
        else if ((afterStop && i + 1 < length) ||
                 (i + 4 < length && is_digit(text[i + 3]) && is_digit(text[i + 4]) && is_century(text, i + 1)))
            return false; // "1.234,5"; "5,1990"
    }
    const auto in_thousands = [&](size_t i) { return marks[i] - marks[i - 1] == 4; };
    // A lone comma is good at the end or before exactly three codes: in "1,234" it stands at 1,
    // and 1 + 4 is the length 5.
    if (marks.size() == 1 && chars.commas && (marks[0] + 1 == length || marks[0] + 4 == length))
        return true;
    // In "1,234,567" the commas stand at 1 and 5, four apart. One stop may be among the marks, but
    // it has to keep the same distance.
    if (chars.stops < 2 && chars.commas >= 2) {
        for (size_t i = 1; i < marks.size(); ++i)
            if (!in_thousands(i))
                return false;
        // Three marks give 6, or 5 if the last one ends the text, and pass; four give 8 or 7 and
        // fail.
        return 2 * marks.size() - (marks.back() + 1 == length) < 7;
    }
    // "1.2.3" fails, its stops being two apart with a code behind the last. "12.5." goes on,
    // because its second stop merely ends the text.
    if (marks.size() == 2 && !in_thousands(1) && (chars.commas || marks[1] + 1 < length))
        return false;
    // Without context, true has come only from the cases above: stops alone, one well placed
    // comma, or commas in thousands.
    if (!useContext)
        return false;
    const uint32_t known = std::min(before, CONTEXT);
    const Codes context(codes - known, known);
    // Behind a month a longer text has to start like a year, as in "1990,", and one of up to three
    // codes may hold only digits and stops, as in "12.".
    if (contains_one_of(context, MONTHS))
        return length > 3 ? is_digit(text[2]) && is_digit(text[3]) && is_century(text, 0)
                          : chars.digits + chars.stops == length;
    // Behind a telephone word only digits with two brackets will do, as in "(212)".
    if (contains_one_of(context, TELEPHONE))
        return chars.brackets == 2 && chars.digits + 2 == length;
    return true;
}

bool CVAgentSpell::IsIndexed(const CVoteRes &result, uint32_t first, uint32_t count)
{
    // The height of the first object sets the limit for the whole run, and an empty run must not
    // read it. With height 30 the limit is 11: a bottom at 130 and a next top at 122 overlap by 8,
    // which counts as indexed; a next top at 100 overlaps by 30 and does not.
    const int64_t most = count ? result[first].height / 3 + 1 : 0;
    for (uint32_t i = first; i + 1 < first + count; ++i) {
        const int64_t above = bottom(result[i]) - result[i + 1].top;
        if (above >= 0 && above <= most)
            return true;
    }
    return false;
}

// ---- years and numbers with letters in them ----

namespace {

// "1990", "1990,", "(1990", "1990s."
bool is_year(Codes text)
{
    const size_t length = text.size();
    if (counts(text).digits != 4 || length < 4 || length > 6)
        return false;
    const bool bracket = text[0] == sign('(');
    if (!is_century(text, 0) && !(bracket && is_century(text, 1)))
        return false;
    const auto is_punct = [&](size_t at) { return CVChrExpert::IsPunct(text[at]); };
    return length == 4 || (length == 5 && (bracket || is_punct(4) || text[4] == sign('s') || text[4] == sign(')'))) ||
           (length == 6 && is_punct(5) && (bracket || text[4] == sign('s')));
}

bool end_alike(Codes a, Codes b)
{
    // Keeps a year from being replaced for its last mark alone: "1990." against "1990," has digits
    // and a stop, and would otherwise pass the year test in isBetterNumber.
    return a.size() == b.size() && (a.size() == 5 || (a.size() == 6 && a[0] == sign('('))) && is_mark(a.back()) &&
           is_mark(b.back());
}

// Without currency, punctuation and unit.
Codes bare(Codes text)
{
    if (!text.empty() && (text[0] == sign('$') || text[0] == POUND))
        text = text.subspan(1);
    // Punctuation goes before the unit because it stands outside it: "$25m," becomes "25m," then
    // "25m" and then "25". At most one code of each kind is taken off.
    if (!text.empty() && CVChrExpert::IsPunct(text.back()))
        text = text.first(text.size() - 1);
    if (!text.empty() && is_one_of(text.back(), "m%s"))
        text = text.first(text.size() - 1);
    return text;
}

struct Mixture {
    uint32_t digits = 0, letters = 0, exponents = 0, rest = 0;
    explicit Mixture(Codes text)
    {
        // Each code adds to exactly one count. Marks count as digits, and "e" stands apart from
        // the letters, so "1.5e6" has no letters and is no mixture.
        for (uint16_t code : text)
            ++(is_digit(code) || is_mark(code) ? digits
               : is_one_of(code, "eE")         ? exponents
               : is_letter(code)               ? letters
                                               : rest);
    }
};

} // namespace

// Whether the other result has a year or a number where `from` has one with letters in it. Receives both stretches.
bool CVAgentSpell::isBetterNumber(const Side &from, const Run &word, Run &place, Run &partners)
{
    // `place` and `partners` are to be used only if true is returned; `partners` may be filled
    // before a later test fails.
    const std::optional<Run> found = from.partners(word);
    if (!found)
        return false;
    // The links may lead into the middle of a word, so the stretch starts where that word starts
    // and is at least as long as the word.
    const Run whole = word_at(from.other, found->first);
    partners = {whole.first, std::max(found->count, whole.count)};
    if (partners.end() >= from.other.GetObjNum())
        return false;
    // The widened stretch can have more partners than `word` has objects, so `place` comes from
    // the way back. Links out of order would make the two stretches stand for different text and
    // are refused.
    const std::optional<Run> back = from.turned().partners(partners);
    if (!back || back->end() >= from.result.GetObjNum() || from.differs(*back, DIFF_ORDER))
        return false;
    place = *back;
    const Codes own = text_of(from.result, place), read = text_of(from.other, partners);
    const wc chars = counts(own);
    // "l990" against "1990" ends here. A reading that has digits only is left to stand, even if it
    // is another number.
    if (is_year(read) && chars.digits && chars.letters + chars.stops + chars.commas && !end_alike(own, read))
        return true;
    if (own.size() < 2 || read.size() < 2)
        return false;
    // "2O5" against "205" passes: ours has two digits and a letter, the other only digits.
    const Mixture mine(bare(own)), other(bare(read));
    return mine.letters && mine.digits && !mine.rest && other.digits && !other.letters && !other.rest;
}

// `next` is set to the object behind the replaced stretch, which may reach past `word`; on false
// it is left as it was.
bool CVAgentSpell::YearAndMixedNumbers(const Run &word, uint32_t &next)
{
    Run place, partners;
    if (!isBetterNumber(side(), word, place, partners))
        return false;
    replace(place, partners);
    next = place.end();
    return true;
}

// Whether the words that the other result has from `start` on are the numbers that stand in a word of `from`. `gap`
// receives how many objects they are.
bool CVAgentSpell::IsGoodSyncDigit(const Side &from, const Run &word, uint32_t start, uint32_t &gap) const
{
    constexpr uint32_t GROUP = 3, SHORTEST = 8;
    // The partner of the object behind the word marks the end, so `gap` is known even if the
    // answer is false. It is 0 if that partner does not lie behind `start`.
    const uint32_t end = from.partner(word.end());
    gap = end > start ? end - start : 0;
    if (!gap || end > from.other.GetObjNum())
        return false;
    const Codes text = text_of(from.result, word);
    uint32_t marks = 0, digits = 0, length = 0, words = 0, lastEnd = 0, afterMark = 0;
    int32_t good = 0;
    bool inGroups = true;
    for (uint32_t at = start; at < end;) {
        const Word read(from.other, word_at(from.other, at));
        marks += read.chars.stops + read.chars.commas;
        digits += read.chars.digits;
        if (marks == 1) {
            uint32_t leading = 0;
            while (leading < read.length() && is_mark(read.text[leading]))
                ++leading;
            afterMark = length + leading;
        }
        length += read.length();
        Run place, partners;
        // Words of two or three codes with at least two digits change nothing, and words with at
        // most one digit count against the rest; hence the signed sum.
        if (read.chars.digits >= 2 && read.length() > 3)
            good += isBetterNumber(from.turned(), read, place, partners) ||
                    IsGoodDigit(read.text.data(), read.length(), read.start, true);
        else if (read.chars.digits <= 1)
            --good;
        // The first word may have any length, but each later one has to end three objects behind
        // the one before. For "1234567" against "1", "234", "567" the ends are 1, 4 and 7.
        inGroups = inGroups && (!words || read.end() - lastEnd == GROUP);
        lastEnd = read.end();
        ++words;
        at = read.end();
    }
    const wc chars = counts(text);
    if (words >= 2 && inGroups && !is_year(text) && chars.stops + chars.commas == marks &&
        (marks ? marks == 1 && digits + 1 == length && afterMark == lastEnd - start + GROUP : digits == length))
        return true;
    return word.count >= SHORTEST && words >= 2 && good >= 1;
}

// The number that is well formed, or has more of its commas; not one that has a comma in place of a digit.
bool CVAgentSpell::BetterDigit(const Word &mine, const Word &other)
{
    const bool good = IsGoodDigit(mine.text.data(), mine.length(), mine.start, true);
    if (!IsGoodDigit(other.text.data(), other.length(), other.start, true))
        return false;
    const auto plain = [](const Word &word) { return word.chars.digits + word.chars.commas == word.length(); };
    // If both are well formed, "1234,567" gives way to "1,234,567": two commas against one, and
    // seven digits in both. If ours is not well formed, the other is taken without this
    // comparison.
    if (good && (!plain(mine) || !plain(other) || other.chars.commas <= mine.chars.commas ||
                 other.chars.digits < mine.chars.digits))
        return false;
    replace(mine, other);
    return true;
}

// ---- signs beside numbers ----

// A dollar read as "S", a per cent sign read as "°/o".
bool CVAgentSpell::RDollars(const Run &source)
{
    const Side back = side().turned();
    // Only the first object whose text differs is looked at; it needs a partner, or there is
    // nothing to replace.
    uint32_t object = source.first;
    while (object < source.end() && !back.differs(object, DIFF_TEXT))
        ++object;
    if (object == source.end() || !back.links.GetSyncNum(object))
        return false;
    const uint32_t partner = back.partner(object);
    const uint16_t code = text_of(*other_, {object, 1})[0], own = text_of(*result_, {partner, 1})[0];
    if (code == sign('$')) {
        const bool hasNext = partner + 1 < result_->GetObjNum();
        if (object > source.first && is_digit(text_of(*other_, {object - 1, 1})[0]))
            return false; // a price begins with it
        if (is_one_of(own, "53Ss"))
            replace({partner, 1}, {object, 1});
        else if (is_mark(own) && hasNext && is_one_of(text_of(*result_, {partner + 1, 1})[0], "53S"))
            replace({partner, 2}, {object, 1});
        else
            return false;
        return true;
    }
    if (code != sign('%'))
        return false;
    const uint16_t SLASH = sign('/'), PERCENT = sign('%'), O = sign('o');
    const std::vector<uint16_t> MISREAD[] = {
        {DEGREE, SLASH, O}, {DEGREE, sign('i'), O}, {DEGREE, SLASH},      {DEGREE, SLASH, sign('a')},
        {PERCENT, O},       {PERCENT, sign('>')},   {PERCENT, sign('a')}, {PERCENT, sign('0')},
    };
    // Takes as many of our objects as are linked with the sign, but none past the end. The whole
    // stretch has to match a list entry, so a degree sign alone stays.
    const Run place{partner, std::min(back.links.GetSyncNum(object), result_->GetObjNum() - partner)};
    const Codes text = text_of(*result_, place);
    if (std::none_of(std::begin(MISREAD), std::end(MISREAD), [&](const auto &known) { return same(text, known); }))
        return false;
    replace(place, {object, 1});
    return true;
}

// Whether a line of the other result is mostly numbers.
bool CVAgentSpell::isNumericLine(uint32_t object)
{
    constexpr uint32_t SHORTEST = 12;
    uint32_t start, end, line;
    sync_->GetLine(other_, object, &start, &end, &line);
    if (end - start < SHORTEST || line >= numericLines_.size())
        return false;
    // Zero means not judged yet, 1 and -1 are the verdicts, so each line is counted once. 30 codes
    // with 15 digits and 10 words with 4 digit words just pass: 30 >= 30 and 20 >= 20.
    if (!numericLines_[line]) {
        CVSpellExpert::CVChrStat stat;
        stat.DoChrStat(*other_, start, end - start);
        numericLines_[line] = stat.digits * 2 >= stat.codes && stat.digitWords * 5 >= stat.words * 2 ? 1 : -1;
    }
    return numericLines_[line] > 0;
}

// Letters read in place of digits, in lines of numbers.
bool CVAgentSpell::RNumbers(const Run &word, uint32_t source)
{
    const Side here = side(), back = here.turned();
    bool any = false;
    uint32_t free = 0;
    for (uint32_t i = word.first; i < word.end(); ++i) {
        // Objects before `free` lie in a stretch that this loop has already replaced.
        if (i < free || !here.differs(i, DIFF_TEXT) || !here.links.GetSyncNum(i))
            continue;
        const uint16_t own = text_of(*result_, {i, 1})[0];
        // Signs, exponents and a quote at the end of a word can rightly stand in a number and are
        // left alone.
        if (!is_digit(text_of(*other_, {here.partner(i), 1})[0]) || is_digit(own) || own == PLUS_MINUS ||
            is_one_of(own, "+/*<>-.,eE") || own == EURO || (ends_word(*result_, i) && is_one_of(own, ";'\"")) ||
            !isNumericLine(source))
            continue;
        constexpr int ROUNDS = 16;
        std::optional<Run> mine = Run{i, 1}, partners = here.partners(*mine);
        // Goes back and forth along the links until our stretch stops changing. If object i shares
        // its partner with i + 1, the first round makes it {i, 2}, and the partners are then
        // looked up again for both. The number of rounds is limited.
        for (int round = 0; round < ROUNDS && mine && partners; ++round) {
            const Run before = *mine;
            mine = back.partners(*partners);
            if (!mine || *mine == before)
                break;
            partners = here.partners(*mine);
        }
        if (!mine || !partners)
            continue;
        replace(*mine, *partners);
        free = mine->end();
        any = true;
    }
    return any;
}
