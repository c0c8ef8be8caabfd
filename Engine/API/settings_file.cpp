// Settings in a file: what each module writes about itself, one section for each, and what it reads back.
//
// A file is written by one version and read by another, so a key that nobody knows (207) or a value that is refused
// (208) keeps no other line from being read.
#include <algorithm>
#include <cstring>
#include <iterator>
#include <string>
#include <string_view>
#include <vector>

#include "API/answers.h"
#include "API/scan_settings.h"
#include "Ground/guard.h"
#include "Ground/replace_file.h"
#include "Ground/settext.h"
#include "Ground/thread_settings.h"
#include "Ground/whole_file.h"
#include "imgapi.h"
#include "ocr.h"
#include "zovapi.h"

namespace {

enum Key : int32_t {
    FILE_NAME = 0,
    FILE_PAGE = 1,
    FILE_FORMAT = 2,
    BRIGHTNESS = 3,
    CONTRAST = 4,
    AREA = 5,
    PAPER_SIZE = 6,
    RESOLUTION = 7,
    BITS = 8,
    DROP_OUT = 10,
    DUPLEX = 11,
    ERROR_LANGUAGE = 12,
    PAPER_SOURCE = 13
};

constexpr SettingName KEYS[] = {{FILE_NAME, "Image Filename"},
                                {FILE_PAGE, "Image FilePage"},
                                {FILE_FORMAT, "Image File Format"},
                                {BRIGHTNESS, "Brightness"},
                                {CONTRAST, "Contrast"},
                                {AREA, "Scanning Area"},
                                {PAPER_SIZE, "Paper Size"},
                                {RESOLUTION, "Resolution"},
                                {BITS, "BitsPerSample"},
                                {DROP_OUT, "Drop Out Color"},
                                {DUPLEX, "Duplex"},
                                {ERROR_LANGUAGE, "Scanner Error Language"},
                                {PAPER_SOURCE, "Paper Source"}};
constexpr std::string_view UTF8_MARK = "\xEF\xBB\xBF"; // some editors put it before the first line
constexpr SettingName BRIGHTNESS_NAMES[] = {{ScanSettings::AUTOMATIC, "Auto"}};

std::string line_of(Key key, const std::string &value)
{
    const SettingName *name = std::find_if(std::begin(KEYS), std::end(KEYS), [=](auto &k) { return k.value == key; });
    return name->name + std::string(" = ") + value + "\n";
}

std::string numbers(const int32_t *values, size_t count)
{
    std::string text;
    for (size_t i = 0; i < count; ++i)
        text += (i ? "," : "") + std::to_string(values[i]);
    return text;
}

// Into a block of the program allocator, which OcrFreeSettingsBuffer frees.
ZOVERR hand_out_text(const std::string &text, char **out)
{
    if (!out)
        return ZOV_NULL_POINTER;
    *out = static_cast<char *>(ZovMemAlloc(ZOV_MEM_PLAIN, text.size() + 1));
    if (!*out)
        return ZOV_NO_MEMORY;
    std::memcpy(*out, text.c_str(), text.size() + 1);
    return ZOV_OK;
}

std::string file_section()
{
    const ThreadSettingsBlock &settings = *ZovGetThreadSettings();
    char quoted[2 * sizeof settings.fileName + 3] = "";
    SettingsTextBegin(quoted, sizeof quoted);
    SettingsTextAppendQuoted(settings.fileName);
    return line_of(FILE_NAME, quoted) + line_of(FILE_PAGE, std::to_string(settings.filePage)) +
           line_of(FILE_FORMAT, "");
}

std::string scan_section()
{
    ScanState &state = scan_state();
    std::lock_guard lock(state.mutex);
    const ScanSettings &scan = state.settings;
    const bool automatic = scan.brightness == ScanSettings::AUTOMATIC;
    return line_of(BRIGHTNESS, automatic ? "Auto" : std::to_string(scan.brightness)) +
           line_of(CONTRAST, std::to_string(scan.contrast)) + line_of(AREA, numbers(scan.area, 4)) +
           line_of(PAPER_SIZE, numbers(scan.paper, 2)) + line_of(RESOLUTION, std::to_string(scan.resolution)) +
           line_of(BITS, std::to_string(scan.bitsPerSample)) + line_of(DROP_OUT, std::to_string(scan.dropOutColor)) +
           line_of(DUPLEX, std::to_string(scan.duplex)) + line_of(ERROR_LANGUAGE, scan.errorLanguage) +
           line_of(PAPER_SOURCE, std::to_string(scan.paperSource));
}

// Reads the key of a line; an empty line has -1.
ZOVERR read_key(const char *line, int32_t &key)
{
    if (!line)
        return ZOV_NULL_POINTER;
    if (!SettingsTextLoadLine(line))
        return ZOV_NO_MEMORY;
    return SettingsTextParseKey(&key, KEYS, int32_t(std::size(KEYS))) ? ZOV_OK : ZOV_UNKNOWN_KEY;
}

std::string rest_of_line()
{
    char text[2048] = "";
    SettingsTextCopyOut(text, sizeof text);
    return text;
}

ZOVERR change_file_setting(const char *line)
{
    int32_t key = -1, number = 0;
    if (const ZOVERR code = read_key(line, key))
        return code;
    switch (key) {
    case -1:
    case FILE_FORMAT: return ZOV_OK;
    case FILE_NAME: return ZovSetImgFileName(rest_of_line().c_str()) ? ZOV_REFUSED_VALUE : ZOV_OK;
    case FILE_PAGE: return SettingsTextParseInt(&number, 0) && !ZovSetImgFilePage(number) ? ZOV_OK : ZOV_REFUSED_VALUE;
    default: return ZOV_UNKNOWN_KEY;
    }
}

// All numbers of a line, or none when one is missing.
bool take_numbers(int32_t *values, int count)
{
    int32_t read[4];
    for (int i = 0; i < count; ++i)
        if ((i && !SettingsTextExpectChar(',')) || !SettingsTextParseInt(&read[i], 0))
            return false;
    std::copy_n(read, count, values);
    return true;
}

ZOVERR change_scan_setting(const char *line)
{
    int32_t key = -1;
    if (const ZOVERR code = read_key(line, key))
        return code;
    ScanState &state = scan_state();
    std::lock_guard lock(state.mutex);
    ScanSettings &scan = state.settings;
    const auto store = [](bool read) { return read ? ZOV_OK : ZOV_REFUSED_VALUE; };
    switch (key) {
    case -1: return ZOV_OK;
    case BRIGHTNESS: return store(SettingsTextParseEnum(&scan.brightness, BRIGHTNESS_NAMES, 1));
    case CONTRAST: return store(take_numbers(&scan.contrast, 1));
    case RESOLUTION: return store(take_numbers(&scan.resolution, 1));
    case BITS: return store(take_numbers(&scan.bitsPerSample, 1));
    case DROP_OUT: return store(take_numbers(&scan.dropOutColor, 1));
    case DUPLEX: return store(take_numbers(&scan.duplex, 1));
    case PAPER_SOURCE: return store(take_numbers(&scan.paperSource, 1));
    case AREA: return store(take_numbers(scan.area, 4));
    case PAPER_SIZE: return store(take_numbers(scan.paper, 2));
    case ERROR_LANGUAGE: scan.errorLanguage = rest_of_line().substr(0, 31); return ZOV_OK;
    default: return ZOV_UNKNOWN_KEY;
    }
}

struct Section {
    const char *header;
    ZOVERR (*get)(char **);
    ZOVERR (*change)(const char *);
    ZOVERR ignored; // the module is not there
};

const Section SECTIONS[] = {
    {"[Img]", ImgGetAllSettings, [](const char *line) { return ImgChangeSetting(std::string(line).data()); }, ZOV_OK},
    {"[Imf]", ImfGetAllSettings, ImfChangeSetting, ZOV_OK},
    {"[Scan]", ScanGetAllSettings, ScanChangeSetting, ZOV_NOT_LOADED},
    {"[Ocr]", OcrGetSettings, OcrChangeSetting, ZOV_NOT_LOADED}};

std::vector<std::string> lines_of(const std::string &text)
{
    std::vector<std::string> lines;
    for (size_t at = 0; at < text.size();) {
        const size_t end = std::min(text.find('\n', at), text.size());
        lines.push_back(text.substr(at, end - at));
        while (!lines.back().empty() && lines.back().back() == '\r')
            lines.back().pop_back();
        at = end + 1;
    }
    return lines;
}

std::string settings_text()
{
    char home[251] = "";
    ZovGetHomePath(home, sizeof home);
    int32_t version = 0;
    const char *const built = ZovGetIntVer(&version);
    char versions[128];
    std::snprintf(versions, sizeof versions, "%d.%02d - %s %d", version / 100, version % 100, built, version);
    std::string text = ";\tHollbeck Stellan Development System version 12.0\n";
    text += OcrGetOmniFontEngineMode() == 7 ? ";\tAsian ENGine Settings File\n" : ";\tENGine Settings File\n";
    text += std::string(";\tZOVAPI Version = ") + versions + "\n;\tEngine binaries Path = " + home + "\n;\n";
    for (const Section &section : SECTIONS) {
        text += section.header + std::string("\n;\n");
        char *own = nullptr;
        if (section.get(&own) == ZOV_OK && own)
            for (const std::string &line : lines_of(own))
                if (!line.empty()) // one would end the loading
                    text += line + "\n";
        if (section.get == ImgGetAllSettings)
            ImgFreeSettingsBuffer();
        else
            OcrFreeSettingsBuffer(own);
        text += ";\n";
    }
    std::string ended;
    for (char c : text)
        c == '\n' ? ended += "\r\n" : ended += c;
    return ended;
}

// An empty line ends the loading where a section is to begin, and is passed over within one.
bool ends_loading(const std::vector<std::string> &lines, size_t i, bool withinSection)
{
    while (i < lines.size() && lines[i].empty())
        ++i;
    return !withinSection || i == lines.size() || lines[i][0] == '[';
}

// The first line that was refused is the last error's text, and its number the detail.
class Refusals {
public:
    void add(ZOVERR code, size_t index, const std::string &line)
    {
        if (!line_)
            text_ = line;
        line_ = line_ ? line_ : int32_t(index + 1);
        code_ = code == ZOV_UNKNOWN_KEY || !code_ ? code : code_;
    }
    ZOVERR told() const { return code_ ? ZovSetError(code_, line_, text_.c_str()) : ZOV_OK; }

private:
    ZOVERR code_ = ZOV_OK;
    int32_t line_ = 0;
    std::string text_;
};

ZOVERR load_settings(const std::string &text)
{
    const std::vector<std::string> lines = lines_of(text);
    size_t i = 0;
    while (i < lines.size() && lines[i][0] == ';')
        ++i;
    Refusals refusals;
    const Section *section = nullptr;
    for (; i < lines.size(); ++i) {
        if (lines[i].empty()) {
            if (ends_loading(lines, i, section))
                break;
            continue;
        }
        if (lines[i][0] == '[' || !section) {
            section = std::find_if(std::begin(SECTIONS), std::end(SECTIONS),
                                   [&](const Section &s) { return lines[i] == s.header; });
            if (section == std::end(SECTIONS))
                break;
            continue;
        }
        const ZOVERR code = section->change(lines[i].c_str());
        if (code && code != section->ignored)
            refusals.add(code == ZOV_UNKNOWN_KEY ? code : ZOV_REFUSED_VALUE, i, lines[i]);
    }
    BAR_ENA types{}; // the engine hears of them only now
    if (ZovGetBarTypes(types) == ZOV_OK)
        ZovSetBarTypes(types);
    return refusals.told();
}

} // namespace

