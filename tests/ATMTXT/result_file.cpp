/*
 * Turns the bytes of a result file into pages, zones, paragraphs, lines and letters, and stops
 * with an exception at the first thing that breaks the expected form. One Parser walks the bytes
 * once, from pages() down to letter(), and each method leaves the position just behind what it
 * read. Looking at the next tag moves nothing, so a method can choose its branch first and read
 * afterwards. The style and size in force are shared too, and every letter kept in a line is
 * checked against them.
 */
#include "result_file.h"

#include <stdexcept>
#include <utility>

namespace result_file {
namespace {

enum { ESC = 0x1B, FS = 0x1C, GS = 0x1D, RS = 0x1E, US = 0x1F };
enum { SIZE = 30, STYLE = 29, SPACES = 10, CODE = 12, LANGUAGE = 32 }; // places in a letter
constexpr int SPACE = 0x2020, HYPHEN = 0x202D, GRAPHIC = 2, TABLE = 1;

class Parser {
public:
    explicit Parser(const std::string &bytes) : bytes_(bytes) {}

    std::vector<Page> pages()
    {
        std::vector<Page> pages;
        // Bytes behind the last page are read as another page and so refused; an empty file gives
        // no pages.
        while (at_ < bytes_.size())
            pages.push_back(page());
        return pages;
    }

private:
    // Only a reference: the string must outlive the parser.
    const std::string &bytes_;
    size_t at_ = 0;
    bool bold_ = false, italic_ = false, underlined_ = false;
    int size_ = 0;

    // The position told is where reading has got to, which lies behind a record that was read
    // before its check.
    void expect(bool holds, const std::string &what) const
    {
        if (!holds)
            throw std::runtime_error("at byte " + std::to_string(at_) + ": " + what);
    }

    unsigned char byte()
    {
        expect(at_ < bytes_.size(), "the file ends too early");
        return static_cast<unsigned char>(bytes_[at_++]);
    }

    // The tag that comes next; "letter" for a bare letter.
    std::string next() const
    {
        expect(at_ < bytes_.size(), "the file ends too early");
        if (bytes_[at_] == FS)
            return "letter";
        expect(at_ + 5 <= bytes_.size() && bytes_[at_] == ESC && bytes_[at_ + 1] == GS, "a record begins here");
        return bytes_.substr(at_ + 2, 3);
    }

    // US ends a field rather than separating two: 1 US 2 US RS gives two fields, 1 US 2 RS is
    // refused.
    std::vector<std::string> fields(const std::string &tag)
    {
        expect(next() == tag, tag + " comes here, not " + next());
        at_ += 5;
        std::vector<std::string> fields;
        std::string field;
        for (unsigned char c = byte(); c != RS; c = byte()) {
            if (c == US)
                fields.push_back(std::exchange(field, ""));
            else
                field += char(c);
        }
        expect(field.empty(), "the last field has no end");
        return fields;
    }

    // A count of 0 accepts any number of fields.
    std::vector<int> numbers(const std::string &tag, size_t count = 0)
    {
        std::vector<int> numbers;
        for (const std::string &field : fields(tag)) {
            size_t used = 0;
            numbers.push_back(std::stoi(field, &used));
            // std::stoi stops quietly at the first character that does not fit: "12x" gives 12
            // with two characters used of three.
            expect(used == field.size(), "a number");
        }
        expect(!count || numbers.size() == count, "wrong number of fields in " + tag);
        return numbers;
    }

    // Moves on only if the tag matches, so it can serve as a condition for a loop or a branch.
    bool take(const std::string &tag)
    {
        if (next() != tag)
            return false;
        expect(fields(tag).empty(), tag + " has no fields");
        return true;
    }

    Page page()
    {
        Page page{fields("PDT"), {}};
        expect(page.header.size() == 20 && page.header[0] == "6.0", "page header");
        while (next() == "APO")
            page.zones.push_back(zone());
        expect(std::stoul(page.header[18]) == page.zones.size(), "number of zones");
        expect(take("EOP"), "end of the page");
        return page;
    }

    Zone zone()
    {
        Zone zone;
        zone.header = numbers("APO", 10);
        // Nothing carries over from the zone before: a style or size that goes on must be
        // announced again.
        bold_ = italic_ = underlined_ = false;
        size_ = 0;
        // A table zone with BNP goes to the paragraph branch below; a graphic zone takes neither
        // branch.
        if (zone.header[0] == TABLE && next() != "BNP") { // it is there when the page has no text at all
            table(zone);
        } else if (zone.header[0] != GRAPHIC) {
            while (next() == "BNP")
                zone.paragraphs.push_back(paragraph());
        }
        return zone;
    }

    Paragraph paragraph()
    {
        Paragraph paragraph;
        paragraph.layout = numbers("BNP", 6);
        if (next() == "SFS") { // a zone without text
            expect(numbers("SFS") == std::vector<int>{10}, "size of an empty zone");
            paragraph.font = numbers("SFF", 3);
            expect(take("HNL"), "end of an empty zone");
            return paragraph;
        }
        paragraph.font = numbers("SFF", 3);
        if (next() == "SFF") { // a page without text
            expect(numbers("SFF") == std::vector<int>{1, 1, -1} && numbers("SFS") == std::vector<int>{10} &&
                       take("HNL"),
                   "a zone of an empty page");
            return paragraph;
        }
        // SNL stands between two lines of a paragraph, HNL behind the last one.
        do {
            paragraph.lines.push_back({letters(true), {}});
            expect(!paragraph.lines.back().letters.empty(), "a line has letters");
        } while (take("SNL"));
        expect(take("HNL"), "end of the paragraph");
        return paragraph;
    }

