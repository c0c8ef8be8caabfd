// One engine's reading of a page: a string, and the objects that share it out among them.
//
// Object i has the characters from its start to that of object i + 1. An end entry behind the last object closes the
// last one's text; every change of the string or the objects sets it again.
#include <algorithm>
#include <cstring>

#include "Ground/guard.h"
#include "chr.h"
#include "qvkit/vote.h"

// Keeps a text and the starts of its objects in step while objects are copied, appended, inserted
// and removed, and finds characters, words and objects by number. The Append forms either join a
// shape to the last object or hand it to add(). Insertions and removals change the string and then
// move the starts behind that place with shiftStarts, the end entry included. Lookups rely on
// this, as an object's length is just the distance to the next start.
const char *const CVoteRes::CODE_PAGE = "Morvandel Internal";

// Returns where the new characters begin. A null text appends `count` zeros, which
// ConvertCP2String can overwrite later.
uint32_t CVoteString::Append(const uint16_t *text, uint32_t count)
{
    uint32_t start = GetLength();
    if (text)
        Insert(start, text, count);
    else
        codes_.resize(size_t(start) + count);
    return start;
}

void CVoteString::Insert(uint32_t position, const uint16_t *text, uint32_t count)
{
    if (!count)
        return;
    // A position behind the end appends.
    auto at = codes_.begin() + std::min<size_t>(position, codes_.size());
    // A vector must not be given a range of its own elements to insert, since they move while it
    // makes room. Text from this same string is therefore copied first.
    bool own = text >= codes_.data() && text < codes_.data() + codes_.size();
    if (own) {
        std::vector<uint16_t> copy(text, text + count);
        codes_.insert(at, copy.begin(), copy.end());
    } else
        codes_.insert(at, text, text + count);
}

void CVoteString::Remove(uint32_t position, uint32_t count)
{
    if (uint64_t(position) + count > codes_.size())
        throw VOTE_ARRAYINDEX_INVALID;
    codes_.erase(codes_.begin() + position, codes_.begin() + position + count);
}

void CVoteString::ConvertCP2String(uint32_t position, const char *text, EXPORTSET *set)
{
    // Characters are overwritten in place and the string never grows here, so there must already
    // be room for the whole text.
    if (uint64_t(position) + std::strlen(text) > codes_.size())
        throw VOTE_ARRAYINDEX_INVALID;
    for (; *text; ++text, ++position)
        check_code(ChrConvTmpSetFromBit8(uint8_t(*text), set, &codes_[position]));
}

char *CVoteString::ConvertString2CP(uint32_t position, uint32_t count, EXPORTSET *set) const
{
    if (uint64_t(position) + count > codes_.size())
        throw VOTE_ARRAYINDEX_INVALID;
    std::string text(count, 0);
    for (uint32_t i = 0; i < count; ++i) {
        uint8_t byte = 0;
        check_code(ChrConvTmpSet2Bit8(codes_[position + i], set, &byte));
        text[i] = char(byte);
    }
    // The block is requested only after the loop, so an exception during conversion cannot leak
    // it. The extra byte takes the closing zero, and the block passes to the caller.
    auto *block = static_cast<char *>(voteMallocEx(size_t(count) + 1));
    std::memcpy(block, text.c_str(), size_t(count) + 1);
    return block;
}

CVoteRes::CVoteRes(const CVoteRes &source)
    : engine_(source.engine_), language_(source.language_), imageName_(source.imageName_), codePage_(source.codePage_),
      page_(source.page_), zone_(source.zone_), image_(source.image_), check_(source.check_), string_(source.string_),
      objects_(source.objects_.size())
{
    for (size_t i = 0; i < objects_.size(); ++i)
        objects_[i].CopyObj(source.objects_[i]);
}

CVoteRes &CVoteRes::operator=(const CVoteRes &source)
{
    if (&source == this)
        return *this;
    // Copying first and swapping afterwards leaves this result unchanged if the copy throws.
    CVoteRes copy(source);
    swap(copy);
    // Only assignment fills in an empty language; the copy constructor keeps it empty.
    if (language_.empty())
        language_ = "English";
    return *this;
}

// Assignment goes through here and through the copy constructor, so a new member has to be added
// to both or it is lost.
void CVoteRes::swap(CVoteRes &other) noexcept
{
    engine_.swap(other.engine_);
    language_.swap(other.language_);
    imageName_.swap(other.imageName_);
    codePage_.swap(other.codePage_);
    std::swap(page_, other.page_);
    std::swap(zone_, other.zone_);
    std::swap(image_, other.image_);
    std::swap(check_, other.check_);
    std::swap(string_, other.string_);
    objects_.swap(other.objects_);
}

