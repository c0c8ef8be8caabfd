// The letters of an image: copies for the host, letters from the host, dump files.
//
// A dump file is "LCS2", the number of letters, their records, and four words (resolution, width, height and number of
// zones) with the zones behind them; "LCS1" has shorter letters. All numbers are little-endian.
#include <algorithm>
#include <cstring>
#include <string>
#include <vector>

#include "Ground/guard.h"
#include "Ground/replace_file.h"
#include "Ground/whole_file.h"
#include "IMG/registry.h"
#include "OCRMGR/reading/page_job.h"
#include "OCRMGR/zones/zone_record.h"
#include "chr.h"
#include "imgapi.h"
#include "zovfile.h"

namespace {

constexpr char LCS1[4] = {'L', 'C', 'S', '1'}, LCS2[4] = {'L', 'C', 'S', '2'};
constexpr size_t OLD_LETTER = 32; // bytes of a letter in LCS1

void to_unicode(uint16_t &code)
{
    char16_t unicode = code;
    ChrConv2Unicode(code, &unicode);
    code = unicode;
}

// 0 for a character that the library does not know.
void from_unicode(uint16_t &code)
{
    uint16_t internal = 0;
    ChrConvFromUnicode(code, &internal);
    code = internal;
}

// The members lie unaligned in the packed record.
void convert(LETTER &letter, void (*change)(uint16_t &))
{
    uint16_t codes[] = {letter.code, letter.alt1, letter.alt2};
    for (uint16_t &code : codes)
        if (code)
            change(code);
    letter.code = codes[0];
    letter.alt1 = codes[1];
    letter.alt2 = codes[2];
}

ZOVERR copy_letters(HIMG image, LETTER **letters, int32_t *count, bool unicode)
{
    if (!letters || !count)
        return ZOV_NULL_POINTER;
    *letters = nullptr;
    *count = 0;
    const ImageTurn turn(image, PageUse::READS); // while the letters are copied
    LETTER *own = nullptr;
    int32_t number = 0;
    if (ZOVERR code = ImgGetText(image, &own, &number))
        return code;
    if (!own || number <= 0)
        return ZOV_OK;
    size_t bytes = size_t(number) * sizeof(LETTER);
    auto *copy = static_cast<LETTER *>(ZovMemAlloc(ZOV_MEM_PLAIN, bytes));
    if (!copy)
        return ZOV_NO_MEMORY;
    std::memcpy(copy, own, bytes);
    if (unicode)
        for (int32_t i = 0; i < number; ++i)
            convert(copy[i], to_unicode);
    *letters = copy;
    *count = number;
    return ZOV_OK;
}

// Zone by zone, as the library hands letters out: the host has put none behind the end of their zone.
bool are_in_order(const std::vector<LETTER> &letters)
{
    return std::ranges::adjacent_find(letters, [](const LETTER &letter, const LETTER &next) {
               return next.zone < letter.zone || (next.zone == letter.zone && letter.ends & LETTER_END_ZONE);
           }) == letters.end();
}

ZOVERR put_letters(HIMG handle, const LETTER *letters, int32_t count, bool unicode)
{
    constexpr uint8_t KEPT = LETTER_END_LINE | 0xC0, FRESH_LINE = LETTER_END_LINE | 0x80;
    const ImageTurn turn(handle, PageUse::CHANGES);
    CImage *image = turn.image();
    if (!image)
        return turn.refusal();
    if (count < 0 || (count > 0 && !letters))
        return ZOV_PARAMETER;
    int32_t unknown = 0;
    bool wereSorted = false;
    std::vector<LETTER> copy(letters, letters + count);
    const bool isInOrder = are_in_order(copy);
    for (LETTER &letter : copy) {
        wereSorted |= (letter.ends & (LETTER_END_CELL | LETTER_END_ZONE)) != 0;
        if (unicode) {
            const bool isCharacter = letter.code != 0;
            convert(letter, from_unicode);
            if (isCharacter && letter.code == 0) {
                letter.code = CHR_REJECTED;
                ++unknown;
            }
        }
        letter.ends &= isInOrder ? KEPT | LETTER_END_ZONE : KEPT;
        if ((letter.ends & FRESH_LINE) == FRESH_LINE)
            letter.ends &= static_cast<uint8_t>(~FRESH_LINE);
        if (!isInOrder)
            letter.cell = 0;
    }
    if (wereSorted) // they know the rows of their tables
        copy.back().ends |= LETTER_END_PAGE;
    ZOVERR code = attach_letters(*image, copy);
    OcrAtmSort(handle);
    if (code == ZOV_OK)
        ZovSetError(unknown ? ZOV_CHR_NO_EQUIVALENT : ZOV_OK, unknown, "");
    return code;
}

void append(std::vector<uint8_t> &bytes, const void *data, size_t size)
{
    const auto *from = static_cast<const uint8_t *>(data);
    bytes.insert(bytes.end(), from, from + size);
}

void append_word(std::vector<uint8_t> &bytes, uint32_t value)
{
    for (int shift = 0; shift < 32; shift += 8)
        bytes.push_back(static_cast<uint8_t>(value >> shift));
}

std::vector<uint8_t> dump(const LETTER *letters, int32_t count)
{
    std::vector<uint8_t> bytes;
    append(bytes, LCS2, sizeof LCS2);
    append_word(bytes, static_cast<uint32_t>(count));
    append(bytes, letters, size_t(count) * sizeof(LETTER));
    return bytes;
}

ZOVERR write_file(const char *path, const std::vector<uint8_t> &bytes)
{
    FileReplacement file(path);
    if (ZOVERR code = file.open())
        return code;
    uint32_t done = 0;
    if (ZOVERR code = ZovWrite(file.handle(), bytes.data(), static_cast<uint32_t>(bytes.size()), &done))
        return code;
    return done == bytes.size() ? file.commit() : ZOV_FILE_WRITE;
}

// A stream over a whole file in memory; take() answers null past the end.
struct Bytes {
    std::string data;
    size_t at = 0;

