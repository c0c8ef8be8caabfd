// The picture goes in as a bitmap, and the program's list of letters comes back: for each line a heading, then a line for
// each letter with its box, the number of guesses and the guesses, the best first:
//
//   line 1 chars 42 height 21
//    36  92 19 24; 1, 'T'0
//
// A blank is a letter too. A letter without a guess is one that could not be read.
#include "program_reader.h"

#include <charconv>
#include <leptonica/allheaders.h>
#include <stdexcept>
#include <string_view>
#include <unistd.h>

#include "child_process.h"
#include "utf8.h"

namespace glimmrok {
namespace {

using namespace reading;

constexpr const char *PROGRAM_PATH = "/usr/bin/ocrad";
constexpr char32_t UNREAD = 0xFFFD;

std::string bitmap_of(const Pix *picture)
{
    Pix *pix = const_cast<Pix *>(picture);
    const int width = pixGetWidth(pix), height = pixGetHeight(pix), bytesPerLine = (width + 7) / 8;
    std::string file = "P4\n" + std::to_string(width) + " " + std::to_string(height) + "\n";
    const size_t header = file.size();
    file.resize(header + size_t(bytesPerLine) * size_t(height));
    char *out = file.data() + header;
    for (int y = 0; y < height; ++y) {
        const uint32_t *line = pixGetData(pix) + size_t(y) * size_t(pixGetWpl(pix));
        for (int i = 0; i < bytesPerLine; ++i)
            *out++ = char(line[i / 4] >> (24 - 8 * (i % 4)));
    }
    return file;
}

// Takes the next number out of the text.
int take_number(std::string_view &text)
{
    text.remove_prefix(std::min(text.size(), text.find_first_of("0123456789")));
    int number = 0;
    text.remove_prefix(size_t(std::from_chars(text.data(), text.data() + text.size(), number).ptr - text.data()));
    return number;
}

// Latin letters of up to two bytes; the program knows no others.
char32_t first_guess(std::string_view guesses)
{
    const size_t quote = guesses.find('\'');
    if (quote == std::string_view::npos || quote + 2 >= guesses.size())
        return UNREAD;
    guesses.remove_prefix(quote + 1);
    const char32_t guess = take_character(guesses);
    return guess < 0x800 ? guess : UNREAD;
}

std::vector<CharacterLine> lines_of(std::string_view list, const Picture &picture)
{
    constexpr float SURE = 80, UNSURE = 70; // a second guess hardly makes the first one worse
    std::vector<CharacterLine> lines;
    bool startsWord = true;
    while (!list.empty()) {
        const size_t end = std::min(list.size(), list.find('\n'));
        std::string_view row = list.substr(0, end);
        list.remove_prefix(std::min(list.size(), end + 1));
        if (row.starts_with("line ")) {
            lines.emplace_back();
            startsWord = true;
        }
        const size_t guesses = row.find(';');
        if (lines.empty() || row.empty() || guesses == std::string_view::npos)
            continue;
        reading::Box box;
        box.left = picture.left() + take_number(row);
        box.top = picture.top() + take_number(row);
        box.right = box.left + take_number(row);
        box.bottom = box.top + take_number(row);
        const int count = take_number(row);
        const char32_t code = count > 0 ? first_guess(row) : UNREAD;
        if (code != ' ')
            lines.back().push_back({code, box, count == 1 ? SURE : count > 1 ? UNSURE : 0.0f, startsWord});
        startsWord = code == ' ';
    }
    std::erase_if(lines, [](const CharacterLine &line) { return line.empty(); });
    return lines;
}

class ProgramReader : public Reader {
public:
    bool start(const std::string &) override { return has_program(); }

    // A program that was killed has read nothing: half a text would look like one with gaps.
    std::vector<CharacterLine> read(const Picture &picture, const ReadingMode &mode, const StopTest &stop) override
    {
        child_process::Program program{PROGRAM_PATH, {"-F", "utf8", "-x", "-", "-f", "-o", "/dev/null"}, {}, {}, {}, 0};
        const bool letters = mode.allowed.empty() || mode.allowed.find_first_of("aA") != std::string::npos;
        if (!letters)
            program.arguments.insert(program.arguments.end(), {"-e", "numbers"});
        program.arguments.push_back("-");
        const auto outcome =
            child_process::run_program(program, bitmap_of(picture.pix()), {}, [&stop] { return !stop(); });
        using Outcome = child_process::Outcome;
        if (outcome.end == Outcome::STOPPED)
            return {};
        if ((outcome.end != Outcome::EXITED || outcome.code != 0) && outcome.end != Outcome::UNKNOWN)
            throw std::runtime_error("the program failed");
        return lines_of(outcome.output, picture);
    }
};

} // namespace

bool has_program() { return access(PROGRAM_PATH, X_OK) == 0; }

std::unique_ptr<Reader> program_reader() { return std::make_unique<ProgramReader>(); }

} // namespace glimmrok
