// Paths of the file manager, taken apart.
//
//   CFMPath path("/home/u/x.stg|a|s.dat");
//   path.Kind()               FM_COMPOUND | FM_STREAM
//   path.GetNormalizedPath()  without "." and ".."
//   path.GetParentPath()      "/home/u/x.stg|a|"
//
// fmtypes.h tells the syntax. A path is written with the separator that it came with. Paths of other systems
// ("c:\work\a.txt", "\\server\share\a.txt") keep their drive; what lies behind them is for the platform to find.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "fmtypes.h"

struct CFMPathNode {
    enum Kind { DRIVE, DIRECTORY, FILE_NAME, STORAGE, STREAM } kind;
    std::string name; // an empty drive stands for the root of a path like "/home"
};

class CFMPath {
public:
    enum Component { DRIVE, FOLDER, FILE_BASE, FILE_EXTENSION, STORAGES, STREAM_BASE, STREAM_EXTENSION, COMPONENTS };

    explicit CFMPath(std::string text);

    const std::string &Text() const { return text_; }
    // Joined in their order they give the path, but for "*", "?" and a leading "|".
    const std::string &operator[](Component component) const { return components_[component]; }
    uint32_t Kind() const { return kind_; } // FM_KIND; 0 for "?number"
    uint32_t Medium() const { return kind_ & 0xF; }
    bool IsStream() const { return kind_ & FM_STREAM; }
    bool IsStorage() const { return kind_ & FM_STORAGE; }
    uint64_t ElementNumber() const { return elementNumber_; } // after "?"

    const std::vector<CFMPathNode> &Nodes() const { return nodes_; }
    // The path up to and with the first `count` nodes; a folder or storage ends with its separator.
    std::string Written(size_t count) const;

    // From the root of the file system on. Links stay, except those that a ".." leads out of.
    std::string GetFullPath() const;
    std::string GetNormalizedPath() const;
    std::string GetParentPath() const;
    // The file, compound file or folder, as the platform knows it.
    std::string FileName() const;
    // What comes behind the file: "|a|s" of "x.stg|a|s".
    std::string InnerPath() const;

private:
    void splitFile(const std::string &part);
    void splitInner(const std::string &part);
    void buildNodes();
    void addPieces(const std::string &part, const char *separators, CFMPathNode::Kind kind);

    std::string text_, prefix_;
    std::string components_[COMPONENTS];
    uint32_t kind_ = 0;
    uint64_t elementNumber_ = 0;
    char separator_ = '/';
    std::vector<CFMPathNode> nodes_;
};

// The same text for all spellings of an element: through links, "." and "..", and without regard to case where the
// medium has none. A folder ends in "/", a storage in "|". Nothing needs to exist.
std::string ElementKey(const std::string &path);
// What an element's name in a compound storage adds to the storage's key.
std::string InnerKey(const std::string &name);
// Whether a name in a compound storage is no path: neither "a|b" nor "..".
bool IsPlainElementName(const std::string &name);
// Also true for two names of one file.
bool IsSameElement(const std::string &path, const std::string &other);
