#include "Spell/confusions.h"

#include <algorithm>
#include <mutex>

#include "Ground/whole_file.h"
#include "Platform/ascii.h"
#include "Platform/locks.h"
#include "zovcore.h"

namespace spell {
namespace {

constexpr char16_t BYTE_ORDER_MARK = 0xFEFF;
constexpr std::u16string_view WHITE = u" \t\v\f\x00A0\x3000";
constexpr size_t LONGEST = 2; // letters on either side

// By the number of the recognition module.
constexpr const char *SECTIONS[] = {"RM_AUTO", "RM_OMNIFONT_MTX", "RM_OMNIFONT_KEL", "RM_DOT", "RM_BAR",  "RM_OMR",
                                    "RM_HNR",  "RM_RER",          "RM_BRA",          "RM_MAT", "RM_BAR2D"};

int32_t section_named(std::u16string_view name)
{
    const std::string plain(name.begin(), name.end());
    for (int32_t i = 0; i < int32_t(std::size(SECTIONS)); ++i)
        if (std::all_of(name.begin(), name.end(), [](char16_t letter) { return letter < 0x80; }) &&
            ascii::same(plain, SECTIONS[i]))
            return i;
    return -1;
}

struct Current {
    platform::Mutex mutex;
    std::shared_ptr<const Confusions> table = std::make_shared<Confusions>();
};

Current &current()
{
    static Current &the = *new Current;
    return the;
}

void replace(std::shared_ptr<const Confusions> table)
{
    std::lock_guard lock(current().mutex);
    current().table = std::move(table);
}

} // namespace

void Confusions::add_line(std::u16string_view line, int32_t &section)
{
    line.remove_prefix(std::min(line.find_first_not_of(WHITE), line.size()));
    std::u16string_view read = line.substr(0, line.find_first_of(WHITE));
    if (read.size() > LONGEST) {
        int32_t named = section_named(line);
        section = named < 0 ? section : named;
        return;
    }
    line.remove_prefix(read.size());
    line.remove_prefix(std::min(line.find_first_not_of(WHITE), line.size()));
    if (!read.empty() && !line.empty())
        table_[{section, std::u16string(read)}].emplace_back(line.substr(0, LONGEST));
}

ZOVERR Confusions::load(const std::string &file)
{
    std::string bytes;
    table_.clear();
    if (read_whole_file(file, bytes))
        return ZOV_SPELL_OPEN;
    std::u16string text;
    for (size_t i = 0; i + 1 < bytes.size(); i += 2)
        text += char16_t(uint8_t(bytes[i]) | uint8_t(bytes[i + 1]) << 8);
    if (text.empty() || text[0] != BYTE_ORDER_MARK)
        return ZOV_SPELL_CHARACTER;
    int32_t section = 0;
    std::u16string_view rest = std::u16string_view(text).substr(1);
    while (!rest.empty()) {
        size_t end = std::min(rest.find_first_of(u"\r\n"), rest.size());
        add_line(rest.substr(0, end), section);
        rest.remove_prefix(std::min(end + 1, rest.size()));
    }
    return ZOV_OK;
}

const std::vector<std::u16string> *Confusions::meant(int32_t recognitionModule, const std::u16string &read) const
{
    auto found = table_.find({recognitionModule, read});
    return found == table_.end() ? nullptr : &found->second;
}

std::shared_ptr<const Confusions> confusions()
{
    std::lock_guard lock(current().mutex);
    return current().table;
}

void load_confusions(const std::string &file)
{
    auto table = std::make_shared<Confusions>();
    if (table->load(file))
        ZovTrace(TRACE_LINE, "InitSpell Error: LoadTeveszt error\n");
    replace(std::move(table));
}

void drop_confusions() { replace(std::make_shared<Confusions>()); }

} // namespace spell
