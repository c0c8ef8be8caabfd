#include "icf_file.h"

#include <map>
#include <stdexcept>
#include <utility>

namespace icf_file {
namespace {

enum { ESC = 0x1B, GS = 0x1D, RS = 0x1E, US = 0x1F };

// Fields: n number, h and H hexadecimal with two and four digits, t text. In brackets: as often as the number before
// them says; "|" parts the ways in which a record may be written.
const std::map<std::string, std::string> FIELDS = {{"DID", "n"},
                                                   {"FDT", "Cnh(nth)"},
                                                   {"POR", "n"},
                                                   {"SFL", "nnnnnn"},
                                                   {"PGW", "nn"},
                                                   {"SLG", "n"},
                                                   {"RSP", "nn"},
                                                   {"ERJ", ""},
                                                   {"BRA", ""},
                                                   {"BCA", ""},
                                                   {"BRJ", ""},
                                                   {"RSM", "nnnnnn"},
                                                   {"STP", "nnn"},
                                                   {"SBP", "nn"},
                                                   {"SPF", "nnnnnt"},
                                                   {"RUL", "hC(n)(t)"},
                                                   {"IPS", "nnnnn"},
                                                   {"TAB", "|n"},
                                                   {"SBF", "nn"},
                                                   {"HNP", ""},
                                                   {"HNL", ""},
                                                   {"SNL", ""},
                                                   {"NLN", ""},
                                                   {"AFR", ""},
                                                   {"CTX", "|nnn"},
                                                   {"EAT", ""},
                                                   {"ECT", ""},
                                                   {"BBT", ""},
                                                   {"EBT", ""},
                                                   {"ITO", ""},
                                                   {"ITF", ""},
                                                   {"BUL", ""},
                                                   {"EUL", ""},
                                                   {"SHC", ""},
                                                   {"XCS", "nh|nH"},
                                                   {"UCS", "h"},
                                                   {"APO", "hnnnnnnnnnnnnnHnntn"},
                                                   {"APF", ""},
                                                   {"PDS", "nnnnnn"},
                                                   {"BCM", ""},
                                                   {"HCB", ""},
                                                   {"CDS", "hC(nnn)(nnn)"},
                                                   {"BRO", "Cnn(H)n"},
                                                   {"CRL", "C(n)"},
                                                   {"ZPL", "nnnn"},
                                                   {"CWD", "C(n)"},
                                                   {"BCO", "nnnnnnn"},
                                                   {"ECM", ""},
                                                   {"BCL", "nnnn"},
                                                   {"ECL", ""},
                                                   {"NTB", std::string(92, 'h') + "C(n)"}};

bool is_number(const std::string &field)
{
    const size_t digits = field.find_first_not_of("0123456789", field.starts_with("-") ? 1 : 0);
    return !field.empty() && field != "-" && digits == field.npos;
}

bool is_hex(const std::string &field, size_t digits)
{
    return field.size() == digits && field.find_first_not_of("0123456789ABCDEF") == field.npos;
}

bool fits(const std::string &field, char kind)
{
    return kind == 'n' || kind == 'C' ? is_number(field)
           : kind == 'h'              ? is_hex(field, 2)
           : kind == 'H'              ? is_hex(field, 4)
                                      : true;
}

// "C" is a count, which repeats what is in brackets.
std::string written_out(const std::string &kinds, const std::vector<std::string> &record)
{
    std::string all;
    size_t count = 0;
    for (size_t i = 0; i < kinds.size(); ++i) {
        if (kinds[i] == '(') {
            const size_t end = kinds.find(')', i);
            for (size_t n = 0; n < count; ++n)
                all += kinds.substr(i + 1, end - i - 1);
            i = end;
        } else {
            all += kinds[i];
            if (kinds[i] == 'C' && all.size() < record.size() && is_number(record[all.size()]))
                count = std::stoul(record[all.size()]);
        }
    }
    return all;
}

bool has_fields(const std::vector<std::string> &record, const std::string &kinds)
{
    const std::string all = written_out(kinds, record);
    bool fit = all.size() + 1 == record.size();
    for (size_t i = 0; fit && i < all.size(); ++i)
        fit = fits(record[i + 1], all[i]);
    return fit;
}

class Parser {
public:
    explicit Parser(const std::string &bytes) : bytes_(bytes) {}

    File file()
    {
        while (at_ < bytes_.size()) {
            if (bytes_[at_] != ESC) {
                expect(columns_ == 0 || inCell_, "text outside the cells of a table");
                file_.text += bytes_[at_++];
            } else {
                record();
            }
        }
        expect(!inFrame_ && columns_ == 0, "something is open at the end");
        return std::move(file_);
    }

private:
    void expect(bool holds, const std::string &what) const
    {
        if (!holds)
            throw std::runtime_error("at byte " + std::to_string(at_) + ": " + what);
    }