void CVoteRes::Free()
{
    string_.Empty();
    objects_.clear();
    // Clearing first makes the one remaining entry a fresh end entry instead of the old first
    // object. The image and the check handle are kept.
    objects_.resize(1);
    imageName_.clear(), engine_.clear(), language_.clear();
    page_ = zone_ = 0;
    codePage_ = CODE_PAGE;
}

// The end entry makes a range up to the last object valid: with starts 0, 2, 3 and 5, two objects
// from 1 give start 2 and length 3.
CVStrI CVoteRes::GetStringIndex(uint32_t first, uint32_t count) const
{
    if (uint64_t(first) + count > GetObjNum())
        throw VOTE_ARRAYINDEX_INVALID;
    return {objects_[first].start, objects_[first + count].start - objects_[first].start};
}

CVStrI CVoteRes::GetStringAt(uint32_t &index, uint32_t mask) const
{
    if (index >= GetObjNum())
        throw VOTE_ARRAYINDEX_INVALID;
    uint32_t start = objects_[index].start;
    // The index ends behind the first object that has a flag of the mask, whose text is included,
    // or behind the last object if none has.
    while (index < GetObjNum() && !(objects_[index++].flags & mask))
        ;
    return {start, objects_[index].start - start};
}

// The index may point anywhere into a word. With word ends at 3 and 7, index 5 returns 4 and
// becomes 8.
uint32_t CVoteRes::GetWord(uint32_t *index) const
{
    if (*index >= GetObjNum())
        throw VOTE_ARRAYINDEX_INVALID;
    uint32_t first = *index;
    while (first > 0 && !objects_[first - 1].Has(VOTE_WORD_END))
        --first;
    while (*index < GetObjNum() && !objects_[(*index)++].Has(VOTE_WORD_END))
        ;
    return first;
}

CVStrI CVoteRes::GetWord(uint32_t &index) const
{
    uint32_t first = GetWord(&index);
    return GetStringIndex(first, index - first);
}

uint32_t CVoteRes::GetObjFromString(uint32_t position) const
{
    if (GetObjNum() == 0 || GetLength() == 0)
        throw VOTE_ARRAYINDEX_INVALID;
    if (position >= GetLength())
        return GetObjNum();
    // The first start above the position belongs to the object after the one sought. With starts
    // 0, 2, 3 and 5, position 2 finds entry 2 and returns object 1.
    auto behind = std::upper_bound(objects_.begin(), objects_.end(), position,
                                   [](uint32_t at, const CVoteObj &object) { return at < object.start; });
    return uint32_t(behind - objects_.begin()) - 1;
}

// ---- growing and shrinking ----

uint32_t CVoteRes::add(CVoteObj &&object, const uint16_t *text, uint32_t count)
{
    // The old end entry becomes the new object and a new end entry is put behind it, so no start
    // has to move.
    uint32_t before = GetObjNum();
    object.start = string_.Append(text, count);
    objects_.emplace_back();
    objects_[before] = std::move(object);
    objects_.back().start = GetLength();
    return before;
}

// What all shapes in one place have in common when they become one object.
CVoteObj &CVoteRes::join(const CVoteObj &object, const uint16_t *text, uint32_t count)
{
    // Baseline, engine and marks are left to the callers, because the Append forms treat them
    // differently.
    CVoteObj &last = objects_[GetObjNum() - 1];
    string_.Append(text, count);
    last.ownDoubt = std::max(last.ownDoubt, object.ownDoubt);
    last.doubt = object.doubt, last.style = object.style, last.weight = object.weight;
    last.size = std::max(last.size, object.size);
    last.flags |= object.flags;
    last.origin |= object.origin;
    objects_.back().start = GetLength();
    return last;
}

bool CVoteRes::joins(const CVoteObj &object) const
{
    // A box with a zero in any of its four values never joins, so shapes without a proper place
    // stay separate objects.
    if (!GetObjNum() || !object.left || !object.top || !object.width || !object.height)
        return false;
    const CVoteObj &last = objects_[GetObjNum() - 1];
    return !last.Has(VOTE_WORD_END) && last.zone == object.zone && last.SameBox(object);
}

