// Where the settings of hosts lie: in an INI file, or in the registry as if that were one.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Base/registry.h"
#include "Platform/named_lock.h"
#include "settings_store.h"

class SettingsPlace {
public:
    using Data = registry::Data;
    using Values = std::vector<registry::Value>;

    SettingsPlace(std::string name, ELocation kind, std::string_view lockedName);
    virtual ~SettingsPlace() = default;

    virtual std::vector<std::string> sections() const = 0;
    virtual Values values(const std::string &section) const = 0;
    virtual std::optional<Data> value(const std::string &section, const std::string &key) const = 0;
    virtual bool set(const std::string &section, const std::string &key, const Data &data) const = 0;
    virtual bool remove_all() const = 0;
    virtual bool remove_section(const std::string &section) const = 0;
    virtual bool remove(const std::string &section, const std::string &key) const = 0;

    // Gives back holds that the calling thread took on purpose.
    void give_back(int most);

    const std::string name;
    const ELocation kind;
    platform::NamedLock lock; // shared by all threads and processes with this name and kind
    int holds = 0;            // taken on purpose by the thread that has the lock
};

// Null when there is none.
std::shared_ptr<SettingsPlace> find_settings_place(const char *name, ELocation kind);
