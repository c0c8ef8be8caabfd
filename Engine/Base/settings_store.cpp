// The settings store on top of INI files and the registry.
//
// A location points to a SettingsPlace, which a new SetDefaultLocation replaces; calls that are under way keep theirs. Each call
// holds the lock of its place.
#include "settings_store.h"

#include <algorithm>
#include <climits>
#include <cstring>
#include <memory>
#include <mutex>
#include <optional>
#include <type_traits>

#include "Base/settings_places.h"
#include "Ground/wide_text.h"
#include "Platform/ascii.h"
#include "Platform/cancellation.h"
#include "Platform/locks.h"
#include "Platform/named_lock.h"

namespace {

using platform::NamedLock;
using registry::Data;
using registry::text_of;

// ---- locations ----

class SettingsLocation {
public:
    SettingsLocation() = default;
    ~SettingsLocation() { set(nullptr); }
    SettingsLocation(const SettingsLocation &) = delete;
    SettingsLocation &operator=(const SettingsLocation &) = delete;

    std::shared_ptr<SettingsPlace> place() const
    {
        const std::lock_guard guard(mutex_);
        return place_;
    }

    // Waits until no other thread holds the old place: its holds could not be given back later.
    void set(const std::shared_ptr<SettingsPlace> &next)
    {
        for (;;) {
            const std::shared_ptr<SettingsPlace> old = place();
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
        while (const std::shared_ptr<SettingsPlace> taken = place()) {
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
    bool replace(const std::shared_ptr<SettingsPlace> &old, const std::shared_ptr<SettingsPlace> &next)
    {
        const std::lock_guard guard(mutex_);
        if (place_ != old)
            return false;
        place_ = next;
        return true;
    }

    mutable platform::Mutex mutex_;
    std::shared_ptr<SettingsPlace> place_;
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
        const std::shared_ptr<SettingsPlace> place = location(id).place();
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

std::optional<Data> find(const SettingsPlace &place, const char *section, const char *key)
{
    return is_named(section) && is_named(key) ? place.value(section, key) : std::nullopt;
}

std::optional<Data> find(const SettingsPlace &place, const char *section, int index)
{
    const SettingsPlace::Values values = is_named(section) ? place.values(section) : SettingsPlace::Values();
    return index >= 0 && size_t(index) < values.size() ? std::optional(values[size_t(index)].data) : std::nullopt;
}

template <class Key>
std::optional<Data> value(const char *section, Key key, void *id)
{
    return in_place(id, std::optional<Data>(), [&](const SettingsPlace &place) { return find(place, section, key); });
}

// By position an empty text of a file is none.
template <class Key>
std::optional<std::string> text(const char *section, Key key, void *id)
{
    return in_place(id, std::optional<std::string>(), [&](const SettingsPlace &place) {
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
    return in_place(id, false, [&](const SettingsPlace &place) {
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

std::vector<std::string> keys(const SettingsPlace &place, const char *section)
{
    std::vector<std::string> names;
    if (is_named(section))
        for (const registry::Value &value : place.values(section))
            names.push_back(value.name);
    return names;
}

} // namespace

void *CreateDefaultLocationId() { return new (std::nothrow) SettingsLocation; }
void FreeDefaultLocationId(void *id) { delete static_cast<SettingsLocation *>(id); }

bool SetDefaultLocation(const char *name, ELocation kind, void *id)
{
    try {
        const std::shared_ptr<SettingsPlace> place = find_settings_place(name, kind);
        location(id).set(place);
        return place != nullptr;
    } catch (...) {
        return false;
    }
}

const char *GetDefaultLocation(ELocation &kind, void *id)
{
    kind = LOCATION_NONE;
    return in_place(id, static_cast<const char *>(nullptr), [&](const SettingsPlace &place) {
        kind = place.kind;
        return kept_for_caller(place.name);
    });
}

void LockDefaultLocationId(void *id) { location(id).hold(); }

void UnlockDefaultLocationId(void *id)
{
    if (const std::shared_ptr<SettingsPlace> place = location(id).place())
        place->give_back(1);
}

bool DeleteDefaultLocation(void *id)
{
    return in_place(id, false, [](const SettingsPlace &place) { return place.remove_all(); });
}

bool DeleteDefaultSection(const char *section, void *id)
{
    return in_place(id, false,
                    [&](const SettingsPlace &place) { return is_named(section) && place.remove_section(section); });
}

bool DeleteDefaultKey(const char *section, const char *key, void *id)
{
    return in_place(id, false, [&](const SettingsPlace &place) {
        return is_named(section) && is_named(key) && place.remove(section, key);
    });
}

const char *GetDefaultSection(int index, void *id)
{
    return in_place(id, static_cast<const char *>(nullptr),
                    [&](const SettingsPlace &place) { return name_in(place.sections(), index); });
}

const char *GetDefaultSection(const char *name, void *id)
{
    return in_place(id, static_cast<const char *>(nullptr),
                    [&](const SettingsPlace &place) { return name_in(place.sections(), name); });
}

const char *GetDefaultKey(const char *section, int index, void *id)
{
    return in_place(id, static_cast<const char *>(nullptr),
                    [&](const SettingsPlace &place) { return name_in(keys(place, section), index); });
}

const char *GetDefaultKey(const char *section, const char *key, void *id)
{
    return in_place(id, static_cast<const char *>(nullptr),
                    [&](const SettingsPlace &place) { return name_in(keys(place, section), key); });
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