    void table(Zone &zone)
    {
        expect(numbers("SFF") == std::vector<int>{1, 1, -1}, "font of a table");
        expect(numbers("SFS") == std::vector<int>{10}, "size of a table"); // the first letter announces its own
        while (next() == "CEL") {
            const std::vector<int> row = numbers("CEL");
            // The number of cells, one more value, then a width for each cell: three cells make
            // five numbers. At least one cell is required.
            expect(row.size() > 2 && row.size() == size_t(row[0]) + 2, "widths of the cells");
            expect(numbers("CRL").size() == size_t(row[0]), "lines around the cells");
            zone.rows.push_back({row[1], {}});
            for (int i = 0; i < row[0]; ++i) {
                zone.rows.back().cells.push_back({row[size_t(i) + 2], cell()});
                // Three cells end with NEC, NEC and NCR.
                expect(take(i + 1 < row[0] ? "NEC" : "NCR"), "end of a cell");
            }
        }
    }

    std::vector<Paragraph> cell()
    {
        std::vector<Paragraph> paragraphs;
        // NTB at the very start marks an empty cell; behind SFF it is the tab stop of a line.
        if (next() == "NTB") { // an empty cell
            numbers("NTB", 3);
            return paragraphs;
        }
        while (next() == "SFF") {
            Paragraph paragraph;
            paragraph.font = numbers("SFF", 3);
            do {
                Line line;
                if (next() == "NTB") {
                    line.tab = numbers("NTB", 3);
                    expect(line.tab[0] == 1 && line.tab[2] < 4, "one tab stop");
                    line.tab.erase(line.tab.begin());
                }
                line.letters = letters(false);
                paragraph.lines.push_back(line);
            } while (take("HNL"));
            // HNL only separates lines here, so the last line has none, unlike in paragraph().
            paragraphs.push_back(paragraph);
        }
        return paragraphs;
    }

    // Letters of a line, with what is announced before each of them.
    std::vector<Letter> letters(bool mayDivide)
    {
        std::vector<Letter> line;
        for (;;) {
            bool space = false;
            // The FS comes before the letter's bytes, so its code lies at at_ + 13 and at_ + 14,
            // and both must exist.
            if (next() == "letter" && at_ + 14 < bytes_.size() && bytes_.substr(at_ + 1 + CODE, 2) == "  ") {
                // The space is checked but not kept; the letter behind it tells of it in its
                // SPACES byte.
                const Letter blank = letter();
                expect(!line.empty(), "a line begins with a letter");
                for (int i = 0; i < 36; ++i)
                    expect(blank.bytes[size_t(i)] == (i == CODE || i == CODE + 1 ? 0x20
                                                      : i >= LANGUAGE            ? line.back().bytes[size_t(i)]
                                                                                 : 0),
                           "a space holds its code and the languages before it");
                space = true;
            }
            // With || the first switch found would hide the others: a letter that turns both bold
            // and italic needs both records taken.
            const bool announced = switch_style("BBT", "EBT", bold_) | switch_style("ITO", "ITF", italic_) |
                                   switch_style("BUL", "EUL", underlined_) | announce_size();
            const bool divides = next() == "SHL";
            // Only the tag is skipped, because this record wraps a whole letter, whose bytes may
            // equal US or RS and would mislead fields().
            if (divides)
                at_ += 5;
            else if (next() != "letter") {
                expect(!space && !announced, "a letter follows");
                return line;
            }
            line.push_back(letter());
            Letter &last = line.back();
            last.divides = divides;
            const int style = last.bytes[STYLE];
            // A style byte of 0x0A, for example, needs bold and italic on and underlining off.
            expect(bold_ == bool(style & 0x08) && italic_ == bool(style & 0x02) && underlined_ == bool(style & 0x80),
                   "the letter's style was announced");
            expect(size_ == last.bytes[SIZE], "the letter's size was announced");
            // The first letter of a line never has a space record, whatever its SPACES byte holds.
            expect(space == (line.size() > 1 && last.bytes[SPACES]), "a space where the letter has one before it");
            if (divides) {
                // The order matters: US and RS, which close the record, are read here behind the
                // letter.
                expect(mayDivide && last.word(CODE) == HYPHEN && byte() == US && byte() == RS, "a dividing hyphen");
                expect(next() == "SNL" || next() == "HNL", "a dividing hyphen ends its line");
            }
        }
    }

    Letter letter()
    {
        expect(byte() == FS, "a letter");
        Letter letter{};
        for (unsigned char &b : letter.bytes)
            b = byte();
        return letter;
    }

    // Looks only for the tag that would change the state. A second BBT while bold is on stays
    // unread, and the parser then fails on it.
    bool switch_style(const char *on, const char *off, bool &state)
    {
        if (!take(state ? off : on))
            return false;
        state = !state;
        return true;
    }

    // The size is 0 when a zone begins, so the first letter of any other size needs an SFS.
    bool announce_size()
    {
        if (next() != "SFS")
            return false;
        const int size = numbers("SFS", 1)[0];
        expect(size != size_, "a size is announced when it changes");
        size_ = size;
        return true;
    }
};

} // namespace

std::vector<Page> take_apart(const std::string &bytes) { return Parser(bytes).pages(); }

} // namespace result_file
