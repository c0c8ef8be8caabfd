// Parameters from text files, from arguments and from the registry.
//
// A line written has the name, the value and a comment that names the type: what read_thresholds() cuts off again.
#include <cstring>
#include <new>
#include <set>
#include <string>
#include <string_view>

#include "Base/registry.h"
#include "Base/value_text.h"
#include "Ground/whole_file.h"
#include "Platform/library.h"
#include "qvkit/baselib.h"

namespace {

using value_text::BLANKS;

// ---- reading ----

struct Line {
    std::string name;
    bool watched = false, hasValue = false;
    std::string value;
};

std::string_view without_blanks(std::string_view text)
{
    text.remove_prefix(std::min(text.find_first_not_of(BLANKS), text.size()));
    return text.substr(0, text.find_last_not_of(BLANKS) + 1);
}

// Moves behind the character when the text begins with it.
bool take(std::string_view &text, char wanted)
{
    if (!text.starts_with(wanted))
        return false;
    text = without_blanks(text.substr(1));
    return true;
}

// Up to a comment; npos when a quote is not closed.
size_t value_end(std::string_view text)
{
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] == ';' || text[i] == '#')
            return i;
        if (text[i] == '\\' && i + 1 < text.size() && value_text::one_of(text[i + 1], ";#\""))
            ++i;
        else if (text[i] == '"' && (i = text.find('"', i + 1)) == text.npos)
            return i;
    }
    return text.size();
}

// False when a quote is not closed.
bool parse(std::string_view text, Line &line)
{
    text = without_blanks(text);
    const size_t end = std::min(text.find_first_of(" \t\n=*"), text.size());
    line.name = text.substr(0, end);
    text = without_blanks(text.substr(end));
    line.watched = take(text, '*');
    line.hasValue = take(text, '=');
    const size_t length = value_end(text);
    if (length == text.npos)
        return false;
    line.value = without_blanks(text.substr(0, length));
    line.hasValue |= !line.value.empty();
    return true;
}

bool set(ARRAY_LIST_THRESHOLD &list, const char *value) { return list.add_value(value); }
template <class Parameter>
bool set(Parameter &parameter, const char *value)
{
    return parameter.set_value(value);
}

enum Found { NO, REFUSED, DONE };

template <class Parameter>
Found apply(const Line &line)
{
    Parameter *const parameter = line.name.empty() ? nullptr : Parameter::find_by_name(line.name.c_str());
    if (!parameter)
        return NO;
    if (!set(*parameter, line.hasValue ? line.value.c_str() : nullptr))
        return REFUSED;
    parameter->watch() = line.watched;
    return DONE;
}

bool apply(const Line &line, bool strict)
{
    Found found = apply<INT_THRESHOLD>(line);
    for (const auto next : {&apply<FLOAT_THRESHOLD>, &apply<ARRAY_THRESHOLD>, &apply<ARRAY_LIST_THRESHOLD>})
        if (found == NO)
            found = next(line);
    return found == DONE || (found == NO && !strict);
}

// ---- writing ----

class Writer {
public:
    Writer(bool onlyChanged, int which) : onlyChanged_(onlyChanged), which_(which) {}

    template <class Parameter>
    void add(Parameter *parameter)
    {
        const bool isWanted = which_ == -1 ? !parameter->is_global() : which_ != 1 || parameter->is_global();
        if (!isWanted || !parameter->get_name())
            return;
        if (onlyChanged_ && parameter->match_default()) {
            if (parameter->watch())
                text += parameter->get_name() + std::string("*\n");
            return;
        }
        add_type(parameter->get_type(false));
        add_values(*parameter);
    }

    std::string text;

private:
    void add_type(const char *name)
    {
        const THRESHOLD_TYPE *const type = name ? THRESHOLD_TYPE::find_by_name(name) : nullptr;
        if (type && types_.insert(type).second)
            text += std::string("# def ") + type->get_name() + "\t" + type->get_definition() + "\n";
    }

    template <class Parameter>
    void add_line(Parameter &parameter, const std::string &value)
    {
        text += parameter.get_name() + std::string(parameter.watch() ? "*" : "") + "\t" + value + "\t";
        if (const char *type = parameter.get_type(false))
            text += std::string("# ") + type + " ";
        if (const char *comment = parameter.get_comment())
            text += std::string("# ") + comment;
        text += "\n";
    }

