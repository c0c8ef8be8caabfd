// Shapes with their characters: boxes, flags, alternatives, and how a letter record becomes an object and back.
#include <algorithm>
#include <cstring>

#include "qvkit/vote.h"

// The right and bottom edges lie outside the box, so boxes that only touch have nothing in common.
// The corners are worked out in locals first: this box may itself be `a` or `b`, and it stays as
// it was when the answer is false.
bool CVRect::Intersect(const CVRect &a, const CVRect &b)
{
    uint32_t l = std::max(a.left, b.left), t = std::max(a.top, b.top);
    uint32_t r = std::min(a.right, b.right), d = std::min(a.bottom, b.bottom);
    if (l >= r || t >= d)
        return false;
    left = l, top = t, right = r, bottom = d;
    return true;
}

bool CVRect::Union(const CVRect &a, const CVRect &b)
{
    uint32_t l = std::min(a.left, b.left), t = std::min(a.top, b.top);
    uint32_t r = std::max(a.right, b.right), d = std::max(a.bottom, b.bottom);
    if (r <= l || d <= t)
        return false;
    left = l, top = t, right = r, bottom = d;
    return true;
}

namespace {

// The order here is also the order in which _makeflagstring writes the letters.
constexpr struct {
    char letter;
    uint8_t flag;
} FLAG_LETTERS[] = {{'W', VOTE_WORD_END}, {'L', VOTE_LINE_END}, {'B', VOTE_DOUBTFUL}, {'S', VOTE_SUSPECT}};

constexpr uint8_t LETTER_MARK_2 = 0x02, LETTER_MARK_40 = 0x40;

} // namespace

// Order and repetition do not matter, and letters that are not in the table are passed over:
// "WxLW" gives the same flags as "LW".
uint8_t CVStrI::_interpretflagstring(const char *text)
{
    uint8_t flags = 0;
    for (; *text; ++text)
        for (const auto &known : FLAG_LETTERS)
            if (*text == known.letter)
                flags |= known.flag;
    return flags;
}

// Appends to what the text already holds, so it must be terminated on entry and have room for four
// more letters and the zero.
void CVStrI::_makeflagstring(char *text, uint8_t flags)
{
    text += std::strlen(text);
    for (const auto &known : FLAG_LETTERS)
        if (flags & known.flag)
            *text++ = known.letter;
    *text = 0;
}

// The first element of `codes_` holds the number of codes and the codes follow it, so code `i` is
// at `i + 1`. Setting code 3 in an empty list makes it four long, with three zeros in front.
void CVoteAlternatives::Set(uint32_t i, uint16_t code)
{
    uint32_t count = Count();
    if (i >= count) {
        // The number must fit in 16 bits, which makes 0xFFFE the last index that can be set.
        if (i >= 0xFFFF)
            throw VOTE_TYPEOVERFLOW;
        std::unique_ptr<uint16_t[]> longer(new uint16_t[i + 2]());
        std::copy_n(codes_.get() + 1, count, longer.get() + 1);
        longer[0] = uint16_t(i + 1);
        codes_ = std::move(longer);
    }
    codes_[i + 1] = code;
}

void CVoteAlternatives::Copy(const CVoteAlternatives &source)
{
    if (&source == this)
        return;
    codes_.reset(source.codes_ ? new uint16_t[source.Count() + 1] : nullptr);
    if (codes_)
        std::copy_n(source.codes_.get(), source.Count() + 1, codes_.get());
}

// The doubt byte of a letter carries two things: the bits under the mask become the doubt, the
// others go into the flags through SetSureFlags. Only the low byte of `flagBits` counts.
CVoteObj::CVoteObj(const LETTER &letter, uint32_t flagBits)
    : left(letter.left), top(letter.top), width(letter.width), height(letter.height), baseline(letter.baseline),
      zone(letter.zone), flags(uint8_t(flagBits) | SetBorderFlags(letter) | SetSureFlags(letter)),
      doubt(letter.doubt & LETTER_DOUBT_MASK), ownDoubt(doubt), engine(letter.engine), style(letter.style),
      size(letter.size), weight(letter.weight), origin(letter.origin)
{
    SetLanguages(*this, letter);
    if (letter.marks & LETTER_MARK_2)
        marks |= VOTE_MARK_2;
    if (letter.marks & LETTER_MARK_DROP_CAP)
        marks |= VOTE_MARK_DROP_CAP;
}

