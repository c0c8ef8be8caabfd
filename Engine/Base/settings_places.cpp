#include "Base/settings_places.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "Base/ini_file.h"
#include "Platform/ascii.h"
#include "Platform/files.h"
#include "Platform/folders.h"
#include "Platform/library.h"

namespace {

std::string lock_name(std::string_view name, ELocation kind)
{
    constexpr size_t LONGEST = 257;
    name.remove_prefix(name.size() - std::min(name.size(), LONGEST));
    std::string text;
    for (const char c : name)
        text += std::string_view(" :\\/.*?<>|").find(c) == std::string_view::npos ? ascii::upper(c) : '_';
    return text + "_" + std::to_string(kind);
}

class IniPlace : public SettingsPlace {
public:
    explicit IniPlace(const std::string &file) : SettingsPlace(file, LOCATION_INI_FILE, platform::real_path(file)) {}

    std::vector<std::string> sections() const override
    {
        std::vector<std::string> names = content().sections();
        std::erase_if(names, [](const std::string &name) { return name.starts_with(';') || name.starts_with('#'); });
        return names;
    }

    Values values(const std::string &section) const override
    {
        Values values;
        for (const IniFile::Entry &entry : content().entries(section))
            values.push_back({entry.key, text_of(entry)});
        return values;
    }

    std::optional<Data> value(const std::string &section, const std::string &key) const override
    {
        const IniFile file = content();
        if (file.value(section, key))
            for (const IniFile::Entry &entry : file.entries(section))
                if (ascii::same(entry.key, key))
                    return text_of(entry);
        return {};
    }

    bool set(const std::string &section, const std::string &key, const Data &data) const override
    {
        const std::string text = std::get<std::string>(data);
        const bool looksQuoted = text.starts_with('"') && text.find('"', 1) != text.size() - 1;
        return change([&](IniFile &file) { return file.set(section, key, looksQuoted ? '"' + text + '"' : text); });
    }

    bool remove_all() const override { return platform::remove_file(name) == 0; }

    // What is not there counts as removed.
    bool remove_section(const std::string &section) const override
    {
        return change([&](IniFile &file) { return file.remove_section(section), true; });
    }
    bool remove(const std::string &section, const std::string &key) const override
    {
        return change([&](IniFile &file) { return file.remove(section, key), true; });
    }

private:
    // Of `"text" ; comment` only what stands in quotes.
    static std::string text_of(const IniFile::Entry &entry)
    {
        const size_t end = entry.value.starts_with('"') && !entry.quoted ? entry.value.find('"', 1) : entry.value.npos;
        return end == entry.value.npos ? entry.value : entry.value.substr(1, end - 1);
    }

    IniFile content() const
    {
        IniFile file;
        file.load(name);
        return file;
    }

    template <class Change>
    bool change(Change change) const
    {
        IniFile file;
        if (platform::can_access(name, platform::EXISTS) && file.load(name) != ZOV_OK)
            return false;
        return change(file) && file.save(name) == ZOV_OK;
    }
};

class RegistryPlace : public SettingsPlace {
public:
    RegistryPlace(const std::string &name, ELocation kind)
        : SettingsPlace(name, kind, name), hive_(kind == LOCATION_USER ? registry::USER : registry::MACHINE),
          root_(root(kind))
    {
    }

    bool exists() const { return registry::has_key(hive_, key()); }

    std::vector<std::string> sections() const override { return registry::subkeys(hive_, key()); }
    Values values(const std::string &section) const override { return registry::values(hive_, key(section)); }
    std::optional<Data> value(const std::string &section, const std::string &name) const override
    {
        return registry::value(hive_, key(section), name);
    }
    bool set(const std::string &section, const std::string &name, const Data &data) const override
    {
        return registry::set(hive_, key(section), name, data);
    }
    bool remove_all() const override { return remove_with_empty_parents(root_, name); }
    bool remove_section(const std::string &section) const override { return remove_with_empty_parents(key(), section); }
    bool remove(const std::string &section, const std::string &name) const override
    {
        return registry::remove_value(hive_, key(section), name);
    }

private:
    static std::string root(ELocation kind)
    {
        if (kind != LOCATION_INI_MAPPING)
            return "Software";
        const std::string newer = "Software\\Microsoft\\Windows NT\\CurrentVersion\\IniFileMapping",
                          older = "Software\\Microsoft\\Windows\\CurrentVersion\\IniFileMapping";
        return !registry::has_key(registry::MACHINE, newer) && registry::has_key(registry::MACHINE, older) ? older
                                                                                                           : newer;
    }

    std::string key() const { return root_ + "\\" + name; }
    std::string key(const std::string &section) const { return key() + "\\" + section; }

    bool remove_with_empty_parents(const std::string &above, std::string path) const
    {
        if (!registry::remove_key(hive_, above + "\\" + path))
            return false;
        for (size_t end; (end = path.rfind('\\')) != path.npos;) {
            path.resize(end);
            const std::string parent = above + "\\" + path;
            if (!registry::subkeys(hive_, parent).empty() || !registry::values(hive_, parent).empty())
                break;
            if (!registry::remove_key(hive_, parent))
                return false;
        }
        return true;
    }

    const registry::Hive hive_;
    const std::string root_;
};

} // namespace

SettingsPlace::SettingsPlace(std::string name, ELocation kind, std::string_view lockedName)
    : name(std::move(name)), kind(kind), lock(lock_name(lockedName, kind))
{
}

void SettingsPlace::give_back(int most)
{
    constexpr int AT_ONCE = 0;                           // milliseconds
    const platform::NamedLock::Hold hold(lock, AT_ONCE); // another thread's are none of ours
    for (; hold && holds > 0 && most > 0; --holds, --most)
        lock.unlock();
}

std::shared_ptr<SettingsPlace> find_settings_place(const char *name, ELocation kind)
{
    if (!name || !*name)
        return nullptr;
    if (kind == LOCATION_INI_FILE) {
        const bool isBare = !std::strpbrk(name, "/\\");
        const std::string file =
            platform::full_path(platform::existing_name(isBare ? platform::program_folder() + name : name));
        return platform::is_plain_file(file) ? std::make_shared<IniPlace>(file) : nullptr;
    }
    if (kind < LOCATION_INI_MAPPING || kind > LOCATION_USER)
        return nullptr;
    const auto place = std::make_shared<RegistryPlace>(name, kind);
    return place->exists() ? place : nullptr;
}