    void record()
    {
        expect(at_ + 5 <= bytes_.size() && bytes_[at_ + 1] == GS, "a record begins here");
        std::vector<std::string> record = {bytes_.substr(at_ + 2, 3)};
        at_ += 5;
        std::string field;
        for (; at_ < bytes_.size() && bytes_[at_] != RS; ++at_) {
            if (bytes_[at_] == US)
                record.push_back(std::exchange(field, ""));
            else
                field += bytes_[at_];
        }
        expect(at_++ < bytes_.size() && field.empty(), "the record has an end");
        if (record[0] == "PCT") {
            expect(record.size() == 2, "pixels are one field");
            file_.pictures.push_back(picture(record[1]));
            record.pop_back();
        } else {
            const auto known = FIELDS.find(record[0]);
            expect(known != FIELDS.end(), "unknown record " + record[0]);
            const std::string &kinds = known->second;
            const size_t ways = kinds.find('|');
            expect(has_fields(record, kinds.substr(0, ways)) ||
                       (ways != kinds.npos && has_fields(record, kinds.substr(ways + 1))),
                   "fields of " + record[0]);
        }
        follow(record);
        file_.records.push_back(std::move(record));
    }

    void follow(const std::vector<std::string> &record)
    {
        const std::string &tag = record[0];
        const std::map<std::string, std::string> signs = {{"SNL", "/"}, {"HNL", "\n"}, {"SHC", "~"}, {"TAB", "\t"},
                                                          {"APO", "{"}, {"APF", "}"},  {"BCO", "["}, {"HCB", "]"},
                                                          {"ECM", "]"}, {"PCT", "#"},  {"HNP", "\f"}};
        if (signs.count(tag) && !(tag == "TAB" && record.size() > 1))
            file_.text += signs.at(tag);
        if (tag == "APO" || tag == "APF") {
            expect(inFrame_ == (tag == "APF"), "frames follow each other");
            inFrame_ = !inFrame_;
        }
        style(tag);
        table(record);
    }

    void style(const std::string &tag)
    {
        const std::pair<const char *, const char *> switches[] = {{"BBT", "EBT"}, {"ITO", "ITF"}, {"BUL", "EUL"}};
        for (const auto &[on, off] : switches) {
            if (tag != on && tag != off)
                continue;
            expect(styles_[on] == (tag == off), tag + " changes something");
            styles_[on] = tag == on;
        }
    }

    void table(const std::vector<std::string> &record)
    {
        const std::string &tag = record[0];
        if (tag == "CDS") {
            columns_ = std::stoul(record[2]);
            column_ = columns_;
        } else if (tag == "BRO") {
            expect(column_ == columns_ && std::stoul(record[1]) == columns_, "a row has all columns");
            column_ = 0;
        } else if (tag == "BCO") {
            expect(!inCell_ && std::stoul(record[1]) == ++column_ && column_ <= columns_, "cells in their order");
            inCell_ = true;
        } else if (tag == "HCB" || tag == "ECM") {
            expect(inCell_ && (tag == "HCB" || column_ == columns_), "a cell ends, and a table behind its last one");
            inCell_ = false;
            if (tag == "ECM")
                columns_ = 0;
        }
    }

    Picture picture(const std::string &digits) const
    {
        std::string data;
        for (size_t i = 0; i + 1 < digits.size(); i += 2) {
            expect(is_hex(digits.substr(i, 2), 2), "two digits for each byte");
            data += char(std::stoi(digits.substr(i, 2), nullptr, 16));
        }
        size_t at = 0;
        auto byte = [&] {
            expect(at < data.size(), "the pixels end too early");
            return int(static_cast<unsigned char>(data[at++]));
        };
        auto word = [&] {
            const int low = byte();
            return low | byte() << 8;
        };
        expect(data.substr(3, 17) == "MSG Graphics File", "header of a picture");
        at = 20 + 6;
        Picture picture{};
        picture.resolution = word();
        at += 4;
        const int width = word(), height = word();
        if (word() == 2) {
            int count = byte();
            count = count == 0xFF ? word() : count;
            picture.colours = data.substr(at, size_t(count));
            at += size_t(count);
            expect(word() == 0x14, "end of the colours");
        }
        size_t length = size_t(byte());
        if (length == 0xFF) {
            length = size_t(word());
            if (length & 0x8000)
                length = (length & 0x7FFF) << 16 | size_t(word());
        }
        const size_t start = at;
        picture.width = word();
        word();
        picture.height = word();
        word();
        expect(picture.width == width && picture.height == height && word() == picture.resolution &&
                   word() == picture.resolution,
               "size and resolution are told twice");
        picture.depth = word();
        const size_t rowBytes = (size_t(width) * size_t(picture.depth) + 7) / 8;
        for (int y = 0; y < height; ++y) {
            size_t run = 127, sum = 0;
            for (; run == 127; sum += run) {
                run = size_t(byte());
                picture.rows += data.substr(at, run);
                at += run;
            }
            expect(sum == rowBytes, "a row of pixels");
        }
        expect(at - start == length && data.substr(at) == std::string("\xFF\xFF\0", 3), "the length that was told");
        return picture;
    }

    const std::string &bytes_;
    size_t at_ = 0;
    File file_;
    bool inFrame_ = false, inCell_ = false;
    size_t columns_ = 0, column_ = 0; // of the open table
    std::map<std::string, bool> styles_;
};

} // namespace

std::string File::record(const std::string &tag) const
{
    for (const auto &record : records) {
        if (record[0] != tag)
            continue;
        std::string fields;
        for (size_t i = 1; i < record.size(); ++i)
            fields += (i > 1 ? " " : "") + record[i];
        return fields;
    }
    return "no " + tag;
}

File take_apart(const std::string &bytes) { return Parser(bytes).file(); }

} // namespace icf_file
