// The registry: what is settled for a computer or a user, whatever the host: plug-ins, fonts, settings of programs.
//
// Two hives, each a text file that is written by hand or by an installer as well as by these functions:
//
//   MACHINE   qvkit/registry.ini in the first folder of $XDG_CONFIG_DIRS    (/etc/xdg/qvkit/registry.ini)
//   USER      qvkit/registry.ini in $XDG_CONFIG_HOME                        (~/.config/qvkit/registry.ini)
//
// A section is a key, named by its path; its lines are the key's values: texts, and numbers marked by "u32:".
//
//   [Software\Example\Reader]
//   Folder = /srv/scans
//   Copies = u32:2
//
// Paths and names are found without regard to case, and keep their order. A key exists when it or one below it has a
// section. Each call sees the file as it stands; changes of several processes do not lose each other.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

namespace registry {

enum Hive { MACHINE, USER };

using Data = std::variant<std::string, uint32_t>;
inline std::string text_of(const Data &data)
{
    const auto *text = std::get_if<std::string>(&data);
    return text ? *text : std::to_string(std::get<uint32_t>(data));
}

struct Value {
    std::string name;
    Data data;
};

bool has_key(Hive hive, std::string_view key);
std::vector<std::string> subkeys(Hive hive, std::string_view key); // their own names, without the path
std::vector<Value> values(Hive hive, std::string_view key);
std::optional<Data> value(Hive hive, std::string_view key, std::string_view name);

// A number is also given as decimal text, and a text that is a number as the number.
std::optional<std::string> text(Hive hive, std::string_view key, std::string_view name);
std::optional<uint32_t> number(Hive hive, std::string_view key, std::string_view name);

// False when the file cannot be written, or cannot hold the name or text: both are one line, and a name has no "=".
bool set(Hive hive, std::string_view key, std::string_view name, const Data &data); // creates the key when needed
// False also when there was none.
bool remove_value(Hive hive, std::string_view key, std::string_view name);
// Takes the key's values along. A key with others below it stays: false. So does the key above.
bool remove_key(Hive hive, std::string_view key);

} // namespace registry
