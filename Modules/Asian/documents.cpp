#include "documents.h"

#include <algorithm>
#include <cstring>
#include <map>

#include "utf8.h"
#include "xml_text.h"
#include "zovfile.h"

namespace asian {
namespace {

// Punctuation and its form between signs that stand above each other.
const std::pair<std::string_view, std::string_view> VERTICAL_FORMS[] = {
    {"、", "︑"}, {"。", "︒"}, {"，", "︐"}, {"：", "︓"}, {"；", "︔"}, {"！", "︕"}, {"？", "︖"},
    {"…", "︙"},  {"—", "︱"},  {"（", "︵"}, {"）", "︶"}, {"「", "﹁"}, {"」", "﹂"}, {"『", "﹃"},
    {"』", "﹄"}, {"《", "︽"}, {"》", "︾"}, {"〈", "︿"}, {"〉", "﹀"}, {"【", "︻"}, {"】", "︼"}};

void set_vertical(std::string &text)
{
    for (const auto &[usual, vertical] : VERTICAL_FORMS)
        for (size_t at = 0; (at = text.find(usual, at)) != text.npos; at += vertical.size())
            text.replace(at, usual.size(), vertical);
}

void set_vertical(Zone &zone)
{
    for (Paragraph &paragraph : zone.paragraphs) {
        set_vertical(paragraph.text);
        for (TextLine &line : paragraph.lines) {
            set_vertical(line.text);
            for (Sign &sign : line.signs)
                set_vertical(sign.text);
        }
    }
}

std::string plain_text(const PageText &page)
{
    std::string text;
    for (const Zone &zone : page.zones)
        for (const Paragraph &paragraph : zone.paragraphs)
            text += paragraph.text;
    return text;
}

std::string attributes(const Place &place)
{
    return " left=\"" + std::to_string(place.left) + "\" top=\"" + std::to_string(place.top) + "\" width=\"" +
           std::to_string(place.width) + "\" height=\"" + std::to_string(place.height) + "\"";
}

std::string xml(const PageText &page, bool places)
{
    std::string text = "<page width=\"" + std::to_string(page.width) + "\" height=\"" + std::to_string(page.height) +
                       "\" resolution=\"" + std::to_string(page.resolution) + "\">\n";
    for (const Zone &zone : page.zones) {
        text += "<zone" + attributes(zone.place) + (zone.isVertical ? " direction=\"vertical\"" : "") + ">\n";
        for (const Paragraph &paragraph : zone.paragraphs) {
            text += "<paragraph>\n";
            for (const TextLine &line : paragraph.lines) {
                text += "<line" + (places ? attributes(line.place) : "") + ">";
                if (!places)
                    text += xml_text(line.text);
                else
                    for (const Sign &sign : line.signs)
                        text += "<sign" + attributes(sign.place) + " confidence=\"" + std::to_string(sign.confidence) +
                                "\">" + xml_text(sign.text) + "</sign>";
                text += "</line>\n";
            }
            text += "</paragraph>\n";
        }
        text += "</zone>\n";
    }
    return text + "</page>\n";
}

// Every UTF-16 unit as a signed number, with a question mark for programs that cannot show it.
std::string rtf_text(std::string_view text)
{
    std::string result;
    const auto unit = [&](char16_t code) { result += "\\u" + std::to_string(int16_t(code)) + "?"; };
    while (!text.empty()) {
        const char32_t code = take_character(text);
        if (code == '\\' || code == '{' || code == '}')
            (result += '\\') += char(code);
        else if (code < 0x80)
            result += char(code);
        else
            utf16_units(code, unit);
    }
    return result;
}

// A paragraph's lines run together, as the script has no blanks between them; Korean has.
std::string rtf(const PageText &page)
{
    std::string text;
    for (const Zone &zone : page.zones)
        for (const Paragraph &paragraph : zone.paragraphs) {
            for (size_t i = 0; i < paragraph.lines.size(); ++i) {
                const std::string &line = paragraph.lines[i].text;
                const bool hasBlanks = line.find(' ') != line.npos;
                text += (i > 0 && hasBlanks ? " " : "") + rtf_text(line);
            }
            text += "\\par\n";
        }
    return text;
}

struct Frame {
    std::string head, between, end;
};

Frame frame_of(Format format)
{
    switch (format) {
    case Format::XML: return {"<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<document>\n", "", "</document>\n"};
    case Format::RTF: return {"{\\rtf1\\ansi\\uc1\\deff0{\\fonttbl{\\f0 Arial Unicode MS;}}\n", "\\page\n", "}\n"};
    default: return {"", "\f", ""};
    }
}

class File {
public:
    explicit File(const char *name) : name_(name) { open(); }
    ~File() { ZovClose(handle_); }
    File(const File &) = delete;
    File &operator=(const File &) = delete;

    uint32_t size() const
    {
        uint32_t bytes = 0;
        ZovGetFileSize(handle_, &bytes);
        return bytes;
    }
    std::string read(uint32_t from, size_t count)
    {
        std::string text(count, 0);
        uint32_t done = 0;
        ZovSeek(handle_, int32_t(from), ZOV_FROM_START);
        ZovRead(handle_, text.data(), uint32_t(count), &done);
        text.resize(done);
        return text;
    }
    void write(uint32_t at, const std::string &text)
    {
        uint32_t done = 0;
        if (const ZOVERR code = ZovSeek(handle_, int32_t(at), ZOV_FROM_START))
            throw code;
        if (const ZOVERR code = ZovWrite(handle_, text.data(), uint32_t(text.size()), &done))
            throw code;
        if (done != text.size())
            throw ZOV_FILE_WRITE;
    }
    void start_anew()
    {
        ZovClose(handle_);
        handle_ = 0;
        ZovRemove(name_.c_str());
        open();
    }

private:
    void open()
    {
        if (const ZOVERR code = ZovOpen(name_.c_str(), ZOV_READ_WRITE_CREATE, &handle_))
            throw code;
    }

    const std::string name_;
    uint32_t handle_ = 0;
};

// Where the next page goes, or 0.
uint32_t end_of_pages(File &file, const Frame &frame, Format format)
{
    const uint32_t size = file.size();
    const std::string start = file.read(0, std::max<size_t>(frame.head.size(), 5));
    if (format == Format::TEXT)
        return start.starts_with("<?xml") || start.starts_with("{\\rtf") ? 0 : size;
    const size_t least = frame.head.size() + frame.end.size();
    const bool isOurs = size >= least && start == frame.head &&
                        file.read(size - uint32_t(frame.end.size()), frame.end.size()) == frame.end;
    return isOurs ? size - uint32_t(frame.end.size()) : 0;
}

} // namespace

ZOVERR add_page(const char *name, PageText page, const Look &look)
{
    if (look.verticalForm)
        for (Zone &zone : page.zones)
            if (zone.isVertical)
                set_vertical(zone);
    const std::string text = look.format == Format::XML   ? xml(page, look.places)
                             : look.format == Format::RTF ? rtf(page)
                                                          : plain_text(page);
    const Frame frame = frame_of(look.format);
    File file(name);
    const uint32_t end = end_of_pages(file, frame, look.format);
    if (end > 0) {
        file.write(end, frame.between + text + frame.end);
    } else {
        if (file.size() > 0)
            file.start_anew();
        file.write(0, frame.head + text + frame.end);
    }
    return ZOV_OK;
}

} // namespace asian
