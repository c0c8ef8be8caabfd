// A language's model file: the network that reads lines, what its codes mean, and the language's lists of words.
//
// The file is read where it lies, mostly without being copied; of the lists of words only what is looked up.
#pragma once

#include <algorithm>
#include <map>
#include <span>
#include <string>

#include "dictionary.h"
#include "network.h"

namespace reading {

// A letter, a digit, a mark: what the network can tell apart. Some are several characters, as ligatures are.
struct Sign {
    std::u32string text;
    bool isDigit = false;
    bool makesWords = true; // with its neighbours, up to a space; signs of the East may each be a word
};

// The network gives each sign one code or several in a row.
class Codes {
public:
    static constexpr int NO_SIGN = -1;

    struct Prefix {
        std::vector<int> last; // codes that complete a sign
        std::vector<int> next; // codes after which others must follow
    };

    // Null when it makes no sense.
    static std::unique_ptr<const Codes> read(std::span<const char> file, int signs);

    int count() const { return count_; }
    int longest() const { return longest_; }
    // Null for what no sign begins with.
    const Prefix *after(std::span<const int> codes) const;
    int sign_of(std::span<const int> codes) const;

private:
    struct Less {
        using is_transparent = void;
        bool operator()(std::span<const int> a, std::span<const int> b) const
        {
            return std::lexicographical_compare(a.begin(), a.end(), b.begin(), b.end());
        }
    };

    int count_ = 0, longest_ = 0;
    Prefix first_;
    std::vector<int> signOfCode_; // of a single code
    std::map<std::vector<int>, Prefix, Less> prefixes_;
    std::map<std::vector<int>, int, Less> signs_;
};

struct Model {
    static constexpr int SPACE = 0; // the first sign

    // Null for a file of a kind that is not known here. The bytes must stay as long as the model.
    static std::shared_ptr<const Model> read(std::span<const char> file);

    std::shared_ptr<const Network> network;
    std::unique_ptr<const Codes> codes;
    int noCode; // what the network says between signs
    std::vector<Sign> signs;
    bool hasSpaces; // between the words of the language
    WordLists words;
};

} // namespace reading
