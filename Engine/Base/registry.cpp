// The registry on top of INI files.
#include "Base/registry.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>

#include "Base/ini_file.h"
#include "Platform/ascii.h"
#include "Platform/files.h"
#include "Platform/named_lock.h"

namespace registry {
namespace {

constexpr std::string_view NUMBER_MARK = "u32:";

std::string variable(const char *name)
{
    const char *value = std::getenv(name);
    return value ? value : "";
}

// Empty when the user has no home.
std::string file_of(Hive hive)
{
    std::string folder;
    if (hive == MACHINE) {
        folder = variable("XDG_CONFIG_DIRS");
        folder.resize(std::min(folder.find(':'), folder.size()));
    } else {
        folder = variable("XDG_CONFIG_HOME");
    }
    if (!folder.starts_with('/')) // relative folders do not count
        folder = hive == MACHINE ? "/etc/xdg" : variable("HOME").empty() ? "" : variable("HOME") + "/.config";
    return folder.empty() ? "" : folder + "/qvkit/registry.ini";
}

// False when there is a file that cannot be read.
bool load(const std::string &name, IniFile &file)
{
    return !platform::can_access(name, platform::EXISTS) || file.load(name) == ZOV_OK;
}

IniFile load(Hive hive)
{
    IniFile file;
    load(file_of(hive), file);
    return file;
}

// Reads, changes and writes the hive while no one else does.
template <class Change>
bool change(Hive hive, Change change)
{
    const std::string name = file_of(hive);
    platform::NamedLock lock("registry " + name);
    const platform::NamedLock::Hold hold(lock);
    IniFile file;
    if (name.empty() || !hold || !load(name, file) || !change(file))
        return false;
    std::error_code ignored; // saving tells
    std::filesystem::create_directories(std::filesystem::path(name).parent_path(), ignored);
    return file.save(name) == ZOV_OK;
}

std::string_view bare(std::string_view key)
{
    key.remove_prefix(std::min(key.find_first_not_of('\\'), key.size()));
    return key.substr(0, key.find_last_not_of('\\') + 1);
}

// What a section's path has below the key; empty when it is not below it.
std::string_view below(std::string_view path, std::string_view key)
{
    if (key.empty())
        return path;
    if (path.size() <= key.size() || path[key.size()] != '\\' || !ascii::same(path.substr(0, key.size()), key))
        return {};
    return path.substr(key.size() + 1);
}

std::vector<std::string> subkeys(const IniFile &file, std::string_view key)
{
    std::vector<std::string> names;
    for (const std::string &path : file.sections()) {
        const std::string_view rest = below(path, bare(key)), name = rest.substr(0, rest.find('\\'));
        const auto same = [&](const std::string &known) { return ascii::same(known, name); };
        if (!name.empty() && std::none_of(names.begin(), names.end(), same))
            names.emplace_back(name);
    }
    return names;
}

bool has_key(const IniFile &file, std::string_view key)
{
    const std::vector<std::string> paths = file.sections();
    return std::any_of(paths.begin(), paths.end(), [&](const std::string &path) {
        return ascii::same(path, bare(key)) || !below(path, bare(key)).empty();
    });
}

Data data_of(const IniFile::Entry &entry)
{
    const std::string_view text = entry.value;
    if (!entry.quoted && ascii::same(text.substr(0, NUMBER_MARK.size()), NUMBER_MARK)) {
        const char *digits = entry.value.c_str() + NUMBER_MARK.size();
        unsigned number = 0;
        if (ascii::take_unsigned(digits, number) && !*digits)
            return number;
    }
    return entry.value;
}

// Text goes in quotes where it would be read as something else.
std::string written(const Data &data)
{
    const auto *text = std::get_if<std::string>(&data);
    if (!text)
        return std::string(NUMBER_MARK) + text_of(data);
    const bool plain = !text->starts_with('"') && !ascii::same(text->substr(0, NUMBER_MARK.size()), NUMBER_MARK);
    return plain ? *text : '"' + *text + '"';
}

} // namespace

bool has_key(Hive hive, std::string_view key) { return has_key(load(hive), key); }

std::vector<std::string> subkeys(Hive hive, std::string_view key) { return subkeys(load(hive), key); }

std::vector<Value> values(Hive hive, std::string_view key)
{
    std::vector<Value> values;
    for (const IniFile::Entry &entry : load(hive).entries(bare(key)))
        values.push_back({entry.key, data_of(entry)});
    return values;
}

std::optional<Data> value(Hive hive, std::string_view key, std::string_view name)
{
    for (const Value &value : values(hive, key))
        if (ascii::same(value.name, name))
            return value.data;
    return {};
}

std::optional<std::string> text(Hive hive, std::string_view key, std::string_view name)
{
    const auto data = value(hive, key, name);
    return data ? std::optional(text_of(*data)) : std::nullopt;
}

std::optional<uint32_t> number(Hive hive, std::string_view key, std::string_view name)
{
    const std::string digits = text(hive, key, name).value_or("");
    const char *at = digits.c_str();
    unsigned number = 0;
    return ascii::take_unsigned(at, number) && !*at ? std::optional(number) : std::nullopt;
}

bool set(Hive hive, std::string_view key, std::string_view name, const Data &data)
{
    return change(hive, [&](IniFile &file) { return !bare(key).empty() && file.set(bare(key), name, written(data)); });
}

bool remove_value(Hive hive, std::string_view key, std::string_view name)
{
    return change(hive, [&](IniFile &file) { return file.remove(bare(key), name); });
}

bool remove_key(Hive hive, std::string_view key)
{
    key = bare(key);
    return change(hive, [&](IniFile &file) {
        if (!subkeys(file, key).empty() || !file.remove_section(key))
            return false;
        const std::string_view above = bare(key.substr(0, key.rfind('\\') + 1));
        return above.empty() || has_key(file, above) || file.add_section(above);
    });
}

} // namespace registry
