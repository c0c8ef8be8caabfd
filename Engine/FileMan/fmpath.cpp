// Taking paths apart, and writing them again.
#include "FileMan/fmpath.h"

#include <algorithm>
#include <cstdlib>

#include "FileMan/Compound/cfb.h"
#include "FileMan/names.h"
#include "Platform/ascii.h"
#include "Platform/files.h"
#include "Platform/folders.h"

namespace {

constexpr char SEPARATORS[] = "/\\";

bool is_dots(const std::string &name) { return name == "." || name == ".."; }

// "a.tar.gz" becomes "a.tar" and ".gz"; a dot in front belongs to the name.
void split_name(const std::string &name, std::string &base, std::string &extension)
{
    const size_t dot = name.rfind('.');
    const size_t end = dot == 0 || dot == std::string::npos ? name.size() : dot;
    base = name.substr(0, end);
    extension = name.substr(end);
}

std::string folded(std::string text)
{
    std::transform(text.begin(), text.end(), text.begin(), ascii::lower);
    return text;
}

} // namespace

CFMPath::CFMPath(std::string text) : text_(std::move(text))
{
    const char first = text_.empty() ? 0 : text_[0];
    if (first == '*') {
        prefix_ = "*";
        splitInner(text_.substr(1));
        kind_ = FM_MEMORY | (components_[STREAM_BASE].empty() ? FM_STORAGE : FM_STREAM);
        return;
    }
    if (first == '?') {
        prefix_ = "?";
        elementNumber_ = std::strtoull(text_.c_str() + 1, nullptr, 10);
        return;
    }
    if (first == '|')
        prefix_ = "|";
    const std::string rest = text_.substr(prefix_.size());
    const size_t bar = std::min(rest.find('|'), rest.size());
    splitFile(rest.substr(0, bar));
    if (bar == rest.size()) {
        kind_ = FM_PLAIN | (components_[FILE_BASE].empty() ? FM_STORAGE : FM_STREAM);
    } else {
        splitInner(rest.substr(bar));
        kind_ = FM_COMPOUND | (components_[STREAM_BASE].empty() ? FM_STORAGE : FM_STREAM);
    }
    buildNodes();
}

void CFMPath::splitFile(const std::string &part)
{
    size_t drive = 0;
    if (part.compare(0, 2, "\\\\") == 0)
        drive = std::min(part.find('\\', 2), part.size());
    else if (part.size() > 1 && part[1] == ':')
        drive = 2;
    size_t name = part.find_last_of(SEPARATORS) + 1;
    name = std::max(name, drive);
    if (is_dots(part.substr(name)))
        name = part.size();
    components_[DRIVE] = part.substr(0, drive);
    components_[FOLDER] = part.substr(drive, name - drive);
    split_name(part.substr(name), components_[FILE_BASE], components_[FILE_EXTENSION]);
    if (const size_t first = part.find_first_of(SEPARATORS); first != std::string::npos)
        separator_ = part[first];
    else if (drive)
        separator_ = '\\';
}

void CFMPath::splitInner(const std::string &part)
{
    size_t name = part.rfind('|') + 1;
    if (is_dots(part.substr(name)))
        name = part.size();
    components_[STORAGES] = part.substr(0, name);
    split_name(part.substr(name), components_[STREAM_BASE], components_[STREAM_EXTENSION]);
}

void CFMPath::buildNodes()
{
    const std::string &folder = components_[FOLDER];
    const bool isRooted = !folder.empty() && (folder[0] == '/' || folder[0] == '\\');
    if (!components_[DRIVE].empty() || isRooted)
        nodes_.push_back({CFMPathNode::DRIVE, components_[DRIVE]});
    addPieces(folder, SEPARATORS, CFMPathNode::DIRECTORY);
    if (!components_[FILE_BASE].empty())
        nodes_.push_back({CFMPathNode::FILE_NAME, components_[FILE_BASE] + components_[FILE_EXTENSION]});
    addPieces(components_[STORAGES], "|", CFMPathNode::STORAGE);
    if (!components_[STREAM_BASE].empty())
        nodes_.push_back({CFMPathNode::STREAM, components_[STREAM_BASE] + components_[STREAM_EXTENSION]});
}