// Only the start of the text is kept, not its length. A box too large for 16-bit sides makes
// SetRect throw.
CVoteObj::CVoteObj(const CVRect &rect, int16_t baseline, const CVStrI &text, uint16_t zone, uint8_t doubt,
                   uint8_t style, uint8_t size, uint8_t weight, uint32_t flags)
    : baseline(baseline), zone(zone), start(text.start), flags(uint8_t(flags)), doubt(doubt), style(style), size(size),
      weight(weight)
{
    SetRect(rect);
}

CVoteObj::CVoteObj(const CVoteObj &source) { *this = source; }

// Assignment and copy construction do not take the alternatives over, and those this object had
// are cleared. Use CopyObj where they are needed.
CVoteObj &CVoteObj::operator=(const CVoteObj &source)
{
    if (&source == this)
        return *this;
    left = source.left, top = source.top, width = source.width, height = source.height;
    baseline = source.baseline, zone = source.zone, start = source.start;
    flags = source.flags, changes = source.changes, language = source.language, language2 = source.language2;
    doubt = source.doubt, ownDoubt = source.ownDoubt, engine = source.engine, style = source.style, size = source.size,
    weight = source.weight;
    marks = source.marks, origin = source.origin;
    FreeObj();
    return *this;
}

void CVoteObj::CopyObj(const CVoteObj &source)
{
    if (&source == this)
        return;
    *this = source;
    // The assignment before this clears both lists, so they can only be filled after it.
    first.Copy(source.first);
    second.Copy(source.second);
}

void CVoteObj::FreeObj()
{
    first.Clear();
    second.Clear();
}

void CVoteObj::SetRect(const CVRect &rect)
{
    if (rect.Width() > 0xFFFF || rect.Height() > 0xFFFF)
        throw VOTE_TYPEOVERFLOW;
    left = rect.left, top = rect.top;
    width = uint16_t(rect.Width()), height = uint16_t(rect.Height());
}

// Marks are added to those the letter already has, so start from a cleared letter if old ones must
// not survive. The code, the spaces and the line end are not written here.
void CVoteObj::GetLetter(LETTER &letter) const
{
    // Positions are cut to 16 bits without a check.
    letter.left = uint16_t(left), letter.top = uint16_t(top);
    letter.width = width, letter.height = height;
    letter.baseline = baseline;
    letter.engine = engine;
    letter.zone = zone;
    letter.origin = origin;
    letter.weight = weight;
    if (marks & VOTE_MARK_1)
        letter.marks |= LETTER_MARK_OUTSIDE_SET;
    if (marks & VOTE_MARK_2)
        letter.marks |= LETTER_MARK_2 | LETTER_MARK_40;
    if (marks & VOTE_MARK_DROP_CAP)
        letter.marks |= LETTER_MARK_DROP_CAP;
    // Must come before GetSureFlags, which adds its bit to the doubt already in the letter.
    letter.doubt = doubt;
    GetSureFlags(letter, flags);
    letter.style = style, letter.size = size;
    GetLanguages(letter, *this);
}

// A soft hyphen never ends a word. A hyphen does when it stands alone.
uint8_t CVoteObj::SetBorderFlags(const LETTER &letter)
{
    if (!(letter.ends & LETTER_END_LINE))
        return 0;
    if (letter.code == CHR_SOFT_HYPHEN || (letter.code == CHR_HYPHEN && letter.spaces == 0))
        return VOTE_LINE_END;
    return VOTE_WORD_END | VOTE_LINE_END;
}

uint8_t CVoteObj::SetSureFlags(const LETTER &letter)
{
    return letter.doubt & (LETTER_DOUBT_SUSPECT | LETTER_DOUBT_WORD); // the same bits
}

void CVoteObj::GetBorderFlags(LETTER &letter, uint8_t flags)
{
    if (flags & VOTE_LINE_END)
        letter.ends |= LETTER_END_LINE;
}

void CVoteObj::GetSureFlags(LETTER &letter, uint8_t flags)
{
    // Of the two bits that SetSureFlags takes over, only the suspect one goes back.
    letter.doubt = uint8_t((letter.doubt & LETTER_DOUBT_MASK) | (flags & VOTE_SUSPECT));
}

int32_t CVoteObj::SetLanguages(CVoteObj &object, const LETTER &letter)
{
    // Kept as an unsigned byte and read back as signed: -1 is stored as 255 and returns as -1.
    object.language = uint8_t(letter.language);
    object.language2 = uint8_t(letter.language2);
    return int8_t(object.language);
}

void CVoteObj::GetLanguages(LETTER &letter, const CVoteObj &object)
{
    letter.language = int8_t(object.language);
    letter.language2 = int8_t(object.language2);
}
