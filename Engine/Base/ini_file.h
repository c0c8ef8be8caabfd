// INI files: sections of lines "key=value".
//
//   IniFile file;
//   file.load(name);                                   // keeps what it has when there is no such file
//   std::string language = file.value("Main", "Language").value_or("en");
//   if (file.set("Main", "Language", "de")) code = file.save(name);
//
// Order, comments (lines that begin with ";" or "#") and all lines that nobody changes stay as they are. Names are
// found without regard to case. Sections of one name count as one; of equal keys the first counts.
//
// A value loses the blanks around it, then one pair of double quotes. set() puts quotes around a value that needs them
// to keep its blanks; a value that comes in quotes is written as it is.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "zovtypes.h"

class IniFile {
public:
    struct Entry {
        std::string key, value;
        bool quoted;
    };

    IniFile() : IniFile(std::string_view()) {}
    explicit IniFile(std::string_view text);
    ZOVERR load(const std::string &name);
    ZOVERR save(const std::string &name) const; // the old file stays until the new one is complete
    std::string text() const;

    // In the order of the file. A line without "=" is a key with an empty value here, and none for value().
    std::vector<std::string> sections() const;
    std::vector<Entry> entries(std::string_view section) const;
    std::optional<std::string> value(std::string_view section, std::string_view key) const;

    // False, and nothing changed, for a name or value that could not be read back, such as one with a line end.
    bool add_section(std::string_view section);
    bool set(std::string_view section, std::string_view key, std::string_view value);
    // False when there was none.
    bool remove(std::string_view section, std::string_view key);
    bool remove_section(std::string_view section);

private:
    struct Section {
        std::string name;
        std::vector<std::string> lines; // with the heading, without "\n"
    };
    struct Place {
        size_t section, line;
    };
    std::optional<Place> find(std::string_view section, std::string_view key) const;

    std::vector<Section> sections_; // the first is what stands before all headings
    std::string mark_;              // of UTF-8, when the file begins with one
    bool returns_ = false;          // lines end in "\r\n"
};
