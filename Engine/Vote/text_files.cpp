// A result as 8-bit text, and from a letter dump.
#include <cstring>
#include <memory>

#include "Ground/guard.h"
#include "Platform/files.h"
#include "chr.h"
#include "qvkit/vote.h"

namespace {

constexpr char MAGIC[] = {'L', 'C', 'S', '2'};
constexpr size_t HEADER = 8; // the magic and the number of letters

void put(std::FILE *file, const char *text)
{
    if (std::fputs(text, file) < 0)
        throw VOTE_TEXTWRITE;
}

void put(std::FILE *file, uint16_t code, const EXPORTSET &set)
{
    uint8_t byte = 0;
    ZOVERR result = ChrConvTmpSet2Bit8(code, &set, &byte);
    bool known = byte && (result == ZOV_OK || result == ZOV_CHR_NO_EQUIVALENT); // the set may have a substitute
    if (std::fputc(known ? byte : '@', file) == EOF)
        throw VOTE_TEXTWRITE;
}

void read_at(int32_t file, void *buffer, size_t count, int64_t position)
{
    size_t done = 0;
    if (!platform::read_file(file, buffer, count, position, done) || done != count)
        throw VOTE_FILEREAD;
}

void check_magic(int32_t file)
{
    char magic[sizeof MAGIC];
    if (file < 0)
        throw VOTE_FILEHEADER_INVALID;
    read_at(file, magic, sizeof magic, 0);
    if (std::memcmp(magic, MAGIC, sizeof magic))
        throw VOTE_FILE_BADOBJSTRUCT;
}

} // namespace

bool CVoteRes::c2t(std::FILE *file, const char *codeSet) const
{
    if (!codeSet)
        return false;
    EXPORTSET *created = nullptr;
    check_code(ChrCreateTmpSet(codeSet, &created));
    std::unique_ptr<EXPORTSET, ZOVERR (*)(EXPORTSET *)> set(created, ChrFreeTmpSet);
    for (uint32_t i = 0; i < GetObjNum();) {
        CVStrI text = GetStringAt(i, VOTE_WORD_END | VOTE_LINE_END);
        for (uint32_t k = 0; k < text.length; ++k)
            put(file, string_[text.start + k], *set);
        const CVoteObj &last = objects_[i - 1];
        if (last.Has(VOTE_WORD_END))
            put(file, " ");
        if (last.Has(VOTE_LINE_END))
            put(file, "\r\n");
    }
    return true;
}

bool CVoteRes::rflcs(int32_t file)
{
    check_magic(file);
    return rflcs2(file);
}

bool CVoteRes::rflcs2(int32_t file)
{
    check_magic(file);
    uint32_t count = 0;
    read_at(file, &count, sizeof count, sizeof MAGIC);
    if (!count)
        return false;
    if (platform::file_size(file) < int64_t(HEADER + uint64_t(count) * sizeof(LETTER)))
        throw VOTE_FILE_BADOBJSTRUCT;
    std::vector<LETTER> letters(count);
    read_at(file, letters.data(), count * sizeof(LETTER), HEADER);
    readLetters(letters.data(), count);
    return false;
}