    static std::string owned(char *value)
    {
        if (value == STR_SMALL_MEMORY) // is no value
            throw std::bad_alloc();
        const std::string copy = value ? value : "";
        free_value(value);
        return copy;
    }

    template <class Parameter>
    void add_values(Parameter &parameter)
    {
        add_line(parameter, owned(parameter.get_value()));
    }
    void add_values(ARRAY_LIST_THRESHOLD &list)
    {
        ARRAY_IT each(list.operator&());
        const int count = list.operator&()->size();
        if (count == 0)
            add_line(list, "="); // empties the list when it is read
        for (int i = 0; i < count; ++i, each.next())
            add_line(list, owned(each.get_value()));
    }

    const bool onlyChanged_;
    const int which_;
    std::set<const THRESHOLD_TYPE *> types_;
};

thread_local Writer *writer; // global_call takes plain functions

template <class Parameter>
void write(Parameter *parameter)
{
    writer->add(parameter);
}

// ---- arguments ----

void report(const char *text, int line)
{
    global_log.logger("%s", text);
    global_log.log_action(-1, LOG_ERROR, __FILE__, line);
}
#define REPORT(text) report((text).c_str(), __LINE__)

intptr_t read_file_somewhere(const std::string &name)
{
    const std::string folder = platform::program_folder();
    intptr_t answer = -1;
    for (const std::string &place : {name, folder + name, folder + "configs/" + name})
        if (answer == -1)
            answer = read_thresholds(place.c_str(), false);
    return answer;
}

} // namespace

intptr_t read_thresholds(const char *path, bool strict)
{
    thread_local std::string refused;
    std::string text;
    if (!path || read_whole_file(path, text) != ZOV_OK)
        return -1;
    for (std::string_view rest = text; !rest.empty();) {
        std::string_view line = rest.substr(0, rest.find('\n'));
        rest.remove_prefix(std::min(line.size() + 1, rest.size()));
        if (line.ends_with('\r'))
            line.remove_suffix(1);
        const std::string_view content = without_blanks(line);
        Line parsed;
        if (content.empty() || content.starts_with(';') || content.starts_with('#'))
            continue;
        if (!parse(content, parsed) || !apply(parsed, strict)) {
            refused = line;
            return reinterpret_cast<intptr_t>(refused.c_str());
        }
    }
    return 0;
}

intptr_t read_settings(const char *path)
{
    default_settings();
    return read_thresholds(path, true);
}

int write_thresholds(const char *path, bool only_changed, int which)
{
    Writer gathered(only_changed, which);
    writer = &gathered;
    INT_THRESHOLD::global_call(write);
    FLOAT_THRESHOLD::global_call(write);
    ARRAY_THRESHOLD::global_call(write);
    ARRAY_LIST_THRESHOLD::global_call(write);
    return path && write_whole_file(path, gathered.text) == ZOV_OK ? 0 : -1;
}

int write_settings(const char *path, bool only_changed) { return write_thresholds(path, only_changed, 1); }

int read_configs(int count, const char *const *arguments)
{
    for (int i = 0; i < count; ++i) {
        const std::string argument = arguments[i];
        if (const size_t equals = argument.find('='); equals != argument.npos) {
            if (equals == 0 || !set_value(arguments[i], arguments[i] + equals + 1, unsigned(equals)))
                REPORT("[" + argument + "] failed\n");
            continue;
        }
        const intptr_t answer = read_file_somewhere(argument);
        if (answer == -1)
            REPORT("Failed to read config file " + argument + "\n");
        if (answer)
            REPORT("Failed to parse config file " + argument + " at [" + reinterpret_cast<const char *>(answer) +
                   "]\n");
    }
    return 0;
}

int read_configs_from_registry(const char *key)
{
    for (const registry::Hive hive : {registry::MACHINE, registry::USER}) {
        if (!registry::has_key(hive, key))
            break;
        for (const auto &[name, data] : registry::values(hive, key)) {
            const auto *text = std::get_if<std::string>(&data);
            if (!text)
                REPORT("Failed to set value from registry [" + name + "]: invalid data type\n");
            else if (!set_value(name.c_str(), text->c_str(), 0))
                REPORT("Failed to set value from registry [" + name + "=" + *text + "]\n");
        }
    }
    return 0;
}
