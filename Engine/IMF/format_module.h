// A module beside the library that reads files of one kind, bound whole or not at all.
//
//   FormatModule module;
//   if (module.bind("QVPdf.so", {{"PdInit", &init}, ...}) == FormatModule::BOUND) init();
#pragma once

#include <string>
#include <vector>

#include "Ground/entry_table.h"
#include "IMF/byte_file.h"

class FormatModule {
public:
    enum Result { BOUND, MISSING, LACKS_ENTRY };

    FormatModule() = default;
    ~FormatModule() { release(); }
    FormatModule(const FormatModule &) = delete;
    FormatModule &operator=(const FormatModule &) = delete;

    // Looks the entries up in this order; without one of them the module is let go.
    Result bind(const char *file, std::initializer_list<NamedEntry> entries);
    void release();

private:
    HDYNMODULE module_ = nullptr;
};

// How modules open a file that is open here already: by its path, or as a copy in memory where it has none they could use.
class ModuleFile {
public:
    ModuleFile(ByteFile &file, const std::string &path);

    const std::string &name() const { return name_; }

private:
    std::string name_;
    std::vector<uint8_t> contents_;
};