// ".." takes the piece before it away. Nothing lies above "/" and above a compound file's root; of a relative path it
// stays, and a drive with a letter gives way.
void CFMPath::addPieces(const std::string &part, const char *separators, CFMPathNode::Kind kind)
{
    for (size_t start = 0; start < part.size();) {
        const size_t end = std::min(part.find_first_of(separators, start), part.size());
        const std::string piece = part.substr(start, end - start);
        start = end + 1;
        if (piece.empty() || piece == ".")
            continue;
        if (piece != ".." || nodes_.empty() || nodes_.back().name == "..")
            nodes_.push_back({kind, piece});
        else if (!nodes_.back().name.empty() && nodes_.back().kind != CFMPathNode::FILE_NAME)
            nodes_.pop_back();
    }
}

std::string CFMPath::Written(size_t count) const
{
    std::string written;
    for (size_t i = 0; i < count; ++i) {
        const CFMPathNode &node = nodes_[i];
        if (node.kind == CFMPathNode::DRIVE)
            written += prefix_;
        written += node.name;
        if (node.kind == CFMPathNode::DRIVE || node.kind == CFMPathNode::DIRECTORY)
            written += separator_;
        else if (node.kind == CFMPathNode::STORAGE || (node.kind == CFMPathNode::FILE_NAME && Medium() == FM_COMPOUND))
            written += '|';
    }
    return written;
}

std::string CFMPath::GetFullPath() const
{
    if (Medium() == FM_MEMORY || kind_ == 0 || !components_[DRIVE].empty())
        return text_;
    std::string file = components_[FOLDER] + components_[FILE_BASE] + components_[FILE_EXTENSION];
    std::replace(file.begin(), file.end(), '\\', '/');
    return prefix_ + platform::full_path(file) + InnerPath();
}

std::string CFMPath::GetNormalizedPath() const { return Medium() == FM_MEMORY ? text_ : Written(nodes_.size()); }
std::string CFMPath::GetParentPath() const { return Written(nodes_.empty() ? 0 : nodes_.size() - 1); }

std::string CFMPath::FileName() const
{
    const std::string file =
        components_[DRIVE] + components_[FOLDER] + components_[FILE_BASE] + components_[FILE_EXTENSION];
    return file.find('\\') == std::string::npos ? file : platform::existing_name(file);
}

std::string CFMPath::InnerPath() const
{
    return components_[STORAGES] + components_[STREAM_BASE] + components_[STREAM_EXTENSION];
}

std::string ElementKey(const std::string &text)
{
    const CFMPath path(text);
    if (path.Medium() == FM_MEMORY || path.Kind() == 0)
        return folded(text);
    const std::string file = platform::real_path(path.FileName());
    if (path.Medium() == FM_PLAIN)
        return file;
    std::string inner = "|";
    bool isInside = false;
    for (const CFMPathNode &node : path.Nodes()) {
        if (isInside)
            inner += InnerKey(node.name) + (node.kind == CFMPathNode::STORAGE ? "|" : "");
        isInside = isInside || node.kind == CFMPathNode::FILE_NAME;
    }
    return file + inner;
}

std::string InnerKey(const std::string &name) { return WideToAnsi(cfb::capitals(AnsiToWide(name))); }

bool IsPlainElementName(const std::string &name)
{
    return !name.empty() && !is_dots(name) && name.find('|') == std::string::npos;
}

bool IsSameElement(const std::string &one, const std::string &two)
{
    const std::string key = ElementKey(one), other = ElementKey(two);
    if (key == other)
        return true;
    const size_t inner = std::min(key.find('|'), key.size()), otherInner = std::min(other.find('|'), other.size());
    return key[0] == '/' && other[0] == '/' && key.substr(inner) == other.substr(otherInner) &&
           platform::is_same_file(key.substr(0, inner), other.substr(0, otherInner));
}
