// Who reads a picture.
//
// There are two kinds of readers: networks that see a line as a whole, and the recognition library's older one, which
// compares single letters with shapes. They err in different places. A module may bring a reader of its own.
//
// A Picture is a piece of the page with nothing on it but the blobs to be read. Reader reads one; the models
// are loaded once and stay.
#pragma once

#include <array>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "lines/line_shape.h"
#include "lines/shades.h"
#include "pix.h"
#include "zovtypes.h"

namespace reading {

class Picture {
public:
    // Black blobs. There is a white rim around the area.
    Picture(const Box &area, const Ink &ink, std::span<const uint32_t> blobs);
    // Shades of grey, made as large as the page, which is `enlarged` against them: small letters read better so.
    Picture(const ShadedText &text, float enlarged);
    ~Picture();
    Picture(const Picture &) = delete;
    Picture &operator=(const Picture &) = delete;

    Pix *pix() const { return pix_; }
    int left() const { return left_; }
    int top() const { return top_; }
    // Of a picture that holds one.
    void set_line(const LineShape &line) { line_ = line; }
    const LineShape &line() const { return line_; }

private:
    Picture(const Box &area, int depth);

    Pix *pix_;
    int left_, top_;
    LineShape line_;
};

// What the library says of a character. Its box is rough: the letter lies there, but its edges do not.
struct Character {
    char32_t code;
    Box rough;
    float confidence; // 0 to 100
    bool startsWord;
    std::array<char32_t, 2> others{}; // what else it may be, the likelier first; 0 nothing
    bool known = true;                // its word, or number, is in a list, as far as there is one
    int seen = 0;                     // where a network had seen all of it: the right edge of a Korean sign
    bool mayStartWord = false;        // its word is in no list, but makes several that are: the second s in "assoon"
};

using CharacterLine = std::vector<Character>;

inline bool is_small(char32_t code) { return code >= U'a' && code <= U'z'; }
inline bool is_digit(char32_t code) { return code >= U'0' && code <= U'9'; }

struct ReadingMode {
    std::string languages = "eng"; // names of models, joined by +
    std::string allowed;           // characters in UTF-8, empty: all
    int resolution = 300;
    bool singleLetter = false; // the picture holds one large letter
    float scale = 1;           // read at this size: 2, or a fraction
    float blur = 0;            // first, by so many pixels
    bool others = false;       // also tell what else the characters may be, which takes a third longer
    bool hasty = false;        // shapes: poor print in half the time, with fewer letters right

    bool operator==(const ReadingMode &) const = default;
};

using StopTest = std::function<bool()>;

// What the road from a zone to its letters must know of a kind of reader.
struct Manner {
    int32_t engine;   // recognition module that the letters name
    int linesPerBand; // fewer read worse, more keep threads waiting
    bool loadsAhead;  // before there is a page; else with a thread's first piece of one
    bool linesAlone;  // sees each line by itself
    bool greys;       // reads shades of grey better than black and white
    // A letter has no doubt from this confidence on, and so much more for each per cent below.
    float sure, doubtPerCent;
};

inline constexpr Manner NETWORKS{RM_KEL, 6, true, true, true, 99.6f, 25};
// Shapes are learnt from line to line. Below 70 per cent one letter in three is wrong, above 88 one in a hundred and
// fifty, however sure the reader says it is.
inline constexpr Manner SHAPES{RM_MTX, 12, false, false, false, 88, 3.5f};

// Thrown when the models for a page's languages cannot be loaded.
struct NoModel {};

class Reader {
public:
    virtual ~Reader() = default;
    // False when the models cannot be loaded.
    virtual bool start(const std::string &languages) = 0;
    // Whether the models that were loaded have learnt this character.
    virtual bool knows(char32_t) const { return true; }
    // Lines from top to bottom, in page coordinates. Loads the models when it has others. Ends early, with what it has,
    // when stop() says so.
    virtual std::vector<CharacterLine> read(const Picture &picture, const ReadingMode &mode, const StopTest &stop) = 0;
    // The same of each picture. Some readers take less time for all together than one by one.
    virtual std::vector<std::vector<CharacterLine>> read_all(std::span<const Picture *const> pictures,
                                                             const ReadingMode &mode, const StopTest &stop);
};

using MakeReader = std::function<std::unique_ptr<Reader>()>;
std::unique_ptr<Reader> network_reader();
std::unique_ptr<Reader> shape_reader(); // in Library

} // namespace reading