    const uint8_t *take(size_t size)
    {
        if (size > data.size() - at)
            return nullptr;
        at += size;
        return reinterpret_cast<const uint8_t *>(data.data()) + at - size;
    }
};

ZOVERR parse(Bytes &bytes, std::vector<LETTER> &letters)
{
    const uint8_t *magic = bytes.take(sizeof LCS1);
    bool old = magic && !std::memcmp(magic, LCS1, sizeof LCS1);
    if (!magic || (!old && std::memcmp(magic, LCS2, sizeof LCS2)))
        return ZOV_FILE_READ;
    const uint8_t *word = bytes.take(4);
    if (!word)
        return ZOV_FILE_READ;
    uint32_t count = word[0] | word[1] << 8 | word[2] << 16 | uint32_t(word[3]) << 24;
    size_t size = old ? OLD_LETTER : sizeof(LETTER);
    if (count > bytes.data.size() / size)
        return ZOV_FILE_READ;
    letters.assign(count, LETTER{});
    for (LETTER &letter : letters) {
        const uint8_t *record = bytes.take(size);
        if (!record)
            return ZOV_FILE_READ;
        std::memcpy(&letter, record, size);
    }
    return ZOV_OK;
}

} // namespace

ZOVERR OcrGetLetters(HIMG image, LETTER **letters, int32_t *count)
{
    ZovTrace(TRACE_LINE, "OcrGetLetters(HIMG = %p)\n", image);
    return TraceReturn(copy_letters(image, letters, count, false));
}

ZOVERR OcrGetLettersU(HIMG image, LETTER **letters, int32_t *count)
{
    ZovTrace(TRACE_LINE, "OcrGetLettersU(HIMG = %p)\n", image);
    return TraceReturn(copy_letters(image, letters, count, true));
}

ZOVERR OcrPutLetters(HIMG image, const LETTER *letters, int32_t count)
{
    ZovTrace(TRACE_LINE, "OcrPutLetters(hImg=%p)\n", image);
    return TraceReturn(guarded([&] { return put_letters(image, letters, count, false); }));
}

ZOVERR OcrPutLettersU(HIMG image, const LETTER *letters, int32_t count)
{
    ZovTrace(TRACE_LINE, "OcrPutLettersU(hImg=%p)\n", image);
    return TraceReturn(guarded([&] { return put_letters(image, letters, count, true); }));
}

ZOVERR OcrFreeLettersU(HIMG image, LETTER *letters)
{
    ZovTrace(TRACE_LINE, "OcrFreeLettersU(hImg=%p, LPLetter pTxt=%p)\n", image, static_cast<void *>(letters));
    if (letters)
        ZovMemFree(letters);
    return TraceReturn(ZOV_OK);
}

ZOVERR OcrReleaseLetters(HIMG image)
{
    ZovTrace(TRACE_LINE, "OcrReleaseText(hImg=%p)\n", image);
    return TraceReturn(ImgAttachText(image, nullptr, 0));
}

ZOVERR OcrGetZoneText(HIMG image, int32_t zone, uint32_t, uint32_t)
{
    ZovTrace(TRACE_LINE, "OcrGetZoneText(hImg=%p, %d)\n", image, zone);
    return TraceReturn(ZOV_OK);
}

ZOVERR OcrWriteLcs(HIMG handle, const char *path)
{
    const ImageTurn turn(handle, PageUse::READS);
    const CImage *image = turn.image();
    if (!image || !path)
        return ZOV_OK;
    return guarded([&] {
        int32_t count = 0;
        const LETTER *letters = image->GetText(&count);
        std::vector<uint8_t> bytes = dump(letters, letters ? count : 0);
        append_word(bytes, static_cast<uint32_t>(image->XRes()));
        append_word(bytes, static_cast<uint32_t>(image->Width()));
        append_word(bytes, static_cast<uint32_t>(image->Height()));
        append_word(bytes, static_cast<uint32_t>(image->ZoneCount()));
        for (int32_t i = 0; i < image->ZoneCount(); ++i) {
            const auto record = zone_record(image->Zone(i));
            append(bytes, record.data(), record.size());
        }
        return write_file(path, bytes);
    });
}

ZOVERR OcrWriteLcs2(const LETTER *letters, int32_t count, const char *path)
{
    if (!path)
        return ZOV_OK;
    if (count < 0 || (count > 0 && !letters))
        return ZOV_PARAMETER;
    return guarded([&] {
        std::vector<uint8_t> bytes = dump(letters, count);
        bytes.resize(bytes.size() + 16);
        return write_file(path, bytes);
    });
}

ZOVERR OcrReadLcs(HIMG handle, const char *path)
{
    const ImageTurn turn(handle, PageUse::CHANGES);
    CImage *image = turn.image();
    if (!image || !path)
        return turn.refusal() == ZOV_IMG_LOCKED ? ZOV_IMG_LOCKED : ZOV_OK;
    return guarded([&] {
        Bytes bytes;
        std::vector<LETTER> letters;
        ZOVERR code = read_whole_file(path, bytes.data);
        if (code == ZOV_OK)
            code = parse(bytes, letters);
        return code != ZOV_OK ? code : attach_letters(*image, letters);
    });
}
