// INI files as lists of lines: what is read and written back stays as it was.
#include "Base/ini_file.h"

#include <algorithm>

#include "Ground/whole_file.h"
#include "Platform/ascii.h"

namespace {

constexpr std::string_view BLANKS = " \t\r\f\v", UTF8_MARK = "\xEF\xBB\xBF";

std::string_view trimmed(std::string_view text)
{
    text.remove_prefix(std::min(text.find_first_not_of(BLANKS), text.size()));
    return text.substr(0, text.find_last_not_of(BLANKS) + 1);
}

bool in_quotes(std::string_view text) { return text.size() >= 2 && text.front() == '"' && text.back() == '"'; }

// "[name]", also with a comment behind it.
std::optional<std::string_view> name_in_heading(std::string_view line)
{
    line = trimmed(line);
    const size_t end = line.ends_with(']') ? line.size() - 1 : line.find(']');
    if (!line.starts_with('[') || end == line.npos)
        return {};
    return trimmed(line.substr(1, end - 1));
}

// The line's key; empty for a comment, a heading or an empty line.
std::string_view key_in(std::string_view line)
{
    line = trimmed(line);
    if (line.starts_with(';') || line.starts_with('#') || name_in_heading(line))
        return {};
    return trimmed(line.substr(0, line.find('=')));
}

std::string_view value_in(std::string_view line)
{
    const size_t equals = line.find('=');
    return equals == line.npos ? std::string_view() : trimmed(line.substr(equals + 1));
}

IniFile::Entry entry_in(std::string_view line)
{
    const std::string_view value = value_in(line);
    const bool quoted = in_quotes(value);
    return {std::string(key_in(line)), std::string(quoted ? value.substr(1, value.size() - 2) : value), quoted};
}

// What stays of a line whose value changes.
std::string up_to_value(std::string_view line)
{
    const size_t equals = line.find('=');
    if (equals == line.npos)
        return std::string(trimmed(line)) + "=";
    return std::string(line.substr(0, line.find_first_not_of(" \t", equals + 1)));
}

bool is_one_line(std::string_view text) { return text.find_first_of(std::string_view("\r\n\0", 3)) == text.npos; }

} // namespace

IniFile::IniFile(std::string_view text) : sections_(1)
{
    if (text.starts_with(UTF8_MARK)) {
        mark_ = UTF8_MARK;
        text.remove_prefix(UTF8_MARK.size());
    }
    returns_ = text.substr(0, text.find('\n')).ends_with('\r');
    while (!text.empty()) {
        const std::string_view line = text.substr(0, text.find('\n'));
        if (const auto name = name_in_heading(line))
            sections_.push_back({std::string(*name), {}});
        sections_.back().lines.emplace_back(line);
        text.remove_prefix(std::min(line.size() + 1, text.size()));
    }
}

ZOVERR IniFile::load(const std::string &name)
{
    std::string text;
    const ZOVERR code = read_whole_file(name, text);
    if (code == ZOV_OK)
        *this = IniFile(text);
    return code;
}

ZOVERR IniFile::save(const std::string &name) const { return write_whole_file(name, text()); }

std::string IniFile::text() const
{
    std::string text = mark_;
    for (const Section &section : sections_)
        for (const std::string &line : section.lines)
            text += line + "\n";
    return text;
}

std::vector<std::string> IniFile::sections() const
{
    std::vector<std::string> names;
    for (auto section = sections_.begin() + 1; section != sections_.end(); ++section)
        if (std::none_of(names.begin(), names.end(), [&](auto &name) { return ascii::same(name, section->name); }))
            names.push_back(section->name);
    return names;
}

std::vector<IniFile::Entry> IniFile::entries(std::string_view section) const
{
    std::vector<Entry> found;
    for (const Section &part : sections_)
        if (ascii::same(part.name, trimmed(section)))
            for (const std::string &line : part.lines)
                if (!key_in(line).empty())
                    found.push_back(entry_in(line));
    return found;
}

std::optional<IniFile::Place> IniFile::find(std::string_view section, std::string_view key) const
{
    key = trimmed(key);
    for (size_t part = 0; part < sections_.size() && !key.empty(); ++part)
        if (ascii::same(sections_[part].name, trimmed(section)))
            for (size_t line = 0; line < sections_[part].lines.size(); ++line)
                if (ascii::same(key_in(sections_[part].lines[line]), key))
                    return Place{part, line};
    return {};
}

std::optional<std::string> IniFile::value(std::string_view section, std::string_view key) const
{
    const auto place = find(section, key);
    if (!place || sections_[place->section].lines[place->line].find('=') == std::string::npos)
        return {};
    return entry_in(sections_[place->section].lines[place->line]).value;
}

bool IniFile::add_section(std::string_view section)
{
    const std::string heading = "[" + std::string(trimmed(section)) + "]";
    if (heading.size() == 2 || !is_one_line(heading))
        return false;
    const std::string end = returns_ ? "\r" : "";
    std::vector<std::string> &last = sections_.back().lines;
    if (!last.empty() && !trimmed(last.back()).empty())
        last.push_back(end);
    sections_.push_back({std::string(trimmed(section)), {heading + end}});
    return true;
}

bool IniFile::set(std::string_view section, std::string_view key, std::string_view value)
{
    const auto place = find(section, key);
    std::string line = up_to_value(place ? sections_[place->section].lines[place->line] : std::string(key));
    const bool losesBlanks = trimmed(value) != value;
    line += losesBlanks ? '"' + std::string(value) + '"' : std::string(value);
    if (key_in(line).empty() || !ascii::same(key_in(line), trimmed(key)) || !is_one_line(line))
        return false;
    if (returns_)
        line += '\r';
    if (place) {
        sections_[place->section].lines[place->line] = line;
        return true;
    }
    const auto hasName = [&](const Section &part) { return ascii::same(part.name, trimmed(section)); };
    auto part = std::find_if(sections_.begin(), sections_.end(), hasName);
    if (part == sections_.end()) {
        if (!add_section(section))
            return false;
        part = sections_.end() - 1;
    }
    // Behind the last key or the heading: comments below it may belong to the next section.
    size_t at = part->lines.size();
    while (at > 1 && key_in(part->lines[at - 1]).empty())
        --at;
    part->lines.insert(part->lines.begin() + ptrdiff_t(at), line);
    return true;
}

bool IniFile::remove(std::string_view section, std::string_view key)
{
    bool found = false;
    while (const auto place = find(section, key)) {
        std::vector<std::string> &lines = sections_[place->section].lines;
        lines.erase(lines.begin() + ptrdiff_t(place->line));
        found = true;
    }
    return found;
}

bool IniFile::remove_section(std::string_view section)
{
    const auto first = sections_.begin() + 1;
    const auto rest = std::remove_if(first, sections_.end(),
                                     [&](const Section &part) { return ascii::same(part.name, trimmed(section)); });
    const bool found = rest != sections_.end();
    sections_.erase(rest, sections_.end());
    return found;
}
