// The settings store on top of INI files and the registry.
//
// A location points to a Place, which a new SetDefaultLocation replaces; calls that are under way keep theirs. Each call
// holds the Place's lock, which all threads and processes with the same name and kind share.
#include "settings_store.h"

#include <algorithm>
#include <climits>
#include <cstring>
#include <memory>
#include <mutex>
#include <optional>
#include <type_traits>

#include "Base/ini_file.h"
#include "Base/registry.h"
#include "Ground/wide_text.h"
#include "Platform/ascii.h"
#include "Platform/cancellation.h"
#include "Platform/files.h"
#include "Platform/folders.h"
#include "Platform/library.h"
#include "Platform/locks.h"
#include "Platform/named_lock.h"

namespace {

using platform::NamedLock;
using registry::Data;
using registry::text_of;
using registry::Value;
using Values = std::vector<Value>;

constexpr int AT_ONCE = 0; // milliseconds

std::string lock_name(std::string_view name, ELocation kind)
{
    constexpr size_t LONGEST = 257;
    name.remove_prefix(name.size() - std::min(name.size(), LONGEST));
    std::string text;
    for (const char c : name)
        text += std::string_view(" :\\/.*?<>|").find(c) == std::string_view::npos ? ascii::upper(c) : '_';
    return text + "_" + std::to_string(kind);
}

// ---- where settings lie ----

class Place {
public:
    Place(std::string name, ELocation kind, std::string_view lockedName)
        : name(std::move(name)), kind(kind), lock(lock_name(lockedName, kind))
    {
    }
    virtual ~Place() = default;

    virtual std::vector<std::string> sections() const = 0;
    virtual Values values(const std::string &section) const = 0;
    virtual std::optional<Data> value(const std::string &section, const std::string &key) const = 0;
    virtual bool set(const std::string &section, const std::string &key, const Data &data) const = 0;
    virtual bool remove_all() const = 0;
    virtual bool remove_section(const std::string &section) const = 0;
    virtual bool remove(const std::string &section, const std::string &key) const = 0;

    // Gives back holds that the calling thread took on purpose.
    void give_back(int most)
    {
        const NamedLock::Hold hold(lock, AT_ONCE); // another thread's are none of ours
        for (; hold && holds > 0 && most > 0; --holds, --most)
            lock.unlock();
    }

    const std::string name;
    const ELocation kind;
    NamedLock lock;
    int holds = 0; // taken on purpose by the thread that has the lock
};

class IniPlace : public Place {
public:
    explicit IniPlace(const std::string &file) : Place(file, LOCATION_INI_FILE, platform::real_path(file)) {}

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

class RegistryPlace : public Place {
public:
    RegistryPlace(const std::string &name, ELocation kind)
        : Place(name, kind, name), hive_(kind == LOCATION_USER ? registry::USER : registry::MACHINE), root_(root(kind))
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

std::shared_ptr<Place> find_place(const char *name, ELocation kind)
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

// ---- locations ----

class SettingsLocation {
public:
    SettingsLocation() = default;
    ~SettingsLocation() { set(nullptr); }
    SettingsLocation(const SettingsLocation &) = delete;
    SettingsLocation &operator=(const SettingsLocation &) = delete;

    std::shared_ptr<Place> place() const
    {
        const std::lock_guard guard(mutex_);
        return place_;
    }

    // Waits until no other thread holds the old place: its holds could not be given back later.
    void set(const std::shared_ptr<Place> &next)
    {
        for (;;) {
            const std::shared_ptr<Place> old = place();
            std::optional<NamedLock::Hold> hold;
            if (old)
                hold.emplace(old->lock);
            if (!replace(old, next))
                continue;
            if (old)
                old->give_back(INT_MAX);
            return;
        }
    }

    // Takes the place's lock on purpose.
    void hold()
    {
        while (const std::shared_ptr<Place> taken = place()) {
            if (!taken->lock.lock())
                return;
            if (taken == place()) {
                ++taken->holds;
                return;
            }
            taken->lock.unlock(); // replaced while we waited
        }
    }

private:
    bool replace(const std::shared_ptr<Place> &old, const std::shared_ptr<Place> &next)
    {
        const std::lock_guard guard(mutex_);
        if (place_ != old)
            return false;
        place_ = next;
        return true;
    }

