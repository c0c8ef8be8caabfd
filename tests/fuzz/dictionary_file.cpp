// Dictionary files from strangers: user dictionaries in every form, private words, tables of confusions. What can be
// read must also survive being saved and read again.
#include <cstdlib>
#include <cstring>

#include "Spell/confusions.h"
#include "Spell/private_words.h"
#include "Spell/user_words.h"
#include "zovfile.h"

using namespace spell;

namespace {

constexpr char NAME[] = "fuzz_dictionary.tmp";

void write(const uint8_t *data, size_t size)
{
    uint32_t file;
    ZovRemove(NAME);
    if (ZovOpen(NAME, ZOV_READ_WRITE_CREATE, &file))
        std::abort();
    ZovWrite(file, data, uint32_t(size), nullptr);
    ZovClose(file);
}

size_t count(const UserWords &words)
{
    size_t all = 0;
    for (const auto &section : words.sections)
        all += section->size();
    return all;
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t *data, size_t size)
{
    write(data, size);
    PrivateWords().load(NAME);
    Confusions().load(NAME);
    UserWords words, again;
    try {
        if (read_user_words(NAME, "", words))
            return 0;
        for (const auto &section : words.sections)
            section->check(u"word");
        if (save_user_words(words, NAME, SaveAs::SECTIONS, "") || read_user_words(NAME, "", again) ||
            count(words) != count(again))
            std::abort();
    } catch (tagZOVERR) { // becomes the entry's answer
    }
    return 0;
}
