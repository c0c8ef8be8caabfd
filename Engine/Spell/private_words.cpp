#include "Spell/private_words.h"

#include <algorithm>

#include "Ground/whole_file.h"
#include "Spell/context.h"
#include "chr.h"
#include "spell.h"
#include "zovcore.h"

namespace spell {
namespace {

constexpr size_t LONGEST_LINE = 99, LONGEST_ADDED = 64;

// The base character counts before its accent.
bool comes_before(const Codes &a, const Codes &b)
{
    auto rank = [](uint16_t code) { return uint16_t(code << 8 | code >> 8); };
    return std::lexicographical_compare(a.begin(), a.end(), b.begin(), b.end(),
                                        [&](uint16_t x, uint16_t y) { return rank(x) < rank(y); });
}

// False for a code that is no character.
bool make_small(Codes &word)
{
    return std::all_of(word.begin(), word.end(), [](uint16_t &code) { return ChrConv2Lower(&code) == ZOV_OK; });
}

// Long lines go on as the next word.
std::vector<Codes> lines_of(const std::string &bytes)
{
    std::vector<Codes> lines(1);
    for (size_t i = 0; i < bytes.size();) {
        if (bytes[i] == '\n' || bytes.compare(i, 2, "\r\n") == 0) {
            i += bytes[i] == '\n' ? 1 : 2;
            lines.emplace_back();
            continue;
        }
        if (i + 1 == bytes.size())
            break;
        if (lines.back().size() == LONGEST_LINE)
            lines.emplace_back();
        lines.back().push_back(uint16_t(uint8_t(bytes[i]) | uint8_t(bytes[i + 1]) << 8));
        i += 2;
    }
    std::erase_if(lines, [](const Codes &line) { return line.empty(); });
    return lines;
}

} // namespace

bool is_around_words(uint16_t code)
{
    return code != CHR_REJECTED && (ChrIsPunct(code) || code == U2I(u'«') || code == U2I(u'»'));
}

ZOVERR PrivateWords::load(const std::string &file)
{
    clear();
    if (file.empty())
        return ZOV_OK;
    std::string bytes;
    if (ZOVERR result = read_whole_file(file, bytes))
        return result == ZOV_FILE_READ ? ZOV_SPELL_READ : ZOV_SPELL_OPEN;
    std::vector<Codes> words = lines_of(bytes);
    if (!std::all_of(words.begin(), words.end(), make_small))
        return ZOV_SPELL_CHARACTER;
    std::sort(words.begin(), words.end(), comes_before);
    words.erase(std::unique(words.begin(), words.end()), words.end());
    words_ = std::move(words);
    return ZOV_OK;
}

ZOVERR PrivateWords::save(const std::string &file)
{
    std::string bytes;
    for (const Codes &word : words_) {
        for (uint16_t code : word)
            (bytes += char(code)) += char(code >> 8);
        bytes += "\r\n";
    }
    if (ZOVERR result = write_whole_file(file, bytes))
        return result == ZOV_FILE_WRITE || result == ZOV_FILE_DISK_FULL ? ZOV_SPELL_WRITE : ZOV_SPELL_OPEN;
    changed_ = false;
    return ZOV_OK;
}

std::vector<Codes>::const_iterator PrivateWords::place_of(const Codes &word) const
{
    return std::lower_bound(words_.begin(), words_.end(), word, comes_before);
}

ZOVERR PrivateWords::add(Codes word)
{
    word.erase(word.begin(), std::find_if_not(word.begin(), word.end(), is_around_words));
    word.erase(std::find_if_not(word.rbegin(), word.rend(), is_around_words).base(), word.end());
    if (word.empty() || word.size() > LONGEST_ADDED || !make_small(word))
        return ZOV_SPELL_WORD_REFUSED;
    auto place = place_of(word);
    if (place != words_.end() && *place == word)
        return ZOV_SPELL_WORD_PRESENT;
    words_.insert(place, std::move(word));
    changed_ = true;
    return ZOV_OK;
}

ZOVERR PrivateWords::remove(Codes word)
{
    make_small(word);
    auto place = place_of(word);
    if (place == words_.end() || *place != word)
        return ZOV_SPELL_WORD_REFUSED;
    words_.erase(place);
    changed_ = true;
    return ZOV_OK;
}

bool PrivateWords::contains(Codes word) const
{
    return !words_.empty() && make_small(word) && std::binary_search(words_.begin(), words_.end(), word, comes_before);
}

const Codes *PrivateWords::first()
{
    cursor_ = 0;
    return next();
}

const Codes *PrivateWords::next() { return cursor_ < words_.size() ? &words_[cursor_++] : nullptr; }

} // namespace spell

using namespace spell;

namespace {

template <class Call>
ZOVERR with_words(int16_t handle, Call &&call, const char *text = "")
{
    bool failed = false; // in the work itself: the rest is recorded already
    ZOVERR result = with_context(handle, [&](Context &context) {
        ZOVERR code = call(context.own);
        failed = code != ZOV_OK;
        return code;
    });
    return failed ? ZovSetError(result, 0, text ? text : "") : result;
}

ZOVERR give_word(const Codes *found, uint16_t *word, uint32_t *length, uint32_t size)
{
    if (!found)
        return ZOV_SPELL_NO_MORE;
    std::copy_n(found->begin(), std::min(found->size(), size / sizeof *word), word);
    *length = uint32_t(found->size());
    return ZOV_OK;
}

} // namespace

ZOVERR SpellLoadPD(int16_t handle, const char *file)
{
    return with_words(
        handle, [&](PrivateWords &words) { return words.load(file ? file : ""); }, file);
}

ZOVERR SpellSavePD(int16_t handle, const char *file)
{
    return with_words(
        handle, [&](PrivateWords &words) { return file && *file ? words.save(file) : ZOV_SPELL_OPEN; }, file);
}

ZOVERR SpellClosePD(int16_t handle) { return SpellLoadPD(handle, nullptr); }

ZOVERR SpellGetPDState(int16_t handle, uint32_t *changed)
{
    return with_words(handle, [&](PrivateWords &words) {
        *changed = words.is_changed();
        return ZOV_OK;
    });
}

ZOVERR SpellAddWordToPD(int16_t handle, const uint16_t *word, uint32_t length)
{
    if (!word || !length || length > LONGEST_ADDED)
        return ZovSetError(ZOV_SPELL_WORD_REFUSED, 0, "");
    return with_words(handle, [&](PrivateWords &words) { return words.add(Codes(word, word + length)); });
}

ZOVERR SpellDeleteWordFromPD(int16_t handle, const uint16_t *word, uint32_t length)
{
    return with_words(handle, [&](PrivateWords &words) {
        return word && length <= LONGEST_LINE ? words.remove(Codes(word, word + length)) : ZOV_SPELL_WORD_REFUSED;
    });
}

ZOVERR SpellGetFirstFromPD(int16_t handle, uint16_t *word, uint32_t *length, uint32_t size)
{
    return with_words(handle, [&](PrivateWords &words) { return give_word(words.first(), word, length, size); });
}

ZOVERR SpellGetNextFromPD(int16_t handle, uint16_t *word, uint32_t *length, uint32_t size)
{
    return with_words(handle, [&](PrivateWords &words) { return give_word(words.next(), word, length, size); });
}