    mutable platform::Mutex mutex_;
    std::shared_ptr<Place> place_;
};

SettingsLocation &location(void *id)
{
    static SettingsLocation &shared = *new SettingsLocation; // calls may come until the very end of the process
    return id ? *static_cast<SettingsLocation *>(id) : shared;
}

// Does the work on the location while no one else does; answers `failure` when there is no location.
template <class Result, class Work>
Result in_place(void *id, Result failure, Work work) noexcept
{
    const platform::NotCancelled here;
    try {
        const std::shared_ptr<Place> place = location(id).place();
        if (!place)
            return failure;
        const NamedLock::Hold hold(place->lock);
        return hold ? work(*place) : failure;
    } catch (...) {
        return failure;
    }
}

bool is_named(const char *name) { return name && *name; }

// ---- texts handed out ----

const char *kept_for_caller(std::string text)
{
    thread_local std::string kept;
    kept = std::move(text);
    return kept.c_str();
}

const char16_t *kept_for_caller(std::u16string text)
{
    thread_local std::u16string kept;
    kept = std::move(text);
    return kept.c_str();
}

// ---- values ----

bool ends_here(const char *text) { return !*text || std::strchr(" \t;#", *text); }

template <class Number>
bool take_number(const char *text, Number &number)
{
    number = 0;
    if (!*text)
        return true;
    if constexpr (std::is_signed_v<Number>)
        return ascii::take_int(text, number) && ends_here(text);
    else
        return ascii::take_unsigned(text, number) && ends_here(text);
}

bool take_flag(const std::string &text, bool &flag)
{
    constexpr struct {
        std::string_view word;
        bool flag;
    } WORDS[] = {{"TRUE", true}, {"FALSE", false}, {"YES", true}, {"NO", false}, {"ON", true}, {"OFF", false}};
    for (const auto &[word, meaning] : WORDS)
        if (ascii::same(std::string_view(text).substr(0, word.size()), word) && ends_here(text.c_str() + word.size())) {
            flag = meaning;
            return true;
        }
    int number = 0;
    if (!take_number(text.c_str(), number))
        return false;
    flag = number != 0;
    return true;
}

template <class Number>
Number number_of(const std::optional<Data> &data, Number otherwise)
{
    if (!data)
        return otherwise;
    if (const auto *number = std::get_if<uint32_t>(&*data))
        return Number(*number);
    const std::string &text = std::get<std::string>(*data);
    Number number{};
    bool isValid;
    if constexpr (std::is_same_v<Number, bool>)
        isValid = take_flag(text, number);
    else
        isValid = take_number(text.c_str(), number);
    return isValid ? number : otherwise;
}

std::optional<Data> find(const Place &place, const char *section, const char *key)
{
    return is_named(section) && is_named(key) ? place.value(section, key) : std::nullopt;
}

std::optional<Data> find(const Place &place, const char *section, int index)
{
    const Values values = is_named(section) ? place.values(section) : Values();
    return index >= 0 && size_t(index) < values.size() ? std::optional(values[size_t(index)].data) : std::nullopt;
}

template <class Key>
std::optional<Data> value(const char *section, Key key, void *id)
{
    return in_place(id, std::optional<Data>(), [&](const Place &place) { return find(place, section, key); });
}

// By position an empty text of a file is none.
template <class Key>
std::optional<std::string> text(const char *section, Key key, void *id)
{
    return in_place(id, std::optional<std::string>(), [&](const Place &place) {
        const std::optional<Data> data = find(place, section, key);
        std::optional<std::string> text = data ? std::optional(text_of(*data)) : std::nullopt;
        const bool isNone = std::is_same_v<Key, int> && place.kind == LOCATION_INI_FILE && text == "";
        return isNone ? std::nullopt : text;
    });
}

template <class Key>
const char *text_value(const char *section, Key key, const char *otherwise, void *id)
{
    const std::optional<std::string> found = text(section, key, id);
    return found ? kept_for_caller(*found) : otherwise ? kept_for_caller(std::string(otherwise)) : nullptr;
}

template <class Key>
const char16_t *wide_value(const char *section, Key key, const char16_t *otherwise, void *id)
{
    const std::optional<std::string> found = text(section, key, id);
    return found       ? kept_for_caller(from_utf8(*found))
           : otherwise ? kept_for_caller(std::u16string(otherwise))
                       : nullptr;
}

// Numbers are numbers in the registry and texts in a file.
bool set_value(const char *section, const char *key, const Data &data, const std::string &text, void *id)
{
    return in_place(id, false, [&](const Place &place) {
        return is_named(section) && is_named(key) &&
               place.set(section, key, place.kind == LOCATION_INI_FILE ? Data(text) : data);
    });
}

const char *name_in(const std::vector<std::string> &names, int index)
{
    return index >= 0 && size_t(index) < names.size() ? kept_for_caller(names[size_t(index)]) : nullptr;
}

const char *name_in(const std::vector<std::string> &names, const char *name)
{
    return is_named(name) && std::find(names.begin(), names.end(), name) != names.end()
               ? kept_for_caller(std::string(name))
               : nullptr;
}

std::vector<std::string> keys(const Place &place, const char *section)
{
    std::vector<std::string> names;
    if (is_named(section))
        for (const Value &value : place.values(section))
            names.push_back(value.name);
    return names;
}

} // namespace

void *CreateDefaultLocationId() { return new (std::nothrow) SettingsLocation; }
void FreeDefaultLocationId(void *id) { delete static_cast<SettingsLocation *>(id); }

bool SetDefaultLocation(const char *name, ELocation kind, void *id)
{
    try {
        const std::shared_ptr<Place> place = find_place(name, kind);
        location(id).set(place);
        return place != nullptr;
    } catch (...) {
        return false;
    }
}

const char *GetDefaultLocation(ELocation &kind, void *id)
{
    kind = LOCATION_NONE;
    return in_place(id, static_cast<const char *>(nullptr), [&](const Place &place) {
        kind = place.kind;
        return kept_for_caller(place.name);
    });
}

void LockDefaultLocationId(void *id) { location(id).hold(); }

void UnlockDefaultLocationId(void *id)
{
    if (const std::shared_ptr<Place> place = location(id).place())
        place->give_back(1);
}

bool DeleteDefaultLocation(void *id)
{
    return in_place(id, false, [](const Place &place) { return place.remove_all(); });
}

bool DeleteDefaultSection(const char *section, void *id)
{
    return in_place(id, false, [&](const Place &place) { return is_named(section) && place.remove_section(section); });
}

bool DeleteDefaultKey(const char *section, const char *key, void *id)
{
    return in_place(id, false, [&](const Place &place) {
        return is_named(section) && is_named(key) && place.remove(section, key);
    });
}

const char *GetDefaultSection(int index, void *id)
{
    return in_place(id, static_cast<const char *>(nullptr),
                    [&](const Place &place) { return name_in(place.sections(), index); });
}

const char *GetDefaultSection(const char *name, void *id)
{
    return in_place(id, static_cast<const char *>(nullptr),
                    [&](const Place &place) { return name_in(place.sections(), name); });
}

const char *GetDefaultKey(const char *section, int index, void *id)
{
    return in_place(id, static_cast<const char *>(nullptr),
                    [&](const Place &place) { return name_in(keys(place, section), index); });
}

const char *GetDefaultKey(const char *section, const char *key, void *id)
{
    return in_place(id, static_cast<const char *>(nullptr),
                    [&](const Place &place) { return name_in(keys(place, section), key); });
}

const char *GetDefaultValue(const char *section, const char *key, const char *otherwise, void *id)
{
    return text_value(section, key, otherwise, id);
}
const char *GetDefaultValue(const char *section, int index, const char *otherwise, void *id)
{
    return text_value(section, index, otherwise, id);
}
const char16_t *GetDefaultValue(const char *section, const char *key, const char16_t *otherwise, void *id)
{
    return wide_value(section, key, otherwise, id);
}
const char16_t *GetDefaultValue(const char *section, int index, const char16_t *otherwise, void *id)
{
    return wide_value(section, index, otherwise, id);
}
int GetDefaultValue(const char *section, const char *key, int otherwise, void *id)
{
    return number_of(value(section, key, id), otherwise);
}
int GetDefaultValue(const char *section, int index, int otherwise, void *id)
{
    return number_of(value(section, index, id), otherwise);
}
unsigned GetDefaultValue(const char *section, const char *key, unsigned otherwise, void *id)
{
    return number_of(value(section, key, id), otherwise);
}
unsigned GetDefaultValue(const char *section, int index, unsigned otherwise, void *id)
{
    return number_of(value(section, index, id), otherwise);
}
bool GetDefaultValue(const char *section, const char *key, bool otherwise, void *id)
{
    return number_of(value(section, key, id), otherwise);
}
bool GetDefaultValue(const char *section, int index, bool otherwise, void *id)
{
    return number_of(value(section, index, id), otherwise);
}

bool SetDefaultValue(const char *section, const char *key, const char *value, void *id)
{
    const std::string text = value ? value : "";
    return set_value(section, key, text, text, id);
}
bool SetDefaultValue(const char *section, const char *key, const char16_t *value, void *id)
{
    return SetDefaultValue(section, key, to_utf8(value ? value : u"").c_str(), id);
}
bool SetDefaultValue(const char *section, const char *key, int value, void *id)
{
    return set_value(section, key, uint32_t(value), std::to_string(value), id);
}
bool SetDefaultValue(const char *section, const char *key, unsigned value, void *id)
{
    return set_value(section, key, value, std::to_string(value), id);
}
bool SetDefaultValue(const char *section, const char *key, bool value, void *id)
{
    return set_value(section, key, uint32_t(value), value ? "1" : "0", id);
}