// The letters of a ligature share a box. Unlike the other two this form joins letters wherever they lie and whether or
// not the last one ended a word.
uint32_t CVoteRes::Append(const LETTER &letter, uint32_t flags)
{
    const uint16_t code = letter.code;
    // For a new object this is its number. After a join it equals the unchanged object count, one
    // more than the number of the object that took the letter.
    uint32_t before = GetObjNum();
    CVoteObj object(letter, flags);
    if (before && objects_[before - 1].zone == object.zone && objects_[before - 1].SameBox(object)) {
        CVoteObj &last = join(object, &code, 1);
        last.baseline = std::max(last.baseline, object.baseline);
        last.engine = object.engine;
        last.marks |= object.marks;
    } else
        add(std::move(object), &code, 1);
    CVoteObj &last = objects_[GetObjNum() - 1];
    // Alternatives are kept by position within the object. In an object starting at 40, a letter
    // that brings the length to 43 has position 2.
    if (letter.alt1)
        last.first.Set(GetLength() - last.start - 1, letter.alt1);
    if (letter.alt2)
        last.second.Set(GetLength() - last.start - 1, letter.alt2);
    return before;
}

uint32_t CVoteRes::Append(uint32_t left, uint32_t top, uint16_t width, uint16_t height, int16_t baseline,
                          const uint16_t *text, uint32_t count, uint16_t zone, uint8_t doubt, uint8_t style,
                          uint8_t size, uint8_t weight, uint32_t flags, uint32_t origin)
{
    if (!text)
        return GetObjNum();
    CVoteObj object(CVRect(left, top, width, height), baseline, CVStrI(), zone, doubt, style, size, weight, flags);
    object.origin = origin;
    if (!joins(object))
        return add(std::move(object), text, count);
    CVoteObj &last = join(object, text, count);
    last.baseline = std::max(last.baseline, baseline);
    return GetObjNum();
}

uint32_t CVoteRes::Append(const CVoteObj &object, const uint16_t *text, uint32_t count)
{
    if (!text)
        return GetObjNum();
    if (!joins(object))
        return add(CVoteObj(object), text, count);
    CVoteObj &last = join(object, text, count);
    last.engine = object.engine;
    last.marks |= object.marks & (VOTE_MARK_1 | VOTE_MARK_2);
    return GetObjNum();
}

// The sum may wrap on purpose: RemoveObjs passes 0 minus a length to move the starts back.
void CVoteRes::shiftStarts(uint32_t from, uint32_t difference)
{
    for (size_t i = from; i < objects_.size(); ++i)
        objects_[i].start += difference;
}

void CVoteRes::InsertObj(uint32_t at, const CVoteObj &object, const uint16_t *text, uint32_t count)
{
    if (!text || !count)
        return;
    if (at > GetObjNum())
        throw VOTE_ARRAYINDEX_INVALID;
    uint32_t start = objects_[at].start;
    CVoteObj added(object);
    added.start = start;
    string_.Insert(start, text, count);
    // The starts move before the object goes in; afterwards the new object would be shifted as
    // well.
    shiftStarts(at, count);
    objects_.insert(objects_.begin() + at, std::move(added));
}

void CVoteRes::InsertObjs(uint32_t at, const CVoteRes &source, uint32_t first, uint32_t count)
{
    if (!count)
        return;
    if (at > GetObjNum() || uint64_t(first) + count > source.GetObjNum())
        throw VOTE_ARRAYINDEX_INVALID;
    CVStrI text = source.GetStringIndex(first, count);
    uint32_t start = objects_[at].start;
    // The copies are complete before anything here changes, so `source` may be this same result.
    std::vector<CVoteObj> added(count);
    for (uint32_t i = 0; i < count; ++i) {
        added[i].CopyObj(source[first + i]);
        // Starts are moved from the source's text to this one: objects at 30 and 32, inserted at
        // 12, get 12 and 14.
        added[i].start += start - text.start;
    }
    string_.Insert(start, source.GetString(text), text.length);
    shiftStarts(at, text.length);
    objects_.insert(objects_.begin() + at, std::make_move_iterator(added.begin()),
                    std::make_move_iterator(added.end()));
}

uint32_t CVoteRes::AddObjs(const CVoteRes &source, uint32_t first, uint32_t count)
{
    InsertObjs(GetObjNum(), source, first, count);
    return count;
}

void CVoteRes::RemoveObjs(uint32_t first, uint32_t count)
{
    if (uint64_t(first) + count > GetObjNum())
        throw VOTE_ARRAYINDEX_INVALID;
    if (!count)
        return;
    CVStrI text = GetStringIndex(first, count);
    string_.Remove(text.start, text.length);
    objects_.erase(objects_.begin() + first, objects_.begin() + first + count);
    // After the erasure `first` is the object that followed the gap. With starts 0, 2, 3 and 5,
    // removing object 1 leaves 0, 3 and 5, which become 0, 2 and 4.
    shiftStarts(first, 0 - text.length);
}