ScanState &scan_state()
{
    static ScanState &state = *new ScanState;
    return state;
}

ZOVERR ImfGetAllSettings(char **text)
{
    return guarded([&] { return hand_out_text(file_section(), text); });
}

ZOVERR ScanGetAllSettings(char **text)
{
    return guarded([&] { return hand_out_text(scan_section(), text); });
}

ZOVERR ImfChangeSetting(const char *line)
{
    return ZovSetError(guarded([&] { return change_file_setting(line); }), 0, nullptr);
}

ZOVERR ScanChangeSetting(const char *line)
{
    return ZovSetError(guarded([&] { return change_scan_setting(line); }), 0, nullptr);
}

ZOVERR ZovSaveSettings(const char *file)
{
    ZovTrace(TRACE_LINE, "ZovSaveSettings(LPCSTR = %s);\n", TraceStr(file));
    if (!file)
        return ZOV_NULL_POINTER;
    return guarded([&]() -> ZOVERR {
        FileReplacement target(file);
        if (target.open())
            return ZOV_FILE_OPEN;
        if (const ZOVERR code = ZovWriteString(target.handle(), settings_text().c_str()))
            return code;
        return target.commit();
    });
}

ZOVERR ZovLoadSettings(const char *file)
{
    ZovTrace(TRACE_LINE, "ZovLoadSettings(LPCSTR = %s);\n", TraceStr(file));
    if (!file)
        return ZOV_NULL_POINTER;
    return guarded([&]() -> ZOVERR {
        std::string text;
        if (read_whole_file(file, text))
            return ZOV_FILE_OPEN;
        return load_settings(text.starts_with(UTF8_MARK) ? text.substr(UTF8_MARK.size()) : text);
    });
}
